/*
 * Drives the two market data clients against a stubbed `fetch` that hands out queued replies in
 * turn and records what was asked. `serve` has to run before a read, as it installs that stub, the
 * fake clock and a signed-in user whose token is `old` and whose refresh gives `fresh`. The tests
 * then compare the recorded headers and the errors that come back. The desktop group also puts in
 * a fake host bridge and checks which of the two ways a read took.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { registerTokenRefresher } from '#services/auth/refreshAuthToken.ts'
import { dataKlineMetaOf, getDataKlineJson, postDataKlineJson } from './dataKlineClient.ts'
import { finishFirstPageTiming, startFirstPageTiming } from './firstPageTiming.ts'
import { requestMarketData } from './requestMarketData.ts'

const BARS = '/v5/k/bars?instrument_id=cn.stock.sse.600519'
const OVERVIEW = '/v5/k/market-overview'
const CATALOGUE = '/v5/k/instruments'

type Reply = () => Response | Promise<Response>
/**
 * Gives a function, not a response, because a body can be read once: a test that queues the same
 * reply several times gets a new `Response` for each.
 */
const json =
  (body: unknown, status = 200, headers = {}): Reply =>
  () =>
    Response.json(body, { status, headers })
/**
 * A 304 may not be built with a body, not even an empty string, hence the null.
 */
const bare =
  (status: number, headers = {}): Reply =>
  () =>
    new Response(null, { status, headers })

/** Signs a user in and gives the replies in turn. Returns the requests as they are made. */
function serve(...replies: Reply[]): Request[] {
  const requests: Request[] = []
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    requests.push(new Request(new URL(url, 'http://page'), init))
    // A reply that never settles still rejects on abort, as the real `fetch` does.
    return unlessAborted(Promise.resolve(replies.shift()!()), init.signal)
  })
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  adoptCredentials('ann', 'old')
  registerTokenRefresher(async () => 'fresh')
  return requests
}

const sent = (requests: Request[], header: string) => requests.map(({ headers }) => headers.get(header))

describe.each([
  { client: 'the client of bars', read: (signal?: AbortSignal) => getDataKlineJson(BARS, signal) },
  {
    client: 'the client of the catalogue',
    read: (signal?: AbortSignal) => requestMarketData(CATALOGUE, {}, { signal }),
  },
])('$client', ({ read }) => {
  test('tries once more with a fresh token, and no further', async () => {
    const requests = serve(bare(401), bare(401))
    await expect(read()).rejects.toMatchObject({ status: 401 })
    expect(sent(requests, 'Authorization')).toEqual(['Bearer old', 'Bearer fresh'])
  })

  test('sends no token for a signed-out viewer', async () => {
    const requests = serve(json({}))
    clearInMemoryCredentials()
    await read()
    expect(sent(requests, 'Authorization')).toEqual([null])
  })

  test.each([
    [json({ error: { code: 'broken', message: 'Broken' } }, 500), { status: 500, code: 'broken', message: 'Broken' }],
    [json({ error: 'busy', message: 'Later' }, 503), { code: 'busy', message: 'Later' }],
    [bare(404), { status: 404, code: 'NOT_FOUND' }],
    [() => Promise.reject(new TypeError('fetch failed')), { status: 0, code: 'NETWORK_ERROR', isNetworkError: true }],
  ])('reports failure %# as an HttpError', async (reply, fields) => {
    serve(reply)
    await expect(read()).rejects.toMatchObject({ name: 'HttpError', ...fields })
  })

  test('asks for no sign-in when the accounts cannot be reached', async () => {
    serve()
    // A user without a token forces a refresh before the read. Its failure has to come out as a
    // network error, not as an expired session.
    adoptCredentials('ann', null)
    registerTokenRefresher(() => Promise.reject(new HttpError('Down', { status: 0, isNetworkError: true })))
    await expect(read()).rejects.toMatchObject({ status: 0, code: 'NETWORK_ERROR' })
  })

  test('hands the caller its own abort back', async () => {
    serve(() => new Promise(() => {}))
    const caller = new AbortController()
    const reading = read(caller.signal)
    caller.abort('any reason')
    await expect(reading).rejects.toMatchObject({ name: 'AbortError' })
  })
})

