/*
 * Tests the review's routes through running test services, and the agent's reading of the same
 * documents. Each test opens its own services and user, writes as one or several devices would,
 * and then reads the day back to see what was kept. The themes are how concurrent saves are
 * joined, how repeated and late writes are ignored, what deletion and clearing leave behind, and
 * which input is refused. The agent's tests fix the moment with a MarketMoment, so they don't
 * depend on the clock.
 */
import { expect, test } from 'vitest'
import { market as sharedMarket } from '#local-services/data/dataService.testing.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { AGENT_TOOLS } from '#local-services/operations/agent/tools/agentTools.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import type { ReviewWorkspaceDay } from '#packages/core/review/records/ReviewDay.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_NOTE_OF_DAY_LENGTH,
  MAX_TRADES_OF_HOLDING,
  type Completion,
  type HoldingVersion,
} from '#packages/core/wire/review.ts'

const DATE = '2026-03-03'
const DAY = `/days/${DATE}`

async function openReview() {
  const services = await startTestServices()
  const { id, token } = await services.register()
  let writes = 0
  // Every write gets a new id, a series of its own and a rising ts, so by default none counts as a
  // repeat or as late. The body is spread last, so a test can set these itself to play a retry or
  // a second tab.
  const ask = (method: string, path: string, body?: object) => ({
    path: OPERATIONS_ROUTES.review + path,
    asking: { method, token, body: body && { writeId: `w${++writes}`, series: `s${writes}`, ts: writes, ...body } },
  })
  const send = <Data>(method: string, path: string, body?: object) => {
    const { path: whole, asking } = ask(method, path, body)
    return services.call<Data>(whole, asking)
  }
  // Unlike send, this gives the result as a short text, such as ok or 400 INVALID_REQUEST, so a
  // refusal can be compared.
  const outcome = (method: string, path: string, body?: object) => {
    const { path: whole, asking } = ask(method, path, body)
    return services.outcome(whole, asking)
  }
  // The whole holding is sent, but the names in changed tell which parts the device has touched.
  const save = (holding: Holding, ...changed: string[]) =>
    send<Holding>('PUT', `/holdings/${holding.id}`, { holding, changed })
  const read = (query = '') => send<ReviewWorkspaceDay>('GET', DAY + query)
  return { services, id, send, outcome, save, read }
}

const capital = (id: string, amount: number, ts: number): CapitalEntry => ({
  id,
  date: DATE,
  ts,
  type: 'deposit',
  amount,
})

test('two devices add to one holding, and every save is a version', async () => {
  const { save, send, read } = await openReview()
  const [first, mine, theirs] = ['buy 100 @10', 'buy 1 @10', 'sell 50 @12 2026-03-04'].map((text) => entry(text))
  const made = await save(holdingOf([first!], { id: 'h', revision: 5 }))
  expect(made).toMatchObject({ quantity: 100, avgCost: 10, status: 'active', revision: 5 })
  // This save and the next both start from the first answer, so neither device knows of the
  // other's trade.
  await save({ ...made, trades: [first!, mine!] }, `trades/${mine!.id}`)
  const joined = await save({ ...made, trades: [first!, theirs!], thesis: 'new' }, `trades/${theirs!.id}`, 'thesis')
  // 100 + 1 - 50 gives 51, though the second device never sent the trade of 1. The revision began
  // at 5, and two more saves make it 7.
  expect(joined).toMatchObject({ quantity: 51, thesis: 'new', revision: 7 })
  const versions = await send<HoldingVersion[]>('GET', '/holdings/h/versions')
  // Newest first, with one more trade in each version.
  expect(versions.map(({ revision, holding }) => [revision, holding.trades.length])).toEqual([
    [7, 3],
    [6, 2],
    [5, 1],
  ])
  expect((await read()).holdings).toEqual([joined])
})

test('a full ledger with notes is stored whole', async () => {
  const { save } = await openReview()
  // 22 characters repeated 12 times give a note of 264, so the request is large in bytes as well
  // as in entries.
  const note = 'Bought on the way up. '.repeat(12)
  // The ids are set by hand because a holding with two equal ones is refused.
  const trades = Array.from({ length: MAX_TRADES_OF_HOLDING }, (_, index) => ({
    ...entry('buy 1 @10'),
    id: `t-${index}`,
    note,
  }))
  expect((await save(holdingOf(trades, { id: 'h' }))).trades).toHaveLength(MAX_TRADES_OF_HOLDING)
})

