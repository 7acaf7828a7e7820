/*
 * Drives a running data service and checks what a client of its event stream receives as the
 * service's clock moves. Typically a test opens a stream, subscribes, then moves the clock or adds
 * a fault, and reduces the frames that arrive to bars, sequences or a short outline. Several tests
 * hold the result against the HTTP reply for the same moment, since both ways must agree. Order
 * matters: a subscribe needs the connection id of an open stream, and a resume needs the cursor of
 * a frame received earlier.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { beijing, COIN, FUTURE, market, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import type { Fault } from '#local-services/data/faults/Fault.ts'
import { BAR_INTERVALS, type BarV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import { marketStreamShardForInstrument, type BarPayload } from '#packages/core/wire/stream.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { envelopesOf, openStream, type Frame, type Subscription } from './openStream.testing.ts'

failOnLeaks()

const COIN_MINUTES: Subscription = { instrumentIds: [COIN], channels: ['bar', 'quote'], intervals: ['1m'] }
const COIN_SERIES = { instrumentId: COIN, interval: '1m' } as const
const COIN_SHARD = marketStreamShardForInstrument(COIN)

const today = (time: string) => beijing(`03-03 ${time}`)
const barsOf = (frames: Frame[]) =>
  envelopesOf(frames).flatMap(({ type, data }) => (type === 'bar.upsert' ? [data] : []))
const sequencesOf = (frames: Frame[]) => envelopesOf(frames).map(({ sequence }) => sequence)
/**
 * The slice shifts the list by one, so index `i` points at the number before. Equal neighbours
 * fail, and a list of one or none passes.
 */
const rises = (numbers: number[]) => numbers.slice(1).every((number, i) => number > numbers[i]!)

/** "09:59 final", "quote", or the frame's name. */
function outline(frames: Frame[]): string[] {
  return frames.map(({ event, data }) => {
    if (event !== 'data') return event
    if (data.type !== 'bar.upsert') return data.type.replace('.upsert', '')
    // Eight hours are added and the result is read as UTC, which gives Beijing time whatever the
    // zone of the machine: 02:00 UTC becomes 10:00.
    return `${new Date(data.data.start + 8 * 3_600_000).toISOString().slice(11, 16)} ${data.data.fact.finality}`
  })
}

/**
 * Turns a bar as HTTP sends it into the shape that the stream uses, so that the two can be
 * compared whole. A null open interest or settle price becomes undefined, which `toEqual` treats
 * like a field that is absent.
 */
function factOf(bar: BarV3): BarPayload['fact'] {
  const { open, high, low, close, volume, turnover, revision, quality } = bar
  return {
    open,
    high,
    low,
    close,
    volume,
    turnover,
    revision,
    quality,
    bucketStartMs: bar.start_ms,
    bucketEndMs: bar.end_ms,
    finality: bar.state,
    source: bar.origin,
    openInterest: bar.open_interest ?? undefined,
    settle: bar.settle ?? undefined,
  }
}

/**
 * The service starts at 10:00:07 on 03-03 unless told otherwise, and later times in the tests
 * count from there. The frames returned are those of the first subscribe: the closed 09:59 bar,
 * the forming 10:00 bar and a quote.
 */
async function followCoin() {
  const service = await startDataService()
  const stream = await openStream(service)
  return { service, stream, ...(await stream.subscribe(COIN_MINUTES)) }
}

test('a subscription begins with the last closed bar, and then each tick and boundary follows', async () => {
  const { service, stream, frames } = await followCoin()
  expect(outline(frames)).toEqual(['09:59 final', '10:00 forming', 'quote'])
  const tick = await stream.moveTo(today('10:00:09'))
  expect(outline(tick)).toEqual(['10:00 forming', 'quote'])
  const boundary = await stream.moveTo(today('10:01:00'))
  expect(outline(boundary)).toEqual(['10:00 final', '10:01 forming', 'quote'])

  const all = [...frames, ...tick, ...boundary]
  // Revisions count within one bar, not along the stream. The 10:00 bar goes from 3 to 4 with the
  // tick and closes at 21, then the 10:01 bar begins at 1. What must rise from frame to frame is
  // the sequence.
  expect(barsOf(all).map(({ fact }) => fact.revision)).toEqual([21, 3, 4, 21, 1])
  expect(rises(sequencesOf(all))).toBe(true)
  const { quotes } = await service.read<QuoteSnapshotResponseV3>(DATA_ROUTES.quotes, {
    body: { instrumentIds: [COIN] },
  })
  // The last envelope is the quote sent at 10:01:00. The clock has not moved since, so the HTTP
  // snapshot must equal it in every field.
  expect(envelopesOf(all).at(-1)!.data).toEqual(quotes[0])
})

