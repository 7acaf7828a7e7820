/*
 * Checks that long computations leave room for other requests, stop once their client is gone, and
 * yield to urgent work.
 */
import { expect, test, vi } from 'vitest'
import { Turns } from '#local-services/http/turns.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { startDataService } from './dataService.testing.ts'

const QUARTER = 'start_date=20251201&end_date=20260228'

test.each([
  { path: `${DATA_ROUTES.marketQuotes}?market=CN`, reading: 'quote' },
  { path: `${DATA_ROUTES.reference}/screener?${QUARTER}`, reading: 'day' },
] as const)('others are served during $path, and the work ends when its client leaves', async ({ path, reading }) => {
  const market = new SimulatedMarket()
  const readings = vi.spyOn(market, reading)
  const service = await startDataService(undefined, market)
  const leaving = new AbortController()
  const long = service.ask(path, { signal: leaving.signal })
  // Each pass needs an answer from the service while the long request is pending. The loop ends
  // once the market has been read, so the abort hits work that has begun.
  while (readings.mock.calls.length === 0) await service.read(DATA_ROUTES.readiness)
  leaving.abort()
  await expect(long).rejects.toThrow('aborted')

  // Work that still ran would get a turn between any two of these.
  const letOthersRun = async () => {
    for (let turn = 0; turn < 5; turn++) await new Turns().next()
    return readings.mock.calls.length
  }
  // Equal counts mean that five more turns brought no further reading.
  expect(await letOthersRun()).toBe(await letOthersRun())
})

test('urgent work gets every other turn, however much else is waiting', async () => {
  const order: string[] = []
  const work = async (name: string, urgency?: 'urgent') => {
    const turns = new Turns()
    for (let turn = 0; turn < 3; turn++) {
      await turns.next(urgency)
      order.push(name)
    }
  }
  await Promise.all([work('a'), work('b'), work('c'), work('!', 'urgent')])
  // The first waiter may go ahead of the urgent one. After that every second turn is urgent until
  // its three are used, as in a!b!c! and then the rest.
  expect(order.join('')).toMatch(/^a?!\w!\w!\w+$/)
})
