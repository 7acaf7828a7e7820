// Chooses the source of a run's bars: the data service's closed bars, or the chart's own when the service can't be reached.
import { t, type PageText } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { wireAdjustmentOf } from '#market-data/bars/pages/createKlinePageLoader.ts'
import { seriesOf } from '#market-data/bars/Series.ts'
import { backtestMetaOf, type BacktestSeriesMeta } from '#market-data/facade/fetchBacktestCandles.ts'
import { MarketDataError } from '#market-data/facade/MarketDataError.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import { SERIES_STATUS_FIELDS, type RunLogLine, type ScriptRunDataMeta } from '#scripts/run/RunBars.ts'
import { cachedBacktestCandles, fetchBacktestCandlesCached, type BacktestFetch } from './backtestCandleCache.ts'
import { closeTimesOf } from './barDates.ts'

/** With these the service says that the series itself is not fit, and then the chart's copy of it is no better. */
const UNFIT_SERIES_CODES = ['KLINE_WARMING', 'SOURCE_DEGRADED', 'KLINE_REPAIR_EXHAUSTED']

/**
 * Both sources are brought into this form, and both leave out a last bar that is still forming.
 */
export interface RunHistory {
  candles: readonly Candle[]
  /** The chart's bars have none. */
  meta?: BacktestSeriesMeta
  /** The instrument may have older bars than these. */
  mayHaveOlderBars: boolean
  dataMeta: ScriptRunDataMeta
}

/**
 * The chart's bars, which are used only if the service fails.
 */
export interface ChartFallback {
  candles: BarColumns
  /** What the service was asked for when it sent these bars, if that is known. */
  adjustment?: Adjustment
}

/**
 * For such an error `fetchRunHistory` doesn't fall back to the chart, but throws it on.
 */
export function isUnfitSeriesError(error: unknown): boolean {
  return error instanceof MarketDataError && UNFIT_SERIES_CODES.includes(error.code)
}

/**
 * Tries the cache, then the service, then the chart. Console lines are appended to the caller's
 * `logs`, also when the call ends in an error.
 */
export async function fetchRunHistory(
  request: BacktestFetch,
  fallback: ChartFallback | undefined,
  logs: RunLogLine[],
): Promise<RunHistory> {
  // `fetchBacktestCandlesCached` would find these bars too, but couldn't tell that they came from
  // the cache, which the log and the source label say.
  const cached = cachedBacktestCandles(request)
  if (cached) {
    const count = formatCount(cached.length)
    logs.push({ level: 'info', message: () => t('scriptStudio.execAnalysis.backtestCacheHit', { count }) })
    return serviceHistory(cached, () => t('scriptStudio.execAnalysis.dataSourceBacktestCache'))
  }
  try {
    const candles = await fetchBacktestCandlesCached(request)
    return serviceHistory(candles, () => t('scriptStudio.execAnalysis.dataSourceSystemHistory'))
  } catch (error) {
    // An abort means that the caller no longer wants the bars, so it must not end in a fallback.
    // An empty chart has nothing to offer, and `chartHistory` relies on at least one bar.
    if (isAbortError(error) || isUnfitSeriesError(error) || !fallback?.candles.length) throw error
    const msg = messageOf(error)
    logs.push({ level: 'warn', message: () => t('scriptStudio.execAnalysis.backfillFailed', { msg }) })
    // After the user has chosen another price adjustment, the chart keeps its old bars until the service answers.
    const { adjust } = seriesOf(request.symbol, request.timeframe, request).dimensions
    // Both sides are compared in the form that the service uses. Bars of another adjustment would
    // put the run on a different price scale. If the chart's adjustment isn't known, its bars are
    // accepted.
    if (fallback.adjustment && fallback.adjustment !== wireAdjustmentOf(adjust)) {
      throw new Error(t('scriptStudio.execAnalysis.backfillUnavailable'), { cause: error })
    }
    return chartHistory(fallback.candles, request)
  }
}

function serviceHistory(fetched: readonly Candle[], dataSourceLabel: PageText): RunHistory {
  // Read from the fetched list itself, since the meta describes that list and not the copy that
  // `slice` makes below.
  const meta = backtestMetaOf(fetched)
  const isLastForming = fetched.at(-1)?._factState === 'forming'
  // The list may be shared through the cache, so the forming bar is left out of a copy and not
  // removed in place.
  const candles = isLastForming ? fetched.slice(0, -1) : fetched
  const dataMeta = withoutUndefined<ScriptRunDataMeta>({
    ...Object.fromEntries(SERIES_STATUS_FIELDS.map((field) => [field, meta?.[field]])),
    mode: 'chart_snapshot_extended',
    dataSourceLabel,
    dataPlane: meta?.dataPlane,
    adjustment: meta?.adjustment,
    adjustDegraded: meta?.adjustDegraded,
    usedFallback: false,
    usedChartSnapshotOnly: false,
    historyExtended: true,
    containsRealtimeTail: isLastForming,
    realtimeTailRemoved: isLastForming,
    requestedCountBack: meta?.requestedCountBack,
    hasMoreHistory: meta?.hasMore,
    loadedBarCount: candles.length,
  })
  // Older bars are expected only if the service reports more and hasn't reached the oldest one.
  // Without meta this is false.
  return { candles, meta, mayHaveOlderBars: !!meta?.hasMore && !meta.reachedOldestBar, dataMeta }
}

/**
 * Turns the chart's columns into one object per bar, the form that the service's bars have.
 */
function chartHistory(
  { length, time, open, high, low, close, volume }: BarColumns,
  request: BacktestFetch,
): RunHistory {
  // These columns don't mark a forming bar, so the clock decides: a last bar whose close is still
  // to come is forming. Of 500 bars 499 then remain, and of a single one none.
  const isLastForming = closeTimesOf(request)(time.at(-1)!) > Date.now()
  const candles = Array.from({ length: isLastForming ? length - 1 : length }, (_, i) => {
    return { time: time[i]!, open: open[i]!, high: high[i]!, low: low[i]!, close: close[i]!, volume: volume[i]! }
  })
  const dataMeta: ScriptRunDataMeta = {
    mode: 'fallback_chart',
    dataSourceLabel: () => t('scriptStudio.execAnalysis.dataSourceChartFallback'),
    adjustment: request.adjust,
    usedFallback: true,
    usedChartSnapshotOnly: true,
    historyExtended: false,
    containsRealtimeTail: isLastForming,
    realtimeTailRemoved: isLastForming,
    loadedBarCount: candles.length,
  }
  // The chart's bars don't tell whether they reach back to the oldest one, so older bars are
  // assumed possible.
  return { candles, mayHaveOlderBars: true, dataMeta }
}
