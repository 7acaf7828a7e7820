// The feed with the real stream client, against the real data service on a fake clock.
import { expect, onTestFinished, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, pass } from '#market-data/dataService.testing.ts'
import type { RealtimeTick } from '#market-data/live/events/streamRecords.ts'
import { realtimeDataManager, type RealtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { PreparedStream } from '#packages/core/stream/stream.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { flowFiguresOf } from './flowFigures.ts'
import { OrderFlowFeed, type OrderFlowViewState } from './OrderFlowFeed.ts'

/**
 * Sets up one page at a Beijing time, with a service, a network that can be cut and a way to
 * follow instruments. What it sets up for the manager and the console is undone when the test
 * ends.
 */
function openPage(time: string) {
  const service = connectDataService(beijing(time))
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  // A bare EventTarget lets code add and remove its listeners on window, while no event comes
  // unless a test sends one.
  vi.stubGlobal('window', new EventTarget())
  // An object and not a plain boolean, so that a test can change the flag which the handler below
  // reads at each request.
  const network = { isCut: false }
  service.intercept((request, serve) => {
    // A TypeError is what fetch itself throws when the network fails. It comes first, so a cut
    // also hits the operations stream, which otherwise gets a prepared response instead of the
    // service's.
    if (network.isCut) throw new TypeError('fetch failed')
    return request.url.includes(OPERATIONS_ROUTES.events) ? new Response(new PreparedStream().body) : serve()
  })
  onTestFinished(() => {
    // The manager is shared by all tests of the module, so its subscriptions would otherwise reach
    // into the next one.
    realtimeDataManager.destroy()
    warned.mockRestore()
  })
  const follow = (symbol: string | StockInfo) => {
    const stock = typeof symbol === 'string' ? listedStock(symbol) : symbol
    // Made directly, so each call has a feed of its own with no state from an earlier one. It is
    // subscribed at once, and release ends that.
    const feed = new OrderFlowFeed(stock, realtimeDataManager)
    return { stock, feed, release: feed.subscribe(() => {}) }
  }
  return { service, network, follow }
}

/**
 * Joined list by list, so the result isn't in order of time.
 */
const tradesOf = ({ buys, sells, neutral }: OrderFlowViewState) => [...buys, ...sells, ...neutral]

test.each([
  ['BTC/USDT', '03-03 10:00:07', undefined],
  ['600519.SH', '03-03 11:29:40', 91 * MINUTE_MS],
  ['RB9999.SHF', '03-03 20:59:50', undefined],
  // The night ends at 23:00, and its trades stay over midnight.
  ['RB9999.SHF', '03-03 22:59:10', 91 * MINUTE_MS],
  ['AAPL', '03-03 23:00:07', undefined],
] as const)('%s at %s: each trade once, and both sides together are the volume', async (symbol, time, pauseMs) => {
  const { follow } = openPage(time)
  const { stock, feed } = follow(symbol)
  await pass(40 * SECOND_MS)
  // The jump moves the clock without running the timers between, like a page that slept. 11:29:40
  // plus 40 seconds and 91 minutes is 13:01:20, just after lunch, and 22:59:10 becomes 00:30:50 of
  // the next day.
  if (pauseMs) {
    vi.setSystemTime(Date.now() + pauseMs)
    await pass(30 * SECOND_MS)
  }
  const view = feed.getView()
  const ids = tradesOf(view).map(({ tradeId }) => tradeId)
  // Guards the next check, which an empty list would pass as well.
  expect(ids.length).toBeGreaterThan(10)
  expect(new Set(ids).size).toBe(ids.length)
  // The quote's volume is counted apart from the trades, so a trade lost or counted twice would
  // show as a difference here.
  expect(view.buyVolume + view.sellVolume).toBeCloseTo(selectQuote(stock)!.volume!, 6)
  expect(view.netBuyVolume).toBeCloseTo(view.buyVolume - view.sellVolume, 6)
  expect(view.hasDepthData).toBe(true)
})

test('a cut stream resumes without a trade told twice', async () => {
  const { follow, network, service } = openPage('03-03 10:00:07')
  const { stock, feed } = follow('BTC/USDT')
  await pass(10 * SECOND_MS)
  // Set before the fault, so that any request the cut brings about fails too.
  network.isCut = true
  service.faults.add({ kind: 'cut' })
  await pass(20 * SECOND_MS)
  network.isCut = false
  await pass(MINUTE_MS)
  const trades = tradesOf(feed.getView())
  expect(new Set(trades.map(({ tradeId }) => tradeId)).size).toBe(trades.length)
  const { buyVolume, sellVolume, windowMinute, windowHour } = feed.getView()
  expect(buyVolume + sellVolume).toBeCloseTo(selectQuote(stock)!.volume!, 6)
  // After 90 seconds in all, the minute has let go of trades which the hour still holds.
  expect(windowHour!.buyTurnover).toBeGreaterThan(windowMinute!.buyTurnover)
})

test('a coin begins a new day with nothing of the old one', async () => {
  // The coin's day turns at 08:00 in Beijing, which is midnight UTC. The first view is taken at
  // 07:59:50 and the second at 08:00:15.
  const { follow } = openPage('03-03 07:59:30')
  const { feed } = follow('BTC/USDT')
  await pass(20 * SECOND_MS)
  const before = feed.getView()
  // Gathers the flag at every notice, so a timeout that shows only for a moment around the turn of
  // the day is caught too.
  const isLate: boolean[] = []
  onTestFinished(feed.subscribe(() => isLate.push(feed.getView().depthTimedOut)))
  await pass(25 * SECOND_MS)
  const after = feed.getView()
  expect(isLate).not.toContain(true)
  const midnight = beijing('03-03 08:00:00')
  expect(tradesOf(after).every(({ timestamp }) => timestamp >= midnight)).toBe(true)
  // The volume of the first seconds can't come near that of a full day, so a tenth is enough to
  // tell that the sums began anew.
  expect({ points: after.cvd.length, isLess: after.buyVolume < before.buyVolume / 10 }).toEqual({
    points: 0,
    isLess: true,
  })
})

test('a page that sleeps and wakes shows the day of the last records, and keeps it', async () => {
  const { follow } = openPage('03-03 14:59:00')
  const { stock, feed } = follow('600519.SH')
  await pass(15 * SECOND_MS)
  // The UTC date will do, as Shanghai's trading hours fall on the same date in both zones.
  const dayOf = (timeMs: number | undefined) => (timeMs ? new Date(timeMs).getUTCDate() : undefined)
  // Each row holds the time of waking, the day the book should be from and the day of the trades,
  // with undefined for none. At 00:01 on the 4th the book of the 3rd still stands, but its trades
  // are gone. The steps build on each other, since one feed lives through them all.
  for (const [time, book, trades] of [
    ['03-04 00:01:00', 3, undefined],
    ['03-04 09:10:00', 3, undefined],
    ['03-04 09:26:00', undefined, undefined],
    ['03-04 11:40:00', 4, 4],
    ['03-05 15:20:00', 5, 5],
    ['03-07 12:00:00', 6, undefined],
  ] as const) {
    // The clock leaps first, then 24 seconds run normally, in which the feed has to notice the gap
    // and catch up.
    vi.setSystemTime(beijing(time))
    await pass(24 * SECOND_MS)
    const view = feed.getView()
    const { price, timestamp } = selectQuote(stock)!
    // A book has no day of its own to read here. It counts as the quote's when its best bid is
    // within 0.1 of the price, so one left over from another price reads as undefined.
    const isBookOfQuote = view.hasDepthData && Math.abs(view.bids[0]!.price - price) < 0.1
    const days = new Set(tradesOf(view).map((trade) => dayOf(trade.timestamp)))
    expect({ time, book: isBookOfQuote ? dayOf(timestamp) : undefined, trades: [...days] }).toEqual({
      time,
      book,
      trades: trades ? [trades] : [],
    })
  }
})

test('running through instruments leaves only what belongs to the last one', async () => {
  const { follow } = openPage('03-03 10:00:07')
  const symbols = ['600519.SH', 'AAPL', 'BTC/USDT', '00700.HK', '510300.SH']
  let last = follow('ETH/USDT')
  for (const symbol of symbols) {
    // The next instrument is followed before the last is released, so for a moment two feeds share
    // the manager and records of both may arrive.
    const next = follow(symbol)
    last.release()
    last = next
    await pass(SECOND_MS)
  }
  await pass(20 * SECOND_MS)
  const { bids, asks, lastPrice } = last.feed.getView()
  const { price } = selectQuote(last.stock)!
  // Bid, ask and last price each have to be within one percent of the quote, which a price left
  // from another instrument would miss unless both cost about the same.
  expect([bids[0]!.price, asks[0]!.price, lastPrice].map((one) => Math.abs(one! / price - 1) < 0.01)).toEqual([
    true,
    true,
    true,
  ])
})

test('who comes back to an instrument in the same session finds its trades, and after midnight its closing book', async () => {
  const { follow } = openPage('03-03 14:59:00')
  const { stock, feed, release } = follow('600519.SH')
  await pass(30 * SECOND_MS)
  const before = tradesOf(feed.getView()).length
  release()
  // The same feed is taken up again, and no time passes before the check, so the trades can only
  // come from what it kept.
  onTestFinished(feed.subscribe(() => {}))
  expect({ hadTrades: before > 0, after: tradesOf(feed.getView()).length }).toEqual({ hadTrades: true, after: before })

  vi.setSystemTime(beijing('03-03 23:59:50'))
  // Runs from 23:59:50 to 00:00:50, so midnight passes with the timers running and not in a leap.
  await pass(MINUTE_MS)
  // A weekly chart that opens now gets the week's bar, which still forms.
  realtimeDataManager.subscribe(stock, '1w')
  await pass(20 * SECOND_MS)
  expect(feed.getView()).toMatchObject({ buys: [], hasDepthData: true })
})

test.each([
  { name: 'a short absence leaves the list of trades whole', awayMs: MINUTE_MS, keepsFirst: true },
  {
    name: 'after a long one the list begins anew, since trades are missing',
    awayMs: 20 * MINUTE_MS,
    keepsFirst: false,
  },
])('$name', async ({ awayMs, keepsFirst }) => {
  const { follow } = openPage('03-03 10:00:07')
  const { stock, feed, release } = follow('BTC/USDT')
  // The chart goes on following its instrument.
  realtimeDataManager.subscribe(stock)
  // Waits for as long as it takes, since the list of large orders is checked too and must not be
  // empty at the start.
  while (feed.getView().largeOrders.length === 0) await pass(10 * SECOND_MS)
  // Large orders are joined in, so one left from before the absence would show as a hole. A trade
  // found in both lists only adds a gap of 0.
  const timesOf = (view: OrderFlowViewState) =>
    [...tradesOf(view), ...view.largeOrders].map(({ timestamp }) => timestamp).toSorted((a, b) => a - b)
  const [first] = timesOf(feed.getView())
  release()
  await pass(SECOND_MS)
  vi.setSystemTime(Date.now() + awayMs)
  onTestFinished(feed.subscribe(() => {}))
  await pass(20 * SECOND_MS)
  const times = timesOf(feed.getView())
  // Dropping the first time shifts the index, so times[i] is the one before. If the trades of the
  // one minute away weren't fetched, a gap of about a minute would exceed the 30 seconds allowed.
  const longestGapMs = Math.max(...times.slice(1).map((time, i) => time - times[i]!))
  expect({ keepsFirst: times[0] === first, hasHole: longestGapMs > 30 * SECOND_MS }).toEqual({
    keepsFirst,
    hasHole: false,
  })
})

test('after the weekend has begun there is the closing book, and no trade of Friday', async () => {
  const { follow } = openPage('03-08 10:00:00')
  const { feed } = follow('600519.SH')
  await pass(15 * SECOND_MS)
  const view = feed.getView()
  // The balance comes from the book, which is there, so it has a value. Setting it to undefined
  // after the spread leaves it out of the comparison.
  expect({ trades: tradesOf(view), points: view.cvd, ...flowFiguresOf(view), imbalance: undefined }).toEqual({
    trades: [],
    points: [],
    buyShare: null,
    sellShare: null,
    imbalance: undefined,
  })
  // Nothing is due in a closed market, so the missing trades must not count as timed out, even
  // after 15 seconds.
  expect([view.hasDepthData, view.tradesTimedOut]).toEqual([true, false])
})

test('in an open market, what stays away is missed, and a retry brings it', async () => {
  const { follow, network } = openPage('03-03 10:00:07')
  // Cut before anything is followed, so that not even the first records get through.
  network.isCut = true
  const { feed } = follow('600519.SH')
  await pass(11 * SECOND_MS)
  expect(feed.getView()).toMatchObject({ depthTimedOut: true, tradesTimedOut: true })
  network.isCut = false
  // The network has to be back first, or the retry would fail like the requests before it.
  feed.retry()
  await pass(30 * SECOND_MS)
  expect(feed.getView()).toMatchObject({ depthTimedOut: false, tradesTimedOut: false, hasDepthData: true })
})

test('a trade is large from five times the average on, and very large from fifteen', () => {
  // Does nothing until the feed adds its tick listener, which then takes its place. The feed must
  // therefore be subscribed before the ticks are sent.
  let take = (_tick: RealtimeTick) => {}
  // Fits the methods that subscribe as well as those that add a listener, since it returns a
  // function that undoes nothing.
  const ignore = () => () => {}
  const live = {
    subscribe: ignore,
    unsubscribe: ignore,
    subscribeChannel: ignore,
    unsubscribeChannel: ignore,
    addQuoteListener: ignore,
    addDepthListener: ignore,
    addOrderFlowListener: ignore,
    addDerivedListener: ignore,
    addTickListener(listener: typeof take) {
      take = listener
      return () => {}
    },
  } as unknown as RealtimeDataManager
  const feed = new OrderFlowFeed({ code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto' }, live)
  onTestFinished(feed.subscribe(() => {}))
  // Measured against the plain mean of the volumes before each: 4.9 / 1 stays under five, 7 / 1.35
  // is about 5.2, and 28 / 1.83 is about 15.3. So each one lies close to its limit.
  const volumes = [...Array.from({ length: 10 }, () => 1), 4.9, 7, 28]
  volumes.forEach((volume, i) => {
    // Each tick has its own seq, so that none can be taken for a repeat of another. Numbers are
    // sent as strings.
    const tick = { code: 'BTC/USDT', seq: `${i}`, tick_time: `${Date.now()}`, price: '10', volume: `${volume}` }
    take({ ...tick, instrumentId: '', turnover: '1', trade_direction: 1 })
  })
  expect(feed.getView().largeOrders.map(({ volume, tier }) => [volume, tier])).toEqual([
    [28, 'xlarge'],
    [7, 'large'],
  ])
})
