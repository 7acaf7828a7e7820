import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { BacktestConfig, BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import type { BacktestResult } from '#pine/backtest/BacktestResult.ts'
import type { ScriptFields } from '#scripts/library/store/ScriptState.ts'
import type { RunNotice, ScriptRunDataMeta } from './RunBars.ts'

/** What the user asks of a run. The script and the instrument supply the rest. */
export interface BacktestSettings {
  backtestConfig: BacktestConfig
  /** The fields of `backtestConfig` that win over the script's own. */
  explicitFields?: readonly string[]
  tradeDirection: BacktestTradeDirection
}

/** A backtest's result with all that a report says about its run. Nothing in it follows later changes of settings. */
export interface BacktestReport extends BacktestResult {
  symbol: StockInfo
  timeframe: string
  tradeDirection: BacktestTradeDirection
  /** The window's bars, one for each point of `equity`. */
  candles: BarColumns
  backtestBarCount: number
  dataMeta: ScriptRunDataMeta
  /** None of these is repeated in `warnings`. A look-ahead comes first. */
  notices: RunNotice[]
  /** The script may have read prices before they were known. Such a report gets no grade. */
  hasUnsafeLookahead: boolean
}

export function backtestSettingsOf(state: ScriptFields): BacktestSettings {
  const { backtestConfig, explicitBacktestConfigFields, tradeDirection } = state
  return { backtestConfig, explicitFields: explicitBacktestConfigFields, tradeDirection }
}
