// Reads a part of a run as if it were a run of its own, which starts with the equity that the account had by then.
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { windowInReplay, type BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import { computeBacktestStatistics, computeBacktestYears, rewardPerRisk } from '#pine/backtest/backtestStatistics.ts'
import { buildDrawdownCurve, computeMonthlyReturns } from '#pine/backtest/equityCurves.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { clipCandlesToBacktestRange } from '#scripts/runtime/output/clipCandlesToBacktestRange.ts'

export interface BacktestViewSlice {
  /** The window's first and last bar. */
  start: number
  end: number
  /** The window is narrower than the run. */
  active: boolean
  /** The window has no bars, and the whole run stands in for it. */
  isEmpty?: true
}

export type BacktestWindowAnalysis = ReturnType<typeof sliceBacktestResult>

/** Dates that hold no bar of the run show all of it. */
export function findViewSlice(result: BacktestReport, window: BacktestWindow): BacktestViewSlice {
  const { candles, symbol, timeframe, dataMeta } = result
  const { startDate, endDate } = dataMeta.replayDate ? windowInReplay(window, dataMeta.replayDate, symbol) : window
  const whole = { start: 0, end: Math.max(0, candles.length - 1), active: false }
  if (dataMeta.requestedStartDate === startDate && dataMeta.requestedEndDate === endDate) return whole
  const clipped = clipCandlesToBacktestRange({ candles, startDate, endDate, symbol, timeframe })
  const count = clipped.btCandles.length
  if (clipped.clamped || count === 0) return { ...whole, isEmpty: true }
  if (count === candles.length) return whole
  return { start: clipped.chartBarOffset, end: clipped.chartBarOffset + count - 1, active: true }
}

/** `equity` and `drawdownSeries` begin with the point before the window's first bar. */
export function sliceBacktestResult(result: BacktestReport, bars: { startIndex: number; endIndex: number }) {
  const lastBar = result.equity.length - 1
  const startIndex = clamp(bars.startIndex, 0, lastBar)
  const endIndex = clamp(bars.endIndex, startIndex, lastBar)
  const candles = sliceBars(result.candles, startIndex, endIndex + 1)
  const initialEquity = result.equity[startIndex - 1] ?? result.config.initialCapital
  const barEquity = result.equity.subarray(startIndex, endIndex + 1)
  const equity = [initialEquity, ...barEquity]
  const trades = result.trades.filter(({ entryBar, exitBar }) => entryBar >= startIndex && exitBar <= endIndex)
  const shown = {
    startIndex,
    endIndex,
    initialEquity,
    equity,
    trades,
    drawdownSeries: buildDrawdownCurve(equity, initialEquity),
    monthlyReturns: computeMonthlyReturns(barEquity, candles, initialEquity),
  }
  if (startIndex === 0 && endIndex === lastBar) return { ...shown, metrics: result.metrics }

  // No bar precedes the run's first. A window that starts there is measured over its own bars, as the run is.
  const boundaryTime = result.candles.time[startIndex - 1]
  const periodTimeSpan =
    boundaryTime === undefined
      ? undefined
      : { firstTime: boundaryTime, lastTime: candles.time.at(-1)!, count: candles.length + 1 }
  const config = { ...result.config, initialCapital: initialEquity }
  const totalBars = candles.length
  const ofWholeTrades = computeBacktestStatistics({ trades, equity, totalBars, config, candles, periodTimeSpan })
  const years = computeBacktestYears(candles, totalBars, undefined, periodTimeSpan)
  return { ...shown, metrics: withOpenProfit(ofWholeTrades, equity, years) }
}

/** A window's edges cut through trades, so its return is the change of equity and not the sum of its trades. */
function withOpenProfit(metrics: BacktestStatistics, equity: number[], years: number): BacktestStatistics {
  const initialEquity = equity[0]!
  const totalReturn = equity.at(-1)! - initialEquity
  const totalReturnPct = initialEquity > 0 ? (totalReturn / initialEquity) * 100 : 0
  const growth = 1 + totalReturnPct / 100
  const annualizedReturn = growth > 0 ? (growth ** (1 / years) - 1) * 100 : totalReturnPct
  return {
    ...metrics,
    totalReturn,
    totalReturnPct,
    annualizedReturn,
    excessReturn: totalReturnPct - metrics.buyHoldReturnPct,
    calmarRatio: rewardPerRisk(annualizedReturn, metrics.maxDrawdownPct),
  }
}
