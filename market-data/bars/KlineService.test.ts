/*
 * Checks how bars are read, cached, refreshed and paged, by running the real `KlineService`
 * against a simulated data service on a controlled clock. A test opens a page, reads through
 * `page.bars`, and compares the result with `marketBars`, the simulated market's own record.
 * Faults, slow replies and altered replies are set on the page before the read that should meet
 * them, and `heard` must be called before the event it collects. Many reads answer from a cache
 * and refresh behind the caller's back, so tests let time pass before they look at the cache or
 * the events.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import {
  beijing,
  connectDataService,
  figuresOf,
  listedStock,
  listedStocks,
  marketBars,
  pass,
  within,
} from '#market-data/dataService.testing.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { BAR_INTERVALS, type BarInterval, type BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { buildKlineKey, type KlineDimensions, type KlineIndexedDbCache } from './cache/KlineIndexedDbCache.ts'
import { coversCurrentSession, followsAShareClock } from './freshness.ts'
import { KlineService } from './KlineService.ts'

/**
 * Shared by the tests that need an urgent read, where a failing refresh shows in the result
 * although memory holds the bars.
 */
const URGENT = { requestPriority: 'urgent' } as const

/** A page whose database is a map that outlives `reload`. The real database has its tests in the browser. */
function openPage(nowMs?: number, memoryCapacity?: number) {
  // This has to come before the first `KlineService`, which then reads from the simulated service
  // and its clock.
  const service = connectDataService(nowMs)
  const records = new Map<string, { data: Candle[]; updatedAt: number }>()
  const database = {
    // Keeps the age rule of a database read: a record older than `maxAgeMs` counts as absent, and
    // one of exactly that age still serves. The age is taken from the controlled clock, so `sleep`
    // makes records older.
    async getKline(symbol: string, period: string, maxAgeMs: number, dimensions: KlineDimensions) {
      const record = records.get(buildKlineKey(symbol, period, dimensions))
      return record && Date.now() - record.updatedAt <= maxAgeMs ? record.data : null
    },
    async setKline(symbol: string, period: string, data: Candle[], dimensions: KlineDimensions) {
      records.set(buildKlineKey(symbol, period, dimensions), { data, updatedAt: Date.now() })
    },
    async deleteKline(symbol: string, period: string, dimensions: KlineDimensions) {
      records.delete(buildKlineKey(symbol, period, dimensions))
    },
  } as KlineIndexedDbCache
  // The cast above hides that the database has three methods; a service that starts to call a
  // fourth would fail here with a type error at run time.
  const page = {
    ...service,
    records,
    bars: new KlineService(database, memoryCapacity),
    barRequestCount: () => service.requestsTo(DATA_ROUTES.bars).length,
    // Destroys the service before its successor starts, so that the old one's timers and late
    // replies do not disturb the new one. Memory is lost with it, while `records` stays, as on a
    // real reload. Tests that take `bars` out of the page keep the first service and so must not
    // reload.
    reload() {
      page.bars.destroy()
      page.bars = new KlineService(database, memoryCapacity)
    },
  }
  // Looks `page.bars` up when the test ends, so the service of the last reload is the one
  // destroyed.
  onTestFinished(() => page.bars.destroy())
  return page
}

/**
 * Collects the payloads of one event until the test ends. The array is returned at once and fills
 * up later, so a test may check its length at several moments.
 */
function heard<Key extends Parameters<typeof eventBus.on>[0]>(key: Key): unknown[] {
  const payloads: unknown[] = []
  onTestFinished(eventBus.on(key, (payload) => payloads.push(payload)))
  return payloads
}

/**
 * Moves the clock without running the timers due in between, like a computer that was asleep. Work
 * that was scheduled stays waiting until the test lets time pass.
 */
const sleep = (ms: number) => vi.setSystemTime(Date.now() + ms)

