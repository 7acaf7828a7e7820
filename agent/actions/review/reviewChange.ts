/*
 * Runs, undoes and judges a change of the daily review. A run turns the rows and the user's drafts
 * into plans, finds their stocks, loads the day and prepares every row before the first is
 * written. The earlier state of the records goes to `begin`, and `tellRows` compares it with the
 * present one. That is why `judge` can tell from the intent alone what a run has done.
 */
import { createJournaledActionKit } from '#agent/actions/journal/createJournaledActionKit.ts'
import { resolveSwitchTarget } from '#agent/actions/symbol-switch/resolveSwitchTarget.ts'
import { t } from '#app/i18n/i18n.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import type { ReviewChange } from '#packages/core/agent/actions/ReviewChange.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { planReviewOp } from './planReviewOp.ts'
import { dropReviewDrafts, readReviewDrafts } from './reviewDrafts.ts'
import type { ReviewRowBefore, ReviewUndo } from './reviewRows.ts'

/** The review's own store comes with the first action that needs it. */
const loadRows = () => importWithRecovery(() => import('./reviewRows.ts'))

/** Writes what the user has ticked on the card into the daily review and the ledger. */
export const reviewChangeKit = createJournaledActionKit<ReviewChange, ReviewUndo, ReviewRowBefore[]>({
  prefix: 'review-change',
  type: 'review_change',
  payload: ({ reviewChange }) => reviewChange,
  confirms: () => true,
  undoable: () => true,

  async run({ action, payload, signal, assertIdentity, begin }) {
    const drafts = readReviewDrafts(action)
    // Without drafts nobody has seen the card, so a row with an unverified number is blocked.
    const plans = payload.ops.map((op, index) => planReviewOp(op, drafts?.[index], drafts !== undefined))
    const stocks: (StockInfo | undefined)[] = []
    for (const { selected, blocker, instrument } of plans) {
      const isNeeded = selected && !blocker && instrument
      const hints = instrument ? [instrument.displaySymbol, instrument.name] : []
      stocks.push(isNeeded ? await resolveSwitchTarget(instrument.instrumentId, hints, signal) : undefined)
    }
    const { openReview, prepareRow, tellRows, writeRows } = await loadRows()
    const day = await openReview(payload.date)
    // Checked after the last wait, so that rows are prepared and noted for the identity that
    // started the run.
    assertIdentity()
    const written = new Set<string>()
    const rows = payload.ops.map((op, index) => {
      return prepareRow({ index, op, plan: plans[index]!, stock: stocks[index], actionId: action.id, day, written })
    })
    const before = rows.map((row) => row.before)
    // If every row is decided already, there is nothing to note.
    if (rows.some(({ write }) => write)) await begin(before)
    await writeRows(rows)
    // Dropped only after the writing, so a failed run keeps the user's corrections.
    dropReviewDrafts(action)
    return tellRows(before)
  },

  async undo({ local, assertIdentity }) {
    const { reopenReview, undoRows } = await loadRows()
    await reopenReview(local.map(({ before }) => before))
    assertIdentity()
    return { refused: undoRows(local) }
  },

  async judge({ intent = [] }) {
    const { reopenReview, tellRows } = await loadRows()
    await reopenReview(intent.flatMap(({ targets }) => targets))
    return tellRows(intent)
  },
})

export function reviewSummary({ action }: ActionTurn): string {
  const { date = '', ops = [] } = action?.reviewChange ?? {}
  return t('chartAgent.reviewChange.summary', { date, count: ops.length })
}
