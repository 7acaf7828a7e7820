import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { TRADING_DAYS_PER_YEAR } from '#packages/core/chart/marketConstants.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { BacktestStatistics, BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { computeBacktestStatistics, YEAR_MS } from '#pine/backtest/backtestStatistics.ts'
import type { ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import type { SliceResult, WalkForwardWindowResult } from './WalkForwardResult.ts'
import { inSampleBarCount, outOfSampleBarCount } from './walkForwardWindows.ts'

/** Without these bounds, one window whose in-sample value is near zero would outweigh all the others. */
const MIN_DECAY = -1
const MAX_DECAY = 2
const SHORTEST_YEARS = 0.01
/** One parameter's jump counts for at most this many times its former value. */
const MAX_DRIFT = 3

type Windows = readonly WalkForwardWindowResult[]
type Chosen = { bestParams: ParamValues }

/** The windows in which some run was fit to win. The others count in no score. */
export function chosenWindowsOf<Window extends Pick<WalkForwardWindowResult, 'bestParams'>>(
  windows: readonly Window[],
): (Window & Chosen)[] {
  return windows.filter((window): window is Window & Chosen => window.bestParams !== undefined)
}

/** Without a trade on its unseen bars, a window tells nothing of how its values hold there. */
export function tradedWindowsOf(windows: Windows): WalkForwardWindowResult[] {
  return chosenWindowsOf(windows).filter(({ outOfSampleTrades }) => outOfSampleTrades > 0)
}

/** What earned nothing in sample has lost everything: two losses must not make a good ratio. */
export function computeDecay(inSample: number, outOfSample: number): number {
  return inSample > 0 ? clamp((inSample - outOfSample) / inSample, MIN_DECAY, MAX_DECAY) : 1
}

export function computeAverageSharpeDecay(windows: Windows): number {
  return meanOf(tradedWindowsOf(windows), ({ sharpDecay }) => sharpDecay)
}

/** 1 for a strategy that earns as much on each bar out of sample as it did in sample. */
export function computeEfficiency(allWindows: Windows): number {
  const windows = chosenWindowsOf(allWindows)
  const inSample =
    meanOf(windows, (each) => each.inSampleMetrics.totalReturn) /
    meanOf(windows, (each) => inSampleBarCount(each.window))
  const outOfSample =
    meanOf(windows, (each) => each.outOfSampleMetrics.totalReturn) /
    meanOf(windows, (each) => outOfSampleBarCount(each.window))
  return inSample > 0 ? outOfSample / inSample : 0
}

/** Up to 50 points for profitable windows, 40 for little decay and 10 for enough trades, less 15 for collapses. */
export function computeConsistencyScore(allWindows: Windows): number {
  const windows = tradedWindowsOf(allWindows)
  if (windows.length === 0) return 0
  const profitable = meanOf(windows, (each) => Number(each.outOfSampleMetrics.totalReturn > 0))
  const decay = meanOf(windows, (each) => (Math.max(0, each.sharpDecay) + Math.max(0, each.returnDecay)) / 2)
  const traded = meanOf(windows, (each) =>
    Math.min(1, each.outOfSampleTrades / Math.max(3, Math.floor(each.inSampleTrades * 0.3))),
  )
  const collapsed = meanOf(windows, (each) => Number(each.returnDecay > 0.7 || each.sharpDecay > 0.9))
  return clamp(profitable * 50 + (1 - Math.min(1, decay / 1.2)) * 40 + traded * 10 - collapsed * 15, 0, 100)
}

/** 100 when every window chose the same values. */
export function computeParamStability(allWindows: readonly Pick<WalkForwardWindowResult, 'bestParams'>[]): number {
  const windows = chosenWindowsOf(allWindows)
  const drifts = windows
    .slice(1)
    .flatMap(({ bestParams }, index) => driftOf(windows[index]!.bestParams, bestParams) ?? [])
  return (1 - Math.min(1, meanOf(drifts, Number))) * 100
}

export function computeAggregatedMetrics(
  trades: readonly BacktestTrade[],
  equity: ArrayLike<number>,
  candles: BarColumns,
  config: SliceResult['config'],
): BacktestStatistics {
  const spanMs = candles.length > 1 ? candles.time[candles.length - 1]! - candles.time[0]! : 0
  return computeBacktestStatistics({
    trades,
    equity,
    candles,
    totalBars: candles.length,
    config,
    years: Math.max(spanMs > 0 ? spanMs / YEAR_MS : candles.length / TRADING_DAYS_PER_YEAR, SHORTEST_YEARS),
  })
}

function driftOf(previous: ParamValues, current: ParamValues): number | undefined {
  const names = Object.keys({ ...previous, ...current })
  if (names.length === 0) return undefined
  return meanOf(names, (name) => {
    const [before, after] = [previous[name], current[name]]
    if (before === undefined || after === undefined) return 1
    return Math.min(Math.abs(after - before) / Math.max(Math.abs(before), 1), MAX_DRIFT)
  })
}

function meanOf<Item>(items: readonly Item[], valueOf: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + valueOf(item), 0) / (items.length || 1)
}
