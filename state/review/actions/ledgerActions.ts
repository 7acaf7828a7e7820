/*
 * Changes the ledger in the store first and then hands the same change to the cloud writer, so the
 * user sees it before the service answers. Holdings carry a revision and a mutation id, and a
 * deleted one stays in the list with its time of deletion, while a deleted capital entry is taken
 * out. Clearing touches the store alone, because the workspace calls it after the service has
 * cleared its own copy.
 */
import { t } from '#app/i18n/i18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { INITIAL_CAPITAL_ID, type CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import { defaultCurrencyOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { REVIEW_MARKETS, reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { LEDGER_OUTBOX_KINDS } from '#state/review/outbox/ReviewOutboxEntry.ts'
import type { ReviewActions } from '#state/review/ReviewState.ts'
import type { ReviewContext } from './ReviewContext.ts'

/** They come from the review of a date. */
const SHOWN_FIELDS = ['decision', 'reviewConclusion', 'thesisValid'] as const satisfies (keyof Holding)[]

type LedgerActions = Pick<
  ReviewActions,
  | 'upsertHolding'
  | 'updateHolding'
  | 'deleteHolding'
  | 'addCapital'
  | 'deleteCapitalEntry'
  | 'setInitialCapital'
  | 'clearLedgerLocal'
>

/** The holdings with their trades, and the user's own money. */
export function createLedgerActions({ store, outbox, cloud }: ReviewContext): LedgerActions {
  const { getState: get, setState: set } = store

  // An unknown id changes nothing. The version from before goes to the cloud writer beside the new
  // one.
  function updateHolding(id: string, patch: Partial<Holding>): void {
    const before = get().holdings.find((holding) => holding.id === id)
    if (!before) return
    const now = Date.now()
    // The patch is spread before the id and the bookkeeping, so it can't overwrite them: revision
    // 4 becomes 5 whatever the patch says, and a holding without a revision gets 1.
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
    cloud.saveHoldingToCloud(holding, before)
  }

  /** Devices that bring in the same record of a broker give its holdings the same ids. */
  function createHolding(given: Partial<Holding>): void {
    const now = Date.now()
    const { symbol = '', market = '' } = given
    // Defaults come first and given values replace them, but revision and times are set last, so a
    // new holding starts at revision 1 even if the given one has another.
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
        id: given.id || `h-${now}-${randomLetters()}`,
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
    cloud.saveHoldingToCloud(holding)
  }

  return {
    updateHolding,

    upsertHolding(holding) {
      const { id } = holding
      // A deleted holding is still in the list, so its id counts as known and leads to an update,
      // not to a second holding with the same id.
      if (id && get().holdings.some((known) => known.id === id)) updateHolding(id, holding)
      else createHolding(holding)
    },

    deleteHolding(id) {
      const deletedAt = Date.now()
      // A second deletion would move the time of the first one, so it ends here, as does an
      // unknown id.
      if (!get().holdings.some((holding) => holding.id === id && !holding.deletedAt)) return
      // With an id of its own, the answer to an earlier save doesn't take this version's place.
      const deletion = { deletedAt, mutationId: crypto.randomUUID() }
      set(({ holdings }) => ({
        holdings: holdings.map((holding) => (holding.id === id ? { ...holding, ...deletion } : holding)),
        lastSavedAt: deletedAt,
      }))
      cloud.deleteHoldingInCloud(id)
    },

    addCapital(amount, note = '') {
      if (!isFiniteNumber(amount) || amount === 0) return
      const ts = outbox.nextStamp()
      // The amount keeps its sign: -500 is stored as a withdrawal of -500, so entries can simply
      // be summed.
      const entry: CapitalEntry = {
        id: `cap-${ts}-${randomLetters()}`,
        date: today(),
        ts,
        type: amount > 0 ? 'deposit' : 'withdraw',
        amount,
        note: note.trim() || t(amount > 0 ? 'residualUi.review.capitalIncrease' : 'residualUi.review.capitalDecrease'),
      }
      set(({ capitalLedger }) => ({ capitalLedger: [entry, ...capitalLedger], lastSavedAt: ts }))
      cloud.saveCapitalEntryToCloud(entry)
    },

    deleteCapitalEntry(id) {
      set(({ capitalLedger }) => ({
        capitalLedger: capitalLedger.filter((entry) => entry.id !== id),
        lastSavedAt: Date.now(),
      }))
      cloud.deleteCapitalEntryInCloud(id)
    },

    setInitialCapital(amount) {
      // Unlike in addCapital, zero is accepted, since it is a valid start.
      if (!isFiniteNumber(amount)) return
      const ts = outbox.nextStamp()
      set({ initialCapital: amount, lastSavedAt: ts })
      cloud.saveCapitalEntryToCloud({ id: INITIAL_CAPITAL_ID, date: today(), ts, type: 'init', amount })
    },

    // Waiting ledger writes go too, or they could bring cleared entries back to the service.
    // Entries of other kinds stay in the outbox.
    clearLedgerLocal: () =>
      set((state) => ({
        holdings: [],
        initialCapital: 0,
        capitalLedger: [],
        outbox: state.outbox.filter(({ kind }) => !LEDGER_OUTBOX_KINDS.has(kind)),
      })),
  }
}

/** Money moves on any day of the calendar. */
function today(): string {
  return reviewMarketToday(Date.now(), REVIEW_MARKETS[0])
}

function withoutShownFields<Given extends Partial<Holding>>(holding: Given): Given {
  // The copy keeps the deletion below from reaching the caller's object.
  const stored = { ...holding }
  for (const field of SHOWN_FIELDS) delete stored[field]
  return stored
}

function randomLetters(): string {
  // The slice drops the leading "0." and the padding keeps the length at five: 0.5 is "0.i" in
  // base 36 and gives "i0000".
  return Math.random().toString(36).slice(2, 7).padEnd(5, '0')
}