// The doubled slash and the slash with a backslash both parse to another host, and the `..` path
// comes down to `/faults`. No `fetch` is stubbed, since the refusal comes before any request.
test.each([
  ['GET', '/v5/k/quotes'],
  ['GET', '//elsewhere.example/v5/k/bars'],
  ['GET', '/\\elsewhere.example/v5/k/bars'],
  ['GET', '/v5/k/bars#part'],
  ['GET', '/v5/k/bars/../../../faults'],
  ['POST', '/v5/k/bars'],
  ['POST', '/v5/k/quotes?all'],
])('%s %s is never sent', async (method, path) => {
  const request = method === 'GET' ? getDataKlineJson(path) : postDataKlineJson(path, {})
  await expect(request).rejects.toMatchObject({ status: 400, code: 'INVALID_DATA_KLINE_PATH' })
})

test('after a rate limit, bar reads fail unsent until the delay has passed', async () => {
  const requests = serve(bare(429, { 'Retry-After': '2' }), json({}))
  await expect(getDataKlineJson(BARS)).rejects.toMatchObject({ code: 'RATE_LIMITED', retryAfterMs: 2000 })
  // At 1500 of 2000 ms, 500 remain and the read fails unsent. After 500 more nothing remains, so
  // the request count ends at two, not three.
  vi.advanceTimersByTime(1500)
  await expect(getDataKlineJson(BARS)).rejects.toMatchObject({ status: 429, retryAfterMs: 500 })
  vi.advanceTimersByTime(500)
  await getDataKlineJson(BARS)
  expect(requests).toHaveLength(2)
})

test('a market path is revalidated by its tag, for a day and for one account', async () => {
  const tagged = json({ rising: 7 }, 200, { ETag: '"a"' })
  // The second request sends the tag and gets a 304, so the first payload returns with the
  // staleness of the new headers. That 304 also restarts the lifetime; exactly one `DAY_MS` later
  // the entry no longer counts. The last request has another user in its key and finds no entry.
  const requests = serve(tagged, bare(304, { 'X-Data-Stale': 'true' }), tagged, tagged)
  await getDataKlineJson(OVERVIEW)
  const revalidated = await getDataKlineJson(OVERVIEW)
  expect([revalidated, dataKlineMetaOf(revalidated)]).toEqual([{ rising: 7 }, { stale: true, fetchedAtMs: null }])
  vi.advanceTimersByTime(DAY_MS)
  await getDataKlineJson(OVERVIEW)
  adoptCredentials('bob', 'other')
  await getDataKlineJson(OVERVIEW)
  expect(sent(requests, 'If-None-Match')).toEqual([null, '"a"', null, null])
})

test('when another user signs in, the reply of a market path is dropped and bars still arrive', async () => {
  const afterSwitch = (reply: Reply) => () => (adoptCredentials('bob', 'of-bob'), reply())
  const requests = serve(afterSwitch(bare(401)), json({ bars: [] }), afterSwitch(json({})))
  // The 401 arrives when `of-bob` is already at hand, so the retry uses it and `fresh` isn't
  // fetched.
  expect(await getDataKlineJson(BARS)).toEqual({ bars: [] })
  expect(sent(requests, 'Authorization')).toEqual(['Bearer old', 'Bearer of-bob'])
  // Bob is already the user when this read starts and stays so; the session epoch is what gives
  // the change away.
  await expect(getDataKlineJson(OVERVIEW)).rejects.toMatchObject({
    name: 'AbortError',
    message: 'The account changed.',
  })
})

test('a catalogue request waits out one rate limit, unwraps its reply, and carries no credentials of the caller', async () => {
  const requests = serve(bare(429), json({ success: true, data: { hasMore: false } }))
  const reading = requestMarketData(CATALOGUE, {
    headers: { Authorization: 'mine', 'X-Data-Ticket': 'mine', 'X-Request-ID': '7' },
  })
  await vi.advanceTimersByTimeAsync(249)
  expect(requests).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(await reading).toEqual({ hasMore: false })
  const names = ['Authorization', 'X-Data-Ticket', 'X-Request-ID']
  expect(names.map((name) => requests[1]!.headers.get(name))).toEqual(['Bearer old', null, '7'])
})

