import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { BacktestProjectionConfig } from '#pine/backtest/BacktestConfig.ts'
import type { BacktestResult, BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import type { ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import type { NumericRange } from '#scripts/optimizer/sweep/paramGrid.ts'
import type { WalkForwardWindow, WindowOptions } from './walkForwardWindows.ts'

export interface ParamRange extends NumericRange {
  /** The title of the input. */
  name: string
}

export interface ParamCombination {
  params: ParamValues
}

export type SliceResult = Pick<BacktestResult, 'metrics' | 'trades' | 'equity'> & {
  /** The settings that the run really used. */
  config: Pick<BacktestProjectionConfig, 'initialCapital' | 'riskFreeRate' | 'pointValue'>
}

/** Backtests just these bars, from the initial capital and without a warm-up. It rejects when the run fails. */
export type BacktestSlice = (candles: BarColumns, params: ParamValues) => Promise<SliceResult>

export interface WalkForwardOptions extends WindowOptions {
  optimizeTarget: 'sharpe'
  paramRanges: readonly ParamRange[]
  onProgress?: (percent: number, windowsDone: number, windowCount: number) => void
  signal?: AbortSignal
}

export interface WalkForwardWindowResult {
  window: WalkForwardWindow
  /** Undefined if no run in sample may win. The window's figures are then those of an account at rest. */
  bestParams: ParamValues | undefined
  inSampleMetrics: BacktestStatistics
  outOfSampleMetrics: BacktestStatistics
  inSampleTrades: number
  outOfSampleTrades: number
  /** The share of the in-sample Sharpe ratio that was lost out of sample, from −1 to 2. */
  sharpDecay: number
  /** The same of the return for each bar. */
  returnDecay: number
}

export interface WalkForwardResult {
  windows: WalkForwardWindowResult[]
  /** Of all out-of-sample parts as one track record. */
  aggregatedOOSMetrics: BacktestStatistics
  aggregatedEquity: number[]
  /** Like `consistencyScore`, of the windows that traded out of sample. */
  avgSharpeDecay: number
  /** From 0 to 100, like `paramStability`. */
  consistencyScore: number
  paramStability: number
  /** Out-of-sample profit for each bar, divided by in-sample profit for each bar. */
  efficiencyRatio: number
  config: WalkForwardOptions
}
