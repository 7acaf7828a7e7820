import { expect, onTestFinished, test, vi } from 'vitest'
import { connectDataService, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { expectReturn, watchReachability } from '#services/http/reachability.ts'
import { fetchRequestedSeries } from './fetchRequestedSeries.ts'

test('bars that a well service lacks are asked for twice, and then after an outage. Others stay as they are', async () => {
  const service = connectDataService()
  vi.stubGlobal('window', new EventTarget())
  const services = { status: 200 }
  const answer = async () => new Response(null, { status: services.status })
  onTestFinished(watchReachability({ data: answer, operations: answer }))
  const [own, good, bad] = ['600519.SH', '600589.SH', '000001.SZ'].map(listedStock)
  const { candles } = await within(5000, fetchCandlesFirstPage(own!, '1d'))
  const run = { symbol: own!, timeframe: '1d', adjustment: 'qfq', candles: toBarColumns(candles) } as const
  const readsOf = async (symbol: typeof own) => {
    const before = service.requestsTo(DATA_ROUTES.bars).length
    await within(
      5000,
      fetchRequestedSeries({ symbol: symbol!, timeframe: '1d' }, run).catch(() => {}),
    )
    return service.requestsTo(DATA_ROUTES.bars).length - before
  }

  await readsOf(good)
  service.faults.add({ kind: 'route', path: DATA_ROUTES.bars, status: 503 })
  const reads = [await readsOf(bad)]
  for (const status of [200, 200, 503, 200]) {
    services.status = status
    expectReturn()
    await pass(10_000)
    reads.push(await readsOf(bad))
  }
  expect({ reads, good: await readsOf(good) }).toEqual({ reads: [1, 1, 0, 0, 1], good: 0 })
})
