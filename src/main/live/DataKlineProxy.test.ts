/*
 * Checks the K-line channel through a test host, from the page's call to the requests sent to the
 * service and the record that comes back. Each test gets its own mutable `world`, in which it sets
 * the token and queues replies, while the proxy's callbacks log requests and refusals there.
 * Replies are used up in order, one for each fetch, so a test must queue as many as it expects
 * fetches.
 */
import { expect, test } from 'vitest'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { registerDataKlineHandlers } from './DataKlineProxy.ts'

const BARS = '/v5/k/bars?instrument_id=a'
const OVERVIEW = '/v5/k/market-overview'
/**
 * Puts the user into the middle part of a three-part token, as base64url JSON. `more` changes only
 * the last part, which gives a renewed token for the same user.
 */
const tokenOf = (user: string, more = '') =>
  `head.${Buffer.from(JSON.stringify({ sub: user })).toString('base64url')}.${more}`

/**
 * The given options are spread last, so a test can replace any default, or add a limit such as
 * `authWaitMs`.
 */
async function openProxy(options: Partial<Parameters<typeof registerDataKlineHandlers>[0]> = {}) {
  const { shell, gate, locale, openMainWindow } = openTestHost()
  const window = await openMainWindow()
  const world = {
    token: tokenOf('ann') as string | null,
    requests: [] as (string | undefined)[][],
    replies: [] as (() => Response)[],
    refusals: 0,
  }
  registerDataKlineHandlers({
    gate,
    locale,
    // Ends in a slash on purpose: the expected addresses show that it is not doubled when the path
    // is joined on.
    resolveDataKlineUrl: () => 'http://data.test/',
    getOperationsAuthToken: () => world.token,
    fetchImpl: async (url, init) => {
      const headers = init!.headers as Record<string, string>
      world.requests.push([url as string, headers['Authorization'], headers['If-None-Match']])
      // The reply is made only now, during the request, so it can throw like a failing network or
      // change the token while the request is under way.
      return world.replies.shift()!()
    },
    onTokenRefused: () => world.refusals++,
    authPollMs: 1,
    ...options,
  })
  const ask = (path: unknown) => shell.invoke(window, 'data-kline:get', path)
  return { world, ask }
}

test('bars are read with the host’s token, and only from the known paths', async () => {
  const { world, ask } = await openProxy()
  world.replies.push(() => Response.json({ bars: [] }))
  // The `..` step is resolved before the request goes out, so the service sees the plain path.
  expect(await ask('/v5/k/../k/bars?instrument_id=a')).toEqual({ ok: true, data: { bars: [] } })
  expect(world.requests).toEqual([[`http://data.test${BARS}`, `Bearer ${tokenOf('ann')}`, undefined]])
  // These are another host, a fragment, two unlisted paths, a path that is too long and a value
  // that is not text. No reply is queued, so a fetch could not pass for the expected refusal.
  for (const path of [
    '//evil.test/v5/k/bars',
    `${BARS}#x`,
    '/v5/k/quotes',
    '/api/v1/users/me',
    `${BARS}${'x'.repeat(2048)}`,
    7,
  ]) {
    expect(await ask(path)).toMatchObject({ ok: false, status: 400, code: 'INVALID_DATA_KLINE_PATH' })
  }
})

test('a request waits for a token, and tries again with a fresh one', async () => {
  const { world, ask } = await openProxy({ authWaitMs: 60_000 })
  world.token = null
  // Set by a timer, so the request starts without a token and has to wait for one.
  setTimeout(() => (world.token = 'old'))
  world.replies.push(
    () => {
      // The fresh token comes only after the refusal, so the second try must wait until the token
      // differs from `old`.
      setTimeout(() => (world.token = 'fresh'))
      return new Response(null, { status: 401 })
    },
    () => Response.json(1),
  )
  expect(await ask(BARS)).toEqual({ ok: true, data: 1 })
  expect(world.requests.map(([, token]) => token)).toEqual(['Bearer old', 'Bearer fresh'])
  expect(world.refusals).toBe(1)
})

test('a request fails when no token comes, or none that the service takes', async () => {
  const { world, ask } = await openProxy({ authWaitMs: 10 })
  world.token = null
  expect(await ask(BARS)).toMatchObject({ status: 401, code: 'DATA_KLINE_AUTH_REQUIRED', retryAfterMs: 250 })
  // The token stays the same after its refusal, so the wait for another runs out. The code then
  // differs from the case without any token.
  world.token = 'old'
  world.replies.push(() => new Response(null, { status: 401 }))
  expect(await ask(BARS)).toMatchObject({ status: 401, code: 'DATA_KLINE_UNAUTHORIZED' })
})

test('an unchanged market is not sent twice, and never to another account', async () => {
  const { world, ask } = await openProxy()
  const tagged = () => Response.json({ rows: 1 }, { headers: { ETag: '"1"', 'X-Data-Fetched-At': '5' } })
  const unchanged = () => new Response(null, { status: 304, headers: { 'X-Data-Stale': 'true' } })
  // The last reply switches the token back to ann while bob's request is under way, which leads to
  // the 409 below.
  world.replies.push(tagged, unchanged, tagged, () => {
    world.token = tokenOf('ann')
    return tagged()
  })
  expect(await ask(OVERVIEW)).toEqual({ ok: true, data: { rows: 1 }, meta: { stale: false, fetchedAtMs: 5 } })
  // Still the same user, so the earlier tag is sent and the 304 is answered with the kept rows.
  // Its `meta` comes from the new headers, which is why the time is null.
  world.token = tokenOf('ann', 'renewed')
  expect(await ask(OVERVIEW)).toEqual({ ok: true, data: { rows: 1 }, meta: { stale: true, fetchedAtMs: null } })
  world.token = tokenOf('bob')
  await ask(OVERVIEW)
  expect(await ask(OVERVIEW)).toMatchObject({ ok: false, status: 409, code: 'DATA_MARKET_ACCOUNT_CHANGED' })
  // Bob's first request carries no tag, because the kept answer was ann's. His second carries the
  // tag of his own answer.
  expect(world.requests.map(([, , etag]) => etag)).toEqual([undefined, '"1"', undefined, '"1"'])
})

test.each([
  {
    // `Retry-After` counts seconds, so `2` reaches the page as 2000 milliseconds.
    reply: () =>
      Response.json({ error: { code: 'X', message: 'm' } }, { status: 429, headers: { 'Retry-After': '2' } }),
    failure: { status: 429, code: 'X', message: 'm', retryAfterMs: 2000 },
  },
  {
    // The body is no JSON record, so the code and message are general ones built around the
    // status.
    reply: () => new Response('down', { status: 503 }),
    failure: { status: 503, code: 'DATA_KLINE_HTTP_ERROR', message: 'Data K-line request failed (503)' },
  },
  {
    // Without any response there is no HTTP status, and the page gets 0.
    reply: () => {
      throw new TypeError('fetch failed')
    },
    failure: { status: 0, code: 'NETWORK_ERROR', message: 'Data K-line network request failed' },
  },
])('failure %# reaches the page as a record', async ({ reply, failure }) => {
  const { world, ask } = await openProxy()
  world.replies.push(reply)
  expect(await ask(BARS)).toEqual({ ok: false, ...failure })
})
