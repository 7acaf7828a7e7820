// Friday, 6 March 2026, and the Monday after it.
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import type { HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import { login, logout } from '#services/auth/actions/accountActions.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { findOutstandingRows, findUnsold } from './applyHoldingDayImport.ts'
import { holdingDayApi, type HoldingDayApi } from './holdingDayApi.ts'
import { HOLDING_DAY_ERROR_KEYS } from './holdingDayFailure.ts'
import { HoldingDayRecorder } from './HoldingDayRecorder.ts'
import { buildChangeMap, holdingChangeLabel, summarizeChanges } from './recordedRows.ts'

/**
 * The tests run against this service through the actual `holdingDayApi`. What a picture shows is
 * mocked, so drafts, revisions and confirmations take their real course.
 */
const world = useRealService()
const A = { symbol: '600519.SH', name: 'A', quantity: 100, cost: 9 }
const B = { symbol: '600526.SH', name: 'B', quantity: 200, cost: 8 }
const IMAGE = {
  mime: 'image/png' as const,
  data: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

/**
 * The bytes are joined before they are encoded, since text added to finished base64 would stand
 * after its padding. The same name gives the same data each time, by which `readAllButOne`
 * recognises a picture.
 */
const dataOf = (name: string) =>
  Buffer.concat([Buffer.from(IMAGE.data, 'base64'), Buffer.from(name)]).toString('base64')

/**
 * Gathers the failures of each recorder that a test opens. It is emptied before each test.
 */
let failed: unknown[] = []
/**
 * Each call makes a recorder with a store of its own, so a second one stands for another open page
 * or a reload.
 */
const openRecorder = (api: HoldingDayApi = holdingDayApi) =>
  new HoldingDayRecorder({
    api,
    // What follows the picture's end is ignored, and tells one file's from another's.
    toSegments: async ({ name }) => [{ ...IMAGE, data: dataOf(name) }],
    noteOf: (day) => `shot ${day}`,
    onImported: (result) => failed.push(...result.failed),
  })

/**
 * Queues the answer for one picture. Answers are used up in the order of the calls, so a test that
 * uploads two pages calls this twice beforehand.
 */
function show(...rows: HoldingDayRow[]): void {
  vi.spyOn(world.service.operations.screenshots, 'read').mockResolvedValueOnce({ rows, isCut: false })
}
/**
 * Sets the service's clock to 15:30 at UTC+8, half an hour after the mainland exchanges close. The
 * day needs two digits to make an ISO date. The page's own `Date.now` is not touched by this.
 */
const setDay = (day: string) =>
  world.service.clock.set({ startMs: Date.parse(`2026-03-${day}T15:30:00+08:00`), speed: 0 })
/**
 * The order is that of the store, so tests with several holdings sort the texts before they
 * compare them.
 */
const ledger = () =>
  useReviewWorkspaceStore.getState().holdings.map(({ symbol, quantity, status }) => `${symbol} ${quantity} ${status}`)

// A new user for each test, so no holding or recorded day of one test reaches the next.
beforeEach(async () => {
  failed = []
  setDay('06')
  await world.openPage('browser', await world.service.register())
})

// On the first day there is no earlier record that the list could lack something of, so it is
// recorded without a call of `confirm`. On the next day B is missing, and the day stays a draft.
test('a complete list goes into the ledger unasked, and what it lacks the next day only after a question', async () => {
  const recorder = openRecorder()
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'shot')])
  await eventually(() => expect(ledger().toSorted()).toEqual(['600519.SH 100 active', '600526.SH 200 active']))

  setDay('09')
  show({ ...A, quantity: 150 })
  // The first confirmation has to be over before the next upload. A list read in the middle of one
  // is a case of its own, tested further down.
  await eventually(() => expect(recorder.store.getState().confirming).toBe(false))
  await recorder.upload([new File([], 'shot')])
  expect(recorder.store.getState().day).toMatchObject({ status: 'draft', absent: [{ symbol: '600526.SH' }] })
  // Confirming does not close B yet. It is listed as unpriced until a price comes, and only then
  // goes from 200 to 0.
  await recorder.confirm()
  expect(recorder.store.getState().unpriced).toMatchObject([{ symbol: '600526.SH' }])
  await recorder.submitPrice('600526.SH', 10)
  expect(ledger().toSorted()).toEqual(['600519.SH 150 active', '600526.SH 0 closed'])
  expect(failed).toEqual([])
})