test('a repeated write gets the first answer and changes nothing', async () => {
  const { save, send, read } = await openReview()
  const holding = holdingOf([entry('buy 1 @1')], { id: 'h' })
  // A fixed writeId in place of the counted one makes the second sending a repeat of the first.
  const write = { writeId: 'first', holding, changed: [] }
  const answer = await send('PUT', '/holdings/h', write)
  // Lies between the two sendings, so that a repeat which was applied again would be seen to undo
  // it.
  await save({ ...holding, thesis: 'later' }, 'thesis')
  expect(await send('PUT', '/holdings/h', write)).toEqual(answer)
  // The revision is 2, one for each different write. The repeat hasn't added a third.
  expect((await read()).holdings[0]).toMatchObject({ thesis: 'later', revision: 2 })

  const completion = { writeId: 'c', clientMutationId: 'm', payload: { completedAt: 7 } }
  const completed = await send<Completion>('POST', `${DAY}/complete`, completion)
  expect(await send('POST', `${DAY}/complete`, completion)).toEqual(completed)
  // A completion that was carried out twice would have made a second snapshot.
  expect((await read()).session).toMatchObject({ status: 'completed', currentSnapshotVersion: 1 })
})

test('an older write that another tab still held changes nothing after a newer one of its series', async () => {
  const { send, read } = await openReview()
  const initial = (amount: number, ts: number) => {
    const entry = { ...capital('cap-init', amount, ts), type: 'init' }
    // Both writes share a series, and ts gives the order in which the tab made them, not the one
    // in which they arrive.
    return send('PUT', '/capital/cap-init', { entry, series: 'one tab', ts })
  }
  await initial(200, 2)
  await initial(100, 1)
  expect((await read()).capitalLedger).toMatchObject([{ amount: 200 }])
})

test('what was deleted stays deleted, and a holding can be restored', async () => {
  const { save, send, read } = await openReview()
  const holding = holdingOf([entry('buy 1 @1')], { id: 'h' })
  // The holding hasn't been saved yet. The deletion is remembered all the same, and the save that
  // comes after it stays deleted.
  await send('DELETE', '/holdings/h', {})
  expect((await save(holding)).deletedAt).toBeGreaterThan(0)
  expect((await save({ ...holding, thesis: 'x' }, 'thesis')).deletedAt).toBeGreaterThan(0)
  // Restoring takes both a null and the name deletedAt among the changes. The save before shows
  // that changing another part doesn't do it.
  expect((await save({ ...holding, deletedAt: null }, 'deletedAt')).deletedAt).toBeNull()

  await send('PUT', '/capital/c', { entry: capital('c', 5, 1) })
  await send('DELETE', '/capital/c', {})
  // Both the entry and the write are newer than before, and yet the deletion holds.
  await send('PUT', '/capital/c', { entry: capital('c', 5, 2) })
  expect((await read()).capitalLedger).toEqual([])
})

test('nothing of a cleared ledger comes back, and a new one can begin', async () => {
  const { save, send, outcome, read } = await openReview()
  const holding = await save(holdingOf([entry('buy 1 @1')], { id: 'old' }))
  // The ts of the entry is what counts against the clearing at 20: the first one, of 10, lies
  // before it.
  const initial = (ts: number) => ({ entry: { ...capital('cap-init', 100, ts), type: 'init' } })
  await send('PUT', '/capital/cap-init', initial(10))
  await send('PUT', '/capital/c', { entry: capital('c', 5, 11) })
  await send('DELETE', '/holdings', { clearedAt: 20 })
  expect(await read()).toMatchObject({ holdings: [], capitalLedger: [] })

  const refused = '409 REVIEW_LEDGER_CLEARED'
  expect(await outcome('PUT', '/holdings/old', { holding, changed: [] })).toBe(refused)
  // A ts of 30 is after the clearing, but this id belonged to the cleared ledger and stays
  // refused.
  expect(await outcome('PUT', '/capital/c', { entry: capital('c', 5, 30) })).toBe(refused)
  // The initial capital has the same id in every ledger, so its time decides: 19 is refused here,
  // and 21 is accepted below.
  expect(await outcome('PUT', '/capital/cap-init', initial(19))).toBe(refused)
  await save(holdingOf([entry('buy 1 @1')], { id: 'new' }))
  await send('PUT', '/capital/cap-init', initial(21))
  expect(await send('GET', '/holdings/old/versions')).toEqual([])
  expect(await read()).toMatchObject({ holdings: [{ id: 'new' }], capitalLedger: [{ id: 'cap-init' }] })
})

