// What the broker reports of a strategy run. Backtest reports are worked out from these records.
import type { TradeDirection } from './PineStrategyCommand.ts'

export type BacktestMode = 'ohlc_approx' | 'replay'

/** "close_all" is the liquidation on the last bar alone. A script's own `strategy.close_all` fills as "signal". */
export type ExitKind =
  | 'signal'
  | 'take_profit'
  | 'stop_loss'
  | 'trailing_stop'
  | 'margin_call'
  | 'risk_halt'
  | 'close_all'

export const STRATEGY_REJECT_REASONS = [
  'no_position',
  'exit_without_triggers',
  'risk_direction_blocked',
  'pyramiding_limit',
  'risk_drawdown_stop',
  'risk_daily_loss',
  'risk_position_size',
  'invalid_entry_price',
  'qty_below_lot',
  'market_sim_short_blocked',
  'market_sim_limit_up',
  'market_sim_limit_down',
  'market_sim_t1',
] as const

export type StrategyRejectReason = (typeof STRATEGY_REJECT_REASONS)[number]

export interface StrategyRejection {
  barIndex: number
  signalId: string
  /** Absent when the command was refused before it became an order. */
  orderId?: string
  phase: 'entry' | 'close'
  reason: StrategyRejectReason
}

/** What the script's `strategy.risk.*` calls have set. An absent limit doesn't apply. */
export interface StrategyRiskSettings {
  allowedDirection: TradeDirection | 'all'
  /** Percent of the initial capital. */
  maxDrawdownPct?: number
  maxDrawdownCash?: number
  maxPositionSize?: number
  /** Percent of the equity at the start of the day. */
  maxIntradayLossPct?: number
  maxIntradayLossCash?: number
}

export interface ReportedFill {
  orderId: string
  signalId: string
  barIndex: number
  /** The bar on which the order was placed. */
  signalBarIndex: number
  time: number
  /** After slippage and rounding to the tick. */
  price: number
  qty: number
  /** "long" buys and "short" sells. */
  direction: TradeDirection
  /** For a reversal this includes the fees for closing the old position and for opening the new one. */
  commission: number
  /** The slippage in ticks. */
  slippage: number
  isExit: boolean
  isOrder?: boolean
  fromEntryId?: string
  exitKind?: ExitKind
}

/** One reduction of the position. Its entry is that of the whole position: the first bar and the average price. */
export interface ClosedTrade {
  entryBar: number
  entryTime: number
  entryPrice: number
  exitBar: number
  exitTime: number
  exitPrice: number
  direction: TradeDirection
  qty: number
  /** The profit after `commission`. */
  pnl: number
  /** The closed quantity's share of the entry fees, and the exit's fee. */
  commission: number
  maxRunup: number
  maxDrawdown: number
  exitReason: ExitKind
  entryId: string
  exitOrderId: string
}

/** The account at the end of a bar. */
export interface BarSnapshot {
  barIndex: number
  time: number
  open: number
  high: number
  low: number
  close: number
  equity: number
  cash: number
  netprofit: number
  openprofit: number
  /** Below 0 for a short position. */
  positionSize: number
  positionAvgPrice: number
  closedTrades: number
  /** Snapshots with equal settings share one record. */
  riskSettings: Readonly<StrategyRiskSettings>
  riskHalted: boolean
}

export interface StrategyExecutionReport {
  processOrdersOnClose: boolean
  calcOnEveryTick: boolean
  calcOnOrderFills: boolean
  backtestMode: BacktestMode
  fills: ReportedFill[]
  closedTrades: ClosedTrade[]
  /** Exactly one for each bar, those of the warm-up included. */
  barSnapshots: BarSnapshot[]
  riskSettings: StrategyRiskSettings
  rejections: StrategyRejection[]
  /** The pending orders are counted before the final liquidation. */
  pendingOrdersAtEnd: number
  liquidatedAtEnd: boolean
  marginCallBars: number[]
  riskHaltBars: number[]
  exitWithoutTriggersCount: number
  pointValueMissing?: true
  /** The first bar that may trade. Present only after a warm-up, like the count of commands dropped during it. */
  windowStartIndex?: number
  warmupDroppedCommandCount?: number
}
