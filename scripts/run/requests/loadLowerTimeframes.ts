// Fetches the bars inside a run's own bars: for the bar magnifier, and for the script's requests.
import { t } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import type { RunLogLine } from '#scripts/run/RunBars.ts'
import { fetchRequestedSeries, type RunSeries } from './fetchRequestedSeries.ts'

/** The series are keyed by the script's period. One that can't be had is left out, with a line that says why. */
export async function loadLowerTimeframes(timeframes: readonly string[], run: RunSeries) {
  // A timeframe named twice is read once. `loadOne` turns a failed fetch into a result, so one
  // failure doesn't cost the others their bars.
  const loads = await Promise.all([...new Set(timeframes)].map((timeframe) => loadOne(timeframe, run)))
  const series: Record<string, PineBarSeries> = {}
  // Whoever passes the timeframes must make sure that they parse. One that has bars but doesn't
  // parse would throw here, outside the `catch` of `loadOne`.
  for (const { timeframe, bars } of loads) if (bars) series[parsePineTimeframe(timeframe)!.period] = { bars, timeframe }
  // The first failure in the order of the timeframes, whichever came first in time.
  const failure = loads.find((load) => load.failure !== undefined)?.failure
  return { series, logs: loads.flatMap(({ logs }) => logs), failure }
}

/**
 * Only a thrown error sets `failure`. Blocked or empty bars are an ordinary outcome, told by the
 * log line alone.
 */
async function loadOne(
  timeframe: string,
  run: RunSeries,
): Promise<{ timeframe: string; bars?: BarColumns; logs: RunLogLine[]; failure?: unknown }> {
  // The text is put together when the line is read, so it follows the language of that moment.
  const warn = (key: string, readParams: () => Record<string, string>): RunLogLine[] => [
    { level: 'warn', message: () => t(key, readParams()) },
  ]
  const named = () => ({ timeframe })
  try {
    const { bars, quality, isCutShort } = await fetchRequestedSeries({ symbol: run.symbol, timeframe }, run)
    const { warning } = quality
    const warned = () => ({ warning: warning?.() ?? '' })
    // Comes before the check for emptiness, so that a blocked series without bars is reported with
    // the reason for the block.
    if (quality.blocked) return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerReplayDisabled', warned) }
    if (bars.length === 0) return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerMissing', named) }
    const count = formatCount(bars.length)
    // Doubts about quality and length come before the line that reports success, and they don't
    // keep the bars from being used.
    const logs: RunLogLine[] = [
      ...(warning ? warn('scriptStudio.execAnalysis.lowerReplayHint', warned) : []),
      ...(isCutShort ? warn('scriptStudio.execAnalysis.lowerCutShort', named) : []),
      { level: 'info', message: () => t('scriptStudio.execAnalysis.lowerLoaded', { timeframe, count }) },
    ]
    return { timeframe, bars, logs }
  } catch (failure) {
    const reason = () => ({ msg: messageOf(failure) })
    return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerLoadFailed', reason), failure }
  }
}
