/*
 * Checks the review's settled quotes and mainland market figures against a data service that each
 * test can set to a Beijing time, cut off or answer selectively. The cache and the request queue
 * are tested by themselves first, since the readers pass their loads through them. The later tests
 * block chosen routes to force a quote onto another source or to leave a reader with part of its
 * data. Expected values are worked out from the service's own bars and raw rows, so few prices are
 * written down here.
 */
import { expect, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, marketBars, pass, within } from '#market-data/dataService.testing.ts'
import { fetchReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'
import { cachedReviewFetch, readReviewCache } from './reviewCache.ts'
import { reviewMarketDataService as review } from './reviewMarketDataService.ts'
import { enqueueReviewRequest } from './reviewRequestQueue.ts'

const SHARE = '600519.SH'
/**
 * This is past 9:25 on the trade date itself, so the daily closes of 3 March are not asked for,
 * while those of 2 March are.
 */
const EVENING = beijing('03-03 20:30:00')

test('calls of one key share a request, and a failure is forgotten', async () => {
  // Resolves to the number of calls so far, so a result tells which run of the loader produced it.
  const load = vi.fn(() => Promise.resolve(load.mock.calls.length))
  const first = cachedReviewFetch('key', 1000, load)
  expect(readReviewCache('key')).toBeUndefined()
  expect([await first, await cachedReviewFetch('key', 1000, load), readReviewCache('key')]).toEqual([1, 1, 1])
  const fail = () => Promise.reject(new Error('no'))
  await expect(cachedReviewFetch('other', 1000, fail)).rejects.toThrow('no')
  // The 2 proves two things: the rejected load left nothing behind under its key, and the three
  // reads of the first key ran the loader once.
  expect(await cachedReviewFetch('other', 1000, load)).toBe(2)
})

test('at most six jobs run at once, and a hundred start within a minute', async () => {
  vi.useFakeTimers()
  let [running, most, started] = [0, 0, 0]
  const jobs = Array.from({ length: 101 }, () =>
    enqueueReviewRequest(async () => {
      started++
      most = Math.max(most, ++running)
      // Keeps the job open past its first step, so that jobs running side by side are counted
      // together.
      await Promise.resolve()
      running--
    }),
  )
  await vi.advanceTimersByTimeAsync(60_000)
  expect({ started, most }).toEqual({ started: 100, most: 6 })
  // The 101st job waits for the minute to end, and awaiting all jobs would hang if the faked clock
  // stood still.
  await vi.advanceTimersByTimeAsync(10)
  await Promise.all(jobs)
  vi.useRealTimers()
})

test('a settled price comes from the quotes, from the closes or from the bars, and is the same in each', async () => {
  const service = connectDataService(EVENING)
  const share = listedStock(SHARE)
  const [friday, , today] = marketBars(share, '1d', 3)
  const { close } = today!
  const settle = (settledTradeDate = '2026-03-03') =>
    within(0, review.fetchSettledQuotes([share], { settledTradeDate }))
  const fromQuotes = await settle()
  expect(fromQuotes.get(SHARE)).toMatchObject({ price: close, tradeDateKey: '20260303' })

  // The snapshots are dated 3 March and are rejected for 2 March, which leads this call to the
  // daily closes.
  const earlier = (await settle('2026-03-02')).get(SHARE)!
  expect(service.requestsTo(DATA_ROUTES.dailyCloses)).toHaveLength(1)
  expect(fromQuotes.get(SHARE)!.changePercent).toBeCloseTo((close / earlier.price - 1) * 100, 6)
  // The day's profit of a holding is worked out from the close before, to the last cent.
  expect(earlier.price / (1 + earlier.changePercent! / 100)).toBeCloseTo(friday!.close, 6)

  // A quote of the current day is kept for 60 seconds. Without the wait, the next call would
  // return the first quote and never reach the bars.
  await pass(60_000)
  service.intercept(({ url }, serve) =>
    url.includes(DATA_ROUTES.bars) ? serve() : new Response('{}', { status: 501 }),
  )
  const fromBars = (await settle()).get(SHARE)!
  expect(fromBars.price).toBe(close)
  expect(fromBars.changePercent).toBeCloseTo(fromQuotes.get(SHARE)!.changePercent!, 6)
})

// Tuesday, 3 March 2026. Bars are counted back from the running or latest one.
test.each([
  {
    name: 'a Hong Kong share while it trades',
    code: '00700.HK',
    now: '03-03 11:00:00',
    day: '2026-03-02',
    barsBack: 2,
  },
  { name: 'an American share while it trades', code: 'AAPL', now: '03-03 22:45:00', day: '2026-03-03', barsBack: 2 },
  { name: 'an American share the next morning', code: 'AAPL', now: '03-04 09:00:00', day: '2026-03-03', barsBack: 1 },
  {
    name: 'a Hong Kong share two weeks later',
    code: '00700.HK',
    now: '03-17 20:00:00',
    day: '2026-03-03',
    barsBack: 11,
  },
  {
    name: 'a Hong Kong share on the day that its dividend lowers the price',
    code: '00700.HK',
    now: '06-10 20:00:00',
    day: '2026-06-10',
    barsBack: 1,
  },
])('the final price of $name', async ({ code, now, day, barsBack }) => {
  connectDataService(beijing(now))
  const share = listedStock(code)
  // One bar more than counted back gives the close before as well. With 11, twelve bars run from 2
  // March to 17 March, and the first two are 2 and 3 March.
  const [before, last] = marketBars(share, '1d', barsBack + 1)
  const held = toReviewInstrument(code, code, share.market)
  const quotes = await within(0, review.fetchSettledQuotes([held], { settledTradeDate: day }))
  // The result is keyed by the qualified code, which need not be the text in the table, so the
  // single value is taken instead.
  const [quote] = quotes.values()
  expect(quote!.price).toBe(last!.close)
  expect(quote!.changePercent).toBeCloseTo((last!.close / before!.close - 1) * 100, 6)
})

test('a market that answers slowly holds up no other quote', async () => {
  const service = connectDataService(EVENING)
  const [share, slow] = [listedStock(SHARE), listedStock('00700.HK')]
  // The mainland share is answered by the snapshots, while the Hong Kong share needs bars, which
  // never arrive here.
  service.intercept(({ url }, serve) => (url.includes(DATA_ROUTES.bars) ? new Promise<Response>(() => {}) : serve()))
  const told: string[] = []
  const stop = new AbortController()
  const all = review.fetchSettledQuotes([slow, share], { signal: stop.signal, onQuote: (code) => told.push(code) })
  await pass(1000)
  expect(told).toEqual([SHARE])
  stop.abort()
  await expect(all).rejects.toThrow('aborted')
})

test('when nothing can be read, the next call asks again', async () => {
  const service = connectDataService(EVENING)
  const share = listedStock(SHARE)
  service.cutNetwork()
  await expect(within(30_000, review.fetchSettledQuotes([share]))).rejects.toThrow('settled quotes empty')
  service.intercept()
  // A failed candle read would otherwise stay cached for 30 seconds. The entries are deleted
  // before the rejection, so this call can succeed at once.
  expect((await within(0, review.fetchSettledQuotes([share]))).size).toBe(1)
})

test('the readers of the market step find figures, and keep only what is complete', async () => {
  const service = connectDataService(EVENING)
  const read = () =>
    within(
      0,
      Promise.all([
        review.fetchMarketFundFlows('2026-03-03'),
        review.fetchNorthboundFlows(),
        review.fetchMarketDaily('2026-03-03'),
        review.fetchReviewIndexCards('2026-03-03'),
      ]),
    )
  service.intercept(({ url }, serve) => {
    // Days are read six at a time, here 3 March back to 26 February. The weekend has no rows, and
    // the failure on 27 February ends the list, so 26 February is dropped too and no gap appears.
    const isCutOff = url.includes('20260227') && url.includes('moneyflow_mkt_dc')
    return isCutOff || url.includes('SZSE') || url.includes('hsgt') ? new Response('{}', { status: 503 }) : serve()
  })
  const [someFlows, noNorth, oneExchange] = await read()
  expect(someFlows.map(({ tradeDate }) => tradeDate)).toEqual(['2026-03-02', '2026-03-03'])
  expect(noNorth).toEqual([])
  expect(oneExchange).toMatchObject({ upCount: null, floatMvYi: expect.any(Number) })

  // Serves everything again. The partial results were not kept, so the same keys now give full
  // lists.
  service.intercept()
  const [flows, north, totals, cards] = await read()
  expect(flows).toHaveLength(20)
  expect(north).toHaveLength(30)
  expect(cards.map(({ spark, asOfDate }) => [spark.length, asOfDate])).toEqual(Array(4).fill([20, '2026-03-03']))

  const datasets = ['moneyflow_mkt_dc', 'moneyflow_hsgt', 'daily_info']
  const rows = await within(0, Promise.all(datasets.map((name) => fetchReferenceDataset(name, '2026-03-03'))))
  const [flow, connect] = rows.map(([row]) => row as Record<string, number>)
  const exchanges = rows[2] as Record<string, number>[]
  const inYi = (yuan: number) => roundTo(yuan / 1e8, 2)
  // Matches the net amount and four order sizes, each with its rate, which makes ten columns. The
  // count below guards against a renamed column silently shrinking the comparison.
  const amounts = Object.entries(flow!).filter(([column]) => /^(net|buy_\w+)_amount(_rate)?$/.test(column))
  expect(amounts).toHaveLength(10)
  expect(flows.at(-1)).toMatchObject({
    tradeDate: '2026-03-03',
    ...Object.fromEntries(
      amounts.map(([column, amount]) => [
        column.replaceAll(/_(\w)/g, (_, letter: string) => letter.toUpperCase()),
        column.endsWith('rate') ? amount : inYi(amount),
      ]),
    ),
  })
  // The raw figure is in millions, so 250,000 becomes 2,500 hundred millions.
  expect(north.at(-1)).toMatchObject({ metric: 'turnover', northMoney: inYi(connect!['north_money']! * 1e6) })
  const countOf = (column: string) => exchanges.reduce((sum, row) => sum + row[column]!, 0)
  const counts = { upCount: countOf('up_count'), downCount: countOf('down_count') }
  expect(totals).toMatchObject({ tradeDate: '2026-03-03', ...counts })
  const closes = marketBars(listedStock('000001.SH'), '1d', 20).map(({ close }) => close)
  expect(cards[0]).toMatchObject({ code: '000001.SH', price: closes.at(-1), spark: closes })
  // The card passes on the percentage stated in the index row instead of computing it from closes,
  // hence the looser precision.
  expect(cards[0]!.changePercent).toBeCloseTo((closes.at(-1)! / closes.at(-2)! - 1) * 100, 1)

  const sent = service.requestsTo('/').length
  const [again] = await read()
  // Identity, not equality, shows that the cached array itself is handed out, so callers must not
  // change it.
  expect(again).toBe(flows)
  // The index cards are read each time.
  expect(service.requestsTo('/').length - sent).toBe(4)
})