test('the ledger holds what the screenshots show: two pages read while the pane is closed, a sale at noon, and 0 shares', async () => {
  const C = { symbol: '600533.SH', name: 'C', quantity: 300, cost: 7 }
  const recorder = openRecorder()
  const isIdle = () =>
    eventually(() => expect(recorder.store.getState()).toMatchObject({ confirming: false, loading: false }))
  const close = recorder.watch()
  await isIdle()
  // One answer for each page: A and B on the first, C on the second.
  show(A, B)
  show(C)
  const pages = recorder.upload([new File([], 'page 1'), new File([], 'page 2')])
  // The watch ends before the pages are read, so the ledger is still empty after the upload.
  // Watching again brings in all three positions.
  close()
  await pages
  expect(ledger()).toEqual([])
  recorder.watch()
  await eventually(() => expect(ledger()).toHaveLength(3))

  await isIdle()
  show(A, C)
  await recorder.upload([new File([], 'evening')])
  expect(recorder.store.getState().day).toMatchObject({ absent: [{ symbol: B.symbol, from: 'snapshot' }] })
  // A position that is missing from a later screenshot of the same day starts out as held, so it
  // must be toggled before the confirmation can count it as sold.
  expect([...recorder.store.getState().held]).toEqual([B.symbol])
  recorder.toggleHeld(B.symbol)
  await recorder.confirm()
  await recorder.submitPrice(B.symbol, 10)
  expect(ledger().toSorted()).toEqual(['600519.SH 100 active', '600526.SH 0 closed', '600533.SH 300 active'])

  setDay('09')
  // The picture itself tells that A was sold, so its absence comes from 'shot'. C has no readable
  // cost and takes the 7 of the record before. B was closed on the 6th and is no longer among the
  // absent.
  const shown = { rows: [{ ...C, cost: undefined, missing: ['cost' as const] }], isCut: false, sold: [A.symbol] }
  vi.spyOn(world.service.operations.screenshots, 'read').mockResolvedValueOnce(shown)
  await recorder.upload([new File([], 'a cost below zero')])
  expect(recorder.store.getState().day).toMatchObject({ rows: [{ cost: 7 }], absent: [{ from: 'shot' }] })
  await recorder.confirm()
  await recorder.submitPrice(A.symbol, 10)
  expect(ledger().toSorted()).toEqual(['600519.SH 0 closed', '600526.SH 0 closed', '600533.SH 300 active'])
  expect(failed).toEqual([])
})

test.each([
  { name: 'that evening', date: '2026-03-06' },
  { name: 'at the weekend, with a later date', date: '2026-03-07' },
])('a share whose sale was recorded by hand $name is not asked about', async ({ date }) => {
  const recorder = openRecorder()
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'noon')])
  await eventually(() => expect(ledger()).toHaveLength(2))

  // "2026-03-07" gives "07", a Saturday, so the second case uploads on a day without trading.
  setDay(date.slice(-2))
  const review = useReviewWorkspaceStore.getState()
  const { id, trades } = review.holdings.find(({ symbol }) => symbol === A.symbol)!
  const closed = { quantity: 0, status: 'closed' as const }
  // The sale covers the whole 100, and quantity and status are set along with it, as for a holding
  // closed by hand.
  review.updateHolding(id, { ...closed, trades: [...trades, entry(`sell 100 @10 ${date}`)] })
  show(B)
  await recorder.upload([new File([], 'evening')])
  // The noon record is also a `lastConfirmed`, with A and B, so the wait goes on until the rows
  // hold B alone. As the test never calls `confirm`, this also shows that nothing was asked.
  await eventually(() => {
    const { day, diff } = recorder.store.getState().lastConfirmed!
    expect(day.rows.map(({ symbol }) => symbol)).toEqual([B.symbol])
    expect(findUnsold(day, diff, useReviewWorkspaceStore.getState().holdings)).toEqual([])
  })
  expect(ledger().toSorted()).toEqual(['600519.SH 0 closed', '600526.SH 200 active'])
})

