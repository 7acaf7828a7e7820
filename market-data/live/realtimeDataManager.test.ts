// The manager with its real clients, against the real data service on a fake clock. Business events are prepared.
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Fault } from '#local-services/data/faults/Fault.ts'
import { beijing, connectDataService, listedStock, listedStocks, pass } from '#market-data/dataService.testing.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { PreparedStream } from '#packages/core/stream/stream.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { MarketSubscribeRequest } from '#packages/core/wire/stream.ts'
import { adoptCredentials, announceAuthIdentityChange, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { registerTokenRefresher } from '#services/auth/refreshAuthToken.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { installRealtimeReconnectNotifier } from './installRealtimeReconnectNotifier.ts'
import { REALTIME_BAR_EVENT, type RealtimeBarDetail } from './liveEvents.ts'
import { getPollingFallbackSet, isPollingFallbackSymbol, isStreamFlagSet } from './liveStatus.ts'
import { parseConnectionLimitInfo } from './parseConnectionLimitInfo.ts'
import { IDLE_DISCONNECT_MS, realtimeDataManager as manager } from './realtimeDataManager.ts'

/**
 * Two of these make up the wait in isMoving, so a change that comes every 3 s falls inside it
 * wherever the wait begins.
 */
const TICK_MS = 3000

/**
 * Builds the page for one test: the data service, a stubbed window, a token refresher that yields
 * "ann", and business events that the test writes by hand. The manager is a single object shared
 * by all tests, so it is destroyed at the end of each one. Otherwise its subscriptions would carry
 * over.
 */
function openPage(nowMs?: number) {
  const service = connectDataService(nowMs)
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const refresh = vi.fn(() => Promise.resolve('ann'))
  registerTokenRefresher(refresh)
  vi.stubGlobal('window', new EventTarget())
  const network = { isCut: false, events: new PreparedStream() }
  // Looks up network.events at each beat, so it follows the stream when a reconnect replaces it.
  // The line is an event-stream comment: it brings bytes but no event.
  const heartbeat = setInterval(() => network.events.write(': beat\n\n'), 10_000)
  // The order matters. A cut network fails every request first, then the data service answers
  // whatever is not for business events, and only those need a token that contains ann or bob. A
  // missing header or the token "refused" gets a 401.
  service.intercept((request, serve) => {
    if (network.isCut) throw new TypeError('fetch failed')
    if (!request.url.includes(OPERATIONS_ROUTES.events)) return serve()
    if (!/ann|bob/.test(request.headers.get('Authorization') ?? '')) return new Response('', { status: 401 })
    // Each accepted request gets a stream of its own, and network.events is the latest. A test
    // that needs an earlier one must keep it before the reconnect.
    return new Response((network.events = new PreparedStream()).body)
  })
  onTestFinished(() => {
    manager.destroy()
    clearInterval(heartbeat)
    warned.mockRestore()
  })
  const subscribeRequests = () => service.requestsTo(DATA_ROUTES.subscribe)
  return {
    ...service,
    network,
    refresh,
    subscribeRequests,
    coin: listedStock('BTC/USDT'),
    share: listedStock('600519.SH'),
    streamRequests: () => service.requestsTo(DATA_ROUTES.stream).filter(({ method }) => method === 'GET'),
    // A body can be read only once, so a clone is read and the recorded request stays usable for
    // another call.
    lastDemand: () => subscribeRequests().at(-1)!.clone().json() as Promise<MarketSubscribeRequest>,
    // Two steps are needed: the flag makes new requests fail as fetch does offline, and the fault
    // ends the stream that is already open. Resetting the flag is enough to bring the network
    // back.
    cutNetwork: () => {
      network.isCut = true
      service.faults.add({ kind: 'cut' })
    },
  }
}

/**
 * The returned array keeps filling while the test runs, so it must be requested before the events
 * of interest. Events without a payload are stored as undefined and still count.
 */
function record<Key extends Parameters<typeof eventBus.on>[0]>(key: Key) {
  const payloads: NonNullable<ReturnType<typeof eventBus.getLastEvent<Key>>>[] = []
  onTestFinished(eventBus.on(key, (payload) => payloads.push(payload!)))
  return payloads
}

/**
 * The identifier doubles as the token, which is how the tests recognise an account in the
 * Authorization header. Credentials change before the announcement, so listeners already find the
 * new account.
 */
function switchAccount(userId: string | null): void {
  if (userId) adoptCredentials(userId, userId)
  else clearInMemoryCredentials()
  announceAuthIdentityChange('test')
}

/**
 * Lets 6 s pass and compares the stored quote's timestamp. With no quote before or after, both
 * sides are undefined and the answer is false. Each call moves the clock, so several calls in one
 * expectation cover successive spans, not the same one.
 */
async function isMoving(stock: StockInfo): Promise<boolean> {
  const before = selectQuote(stock)?.timestamp
  await pass(2 * TICK_MS)
  return selectQuote(stock)?.timestamp !== before
}

describe('demand', () => {
  test('a chart gets bars and whole quotes with every tick, and a list row quotes only', async () => {
    const { coin, share } = openPage()
    const bars: RealtimeBarDetail[] = []
    // Collects the distinct previous closes of all quotes for the coin. A single number at the end
    // proves that no quote arrived with null in that place.
    const preCloses = new Set<number | null>()
    window.addEventListener(REALTIME_BAR_EVENT, (event) => bars.push((event as CustomEvent<RealtimeBarDetail>).detail))
    manager.connect({ onQuote: ({ symbol, preClose }) => symbol === 'BTC/USDT' && preCloses.add(preClose) })
    manager.subscribe(coin, '1m')
    manager.subscribe(share)
    expect([await isMoving(coin), await isMoving(share)]).toEqual([true, true])
    expect(new Set(bars.map(({ symbol, timeframe }) => `${symbol} ${timeframe}`))).toEqual(new Set(['BTC/USDT 1m']))
    expect(selectQuote(coin)).toMatchObject({ price: bars.at(-1)!.bar.close, volume: expect.any(Number) as number })
    expect([...preCloses]).toEqual([expect.any(Number)])
  })

  // The two spellings 1D and 1d share one count, so a single unsubscribe leaves that interval in
  // demand. What remains is 1D, custom_3H and the intraday demand made without an identifier, and
  // together they give 1d, 15m and 1m under one instrument.
  test('references are counted for each timeframe and channel, across spellings of one instrument', async () => {
    const { coin, share, lastDemand } = openPage()
    const { instrumentId, ...bareShare } = share
    for (const timeframe of ['1m', '1D', '1d', 'custom_3H']) manager.subscribe(share, timeframe)
    manager.subscribe(bareShare, 'intraday')
    manager.subscribe(coin, '1s')
    manager.subscribeChannel(coin, 'depth')
    for (const timeframe of ['1m', '1d']) manager.unsubscribe(share, timeframe)
    await pass(2000)
    expect(await lastDemand()).toMatchObject({
      instrumentIds: [instrumentId, coin.instrumentId],
      channelInstrumentIds: { depth: [coin.instrumentId] },
      instrumentIntervals: { [instrumentId!]: ['15m', '1d', '1m'] },
    })
  })

  // The calls are spread over 200 × 5 ms = 1 s, and the pause after them lets the last batch go
  // out. The final request must list all 200, since a request carries the whole demand and not
  // just what was added.
  test('200 subscriptions within a second cost at most two requests', async () => {
    const { subscribeRequests, lastDemand } = openPage()
    for (const stock of listedStocks().slice(0, 200)) {
      manager.subscribe(stock)
      await pass(5)
    }
    await pass(2000)
    expect(subscribeRequests().length).toBeLessThanOrEqual(2)
    expect((await lastDemand()).instrumentIds).toHaveLength(200)
  })

  test('a change of instrument keeps the stream, and the end of all demand closes it', async () => {
    const { coin, share, streamRequests } = openPage()
    manager.subscribe(coin, '1m')
    await pass(100)
    manager.unsubscribe(coin, '1m')
    // For this second nothing is in demand. It must stay shorter than IDLE_DISCONNECT_MS, or the
    // stream would close and the count of one stream below would fail.
    await pass(1000)
    manager.subscribe(share, '1m')
    expect({ share: await isMoving(share), coin: await isMoving(coin), streams: streamRequests().length }).toEqual({
      share: true,
      coin: false,
      streams: 1,
    })
    manager.unsubscribe(share, '1m')
    await pass(IDLE_DISCONNECT_MS)
    expect(manager.state).toBe('disconnected')
  })

  test('an instrument that a drill feeds is not subscribed', async () => {
    const { share, streamRequests } = openPage()
    // The feed is attached before the subscription. As this is the only demand, no stream may be
    // opened at all.
    attachExternalFeed('chart-0', share)
    manager.subscribe(share, '1d')
    await pass(100)
    expect(streamRequests()).toEqual([])
  })

  test('an identifier that could not be had offline is asked for again, but an unknown code is not', async () => {
    const { network, share, cutNetwork } = openPage()
    const { instrumentId: _, ...bareShare } = share
    const failedAt: number[] = []
    manager.connect({ onError: () => failedAt.push(Date.now()) })
    manager.subscribe({ ...bareShare, code: '609999', displaySymbol: '609999.SH' })
    await pass(100)
    cutNetwork()
    manager.subscribe(bareShare)
    await pass(140_000)
    // Entry 0 is the failure of the unknown code and entry 1 the first one offline, so the
    // differences start at entry 2. The waits double from 5 s and stop at 60 s instead of reaching
    // 80. They add up to 135 s, which fits in the 140 s above. A repeated request for the unknown
    // code would disturb the series.
    const waitsInSeconds = failedAt.slice(2).map((at, i) => Math.round((at - failedAt[i + 1]!) / 1000))
    expect(waitsInSeconds).toEqual([5, 10, 20, 40, 60])

    network.isCut = false
    // The last failure came at about 135 s, so the next attempt would be due near 195 s. The
    // online event has to bring it forward for the price to move within the 6 s of isMoving.
    window.dispatchEvent(new Event('online'))
    expect(await isMoving(share)).toBe(true)
  })
})

describe('faults', () => {
  test.each<Fault>([
    { kind: 'cut' },
    { kind: 'sequences', mode: 'repeated', times: 5 },
    { kind: 'sequences', mode: 'lowered', times: 5 },
    { kind: 'resync' },
    { kind: 'resync', restart: true },
    { kind: 'errorFrame', code: 'auth_expired' },
    { kind: 'errorFrame', code: 'subscribe_rate_limited' },
    { kind: 'errorFrame', code: 'feed_released', action: 'resubscribe' },
    { kind: 'noConnectedFrame', times: 1 },
    { kind: 'route', path: DATA_ROUTES.subscribe, status: 503, times: 2 },
    { kind: 'route', path: DATA_ROUTES.subscribe, status: 401, times: 2 },
  ])('after %o prices move again, without an event twice or a request loop', async (fault) => {
    const { coin, faults, requestsTo } = openPage()
    const sequences: number[] = []
    window.addEventListener(REALTIME_BAR_EVENT, (event) => {
      sequences.push((event as CustomEvent<RealtimeBarDetail>).detail.sequence)
    })
    manager.subscribe(coin, '1m')
    // One tick passes first, so the fault strikes a stream that is already delivering.
    await pass(TICK_MS)
    faults.add(fault)
    // These strike the next connection or request only.
    if (fault.kind === 'noConnectedFrame' || fault.kind === 'route') faults.add({ kind: 'cut' })
    await pass(45_000)
    expect(await isMoving(coin)).toBe(true)
    // Holds only for strictly rising sequences: the Set exposes repeats and the sort exposes
    // events out of order. The comparator is needed because the default sort compares numbers as
    // text.
    expect(sequences).toEqual([...new Set(sequences)].sort((a, b) => a - b))
    expect(requestsTo(DATA_ROUTES.stream).length).toBeLessThanOrEqual(6)
  })

  test('a stream without a byte is replaced', async () => {
    const { coin, faults } = openPage()
    manager.subscribe(coin)
    await pass(100)
    const lift = faults.add({ kind: 'silence' })
    await pass(31_000)
    // The replacement gets no byte either while the fault lasts, so the manager is still
    // connecting and not connected.
    expect(manager.state).toBe('connecting')
    lift()
    expect(await isMoving(coin)).toBe(true)
  })

  test('the page hears when it is visible again, not when it is hidden', () => {
    openPage()
    const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
    vi.stubGlobal('document', page)
    const resumes = record('app:ws-visibility-resume')
    manager.connect()
    // The loop assigns each value straight to page.visibilityState, so the state is already in
    // place when its event is dispatched.
    for (page.visibilityState of ['hidden', 'visible']) page.dispatchEvent(new Event('visibilitychange'))
    expect(resumes).toHaveLength(1)
  })

  test.each([
    ['open', '03-03 10:00:07'],
    ['closed', '03-07 12:00:00'],
  ])('with the market %s, the stream is back within two minutes of a long outage', async (_, time) => {
    const { share, network, cutNetwork } = openPage(beijing(time))
    const reconnects = record('realtime:reconnected')
    // Installed before the first subscription so that the first connection is counted too. Two
    // announcements are then expected, one for that connection and one after the outage. Those
    // with the reason "stream-stall" are filtered out.
    installRealtimeReconnectNotifier()
    manager.subscribe(share, '1m')
    await pass(100)
    cutNetwork()
    await pass(10 * MINUTE_MS)
    network.isCut = false
    await pass(2 * MINUTE_MS)
    expect(manager.state).toBe('connected')
    expect(reconnects.filter(({ reason }) => !reason)).toHaveLength(2)
  })

  // The remedies escalate. After 75 s the counts are one stream and two subscribe requests, so the
  // subscription was renewed on the same connection. After a further 80 s they are two and three,
  // because the new stream sends its own subscription.
  test('a stream that is alive but brings nothing is subscribed anew, then replaced, and shown as stalled', async () => {
    const { coin, faults, streamRequests, subscribeRequests } = openPage()
    const health = record('market:stream-health')
    const counts = () => [streamRequests().length, subscribeRequests().length]
    manager.subscribe(coin)
    await pass(100)
    // Events that the client cannot read leave the connection busy, but the page without data.
    const lift = faults.add({ kind: 'sequences', mode: 'lowered' })
    await pass(75_000)
    expect({ counts: counts(), stalled: health[0]?.stalled }).toEqual({ counts: [1, 2], stalled: true })
    await pass(80_000)
    expect(counts()).toEqual([2, 3])
    lift()
    expect([await isMoving(coin), health.at(-1)?.stalled]).toEqual([true, false])
  })

  test('a closed market is no stall, and its opening renews the subscription once', async () => {
    // 12:57 falls in the midday break of the Shanghai market, which ends at 13:00. The four
    // minutes therefore hold three of rightful silence, longer than it takes to report a stall in
    // an open market, and one of trading. The two subscriptions are the first one and its renewal
    // at the opening.
    const { share, subscribeRequests } = openPage(beijing('03-03 12:57:00'))
    const health = record('market:stream-health')
    manager.subscribe(share)
    await pass(4 * MINUTE_MS)
    expect({ health, subscriptions: subscribeRequests().length, isMoving: await isMoving(share) }).toEqual({
      health: [],
      subscriptions: 2,
      isMoving: true,
    })
  })

  test('an instrument refused for capacity is left to polling until the stream takes it', async () => {
    const { coin, share, faults } = openPage()
    const denials = record('market:v2-subscription-denied')
    // There is room for one instrument, so the order of the two subscriptions decides: the share
    // takes the place and the coin is refused.
    const lift = faults.add({ kind: 'instrumentLimit', max: 1 })
    manager.subscribe(share)
    manager.subscribe(coin)
    await pass(2000)
    const published = getPollingFallbackSet()
    expect([share, coin].map(isPollingFallbackSymbol)).toEqual([false, true])
    expect(denials.at(-1)).toMatchObject({ deniedReasons: { [coin.instrumentId!]: 'capacity' } })

    manager.subscribe(share, '1m')
    await pass(2000)
    // Compares identity, not content. The new interval causes another subscribe request with an
    // equal set, and publishing it must keep the old object, or every reader would restart its
    // polls.
    expect(getPollingFallbackSet()).toBe(published)
    lift()
    await pass(5 * MINUTE_MS)
    expect([isPollingFallbackSymbol(coin), await isMoving(coin)]).toEqual([false, true])
  })

  test('the connection limit is announced once, and nothing is asked again', async () => {
    const { coin, share, faults, network, requestsTo } = openPage()
    const notices = record('market:connection-limit')
    faults.add({ kind: 'streamLimit', max: 0 })
    manager.subscribe(coin)
    await pass(100)
    // A new subscription, a change of account and the return of the network would each be a reason
    // to connect. After the refusal none of them may lead to a second stream request.
    manager.subscribe(share)
    switchAccount('bob')
    window.dispatchEvent(new Event('online'))
    await pass(2 * MINUTE_MS)
    // The zeros survive the parsing because they are finite numbers, and there is no connections
    // field because no stream was named.
    expect(notices.map(({ payload }) => parseConnectionLimitInfo(payload))).toEqual([
      { code: 'sse_connection_limit', active: 0, limit: 0 },
    ])
    expect({
      streams: requestsTo(DATA_ROUTES.stream).length,
      hasEvents: network.events.isOpen,
      isFlagSet: isStreamFlagSet(),
    }).toEqual({ streams: 1, hasEvents: false, isFlagSet: false })
  })
})

describe('sessions', () => {
  test('signed out, it stops at the first refusal, and sends its subscriptions after the sign-in', async () => {
    const { coin, share, streamRequests } = openPage()
    // Clears the credentials without announcing a change, unlike switchAccount(null). Both
    // subscriptions below are made while signed out and must still be remembered at the sign-in.
    clearInMemoryCredentials()
    manager.subscribe(coin)
    await pass(MINUTE_MS)
    manager.subscribe(share)
    await pass(MINUTE_MS)
    expect(streamRequests().length).toBeLessThanOrEqual(1)
    switchAccount('ann')
    expect([await isMoving(coin), await isMoving(share), isStreamFlagSet()]).toEqual([true, true, true])
  })

  test('subscriptions and topics follow a change of account, and a sign-out closes both streams', async () => {
    const { coin, network, requestsTo, streamRequests } = openPage()
    manager.subscribe(coin)
    // The second reference shows that counts survive a change of account: after bob's sign-in one
    // unsubscribe leaves 2 - 1 = 1, and the coin must go on moving.
    manager.subscribe(coin)
    manager.subscribeTopics(['news'])
    await pass(100)
    const annsEvents = network.events
    switchAccount('bob')
    manager.unsubscribe(coin)
    expect(await isMoving(coin)).toBe(true)
    const [market, events] = [streamRequests().at(-1)!, requestsTo(OPERATIONS_ROUTES.events).at(-1)!]
    expect([market, events].map(({ headers }) => headers.get('Authorization'))).toEqual(['Bearer bob', 'Bearer bob'])
    expect({ topics: new URL(events.url).searchParams.get('topics'), isOpen: annsEvents.isOpen }).toEqual({
      topics: 'news',
      isOpen: false,
    })

    switchAccount(null)
    // The two streams are ann's and bob's. A third would mean that the manager connected again
    // after the sign-out.
    expect({
      isMoving: await isMoving(coin),
      hasEvents: network.events.isOpen,
      streams: streamRequests().length,
    }).toEqual({ isMoving: false, hasEvents: false, streams: 2 })
  })

  test('tokens are renewed at most once a minute, until one comes, and the healthy stream is left alone', async () => {
    const { coin, network, refresh, requestsTo } = openPage()
    manager.subscribe(coin)
    await pass(100)
    await network.events.send('error', { code: 'auth_expired' })
    await pass(100)
    expect({ refreshes: refresh.mock.calls.length, hasEvents: network.events.isOpen }).toEqual({
      refreshes: 1,
      hasEvents: true,
    })

    // This expiry follows the last renewal by only 100 ms, so the next renewal has to wait, and
    // then it fails. After 90 s that makes two calls and no open stream. The third call succeeds
    // within the following 150 s.
    refresh.mockRejectedValueOnce(new TypeError('fetch failed'))
    await network.events.send('error', { code: 'auth_expired' })
    await pass(90_000)
    expect({ refreshes: refresh.mock.calls.length, hasEvents: network.events.isOpen }).toEqual({
      refreshes: 2,
      hasEvents: false,
    })
    await pass(150_000)
    expect({ refreshes: refresh.mock.calls.length, hasEvents: network.events.isOpen }).toEqual({
      refreshes: 3,
      hasEvents: true,
    })
    // Both auth errors came over the business stream, so the requests for market data must not
    // have grown in number because of them.
    expect(requestsTo(DATA_ROUTES.stream)).toHaveLength(2)
  })

  test('business events come back even when the first fresh token is refused too', async () => {
    const { network, refresh } = openPage()
    manager.connect()
    await pass(100)
    // This token contains neither ann nor bob, so the reconnect gets a 401. Later calls yield
    // "ann" again, which is why the stream is open a minute later.
    refresh.mockResolvedValueOnce('refused')
    await network.events.send('error', { code: 'auth_expired' })
    await pass(100)
    expect(network.events.isOpen).toBe(false)
    await pass(MINUTE_MS)
    expect(network.events.isOpen).toBe(true)
  })

  test('a forced sign-out and a gap in the business events reach the bus', async () => {
    const { network } = openPage()
    const [signOuts, resyncs] = [record('auth:force-logout'), record('market:v2-resync-required')]
    manager.connect()
    // Lets the connection be made first. Before that, network.events is still the placeholder from
    // openPage, which the manager does not read.
    await pass(0)
    const events = [{ type: 'force_logout', payload: { reason: 'PASSWORD_CHANGED' } }, { type: 'force_logout' }]
    await network.events.send('events', { events, resyncRequired: true })
    // The second event has no payload, so its reason falls back to "unknown". The resync flag
    // belongs to the whole frame and is announced once, however many events the frame holds.
    expect(signOuts.map(({ reason }) => reason)).toEqual(['PASSWORD_CHANGED', 'unknown'])
    expect(resyncs).toEqual([{ reason: 'resync_required', channel: 'events' }])
  })
})