/** The last bar may have been forming when it was cached, so only its time is compared. */
function expectMarketsOwn(candles: Candle[], stock: StockInfo, interval: BarInterval): void {
  // The end is one millisecond after the last candle, so that the market's bar of that same start
  // is still included. Taking equally many bars up to the same end exposes gaps and duplicates:
  // with one bar missing in the middle, the market's list starts one bar later than the candles
  // and the comparison fails. An empty series fails too, as there is no last candle.
  const own = marketBars(stock, interval, candles.length, candles.at(-1)!.time + 1)
  expect(JSON.stringify(candles.slice(0, -1).map(figuresOf))).toBe(JSON.stringify(own.slice(0, -1)))
  expect(candles.at(-1)!.time).toBe(own.at(-1)!.time)
}

// Walks at random through what a user can do with a chart and checks the series after each step.
// The seed fixes the walk for each instrument, so a failure can be repeated; adding, removing or
// reordering steps changes the walks.
test.each([
  { symbol: 'BTC/USDT', interval: '1m', seed: 1 },
  { symbol: '600519.SH', interval: '5m', seed: 2 },
  { symbol: 'RB9999.SHF', interval: '1m', seed: 3 },
  { symbol: 'AAPL', interval: '1d', seed: 4 },
] as const)(
  'after any mix of reads, reloads and pauses, $symbol $interval is the market’s own',
  async ({ symbol, interval, seed }) => {
    // Room for two series in memory, while the walk reads three instruments, so the tested series
    // can be pushed out and has to come back from elsewhere.
    const page = openPage(undefined, 2)
    const stock = listedStock(symbol)
    const others = ['000001.SZ', '510300.SH'].map(listedStock)
    const random = seededRandom(seed)
    // The first read stands outside the walk because `scrollBack` needs a first bar to page back
    // from.
    let shown = await page.bars.getCandles(stock, interval)
    const open = async (options: object) =>
      void (shown = await within(5000, page.bars.getCandles(stock, interval, undefined, options)))
    // Puts the page before the shown bars. A page that overlaps them or leaves a hole is not
    // repaired here, so the check after the step catches it.
    const scrollBack = async () => {
      shown = (await within(5000, page.bars.ensureEarlierHistory(stock, interval, shown[0]!.time))).candles.concat(
        shown,
      )
    }
    // One of ten entries is drawn at a time. `scrollBack` is listed twice, so it comes up in about
    // two of ten steps, or ten times in the fifty.
    const steps: (() => unknown)[] = [
      () => open({}),
      () => open(URGENT),
      () => open({ forceRefresh: true, bypassLocalCache: true, countBack: 12 }),
      scrollBack,
      scrollBack,
      () => Promise.all(others.map((other) => page.bars.getCandles(other, '1w', undefined, { countBack: 5 }))),
      () => page.reload(),
      () => sleep(7 * MINUTE_MS),
      () => sleep(random() * 5 * HOUR_MS),
      () => sleep(DAY_MS),
    ]
    for (let step = 0; step < 50; step++) {
      await steps[Math.floor(random() * steps.length)]!()
      // Lets refreshes in the background finish, so that the checks see what they wrote and not
      // the state before.
      await pass(100)
      // The key contains the instrument's id, which tells this series from the two others in the
      // same map. If nothing was stored, the test fails here.
      const stored = [...page.records].find(([key]) => key.includes(stock.instrumentId!))![1].data
      // What is shown, stored and remembered may be one and the same array, and the set then
      // checks it once. When the series has been pushed out of memory, `shown` takes its place.
      for (const series of new Set([shown, stored, page.bars.getCachedCandles(stock, interval) ?? shown])) {
        expectMarketsOwn(series, stock, interval)
      }
    }
  },
)