test('a day tells by how much each position has changed since the one before', async () => {
  await speak('en')
  const recorder = openRecorder()
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'shot')])
  await eventually(() => expect(recorder.store.getState()).toMatchObject({ confirming: false, loading: false }))

  setDay('09')
  show({ ...A, quantity: 150 }, { ...B, quantity: 50 })
  await recorder.upload([new File([], 'shot')])
  // Until the second confirmation is done, `lastConfirmed` still holds the 6th, which has no
  // earlier day to differ from.
  await eventually(() => expect(recorder.store.getState().lastConfirmed?.day.day).toBe('2026-03-09'))
  const { diff } = recorder.store.getState().lastConfirmed!
  // A goes from 100 to 150 and gives +50, B from 200 to 50 and gives −150. The expected text has a
  // true minus sign, not a hyphen.
  const changes = [...buildChangeMap(diff)].map(([symbol, change]) => `${symbol} ${holdingChangeLabel(t, change)}`)
  expect({ changes: changes.toSorted(), summary: summarizeChanges(t, diff) }).toEqual({
    changes: ['600519.SH +50', '600526.SH −150'],
    summary: 'Added to 1 · Reduced 1',
  })
})

test('why a picture could not be read is told in its own words, until one could or a row is put right', async () => {
  await speak('en')
  // Wraps the real call. Each queued rejection is used up by one read, and reads after it reach
  // the service again.
  const readHoldingDayShot = vi.fn(holdingDayApi.readHoldingDayShot)
  const recorder = openRecorder({ ...holdingDayApi, readHoldingDayShot })
  for (const [code, text] of [
    ['REVIEW_WORKFLOW_BAD_INPUT', 'No list of mainland positions was found'],
    ['REVIEW_WORKFLOW_UNAVAILABLE', 'Screenshots cannot be read on this machine'],
    ['REVIEW_AI_RATE_LIMITED', 'Too many pictures at once'],
    ['REVIEW_AI_IN_PROGRESS', 'This picture is still being read'],
    ['OTHER', 'The service did not answer'],
  ] as const) {
    // The place is counted from 1, and each upload here has a single file, so it is 1 for all
    // codes.
    readHoldingDayShot.mockRejectedValueOnce({ code })
    await recorder.upload([new File([], 'shot')])
    const { failure, batchFail } = recorder.store.getState()
    expect({ text: t(HOLDING_DAY_ERROR_KEYS[failure!]), place: batchFail?.index }).toEqual({
      text: expect.stringContaining(text),
      place: 1,
    })
  }
  // The row still lacks its cost, yet the failure is gone: a picture that could be read is enough,
  // even if the draft is incomplete.
  show({ ...A, missing: ['cost'] })
  await recorder.upload([new File([], 'shot')])
  expect(recorder.store.getState()).toMatchObject({ failure: null, batchFail: null })
  readHoldingDayShot.mockRejectedValueOnce({ code: 'OTHER' })
  await recorder.upload([new File([], 'shot')])
  // The second way to clear a failure, without another picture.
  await recorder.patchRow(0, { cost: 7 })
  expect(recorder.store.getState()).toMatchObject({ failure: null, batchFail: null })
})