test('a catalogue request that gets no answer times out', async () => {
  serve(() => new Promise(() => {}))
  // The `catch` is attached before the clock moves, so the rejection has a handler when the
  // timeout strikes.
  const failure = requestMarketData(CATALOGUE, {}, { timeoutMs: 100 }).catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(100)
  expect(await failure).toMatchObject({ status: 408, code: 'REQUEST_TIMEOUT' })
})

test('a failed first page is reported once, with the wait for its token', async () => {
  // The 401 causes a refresh, whose wait becomes `waitAuthMs`; the 500 ends the read; the third
  // reply answers the report.
  const requests = serve(bare(401), bare(500), json({ success: true }))
  const timing = startFirstPageTiming(
    { code: '600519', name: '', market: 'SH', type: 'stock', instrumentId: 'cn.stock.sse.600519' },
    '1d',
  )
  await getDataKlineJson(BARS).catch(() => {})
  // The second round finds the record done and returns. An error is reported regardless of the
  // sampling, so the test doesn't depend on chance.
  for (let i = 0; i < 2; i++)
    finishFirstPageTiming(timing, { result: 'error', source: 'network', bars: 0, failureClass: 'a b' })
  await vi.advanceTimersByTimeAsync(2000)
  // `toMatchObject` also compares array lengths, so a second report would fail here.
  expect(await Promise.all(requests.slice(2).map((request) => request.json()))).toMatchObject([
    { event: 'kline_first_page', metadata: { failureClass: 'a_b', waitAuthMs: expect.any(Number) } },
  ])
})

describe('on the desktop', () => {
  const useHost = (...replies: unknown[]) => {
    vi.stubGlobal('navigator', { userAgent: 'KestruneDesktop/1' })
    const asked: string[] = []
    globalThis.desktopBridge = { dataKlineGetJson: async (path) => (asked.push(path), replies.shift() as never) }
    // `unstubAllGlobals` in `serve` restores the navigator, but the bridge was assigned directly
    // and has to be removed by hand.
    onTestFinished(() => void (globalThis.desktopBridge = undefined))
    return asked
  }

  test('the host reads for the page, which waits while the host has no token yet', async () => {
    // Queues nothing, so a read that went to `fetch` would fail, but signs in the user without
    // whom the host is not asked.
    serve()
    const pending = { ok: false, status: 401, code: 'DATA_KLINE_AUTH_REQUIRED', message: '', retryAfterMs: 250 }
    const data = { rows: [] }
    const meta = { stale: true, fetchedAtMs: null }
    const asked = useHost(pending, { ok: true, data, meta })
    const reading = getDataKlineJson(OVERVIEW)
    await vi.advanceTimersByTimeAsync(250)
    expect(await reading).toBe(data)
    expect(dataKlineMetaOf(data)).toBe(meta)
    expect(asked).toEqual([OVERVIEW, OVERVIEW])
  })

  test('a refusal that names no delay stands, and a broken bridge is told from it', async () => {
    serve()
    // Without a delay `askHost` returns the first refusal at once, which leaves the second answer
    // for the second read.
    useHost({ ok: false, status: 401, code: 'X', message: 'No.' }, { error: 'gone' })
    await expect(getDataKlineJson(BARS)).rejects.toMatchObject({ status: 401, code: 'X', message: 'No.' })
    await expect(getDataKlineJson(BARS)).rejects.toMatchObject({ status: 503, code: 'DATA_KLINE_IPC_ERROR' })
  })

  test('a signed-out viewer asks the service directly', async () => {
    const requests = serve(json({}))
    const asked = useHost()
    clearInMemoryCredentials()
    await getDataKlineJson(BARS)
    expect({ requests: requests.length, asked }).toEqual({ requests: 1, asked: [] })
  })
})
