/*
 * Runs the review's storage through whole tabs: a test service registers accounts, a test device
 * holds what is stored, and a tab opens, writes, flushes and reloads on it. What a test expects is
 * mostly read from the state after a reload or a fresh read, so it covers the way into storage and
 * back. A tab opened with null instead of an account has no service copy behind it.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { EMPTY_REVIEW_NOTES } from '#packages/core/review/records/ReviewDay.ts'
import { muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { offline, ReviewTab } from '#state/review/review.testing.ts'
import { REVIEW_STORAGE_KEY } from './reviewKeys.ts'

const share = { symbol: '600519.SH', name: 'Share', market: 'SH', trades: [entry('buy 100 @10')] }

/** What a tab shows that finds this record on its device. */
async function openStored(state: object, version: number) {
  // The record has to be on the device before the tab opens, and under the id of the account that
  // opens it.
  const service = await startTestServices()
  const account = await service.register()
  const device = new TestDevice()
  device.seed(account.id, { [REVIEW_STORAGE_KEY]: { state, version } })
  return (await ReviewTab.open(service, account, device)).state
}

test('records of older versions open, with what they lack', async () => {
  const notes = { '2026-03-02': { plan: 'old' } }
  const holding = { id: 'h', symbol: 'A', name: 'A', market: 'US', quantity: 5, avgCost: 2, buyDate: '2026-03-02' }
  const outbox = [{ id: 'note:2026-03-02:plan', kind: 'note', reviewDate: '2026-03-02', ts: 1 }]
  const stored = { reviewMarket: 'US', reviewDate: '2026-03-02', notesByDate: notes, holdings: [holding], outbox }
  // Version 6 lies before both limits: below 7 the sector id is emptied, and below 12 the stored
  // market US is ignored in favour of CN. The unknown step falls back to the stock step.
  const opened = await openStored({ ...stored, selectedSectorId: '7', activeStep: 'gone' }, 6)
  expect(opened).toMatchObject({
    reviewMarket: 'CN',
    notesDate: '2026-03-02',
    selectedSectorId: '',
    activeStep: 'stock',
    notesByDate: { '2026-03-02': { ...EMPTY_REVIEW_NOTES, plan: 'old' } },
  })
  // The stored entry names no market, so it gets the one that was there before markets could be
  // chosen.
  expect(opened.outbox).toMatchObject([{ market: 'CN' }])
  // The old holding has only a quantity and a cost. It gains an opening trade on its buy date,
  // which carries the position from then on.
  expect(opened.holdings).toMatchObject([
    { quantity: 5, avgCost: 2, trades: [{ kind: 'opening', date: '2026-03-02' }] },
  ])
})

test('a record from before there were users goes to the first one who comes', async () => {
  const service = await startTestServices()
  const device = new TestDevice()
  const notesByDate = { '2026-03-02': { ...EMPTY_REVIEW_NOTES, plan: 'old' } }
  // Written under the bare key, with no account id, unlike the records that `openStored` seeds.
  device.pageStore.setItem(REVIEW_STORAGE_KEY, JSON.stringify({ state: { notesByDate }, version: 11 }))
  const first = await ReviewTab.open(service, await service.register(), device)
  expect(first.state.notesByDate).toEqual(notesByDate)
  const second = await ReviewTab.open(service, await service.register(), device)
  expect(second.state.notesByDate).toEqual({})
  // The first account still has the notes after the second has opened on the same device, so they
  // were taken over for good.
  expect((await first.reload()).state.notesByDate).toEqual(notesByDate)
})

test('a market keeps the newest 120 dates on an account’s device, and all where the device has the only copy', async () => {
  // Days past the end of January roll over into the next months, which gives 130 dates in a row
  // from 2026-01-01.
  const dates = Array.from({ length: 130 }, (_, index) =>
    new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10),
  )
  const notesByDate = Object.fromEntries(dates.map((date) => [date, { ...EMPTY_REVIEW_NOTES, plan: date }]))
  const service = await startTestServices()
  const keptBy = async (tab: ReviewTab) => {
    // The notes are set straight into the store and not through an action. The result shows that
    // no date is held back as owed.
    tab.review.useStore.setState({ notesByDate })
    await tab.review.storage.flush()
    return Object.keys((await tab.reload()).state.notesByDate).toSorted()
  }
  // The ten oldest dates go, so the first one kept is 2026-01-11.
  expect(await keptBy(await ReviewTab.open(service, await service.register()))).toEqual(dates.slice(10))
  expect(await keptBy(await ReviewTab.open(service, null))).toEqual(dates)
})

test("another tab's write takes no old date away from the one that shows it", async () => {
  const service = await startTestServices()
  const tab = await ReviewTab.open(service, await service.register())
  const dates = Array.from({ length: 125 }, (_, index) =>
    new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10),
  )
  const days = dates.map((date) => [date, { ...EMPTY_REVIEW_NOTES, plan: date }])
  // With 125 dates, the five oldest are not stored. The tab shows the very first, which from here
  // on exists only in its own state.
  tab.review.useStore.setState({ notesByDate: Object.fromEntries(days), reviewDate: dates[0] })
  await tab.review.storage.flush()
  const other = await tab.openSibling()
  other.state.addCapital(5)
  await other.review.storage.flush()
  // The read brings in the sibling's capital. A plain replacement by the stored record would lose
  // the date on screen.
  await tab.review.storage.read()
  expect(tab.state).toMatchObject({ capitalLedger: [{ amount: 5 }], reviewDate: dates[0] })
  expect(tab.state.notesByDate[dates[0]!]).toMatchObject({ plan: dates[0] })
})

test('a trade survives a crash although the page store is full', async () => {
  muteLog()
  const service = await startTestServices()
  const tab = await ReviewTab.open(service, await service.register())
  // Offline, the trade can't come back from the service after the reload, so it must have been
  // kept on the device.
  tab.network = offline
  tab.state.upsertHolding(share)
  await tab.review.storage.flush()
  // Filled only after the first flush: the purchase of 100 is stored by then, and just the 50 that
  // follow meet a full store.
  tab.device.pageStore.fill()
  const [{ id, trades }] = tab.state.holdings as [Holding]
  tab.state.updateHolding(id, { trades: [...trades, entry('buy 50 @10')] })
  await tab.review.storage.flush()
  expect((await tab.reload()).state.holdings).toMatchObject([{ quantity: 150 }])
})

test('a line that is changed or removed between two quick reloads does not come back', async () => {
  let tab = await ReviewTab.open(await startTestServices(), null)
  // Reads `tab` at the time of the call, so it looks at the last tab and not at the one opened
  // first.
  const day = () => [tab.state.notesByDate, tab.state.workflowByDate].map((days) => days[tab.state.reviewDate])
  for (const text of ['typed\nremoved', 'typed on']) {
    tab.state.updateNote('plan', text)
    tab.state.setBattleMemo(text)
    // There is no flush before the reload. The second round replaces both lines of the first, and
    // a join by lines that took the older text for new would bring them back.
    tab = await tab.reload()
  }
  expect(day()).toMatchObject([{ plan: 'typed on' }, { battleMemo: 'typed on' }])
})
