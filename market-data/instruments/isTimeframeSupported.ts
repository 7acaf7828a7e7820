// Whether an instrument can be shown in a timeframe. The timeframe menu, the bar reads and the charts all ask here.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { CUSTOM_TIMEFRAME_PREFIX, splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import {
  BINANCE_TFS,
  INTRADAY_TFS,
  MARKET_SUPPORTED_TIMEFRAMES,
  OKX_TFS,
} from '#packages/core/markets/timeframes/marketCapability.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_HOUR } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'

type Timeframes = readonly string[]
type Instrument = Partial<Omit<StockInfo, 'market' | 'type'>> & { market?: string; type?: string }

const MAX_CUSTOM_COUNT: Record<string, number> = { m: 120, H: 12 }
/** A custom bar is at most as long as the trading day. */
const A_SHARE_DAY_MINUTES = 240
const HK_DAY_MINUTES = 330

const VENUE_TFS = new Map([
  ['binance', BINANCE_TFS],
  ['okx', OKX_TFS],
])
const EQUITY_PERP_TFS = BINANCE_TFS
/** Market FX trades around the clock, and its provider has every length of bar. */
const PROVIDER_NATIVE_TFS = BINANCE_TFS
/** Only the instrument types that pass `hasMinuteHistory` have these timeframes. */
const TYPE_RESTRICTED_TFS = ['intraday', ...INTRADAY_TFS]
const LISTED_TYPES = ['stock', 'etf', 'index']

export function isTimeframeSupported(symbol: Instrument | null | undefined, timeframe: string): boolean {
  if (!symbol) return false
  const id = normalizeTimeframe(timeframe)
  const sourceInterval = sourceIntervalOf(id)
  const { supportedIntervals } = symbol
  if (supportedIntervals?.length && !holds(supportedIntervals, id) && !holds(supportedIntervals, sourceInterval)) {
    return false
  }
  const venueTimeframes = VENUE_TFS.get(dataVenueOf(symbol, [...VENUE_TFS.keys()]) ?? '')
  if (venueTimeframes) return holds(venueTimeframes, id)
  if (!isCustomTimeframeAllowed(symbol.market, id, symbol)) return false

  const market = normalizeMarketCode(symbol.market)
  if (!market || id === 'call_auction' || (isAShareMarket(market) && symbol.type === 'bond')) return false
  const isCustom = id.startsWith(CUSTOM_TIMEFRAME_PREFIX)
  const standard = isCustom && INTRADAY_TFS.find((other) => getMinutes(other) === getMinutes(id))
  if (standard) return isTimeframeSupported(symbol, standard)
  if (symbol.kind === 'equity-perp' && !isCustom) return holds(EQUITY_PERP_TFS, id)
  if (isProviderNative(symbol) && holds(PROVIDER_NATIVE_TFS, id)) return true

  // A market offers a custom timeframe when it offers the bars that it is built from.
  const offered = isCustom ? sourceInterval : id
  if (!holds(MARKET_SUPPORTED_TIMEFRAMES.get(market) ?? [], offered)) return false
  return !holds(TYPE_RESTRICTED_TFS, offered) || hasMinuteHistory(market, symbol)
}

/** Returns the built-in timeframes that the instrument lacks. Without an instrument none is ruled out. */
export function unsupportedTimeframesOf(symbol: Instrument | null | undefined): ReadonlySet<string> {
  return new Set(BUILTIN_TIMEFRAME_IDS.filter((id) => symbol && !isTimeframeSupported(symbol, id)))
}

/** True for every timeframe that is not a custom one. */
export function isCustomTimeframeAllowed(marketText: unknown, timeframe: string, symbol?: Instrument | null): boolean {
  if (!timeframe.startsWith(CUSTOM_TIMEFRAME_PREFIX)) return true
  const id = normalizeTimeframe(timeframe)
  const custom = splitCustomTimeframe(id)
  if (!custom || custom.count > (MAX_CUSTOM_COUNT[custom.unit] ?? 0)) return false
  const minutes = getMinutes(id)
  const market = normalizeMarketCode(marketText)
  if (isAShareMarket(market)) return minutes <= A_SHARE_DAY_MINUTES
  if (market === 'HK') return minutes <= HK_DAY_MINUTES
  if (custom.unit === 'H' && symbol && isProviderNative(symbol)) return true
  return market === 'FUTURES' && (minutes < MINUTES_PER_HOUR || minutes % MINUTES_PER_HOUR === 0)
}

/** Returns the one of `venues` that the instrument's identifier, code or sources name. */
export function dataVenueOf(symbol: Instrument, venues: readonly string[]): string | undefined {
  const { instrumentId, code, klineSource, quoteSource } = symbol
  const prefix = code?.includes(':') ? code.split(':')[0] : undefined
  const names = [instrumentId?.split('.')[2], prefix, klineSource, quoteSource].map(lowerText)
  return names.find((name) => venues.includes(name))
}

function isProviderNative({ market }: Instrument): boolean {
  return normalizeMarketCode(market) === 'FX'
}

function hasMinuteHistory(market: string, { type, kind }: Instrument): boolean {
  if (!type || market === 'FX' || kind === 'equity-perp') return true
  return market === 'FUTURES' ? type === 'futures' : LISTED_TYPES.includes(type)
}

/** The lists spell some timeframes by their old aliases. */
function holds(timeframes: Timeframes, id: string): boolean {
  return timeframes.some((timeframe) => normalizeTimeframe(timeframe) === id)
}