describe('caches', () => {
  // Follows one series through its three sources. `60m` and `1h` name the same series, so the
  // second read costs no request. After the reload the database answers at once, marked stale, and
  // the refresh behind it announces itself with one event.
  test('a series comes from the network, then from memory, and after a reload from the database', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    const upgrades = heard('data:history-quality-upgraded')
    const first = await page.bars.getCandlesWithMeta(coin, '60m')
    expect(first.candles.map(figuresOf)).toEqual(marketBars(coin, '1h', 1000))
    expect(first).toMatchObject({ source: 'network', meta: { degraded: false, seriesQuality: 'complete' } })
    expect(await page.bars.getCandlesWithMeta(coin, '1h')).toMatchObject({ source: 'memory', meta: first.meta })
    expect(page.barRequestCount()).toBe(1)

    page.reload()
    expect(await page.bars.getCandlesWithMeta(coin, '1h')).toMatchObject({ source: 'indexeddb', meta: { stale: true } })
    await pass(0)
    expect(upgrades).toEqual([{ symbol: 'BTC/USDT', timeframe: '1h' }])
    expect(page.bars.getFreshnessStatus(coin, '1h')).toMatchObject({ state: 'fresh', source: 'network' })
  })

  // The cache holds 1000 bars and 700 older ones; two minutes later two new bars exist, which
  // makes 1702. The listener gets three: the last cached bar, which may have changed since, and
  // the two new ones. Two reads of different length at the same time still bring a single notice.
  test('a refresh keeps the older pages, and hands on the bars from the last cached one', async () => {
    const { bars } = openPage()
    const coin = listedStock('BTC/USDT')
    const listener = vi.fn<(key: string, timeframe: string, news: Candle[]) => void>()
    bars.setOnIncrementalUpdate(listener)
    const shown = await bars.getCandles(coin, '1m')
    await bars.getEarlierCandles(coin, '1m', shown[0]!.time, 700)
    sleep(2 * MINUTE_MS)
    await Promise.all([bars.getCandles(coin, '1m'), bars.getCandles(coin, '1m', undefined, { countBack: 50 })])
    await pass(0)
    expect(listener.mock.calls.map(([, , news]) => news.map(figuresOf))).toEqual([marketBars(coin, '1m', 3)])
    expect(bars.getCachedCandles(coin, '1m')).toHaveLength(1702)
  })

  // The second read is answered with the 12 cached bars so that the chart has something to show.
  // The cache is then filled up to 1000 behind it, and one event tells the chart to read again.
  test('a series that a reader of the last few bars has cached is filled up for a chart', async () => {
    const { bars } = openPage()
    const coin = listedStock('BTC/USDT')
    const rereads = heard('data:history-quality-upgraded')
    await bars.getCandles(coin, '1m', undefined, { countBack: 12 })
    expect(await bars.getCandles(coin, '1m')).toHaveLength(12)
    await pass(0)
    expect([bars.getCachedCandles(coin, '1m')!.length, rereads.length]).toEqual([1000, 1])
  })

  test('after a dividend the old prices go, and the chart is told to read anew', async () => {
    const page = openPage()
    const share = listedStock('600519.SH')
    const listener = vi.fn<() => void>()
    const rereads = heard('data:history-quality-upgraded')
    page.bars.setOnIncrementalUpdate(listener)
    const shown = await page.bars.getCandles(share, '1d')
    await page.bars.getEarlierCandles(share, '1d', shown[0]!.time, 500)
    // Halves every price, as a two-for-one split would, so the new bars disagree with the cached
    // ones of the same days.
    page.rewriteBars(({ bars }) => {
      for (const bar of bars) for (const price of ['open', 'high', 'low', 'close'] as const) bar[price] /= 2
    })
    await page.bars.getCandles(share, '1d')
    await pass(0)
    // The cache is as long as the first read again, so the 500 older bars at the old price level
    // are gone. Joined to the halved bars they would show a fall that never happened. Halving and
    // doubling are exact in binary floating point, which is why plain equality works.
    expect(page.bars.getCachedCandles(share, '1d')!.map(({ close }) => close * 2)).toEqual(
      shown.map(({ close }) => close),
    )
    // An increment would add new prices to old ones in the chart, so there must be none, and one
    // request to read anew instead.
    expect({ increments: listener.mock.calls.length, rereads: rereads.length }).toEqual({ increments: 0, rereads: 1 })
  })

  // With `hfq` asked for and unadjusted bars delivered, the caller gets the bars along with a
  // notice. They are filed under `adj=none`, and memory reports nothing for `hfq`, so a later read
  // cannot take them for adjusted prices.
  test('each adjustment is a series of its own, and unadjusted bars never pass for adjusted ones', async () => {
    const page = openPage()
    const share = listedStock('600519.SH')
    const toasts = heard('data:warning')
    await page.bars.getCandles(share, '1w')
    useChartPreferencesStore.getState().setKlineAdjust('hfq')
    page.faults.add({
      kind: 'series',
      condition: 'adjustmentDegraded',
      instrumentId: share.instrumentId!,
      interval: '1w',
    })
    const { meta } = await page.bars.getCandlesWithMeta(share, '1w')
    expect(meta).toMatchObject({ adjustDegraded: true, requestedAdjustment: 'hfq', effectiveAdjustment: 'raw' })
    expect(page.bars.getCachedCandles(share, '1w')).toBeNull()
    expect([...page.records.keys()].map((key) => /adj=\w+/.exec(key)![0])).toEqual(['adj=qfq', 'adj=none'])
    expect(toasts).toMatchObject([{ type: 'adjustment_failed' }])
  })

  // Each row gives a time in Beijing to read, a later one at which no newer bar can exist, and one
  // at which it does. A coin's day starts at midnight UTC, which is 08:00 in Beijing, so 07:59 is
  // still served from memory and 08:01 is not. The New York row also crosses the start of summer
  // time: the close falls at 05:00 Beijing time, the next opening at 21:30.
  test.each([
    ['the lunch break', '600519.SH', '5m', '03-03 11:31:00', '03-03 12:59:00', '03-03 13:06:00'],
    ['Hong Kong’s lunch break', '00700.HK', '1m', '03-03 12:00:30', '03-03 12:59:00', '03-03 13:01:00'],
    ['a half day', '00700.HK', '5m', '02-16 12:15:00', '02-16 15:00:00', '02-20 09:36:00'],
    ['a night that ends after midnight', 'AU9999.SHF', '5m', '03-04 02:31:00', '03-04 08:59:00', '03-04 09:01:00'],
    ['a weekend in New York', 'AAPL', '1m', '03-07 05:01:00', '03-08 04:00:00', '03-09 21:31:00'],
    ['a weekend of currencies', 'EUR/USD', '15m', '03-07 06:30:00', '03-08 06:00:00', '03-09 08:00:00'],
    ['a coin’s day', 'BTC/USDT', '1d', '03-03 08:30:00', '03-04 07:59:00', '03-04 08:01:00'],
  ])('through %s the cache serves, until a newer bar exists', async (_, symbol, timeframe, read, still, newer) => {
    const { bars } = openPage(beijing(read))
    const stock = listedStock(symbol)
    const sourceAt = async (time: string) => {
      vi.setSystemTime(beijing(time))
      const { source } = await bars.getCandlesWithMeta(stock, timeframe)
      // Lets the refresh behind this read end before the clock jumps to the next time.
      await pass(0)
      return source
    }
    // The three calls run one after the other, and each builds on the cache that the one before
    // has left.
    expect([await sourceAt(read), await sourceAt(still), await sourceAt(newer)]).toEqual([
      'network',
      'memory',
      'network',
    ])
  })

  // Five days, at indexes 10 to 14, get one flat price and no volume, the mark of a day without
  // real trading. The second read must bring the market's own bars for them, not the cached ones.
  test('a daily series with days filled in from quotes is thrown away', async () => {
    const page = openPage()
    const coin = { ...listedStock('BTC/USDT'), klineSource: 'hyperliquid' }
    page.rewriteBars(({ bars }) => {
      for (const bar of bars.slice(10, 15)) Object.assign(bar, { open: 5, high: 5, low: 5, close: 5, volume: 0 })
    })
    await page.bars.getCandles(coin, '1d')
    // Without a handler, `intercept` puts the ordinary replies back.
    page.intercept()
    expect((await page.bars.getCandles(coin, '1d')).map(figuresOf)).toEqual(marketBars(coin, '1d', 1000))
  })
})