// Each file is named after the one position it shows, so the mocked reading can tell from the data
// which row to return.
describe.each([1, 2, 3, 4])('of four pictures, number %i can not be read', (place) => {
  const positions = [A, B, { ...A, symbol: '600533.SH' }, { ...B, symbol: '600554.SH' }]
  const files = positions.map(({ symbol }) => new File([], symbol))

  async function readAllButOne() {
    // Answers by content and not by order, since the pictures are sent again in different orders.
    // A comes without its cost, so a draft that contains it can't be complete before `fillIn`.
    vi.spyOn(world.service.operations.screenshots, 'read').mockImplementation(async (_userId, picture) => {
      const shown = positions.filter(({ symbol }) => picture.toString('base64') === dataOf(symbol))
      const withoutCost = { cost: undefined, missing: ['cost' as const] }
      return { rows: shown.map((row) => ({ ...row, ...(row === A && withoutCost) })), isCut: false }
    })
    const confirmHoldingDay = vi.fn(holdingDayApi.confirmHoldingDay)
    const readHoldingDayShot = vi.fn(holdingDayApi.readHoldingDayShot)
    // For place 3, reads 1 and 2 go through and the third is rejected. Later reads fall back to
    // the real call.
    for (let read = 1; read < place; read++) readHoldingDayShot.mockImplementationOnce(holdingDayApi.readHoldingDayShot)
    readHoldingDayShot.mockRejectedValueOnce({ code: 'OTHER' })
    const api = { ...holdingDayApi, confirmHoldingDay, readHoldingDayShot }
    const recorder = openRecorder(api)
    recorder.watch()
    await recorder.upload(files)
    const fillIn = async () => {
      // The index is -1 if there is no day yet or no row lacks a figure, and then nothing is
      // patched. That is so at place 1 until the failed picture has been read.
      const row = recorder.store.getState().day?.rows.findIndex(({ missing }) => missing?.length) ?? -1
      if (row >= 0) await recorder.patchRow(row, { cost: 9 })
    }
    return { recorder, api, confirmHoldingDay, fillIn }
  }

  test('the whole list is recorded once that one is sent again', async () => {
    const { recorder, confirmHoldingDay, fillIn } = await readAllButOne()
    // Only the failed picture is sent again, yet all four positions arrive: the recorder also
    // reads those that were dropped after the failure.
    await recorder.upload([files[place - 1]!])
    await fillIn()
    await eventually(() => expect(ledger()).toHaveLength(4))
    // One confirmation for the whole list, not one for each part of it.
    expect(confirmHoldingDay).toHaveBeenCalledTimes(1)
  })

  test('that one alone is not recorded unasked as the list of a session that has begun meanwhile', async () => {
    const { recorder, confirmHoldingDay } = await readAllButOne()
    // The service moves to Monday and the page's clock goes a week ahead, so both sides see that
    // the earlier pictures belong to another session.
    setDay('09')
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 7 * DAY_MS)
    await recorder.upload([files[place - 1]!])
    await eventually(() => expect(recorder.store.getState().reading).toBe(false))
    expect({ partial: recorder.store.getState().partial, confirmed: confirmHoldingDay.mock.calls.length }).toEqual({
      partial: 'found',
      confirmed: 0,
    })
  })

  test('no row that is put right and no reload records the others unasked', async () => {
    const { api, recorder, confirmHoldingDay, fillIn } = await readAllButOne()
    await fillIn()
    // The second recorder shares the api but knows nothing of the failed upload, so the restraint
    // has to survive without the first one's memory. The shared mock counts the confirmations of
    // both.
    const reloaded = openRecorder(api)
    reloaded.watch()
    await eventually(() => expect(reloaded.store.getState().loading).toBe(false))
    expect(confirmHoldingDay).not.toHaveBeenCalled()
    // With the first picture failed nothing was read, so there is nothing to confirm. At place 3
    // two pictures were read, and the ledger gets 2 positions.
    if (place === 1) return
    await recorder.confirm()
    expect(ledger()).toHaveLength(place - 1)
  })
})

test('a picture that failed and is read with those that were dropped meanwhile leaves nothing to ask', async () => {
  // The rejection comes before the service is reached, so both queued answers are left for the
  // reads that follow.
  const readHoldingDayShot = vi.fn(holdingDayApi.readHoldingDayShot).mockRejectedValueOnce({ code: 'OTHER' })
  const recorder = openRecorder({ ...holdingDayApi, readHoldingDayShot })
  recorder.watch()
  show(B)
  show(A)
  await Promise.all([recorder.upload([new File([], 'a')]), recorder.upload([new File([], 'b')])])
  await eventually(() => expect(ledger()).toHaveLength(2))
  expect(recorder.store.getState()).toMatchObject({ failure: null, batchFail: null, partial: null })
})

test('a picture that is sent to another open page joins the draft, which waits for the user there', async () => {
  const other = openRecorder()
  other.watch()
  await eventually(() => expect(other.store.getState().loading).toBe(false))
  const readHoldingDayShot = vi.fn(holdingDayApi.readHoldingDayShot)
  const recorder = openRecorder({ ...holdingDayApi, readHoldingDayShot })
  recorder.watch()
  // Picture 1 is read, 2 is rejected, and 3 is left unread. The draft on the service then holds A
  // alone.
  readHoldingDayShot.mockImplementationOnce(holdingDayApi.readHoldingDayShot).mockRejectedValueOnce({ code: 'OTHER' })
  show(A)
  await recorder.upload([new File([], '1'), new File([], '2'), new File([], '3')])
  show(B)
  await other.upload([new File([], '2')])
  // The other page has had no failure itself, but still waits for the user, because the draft it
  // joined is only part of a list.
  expect(other.store.getState()).toMatchObject({ partial: 'found', confirming: false, day: { rows: [A, B] } })

  // Both pages offer to use what was read, and neither reads the rest after that.
  await other.confirm()
  await recorder.confirm()
  // Forgets the reads so far, so the single call counted below is the evening's picture.
  readHoldingDayShot.mockClear()
  show(A, B)
  await recorder.upload([new File([], 'evening')])
  expect(readHoldingDayShot).toHaveBeenCalledTimes(1)
})

