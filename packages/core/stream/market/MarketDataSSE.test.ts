/*
 * Drives the market data client through a prepared transport under a fake clock. `openClient`
 * subscribes to two instruments, confirms the first stream with a `connected` frame and returns
 * the client with two records: `service`, which holds the streams, opening times and subscribe
 * requests, and `told`, which holds what the callbacks received. Tests make the service fail
 * through `refusal` for streams and `answer` for subscribe requests. After a reconnect they call
 * `connect` again, because a stream counts as connected only after that frame.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { MAX_FRAME_LENGTH } from '#packages/core/stream/SseStream.ts'
import { envelopeOf, PreparedStream, sseText, useSteadyClock } from '#packages/core/stream/stream.testing.ts'
import type { MarketSubscribeRequest, ReceivedEnvelope } from '#packages/core/wire/stream.ts'
import { MarketDataSSE, type MarketDataSSEOptions } from './MarketDataSSE.ts'

/**
 * The two lie in different shards: the cursor expectations below name 0 for the first and 9 for
 * the second.
 */
const [MOUTAI, PING_AN] = ['cn.stock.sse.600519', 'cn.stock.szse.000001']
const SUBSCRIPTION = { instrumentIds: [MOUTAI, PING_AN], channels: ['quote'] }

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const quote = (instrumentId: string, sequence: number, more?: Partial<ReceivedEnvelope>) =>
  envelopeOf('quote.upsert', { instrumentId }, { sequence, ...more })
const gapsOf = (times: number[]) => times.slice(1).map((time, i) => time - times[i]!)

beforeEach(useSteadyClock)

async function openClient(options: Partial<MarketDataSSEOptions> = {}) {
  const service = {
    streams: [] as PreparedStream[],
    openedAt: [] as number[],
    requests: [] as (MarketSubscribeRequest & { at: number })[],
    refusal: undefined as Error | undefined,
    // Decides how a subscribe request ends. Tests replace it without touching `refusal`, which
    // concerns the opening of streams.
    answer: (): Promise<unknown> => Promise.resolve({}),
    get stream() {
      return service.streams.at(-1)!
    },
  }
  // The options are spread last into the client below, so a test that passes a callback of its own
  // leaves the matching entry here empty.
  const told = { events: [] as ReceivedEnvelope[], status: '', authFailures: [] as string[], limits: [] as unknown[] }
  const client = new MarketDataSSE({
    transport: {
      async openStream() {
        // Noted before the refusal, so that failed attempts show in the gaps too, while `streams`
        // holds the accepted ones.
        service.openedAt.push(Date.now())
        if (service.refusal) throw service.refusal
        service.streams.push(new PreparedStream())
        return service.stream
      },
      subscribe: (_, body) => (service.requests.push({ ...body, at: Date.now() }), service.answer()),
    },
    onEvent: (envelope) => told.events.push(envelope),
    onStatus: (status) => (told.status = status),
    onAuthFailure: (reason) => told.authFailures.push(reason),
    onConnectionLimit: (info) => told.limits.push(info),
    ...options,
  })
  onTestFinished(() => client.destroy())
  // The number in the id counts accepted streams, so the second one is confirmed as `n2`. The
  // millisecond that passes here appears later in expected times such as 2001.
  const connect = async (capabilities = {}) => {
    await service.stream.send('connected', { connectionId: `n${service.streams.length}`, capabilities })
    await pass(1)
  }
  // Opens the stream without waiting, and so must precede `connect`, which sends on it.
  client.updateSubscription(SUBSCRIPTION)
  await connect()
  return { client, service, told, connect }
}