test('through closes, nights and a weekend, the stream leaves a client with the bars that HTTP gives', async () => {
  const service = await startDataService(beijing('02-27 14:58:30'))
  const stream = await openStream(service)
  const instrumentIds = [
    SHARE,
    FUTURE,
    COIN,
    'hk.stock.hkex.00700',
    'global.us-stock.infoway.aapl-us',
    'global.fx.infoway.eurusd',
  ]
  const { frames } = await stream.subscribe({ instrumentIds, channels: ['bar'], intervals: [...BAR_INTERVALS] })
  const times =
    '02-27 15:00,02-27 21:00,02-27 23:00:01,02-28 06:00,02-28 20:00,03-01 10:00,03-02 00:00,03-02 09:00,03-02 09:31'
  // The frames pile up over all the moves, as they would for a client that stays connected.
  for (const time of times.split(',')) frames.push(...(await stream.moveTo(beijing(time))))

  const streamed = barsOf(frames)
  for (const instrumentId of instrumentIds) {
    for (const interval of BAR_INTERVALS) {
      const own = streamed.filter((bar) => bar.instrumentId === instrumentId && bar.interval === interval)
      // A map keeps the last fact set for a start, at the place where that start first appeared. A
      // bar that came as forming, forming and final thus counts once, as final, and the bars stay
      // in the order in which they began to arrive.
      const held = [...new Map(own.map(({ start, fact }) => [start, fact])).values()]
      // HTTP is asked for just as many bars as the client holds. Had the stream skipped one in the
      // middle, the HTTP list would begin one bar later than the client's, and the comparison
      // would fail.
      const { bars } = await service.bars(instrumentId, interval, { limit: held.length })
      expect(held, `${instrumentId} ${interval}`).toEqual(bars.map(factOf))
    }
  }
})

test('every instrument’s last closed bar is the same on the stream and over HTTP', async () => {
  const service = await startDataService()
  const stream = await openStream(service)
  const instrumentIds = market.catalogueAt(service.clock.now()).instruments.map(({ instrumentId }) => instrumentId)
  const { frames } = await stream.subscribe({ instrumentIds, channels: ['bar'], intervals: ['5m'] })
  const closed = barsOf(frames).filter(({ fact }) => fact.finality === 'final')
  // One closed bar for each instrument. Without this check, an instrument that got none would go
  // unnoticed, because the loop below only visits the bars that came.
  expect(closed).toHaveLength(instrumentIds.length)
  for (const { instrumentId, fact } of closed) {
    const { bars } = await service.bars(instrumentId, '5m', { limit: 2 })
    // The newest bar over HTTP may still be forming, which is why two are requested and the last
    // final one is taken.
    expect(fact, instrumentId).toEqual(factOf(bars.findLast(({ state }) => state === 'final')!))
  }
})

test('a closed market gets one quote and no more until its auction', async () => {
  const stream = await openStream(await startDataService(today('09:00')))
  const { frames } = await stream.subscribe({ instrumentIds: [SHARE, COIN], channels: ['quote'], intervals: ['1m'] })
  const quoted = (sent: Frame[]) => envelopesOf(sent).map(({ data }) => data.instrumentId)
  // The closed share is quoted once at the start, so that the client has a price to show. At 09:24
  // only the coin follows, and at 09:25 the share's auction brings its quotes back.
  expect(quoted(frames)).toEqual([SHARE, COIN])
  expect(quoted(await stream.moveTo(today('09:24')))).toEqual([COIN])
  expect(quoted(await stream.moveTo(today('09:25')))).toEqual([SHARE, COIN])
})

