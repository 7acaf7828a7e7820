// What the drill service and the page send each other, under `OPERATIONS_ROUTES.drills`.
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import type { TrainingMessage } from '#packages/core/training/TrainingMessage.ts'
import type { CommandReceipt, TrainingRoundSummary, TrainingRun } from '#packages/core/training/TrainingRun.ts'

export const DRILL_BOARDS = ['all', 'main', 'star', 'chinext'] as const
export const DRILL_TIMEFRAMES = ['15m', '30m', '1h', '1d', '1w'] as const
export const MIN_QUESTION_DAYS = 5
export const MAX_QUESTION_DAYS = 120
export const DEFAULT_QUESTION_DAYS = 20
/** The most commands of one step. */
export const MAX_STEP_COMMANDS = 50

/** A void attempt never left its first bar, and doesn't count. */
export type AttemptState = 'active' | 'locked' | 'void'
export type DrillBoard = (typeof DRILL_BOARDS)[number]
export type DrillTimeframe = (typeof DRILL_TIMEFRAMES)[number]

export interface DrillStartRequest {
  timeframe: '15m'
  adjust: string
  questionBars: number
  questionDays: number
  board: DrillBoard
}

/** The page has the bars, so a run travels without them. */
export type DrillRun = Omit<TrainingRun, 'source'>

export interface DrillBars {
  /** The index, among the session's bars, of the first item. */
  from: number
  items: Candle[]
}

/**
 * A question as far as it has been played. While it runs, its dates are moved by whole weeks and it has no name; once
 * it has ended, it is sent again from its first bar with its true dates.
 */
export interface DrillSessionView {
  id: string
  status: 'active' | 'finished'
  questionNo: number
  market: MarketCode
  assetType: AssetType
  timeframe: '15m'
  adjust: string
  priceScale: number
  /** The last bar shown when the question opens. */
  startIndex: number
  totalBars: number
  questionDays: number
  /** Whether it is one of the day's questions. */
  official: boolean
  /** The day whose question it is. */
  editionDay?: string
  /** Only while one of the day's questions is played for the boards. Without it, such a question is practice. */
  attempt?: { no: number; seq: number; max: number; state: AttemptState }
  bars: DrillBars
  run: DrillRun
  /** The rounds that have ended and been followed by another, or by the end of the question. */
  rounds: TrainingRoundSummary[]
  /** The fills of those rounds, for the marks on the chart. Only with the first bar. */
  pastFills?: TrainingRun['events']
}

export interface DrillAdvance {
  count: number
  /** Counts bars of this timeframe, and ends with the last bar of one. */
  until?: DrillTimeframe
  stopOnEvent?: boolean
}

export interface DrillStepRequest {
  commands: DrillCommand[]
  /** How many of the session's bars the page has. With fewer than there are, it may not advance. */
  knownBars: number
  /** The number of ended rounds, plus one. */
  expectedRound: number
  advance?: DrillAdvance
  response?: 'delta'
}

export interface DrillDelta {
  eventsBase: number
  marksBase: number
  state: Omit<DrillRun, 'events' | 'marks' | 'receipts'>
  appendEvents: DrillRun['events']
  appendMarks: DrillRun['marks']
}

export interface DrillStepResult {
  session: Omit<DrillSessionView, 'run'> & { run?: DrillRun }
  delta?: DrillDelta
  receipts: CommandReceipt[]
  /** The refused command. Those after it were not tried. */
  rejected?: { commandId: string; reason: TrainingMessage }
  /** The round that this step has ended. */
  record?: DrillRecord
  rounds: TrainingRoundSummary[]
  advanced: number
}

/** A round that has ended, with everything that happened in it. */
export interface DrillRecord extends TrainingRoundSummary {
  roundNo: number
  plan: TrainingRun['plan']
  events: TrainingRun['events']
}

export interface DrillReview {
  id: string
  status: 'finished'
  questionNo: number
  official: boolean
  market: MarketCode
  /**
   * Without a name, and with "Q" and the question's number for a code, while it must not be known: until the day of an
   * official question has closed, and for others when its player hides instruments. All dates are then moved, too.
   */
  symbol: { name: string; code: string; market: MarketCode }
  timeframe: '15m'
  adjust: string
  priceScale: number
  startIndex: number
  finishReason?: string
  bars: DrillBars
  run: DrillRun
  /** The trading days after the question. */
  futureBars: Candle[]
  records: DrillRecord[]
  /** When the question ended, in ms. */
  finishedAt: number
  /** By the service's clock. */
  durationMs: number
}
