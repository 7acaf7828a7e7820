/*
 * Runs the board's hook in a browser with a `fetch` that answers nothing by itself. Requests pile
 * up in `requests`, and a test answers them in the order and with the status it wants, which makes
 * late, failed and overtaken readings repeatable. Tests about the time of day set the clock and
 * then fire `visibilitychange` to make the board look at it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { requestDragonTradeDate } from './dragonTradeDate.ts'
import { useDragonBoard } from './useDragonBoard.ts'

/**
 * A call to `fetch` that is still open. Its promise stays pending until `answer` is called.
 */
interface Request {
  url: URL
  answer: (data: object, status?: number) => void
}

/**
 * Emptied before each test, and within some of them, so that a count starts again from zero.
 */
let requests: Request[]
/**
 * Filters whatever array `requests` holds at the moment of the call, so it stays right after the
 * array has been replaced.
 */
const requestsTo = (route: string) => requests.filter(({ url }) => url.pathname === route)

beforeEach(async () => {
  await speak('en')
  requests = []
  adoptCredentials('ann', 'ann')
  vi.stubGlobal('fetch', (address: string) => {
    const url = new URL(address, location.href)
    return new Promise<Response>((resolve) => {
      const answer = (data: object, status = 200) => resolve(Response.json(data, { status }))
      requests.push({ url, answer })
    })
  })
  // Puts the real `fetch` back, whether the test passes or fails.
  onTestFinished(() => void vi.unstubAllGlobals())
})

/**
 * A list with one entry whose id is its own date, so a test can tell from the entry which list is
 * shown.
 */
const listOf = (asOf: string) => ({
  data: { items: [{ entryId: asOf, asOf }], summary: {} },
  meta: { quality: 'complete', effectiveAsOf: asOf },
})

test('of three marks that were pressed in a row, only the last one shows its day, whatever comes first', async () => {
  const { result, act } = await renderHook(() => useDragonBoard())
  // Leaves the daily view, so that finding `daily` further down shows that a mark leads back to
  // it.
  await act(() => result.current.setView('seat'))
  for (const date of ['2026-03-02', '2026-03-03', '2026-03-04']) await act(() => requestDragonTradeDate(date))
  // The opening, the seat view and three marks make five requests.
  await expect.poll(() => requestsTo(DATA_ROUTES.dragonBoard).length).toBe(5)
  // Answers the newest request first, so the older lists arrive after the one that should stay.
  // Requests without a date get 2026-03-05, a day that no mark asked for.
  for (const { url, answer } of requestsTo(DATA_ROUTES.dragonBoard).toReversed()) {
    answer(listOf(url.searchParams.get('asOf') ?? '2026-03-05'))
  }
  await expect.poll(() => result.current.effectiveTradeDate).toBe('2026-03-04')
  // Gives the overtaken answers time to replace the list, if they were going to.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(result.current).toMatchObject({ view: 'daily', daily: { entries: [{ entryId: '2026-03-04' }] } })
  await act(() => result.current.setView('hm-radar'))
  // Index 5 is the sixth request, the one that the change of view brings. It has to carry the day
  // that is being shown.
  const dayAsked = () => requestsTo(DATA_ROUTES.dragonBoard)[5]?.url.searchParams.get('asOf')
  await expect.poll(dayAsked).toBe('2026-03-04')
})

test('a picked day stays until the next list is out, and one that a mark has asked for as long as the board is open', async () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-03-06T20:00+08:00')
  // The date in the last request of any kind: `null` when it names no day, which asks for the
  // latest list.
  const asked = () => requests.at(-1)?.url.searchParams.get('asOf')
  const open = async () => {
    requests = []
    const board = await renderHook(() => useDragonBoard())
    await expect.poll(() => requests.length).toBe(1)
    return board
  }
  let board = await open()
  await board.act(() => board.result.current.setSelectedTradeDate('2026-03-04'))
  // The day of the mark covers the picked one without replacing it. After the board is closed and
  // opened again, 2026-03-04 is asked for once more.
  await board.act(() => requestDragonTradeDate('2026-03-03'))
  await expect.poll(asked).toBe('2026-03-03')
  await board.unmount()
  board = await open()
  expect(asked()).toBe('2026-03-04')
  // The clock stands at 20:00 on that same day, so picking it means the latest list and the
  // request names no date.
  await board.act(() => board.result.current.setSelectedTradeDate('2026-03-06'))
  await expect.poll(asked).toBe(null)

  await board.act(() => board.result.current.setSelectedTradeDate('2026-03-05'))
  await expect.poll(asked).toBe('2026-03-05')
  // Monday's list comes out at 18:00.
  for (const [time, date] of [
    ['2026-03-09T17:59+08:00', '2026-03-05'],
    ['2026-03-09T18:00+08:00', null],
  ] as const) {
    vi.setSystemTime(time)
    // The event makes the board compare the clock with its picked day. At 17:59 on Monday
    // 2026-03-05 still holds, and a minute later the pick has lapsed.
    await board.act(() => document.dispatchEvent(new Event('visibilitychange')))
    expect(asked()).toBe(date)
  }
})

