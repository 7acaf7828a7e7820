// What the agent may write into the daily review: watch items, plan and notes of the day, and the holdings.
import type { NoteKey } from '#packages/core/review/records/ReviewDay.ts'
import type { BattlePlanItem } from '#packages/core/review/records/ReviewWorkflow.ts'

export const REVIEW_OPS = [
  'add_watch',
  'remove_watch',
  'set_battle_item',
  'remove_battle_item',
  'set_battle_memo',
  'append_note',
  'add_holding',
  'update_holding',
  'remove_holding',
] as const
export type ReviewOpKind = (typeof REVIEW_OPS)[number]

export const HOLDING_NUMBERS = ['quantity', 'avgCost', 'stopLoss', 'targetPrice'] as const
export type HoldingNumber = (typeof HOLDING_NUMBERS)[number]

/** As much as the review itself keeps. */
export const REVIEW_TEXT_LIMITS = {
  note: 50,
  priceLevel: 80,
  condition: 200,
  reason: 200,
  memo: 2000,
  line: 500,
} as const

export interface ReviewChange {
  /** The day of the review that the change was made for. */
  date: string
  ops: ReviewOp[]
}

export interface ReviewInstrument {
  instrumentId: string
  name: string
  displaySymbol: string
}

/** The user's open holding of an instrument, as it was when the answer was written. */
export interface SeenHolding {
  holdingId?: string
  /** The broker account, where it has a name. */
  accountName?: string
  expectedRevision?: number
  /** How many trades of it somebody has recorded. Another position takes their place. */
  recordedTrades?: number
}

/** One row of the change. Which of the optional fields it has depends on `op`. */
export interface ReviewOp extends Partial<Record<HoldingNumber, number>>, SeenHolding {
  op: ReviewOpKind
  /** Whether the row is ticked at first. */
  selected: boolean
  /** The words that named the instrument. */
  query?: string
  /** Absent when the instrument is settled. */
  resolution?: 'ambiguous' | 'unresolved'
  instrument?: ReviewInstrument
  candidates?: (ReviewInstrument & SeenHolding)[]
  /** The row was read from a picture. */
  source?: 'image'
  /** The user may correct its numbers. */
  editable?: boolean
  /** Those that the user has not written, so that they have to be looked at first. */
  numbers?: Partial<Record<HoldingNumber, 'unverified'>>
  buyDate?: string
  thesis?: string
  note?: string
  stance?: BattlePlanItem['stance']
  priceLevel?: string
  condition?: string
  reason?: string
  /** The memo, or the line of a note. */
  text?: string
  step?: NoteKey
}

const DAY_OPS: readonly ReviewOpKind[] = REVIEW_OPS.slice(0, REVIEW_OPS.indexOf('add_holding'))

/** Holdings belong to no day. All else is written into the day under review. */
export function isDayOp({ op }: Pick<ReviewOp, 'op'>): boolean {
  return DAY_OPS.includes(op)
}

export function hasNumbers({ op }: Pick<ReviewOp, 'op'>): boolean {
  return op === 'add_holding' || op === 'update_holding'
}
