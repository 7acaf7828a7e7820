/*
 * Runs the dragon-tiger client and the shared listing history against a test data service with a
 * set clock. The client tests follow ids from a listing to its seats and on to a branch, and feed
 * in a malformed reply. The history tests check that loads are shared, that listeners hear of a
 * reload only, and that a slow answer is waited for. The clock matters throughout: the hour
 * decides whether the list of the day is out.
 */
import { expect, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { keepReplies } from '#market-data/reference/keepReplies.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import {
  fetchDragonBoard,
  fetchDragonEntryDetail,
  fetchDragonSubjectHistory,
  readDragonMetric,
} from './dragonClient.ts'
import {
  dragonMissingDates,
  dragonStockSubjectId,
  isDragonTodayPending,
  loadDragonListingHistory,
  subscribeDragonStockHistory,
} from './dragonListingHistory.ts'

test('a listing leads to its seats, and a seat to all that it has traded', async () => {
  const findSent = keepReplies(connectDataService(beijing('03-03 20:00:00')))
  const { data, meta } = await within(5000, fetchDragonBoard('daily', { limit: 100 }))
  const [entry] = data.items
  expect(meta).toEqual({ quality: 'complete', effectiveAsOf: '2026-03-03' })
  const seats = await within(5000, fetchDragonEntryDetail(entry!.entryId))
  // The seats of the detail must come in the same order as in the listing: all buyers, then all
  // sellers.
  expect(seats).toEqual([...entry!.buySeats, ...entry!.sellSeats])
  const records = data.items.flatMap((item) => [item, item.subject, item.reason, item.seatCounts])
  expect([...records, ...seats].flatMap(await findSent())).toEqual([])
  // The net of the listing has to equal the sum over its seats, so buyers and sellers both count.
  expect(readDragonMetric(entry!, 'netBuy')).toBe(seats.reduce((sum, seat) => sum + seat.netBuy, 0))

  const { subject } = seats.find((seat) => seat.subject.entityType === 'branch')!
  const history = await within(5000, fetchDragonSubjectHistory('branch', subject.entityId, { range: 30 }))
  expect(history.data.items.map((item) => item.subject.symbol)).toContain(entry!.subject.symbol)
})

test('a reply of another shape reads as an empty list', async () => {
  const service = connectDataService()
  // Each part is wrong in its own way: items that are no objects, a summary that is text, and a
  // quality that is a number.
  service.intercept(() => Response.json({ data: { items: [null, 3], summary: 'none' }, meta: { quality: 7 } }))
  expect(await within(1000, fetchDragonBoard('daily', { limit: 1 }))).toEqual({
    data: { items: [], summary: {} },
    meta: { quality: 'unspecified', effectiveAsOf: null },
  })
})

test('chart and panel share the history of a stock, and hear when it has been read again', async () => {
  // Five to six in the evening, when the list of this trading day is not out yet. It is pending,
  // but must not be reported as missing.
  const service = connectDataService(beijing('03-03 17:55:00'))
  const subject = dragonStockSubjectId(listedStock('600519.SH'))!
  const onRefresh = vi.fn()
  subscribeDragonStockHistory(subject, onRefresh)
  // The second call starts while the first is in flight and has to join it, hence the single
  // request below.
  const [history] = await within(9000, Promise.all([1, 2].map(() => loadDragonListingHistory(subject))))
  expect({ pending: isDragonTodayPending(history!), missing: dragonMissingDates(history!) }).toEqual({
    pending: true,
    missing: [],
  })
  expect(service.requestsTo(DATA_ROUTES.dragonHistory)).toHaveLength(1)
  expect(onRefresh).not.toHaveBeenCalled()

  // Eleven minutes outlast the ten for which a copy is fresh, so the next load asks again. It is
  // then 18:06, and the list of the day is there.
  vi.setSystemTime(Date.now() + 11 * MINUTE_MS)
  await pass(0)
  expect(isDragonTodayPending(await within(9000, loadDragonListingHistory(subject)))).toBe(false)
  expect(onRefresh).toHaveBeenCalledOnce()
})

test('the first history of a service that is busy may take longer than other answers', async () => {
  const service = connectDataService(beijing('03-03 20:00:00'))
  // Holds the answer back for 30 seconds. The load passes only if the history is requested with a
  // timeout longer than that.
  service.intercept(async (_, serve) => {
    await new Promise((resolve) => setTimeout(resolve, 30_000))
    return serve()
  })
  const history = await within(60_000, loadDragonListingHistory(dragonStockSubjectId(listedStock('600519.SH'))!))
  expect(history.missingDates).toEqual([])
})

// A fund, a Hong Kong stock and a crypto pair: none is an A-share company, so none gets a subject
// id.
test.each(['510300.SH', '00700.HK', 'BTC/USDT'])('%s has no place on the list', (symbol) => {
  connectDataService()
  expect(dragonStockSubjectId(listedStock(symbol))).toBeUndefined()
})