describe('a failing service', () => {
  type Page = ReturnType<typeof openPage>
  const series = { kind: 'series', instrumentId: 'cn.stock.sse.600519', interval: '5m' } as const
  const route = { kind: 'route', path: DATA_ROUTES.bars } as const
  // Swaps the bars at indexes 3 and 4. Both are read before `splice` takes them out, so no copy is
  // needed.
  const disorder = ({ bars }: BarsResponseV3) => bars.splice(3, 2, bars[4]!, bars[3]!)
  // Passes on the first 9000 characters of a real reply with a status of success, so the failure
  // shows in the body alone.
  const cutOff = async (_: Request, serve: () => Promise<Response>) =>
    new Response((await (await serve()).text()).slice(0, 9000))
  // Each row names a failure, how to bring it about, the error code when nothing is cached, and
  // the reason given with the local copy when something is. Two tests share the table, so a new
  // row has to fill in both outcomes.
  const FAILURES: [string, (page: Page) => unknown, code: string, reason: string][] = [
    [
      'warming for ever',
      (page) => page.faults.add({ ...series, condition: 'warming' }),
      'KLINE_WARMING',
      'warming_refresh_fallback',
    ],
    ['a 500', (page) => page.faults.add({ ...route, status: 500 }), 'SERVER_ERROR', 'network_error_fallback'],
    [
      'a 429',
      (page) => page.faults.add({ ...route, status: 429, retryAfterSeconds: 20 }),
      'RATE_LIMITED',
      'network_error_fallback',
    ],
    ['no connection', (page) => page.cutNetwork(), 'NETWORK_ERROR', 'network_error_fallback'],
    ['no answer', (page) => page.intercept(() => new Promise(() => {})), 'NETWORK_ERROR', 'network_error_fallback'],
    ['a reply cut in the middle', (page) => page.intercept(cutOff), 'NETWORK_ERROR', 'network_error_fallback'],
    ['bars out of order', (page) => page.rewriteBars(disorder), 'NETWORK_ERROR', 'network_error_fallback'],
    ['being offline', () => vi.stubGlobal('navigator', { onLine: false }), 'OFFLINE', 'offline_fallback'],
  ]

  // Nothing is cached here, so the failure has to reach the caller. The limit also covers the rows
  // in which no reply ever comes: a read must give up by itself.
  test.each(FAILURES)('%s ends within ten seconds in one error', async (_, inflict, code) => {
    const page = openPage()
    inflict(page)
    await expect(within(10_000, page.bars.getCandles(listedStock('600519.SH'), '5m'))).rejects.toMatchObject({ code })
  })

  // The bars are cached before the failure starts. The first read finds them in memory; the reload
  // then empties memory, so the second one has to find them in the database, four hours old.
  test.each(FAILURES)(
    '%s brings the local copy, marked stale, also hours after a reload',
    async (_, inflict, __, degradedReason) => {
      const page = openPage()
      const share = listedStock('600519.SH')
      const candles = await page.bars.getCandles(share, '5m')
      inflict(page)
      const meta = { stale: true, degradedReason }
      const urgent = await within(10_000, page.bars.getCandlesWithMeta(share, '5m', undefined, URGENT))
      expect(urgent).toMatchObject({ candles, meta })
      page.reload()
      sleep(4 * HOUR_MS)
      expect(await within(10_000, page.bars.getCandlesWithMeta(share, '5m'))).toMatchObject({
        candles,
        meta,
        source: 'indexeddb',
      })
    },
  )

  // Missing credentials are an answer, not an outage, so the read fails although the bars lie in
  // memory. Serving the copy, as for the failures above, would show data to someone who is signed
  // out.
  test('a refusal stands, whatever is cached', async () => {
    const page = openPage()
    const share = listedStock('600519.SH')
    await page.bars.getCandles(share, '5m')
    clearInMemoryCredentials()
    await expect(page.bars.getCandles(share, '5m', undefined, URGENT)).rejects.toMatchObject({ code: 'AUTH_REQUIRED' })
  })

  test('a series that warms for five seconds arrives, and at once when the service announces it', async () => {
    const page = openPage()
    const share = listedStock('600519.SH')
    // `faults.add` returns the function that removes the fault, and the timer calls it after five
    // seconds. The limit of 6.5 seconds then leaves the read 1.5 seconds to notice.
    setTimeout(page.faults.add({ ...series, condition: 'warming' }), 5000)
    expect(await within(6500, page.bars.getCandles(share, '5m'))).toHaveLength(1000)

    const window = new EventTarget()
    vi.stubGlobal('window', window)
    page.faults.add({ ...series, interval: '1m', condition: 'warming', times: 1 })
    const read = page.bars.getCandles(share, '1m')
    // Gives the read time to get its one warming reply and start waiting; an event sent earlier
    // would find nobody listening.
    await pass(10)
    const detail = { type: 'history:ready', payload: { instrumentId: series.instrumentId, interval: '1m' } }
    window.dispatchEvent(new CustomEvent('ws:history-message', { detail }))
    // A limit of zero proves that the event woke the read, since no retry timer can have run out.
    expect(await within(0, read)).toHaveLength(1000)
  })

  // The stock has no `instrumentId`, so it has to be looked up in the catalogue first. That lookup
  // fails, and the connection returns after 100 ms. A failed lookup that was kept would spoil the
  // second attempt too.
  test('a failure of the catalogue gets a real second attempt', async () => {
    const page = openPage()
    page.cutNetwork()
    setTimeout(() => page.intercept(), 100)
    const bare = { code: '600519', name: '', market: 'SH', type: 'stock' } as const
    expect(await within(2000, page.bars.getCandles(bare, '5m'))).toHaveLength(1000)
  })

  test.each(['partial', 'stale'] as const)(
    'a %s page takes no cached bar away, and says what it is',
    async (condition) => {
      const page = openPage()
      const share = listedStock('600519.SH')
      const [warnings, staleNotices] = [heard('datasource:warning'), heard('data:backend-stale')]
      const good = await page.bars.getCandles(share, '5m')
      page.faults.add({ ...series, condition })
      // Leaves out a bar in the middle and the last of the thousand, so both a hole and a
      // shortened end are tried.
      page.faults.add({ ...series, kind: 'missingFromHttp', startsMs: [good[500]!.time, good[999]!.time] })
      // The second read shows that the first poor page has not replaced the good bars, and that
      // the notice about stale data is not repeated.
      for (let read = 0; read < 2; read++) {
        const result = await page.bars.getCandlesWithMeta(share, '5m', undefined, URGENT)
        expect(result).toMatchObject({ candles: good, meta: { degraded: true, seriesQuality: condition } })
      }
      expect(warnings[0]).toMatchObject({ key: '600519.SH|5m' })
      expect(staleNotices).toHaveLength(condition === 'stale' ? 1 : 0)
    },
  )

  // The urgent read waits a moment for the refresh and then hands out the cached array itself, not
  // a copy. The refresh goes on in the background until it is given up. By then there is one
  // warning, no request is left open, and the array in the cache is still the same one.
  test('a refresh that hangs is given up, reported, and leaves the series', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    const warnings = heard('datasource:warning')
    const candles = await page.bars.getCandles(coin, '1d')
    page.intercept(() => new Promise(() => {}))
    sleep(HOUR_MS)
    expect(await within(2500, page.bars.getCandles(coin, '1d', undefined, URGENT))).toBe(candles)
    expect(page.bars.getFreshnessStatus(coin, '1d').state).toBe('refreshing')
    await pass(30_000)
    expect({ warnings: warnings.length, ...page.bars.getStats() }).toMatchObject({ warnings: 1, activeRequests: 0 })
    expect(page.bars.getCachedCandles(coin, '1d')).toBe(candles)
  })
})

