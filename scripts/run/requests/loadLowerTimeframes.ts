// The bars inside a run's own bars: for the bar magnifier, which fills orders through them, and for the script's requests.
import { t } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { mapBarsByTime } from '#pine/runtime/requests/barMapping.ts'
import { isCoarserTimeframe, withCloseTimes } from '#pine/runtime/requests/barTimes.ts'
import type { ReplayProvider } from '#pine/strategy/StrategyRunConfig.ts'
import { BACKTEST_TIMEFRAMES } from '#scripts/backtest/marketRules.ts'
import type { RunLogLine } from '#scripts/run/RunBars.ts'
import { fetchRequestedSeries, type RunSeries } from './fetchRequestedSeries.ts'

/** The first row that reaches the run's timeframe applies. */
const REPLAY_TIMEFRAMES: [upToMinutes: number, timeframe: string | undefined][] = [
  [1, undefined],
  [5, '1m'],
  [60, '5m'],
  [1440, '30m'],
  [Infinity, '1d'],
]

/** Adjusted prices of two timeframes may differ in their last digits. */
const PRICE_TOLERANCE = 1e-9

export function replayTimeframeOf(timeframe: string): string | undefined {
  const minutes = (parsePineTimeframe(timeframe)?.seconds ?? 0) / 60
  return REPLAY_TIMEFRAMES.find(([upToMinutes]) => minutes <= upToMinutes)![1]
}

/** The timeframes to fetch for those requests of the run's own symbol that its bars are too coarse for. */
export function lowerTimeframesOf(requested: readonly PineTimeframeInfo[], runTimeframe: string): string[] {
  const own = parsePineTimeframe(runTimeframe)
  return requested
    .filter((period) => own && isCoarserTimeframe(period, own))
    .map(({ period }) => BACKTEST_TIMEFRAMES.find((id) => parsePineTimeframe(id)?.period === period) ?? `${period}m`)
}

/** The series are keyed by the script's period. One that can't be had is left out, with a line that says why. */
export async function loadLowerTimeframes(timeframes: readonly string[], run: RunSeries) {
  const loads = await Promise.all([...new Set(timeframes)].map((timeframe) => loadOne(timeframe, run)))
  const series: Record<string, PineBarSeries> = {}
  for (const { timeframe, bars } of loads) if (bars) series[parsePineTimeframe(timeframe)!.period] = { bars, timeframe }
  return { series, logs: loads.flatMap(({ logs }) => logs) }
}

/**
 * A bar is replayed only when its lower bars reach its high and its low. With some of them missing, a stop that the bar
 * has hit would stay unfilled.
 */
export function createReplayProvider({ candles, symbol, timeframe }: RunSeries, lower: PineBarSeries): ReplayProvider {
  const starts = mapBarsByTime(
    withCloseTimes({ bars: candles, timeframe, instrument: symbol }),
    withCloseTimes({ ...lower, instrument: symbol }),
  )
  const subBars = Array.from({ length: candles.length }, (_, index) => {
    const inner = sliceBars(lower.bars, starts[index]!, starts[index + 1]!)
    return reaches(inner, candles.high[index]!, candles.low[index]!) ? inner : undefined
  })
  return { getSubBars: (barIndex) => subBars[barIndex] }
}

function reaches(bars: BarColumns, high: number, low: number): boolean {
  return (
    bars.high.some((price) => price >= high * (1 - PRICE_TOLERANCE)) &&
    bars.low.some((price) => price <= low * (1 + PRICE_TOLERANCE))
  )
}

async function loadOne(
  timeframe: string,
  run: RunSeries,
): Promise<{ timeframe: string; bars?: BarColumns; logs: RunLogLine[] }> {
  const warn = (key: string, params: Record<string, string>): RunLogLine[] => [
    { level: 'warn', message: t(key, params) },
  ]
  try {
    const { bars, quality, isCutShort } = await fetchRequestedSeries({ symbol: run.symbol, timeframe }, run)
    const { warning = '' } = quality
    if (quality.blocked) return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerReplayDisabled', { warning }) }
    if (bars.length === 0) return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerMissing', { timeframe }) }
    const logs: RunLogLine[] = [
      ...(warning ? warn('scriptStudio.execAnalysis.lowerReplayHint', { warning }) : []),
      ...(isCutShort ? warn('scriptStudio.execAnalysis.lowerCutShort', { timeframe }) : []),
      {
        level: 'info',
        message: t('scriptStudio.execAnalysis.lowerLoaded', { timeframe, count: formatCount(bars.length) }),
      },
    ]
    return { timeframe, bars, logs }
  } catch (error) {
    return { timeframe, logs: warn('scriptStudio.execAnalysis.lowerLoadFailed', { msg: messageOf(error) }) }
  }
}
