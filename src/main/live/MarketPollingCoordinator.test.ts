/*
 * Runs the relay behind its IPC handlers with one main and two chart windows, fake streams that
 * the tests feed by hand, and a clock that they move forward themselves. A test sends a demand as
 * a window would, puts events into a stream, and compares what was opened, subscribed and
 * delivered. The last tests do without the relay and call the credential search and the sanitizing
 * of demands directly.
 */
import { expect, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { envelopeOf, PreparedStream, useSteadyClock } from '#packages/core/stream/stream.testing.ts'
import type { MarketSubscribeRequest } from '#packages/core/wire/stream.ts'
import { registerRealtimeHandlers } from '#src/main/ipc/realtimeHandlers.ts'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import type { FakeWindow } from '#src/main/shell/FakeShell.testing.ts'
import { hasCredentialKey, MarketPollingCoordinator } from './MarketPollingCoordinator.ts'
import { sanitizeSubscription } from './realtimeDemand.ts'

const demandOf = (quoteInstrumentIds: string[] = [], more = {}) => ({
  accountKey: 'ann',
  quoteInstrumentIds,
  barSeries: [],
  channelInstrumentIds: {},
  topics: [],
  ...more,
})
const barsOf = (instrumentId: string, interval = '1d') => ({ instrumentId, interval, adjustment: 'raw' })

async function openRelay() {
  useSteadyClock()
  const host = openTestHost()
  const main = await host.openMainWindow()
  const charts = [await host.openChartWindow(), await host.openChartWindow()] as const
  const world = {
    isRefused: false,
    markets: [] as PreparedStream[],
    events: [] as { stream: PreparedStream; after: number; topics?: string }[],
    subscribed: [] as MarketSubscribeRequest[],
    refusals: vi.fn(),
  }
  // Looks at isRefused when a stream is opened, so a test can switch refusal on and off midway. A
  // refused opening throws before anything is recorded.
  const open = () => {
    if (world.isRefused) throw new HttpError('No.', { status: 401 })
    return new PreparedStream()
  }
  const relay = new MarketPollingCoordinator({
    getWindows: () => [main, ...charts],
    marketSseTransport: {
      openStream: async () => (world.markets.push(open()), world.markets.at(-1)!),
      subscribe: async (_path, body) => (world.subscribed.push(body), {}),
    },
    eventsSseOpener: async ({ after, topics }) => {
      const stream = open()
      world.events.push({ stream, after, ...(topics && { topics }) })
      return stream
    },
    onTokenRefused: world.refusals,
  })
  registerRealtimeHandlers(host.gate, relay)
  // Advancing by 0 ms lets the promises started by the demand settle, so the streams are open when
  // it returns.
  const want = async (window: FakeWindow, demand: object) => {
    await host.shell.invoke(window, 'realtime:poll-update', demand)
    await vi.advanceTimersByTimeAsync(0)
  }
  const sendMarket = async (type: string, data: Record<string, unknown>, sequence = 1) =>
    world.markets.at(-1)!.send('data', envelopeOf(type, data, { sequence }))
  /** The market's and the business's events that a window has got since the last look. */
  const heard = (window: FakeWindow) =>
    window.sent.splice(0).flatMap(({ channel, args }) => {
      // The splice has emptied the window's record, so the next look starts afresh. Messages
      // without data in their payload, such as the relay's status reports, are left out.
      const { type, payload } = args[0] as { type: string; payload: { data?: { instrumentId: string } } }
      return channel === 'realtime:custom-msg' && payload?.data ? [`${type} ${payload.data.instrumentId}`] : []
    })
  return { ...host, main, charts, world, relay, want, sendMarket, heard }
}

test('all windows share one stream, and each gets what it wants', async () => {
  const { main, charts, world, want, sendMarket, heard, shell } = await openRelay()
  const [chart, other] = charts
  // Both charts come before the main window, so their demands wait and no stream is opened yet.
  await want(chart, demandOf(['b']))
  await want(other, { ...demandOf(['b']), accountKey: 'bob' })
  expect(world.events).toEqual([])

  // The main window's account 'ann' takes in the first chart and drops the waiting demand of
  // 'bob'.
  await want(main, demandOf(['a'], { barSeries: [barsOf('a')] }))
  await world.markets[0]!.send('connected', { connectionId: 'c' })
  expect(world.subscribed).toMatchObject([{ instrumentIds: ['a', 'b'], channels: ['bar', 'quote'], intervals: ['1d'] }])
  await sendMarket('quote.upsert', { instrumentId: 'a' }, 1)
  await sendMarket('quote.upsert', { instrumentId: 'b' }, 1)
  await sendMarket('bar.upsert', { instrumentId: 'a', interval: '1d', start: 1 }, 2)
  // Nobody wants the 1m bar or the trade, so neither turns up below.
  await sendMarket('bar.upsert', { instrumentId: 'a', interval: '1m', start: 1 }, 3)
  await sendMarket('trade.append', { instrumentId: 'a' }, 4)
  expect([main, chart, other].map(heard)).toEqual([['quote.upsert a', 'bar.upsert a'], ['quote.upsert b'], []])

  // The quote of 'a' was kept from before, so the chart gets it at once. The quote of 'b' isn't
  // repeated, since the chart already wanted it.
  await want(chart, demandOf(['a', 'b']))
  expect([main, chart].map(heard)).toEqual([[], ['quote.upsert a']])
  await expect(shell.invoke(other, 'realtime:poll-update', demandOf(['a'], { accountKey: 'bob' }))).rejects.toThrow(
    'chart window account does not match main window',
  )
  expect({ markets: world.markets.length, events: world.events.length }).toEqual({ markets: 1, events: 1 })
})

test('streams that were refused go on where they stopped once there is a fresh token', async () => {
  const { main, world, relay, want } = await openRelay()
  await want(main, demandOf(['a']))
  await world.events[0]!.stream.send('events', { epoch: 'e', events: [], nextSince: 7 })
  world.isRefused = true
  await world.events[0]!.stream.send('error', { code: 'auth_expired' })
  await world.markets[0]!.send('error', { code: 'auth_expired' })
  expect(world.refusals).toHaveBeenCalledWith('auth_expired')

  world.refusals.mockClear()
  // The relay asks again after 60 seconds for as long as no fresh token has been reported.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(world.refusals).toHaveBeenCalled()
  world.isRefused = false
  relay.resumeWithFreshToken()
  await vi.advanceTimersByTimeAsync(0)
  expect({ after: world.events.at(-1)!.after, markets: world.markets.length }).toEqual({ after: 7, markets: 2 })
  expect(relay.getDiagnostics()).toMatchObject({ accountKey: 'ann', windowCount: 1 })
})

test('the only window may ask for everything anew and misses no event, but a new sign-in starts from now', async () => {
  const { main, world, want, shell } = await openRelay()
  await want(main, demandOf(['a']))
  await world.events[0]!.stream.send('events', { epoch: 'e', events: [], nextSince: 7 })
  await shell.invoke(main, 'realtime:disconnect')
  await want(main, demandOf(['a']))
  await shell.invoke(main, 'realtime:disconnect')
  await shell.invoke(main, 'realtime:reset')
  await want(main, demandOf(['a']))
  // When the only window leaves, the streams end but the place in the log stays, so the second
  // stream opens at 7. The reset drops the place as well, and the third opens at 0.
  expect(world.events.map(({ after }) => after)).toEqual([0, 7, 0])
})

test('business events reach the windows that want them, and never with a credential', async () => {
  const { main, charts, world, want, relay, shell } = await openRelay()
  await want(main, demandOf())
  await want(charts[0], demandOf([], { topics: ['sim:*'] }))
  for (const window of [main, charts[0]]) window.sent.length = 0
  // The last event hides its key in an object within an array and spells it with capitals; it must
  // reach nobody.
  const events = [
    { type: 'sim:order', payload: 1 },
    { type: 'news:item', payload: 2 },
    { type: 'alert:hit', payload: 4 },
    { type: 'notification', payload: 3 },
    { type: 'force_logout', payload: { reason: 'x' } },
    { type: 'news', payload: { deep: [{ AccessToken: 'secret' }] } },
  ]
  await world.events[0]!.stream.send('events', { epoch: 'e', events, nextSince: 5 })
  const [order, item, alert] = events.map((event) => ({ channel: 'realtime:custom-msg', args: [event] }))
  // Notifications and forced sign-outs travel on channels of their own with the bare payload,
  // whatever topics a window names. The sign-out is expected once, though the events client
  // reports it in two ways.
  const notice = { channel: 'realtime:notification', args: [3] }
  const end = { channel: 'realtime:force-logout', args: [{ reason: 'x' }] }
  // The main window names no topics and gets all three events. The chart names 'sim:*' and misses
  // 'news:item', but the alert still arrives.
  expect(main.sent).toEqual([order, item, alert, notice, end])
  expect(charts[0].sent).toEqual([order, alert, notice, end])
  await shell.invoke(main, 'realtime:disconnect')
  await shell.invoke(charts[0], 'realtime:disconnect')
  expect({ isOpen: world.events[0]!.stream.isOpen, ...relay.getDiagnostics() }).toMatchObject({
    isOpen: false,
    windowCount: 0,
  })
})

test('a window that names no topics leaves another its news', async () => {
  const { main, charts, world, want } = await openRelay()
  await want(charts[0], demandOf())
  await want(main, demandOf([], { topics: ['news'] }))
  await vi.advanceTimersByTimeAsync(1000)
  // When the events client starts, the main window's demand isn't stored yet, so 'news' comes with
  // a later setTopics. The latest opening is therefore the one to look at.
  expect(world.events.at(-1)).toMatchObject({ topics: 'news' })
})

test('what lies too deep to search counts as a credential, and a cycle does not', () => {
  const cycle: Record<string, unknown> = {}
  cycle['self'] = cycle
  // The seven arrays take depths 0 to 6, so the 1 lies at depth 7, past the limit of 6, and counts
  // as a credential. In the cycle the search stops at the object already seen.
  expect([hasCredentialKey(cycle), hasCredentialKey([[[[[[[1]]]]]]])]).toEqual([false, true])
})

// Lists that are too long exceed their limit by one: 101 where 100 are allowed, 501 where 500 are.
// With a string, toThrow accepts a message that contains it.
test.each([
  [[], 'realtime polling subscription must be an object'],
  [demandOf([], { accountKey: ' ' }), 'accountKey is missing or invalid'],
  [demandOf([], { channelInstrumentIds: undefined }), 'channelInstrumentIds must be an object'],
  [demandOf([], { channelInstrumentIds: { quote: [] } }), 'channelInstrumentIds contains an unsupported channel'],
  [
    demandOf([], { channelInstrumentIds: { trade: Array(101).fill('a') } }),
    'channelInstrumentIds.trade must be an array with at most 100 items',
  ],
  [demandOf(Array(501).fill('a')), 'quoteInstrumentIds must be an array with at most 500 items'],
  [demandOf([], { topics: [7] }), 'topics contains a non-string value'],
  [demandOf(['x'.repeat(257)]), 'quoteInstrumentIds contains an invalid value'],
  [demandOf([], { barSeries: [null] }), 'barSeries contains an invalid item'],
  [demandOf([], { barSeries: [{ ...barsOf('a'), adjustment: 'x' }] }), 'barSeries.adjustment is invalid'],
])('demand %# is refused with a reason', (demand, reason) => {
  expect(() => sanitizeSubscription(demand, 'main')).toThrow(reason)
})

test('a demand at its limits is taken, with each item once', () => {
  const ids = Array.from({ length: 500 }, (_, index) => `i${index}`)
  // The 499 ids and ' i1 ' make 500 entries, exactly the limit. Trimmed, the last one repeats
  // 'i1', so 499 remain. The bars also come back sorted, with the second 'b' gone.
  const demand = demandOf([...ids.slice(1), ' i1 '], { barSeries: [barsOf('b'), barsOf('a'), barsOf('b')] })
  const { quoteInstrumentIds, barSeries } = sanitizeSubscription(demand, 'main')
  expect({ count: quoteInstrumentIds.length, barSeries }).toEqual({ count: 499, barSeries: [barsOf('a'), barsOf('b')] })
})