test('a figure that waits while another row is left out goes to its own position', async () => {
  const recorder = openRecorder()
  recorder.watch()
  show(
    { name: 'no position', quantity: 1, cost: 1, missing: ['symbol'] },
    { ...A, missing: ['cost'] },
    { ...B, missing: ['cost'] },
  )
  await recorder.upload([new File([], 'shot')])
  // Both calls are made before either is done, so index 1 means A as the user saw it. Once row 0
  // is gone, A stands at 0 and B at 1. Applying the old index then would give B the cost of 7.
  await Promise.all([recorder.patchRow(0, null), recorder.patchRow(1, { cost: 7 })])
  expect(recorder.store.getState().day?.rows).toMatchObject([
    { symbol: A.symbol, cost: 7 },
    { symbol: B.symbol, cost: 8 },
  ])
})

test('a figure that is typed twice in a row counts as it was typed last', async () => {
  const recorder = openRecorder()
  recorder.watch()
  show({ ...A, missing: ['cost'] })
  await recorder.upload([new File([], 'shot')])
  // Neither call waits for the other, and the order of the calls decides: the cost is 70. The
  // filled row completes the list, which is then recorded without `confirm`.
  await Promise.all([recorder.patchRow(0, { cost: 7 }), recorder.patchRow(0, { cost: 70 })])
  await eventually(() => expect(ledger()).toEqual(['600519.SH 100 active']))
  expect(useReviewWorkspaceStore.getState().holdings).toMatchObject([{ avgCost: 70 }])
})

test('what the user deletes or keeps against the record stays so, whatever else a screenshot of that day shows', async () => {
  const recorder = openRecorder()
  recorder.watch()
  const shoot = async (...rows: HoldingDayRow[]) => {
    show(...rows)
    await recorder.upload([new File([], 'shot')])
    await eventually(() => expect(recorder.store.getState()).toMatchObject({ confirming: false, loading: false }))
  }
  const review = () => useReviewWorkspaceStore.getState()
  const find = (symbol: string) => review().holdings.find((own) => own.symbol === symbol)!
  await shoot(A, B)
  review().deleteHolding(find(A.symbol).id)
  // This screenshot doesn't show A, so A stays deleted. Only one that shows A itself brings it
  // back, as the next upload does.
  await shoot({ ...B, quantity: 300 })
  expect(find(A.symbol).deletedAt).toEqual(expect.any(Number))
  await shoot(A)
  await recorder.confirm()
  expect(find(A.symbol).deletedAt).toBeNull()

  setDay('09')
  await shoot(A)
  recorder.toggleHeld(B.symbol)
  await recorder.confirm()
  await recorder.submitPrice(B.symbol, 10)
  const { id, trades } = find(B.symbol)
  // Keeps the buys alone, which undoes the sale that was just recorded. The ledger now holds B
  // again although the recorded day says it is gone, so `findUnsold` names it.
  review().updateHolding(id, { trades: trades.filter(({ side }) => side === 'buy') })
  const unsold = () => {
    const { day, diff } = recorder.store.getState().lastConfirmed!
    return findUnsold(day, diff, review().holdings).map(({ symbol }) => symbol)
  }
  expect(unsold()).toEqual([B.symbol])
  // Settles the difference in favour of the ledger. The next screenshot of that day changes A to
  // 150 but neither asks about B again nor sells it.
  await recorder.keepLedger([B.symbol])
  expect(unsold()).toEqual([])
  await shoot({ ...A, quantity: 150 })
  expect({ unsold: unsold(), ledger: ledger().toSorted() }).toEqual({
    unsold: [],
    ledger: ['600519.SH 150 active', '600526.SH 300 active'],
  })
})

