/*
 * Drives a real `EventRouter` over real `Subscriptions` with one subscribed share, and checks what
 * comes out. `openRouter` gathers the router's listeners, the event bus, the notification receiver
 * and a stubbed window into one record, `heard`. Stream events go in through `send`, business
 * messages and resynchronisation requests directly through the router. Since a name appears in
 * `heard` only after its first event, comparing the whole record also proves that nothing else was
 * sent. Time is faked, so expected timestamps can be computed from `Date.now()`.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { REALTIME_BAR_EVENT, REALTIME_BAR_INVALIDATED_EVENT } from '#market-data/live/liveEvents.ts'
import { Subscriptions } from '#market-data/live/Subscriptions.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { envelopeOf, useSteadyClock } from '#packages/core/stream/stream.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { EventRouter } from './EventRouter.ts'
import { registerNotificationReceiver } from './notifications.ts'
import { MAX_CVD_POINTS } from './Orderflow.ts'
import { QUOTE_STALE_THROTTLE_MS } from './StaleQuotes.ts'

const instrumentId = 'cn.stock.sse.600519'
const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock', instrumentId }
const FIGURES = { open: 100, high: 111, low: 99, volume: 5, turnover: 500 }
const QUOTE = { instrumentId, state: 'ready', asOfMs: 1000, last: 110, revision: 1, previousClose: 100, ...FIGURES }

/** `heard` gets, by name, everything that the router hands out: to listeners, on the bus and on the window. */
async function openRouter() {
  // Comes first, because the timers and timestamps of everything below depend on the faked clock.
  useSteadyClock()
  const subscriptions = new Subscriptions({
    resolveInstrumentId: (stock) => Promise.resolve(stock.instrumentId!),
    onChange() {},
    onError() {},
    // `router` is declared further down. That works because nothing is released before it has been
    // assigned.
    onRelease: (id) => router.forgetInstrument(id),
  })
  const router = new EventRouter(subscriptions, () => {})
  const heard: Record<string, unknown[]> = {}
  // The array is made on the first event, so a silent channel leaves no key behind and
  // `toEqual({})` means complete silence.
  const hear = (name: string) => (value: unknown) => (heard[name] ??= []).push(value)
  for (const [name, listeners] of Object.entries(router.listeners)) listeners.add(hear(name))
  for (const key of ['quote:stale', 'data:retry-load'] as const) onTestFinished(eventBus.on(key, hear(key)))
  registerNotificationReceiver({ handleNewNotification: hear('notification'), reloadAfterReconnect() {} })
  // Window events are filed under their own type, which is why the tests look bars up by the
  // event's constant.
  vi.stubGlobal('window', { dispatchEvent: ({ type, detail }: CustomEvent) => hear(type)(detail) })
  onTestFinished(() => void vi.unstubAllGlobals())
  subscriptions.add(SHARE, 'custom_3H')
  // Lets the promise that resolves the identifier settle. Before that the share has no entry by
  // identifier, and its events would carry the raw identifier instead of `600519.SH`.
  await vi.advanceTimersByTimeAsync(0)
  const send = (type: string, data: Record<string, unknown>) => router.handleEvent(envelopeOf(type, data))
  return { router, subscriptions, heard, send }
}

function barOf(changes: object = {}) {
  // A bucket of one minute that began a second ago, so by default the bar is current.
  const times = { bucketStartMs: Date.now() - 1000, bucketEndMs: Date.now() + 59_000 }
  const fact = { ...times, open: 5, high: 6, low: 4, close: 5.2, finality: 'forming', source: ' sim ', ...changes }
  return { instrumentId, interval: '1m', fact }
}