test('a subscribe replaces the one before, and says what it denied', async () => {
  const { service, stream } = await followCoin()
  // Only two instruments fit. The unknown id is rejected without using up a place, so the share
  // and the future are accepted and the coin, which comes last, is denied for capacity.
  service.faults.add({ kind: 'instrumentLimit', max: 2 })
  const { ack } = await stream.subscribe({
    instrumentIds: ['nothing', SHARE, FUTURE, COIN],
    channels: ['bar', 'weather'],
    channelInstrumentIds: { depth: [SHARE] },
    intervals: ['1m', '5m'],
    instrumentIntervals: { [SHARE]: ['5m', '1s'] },
  })
  expect(ack).toMatchObject({
    instrumentIds: [SHARE, FUTURE],
    channels: ['bar'],
    deniedInstrumentIds: ['nothing', COIN],
    deniedReasons: { nothing: 'upstream_rejected', [COIN]: 'capacity' },
    deniedChannels: ['weather'],
    barPollSeries: { [SHARE]: ['1s'] },
  })
  // Matching an array checks its length too, so this is the only frame. Nothing comes for the
  // coin, whose subscription was replaced, and no 1m bar for the share, whose own interval list
  // overrides the general one.
  expect(await stream.moveTo(today('10:00:09'))).toMatchObject([
    { data: { data: { instrumentId: SHARE, interval: '5m' } } },
  ])
})

test.each([
  { name: 'a quote list', change: { channelInstrumentIds: { quote: [COIN] } }, status: 400, code: 'invalid_request' },
  { name: 'a bar list', change: { channelInstrumentIds: { bar: [COIN] } }, status: 400, code: 'invalid_request' },
  { name: 'an endless interval', change: { intervals: ['x'.repeat(33)] }, status: 400, code: 'invalid_request' },
  { name: 'too many intervals', change: { intervals: Array(33).fill('1m') }, status: 400, code: 'invalid_request' },
  { name: 'a dead connection', change: { connectionId: 'gone' }, status: 404, code: 'unknown_connection' },
  { name: 'another account’s connection', token: 'bob', status: 404, code: 'unknown_connection' },
])('a subscribe with $name is refused, and changes nothing', async ({ change, token, status, code }) => {
  const { service, stream } = await followCoin()
  // The change is spread after the connection id, so a row can replace the id itself. The row with
  // another token keeps the valid id, which shows that an id is of no use to another account.
  const response = await service.ask(DATA_ROUTES.subscribe, {
    token,
    body: { connectionId: stream.connectionId, ...change },
  })
  expect([response.status, await response.json()]).toMatchObject([status, { error: { code } }])
  // The earlier subscription still stands: the tick brings its bar and its quote.
  expect(await stream.moveTo(today('10:00:09'))).toHaveLength(2)
})

test('wherever a client was cut off, a restarted service sends what it has missed', async () => {
  const stream = await openStream(await startDataService())
  await stream.subscribe(COIN_MINUTES)
  const sent = envelopesOf(await stream.moveTo(today('10:02:30')))
  // This service has never met the client, so it has only the cursor to tell it where to go on.
  // One stream serves all the rounds, as each subscribe replaces the one before.
  const restarted = await openStream(await startDataService(today('10:03:10')))
  for (const last of sent) {
    const { ack, frames } = await restarted.subscribe({ ...COIN_MINUTES, lastCursors: { [COIN_SHARD]: last.cursor } })
    // Only the last cursor of the move shows that the client has everything up to 10:02:30. With
    // any earlier one, both bars that closed in that move are sent again. The 10:02 bar was still
    // forming then, so its final form is due in either case.
    const again = last === sent.at(-1) ? [] : ['10:00 final', '10:01 final']
    expect(outline(frames)).toEqual([...again, '10:02 final', '10:03 forming', 'quote'])
    expect({ resumeShards: ack.resumeShards, streamId: envelopesOf(frames)[0]!.streamId }).toEqual({
      resumeShards: 1,
      streamId: last.streamId,
    })
    // The new service numbers its frames on from the one the client saw last, so that a client
    // which drops old sequences keeps these.
    expect(rises([last.sequence, ...sequencesOf(frames)])).toBe(true)
  }
})