test('a page that was closed before the import is made up for, also the sales', async () => {
  const recorder = openRecorder()
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'shot')])
  await eventually(() => expect(ledger()).toHaveLength(2))

  setDay('09')
  show(A, { ...B, symbol: '600533.SH' })
  // Reads and confirms through the api alone, with no recorder to import the result. The service
  // then has Monday's record while the ledger is still at Friday's.
  const { day } = await holdingDayApi.readHoldingDayShot({ requestId: 'other page', image: IMAGE })
  const absent = [{ symbol: B.symbol, isHeld: false }]
  await holdingDayApi.confirmHoldingDay(day.day, { revision: day.revision, absent })

  const later = openRecorder()
  later.watch()
  await eventually(() => expect(later.store.getState().lastConfirmed?.day.day).toBe('2026-03-09'))
  const { lastConfirmed } = later.store.getState()
  const { holdings } = useReviewWorkspaceStore.getState()
  expect(findOutstandingRows(lastConfirmed!.day, holdings)).toMatchObject([
    { row: { symbol: '600533.SH' }, reason: 'pending' },
  ])
  expect(findUnsold(lastConfirmed!.day, lastConfirmed!.diff, holdings)).toMatchObject([{ symbol: '600526.SH' }])
  // Bought and sold positions are made up for separately. This adds the new share and leaves B at
  // 200; the retry for B then needs a price before it can be closed.
  await later.retryLedger(['600533.SH'])
  expect(ledger().toSorted()).toEqual(['600519.SH 100 active', '600526.SH 200 active', '600533.SH 200 active'])
  await later.retryLedger(['600526.SH'])
  await later.submitPrice('600526.SH', 10)
  expect(ledger().toSorted()).toEqual(['600519.SH 100 active', '600526.SH 0 closed', '600533.SH 200 active'])
})

test('figures that no new screenshot shows leave alone what the user has corrected', async () => {
  const recorder = openRecorder()
  recorder.watch()
  const shoot = async (...rows: HoldingDayRow[]) => {
    show(...rows)
    await recorder.upload([new File([], 'shot')])
    await eventually(() => expect(recorder.store.getState()).toMatchObject({ confirming: false, loading: false }))
  }
  const review = () => useReviewWorkspaceStore.getState()
  // Replaces all trades of a holding, as a user does who corrects it by hand.
  const setTrades = (symbol: string, ...texts: string[]) => {
    const { id } = review().holdings.find((own) => own.symbol === symbol)!
    review().updateHolding(id, { trades: texts.map((text) => entry(text)) })
  }
  await shoot(A, B)
  setTrades(A.symbol, 'opening 150 @9.5 2026-03-06')
  // Only B is on this picture. A's recorded 100 comes from an earlier one and must not overwrite
  // the corrected 150.
  await shoot({ ...B, quantity: 300 })
  await recorder.confirm()
  expect(ledger().toSorted()).toEqual(['600519.SH 150 active', '600526.SH 300 active'])
  await shoot(B)
  await recorder.confirm()
  expect(ledger().toSorted()).toEqual(['600519.SH 150 active', '600526.SH 200 active'])

  setDay('09')
  await shoot(B)
  await recorder.confirm()
  expect(ledger().toSorted()).toEqual(['600519.SH 150 active', '600526.SH 200 active'])
  // The user writes the sale of A into the ledger. The next picture again shows B alone, so A
  // stays closed and is not reported as outstanding.
  setTrades(A.symbol, 'opening 150 @9.5 2026-03-06', 'sell 150 @10 2026-03-09')
  await shoot({ ...B, quantity: 300 })
  expect(ledger().toSorted()).toEqual(['600519.SH 0 closed', '600526.SH 300 active'])
  const { lastConfirmed } = recorder.store.getState()
  expect(findOutstandingRows(lastConfirmed!.day, review().holdings)).toEqual([])
})

