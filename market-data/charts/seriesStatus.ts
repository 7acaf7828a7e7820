// What an answer of the bar service says about its series, and what a bar says about being live.
import { isQuoteInBar } from '#chart/engine/bars/live/formingBar.ts'
import type { CandleQualityMeta } from '#market-data/facade/candleQuality.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import type { KlineStatus, MarketAuthority, RealtimeTailUpdateKind } from '#state/workspace/sessions/ChartSession.ts'
import type { SessionWriteOptions } from '#state/workspace/sessions/sessionSlice.ts'

const UNREADY = new Set<unknown>(['warming', 'partial', 'stale', 'unavailable'])

type SeriesMeta = Partial<CandleQualityMeta> & { presentationState?: KlineStatus }

/** The series that a bar belongs to. Its hours decide which quotes fall into the bar. */
interface BarSeries {
  symbol: SessionInstrument
  timeframe: string
}

export function resolvePresentationState(meta: SeriesMeta, hasBars: boolean): KlineStatus {
  if (meta.presentationState) return meta.presentationState
  if (!hasBars) return 'warming'
  return UNREADY.has(meta.readiness) || meta.stale || meta.degraded ? 'stale_visible' : 'ready'
}

export function toSnapshotFreshness(meta: SeriesMeta, hasBars: boolean): 'fresh' | 'stale' | 'empty' {
  if (!hasBars) return 'empty'
  return resolvePresentationState(meta, true) === 'ready' ? 'fresh' : 'stale'
}

export function toSeriesRevisionStamp(meta: SeriesMeta, interval: string): MarketAuthority | null {
  const { requestedAdjustment, effectiveAdjustment, seriesRevision, asOfMs } = meta
  const instrumentId = meta.instrumentId?.trim()
  if (!instrumentId || !requestedAdjustment || !effectiveAdjustment) return null
  if (!isWhole(seriesRevision) || !isWhole(asOfMs)) return null
  return { instrumentId, interval, requestedAdjustment, effectiveAdjustment, seriesRevision, asOfMs }
}

/** Returns the options by which a write tells the session how good the answer was. */
export function sessionStatusOf(meta: SeriesMeta, timeframe: string, hasBars: boolean): SessionWriteOptions {
  return {
    marketAuthority: toSeriesRevisionStamp(meta, timeframe),
    freshness: toSnapshotFreshness(meta, hasBars),
    klineStatus: resolvePresentationState(meta, hasBars),
    marketState: meta.marketState,
  }
}

/** A day's bar goes by trading day, so a futures night counts for the bar that starts at the next midnight. */
export function isTimeWithinBar(bar: Candle, timeMs: number, { symbol, timeframe }: BarSeries): boolean {
  return isQuoteInBar(bar, timeMs, symbol, timeframe)
}

export function isLastCandleLive(bars: readonly Candle[], series: BarSeries): boolean {
  const last = bars.at(-1)
  return !!last && isLive(last, series)
}

export function classifyLiveBarUpdate(
  previous: Candle | undefined,
  next: Candle | undefined,
  series: BarSeries,
): RealtimeTailUpdateKind | null {
  if (!previous || !next || next.time < previous.time || !isLive(next, series)) return null
  return next.time > previous.time ? 'new_bar' : 'update_bar'
}

function isLive(bar: Candle, series: BarSeries): boolean {
  const { _factState: state, _quoteTimestamp: quotedAt = 0 } = bar
  if (state === 'final' || state === 'corrected') return false
  if (quotedAt <= 0) return state === 'forming'
  return state === 'forming' || bar.timeLabel === 'open' ? isTimeWithinBar(bar, quotedAt, series) : quotedAt < bar.time
}