describe('quotes', () => {
  // The change is measured from the previous close, 110 - 100 = 10, but from the previous
  // settlement where there is one: 110 - 88 = 22, and 22 / 88 = 25 percent. A previous close of 0
  // counts as unknown, which also avoids a division by zero. The futures contract is not
  // subscribed, so its identifier serves as the symbol.
  test.each([
    {
      sent: {},
      quote: { ...FIGURES, symbol: '600519.SH', price: 110, change: 10, quality: 'complete', timestamp: 1000 },
    },
    { sent: { previousClose: 0 }, quote: { preClose: null, change: null, changePercent: null } },
    {
      sent: { instrumentId: 'cn.futures-continuous.shfe.rb', previousSettlement: 88 },
      quote: { symbol: 'cn.futures-continuous.shfe.rb', preClose: 100, change: 22, changePercent: 25 },
    },
  ])('one with $sent', async ({ sent, quote }) => {
    const { heard, send } = await openRouter()
    send('quote.upsert', { ...QUOTE, ...sent })
    expect(heard).toMatchObject({ quote: [quote] })
  })

  // A wrong state, a number sent as text and a field that the format does not know each cost the
  // whole quote, not just the field.
  test.each([{ state: 'unavailable' }, { last: '110' }, { unknown: 1 }])('one with %o is dropped', async (flaw) => {
    const { heard, send } = await openRouter()
    send('quote.upsert', { ...QUOTE, ...flaw })
    expect(heard).toEqual({})
  })

  test('a listener that throws keeps no quote from the others', async () => {
    const { router, send } = await openRouter()
    const later = vi.fn()
    // Added before `later`, so the error is thrown while `later` still waits for its turn.
    router.listeners.quote.add(() => expect.unreachable())
    router.listeners.quote.add(later)
    send('quote.upsert', QUOTE)
    expect(later).toHaveBeenCalledOnce()
  })

  test('stale notices of both streams share one throttle', async () => {
    const { router, heard, send } = await openRouter()
    const business = { type: 'quote.stale', payload: { code: '600519.SH', serverTime: 7 } }
    send('quote.upsert', { ...QUOTE, state: 'stale_visible', asOfMs: Date.now() - 4000 })
    // Falls within the throttle that the stream's notice has just started, so it is swallowed. The
    // same message passes once the throttle time is over.
    router.handleBusinessMessage(business)
    vi.advanceTimersByTime(QUOTE_STALE_THROTTLE_MS)
    router.handleBusinessMessage(business)
    // The stream's notice knows its quote's time, 4000 ms ago. The business message brings none,
    // hence -1 and null.
    expect(heard['quote:stale']).toMatchObject([
      { symbol: '600519.SH', staleSinceMs: 4000 },
      { staleSinceMs: -1, lastQuoteAt: null, serverTime: 7 },
    ])
  })
})

describe('bars', () => {
  test.each([
    { finality: 'forming', state: 'forming', correction: false },
    { finality: 'corrected', state: 'closed', correction: true },
  ])('a $finality bar is announced as $state', async ({ finality, state, correction }) => {
    const { heard, send } = await openRouter()
    // Shows the repairs to a bar that is otherwise valid: the missing volume becomes 0, the
    // negative revision becomes 0, and the source ` sim ` loses its blanks.
    send('bar.upsert', barOf({ finality, openInterest: 9, revision: -1 }))
    const prices = { open: 5, high: 6, low: 4, close: 5.2 }
    const bar = { time: Date.now() - 1000, ...prices, volume: 0, oi: 9, revision: 0, origin: 'sim' }
    expect(heard[REALTIME_BAR_EVENT]).toMatchObject([{ symbol: '600519.SH', timeframe: '1m', state, correction, bar }])
  })

  // Each flaw is merged over a valid bar, so it alone can be the reason for the silence.
  test.each([{ bucketEndMs: 5 }, { close: '5' }, { source: ' ' }, { finality: 'guessed' }])(
    'one with %o is dropped',
    async (flaw) => {
      const { heard, send } = await openRouter()
      send('bar.upsert', barOf(flaw))
      expect(heard).toEqual({})
    },
  )

  // Of four bars only the last one moves the price. The first comes before any quote has told the
  // previous close, the second belongs to a bucket that ended a minute ago, and the third closes
  // at 0. `toMatchObject` compares the length of arrays, so an additional quote would fail the
  // test.
  test('only a current bar moves the price, and only once the previous close is known', async () => {
    const { heard, send } = await openRouter()
    send('bar.upsert', barOf())
    send('quote.upsert', QUOTE)
    send('bar.upsert', barOf({ bucketStartMs: Date.now() - 120_000, bucketEndMs: Date.now() - 60_000 }))
    send('bar.upsert', barOf({ close: 0 }))
    send('bar.upsert', barOf())
    expect(heard['quote']).toMatchObject([{ price: 110 }, { price: 5.2, priceOnly: true, preClose: 100 }])
  })

  test('an invalidated bar is announced with its series', async () => {
    const { heard, send } = await openRouter()
    send('bar.invalidate', { instrumentId, interval: '1m', start: 60_000 })
    expect(heard[REALTIME_BAR_INVALIDATED_EVENT]).toMatchObject([
      { symbol: '600519.SH', timeframe: '1m', start: 60_000 },
    ])
  })

  // A request reloads the chart when it names no action, channel or instrument, or when it asks
  // for `reload_kline` on this instrument. Another instrument, a restart of the bar channel or a
  // request for the events channel leaves the chart alone.
  test.each([
    { request: {}, reloads: true },
    { request: { action: 'reload_kline', instrumentId }, reloads: true },
    { request: { action: 'reload_kline', instrumentId: 'other' }, reloads: false },
    { request: { action: 'restart_without_resume', channel: 'bar' }, reloads: false },
    { request: { channel: 'events' }, reloads: false },
  ])("a resynchronisation with $request reloads the chart's own timeframe: $reloads", async ({ request, reloads }) => {
    const { router, heard } = await openRouter()
    router.handleResync({ reason: 'test', ...request })
    // The reload names `custom_3H`, as the screen subscribed it, and not the interval that is
    // streamed for it.
    expect(heard['data:retry-load']).toEqual(reloads ? [{ symbol: '600519.SH', timeframe: 'custom_3H' }] : undefined)
  })
})

