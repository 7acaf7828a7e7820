// The record of one round of simulated trading. The page and the drill service play by it, and send it to each other.
// Prices are whole numbers of price units: with the price scale 100, a price of 10.59 is 1059. Rates, sizes and
// fractions are plain: 0.05 is 5 %. Sizes are shares of the account.
import type { Candle, LimitFlag } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { TrainingMessage } from './TrainingMessage.ts'

export const TRAINING_SCHEMA_VERSION = 4

export type TrainingSide = 'long' | 'short'
export type ExitTrigger = 'stop' | 'target'
export type ScaleKind = 'add' | 'reduce'
export type TrainingMode = 'manual' | 'random' | 'practice'
export type HaltReason = 'stop' | 'target' | 'void' | 'window' | 'manual' | 'end'

export interface TrainingPlan {
  side: TrainingSide
  entryCents: number
  /** Both exits are 0 in a "market" plan. */
  stopCents: number
  targetCents: number
  /** Without a mode, the entry waits for its price. */
  entryMode?: 'next_open' | 'market'
  size?: number
}

/** A price that an order waits for: one above the market until the price rises to it, one below until it falls. */
export interface WaitingPrice {
  priceCents: number
  waitsFor: 'rise' | 'fall'
  /** The price was reached while it was locked at its daily limit. The order takes the first open that is not. */
  isDue?: true
}

export type EntryOrder = { kind: 'next_open'; isDue?: true } | ({ kind: 'limit' } & WaitingPrice)

export type ScaleOrder = WaitingPrice & { fraction: number }

export interface PendingExit {
  /** The price was locked at its daily limit when the exit came due. */
  reason: 'locked'
  trigger: ExitTrigger
  lock: LimitFlag
  triggerTime: number
}

export interface TrainingPosition {
  side: TrainingSide
  entryIndex: number
  stopCents: number
  targetCents: number
  size: number
  /** The largest size held so far, on which the trade's return is measured. */
  baseSize: number
  /** Σ(share ÷ entry price) of what is held. The average entry price is `size` divided by it. */
  units: number
  pendingExit?: PendingExit
  scaleOrders?: Partial<Record<ScaleKind, ScaleOrder>>
  /** The account return that reductions have realised. */
  realizedPnl?: number
}

export type FillNote =
  | { kind: 'both_hit'; stopCents: number; targetCents: number }
  | { kind: 'gap_entry'; planCents: number }
  | { kind: 'gap_exit'; trigger: ExitTrigger; planCents: number }
  | { kind: 'limit_pending'; trigger: ExitTrigger; lock: LimitFlag }
  | { kind: 'limit_deferred'; trigger: ExitTrigger; lock: LimitFlag; triggerTime: number; planCents: number }
  | { kind: 'void'; against: ExitTrigger }
  | { kind: 'sample_end_forced' }

/** At the bar's close, at the open that the order asked for, at the order's own price, or at an open beyond it. */
export type FillBasis =
  | 'chart_close_simulation'
  | 'next_open_simulation'
  | 'chart_limit_simulation'
  | 'gap_open_simulation'

export interface TrainingEvent {
  /** Counts from 1 within the round. */
  sequence: number
  kind: 'plan' | 'clear' | 'amend' | 'order' | 'fill' | 'trigger' | 'finish' | 'constraint' | 'unfilled'
  /** The start of the bar on which it happened. */
  time: number
  message: TrainingMessage | null
  /** A plan that follows another without a "clear" between them changes it. */
  plan?: TrainingPlan
  /** The exits that an "amend" has given to the open position. */
  stopCents?: number
  targetCents?: number
  side?: 'buy' | 'sell'
  /** An "order" without a price takes the resting one of its `scale` back. */
  priceCents?: number
  /** Only events that close a trade have it. */
  returnRate?: number
  accountReturnRate?: number
  /** A share of the account, and in an "order" what its command calls `fraction`. */
  size?: number
  scale?: ScaleKind
  feeRate?: number
  fillBasis?: FillBasis
  trigger?: ExitTrigger
  note?: FillNote
}

export interface EquityMark {
  time: number
  returnRate: number
}

/** The first answer to a command. The same command, sent again within its round, gets it again. */
export interface CommandReceipt {
  commandId: string
  /** The `trainingCommandKey` of the command. */
  key: string
  /** The run's sequence after the command. */
  sequence: number
}

export interface TrainingSource {
  symbol: StockInfo
  timeframe: string
  /** Closed bars in rising order of time. */
  candles: readonly Candle[]
  priceScale: number
  /** Names the state of the bars' data. */
  dataRevision: string
  adjust: string
  /** How many bars the question has. A page that plays it at the service holds only those up to the cursor. */
  sampleLength?: number
}

export interface TrainingRun {
  schemaVersion: typeof TRAINING_SCHEMA_VERSION
  /** All rounds of a question share it. */
  id: string
  owner: string
  source: TrainingSource
  mode: TrainingMode
  rules: { feeRate: number }
  startIndex: number
  /** The last bar that the user has seen. */
  cursor: number
  /** How many commands have been applied. */
  sequence: number
  status: 'active' | 'finished'
  haltReason?: HaltReason
  /** The question ends before the instrument's data does. */
  windowTruncated: boolean
  plan: TrainingPlan | null
  entryOrder: EntryOrder | null
  position: TrainingPosition | null
  events: readonly TrainingEvent[]
  receipts: Readonly<Record<string, CommandReceipt>>
  marks: readonly EquityMark[]
}

export interface TrainingRoundSummary {
  id: string
  startTime: number
  endTime: number
  side: TrainingSide | null
  returnRate: number
  /** Null for a round without a fill. */
  accountReturnRate: number | null
  realizedR: number | null
  maxFavorableExcursion: number | null
  maxAdverseExcursion: number | null
  holdingBars: number
  maxDrawdown: number
  closedTrades: number
  haltReason: HaltReason | undefined
  mode: TrainingMode
  /** Practice rounds are not scored. */
  scored: boolean
}