// At 1,000 minutes the client gets 1,000 closed bars, the forming bar and a quote, 1,002 frames in
// all. One minute more and it is told to reload instead, and then gets the usual start: four
// frames with the notice.
test.each([
  { name: '1,000 bars behind', minutes: 1000, sent: 1002 },
  { name: '1,001 bars behind', minutes: 1001, resync: { instrumentId: COIN } },
  { name: 'from the future', minutes: -5, resync: {} },
  { name: 'of another stream', minutes: 1, prefix: '7', resync: {} },
])('a cursor $name', async ({ minutes, sent = 4, prefix = '', resync }) => {
  const cursor = prefix + envelopesOf((await followCoin()).frames).at(-1)!.cursor
  // The first service stood at 10:00:07, so the offset is exactly how far the cursor lies behind.
  // With -5 the second service stands at 09:55:07, before the cursor was made.
  const later = await openStream(await startDataService(today('10:00:07') + minutes * 60_000))
  const { frames } = await later.subscribe({ ...COIN_MINUTES, lastCursors: { [COIN_SHARD]: cursor } })
  expect(frames).toHaveLength(sent)
  expect(frames[0]).toMatchObject(
    resync
      ? { event: 'resync_required', data: { action: 'reload_kline', shards: [COIN_SHARD], ...resync } }
      : { event: 'data' },
  )
})

test('when an ex-date opens, a client reloads the share and is sent no bar from before it', async () => {
  const [evening, opened] = [beijing('06-12 14:59:57'), beijing('06-15 09:30:00')]
  const subscription = { instrumentIds: [SHARE], channels: ['bar'], intervals: ['1m', '1d', '1w', '1mo'] }
  const stream = await openStream(await startDataService(evening))
  const { frames } = await stream.subscribe(subscription)
  // Taken before the ex-date, this cursor later plays the part of a client that was offline when
  // the share opened.
  const cursor = envelopesOf(frames).at(-1)!.cursor
  const notice = { event: 'resync_required', data: { instrumentId: SHARE, action: 'reload_kline' } }

  const open = await stream.moveTo(opened)
  expect(open[0]).toMatchObject(notice)
  // The month began before the payout.
  expect(barsOf(open).map(({ interval }) => interval)).toEqual(['1m', '1d', '1w'])
  // The next tick carries data alone: the notice to reload is not repeated.
  expect((await stream.moveTo(opened + 3000)).map(({ event }) => event)).toEqual(['data', 'data', 'data'])

  const offline = await openStream(await startDataService(opened + 60_000))
  const resumed = await offline.subscribe({
    ...subscription,
    lastCursors: { [marketStreamShardForInstrument(SHARE)]: cursor },
  })
  expect(resumed.frames[0]).toMatchObject(notice)
  // The closed 09:30 bar is sent because it began after the payout. The day and the week appear
  // only as forming bars that start at 00:00, without their closed predecessors.
  expect(outline(resumed.frames.slice(1))).toEqual(['09:30 final', '09:31 forming', '00:00 forming', '00:00 forming'])
})

test('a clock set back begins another stream', async () => {
  const { stream, frames } = await followCoin()
  const after = await stream.moveTo(today('09:00:07'))
  expect(outline(after)).toEqual(['resync_required', '08:59 final', '09:00 forming', 'quote'])
  // The stream id changes because cursors and sequences from the later time no longer fit the
  // clock.
  expect(envelopesOf(after)[0]!.streamId).not.toBe(envelopesOf(frames)[0]!.streamId)
})