test("a day joins the notes, the watch items and the decisions of two devices, and belongs to its market's review", async () => {
  const { send, read } = await openReview()
  // madeFrom is the text that the device began with, and series tells one device's edits from
  // another's.
  const note = (content: string, madeFrom: string, series: string) =>
    send('PUT', `${DAY}/notes/plan`, { content, madeFrom, series })
  await note('mine', '', 'a')
  await note('theirs', '', 'b')
  // The answer to "mine" was lost, so its device still begins with the empty text.
  await note('mine!', '', 'a')

  const watched = (...symbols: string[]) =>
    normalizeWatchItems(symbols.map((symbol) => ({ symbol, name: symbol, market: 'SH' })))
  // Sends a complete workflow, with defaults in the fields that a save doesn't mean to change.
  const workflow = (fields: object) => ({ ...EMPTY_REVIEW_WORKFLOW, ...fields })
  const save = (fields: object, ...changed: string[]) =>
    send('PUT', `${DAY}/workflow`, { workflow: workflow(fields), changed })
  await save({ watchItems: watched('A'), positionPct: 30 }, 'watchItems/watch:A', 'positionPct')
  // Names neither watch:A nor positionPct, so the item and the 30 of the save before must outlast
  // the defaults sent here.
  await save({ watchItems: watched('B'), battleMemo: 'memo' }, 'watchItems/watch:B', 'battleMemo')
  const addMemo = (battleMemo: string, series: string) =>
    send('PUT', `${DAY}/workflow`, {
      workflow: workflow({ battleMemo }),
      changed: ['battleMemo'],
      memoMadeFrom: '',
      series,
    })
  // Together they are longer than what may be typed.
  const [mine, theirs] = ['mine', 'theirs'].map((text) => text.padEnd(1900, '.'))
  await addMemo(mine!, 'c')
  await addMemo(theirs!, 'd')
  // Comes from series c again, so it replaces that device's first memo and doesn't add a line.
  await addMemo(`${mine}!`, 'c')
  await save({ sectorMarks: { bank: 'focus' } }, 'sectorMarks/bank')
  await save({ sectorMarks: { cars: 'focus' } }, 'sectorMarks/cars')

  const review = { id: 'r', conclusion: '', thesisFeedback: null, createdAt: 1, updatedAt: 1 }
  const judge = (fields: object, ...changed: string[]) =>
    send('PUT', `${DAY}/holding-reviews/h`, { review: { ...review, ...fields }, changed })
  // Names no changes, but there is no review of this holding yet, so the decision is stored from
  // the whole record.
  await judge({ decision: 'hold' })
  // This body has no decision. The one stored before must stay, since only the conclusion is
  // named.
  await judge({ conclusion: 'sound' }, 'conclusion')

  const day = await read()
  // Sorted because the order in which two devices' texts are joined is not part of the promise.
  // There are two lines and not three, as the edited note has taken the place of its first form.
  expect(day.notes?.plan?.split('\n').toSorted()).toEqual(['mine!', 'theirs'])
  expect(day.workflow?.battleMemo?.split('\n').toSorted()).toEqual(['memo', `${mine}!`, theirs])
  expect(day.workflow).toMatchObject({
    positionPct: 30,
    sectorMarks: { bank: 'focus', cars: 'focus' },
    watchItems: watched('B', 'A').map(({ id }) => ({ id })),
  })
  expect(day.holdingReviews).toMatchObject([{ decision: 'hold', conclusion: 'sound', reviewDate: DATE }])
  // The same date in another market is a review of its own. The ledger is empty too, as this test
  // has saved no holdings or capital.
  expect(await read('?market=US')).toEqual({ holdings: [], capitalLedger: [] })
})

