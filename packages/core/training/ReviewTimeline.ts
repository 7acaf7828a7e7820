// What a finished question looks like afterwards, bar by bar. Prices are those of the chart, not whole price units.
import type { TrainingMessage } from './TrainingMessage.ts'
import type { ScaleKind, TrainingSide } from './TrainingRun.ts'

export type ReviewOpKind =
  | 'plan'
  | 'plan_cleared'
  | 'plan_amended'
  | 'entry'
  | 'add'
  | 'reduce'
  | 'exit'
  | 'exit_amended'
  | 'scale_order_placed'
  | 'scale_order_canceled'
  | 'scale_order_dropped'
  | 'exit_pending'
  | 'unfilled'
  | 'abandon'

export type ReviewExitKind = 'stop' | 'target' | 'end' | 'manual'

/** Something that the user did, or that happened to an order. */
export interface ReviewOp {
  id: string
  roundNo: number
  barIndex: number
  time: number
  sequence: number
  kind: ReviewOpKind
  side?: TrainingSide
  price?: number
  /** A share of the account. */
  size?: number
  entry?: number
  stop?: number
  target?: number
  nextOpen?: true
  exitKind?: ReviewExitKind
  returnRate?: number
  accountReturnRate?: number
  orderKind?: ScaleKind
  message?: TrainingMessage
}

/** A price that stood on the chart from one bar to another, both included. */
export interface ReviewLevel {
  kind: 'entry' | 'stop' | 'target'
  fromIndex: number
  toIndex: number
  price: number
  /** It belongs to a plan that never filled. */
  pending: boolean
}

export interface ReviewRound {
  roundNo: number
  recordId: string
  side: TrainingSide | null
  startIndex: number
  endIndex: number
  entryIndex: number | null
  exitIndex: number | null
  exitKind: ReviewExitKind | null
  exitReason: string | undefined
  entryPrice: number | null
  exitPrice: number | null
  returnRate: number
  /** Null for a round without a fill. */
  accountReturnRate: number | null
  holding: { fromIndex: number; toIndex: number } | null
  levels: ReviewLevel[]
  ops: ReviewOp[]
}

/** The account after a bar. */
export interface ReviewBarState {
  ops: readonly ReviewOp[]
  /** A stop or target of 0 means none. */
  position: { side: TrainingSide; size: number; avgCost: number; stop: number; target: number } | null
  /** A null entry fills at the next open. */
  pendingPlan: { entry: number | null } | null
  scaleOrders: Partial<Record<ScaleKind, { price: number }>>
  /** A rate, on the account, as the two below are. */
  roundPnl: number
  /** What reductions have already brought in this round. */
  realizedPnl: number
  questionReturn: number
}

export interface ReviewTimeline {
  /** The last bar that was shown before the question was asked. */
  startIndex: number
  times: readonly number[]
  priceScale: number
  rounds: readonly ReviewRound[]
  ops: readonly ReviewOp[]
  states: readonly ReviewBarState[]
  finalReturn: number
}
