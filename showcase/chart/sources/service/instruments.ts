/**
 * Lists sample instruments by display symbol, each with the identifier the service knows it by,
 * its market and its type. The market alone does not tell the kinds apart: `FX` covers crypto,
 * forex and some futures, so code that picks by kind has to look at `type` too. `satisfies` checks
 * every entry against the interface but keeps the exact keys, from which the symbol type is
 * derived. An entry added to the table therefore widens that type without a second edit.
 */
interface ServiceInstrument {
  instrumentId: string
  market: string
  type: string
}

/** One of each kind of trading day, by symbol. The first is always open. */
export const INSTRUMENTS = {
  'BTC/USDT': { instrumentId: 'global.crypto-spot.binance.btcusdt', market: 'FX', type: 'crypto' },
  'SHIB/USDT': { instrumentId: 'global.crypto-spot.binance.shibusdt', market: 'FX', type: 'crypto' },
  '600519.SH': { instrumentId: 'cn.stock.sse.600519', market: 'SH', type: 'stock' },
  '000001.SZ': { instrumentId: 'cn.stock.szse.000001', market: 'SZ', type: 'stock' },
  '300001.SZ': { instrumentId: 'cn.stock.szse.300001', market: 'SZ', type: 'stock' },
  '600589.SH': { instrumentId: 'cn.stock.sse.600589', market: 'SH', type: 'stock' }, // ST
  '600666.SH': { instrumentId: 'cn.stock.sse.600666', market: 'SH', type: 'stock' }, // suspended
  '688604.SH': { instrumentId: 'cn.stock.sse.688604', market: 'SH', type: 'stock' }, // listed in December 2026
  '000001.SH': { instrumentId: 'cn.index.sse.000001', market: 'SH', type: 'index' },
  '510300.SH': { instrumentId: 'cn.etf.sse.510300', market: 'SH', type: 'etf' },
  'RB9999.SHF': { instrumentId: 'cn.futures-continuous.shfe.rb', market: 'FUTURES', type: 'futures' },
  'AU9999.SHF': { instrumentId: 'cn.futures-continuous.shfe.au', market: 'FUTURES', type: 'futures' },
  'AU(T+D).SGE': { instrumentId: 'cn.futures.sge.au-td', market: 'FUTURES', type: 'futures' },
  '00700.HK': { instrumentId: 'global.hk-stock.infoway.00700-hk', market: 'HK', type: 'stock' },
  AAPL: { instrumentId: 'global.us-stock.infoway.aapl-us', market: 'US', type: 'stock' },
  '7203.JP': { instrumentId: 'global.jp-stock.infoway.7203-jp', market: 'JP', type: 'stock' },
  'EUR/USD': { instrumentId: 'global.fx.infoway.eurusd', market: 'FX', type: 'forex' },
  'USD/JPY': { instrumentId: 'global.fx.infoway.usdjpy', market: 'FX', type: 'forex' },
  'XAU/USD': { instrumentId: 'global.commodity.infoway.xauusd', market: 'FX', type: 'futures' },
  ZC1: { instrumentId: 'global.global-futures.infoway.zc1', market: 'FX', type: 'futures' },
} satisfies Record<string, ServiceInstrument>

/**
 * The union of the keys above, so a symbol that is not in the table fails to compile. Annotating
 * the table as a `Record<string, …>` would widen this to `string` and lose that check.
 */
export type ServiceSymbol = keyof typeof INSTRUMENTS
