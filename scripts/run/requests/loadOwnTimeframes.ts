// Fetches the run's own instrument in other timeframes: for the bar magnifier, and for the script's requests.
import { t } from '#app/i18n/i18n.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { lacksBarsSince, type ownSeriesFor, type RequestedSeries } from '#pine/backtest/requestedBars.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { closeTimesOf } from '#scripts/run/bars/barDates.ts'
import type { RunLogLine } from '#scripts/run/RunBars.ts'
import { fetchRequestedSeries, type RunSeries } from './fetchRequestedSeries.ts'

/**
 * The loaders below share one such object and write into it as their answers arrive, so the order
 * of the log lines can vary, and the last failure replaces earlier ones.
 */
interface OwnTimeframes {
  /** By the script's period. One that can't be had is left out, with a line that says why. */
  series: Record<string, PineBarSeries>
  logs: RunLogLine[]
  failure?: unknown
}

/**
 * Works in two stages. The lower and longer timeframes are read side by side; then, if the run's
 * bars begin too late to carry on from where the longer ones end, older bars of the run's own
 * timeframe are read to close the gap.
 */
export async function loadOwnTimeframes(
  { lower, longer }: ReturnType<typeof ownSeriesFor>,
  run: RunSeries,
): Promise<OwnTimeframes> {
  const loaded: OwnTimeframes = { series: {}, logs: [] }
  // Has to be finished before the next step, which looks at the last bar of each longer series.
  await Promise.all([
    ...lower.map((wanted) => loadLower(wanted, run, loaded)),
    ...longer.map((wanted) => loadLonger(wanted, run, loaded)),
  ])
  const closeTimes = longer.flatMap(({ periods, timeframe }) => {
    // The first period is enough, since `loadLonger` stores the same series under all of them. A
    // series that could not be had has no entry and adds no close time.
    const lastTime = loaded.series[periods[0]!]?.bars.time.at(-1)
    return lastTime === undefined ? [] : closeTimesOf({ symbol: run.symbol, timeframe })(lastTime)
  })
  // The earliest end counts, so that the gap is closed for each longer series. Without any, the
  // minimum is Infinity, which lies after every bar.
  const startTime = Math.min(...closeTimes)
  if (lacksBarsSince(startTime, run)) {
    const { timeframe } = run
    await loadLonger({ timeframe, periods: [parsePineTimeframe(timeframe)!.period], startTime }, run, loaded)
  }
  return loaded
}

/**
 * Stores the bars under each period that they serve. Blocked or empty bars leave only a warning,
 * and an error is kept as well as logged, so that the promise still resolves for `Promise.all`.
 */
async function loadLower({ timeframe, periods, startTime }: RequestedSeries, run: RunSeries, loaded: OwnTimeframes) {
  // `void` drops the new length that `push` returns, so that `return warn(…)` can end the loader
  // without a value.
  const warn = (key: string, readParams: () => Record<string, string>) =>
    void loaded.logs.push({ level: 'warn', message: () => t(key, readParams()) })
  const named = () => ({ timeframe })
  try {
    const wanted = { symbol: run.symbol, timeframe, startTime }
    const { bars, quality, isCutShort } = await fetchRequestedSeries(wanted, run)
    const { warning } = quality
    const warned = () => ({ warning: warning?.() ?? '' })
    if (quality.blocked) return warn('scriptStudio.execAnalysis.lowerReplayDisabled', warned)
    if (bars.length === 0) return warn('scriptStudio.execAnalysis.lowerMissing', named)
    if (warning) warn('scriptStudio.execAnalysis.lowerReplayHint', warned)
    if (isCutShort) warn('scriptStudio.execAnalysis.lowerCutShort', named)
    const count = formatCount(bars.length)
    const message = () => t('scriptStudio.execAnalysis.lowerLoaded', { timeframe, count })
    loaded.logs.push({ level: 'info', message })
    // The periods share this one object, so a change made through one of them would show in the
    // others.
    const series = { bars, timeframe }
    for (const period of periods) loaded.series[period] = series
  } catch (failure) {
    warn('scriptStudio.execAnalysis.lowerLoadFailed', () => ({ msg: messageOf(failure) }))
    loaded.failure = failure
  }
}

/** Without these bars, the engine joins the run's own, which an instrument's first days have to do with. */
async function loadLonger({ timeframe, periods, startTime }: RequestedSeries, run: RunSeries, loaded: OwnTimeframes) {
  const warn = (reason: () => string) => {
    const message = () => t('scriptStudio.execAnalysis.olderMissing', { timeframe, reason: reason() })
    loaded.logs.push({ level: 'warn', message })
  }
  try {
    const wanted = { symbol: run.symbol, timeframe, startTime, isContinuedByRun: true }
    const { bars, quality } = await fetchRequestedSeries(wanted, run)
    // Logged before the check for blocked bars, so that a block still leaves its reason. An empty
    // answer without a warning leaves no line, as a young instrument has no older bars to miss.
    if (quality.warning) warn(quality.warning)
    if (quality.blocked || bars.length === 0) return
    const series = { bars, timeframe }
    for (const period of periods) loaded.series[period] = series
  } catch (failure) {
    warn(() => messageOf(failure))
    loaded.failure = failure
  }
}
