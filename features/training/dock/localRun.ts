/*
 * Turns the chart's current replay into a training run that needs no service to create it. The
 * snapshot and index come from the app store, and the candles pass through `withLimitFlags` before
 * the run receives them.
 */
import { liveLimitFlag, limitRuleFor } from '#chart/engine/bars/limitFlags.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { bucketStartTime } from '#features/training/session/barBuckets.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { createTrainingRun, type TrainingRunOptions } from '#packages/core/training/createTrainingRun.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

/**
 * Owns the run when there is no current user id.
 */
const LOCAL_OWNER = '__local__'

/**
 * Keeps ids apart when two runs begin within the same millisecond.
 */
let runCount = 0

/** A round that the page plays by itself, on what the chart replays. Null while there is no replay. */
export function createLocalRun(options: TrainingRunOptions): TrainingRun | null {
  const { replaySnapshot, replayIndex } = useAppStore.getState()
  const { symbol, timeframe, marketAuthority } = replaySnapshot ?? {}
  // `withLimitFlags` relies on this check when it asserts that the symbol is set.
  if (!replaySnapshot || !symbol || !timeframe || replayIndex < 0) return null
  const source = {
    symbol,
    timeframe,
    candles: withLimitFlags(replaySnapshot),
    dataRevision: String(marketAuthority?.seriesRevision ?? 1),
    adjust: useChartPreferencesStore.getState().klineAdjust,
  }
  const id = `local-${Date.now().toString(36)}-${++runCount}`
  return createTrainingRun(id, currentUserId() ?? LOCAL_OWNER, source, replayIndex, options)
}

/** Nobody can trade against a price that is locked at its daily limit, so the run has to know those bars. */
function withLimitFlags({ symbol, timeframe, candles }: ChartSession): readonly Candle[] {
  const { code, name, market, type } = symbol!
  const rule = limitRuleFor(code, name, market, timeframe, type)
  if (!rule) return candles
  const series = new ChartBars()
  // NaN equals nothing, so the first bar always opens a new day.
  let [day, close, previousClose] = [NaN, NaN, NaN]
  return candles.map((bar) => {
    const barDay = bucketStartTime(bar.time, '1d')
    // Must run before `close` is updated, as it still needs the last close of the day before. If
    // Monday's bars close at 10.0 and 10.2, Tuesday's are all measured against 10.2, unless its
    // first bar brings its own `prevClose`.
    if (barDay !== day) [day, previousClose] = [barDay, bar.prevClose ?? close]
    close = bar.close
    const limitFlag = liveLimitFlag({ ...bar, prevClose: previousClose }, series, { ...rule, mode: 'daily' })
    // Copies a bar to flag it, so the snapshot's candles stay unchanged.
    return limitFlag ? { ...bar, limitFlag } : bar
  })
}
