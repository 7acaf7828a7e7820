// The records of a backtest. Money is in the instrument's currency, a percent value of 12.5 means 12.5 %, times are
// milliseconds, and bars are counted from the first one after the warm-up.
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { BacktestProjectionConfig } from './BacktestConfig.ts'
import type { RejectReasonCounters } from './runPolicy.ts'

/** "close_all" is a forced close: the sale on the last bar, a margin call or a risk halt. */
export type BacktestExitReason = 'signal' | 'stop_loss' | 'take_profit' | 'close_all'

/** Each partial exit is a trade of its own. */
export interface BacktestTrade {
  /** The id of the entry order, which many trades share. */
  id: string
  direction: TradeDirection
  /** The average price of the position. */
  entryPrice: number
  entryBar: number
  entryTime: number
  exitPrice: number
  exitBar: number
  exitTime: number
  qty: number
  /** Before `fee`. */
  pnl: number
  /** The trade's share of the entry commission, and the exit commission. */
  fee: number
  netPnl: number
  holdingBars: number
  /** `netPnl` in percent of the value at entry. */
  returnPct: number
  exitReason: BacktestExitReason
}

/** One fill. Closing a long position is a "sell". */
export interface BacktestSignal {
  barIndex: number
  time: number
  type: 'buy' | 'sell'
  price: number
  label: string
}

/** The account at the end of one bar. */
export interface BacktestRuntimeSnapshot {
  barIndex: number
  time: number
  equity: number
  cash: number
  /** Below 0 for a short position. */
  positionSize: number
  positionAvgPrice: number
  positionDirection: TradeDirection | 'flat'
}

export interface YearlyReturn {
  year: number
  returnPct: number
  startEquity: number
  endEquity: number
}

export interface MonthlyReturn extends YearlyReturn {
  /** 0 is January. Months are those of UTC+8 in every market. */
  month: number
}

/** No field is NaN. `annualizedReturn`, `sortinoRatio`, `calmarRatio` and `profitFactor` may be +Infinity. */
export interface BacktestStatistics {
  totalTrades: number
  winTrades: number
  lossTrades: number
  flatTrades: number
  /** Percent. Flat trades are left out. */
  winRate: number
  /** The net profit of the closed trades. An open position adds nothing. */
  totalReturn: number
  totalReturnPct: number
  /** Percent. */
  annualizedReturn: number
  totalFees: number
  grossProfit: number
  /** Not negative, like `avgLoss` and the drawdowns. */
  grossLoss: number
  maxDrawdown: number
  maxDrawdownPct: number
  buyHoldReturnPct: number
  buyHoldMaxDrawdownPct: number
  /** Percentage points above buy and hold. */
  excessReturn: number
  sharpeRatio: number
  sortinoRatio: number
  calmarRatio: number
  avgWin: number
  avgLoss: number
  profitFactor: number
  avgHoldingBars: number
  maxConsecutiveWins: number
  maxConsecutiveLosses: number
  /** The mean net profit of a trade that is not flat. */
  expectancy: number
  minHoldingBars: number
  maxHoldingBars: number
  medianHoldingBars: number
  /** The value traded in a year, in multiples of the mean equity. */
  annualTurnover: number
  tradesPerMonth: number
}

/** `equity`, `drawdownSeries`, `positionState` and `runtimeSnapshots` have one entry for each bar. */
export interface BacktestResult {
  trades: BacktestTrade[]
  equity: Float64Array
  /** Percent below the running peak: 0 or negative. */
  drawdownSeries: Float64Array
  monthlyReturns: MonthlyReturn[]
  yearlyReturns: YearlyReturn[]
  /** 1 is long, -1 short and 0 flat. */
  positionState: Int8Array
  signals: BacktestSignal[]
  metrics: BacktestStatistics
  /** The settings that the run really used. */
  config: BacktestProjectionConfig
  /** The size of the position on the last bar. */
  readonly openQty: number
  /** In the language that the page has when they are read. */
  readonly warnings: string[]
  interactionStats: {
    entryRejectReasons: RejectReasonCounters['entry']
    closeRejectReasons: RejectReasonCounters['close']
  }
  readonly runtimeSnapshots: BacktestRuntimeSnapshot[]
}