describe('several readers', () => {
  const slowly = (page: ReturnType<typeof openPage>, delayMs: number) =>
    page.intercept((_, serve) => delay(delayMs).then(serve))

  // One chart leaves at once and the user changes after 100 ms, while the shared reply takes 300
  // ms. The count of one request shows that neither event has cancelled the read or started it
  // again.
  test('two charts share a read, and closing one leaves the other its bars, across a change of user', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    slowly(page, 300)
    const closed = new AbortController()
    const [left, staying] = [page.bars.getCandles(coin, '5m', closed.signal), page.bars.getCandles(coin, '5m')]
    closed.abort()
    await expect(left).rejects.toMatchObject({ name: 'AbortError' })
    await pass(100)
    adoptCredentials('bob', 'bob')
    expect(await within(300, staying)).toHaveLength(1000)
    expect(page.barRequestCount()).toBe(1)
  })

  test('the last of thirty instruments in three seconds waits only for its own request', async () => {
    const page = openPage()
    slowly(page, 800)
    // The first stock of the list is kept for the end; the other 29 are passed by, 100 ms each.
    const [last, ...passedOver] = listedStocks().slice(0, 30)
    for (const stock of passedOver) {
      const visit = new AbortController()
      // The visits are cut short on purpose, and their rejections are caught so that they do not
      // count as unhandled errors.
      page.bars.getCandles(stock, '5m', visit.signal, { ...URGENT, countBack: 20 }).catch(() => {})
      await pass(100)
      visit.abort()
    }
    // A reply takes 800 ms, which leaves 50 ms to spare. If the requests of the abandoned visits
    // still held their places, this one would have to queue and come too late.
    await within(850, page.bars.getCandles(last!, '5m', undefined, URGENT))
    expect(page.bars.getStats()).toMatchObject({ pendingRequests: 0, activeRequests: 0 })
  })

  // Each row gives the page size, the bars received and the requests made during the call. The
  // second and third page cost none, because they were read ahead in the 200 ms after the page
  // before. After a longer pause the size falls back from 2000 to 500.
  test('pages grow while the user keeps scrolling, and the next ones are read ahead', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    let beforeMs = (await page.bars.getCandles(coin, '1m'))[0]!.time
    const scrollBack = async () => {
      const requestsBefore = page.barRequestCount()
      const { pageBars, candles, nextTime } = await page.bars.ensureEarlierHistory(coin, '1m', beforeMs)
      // Counted before time passes, so the requests that read ahead are not put down to this page.
      const requests = page.barRequestCount() - requestsBefore
      beforeMs = nextTime!
      await pass(200)
      return [pageBars, candles.length, requests]
    }
    expect([await scrollBack(), await scrollBack(), await scrollBack()]).toEqual([
      [500, 500, 1],
      [1000, 1000, 0],
      [2000, 2000, 0],
    ])
    await pass(1000)
    expect(await scrollBack()).toEqual([500, 500, 0])
  })

  // The chart waits for a prefetch that is under way when another chart ends it. The end must not
  // reach the chart as a failure or an empty page: it makes its own request of 300 ms and stays
  // within the 400.
  test('a chart that has joined a prefetch reads by itself when another chart ends that', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    const first = await page.bars.getCandles(coin, '1m')
    const { nextTime } = await page.bars.ensureEarlierHistory(coin, '1m', first[0]!.time)
    slowly(page, 300)
    await pass(100)
    const joined = page.bars.getEarlierCandles(coin, '1m', nextTime!, 500)
    page.bars.clearPrefetchForSeries(coin, '1m')
    expect((await within(400, joined)).candles.map(figuresOf)).toEqual(marketBars(coin, '1m', 500, nextTime))
  })
})