test('stocks that a device has only carried over fill gaps, and replace none that another device has judged', async () => {
  const { send, read } = await openReview()
  // Makes the same two stocks twice: once dropped by a user's judgement, and once merely carried
  // over from the day before.
  const [judged, carried] = [{ stage: 'dropped', updatedAt: 2 }, { carriedFromDate: '2026-03-02' }].map((more) =>
    normalizeWatchItems(['A', 'B'].map((symbol) => ({ symbol, name: symbol, market: 'SH', addedAt: 1, ...more }))),
  )
  const save = (watchItems: unknown, ...symbols: string[]) =>
    send('PUT', `${DAY}/workflow`, {
      workflow: { ...EMPTY_REVIEW_WORKFLOW, watchItems },
      changed: symbols.map((symbol) => `watchItems/watch:${symbol}`),
    })
  // Sends both stocks but names A alone, so B remains a gap for the next save to fill.
  await save(judged, 'A')
  await save(carried, 'A', 'B')
  const items = (await read()).workflow!.watchItems
  // A keeps its judgement although the later save names it. B is taken from the carried list,
  // where no stage was given, and so is in the pool.
  expect(Object.fromEntries(items.map(({ symbol, stage }) => [symbol, stage]))).toEqual({ A: 'dropped', B: 'pool' })
})

test('a day is a draft again when its workflow takes the completion back', async () => {
  const { send, read } = await openReview()
  const complete = (id: string) =>
    send<Completion>('POST', `${DAY}/complete`, { clientMutationId: id, payload: { completedAt: 7, id } })
  await complete('a')
  // The empty workflow has no completion time, and naming completedAt makes that count as taking
  // the completion back.
  await send('PUT', `${DAY}/workflow`, { workflow: EMPTY_REVIEW_WORKFLOW, changed: ['completedAt'] })
  expect((await read()).session).toMatchObject({ status: 'draft', completedAt: null })
  // The first snapshot outlives the return to draft, so the next completion is version 2.
  expect((await complete('b')).snapshot).toMatchObject({ version: 2, payload: { id: 'b' } })
  await send('POST', `${DAY}/reopen`, {})
  expect(await read()).toMatchObject({ session: { status: 'draft' }, latestSnapshot: { version: 2 } })
})

test('malformed input is refused and changes nothing', async () => {
  const { outcome, read, services } = await openReview()
  const holding = holdingOf([], { id: 'h' })
  // Two days ahead, because latestDateAt allows one day beyond the UTC date for clients whose day
  // has already begun.
  const tomorrow = new Date(Date.now() + 2 * 24 * 3600_000).toISOString().slice(0, 10)
  // One fault in each: no quantity, nine decimals in the price, a date too far ahead, and a note
  // of 2001 characters.
  const trades = [
    entry('buy 0 @1'),
    entry('buy 1 @1.123456789'),
    entry(`buy 1 @1 ${tomorrow}`),
    entry('buy 1 @1', { note: 'x'.repeat(2001) }),
  ]
  for (const trade of trades) {
    const body = { holding: { ...holding, trades: [trade] }, changed: [] }
    expect(await outcome('PUT', '/holdings/h', body)).toBe('400 INVALID_REQUEST')
  }
  // Valid by itself, so the refusal can come only from the same id appearing twice.
  const twice = entry('buy 1 @1')
  const body = { holding: { ...holding, trades: [twice, twice] }, changed: [] }
  expect(await outcome('PUT', '/holdings/h', body)).toBe('400 INVALID_REQUEST')
  expect(await outcome('PUT', '/days/2026-02-30/notes/plan', { content: '', madeFrom: '', series: 's' })).toBe(
    '400 INVALID_REQUEST',
  )
  const memo = { workflow: { battleMemo: 'x'.repeat(MAX_NOTE_OF_DAY_LENGTH + 1) }, changed: ['battleMemo'] }
  expect(await outcome('PUT', `${DAY}/workflow`, memo)).toBe('400 INVALID_REQUEST')
  expect(await outcome('PUT', '/capital/c', { entry: { ...capital('c', NaN, 1) } })).toBe('400 INVALID_REQUEST')
  // The text alone has 16,384 bytes, and the JSON around it takes each record over the limit.
  for (const large of [{ thesisFeedback: { text: 'x'.repeat(2 ** 14) } }, { thesisValidity: ['x'.repeat(2 ** 14)] }]) {
    const review = { id: 'r', conclusion: '', createdAt: 1, updatedAt: 1, ...large }
    expect(await outcome('PUT', `${DAY}/holding-reviews/h`, { review, changed: [] })).toBe('400 INVALID_REQUEST')
  }
  // Every write above was refused whole, so the day and the ledger are as empty as at the start.
  expect(await read()).toEqual({ holdings: [], capitalLedger: [] })
  // Asks without a token, which the helpers above would have added.
  expect(await services.outcome(`${OPERATIONS_ROUTES.review}${DAY}`)).toBe('401 UNAUTHORIZED')
})