test('a sold share that stands in two accounts is sold in neither until the user says in which', async () => {
  const recorder = openRecorder()
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'shot')])
  await eventually(() => expect(ledger()).toHaveLength(2))
  const review = () => useReviewWorkspaceStore.getState()
  const { symbol, name } = B
  const trades = [entry('buy 50 @8 2026-03-06')]
  // B now stands in two accounts, with 200 and 50 shares.
  review().upsertHolding({ symbol, name, market: 'SH', accountName: 'other', trades })

  setDay('09')
  show(A)
  await eventually(() => expect(recorder.store.getState().confirming).toBe(false))
  await recorder.upload([new File([], 'shot')])
  await recorder.confirm()
  await recorder.submitPrice(symbol, 10)
  // The price is given, but the sale could belong to either account, so both keep their shares and
  // the import reports 'differs'.
  expect(failed).toMatchObject([{ symbol, reason: 'differs' }])
  expect(ledger().toSorted()).toEqual(['600519.SH 100 active', '600526.SH 200 active', '600526.SH 50 active'])
  const { day, diff } = recorder.store.getState().lastConfirmed!
  expect(findUnsold(day, diff, review().holdings)).toMatchObject([{ symbol, reason: 'differs' }])

  // One that is bought later has nothing to do with that day.
  const later = [entry('buy 10 @9 2026-03-10'), entry('sell 10 @10 2026-03-11')]
  review().upsertHolding({ symbol, name, market: 'SH', accountName: 'third', trades: later })
  expect(findUnsold(day, diff, review().holdings)).toMatchObject([{ symbol, reason: 'differs' }])

  const sold = review().holdings.find(({ quantity }) => quantity === 50)!
  // Once the user sells the 50 on the 9th, the day's sale is accounted for. The 200 in the first
  // account stay active, and the retry after it does not touch them.
  review().updateHolding(sold.id, { trades: [...trades, entry('sell 50 @10 2026-03-09')] })
  expect(findUnsold(day, diff, review().holdings)).toEqual([])
  await recorder.retryLedger([symbol])
  expect(ledger().toSorted()).toEqual([
    '600519.SH 100 active',
    '600526.SH 0 closed',
    '600526.SH 0 closed',
    '600526.SH 200 active',
  ])
})

/** The service confirms at once, but its answers wait for `answerNow`. */
function holdConfirmations() {
  let answerNow = () => {}
  // The executor runs at once, so `answerNow` is already the resolver when it is returned. All
  // confirmations wait for this one promise, so after it resolves later ones are answered without
  // delay.
  const answer = new Promise<void>((resolve) => (answerNow = resolve))
  const confirmHoldingDay = vi.fn<HoldingDayApi['confirmHoldingDay']>(async (...args) => {
    const reply = await holdingDayApi.confirmHoldingDay(...args)
    await answer
    return reply
  })
  return { confirmHoldingDay, answerNow }
}

// The first list contains all that is being recorded and one share more, so it follows without a
// question and makes 3. The second lacks B, which is taken as held while the user is asked, so the
// ledger stays at 2.
test.each([
  { name: 'is recorded next', shown: [A, B, { ...B, symbol: '600533.SH' }], held: [], count: 3 },
  { name: 'asks about what it lacks', shown: [A], held: [B.symbol], count: 2 },
])('a list that is read while another is being recorded $name', async ({ shown, held, count }) => {
  const { confirmHoldingDay, answerNow } = holdConfirmations()
  const recorder = openRecorder({ ...holdingDayApi, confirmHoldingDay })
  recorder.watch()
  show(A, B)
  await recorder.upload([new File([], 'noon')])
  // Makes sure that the first confirmation is under way before the evening's list is read.
  await eventually(() => expect(confirmHoldingDay).toHaveBeenCalled())
  show(...shown)
  await recorder.upload([new File([], 'evening')])
  answerNow()
  await eventually(() => {
    expect(ledger()).toHaveLength(count)
    expect([...recorder.store.getState().held]).toEqual(held)
  })
})

test('a confirmation that is answered after the user has changed changes nothing', async () => {
  const { confirmHoldingDay, answerNow } = holdConfirmations()
  const recorder = openRecorder({ ...holdingDayApi, confirmHoldingDay })
  show(A, B)
  // The draft is made on the service directly and fetched with `load`. Nothing watches here, so
  // the one confirmation is that of the test.
  await holdingDayApi.readHoldingDayShot({ requestId: 'r', image: IMAGE })
  await recorder.load()
  const confirming = recorder.confirm()
  // The service must have been asked for the first user before the accounts change. Otherwise the
  // late answer would not be the first user's.
  await eventually(() => expect(confirmHoldingDay).toHaveBeenCalled())
  const { username, password } = await world.service.register()
  await logout()
  await login(username, password)
  recorder.reset()
  answerNow()
  await confirming
  // Loads the second user's own holdings, so an empty ledger shows that the late answer was
  // written neither to the page nor to that account.
  await useReviewWorkspaceStore.getState().hydrateFromCloud()
  expect({ ledger: ledger(), day: recorder.store.getState().day }).toEqual({ ledger: [], day: null })
})