test('an account has four streams, and one that closes frees its place', async () => {
  const service = await startDataService()
  // A HEAD request must not take a place: all four streams below still open after it.
  expect((await service.ask(DATA_ROUTES.stream, { method: 'HEAD' })).status).toBe(404)
  const headers = { 'X-Kestrune-Client-Surface': 'chart' }
  const streams = await Promise.all([1, 2, 3, 4].map(() => openStream(service, { headers })))
  // Places are counted for each account, so Bob gets in while the other account is full.
  await openStream(service, { token: 'bob' })
  // The streams opened at 10:00:07, which makes them 65 seconds old here.
  service.clock.set({ startMs: today('10:01:12') })

  const refused = await service.ask(DATA_ROUTES.stream)
  const connections = Array(4).fill({ client: 'chart', connectedForMs: 65_000, connectedFor: '1m5s' })
  expect([refused.status, await refused.json()]).toMatchObject([
    429,
    { error: expect.any(String), active: 4, limit: 4, connections },
  ])
  await streams[0]!.close()
  // The service learns of the close a moment later, so opening is tried until the place is free.
  await eventually(() => openStream(service))
  // Bob already has one stream, so the lowered limit refuses his second.
  service.faults.add({ kind: 'streamLimit', max: 1 })
  expect((await service.ask(DATA_ROUTES.stream, { token: 'bob' })).status).toBe(429)
})

test('streams that were pipelined on one socket all free their places when it drops', async () => {
  const service = await startDataService()
  const request = `GET ${DATA_ROUTES.stream} HTTP/1.1\r\nHost: 127.0.0.1\r\nAuthorization: Bearer ann\r\n\r\n`
  const socket = connect(service.port, '127.0.0.1')
  // All four requests go out in one write, before any reply. The first reply never ends, so the
  // other three wait behind it on the socket, yet each holds a place.
  socket.write(request.repeat(4))
  await once(socket, 'data')
  expect((await service.ask(DATA_ROUTES.stream)).status).toBe(429)
  socket.destroy()
  // The streams opened here stay open, so four successes prove that all four places came back.
  for (let place = 0; place < 4; place++) await eventually(() => openStream(service))
})

test('a long first subscribe lets another stream tick, and a new subscribe ends it', async () => {
  const { service, stream: ticking } = await followCoin()
  const large = await openStream(service)
  const instrumentIds = market.catalogueAt(service.clock.now()).instruments.map(({ instrumentId }) => instrumentId)
  const body = { connectionId: large.connectionId, instrumentIds, channels: ['bar'], intervals: BAR_INTERVALS }
  // This sends the subscribe without collecting its frames, so that the test can go on while they
  // are still being sent.
  await service.read(DATA_ROUTES.subscribe, { body })
  expect(await large.next()).toMatchObject({ event: 'data' })
  service.clock.set({ startMs: today('10:00:09') })
  expect(await ticking.next()).toMatchObject({ data: { serverTime: today('10:00:09') } })

  const { frames } = await large.subscribe(COIN_MINUTES)
  // A finished first subscribe would have brought at least one bar for each pair of instrument and
  // interval. Fewer frames show that it was broken off.
  expect(frames.length).toBeLessThan(instrumentIds.length * BAR_INTERVALS.length)
  // Frames left over from the first subscribe may come before, so only the last three data frames
  // are compared.
  expect(outline([...frames, ...(await large.drain())].filter(({ event }) => event === 'data')).slice(-3)).toEqual([
    '09:59 final',
    '10:00 forming',
    'quote',
  ])
})

test('a stream beats every ten seconds, also one made to skip its greeting', async () => {
  // Only the interval timers are faked. The sockets and the other timers must go on running, or
  // the request itself would hang.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const service = await startDataService()
  service.faults.add({ kind: 'noConnectedFrame' })
  // The bytes are read raw because a heartbeat is an SSE comment, which a parser drops.
  const reader = (await service.ask(DATA_ROUTES.stream)).body!.pipeThrough(new TextDecoderStream()).getReader()
  for (let beat = 0; beat < 3; beat++) {
    // The first beat is there before any time has passed, so a stream without a greeting still
    // sends something at once. Each later one needs its ten seconds.
    expect((await reader.read()).value).toBe(': heartbeat\n\n')
    vi.advanceTimersByTime(10_000)
  }
})