describe('earlier pages', () => {
  test.each(['600666.SH', '000155.SZ', '00700.HK', 'EUR/USD'])('%s pages back to its first day', async (symbol) => {
    const { bars } = openPage()
    const stock = listedStock(symbol)
    let shown = await bars.getCandles(stock, '1d')
    // The loop ends at `boundary`, which means that nothing older exists. That page may itself
    // bring bars, so it is joined on before the status is tested again. An `error` fails at once,
    // since the loop would otherwise go on asking.
    for (let status = 'ok'; status !== 'boundary';) {
      const earlier = await bars.getEarlierCandles(stock, '1d', shown[0]!.time, 2000)
      expect((status = earlier.status)).not.toBe('error')
      shown = earlier.candles.concat(shown)
    }
    expect(shown.map(figuresOf)).toEqual(marketBars(stock, '1d', Infinity))
  })

  // Taken for `boundary`, a lost connection would make the chart stop paging for good.
  test('being offline is an error, not the beginning of the history', async () => {
    const { bars } = openPage()
    const stock = listedStock('600666.SH')
    const [first] = await bars.getCandles(stock, '1d')
    vi.stubGlobal('navigator', { onLine: false })
    // The stub is global, so it is taken back at the end and does not reach the tests that follow.
    onTestFinished(() => void vi.unstubAllGlobals())
    expect((await bars.getEarlierCandles(stock, '1d', first!.time, 2000)).status).toBe('error')
  })

  // A single bar that is still forming is a full answer, and asking for earlier ones gives
  // `boundary`. A code that does not exist must be an error, so that it does not look like a stock
  // without history.
  test('a stock on its first day shows its one bar, and an unknown code says so', async () => {
    const { bars } = openPage(beijing('03-10 10:00:00'))
    const newcomer = listedStocks().findLast((stock) => stock.instrumentId!.startsWith('cn.stock.'))!
    const candles = await bars.getCandles(newcomer, '1d')
    expect(candles).toMatchObject([{ time: beijing('03-10 00:00:00'), _factState: 'forming' }])
    expect((await bars.getEarlierCandles(newcomer, '1d', candles[0]!.time, 500)).status).toBe('boundary')
    const unknown = { code: '609999', name: '', market: 'SH', type: 'stock' } as const
    await expect(bars.getCandles(unknown, '1d')).rejects.toMatchObject({ code: 'SYMBOL_NOT_FOUND' })
  })

  // The fault is never removed, so the retries run out. The progress calls let a chart show that
  // it is waiting, and `retryExhausted` tells this end from a page that succeeded.
  test('a page that keeps warming reports its waits and ends as an error, not as the end of history', async () => {
    const page = openPage()
    const coin = listedStock('BTC/USDT')
    page.faults.add({ kind: 'series', condition: 'warming', instrumentId: coin.instrumentId!, interval: '1m' })
    const phases: string[] = []
    const read = page.bars.ensureEarlierHistory(coin, '1m', Date.now(), {
      onProgress: ({ phase }) => phases.push(phase),
    })
    expect(await within(10_000, read)).toMatchObject({ status: 'error', retryExhausted: true })
    expect(phases.slice(0, 2)).toEqual(['loading', 'retrying'])
  })

  test('a first page of days that is far too short is topped up', async () => {
    const page = openPage()
    const share = listedStock('600519.SH')
    // Cuts the first reply to its last 20 bars and moves `next_before_ms` to the oldest one left,
    // so the next page joins on without a gap. `intercept` is called inside, so the replies after
    // it come whole: 20 bars and a page of 500 make 520.
    page.rewriteBars((reply) => {
      reply.bars = reply.bars.slice(-20)
      reply.series.next_before_ms = reply.bars[0]!.start_ms
      page.intercept()
    })
    expect((await page.bars.getCandles(share, '1d')).map(figuresOf)).toEqual(marketBars(share, '1d', 520))
  })
})

