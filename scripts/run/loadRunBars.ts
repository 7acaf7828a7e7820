// The first half of a backtest: fetches closed bars, cuts the window and its warm-up out of them, repairs them, and
// refuses bars on which a report would mislead. `runBacktest` is the second half.
import { t } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { copyBars, sliceBars, toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { MAX_WARMUP_BARS } from '#pine/backtest/requestedBars.ts'
import { windowInReplay, type BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import { clipCandlesToBacktestRange } from '#scripts/runtime/output/clipCandlesToBacktestRange.ts'
import { useChartPreferencesStore, type KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import { assessSeriesQuality } from './bars/assessSeriesQuality.ts'
import { fetchBacktestCandlesCached } from './bars/backtestCandleCache.ts'
import { backtestFetchOptionsForRange } from './bars/backtestFetchOptions.ts'
import { dateOfBar, windowOfBars, type ExactWindow, type SeriesOf } from './bars/barDates.ts'
import { fetchRunHistory, isUnfitSeriesError, type ChartFallback, type RunHistory } from './bars/fetchRunHistory.ts'
import { sanitizeBacktestCandles } from './bars/sanitizeBacktestCandles.ts'
import { noticesOf, type RunBars, type RunLogLine } from './RunBars.ts'

/** Of a badly broken series, the console lists only the first repairs. */
const MAX_REPAIR_LINES = 20

export interface RunBarsRequest extends SeriesOf {
  window: BacktestWindow
  /** Without it, the workspace's. */
  adjustment?: KlineAdjust
  /** Counts in place of the window's dates. Such a run has no warm-up. */
  exactWindow?: ExactWindow
  /** The chart's bars of the same series, for when the data service can't be reached. */
  chartFallback?: ChartFallback
  /** In a replay, the time of the last revealed bar. */
  lastBarTime?: number
  forceRefresh?: boolean
  signal?: AbortSignal
}

type Refusal = { ok: false; reason: 'cancelled' | 'noBars' | 'blocked' | 'truncated' | 'failed'; message: string }

/** `logs` doesn't repeat a refusal's message. */
type RunBarsResult = ({ ok: true; bars: RunBars } | Refusal) & { logs: RunLogLine[] }

/** Never rejects. */
export async function loadRunBars(given: RunBarsRequest): Promise<RunBarsResult> {
  const request = { ...given, window: windowOf(given) }
  const { symbol, timeframe, window, chartFallback, forceRefresh, signal } = request
  const adjust = given.adjustment ?? useChartPreferencesStore.getState().klineAdjust
  const options = backtestFetchOptionsForRange(symbol, timeframe, window.startDate)
  // The chart's columns change in place, and may hold another series by the time the fetch has failed.
  const fallback = chartFallback && { ...chartFallback, candles: copyBars(chartFallback.candles) }
  const logs: RunLogLine[] = []
  try {
    const fetch = { symbol, timeframe, ...options, adjust, forceRefresh, signal }
    const history = await fetchRunHistory(fetch, fallback, logs)
    throwIfAborted(signal)
    return { ...prepareRunBars(history, request, adjust, logs), logs }
  } catch (error) {
    const reason = isAbortError(error) ? 'cancelled' : isUnfitSeriesError(error) ? 'blocked' : 'failed'
    return { ok: false, reason, message: messageOf(error), logs }
  }
}

/** Fetches the bars that a run of this window would, so that it finds them cached. A failure is left to that run. */
export function prewarmBacktestCandles(symbol: SeriesOf['symbol'], timeframe: string, window: BacktestWindow): void {
  const options = backtestFetchOptionsForRange(symbol, timeframe, window.startDate)
  fetchBacktestCandlesCached({ symbol, timeframe, ...options }).catch(() => {})
}

function windowOf(request: RunBarsRequest): BacktestWindow {
  const { window, exactWindow, lastBarTime } = request
  if (exactWindow) return windowOfBars(request, exactWindow)
  return lastBarTime === undefined ? window : windowInReplay(window, dateOfBar(request, lastBarTime), request.symbol)
}

function prepareRunBars(
  history: RunHistory,
  request: RunBarsRequest,
  adjustment: KlineAdjust,
  logs: RunLogLine[],
): { ok: true; bars: RunBars } | Refusal {
  const { symbol, timeframe, window, lastBarTime } = request
  const { start, end, clamped } = findWindow(history, request)
  if (start >= end) {
    const key = history.candles.length === 0 ? 'systemHistoryNoQuality' : 'noBarsInWindow'
    return { ok: false, reason: 'noBars', message: t(`scriptStudio.execAnalysis.${key}`) }
  }
  const lastTime = history.candles[end - 1]!.time
  const quality = assessSeriesQuality(history.meta, lastTime, marketTimeZone(symbol))
  if (quality.blocked) return { ok: false, reason: 'blocked', message: quality.warning() }

  const oldestDate = dateOfBar(request, history.candles[0]!.time)
  const missesStart = window.startDate !== '' && oldestDate > window.startDate
  if (missesStart && history.mayHaveOlderBars) {
    const message = t('scriptStudio.execAnalysis.historyCutShort', { oldest: oldestDate, start: window.startDate })
    return { ok: false, reason: 'truncated', message }
  }

  const warmupCount = request.exactWindow ? 0 : Math.min(start, MAX_WARMUP_BARS)
  const repair = sanitizeBacktestCandles(history.candles.slice(start - warmupCount, end))
  const dataMeta: RunBars['dataMeta'] = {
    ...history.dataMeta,
    historyTruncated: window.startDate === '' && history.mayHaveOlderBars,
    effectiveTimeframe: timeframe,
    effectiveStartDate: dateOfBar(request, history.candles[start]!.time),
    effectiveEndDate: dateOfBar(request, lastTime),
    requestedRange: window.range,
    requestedStartDate: window.startDate,
    requestedEndDate: window.endDate,
    ...(lastBarTime !== undefined && { replayDate: dateOfBar(request, lastBarTime) }),
    rangeResolution: clamped || missesStart ? 'clamped' : 'exact',
  }
  const source = describeSource(dataMeta)
  const { repairedCount } = repair
  const notices = noticesOf([
    ['chartFallback', dataMeta.usedFallback && source.message],
    ['historyTruncated', dataMeta.historyTruncated && !dataMeta.usedFallback && source.message],
    ['seriesQuality', quality.warning],
    ['repairedBars', repairedCount > 0 && (() => t('scriptingUi.backtest.barsRepaired', { count: repairedCount }))],
    ['repairedBars', repair.degradedWarning],
  ])
  const warnings = [...(quality.warning ? [quality.warning] : []), ...repair.warnings.slice(0, MAX_REPAIR_LINES)]
  logs.push(source, ...warnings.map((message) => ({ level: 'warn' as const, message })))
  const candles = toBarColumns(repair.candles)
  return { ok: true, bars: { symbol, timeframe, adjustment, candles, warmupCount, dataMeta, notices } }
}

/** The window's bars are those of the history from `start` to before `end`. */
function findWindow({ candles }: RunHistory, request: RunBarsRequest) {
  const { symbol, timeframe, window, exactWindow, lastBarTime = Infinity } = request
  const revealedCount = lastIndexWhere(candles.length, (index) => candles[index]!.time <= lastBarTime) + 1
  const { btCandles, chartBarOffset, clamped } = clipCandlesToBacktestRange({
    candles: sliceBars(toBarColumns(candles), 0, revealedCount),
    startDate: window.startDate,
    endDate: window.endDate,
    exactStartMS: exactWindow?.startMs,
    exactEndMS: exactWindow?.endMs,
    symbol,
    timeframe,
  })
  return { start: chartBarOffset, end: chartBarOffset + btCandles.length, clamped }
}

function describeSource(dataMeta: RunBars['dataMeta']): RunLogLine {
  const line = (level: RunLogLine['level'], key: string) => ({
    level,
    message: () => t(key, { count: formatCount(dataMeta.loadedBarCount) }),
  })
  if (dataMeta.usedFallback) return line('warn', 'scriptStudio.execAnalysis.backfillNoLonger')
  if (dataMeta.historyTruncated) return line('warn', 'scriptStudio.execAnalysis.systemHistoryTruncated')
  if (dataMeta.rangeResolution === 'clamped')
    return line('info', 'scriptStudio.execAnalysis.systemHistorySwitchedClamp')
  return line('info', 'scriptStudio.execAnalysis.systemHistorySwitched')
}
