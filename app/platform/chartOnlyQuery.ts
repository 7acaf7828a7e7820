const TIMEFRAME_TEXT = /^\w{1,24}$/

/** What an address such as `?mode=chart&symbol=600519.SH&tf=5m` asks for. */
export interface ChartOnlyQuery {
  isChartOnly: boolean
  /** A chart inside another site's page. */
  isMarketingEmbed: boolean
  initialSymbol: string | null
  initialTimeframe: string | null
}

/** Fixed for the life of the page. */
export const chartOnlyQuery = readChartOnlyQuery()

export function readChartOnlyQuery(search = globalThis.location?.search ?? ''): ChartOnlyQuery {
  const query = new URLSearchParams(search)
  const mode = query.get('mode')
  const timeframe = query.get('tf') ?? ''
  return {
    isChartOnly: mode === 'chart' || mode === 'embed',
    isMarketingEmbed: mode === 'embed',
    initialSymbol: query.get('symbol'),
    initialTimeframe: mode === 'chart' && TIMEFRAME_TEXT.test(timeframe) ? timeframe : null,
  }
}