describe('events', () => {
  test('each is handed over once, in order within its stream and shard', async () => {
    const { service, told } = await openClient()
    const fresh = [quote(MOUTAI, 5), quote(PING_AN, 5), quote(MOUTAI, 1, { streamId: 'other' })]
    await service.stream.send('data', fresh[0])
    // Sequence 5 again and the older 4 are dropped, as is the text. The same 5 in another shard
    // and a 1 in another stream are new.
    await service.stream.send('batch', { events: [quote(MOUTAI, 5), quote(MOUTAI, 4), 'junk', ...fresh.slice(1)] })
    expect(told.events).toEqual(fresh)
  })

  test('a frame arrives whole wherever its bytes are cut', async () => {
    const { service, told } = await openClient()
    const sent = envelopeOf('quote.upsert', { instrumentId: MOUTAI, name: '贵州茅台' })
    // Spreads each character of the name, which takes several bytes, and each pair of line end
    // characters over separate chunks.
    for (const byte of new TextEncoder().encode(sseText('data', sent).replaceAll('\n', '\r\n'))) {
      service.stream.write(Uint8Array.of(byte))
    }
    await pass(0)
    expect(told.events).toEqual([sent])
  })

  test('a cut in mid-frame resumes after the last whole event, and drops what is repeated', async () => {
    const { service, told, connect } = await openClient()
    await service.stream.send('data', quote(MOUTAI, 1))
    // Without its last character the frame is incomplete, so event 2 does not count as received
    // and the cursor stays at `c1`.
    service.stream.write(sseText('data', quote(MOUTAI, 2)).slice(0, -1))
    await service.stream.end()
    await pass(3000)
    await connect()
    await service.stream.send('batch', { events: [quote(MOUTAI, 1), quote(MOUTAI, 2)] })
    expect(service.requests.at(-1)).toMatchObject({ connectionId: 'n2', lastCursors: { 0: 'c1' } })
    expect(told.events.map(({ sequence }) => sequence)).toEqual([1, 2])
  })

  test('callbacks that throw cost neither the stream nor a request', async () => {
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    onTestFinished(() => logged.mockRestore())
    const fail = vi.fn(() => expect.unreachable())
    const { service } = await openClient({ onEvent: fail, onSubscribed: fail })
    await service.stream.send('batch', { events: [quote(MOUTAI, 1), quote(MOUTAI, 2)] })
    await service.stream.idle(60_000)
    expect([fail.mock.calls.length, service.streams.length, service.requests.length]).toEqual([3, 1, 1])
  })

  test('nothing is reported after destroy, not even the rest of a batch', async () => {
    const onEvent = vi.fn(() => opened.client.destroy())
    const opened = await openClient({ onEvent })
    await opened.service.stream.send('batch', { events: [quote(MOUTAI, 1), quote(MOUTAI, 2)] })
    expect({ events: onEvent.mock.calls.length, status: opened.told.status, timers: vi.getTimerCount() }).toEqual({
      events: 1,
      status: 'connected',
      timers: 0,
    })
  })

  // Named shards lose their cursors, here 0 but not 9, and a frame without shards clears them all.
  // A restart without resuming also clears them all, whatever shards it names, and opens a second
  // stream.
  test.each([
    { frame: { shards: [0] }, cursors: { 9: 'c1' }, streams: 1 },
    { frame: {}, cursors: {}, streams: 1 },
    { frame: { shards: [0], action: 'restart_without_resume' }, cursors: {}, streams: 2 },
  ])('a resynchronisation with $frame leaves the cursors $cursors', async ({ frame, cursors, streams }) => {
    const { client, service, told, connect } = await openClient()
    await service.stream.send('batch', { events: [quote(MOUTAI, 9), quote(PING_AN, 1)] })
    await service.stream.send('resync_required', frame)
    client.updateSubscription(SUBSCRIPTION)
    await pass(3000)
    if (streams > 1) await connect()
    // Sequence 2 comes after 9 in the same shard. It is accepted as the third event because the
    // resynchronisation forgot the order too.
    await service.stream.send('data', quote(MOUTAI, 2))
    expect(service.requests.at(-1)!.lastCursors).toEqual(cursors)
    expect({ streams: service.streams.length, events: told.events.length }).toEqual({ streams, events: 3 })
  })
})