// The same question gets the same array back, while full history or another adjustment gets a
// series of its own. With `fullHistory` the series is one bar shorter than the market's full list,
// so it differs from a chart's.
test('the series of backtests are cached apart by what was asked for', async () => {
  const page = openPage()
  const share = listedStock('600519.SH')
  const read = (options: object) =>
    page.bars.getCandlesForBacktest(share, '1d', undefined, { countBack: 100, ...options })
  const some = await read({})
  expect(await read({})).toBe(some)
  expect((await read({ fullHistory: true })).length).toBe(marketBars(share, '1d', Infinity).length - 1)
  expect(await read({ adjust: 'hfq' })).not.toBe(some)
})

test('one instrument of each group of the catalogue has current bars in every timeframe that it offers', async () => {
  const { bars } = openPage()
  // A map keeps the last value for a repeated key, so one stock stands for each mix of market,
  // product type and session profile.
  const groups = new Map(
    listedStocks().map((stock) => [`${stock.market} ${stock.productType} ${stock.sessionProfile}`, stock]),
  )
  for (const stock of groups.values()) {
    for (const interval of BAR_INTERVALS.filter((timeframe) => isTimeframeSupported(stock, timeframe))) {
      const candles = await bars.getCandles(stock, interval, undefined, { countBack: 12 })
      expect(candles.map(figuresOf), `${stock.code} ${interval}`).toEqual(marketBars(stock, interval, 12))
      // Checks `freshness.ts` against bars that are known to be current. Instruments on the
      // A-share clock are let off this check; for them the comparison above has to do. The label
      // names the instrument and timeframe, since one test runs through all of them.
      expect(
        coversCurrentSession(stock, interval, candles) || followsAShareClock(stock),
        `${stock.code} ${interval}`,
      ).toBe(true)
    }
  }
})