test('an open listing stays open while the list of the day is late', async () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-03-06T19:00+08:00')
  const { result, act } = await renderHook(() => useDragonBoard())
  // Waits for a single open request for the board, answers it and clears the record, so the next
  // call can wait for one again.
  const answerNext = async (asOf: string) => {
    await expect.poll(() => requestsTo(DATA_ROUTES.dragonBoard).length).toBe(1)
    await act(() => requestsTo(DATA_ROUTES.dragonBoard)[0]!.answer(listOf(asOf)))
    requests = []
  }
  const passMinutes = (time: string) => {
    vi.setSystemTime(time)
    return act(() => document.dispatchEvent(new Event('visibilitychange')))
  }
  await answerNext('2026-03-05')
  await expect.poll(() => result.current.daily.entries.length).toBe(1)
  await act(() => result.current.toggleEntryDetail({ entryId: '2026-03-05' }))
  await passMinutes('2026-03-06T19:02+08:00')
  // Checked while the new reading is still unanswered: asking alone must not close the listing.
  expect(result.current.daily.expandedEntryId).toBe('2026-03-05')
  await answerNext('2026-03-05')
  // The service has sent the old day's list once more, and the listing in it is still open.
  expect(result.current.daily.expandedEntryId).toBe('2026-03-05')

  await passMinutes('2026-03-06T19:04+08:00')
  // Two requests are answered with the new day's list. The open entry isn't in it, so
  // `expandedEntryId` goes back to `null`.
  for (let reading = 0; reading < 2; reading++) await answerNext('2026-03-06')
  await expect
    .poll(() => result.current.daily)
    .toMatchObject({ entries: [{ entryId: '2026-03-06' }], expandedEntryId: null })
})

test('seats that could not be read are not told to be none', async () => {
  const { result, act } = await renderHook(() => useDragonBoard())
  await expect.poll(() => requests.length).toBe(1)
  requests[0]!.answer(listOf('2026-03-03'))
  await expect.poll(() => result.current.daily.entries.length).toBe(1)
  // Opening an entry asks for its seats, which is the second request.
  await act(() => result.current.toggleEntryDetail({ entryId: '2026-03-03' }))
  await expect.poll(() => requests.length).toBe(2)
  // The status makes the reading fail. Without an error in the state, the entry would look like
  // one that has no seats.
  requests[1]!.answer({ error: 'Broken' }, 400)
  await expect.poll(() => result.current.daily.error).toBeTruthy()
})

test('two clicks on refresh ask once, and a failure keeps the list', async () => {
  // A busy machine may take longer than two clicks may lie apart.
  vi.setSystemTime(Date.now())
  onTestFinished(() => void vi.useRealTimers())
  const { result, act } = await renderHook(() => useDragonBoard())
  await expect.poll(() => requests.length).toBe(1)
  requests[0]!.answer(listOf('2026-03-03'))
  await expect.poll(() => result.current.daily.entries.length).toBe(1)

  await act(() => result.current.refresh())
  await act(() => result.current.refresh())
  // One request from the opening and one from both clicks together.
  await expect.poll(() => requests.length).toBe(2)
  requests[1]!.answer({ error: 'Broken' }, 400)
  await expect.poll(() => result.current.daily.error).toBeTruthy()
  // The clock is held still, so this click also falls too close to the earlier one. Even after a
  // failure it sends nothing, and the count stays at two.
  await act(() => result.current.refresh())
  expect(requests).toHaveLength(2)
  expect(result.current.daily.entries).toMatchObject([{ entryId: '2026-03-03' }])
})

test('a trader whose history fails is not one without trades, and a refresh asks again', async () => {
  const { result, act } = await renderHook(() => useDragonBoard())
  const trader = { entityType: 'hot_money', entityId: 'x', displayName: 'X', rawName: 'X' } as const
  await act(() => result.current.openHotMoney(trader))
  await expect.poll(() => requestsTo(DATA_ROUTES.dragonHistory).length).toBe(1)
  requestsTo(DATA_ROUTES.dragonHistory)[0]!.answer({ error: 'Broken' }, 400)
  // An empty list of deals also fits a trader without trades, so the error checked next is what
  // tells the two apart.
  await expect.poll(() => result.current.hmRadar.deals).toMatchObject({ loading: false, items: [] })
  expect(result.current.hmRadar.deals.error).toBeTruthy()

  // The requests for the board are still open and keep `isRefreshing` true. They are answered
  // first, so that the refresh below starts from a board at rest.
  for (const { answer } of requestsTo(DATA_ROUTES.dragonBoard)) answer(listOf('2026-03-03'))
  await expect.poll(() => result.current.isRefreshing).toBe(false)
  await act(() => result.current.refresh())
  // The failed request and the new one make two: the chosen trader's history is read again along
  // with the board.
  await expect.poll(() => requestsTo(DATA_ROUTES.dragonHistory).length).toBe(2)
})
