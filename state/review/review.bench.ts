/*
 * Measures how the review's speed holds up with much data: first the ledger figures against a
 * plain replay of the trades, then single edits in a full workspace against a nearly empty one,
 * and last the time to store the full one. The steps run from top to bottom at module level, and
 * the later ones share the two workspaces opened midway. Each edit empties the outbox again, so
 * the state doesn't grow from one measurement to the next.
 */
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { summarizeHoldings } from '#packages/core/review/ledger/profits.ts'
import { EMPTY_REVIEW_NOTES } from '#packages/core/review/records/ReviewDay.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { dateKeyOfDay, dayOfDate } from '#packages/core/markets/zones/days.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { createReviewWorkspace } from './createReviewWorkspace.ts'

const HOLDINGS = 300
const TRADES = 10_000
const DAYS = 120
const TODAY = '2026-03-03'

const listOf = <Item>(length: number, itemAt: (index: number) => Item) => Array.from({ length }, (_, i) => itemAt(i))

/**
 * Trades come in fours: three buys of 300, then a sale of 100. The position grows by 800 each
 * time, and no sale exceeds what is held. Index 3, for example, sells 100 of 900 at 10.03.
 */
const tradeAt = (index: number): LedgerTrade => ({
  id: `t-${1_700_000_000_000 + index}-0f8fad5b-d9cb-469f-a165-70867728950e`,
  kind: 'trade',
  side: index % 4 === 3 ? 'sell' : 'buy',
  date: dateKeyOfDay(dayOfDate(2025, 1, 1) + (index % 400)),
  price: 10 + (index % 977) / 100,
  quantity: index % 4 === 3 ? 100 : 300,
  fees: 5.13,
})
/**
 * 10,000 trades over 300 holdings round up to 34 each, which makes 10,200 in all. Every holding
 * has the same 34 trades and differs in its id and symbol.
 */
const makeHoldings = () =>
  listOf(HOLDINGS, (index) =>
    holdingOf(listOf(Math.ceil(TRADES / HOLDINGS), tradeAt), {
      id: `h-${index}-abcde`,
      symbol: `${600_000 + index}.SH`,
    }),
  )
/**
 * New holding objects and new trade arrays, around the same trades. Anything remembered by the
 * identity of a holding or its array would otherwise carry over from one run to the next.
 */
const fresh = (holdings: readonly Holding[]) => holdings.map((holding) => ({ ...holding, trades: [...holding.trades] }))

const holdings = makeHoldings()
const price = (holding: Holding) => 12 + holding.createdAt / 100
await compareSpeed({
  name: `figures of ${HOLDINGS} holdings with ${TRADES.toLocaleString('en')} trades, and their totals, against one replay each`,
  goal: 2,
  subject() {
    const shown = fresh(holdings)
    // Each holding is summed up alone here and once more in the totals below, from the same
    // objects. Work that is remembered per holding can therefore be reused within a run, but not
    // across runs.
    const rows = shown.map((holding) => {
      const own = summarizeHoldings([holding], price, () => 1.5, TODAY)
      return [own.todayPnl, computePositionFromTrades(ledgerTradesOf(holding)).avgCost]
    })
    return [rows, summarizeHoldings(shown, price, () => 1.5, TODAY)]
  },
  baseline: () => fresh(holdings).map(({ trades }) => computePositionFromTrades(trades).avgCost),
})

/**
 * Every request fails at once, so no time of a service is measured. Status 0 is not among the
 * outbox's refusals, so such a write simply stays owed.
 */
const offline = () => Promise.reject(new HttpError('offline', { status: 0 }))
/**
 * Each call makes its own device, so the two workspaces share no storage.
 */
async function openReview(isFull: boolean) {
  const device = new TestDevice()
  device.recordUser('ada')
  const persistence = new PersistenceManager(device.openTab())
  const review = createReviewWorkspace({
    persistence,
    request: offline,
    isSignedIn: () => true,
    // The work runs directly, without waiting for a lock.
    lock: (work) => work(),
  })
  await review.storage.read()
  // Both workspaces get this holding, so the thesis edit has the same target in each. The empty
  // one has nothing else: no other holdings and no days.
  const own = holdingOf(listOf(30, tradeAt), { id: 'h-own' })
  const watchItems = normalizeWatchItems(listOf(20, (index) => ({ symbol: `S${index}`, name: 'Name', market: 'US' })))
  const dates = listOf(isFull ? DAYS : 0, (index) => dateKeyOfDay(dayOfDate(2026, 8, 1) + index))
  review.useStore.setState({
    holdings: [own, ...(isFull ? makeHoldings() : [])].map(normalizeHolding),
    notesByDate: Object.fromEntries(dates.map((date) => [date, { ...EMPTY_REVIEW_NOTES, plan: 'n'.repeat(500) }])),
    workflowByDate: Object.fromEntries(dates.map((date) => [date, { ...EMPTY_REVIEW_WORKFLOW, watchItems }])),
  })
  // The filled state is stored before any measuring starts, so this first large write is not
  // counted in the edits.
  await review.storage.flush()
  return review
}

const [full, empty] = [await openReview(true), await openReview(false)]
const typing = (act: (review: typeof full, text: string) => void) => {
  // Both sides share the counter. The last digit changes with every call while the length stays at
  // 121 characters, so no call repeats the text of the one before it.
  let letters = 0
  const typeInto = (review: typeof full) => () => {
    act(review, 'a thesis of some length '.repeat(5) + (++letters % 10))
    // What the service is owed would otherwise pile up, which is not what is measured.
    review.useStore.setState({ outbox: [] })
  }
  return { subject: typeInto(full), baseline: typeInto(empty) }
}
const store = `with ${HOLDINGS} holdings and ${DAYS} days stored, against an empty store`
await compareSpeed({
  name: `one letter more in a note, ${store}`,
  goal: 2,
  ...typing(({ useStore }, text) => useStore.getState().updateNote('plan', text)),
})
await compareSpeed({
  name: `one letter more in a thesis, ${store}`,
  goal: 2,
  ...typing(({ useStore }, thesis) => useStore.getState().updateHolding('h-own', { thesis })),
})

const writes: number[] = []
// Each round changes the note first, so that the flush has something new to store. The clock
// starts after the change and covers the flush alone. With nine rounds, the median is the fifth
// fastest.
for (let round = 0; round < 9; round++) {
  full.useStore.getState().updateNote('plan', `pause ${round}`)
  const startMs = performance.now()
  await full.storage.flush()
  writes.push(performance.now() - startMs)
}
reportFigure({ name: 'storing all of it, in a pause of the typing', value: median(writes), goal: 50, unit: 'ms' })
// Ends the run even if the open workspaces still have timers or other work pending. It has to stay
// last, after the figure is reported.
process.exit()