describe('connections', () => {
  test('a silent stream is given up after 30 s, and one without a connected frame after 10 s', async () => {
    const { service } = await openClient()
    await pass(33_000)
    await service.stream.send('connected', { connectionId: '' })
    await service.stream.idle(16_000)
    // 33 s are 30 s of silence and a wait of 3 s. 16 s are the 10 s allowed for a valid
    // `connected` frame and a doubled wait of 6 s, since an empty connection id does not count.
    expect(gapsOf(service.openedAt)).toEqual([33_000, 16_000])
    expect(service.streams.map(({ isOpen }) => isOpen)).toEqual([false, false, true])
  })

  test('a request that is never answered is given up too', async () => {
    const openStream = vi.fn(() => new Promise<never>(() => {}))
    const client = new MarketDataSSE({ transport: { openStream, subscribe: openStream }, onEvent() {} })
    onTestFinished(() => client.destroy())
    client.updateSubscription(SUBSCRIPTION)
    await pass(33_000)
    expect(openStream).toHaveBeenCalledTimes(2)
  })

  // Both chunks hold 16 384 characters. The first builds one endless line, and the second 2048
  // complete lines without the blank line that would end the frame.
  test.each(['x'.repeat(2 ** 14), 'data: x\n'.repeat(2 ** 11)])(
    'endless frame %# is given up at 16 MB',
    async (chunk) => {
      const { service, told } = await openClient()
      // Fills the frame exactly to the limit, which is still accepted; the single character after
      // it is too much.
      for (let length = 0; length < MAX_FRAME_LENGTH; length += chunk.length) service.stream.write(chunk)
      await pass(0)
      expect(told.status).toBe('connected')
      service.stream.write('x')
      await pass(0)
      expect({ status: told.status, isOpen: service.stream.isOpen }).toEqual({ status: 'connecting', isOpen: false })
    },
  )

  test('it backs off from the base that the service names, gives up after 15 attempts, and can be revived', async () => {
    const { client, service, told } = await openClient()
    service.refusal = new HttpError('away', { status: 0 })
    service.stream.write('retry: 2000\n\n')
    await service.stream.end()
    await pass(3_600_000)
    // The first wait is the named 2000 ms plus the millisecond that `connect` let pass. It doubles
    // up to 16 000, and 32 000 is cut to 30 000. The 15 gaps are the 15 attempts.
    expect(gapsOf(service.openedAt)).toEqual([2001, 4000, 8000, 16_000, ...Array<number>(11).fill(30_000)])
    expect(told.status).toBe('failed')

    service.refusal = undefined
    client.reconnect('test')
    await pass(2000)
    expect(service.streams).toHaveLength(2)
  })

  test.each(['stream', 'subscription'])('a 429 for the %s is reported once and ends everything', async (refused) => {
    const { client, service, told } = await openClient()
    service.refusal = new HttpError('Too many', { status: 429, retryAfterMs: 30_000, body: { limit: 4 } })
    service.answer = () => Promise.reject(service.refusal)
    if (refused === 'stream') await service.stream.end()
    else client.forceResync('test')
    await pass(3000)
    client.updateSubscription({ instrumentIds: [MOUTAI] })
    client.reconnect('test')
    expect(told.limits).toEqual([{ retryAfterMs: 30_000, detail: 'Too many', payload: { limit: 4 } }])
    expect({ status: told.status, isOpen: service.stream.isOpen, timers: vi.getTimerCount() }).toEqual({
      status: 'failed',
      isOpen: false,
      timers: 0,
    })
  })

  test.each([
    { refused: 'stream', status: 'connecting' },
    { refused: 'subscription', status: 'connected' },
  ])('a $refused that is refused because of too many requests is sent again', async ({ refused, status }) => {
    const { client, service, told } = await openClient()
    // The code in the body tells this 429 from the connection limit, so the client keeps trying
    // and reports no limit.
    service.refusal = new HttpError('Busy', { status: 429, body: { error: { code: 'too_many_requests' } } })
    service.answer = () => Promise.reject(service.refusal)
    if (refused === 'stream') await service.stream.end()
    else client.forceResync('test')
    await pass(3000)
    expect(told).toMatchObject({ limits: [], status })
  })

  test('after "auth_expired" it waits for a subscription, which the owner may give from within the report', async () => {
    const onAuthFailure = vi.fn()
    const { client, service, told, connect } = await openClient({ onAuthFailure })
    await service.stream.send('error', { code: 'auth_expired' })
    expect({ status: told.status, timers: vi.getTimerCount() }).toEqual({ status: 'disconnected', timers: 0 })

    client.updateSubscription(SUBSCRIPTION)
    onAuthFailure.mockImplementation(() => client.updateSubscription(SUBSCRIPTION))
    // The report itself subscribes again, so the third stream is already open when `connect` sends
    // its frame.
    await service.stream.send('error', { code: 'entitlement_changed' })
    await connect()
    expect({ status: told.status, streams: service.streams.length }).toEqual({ status: 'connected', streams: 3 })
  })
})

