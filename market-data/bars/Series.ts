import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isUsEquityInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { timeframeClassOf } from './options.ts'
import { requestedInstrumentOf, resolveEffectiveAdjustment, type PriceAdjustment } from './pages/CandleRequest.ts'

/** One series of bars, with the keys under which the caches hold it. */
export interface Series {
  symbol: StockInfo
  /** The timeframe as the caller wrote it. Listeners get this text back. */
  timeframe: string
  /** The normalised timeframe. */
  period: string
  /** The `canonicalSymbolKey` of the instrument. */
  cacheKey: string
  /** The key in the memory cache. */
  requestKey: string
  /** What applies to this instrument: an index has no adjusted prices, and a coin no extended hours. */
  dimensions: { adjust: PriceAdjustment; prepost: boolean; instrumentKind: string | undefined }
  /** What log lines call it. */
  name: string
}

/** Adjustment and extended hours are those of the chart preferences, unless `asked` names others. */
export function seriesOf(
  symbol: StockInfo,
  timeframe: string,
  asked: { adjust?: PriceAdjustment | undefined; prepost?: boolean | undefined } = {},
): Series {
  const { klineAdjust, showPrepostBars } = useChartPreferencesStore.getState()
  const period = normalizeTimeframe(timeframe)
  const adjust = resolveEffectiveAdjustment({ ...requestedInstrumentOf(symbol), adjust: asked.adjust ?? klineAdjust })
  const prepost =
    (asked.prepost ?? showPrepostBars) && timeframeClassOf(period) === 'intraday' && isUsEquityInstrument(symbol)
  const cacheKey = canonicalSymbolKey(symbol)
  return {
    symbol,
    timeframe,
    period,
    cacheKey,
    requestKey: `${cacheKey}:${period}:${adjust}:pp${Number(prepost)}:${symbol.kind ?? 'kind-unknown'}`,
    dimensions: { adjust, prepost, instrumentKind: symbol.kind },
    name: `${symbol.code}:${timeframe}`,
  }
}

/** Names the choices that decide a series' prices and hours. Bars of different bases must never be joined. */
export function priceBasisOf(symbol: StockInfo, timeframe: string): string {
  const { adjust, prepost } = seriesOf(symbol, timeframe).dimensions
  return `${adjust}|${prepost}`
}
