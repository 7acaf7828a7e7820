/** An instrument in the loose spelling in which a search result or an old watchlist would bring it. */
export interface Listing {
  /**
   * Shown in the row after normalization, in the script the listing was written in.
   */
  name: string
  /**
   * May carry its exchange in front, as in 'SSE.600519', or behind, as in '00700.HK', in either
   * case. The table uses it as the row key, so it must be unique.
   */
  code: string
  /**
   * Given in the list below where the code names no exchange, as with 'eur/usd'.
   */
  market?: string
  /**
   * When present, it overrides the normalized type for session status and schedule.
   */
  type?: string
}

/** One for each session profile. */
export const LISTINGS: readonly Listing[] = [
  { name: '贵州茅台', code: 'SSE.600519' },
  { name: '沪铜主连', code: 'KQ.m@SHFE.cu' },
  { name: '沪深300主连', code: 'IF9999.CFX' },
  { name: 'Au(T+D)', code: 'AU(T+D).SGE' },
  { name: '腾讯控股', code: '00700.HK' },
  { name: 'Chevron', code: 'cvx.n' },
  { name: 'Apple, extended hours', code: 'aapl.oq', type: 'us-stock-extended' },
  { name: 'トヨタ自動車', code: '7203.JP' },
  { name: '삼성전자', code: '005930.KR' },
  { name: 'Infosys', code: 'INFY.IN' },
  { name: '台積電', code: '2330.TW' },
  { name: 'Euro', code: 'eur/usd', market: 'FX' },
  { name: 'Bitcoin', code: 'btc/usdt', market: 'FX' },
  { name: 'Spot gold', code: 'XAU/USD', market: 'FX' },
  { name: 'Spot crude oil', code: 'WTI/USD', market: 'FX' },
  { name: 'Gold futures', code: 'GC', market: 'FX', type: 'futures' },
  { name: 'Crude oil futures', code: 'CL', market: 'FX', type: 'futures' },
  { name: 'Corn futures', code: 'ZC', market: 'FX', type: 'futures' },
  { name: 'S&P 500 futures', code: 'ES', market: 'FX', type: 'futures' },
]