describe('trades, depth and order flow', () => {
  const point = (time: number, price = 11) => ({ time, cvd: time, price })

  test('ticks and books carry their figures as texts', async () => {
    const { heard, send } = await openRouter()
    const when = { providerSequence: 3, eventTime: 1000 }
    const trade = { price: 1.5, volume: 2, turnover: 3, aggressorSide: 1, tradeType: 0.5 }
    send('trade.append', { instrumentId, data: { ...when, ...trade } })
    // A trade without data is dropped, so `heard` ends up with a single tick.
    send('trade.append', { instrumentId, data: null })
    // The 0 among the bids is not a price level. It is left out while the rest of the book
    // survives.
    send('depth.replace', {
      instrumentId,
      revision: 4,
      state: 'ready',
      data: { ...when, bids: [{ price: 1, volume: 2 }, 0], asks: [{ price: 4, volume: 5 }] },
    })
    const names = { instrumentId, code: '600519.SH', seq: '3', tick_time: '1000' }
    expect(heard).toEqual({
      tick: [{ ...names, price: '1.5', volume: '2', turnover: '3', trade_direction: 1 }],
      depth: [
        {
          ...names,
          bids: [{ price: '1', volume: '2' }],
          asks: [{ price: '4', volume: '5' }],
          revision: 4,
          quality: 'complete',
        },
      ],
    })
  })

  // The snapshot already fills the cap, so the appended point pushes out the oldest one, hence
  // `cvd.slice(1)`. The deviation compares the last point's price with `vwap`: 11 against 10 gives
  // 10 percent, 5 against 10 gives -50, and a `vwap` of 0 gives null. The delta for `tue` has
  // another session date, so it keeps neither points nor trades of `mon`.
  test('deltas add to the snapshot up to the cap, and a new day starts afresh', async () => {
    const { heard, send } = await openRouter()
    const cvd = Array.from({ length: MAX_CVD_POINTS }, (_, time) => point(time))
    const bought = { activeBuyVolume: 5, activeBuyTurnover: 50, netBuyVolume: 2 }
    const totals = { ...bought, activeSellVolume: 3, activeSellTurnover: 30 }
    const coverage = { coverageStartMs: 7, sessionComplete: false, coverageReason: 'late' }
    const [minute, hour] = [{ buyTurnover: 1 }, { buyTurnover: 2 }]
    send('orderflow.upsert', { instrumentId, revision: 3, state: 'ready', data: { sessionDate: 'mon', vwap: 0, cvd } })
    send('orderflow.delta', {
      instrumentId,
      sessionDate: 'mon',
      vwap: 10,
      updatedAt: 9,
      minute,
      hour,
      ...totals,
      ...coverage,
      cvdAppend: [point(9000)],
      tradesAppend: [{}],
    })
    send('orderflow.delta', { instrumentId, sessionDate: 'tue', vwap: 10, cvdAppend: [point(1, 5)] })
    expect(heard).toMatchObject({
      orderFlow: [
        { cvd, recentTrades: [], revision: 3, quality: 'complete' },
        { cvd: [...cvd.slice(1), point(9000)], recentTrades: [{}], revision: 0, quality: 'derived' },
        { cvd: [point(1, 5)], recentTrades: [] },
      ],
      derived: [
        { vwapDeviation: null },
        { vwapDeviation: 10, ...totals, ...coverage, windowMinute: minute, windowHour: hour, timestamp: 9 },
        { vwapDeviation: -50 },
      ],
      cvdSeries: [{}, {}, { symbol: '600519.SH', points: [{ t: 1, cvd: 1, price: 5 }] }],
    })
  })

  test('a delta without a snapshot counts only while somebody follows the order flow', async () => {
    const { subscriptions, heard, send } = await openRouter()
    const sendDelta = (time: number) => send('orderflow.delta', { instrumentId, cvdAppend: [point(time)] })
    sendDelta(1)
    subscriptions.countChannel(SHARE, 'orderflow', 1)
    sendDelta(2)
    // Removes the only reference, so the record goes and its channel count with it. The third
    // delta then finds nobody who follows the order flow.
    subscriptions.remove(SHARE)
    sendDelta(3)
    // Only point 2 is there: the first delta was not saved up for the later follower.
    expect(heard['orderFlow']).toMatchObject([{ cvd: [point(2)] }])
  })
})

