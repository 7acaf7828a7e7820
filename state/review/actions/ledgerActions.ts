import { t } from '#app/i18n/i18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { changeBetween, namesOfChange } from '#packages/core/records/partialChange.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { INITIAL_CAPITAL_ID, type CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import { defaultCurrencyOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { HOLDING_PLAN } from '#packages/core/review/ledger/joinHolding.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import type { HoldingDecision, HoldingReview } from '#packages/core/review/records/ReviewDay.ts'
import { reviewMarketToday, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { entryIds, LEDGER_OUTBOX_KINDS } from '#state/review/outbox/ReviewOutboxEntry.ts'
import type { ReviewActions } from '#state/review/ReviewState.ts'
import type { ReviewContext } from './ReviewContext.ts'

/** They are worked out from the trades, or come from the review of a date. */
const DERIVED_FIELDS = ['quantity', 'avgCost', 'revision', 'mutationId', 'updatedAt']
const SHOWN_FIELDS = ['decision', 'reviewConclusion', 'thesisValid'] as const satisfies (keyof Holding)[]

type LedgerActions = Pick<
  ReviewActions,
  | 'upsertHolding'
  | 'updateHolding'
  | 'deleteHolding'
  | 'updateHoldingReview'
  | 'addCapital'
  | 'deleteCapitalEntry'
  | 'setInitialCapital'
  | 'clearLedgerLocal'
>

/** The holdings with their trades, and the user's own money. */
export function createLedgerActions({ store, outbox }: ReviewContext): LedgerActions {
  const { getState: get, setState: set } = store

  function updateHolding(id: string, patch: Partial<Holding>): void {
    const before = get().holdings.find((holding) => holding.id === id)
    if (!before) return
    const now = Date.now()
    const holding = normalizeHolding(
      withoutShownFields({
        ...before,
        ...patch,
        id,
        revision: (before.revision ?? 0) + 1,
        mutationId: crypto.randomUUID(),
        updatedAt: now,
      }),
    )
    set(({ holdings }) => ({
      holdings: holdings.map((other) => (other.id === id ? holding : other)),
      lastSavedAt: now,
    }))
    saveHolding(
      holding,
      namesOfChange(changeBetween(before, holding, HOLDING_PLAN)).filter(isOwnChange(before, holding)),
    )
  }

  function createHolding(given: Partial<Holding>): void {
    const now = Date.now()
    const { symbol = '', market = '' } = given
    const holding = normalizeHolding<Holding>(
      withoutShownFields({
        name: symbol,
        currency: defaultCurrencyOf(market),
        quantity: 0,
        avgCost: 0,
        buyDate: null,
        status: 'active',
        thesis: '',
        trades: [],
        deletedAt: null,
        ...given,
        symbol,
        market,
        id: `h-${now}-${randomLetters()}`,
        createdAt: now,
        updatedAt: now,
        revision: 1,
        mutationId: crypto.randomUUID(),
      }),
    )
    set(({ holdings }) => ({
      holdings: [holding, ...holdings],
      selectedStockSymbol: holding.symbol,
      activeStep: 'holdings',
      lastSavedAt: now,
    }))
    saveHolding(holding, [])
  }

  function saveHolding(holding: Holding, changed: string[]): void {
    const { id, mutationId = '' } = holding
    const writeId = mutationId || crypto.randomUUID()
    outbox.write({ kind: 'holding', id: entryIds.holding(id, mutationId), holding, changed }, { writeId })
  }

  function saveCapital(entry: CapitalEntry): void {
    outbox.write({ kind: 'capital', id: entryIds.capital(entry.id), entry }, { ts: entry.ts })
  }

  return {
    updateHolding,

    upsertHolding({ id, ...holding }) {
      if (id) updateHolding(id, holding)
      else createHolding(holding)
    },

    deleteHolding(id) {
      const deletedAt = Date.now()
      if (!get().holdings.some((holding) => holding.id === id && !holding.deletedAt)) return
      // With an id of its own, the answer to an earlier save doesn't take this version's place.
      const deletion = { deletedAt, mutationId: crypto.randomUUID() }
      set(({ holdings }) => ({
        holdings: holdings.map((holding) => (holding.id === id ? { ...holding, ...deletion } : holding)),
        lastSavedAt: deletedAt,
      }))
      outbox.write({ kind: 'deleteHolding', id: entryIds.deleteHolding(id), holdingId: id })
    },

    updateHoldingReview(holdingId, patch) {
      const { reviewDate, reviewMarket: market, holdingReviewsByDate, holdings } = get()
      const reviews = holdingReviewsByDate[reviewDate] ?? []
      const known = reviews.find((review) => review.holdingId === holdingId)
      const holding = holdings.find(({ id }) => id === holdingId)
      const now = Date.now()
      const decision = 'decision' in patch ? patch.decision : (known?.decision ?? holding?.decision)
      const item = withoutUndefined<HoldingReview>({
        id: known?.id ?? `hr-${reviewDate}-${holdingId}`,
        reviewDate,
        holdingId,
        decision: decision as HoldingDecision | undefined,
        conclusion: patch.conclusion ?? known?.conclusion ?? holding?.reviewConclusion ?? '',
        thesisValidity: patch.thesisValidity ?? known?.thesisValidity ?? holding?.thesisValid,
        thesisFeedback: patch.thesisFeedback ?? known?.thesisFeedback ?? null,
        createdAt: known?.createdAt ?? now,
        updatedAt: now,
      })
      const others = reviews.filter((review) => review !== known)
      set({ holdingReviewsByDate: { ...holdingReviewsByDate, [reviewDate]: [...others, item] }, lastSavedAt: now })
      const id = entryIds.holdingReview(reviewDate, holdingId, market)
      const owed = outbox.ofKind('holdingReview').filter((entry) => entry.id === id)
      const names = namesOfChange(changeBetween(known ?? {}, item, { each: 'whole' }))
      const changed = [...new Set([...owed.flatMap((entry) => entry.changed), ...names])]
      outbox.write({ kind: 'holdingReview', id, reviewDate, market, item, changed })
    },

    addCapital(amount, note = '') {
      if (!isFiniteNumber(amount) || amount === 0) return
      const ts = outbox.nextStamp()
      const entry: CapitalEntry = {
        id: `cap-${ts}-${randomLetters()}`,
        date: today(get().reviewMarket),
        ts,
        type: amount > 0 ? 'deposit' : 'withdraw',
        amount,
        note: note.trim() || t(amount > 0 ? 'residualUi.review.capitalIncrease' : 'residualUi.review.capitalDecrease'),
      }
      set(({ capitalLedger }) => ({ capitalLedger: [entry, ...capitalLedger], lastSavedAt: ts }))
      saveCapital(entry)
    },

    deleteCapitalEntry(id) {
      set(({ capitalLedger }) => ({
        capitalLedger: capitalLedger.filter((entry) => entry.id !== id),
        lastSavedAt: Date.now(),
      }))
      outbox.removeById(entryIds.capital(id))
      outbox.write({ kind: 'deleteCapital', id: entryIds.deleteCapital(id), entryId: id })
    },

    setInitialCapital(amount) {
      if (!isFiniteNumber(amount)) return
      const ts = outbox.nextStamp()
      set({ initialCapital: amount, lastSavedAt: ts })
      const date = today(get().reviewMarket)
      saveCapital({ id: INITIAL_CAPITAL_ID, date, ts, type: 'init', amount })
    },

    clearLedgerLocal: () =>
      set((state) => ({
        holdings: [],
        initialCapital: 0,
        capitalLedger: [],
        outbox: state.outbox.filter(({ kind }) => !LEDGER_OUTBOX_KINDS.has(kind)),
      })),
  }
}

/** Money is kept in one currency, and its dates go by the market that is under review. */
function today(market: ReviewMarket): string {
  return reviewMarketToday(Date.now(), market)
}

/** Whether a holding is active or closed follows from its trades. Only hiding it is the user's own doing. */
function isOwnChange(before: Holding, after: Holding): (name: string) => boolean {
  const hasHidden = (before.status === 'hidden') !== (after.status === 'hidden')
  return (name) => !DERIVED_FIELDS.includes(name) && (name !== 'status' || hasHidden)
}

function withoutShownFields<Given extends Partial<Holding>>(holding: Given): Given {
  const stored = { ...holding }
  for (const field of SHOWN_FIELDS) delete stored[field]
  return stored
}

function randomLetters(): string {
  return Math.random().toString(36).slice(2, 7).padEnd(5, '0')
}
