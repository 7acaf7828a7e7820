/*
 * Turns the state and source of a series into a translated tag, and sorts instruments by how their
 * quote is read. The tag's checks run from the most to the least urgent, and the first match
 * answers. Nothing is remembered between calls, so a tag keeps the language it was built in.
 */
import { t } from '#app/i18n/i18n.ts'
import type { KlineFreshnessStatus } from '#market-data/bars/cache/DataCacheManager.ts'
import { timeframeClassOf } from '#market-data/bars/options.ts'
import { resolveMarketDataSource } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'

export interface FreshnessTag {
  level: 'loading' | 'updating' | 'cache' | 'realtime' | 'delayed'
  text: string
  detail?: string
}

/**
 * The Record type demands an entry for every market code, so a new market fails to compile until
 * it is decided here. TW is worked out once, when the module loads.
 */
const REALTIME_MARKETS: Record<MarketCode, boolean> = {
  SH: true,
  SZ: true,
  BJ: true,
  CSI: true,
  HK: true,
  US: true,
  JP: true,
  KR: false,
  IN: true,
  TW: EDITION_COUNTRY_STOCK_MARKETS.has('TW'),
  FUTURES: true,
  FX: true,
}
const POLLED_SOURCES = ['hyperliquid', 'infoway', 'binance', 'okx']

/** Says how current a series is. Bars of a day or longer get a tag only while they load or come from a cache. */
export function describeDataFreshness(
  symbol: StockInfo | null,
  timeframe: string,
  { state, source }: Pick<KlineFreshnessStatus, 'state' | 'source'>,
): FreshnessTag | null {
  if (!symbol) return freshnessTag('loading', 'dataUi.freshness.notSelected')
  if (state === 'empty') return freshnessTag('loading', 'dataUi.freshness.loading')
  // Comes before the cache check, so cached bars that are being refreshed say "updating".
  if (state === 'refreshing') return freshnessTag('updating', 'dataUi.freshness.updating')
  // Comes before the timeframe check, so daily bars from the device are tagged too.
  if (source === 'indexeddb') return freshnessTag('cache', 'dataUi.freshness.cache', 'dataUi.freshness.localCache')
  if (timeframeClassOf(timeframe) !== 'intraday') return null
  // Here the text stays "realtime" when the bars are not fresh, and only the level and the detail
  // change.
  if (hasOfficialRealtime(symbol)) {
    return state === 'fresh'
      ? freshnessTag('realtime', 'dataUi.freshness.realtime', 'dataUi.freshness.officialRealtime')
      : freshnessTag('delayed', 'dataUi.freshness.realtime', 'dataUi.freshness.realtimeUpdating')
  }
  // Without realtime data the text is "delayed" either way; the level tells fresh bars from cached
  // ones.
  return state === 'fresh'
    ? freshnessTag('delayed', 'dataUi.freshness.delayed', 'dataUi.freshness.historicalMinute')
    : freshnessTag('cache', 'dataUi.freshness.delayed', 'dataUi.freshness.minuteCache')
}

/** The quote of a "poll" symbol is read again and again, that of a "baseline" symbol once. */
export function classifyQuoteSource(symbol: StockInfo | null): 'none' | 'poll' | 'baseline' {
  // The provider bindings are blanked, so they have no say in the source. An instrument without a
  // code counts as unsupported.
  const source = symbol?.code ? resolveMarketDataSource({ ...symbol, providerBindings: undefined }) : 'unsupported'
  if (source === 'unsupported') return 'none'
  return POLLED_SOURCES.includes(source) ? 'poll' : 'baseline'
}

export function freshnessTag(level: FreshnessTag['level'], textKey: string, detailKey?: string): FreshnessTag {
  return { level, text: t(textKey), ...(detailKey && { detail: t(detailKey) }) }
}

/**
 * The status outranks the market: an unsupported SH share has no realtime data.
 */
export function hasOfficialRealtime({ market, availabilityStatus }: StockInfo): boolean {
  return availabilityStatus !== 'unsupported' && REALTIME_MARKETS[market]
}