describe('business events', () => {
  test('an alert becomes a notification and a trade event', async () => {
    const { router, heard } = await openRouter()
    const payload = {
      event: 'alert_triggered',
      id: 7,
      alertId: 'a1',
      symbol: 'AAPL',
      price: 0,
      source: ' ',
      message: 'Hit',
    }
    router.handleBusinessMessage({ type: 'notification', payload })
    const item = { id: '7', userId: 'server', type: 'alert', title: 'AAPL', content: 'Hit', relatedType: 'alert' }
    const metadata = { alertId: 'a1', symbol: 'AAPL', currentValue: 0 }
    // The price of 0 survives as `currentValue`, since zero is a value and not a gap, while the
    // blank source is left out of the metadata. The trade event carries the payload as it came.
    expect(heard).toEqual({
      notification: [{ ...item, relatedId: 'a1', metadata, createdAt: new Date().toISOString() }],
      tradeEvent: [payload],
    })
  })

  test('alerts that nobody listens to wait for the first listener, unless the account changes', async () => {
    const { router } = await openRouter()
    // `openRouter` has already added a listener, and with it in place no alert would have to wait.
    router.listeners.tradeEvent.clear()
    const alert = (alertId: string) =>
      router.handleBusinessMessage({ type: 'notification', payload: { event: 'alert_triggered', alertId } })
    const heard: unknown[] = []
    const hear = (payload: unknown) => heard.push((payload as { alertId: string }).alertId)
    alert('of the last account')
    // Discards the waiting alert, so that the next account does not receive it.
    router.forgetAll()
    alert('a')
    alert('b')
    // The waiting alerts `a` and `b` are delivered here, in their order and ahead of `c`.
    router.addTradeEventListener(hear)
    alert('c')
    router.addTradeEventListener(() => expect.unreachable())
    expect(heard).toEqual(['a', 'b', 'c'])
  })

  test.each([
    {
      type: 'notification',
      payload: { type: 'odd', metadata: [] },
      to: { notification: [{ type: 'system', metadata: null }] },
    },
    { type: 'trade', payload: { id: 1 }, to: { tradeEvent: [{ id: 1 }] } },
    { type: 'history:ready', payload: 1, to: { 'ws:history-message': [{ type: 'history:ready', payload: 1 }] } },
    { type: 'simulation', payload: 1, to: {} },
    { type: 'trade', payload: null, to: {} },
  ])('$type with $payload goes to $to', async ({ type, payload, to }) => {
    const { router, heard } = await openRouter()
    router.handleBusinessMessage({ type, payload })
    // `toMatchObject` tolerates additional keys, so the names are compared first to catch an event
    // that went to a wrong place as well.
    expect(Object.keys(heard)).toEqual(Object.keys(to))
    expect(heard).toMatchObject(to)
  })
})
