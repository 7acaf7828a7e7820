/*
 * Checks when `fetchRequestedSeries` reads from the service again and when it reuses a kept fetch.
 * Both tests count the requests on the bars route before and after a call, so an expected 0 means
 * that the kept fetch answered. The steps of a test build on each other, because each one finds
 * what the earlier ones left behind.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, marketBars, pass, within } from '#market-data/dataService.testing.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { expectReturn, watchReachability } from '#services/http/reachability.ts'
import { fetchRequestedSeries } from './fetchRequestedSeries.ts'

test('bars that a well service lacks are asked for twice, and then after an outage. Others stay as they are', async () => {
  const service = connectDataService()
  vi.stubGlobal('window', new EventTarget())
  const services = { status: 200 }
  // Reads the status at each call, so the loop below can switch both services between well and
  // down.
  const answer = async () => new Response(null, { status: services.status })
  onTestFinished(watchReachability({ data: answer, operations: answer }))
  const [own, good, bad] = ['600519.SH', '600589.SH', '000001.SZ'].map(listedStock)
  const { candles } = await within(5000, fetchCandlesFirstPage(own!, '1d'))
  const run = { symbol: own!, timeframe: '1d', adjustment: 'qfq', candles: toBarColumns(candles) } as const
  const readsOf = async (symbol: typeof own) => {
    const before = service.requestsTo(DATA_ROUTES.bars).length
    await within(
      5000,
      fetchRequestedSeries({ symbol: symbol!, timeframe: '1d', startTime: run.candles.time[0]! }, run).catch(() => {}),
    )
    return service.requestsTo(DATA_ROUTES.bars).length - before
  }

  // Read before the fault is added, so this series is kept as a success and must not be read again
  // at the end.
  await readsOf(good)
  service.faults.add({ kind: 'route', path: DATA_ROUTES.bars, status: 503 })
  const reads = [await readsOf(bad)]
  // The first 200 allows a second read, which fails as well because the fault stays. The next 200
  // is no new return, and 503 is an outage, so neither causes a read. The last 200 follows the
  // outage and allows one more. The waits add up to 40 seconds, less than the 60 for which a fetch
  // is kept, so age plays no part.
  for (const status of [200, 200, 503, 200]) {
    services.status = status
    expectReturn()
    await pass(10_000)
    reads.push(await readsOf(bad))
  }
  expect({ reads, good: await readsOf(good) }).toEqual({ reads: [1, 1, 0, 0, 1], good: 0 })
})

test('the run’s own instrument is read again when a bar has closed, or a payout has changed its prices', async () => {
  const service = connectDataService()
  const symbol = listedStock('600519.SH')
  const candles = toBarColumns(marketBars(symbol, '15m', 40))
  const readsAfter = async (waitMs: number, run = candles) => {
    const before = service.requestsTo(DATA_ROUTES.bars).length
    await pass(waitMs)
    const wanted = { symbol, timeframe: '1d', startTime: beijing('01-05 00:00:00'), isContinuedByRun: true }
    await within(5000, fetchRequestedSeries(wanted, { symbol, timeframe: '15m', adjustment: 'qfq', candles: run }))
    return service.requestsTo(DATA_ROUTES.bars).length - before
  }
  // Another first open makes another key, so this run is read for without any wait. In order, the
  // steps below find nothing kept, a daily bar still open at 14:00, the new key, and at 15:00 the
  // close of the day in which the last fetch began.
  const cheaper = { ...candles, open: candles.open.map((price) => price - 1) }
  // It is 10:00, and Shanghai closes at 15:00.
  expect([
    await readsAfter(0),
    await readsAfter(4 * HOUR_MS),
    await readsAfter(0, cheaper),
    await readsAfter(HOUR_MS, cheaper),
  ]).toEqual([1, 0, 1, 1])
})