test('the agent reads the review and the ledger as they were at the moment that is asked about', async () => {
  const { services, save, send, id } = await openReview()
  // The purchase lies before the moment asked about and the sale after it, so the agent must still
  // see 100 held.
  await save(holdingOf([entry('buy 100 @10 2026-03-02'), entry('sell 100 @12 2026-03-05')], { id: 'h', name: 'Share' }))
  await send('PUT', `${DAY}/notes/plan`, { content: 'wait', madeFrom: '' })
  await send('PUT', '/days/2026-03-06/notes/plan', { content: 'later', madeFrom: '' })
  // Noon of 2026-03-04 in Shanghai, between the two notes. The review of 2026-03-03 is then the
  // latest that may be seen.
  const markets = new MarketMoment(sharedMarket, Date.parse('2026-03-04T12:00:00+08:00'))
  // The cast lets the test give just the parts of a Reading that this tool uses.
  const reading = { docs: services.operations.documentsOf(id), markets, turns: new Turns() } as Reading
  const { data } = await AGENT_TOOLS.read_review_workspace.run({}, reading)
  expect(data).toMatchObject({ date: DATE, notes: { plan: 'wait' }, holdings: [{ name: 'Share', quantity: 100 }] })
})

test("during the opening auction, the agent counts a holding's day from the close of the day before", async () => {
  const { services, save, id } = await openReview()
  await save(holdingOf([entry('buy 100 @2000 2026-03-03')], { id: 'h', symbol: '600519.SH' }))
  // Three minutes before continuous trading starts at 09:30, when the day has a price but hardly a
  // finished bar.
  const atMs = Date.parse('2026-03-04T09:27:00+08:00')
  const markets = new MarketMoment(sharedMarket, atMs)
  const reading = { docs: services.operations.documentsOf(id), markets, turns: new Turns() } as Reading
  const { dayProfits } = (await AGENT_TOOLS.read_review_workspace.run({}, reading)).data
  const { last, previousClose } = sharedMarket.quote(markets.catalogue.findBySymbol('600519.SH')!, atMs)
  // The shares were bought the day before, so their cost of 2000 plays no part. The day's profit
  // is the price move since the previous close, times 100.
  expect(dayProfits).toMatchObject([{ date: '2026-03-04', profit: expect.closeTo(100 * (last - previousClose), 6) }])
})

test('the reviews of a day have a limit, at which they can still be read and shortened', async () => {
  const { outcome, read } = await openReview()
  const save = (holding: string, length: number) => {
    // The character takes three bytes in UTF-8, so 20,000 of them make about 60,000 bytes and the
    // limit is met after few reviews.
    const review = { id: holding, conclusion: '长'.repeat(length), createdAt: 1, updatedAt: 1 }
    return outcome('PUT', `${DAY}/holding-reviews/${holding}`, { review, changed: ['conclusion'] })
  }
  let stored = 0
  // Counts the reviews that were accepted and ends at the first refusal. The bound of 30 keeps the
  // loop finite if no limit is met, and the next expectation then fails.
  while (stored < 30 && (await save(`h${stored}`, 20_000)) === 'ok') stored++
  expect(await save('one more', 20_000)).toBe('413 PAYLOAD_TOO_LARGE')
  // Cuts the first review from about 60,000 bytes to 30 while the day is full, which makes room
  // for the 30,000 of the next save.
  expect(await save('h0', 10)).toBe('ok')
  expect(await save('one more', 10_000)).toBe('ok')
  // The accepted reviews, h0 among them in its short form, and the one more. Refused ones have
  // left nothing.
  expect((await read()).holdingReviews).toHaveLength(stored + 1)
})
