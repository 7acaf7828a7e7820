import {
  HOLDING_NUMBERS,
  hasNumbers,
  type HoldingNumber,
  type ReviewInstrument,
  type ReviewOp,
  type SeenHolding,
} from '#packages/core/agent/actions/ReviewChange.ts'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/** What the user has changed in one row of the card. A text that was never typed is absent. */
export interface ReviewOpDraft extends Partial<Record<HoldingNumber | 'buyDate', string>> {
  selected: boolean
  /** The chosen one of several candidates. */
  instrumentId?: string
}

/** What a row will write. */
export interface ReviewOpPlan extends Partial<Record<HoldingNumber, number>> {
  selected: boolean
  /** The user has chosen the instrument or changed a number. */
  edited: boolean
  instrument?: ReviewInstrument
  /** What the answer knew of the user's holding of the instrument. */
  seen: SeenHolding
  buyDate?: string
  /** Why the row can't be written. */
  blocker?: string
}

const NEEDS_INSTRUMENT = ['add_watch', 'set_battle_item', 'add_holding']
const DATE = /^\d{4}-\d{2}-\d{2}$/

/** `fromCard` says that the user has had the row before their eyes. */
export function planReviewOp(op: ReviewOp, draft: ReviewOpDraft | undefined, fromCard: boolean): ReviewOpPlan {
  const chosen = op.candidates?.find(({ instrumentId }) => instrumentId === draft?.instrumentId)
  const instrument = op.resolution ? chosen : op.instrument
  const plan: ReviewOpPlan = {
    selected: draft?.selected ?? op.selected,
    edited: chosen !== undefined,
    seen: chosen ?? op,
    ...(instrument && { instrument }),
  }
  const isMissing = !instrument && (NEEDS_INSTRUMENT.includes(op.op) || op.resolution !== undefined)
  if (isMissing) return { ...plan, blocker: op.resolution === 'ambiguous' ? 'symbol_ambiguous' : 'symbol_unresolved' }
  if (!hasNumbers(op)) return plan

  let isUnverified = false
  for (const field of HOLDING_NUMBERS) {
    const typed = draft?.[field]
    const value = typed === undefined ? op[field] : typed.trim() ? (parseTypedNumber(typed) ?? NaN) : undefined
    if (value !== undefined) plan[field] = value
    if (value !== op[field]) plan.edited = true
    else if (value !== undefined && op.numbers?.[field]) isUnverified = true
  }
  const buyDate = draft?.buyDate === undefined ? op.buyDate : draft.buyDate.trim()
  if (buyDate) plan.buyDate = buyDate
  if ((buyDate || undefined) !== op.buyDate) plan.edited = true

  if (!isComplete(op, plan)) return { ...plan, blocker: 'holding_number_missing' }
  return isUnverified && !fromCard ? { ...plan, blocker: 'holding_number_unverified' } : plan
}

function isComplete({ op, thesis }: ReviewOp, plan: ReviewOpPlan): boolean {
  const values = HOLDING_NUMBERS.flatMap((field) => plan[field] ?? [])
  const hasEnough =
    op === 'add_holding'
      ? plan.quantity !== undefined && plan.avgCost !== undefined
      : values.length > 0 || Boolean(plan.buyDate ?? thesis)
  return hasEnough && values.every((value) => value > 0) && (!plan.buyDate || DATE.test(plan.buyDate))
}