describe('subscribe requests', () => {
  test('a request narrows only the costly channels, and names exact series only where they are offered', async () => {
    const { client, service, connect } = await openClient()
    const instrumentIntervals = { [MOUTAI]: ['1m'] }
    const channelInstrumentIds = { quote: [MOUTAI], depth: [MOUTAI], trade: [] }
    // `quote` is listed twice and is not narrowed by its ids, and the empty list for `trade` is
    // left out.
    client.updateSubscription({ channels: ['quote', 'depth', 'quote'], channelInstrumentIds, instrumentIntervals })
    await pass(1050)
    // Confirms the same stream again, now with the capability, which causes a third request.
    await connect({ exactBarSeries: true })
    const [, plain, exact] = service.requests
    expect({ channels: plain!.channels, channelInstrumentIds: plain!.channelInstrumentIds }).toEqual({
      channels: ['depth', 'quote'],
      channelInstrumentIds: { depth: [MOUTAI] },
    })
    expect([plain!.instrumentIntervals, exact!.instrumentIntervals]).toEqual([undefined, instrumentIntervals])
  })

  test('changes during a slow request cause exactly one more, with the last of them', async () => {
    const { client, service } = await openClient()
    service.answer = () => new Promise((resolve) => setTimeout(resolve, 5000))
    for (const id of ['a', 'b', 'c']) {
      client.updateSubscription({ instrumentIds: [id] })
      await pass(1500)
    }
    await service.stream.idle(20_000)
    // `a` is under way when `b` and `c` come. Its answer takes 5 s, and `b` has been replaced by
    // then.
    expect(service.requests.slice(1).map(({ instrumentIds }) => instrumentIds)).toEqual([['a'], ['c']])
  })

  test('a failing service is asked at growing intervals, and never sooner than it says', async () => {
    const { client, service } = await openClient()
    service.answer = () => Promise.reject(new HttpError('', { status: 503, retryAfterMs: 5000 }))
    client.forceResync('test')
    await service.stream.idle(150_000)
    // The 5000 ms that the service names are a lower bound: they fix the early waits, and from
    // 8000 on the client's own waits are longer.
    expect(gapsOf(service.requests.map(({ at }) => at))).toEqual([1050, 5000, 5000, 8000, 16_000, 32_000, 54_000])
  })

  test.each([
    { failure: { status: 401 }, status: 'connected', streams: 1, authFailures: ['data_ticket_expired'] },
    { failure: { status: 404, code: 'unknown_connection' }, status: 'connecting', streams: 2, authFailures: [] },
    { failure: { status: 400 }, status: 'failed', streams: 1, authFailures: [] },
  ])('a request refused with $failure leaves it $status', async ({ failure, status, streams, authFailures }) => {
    const { client, service, told } = await openClient()
    service.answer = () => Promise.reject(new HttpError('', failure))
    client.forceResync('test')
    await pass(9000)
    expect(told).toMatchObject({ status, authFailures })
    // Two requests are the one from `openClient` and the refused one, so none of the three
    // refusals is repeated within the 9 s.
    expect({ streams: service.streams.length, requests: service.requests.length }).toEqual({ streams, requests: 2 })
  })

  test('a rejected subscription is not sent again, but a different one is', async () => {
    const { client, service } = await openClient()
    service.answer = () => Promise.reject(new HttpError('', { status: 400 }))
    client.forceResync('test')
    await pass(1050)
    client.updateSubscription({ ...SUBSCRIPTION })
    client.reconnect('test')
    await pass(60_000)
    expect(service.streams).toHaveLength(1)
    client.updateSubscription({ instrumentIds: [MOUTAI] })
    // Checked without letting time pass: a different subscription opens a stream at once.
    expect(service.streams).toHaveLength(2)
  })

  test('a burst of "resubscribe" frames costs one request without cursors, and episodes back off', async () => {
    const { service } = await openClient()
    await service.stream.send('data', quote(MOUTAI, 1))
    const waits: number[] = []
    // The quiet time follows each burst. Two pauses of 20 s let the wait double, and the 310 s
    // after the third burst bring it back to 2000 ms.
    for (const quietMs of [20_000, 20_000, 310_000, 20_000]) {
      const askedAt = Date.now()
      for (let frame = 0; frame < 3; frame++) await service.stream.send('error', { action: 'resubscribe' })
      await service.stream.idle(quietMs)
      waits.push(service.requests.at(-1)!.at - askedAt)
    }
    expect(waits).toEqual([2000, 4000, 8000, 2000])
    // The first is from `openClient` and the others are one per burst. They carry no cursor
    // although an event had arrived.
    expect(service.requests.map(({ lastCursors }) => lastCursors)).toEqual([{}, {}, {}, {}, {}])
  })

  test('instruments refused for capacity are asked for again after five minutes, once the page is visible', async () => {
    const page = { isHidden: true, listener: () => {} }
    const visibility = {
      isPageHidden: () => page.isHidden,
      onChange: (listener: () => void) => ((page.listener = listener), () => (page.listener = () => {})),
    }
    const { client, service } = await openClient({ visibility })
    service.answer = () => Promise.resolve({ deniedReasons: { [PING_AN]: 'capacity' } })
    client.forceResync('test')
    await service.stream.idle(900_000)
    // The first request and the forced one: the retry is held back as long as the page is hidden.
    expect(service.requests).toHaveLength(2)

    // A refusal for entitlement is not asked about again, so the count stops at three in the 15
    // minutes that follow.
    service.answer = () => Promise.resolve({ deniedReasons: { [PING_AN]: 'entitlement' } })
    page.isHidden = false
    page.listener()
    await service.stream.idle(900_000)
    expect(service.requests).toHaveLength(3)
  })
})