test.each<[Fault, object]>([
  [
    { kind: 'resync', shards: [3] },
    { event: 'resync_required', data: { action: 'reload_kline', shards: [3] } },
  ],
  [{ kind: 'resync', instrumentId: COIN }, { data: { instrumentId: COIN } }],
  [{ kind: 'resync', restart: true }, { data: { action: 'restart_without_resume' } }],
  [
    { kind: 'errorFrame', code: 'subscribe_rate_limited', retryAfterMs: 9 },
    { event: 'error', data: { retryAfterMs: 9 } },
  ],
  [
    { kind: 'errorFrame', code: 'feed_lost', action: 'resubscribe' },
    { data: { code: 'feed_lost', action: 'resubscribe' } },
  ],
  [
    { kind: 'invalidatedBar', ...COIN_SERIES, startMs: 5 },
    { data: { type: 'bar.invalidate', data: { ...COIN_SERIES, start: 5 } } },
  ],
])('the fault %j reaches an open stream', async (fault, frame) => {
  const { service, stream } = await followCoin()
  service.faults.add(fault)
  // The match is on the whole list, so the fault must bring exactly one frame, though the frame
  // may have more fields than the row names.
  expect(await stream.drain()).toMatchObject([frame])
})

test('a degraded service says so on the stream and in its probe, until it is well again', async () => {
  const { service, stream } = await followCoin()
  const lift = service.faults.add({ kind: 'status', state: 'stale' })
  expect(await service.read(DATA_ROUTES.readiness)).toEqual({ status: 'degraded', dependencies: { data: 'degraded' } })
  lift()
  // Both changes are reported in order, and the second shows that lifting the fault is itself
  // announced.
  expect((await stream.drain()).map(({ data }) => data)).toEqual([
    { state: 'stale', reason: 'stale_data' },
    { state: 'live' },
  ])
})

test('a corrected bar is streamed with a higher revision, and HTTP agrees', async () => {
  const { service, stream } = await followCoin()
  service.faults.add({ kind: 'correctedBar', ...COIN_SERIES, startMs: today('09:58'), prices: { close: 1 } })
  const [{ fact }] = barsOf(await stream.drain()) as [BarPayload]
  // The closed bar had revision 21, so its correction has 22. The new close of 1 lies below the
  // old low and pulls the low down with it.
  expect(fact).toMatchObject({ finality: 'corrected', close: 1, low: 1, revision: 22 })
  // At 10:00:07 the last three bars are 09:58, 09:59 and 10:00, so the corrected one comes first.
  expect(fact).toEqual(factOf((await service.bars(COIN, '1m', { limit: 3 })).bars[0]!))
})

test('bars can go missing from the stream, and sequences can stall or fall', async () => {
  const { service, stream, frames } = await followCoin()
  service.faults.add({ kind: 'missingFromStream', ...COIN_SERIES, startsMs: [today('10:01')] })
  service.faults.add({ kind: 'sequences', mode: 'repeated', times: 1 })
  service.faults.add({ kind: 'sequences', mode: 'lowered', times: 1 })
  const later = await stream.moveTo(today('10:02'))
  expect(outline(later)).toEqual(['10:00 final', '10:02 forming', 'quote'])
  // Each sequence is compared with the last one before the move: the first repeats it, the second
  // falls below it, and the third rises again once both faults are used up.
  expect(sequencesOf(later).map((sequence) => Math.sign(sequence - sequencesOf(frames).at(-1)!))).toEqual([0, -1, 1])
})

test('silence holds frames back, and a cut loses them and the connection', async () => {
  const { service, stream } = await followCoin()
  const lift = service.faults.add({ kind: 'silence' })
  service.faults.add({ kind: 'errorFrame', code: 'auth_expired' })
  // Lifting the silence releases the frame that was held, so it arrives late but is not lost.
  lift()
  expect(await stream.next()).toMatchObject({ data: { code: 'auth_expired' } })

  service.faults.add({ kind: 'silence' })
  service.faults.add({ kind: 'errorFrame', code: 'auth_expired' })
  service.faults.add({ kind: 'cut' })
  // This time the cut comes while the frame is still held. The stream ends without it, and the
  // service forgets the connection id.
  expect(await stream.next()).toBeUndefined()
  await expect(stream.subscribe(COIN_MINUTES)).rejects.toThrow('unknown_connection')
})
