// It is Friday, 6 March 2026.
import { expect, test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { HoldingDay, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import type {
  CurrentHoldingDay,
  HoldingDayAnswer,
  HoldingDayPage,
  ShotAnswer,
} from '#packages/core/wire/holdingDays.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { eventually } from '#tools/testing/eventually.ts'

/**
 * The two trading days have only a weekend between them, so Monday's record compares directly with
 * Friday's.
 */
const FRIDAY = '2026-03-06'
const MONDAY = '2026-03-09'
/** The smallest PNG, which the replaced reader never looks at. */
const IMAGE = {
  mime: 'image/png',
  data: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

/**
 * Gives each test its own services with one registered user, whose token all helpers share. The
 * market time starts at 15:30 on Friday, so a first screenshot belongs to that day.
 */
async function openDays() {
  const services = await startTestServices()
  const { token } = await services.register()
  // The offset is written out, so the recorded day doesn't depend on the time zone of the machine.
  // With speed 0 the time stays put until a test sets it again.
  const setTime = (text: string) => services.clock.set({ startMs: Date.parse(`${text}+08:00`), speed: 0 })
  setTime(`${FRIDAY}T15:30:00`)
  const read = vi.spyOn(services.operations.screenshots, 'read')
  let shots = 0
  const path = (end: string) => `${OPERATIONS_ROUTES.review}/holding-days${end}`
  const send = <Data>(method: string, end: string, body?: object) =>
    services.call<Data>(path(end), { method, token, body })
  const outcome = (method: string, end: string, body?: object) => services.outcome(path(end), { method, token, body })
  // Queues one reading before the request that will use it up. A default id is made only where
  // none is passed, so unnamed screenshots get r1, r2 and so on and none is taken for a
  // repetition.
  const shoot = async (rows: HoldingDayRow[], requestId = `r${++shots}`, isCut = false) => {
    read.mockResolvedValueOnce({ rows, isCut })
    return (await send<ShotAnswer>('POST', '/shots', { requestId, image: IMAGE })).day
  }
  // The revision comes from the day that is passed in, so a test must hand over the newest answer
  // it has got. Decisions about absent positions follow as further arguments.
  const confirm = ({ day, revision }: HoldingDay, ...absent: object[]) =>
    send<Required<HoldingDayAnswer>>('POST', `/${day}/confirm`, { revision, absent })
  return { services, token, setTime, read, send, outcome, shoot, confirm }
}

const row = (symbol: string, quantity: number, cost: number): HoldingDayRow => {
  return { symbol, name: symbol, quantity, cost, price: 10, marketValue: quantity * 10 }
}
const A = row('600519.SH', 100, 9)
const B = row('600526.SH', 200, 8)

test('overlapping screenshots join, and what they show differently is asked', async () => {
  const { shoot, send, outcome, confirm, read } = await openDays()
  await shoot([A, B], 'first')
  // No reading is queued for this request. The id `first` is already remembered, so the stored day
  // comes back with its two rows and the count of readings stays at one.
  const repeated = await send<ShotAnswer>('POST', '/shots', { requestId: 'first', image: IMAGE })
  expect({ rows: repeated.day.rows.length, readings: read.mock.calls.length }).toEqual({ rows: 2, readings: 1 })
  // Both pages list 600526.SH, one with 200 and one with 300. Neither value wins: the quantity
  // becomes missing and both are kept as a conflict. The row without a symbol can't be matched
  // with anything, so it stays as a row of its own.
  const draft = await shoot([
    { ...B, quantity: 300 },
    { name: 'Unreadable', quantity: 5, cost: 1, missing: ['symbol'] },
  ])
  expect(draft.rows).toEqual([
    A,
    expect.objectContaining({ missing: ['quantity'], conflict: [{ field: 'quantity', values: ['200', '300'] }] }),
    expect.objectContaining({ missing: ['symbol'] }),
  ])
  const { day, revision } = draft
  // Two questions are still open, the quantity of one row and the symbol of another, so the draft
  // can't be confirmed yet.
  expect(await outcome('POST', `/${day}/confirm`, { revision, absent: [] })).toBe('400 REVIEW_WORKFLOW_BAD_INPUT')
  const rows = [A, { ...B, quantity: 300 }, { name: 'Unreadable', quantity: 5, cost: 1, symbol: '510300.SH' }]
  const saved = await send<HoldingDay>('PUT', `/${day}`, { revision, rows })
  expect(saved.rows.map(({ symbol, quantity, missing }) => [symbol, quantity, missing])).toEqual([
    ['600519.SH', 100, undefined],
    ['600526.SH', 300, undefined],
    ['510300.SH', 5, undefined],
  ])
  // The first save has moved the day on to a new revision, so the same request with the old one is
  // a conflict. The confirmation below goes through because it takes its revision from `saved`.
  expect(await outcome('PUT', `/${day}`, { revision, rows })).toBe('409 REVIEW_WORKFLOW_CONFLICT')
  const { diff, ...confirmed } = await confirm(saved)
  expect(confirmed.day).toMatchObject({ status: 'confirmed', confirmedAt: expect.any(Number) })
  expect(diff.added).toHaveLength(3)
})

test('a position that is cut off on one page is no question once another page has shown it whole', async () => {
  const { shoot } = await openDays()
  await shoot([B], 'page 2')
  const cut = { symbol: B.symbol, name: B.name, missing: ['quantity' as const, 'cost' as const] }
  // The page is marked as cut, yet raises no issue, since the cut position is already known in
  // full from page 2. That row also keeps its place ahead of the new one.
  expect(await shoot([A, cut], 'page 1', true)).toMatchObject({ rows: [B, A], issues: [] })
  // Here the last position of the cut page isn't known from elsewhere, so the doubt remains.
  expect((await shoot([row('510300.SH', 10, 4)], 'page 3', true)).issues).toMatchObject([{ code: 'maybe_cut' }])
})

test('a later day says what has changed, and asks for what it lacks', async () => {
  const { shoot, send, confirm, setTime } = await openDays()
  await confirm(await shoot([A, B, row('510300.SH', 10, 4)]))
  // One minute before the market opens the record still belongs to Friday. From 09:30 on it
  // belongs to Monday.
  setTime(`${MONDAY}T09:29:00`)
  expect((await send<CurrentHoldingDay>('GET', '/current')).recordDay).toBe(FRIDAY)
  setTime(`${MONDAY}T09:30:00`)
  const draft = await shoot([{ ...A, quantity: 150 }])
  // Monday's screenshot shows one of Friday's three positions, so the other two are asked about.
  // The empty object accepts any second entry, but the list must have exactly two.
  expect(draft).toMatchObject({ day: MONDAY, absent: [{ symbol: '600526.SH', from: 'shot', lastDay: FRIDAY }, {}] })
  const decide = (symbol: string, isHeld: boolean) => ({ symbol, isHeld })
  // The position said to be held is carried over with its old `changedAt`, as nothing about it has
  // changed. The other one leaves the rows and turns up under `cleared`.
  const { day, diff } = await confirm(draft, decide('600526.SH', true), decide('510300.SH', false))
  expect(day.rows.map(({ symbol, firstAt, changedAt }) => [symbol, firstAt, changedAt])).toEqual([
    ['600519.SH', FRIDAY, MONDAY],
    ['600526.SH', FRIDAY, FRIDAY],
  ])
  expect(diff).toMatchObject({ increased: [{ from: 100, to: 150 }], cleared: [{ symbol: '510300.SH', quantity: 10 }] })
  const page = await send<HoldingDayPage>('GET', '?limit=1')
  expect(page).toMatchObject({
    items: [{ day: MONDAY, count: 2, changes: { increased: 1, cleared: 1 } }],
    next: MONDAY,
  })
  // `before` leaves out the day it names: passing on `next`, which is Monday, yields Friday.
  expect((await send<HoldingDayPage>('GET', `?limit=1&before=${page.next}`)).items).toMatchObject([{ day: FRIDAY }])

  // A screenshot after the confirmation opens a new draft for the same day. It is compared with
  // Monday's own confirmed rows, so 510300.SH, cleared there, isn't asked about again.
  const second = await shoot([{ ...A, quantity: 160 }])
  expect(second).toMatchObject({
    status: 'draft',
    rows: [{ quantity: 160 }],
    absent: [{ symbol: '600526.SH', from: 'snapshot', lastDay: MONDAY }],
  })
  expect((await send<HoldingDayAnswer>('GET', `/${MONDAY}`)).day.status).toBe('confirmed')
})

test('a draft that was left unfinished waits for its user, until a later day is recorded', async () => {
  const { shoot, send, confirm, setTime } = await openDays()
  const current = async () => (await send<CurrentHoldingDay>('GET', '/current')).day
  await shoot([{ ...A, missing: ['cost'] }])
  setTime(`${MONDAY}T10:00:00`)
  // Nothing is recorded for Monday yet, so the answer falls back to Friday's draft.
  const left = await current()
  expect(left).toMatchObject({ day: FRIDAY, status: 'draft', rows: [{ symbol: A.symbol }] })
  const { day: recorded } = await confirm(await shoot([A]))
  setTime('2026-03-10T10:00:00')
  // Friday's draft is still unconfirmed, but Monday's confirmed day has overtaken it.
  expect(await current()).toBeNull()

  const unwanted = await shoot([B])
  // Saving no rows at all gives the draft up. The last confirmed day is untouched by that.
  await send('PUT', `/${unwanted.day}`, { revision: unwanted.revision, rows: [] })
  expect({ current: await current(), last: (await send<CurrentHoldingDay>('GET', '/current')).lastConfirmed }).toEqual({
    current: null,
    last: { day: recorded.day },
  })
})

test('a ledger that is cleared while a screenshot is being read stays empty', async () => {
  const { services, token, read, send, outcome } = await openDays()
  let finish = (_positions: { rows: HoldingDayRow[]; isCut: boolean }) => {}
  // A promise runs its executor at once, so `finish` is already the real one before the request is
  // sent.
  read.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  const reading = outcome('POST', '/shots', { requestId: 'r', image: IMAGE })
  // The route notes the time of clearing before it starts to read. Clearing any earlier could go
  // unnoticed, and the test would no longer cover the case in between.
  await eventually(() => expect(read).toHaveBeenCalled())
  const body = { writeId: 'w', series: 's', ts: 1, clearedAt: 1 }
  await services.call(`${OPERATIONS_ROUTES.review}/holdings`, { method: 'DELETE', token, body })
  finish({ rows: [A], isCut: false })
  expect(await reading).toBe('409 REVIEW_LEDGER_CLEARED')
  expect((await send<CurrentHoldingDay>('GET', '/current')).day).toBeNull()
})
