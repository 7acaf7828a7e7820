/*
 * Drives `apiRequest` against a test page whose answers each test sets, and checks both what the
 * caller gets and which requests were sent. Every test starts signed in as `ada` with the token
 * `old`, and a refresh yields `new` unless the test says otherwise. `notices` gathers what the
 * session is told, from the refresh failure handler and from the event bus. The clock is fake, so
 * a call that waits for a timer finishes only when the test moves the time on.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { registerRefreshFailureHandler, registerTokenRefresher } from '#services/auth/refreshAuthToken.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { createGate, noAnswer, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import { apiRequest, type ApiRequestOptions } from './apiRequest.ts'
import { requestScheduler } from './RequestScheduler.ts'

let page: TestPage
let notices: string[]
/**
 * The mock is shared by all tests, so the setup resets its calls and its behaviour each time.
 */
const refresher = vi.fn<() => Promise<string>>()

beforeEach(async () => {
  page = await openTestPage()
  vi.useFakeTimers()
  adoptCredentials('ada', 'old')
  registerTokenRefresher(refresher.mockReset().mockResolvedValue('new'))
  notices = []
  registerRefreshFailureHandler((cause) => notices.push(`refused: ${cause}`))
  // Vitest runs the returned release after the test. The bus outlives a test, and without the
  // release old handlers would add their notices again.
  return eventBus.on('auth:session-expired', ({ cause }) => notices.push(`notice: ${cause}`))
})

/**
 * A failure comes back as a value, so a call that fails while the timers run is never an unhandled
 * rejection.
 */
const call = (options?: ApiRequestOptions) => apiRequest('/api/v1/notes', options).catch((failure: unknown) => failure)
const sentTokens = () => page.requests.map(({ headers }) => headers.get('Authorization'))

/**
 * The timers must run before the result is awaited, or a call that waits for a pause or a time
 * limit would never end.
 */
async function settle<Result>(work: Promise<Result>): Promise<Result> {
  await vi.runAllTimersAsync()
  return work
}

// An envelope with `null` data gives `undefined`, while a reply without a body gives `null`. JSON
// that is no envelope passes through whole.
test.each([
  { answer: () => success({ id: 1 }), result: { id: 1 } },
  { answer: () => success(null), result: undefined },
  { answer: () => success(1), options: { rawEnvelope: true }, result: { success: true, data: 1 } },
  { answer: () => Response.json([1, 2]), result: [1, 2] },
  { answer: () => new Response(null, { status: 204 }), result: null },
])('the caller gets $result', async ({ answer, options, result }) => {
  page.answer('notes', answer)
  expect(await call(options)).toEqual(result)
})

// The number of requests shows what is retried: a read without an answer or with unreadable JSON
// goes out three times, but a POST, a coded refusal and a timeout only once. A refusal fails even
// with status 200. JSON cannot express a BigInt, so that call fails before anything is sent.
test.each([
  { answer: () => refusal(200, 'NO'), sends: 1, failure: { status: 200, code: 'NO', message: 'refused: NO' } },
  {
    answer: () => refusal(413, 'STORAGE_LIMIT_REACHED'),
    sends: 1,
    failure: { message: expect.stringContaining('account is full') },
  },
  { answer: () => Response.json({}, { status: 404 }), sends: 1, failure: { message: 'The request failed (404)' } },
  { answer: () => new Response('<html>', { status: 502 }), sends: 3, failure: { status: 502, code: 'INVALID_JSON' } },
  { answer: noAnswer, sends: 3, failure: { status: 0, code: 'NETWORK_ERROR', isNetworkError: true } },
  { answer: noAnswer, options: { noRetry: true }, sends: 1, failure: { status: 0 } },
  { answer: noAnswer, options: { method: 'POST' } as const, sends: 1, failure: { status: 0 } },
  { answer: () => refusal(503, 'SERVER_BUSY'), sends: 1, failure: { code: 'SERVER_BUSY' } },
  { answer: () => new Promise<never>(() => {}), sends: 1, failure: { status: 408, code: 'REQUEST_TIMEOUT' } },
  { answer: success, options: { body: { count: 1n } }, sends: 0, failure: { status: 500, isNetworkError: false } },
])('a call fails with $failure after $sends requests', async ({ answer, options, sends, failure }) => {
  page.answer('notes', answer)
  expect(await settle(call(options))).toMatchObject(failure)
  expect(page.requests).toHaveLength(sends)
})

// The reply asks for 90 seconds and the caller is told 60, the cap. Only `RATE_LIMITED` holds the
// calls of others.
test.each([
  { code: 'RATE_LIMITED', heldMs: 60_000 },
  { code: 'TOO_MANY_ATTEMPTS', heldMs: 0 },
])('a 429 with $code holds other calls for $heldMs ms', async ({ code, heldMs }) => {
  page.answerOnce('notes', () => refusal(429, code, { retryAfterMs: 90_000 }))
  expect(await call()).toMatchObject({ retryAfterMs: 60_000 })
  const startMs = Date.now()
  // The answer is the fake time that passed before the request arrived, so the result of the call
  // is the length of its wait.
  page.answer('notes', () => success(Date.now() - startMs))
  expect(await settle(call())).toBe(heldMs)
})

test('an abort stays an abort, also between two attempts', async () => {
  const caller = new AbortController()
  page.answer('notes', noAnswer)
  const result = call({ signal: caller.signal })
  // By now the first attempt has failed and the second is not yet sent, so the abort falls into
  // the pause between them.
  await vi.advanceTimersByTimeAsync(100)
  caller.abort()
  expect(await result).toMatchObject({ name: 'AbortError' })
  expect(page.requests).toHaveLength(1)
})

test("a call names its user, and the caller's headers win in any spelling", async () => {
  page.answer('notes', () => success())
  await call({ method: 'POST', body: { text: '澈' }, headers: { accept: 'text/csv' } })
  await call({ requireAuth: false })
  expect(Object.fromEntries(page.requests[0]!.headers)).toMatchObject({
    accept: 'text/csv',
    authorization: 'Bearer old',
    'content-type': 'application/json',
    'x-client-type': 'web',
    'x-kestrune-expected-user-id': 'ada',
  })
  expect(sentTokens()[1]).toBeNull()
})

describe('after a 401', () => {
  test('parallel calls share one refresh, and each is repeated with the new token', async () => {
    page.answer('notes', ({ headers }) =>
      headers.get('Authorization') === 'Bearer new' ? success('ok') : refusal(401, 'TOKEN_EXPIRED'),
    )
    // The refresh takes 100 ms of fake time, so the second 401 arrives while it is still running.
    refresher.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 100, 'new')))
    const calls = Promise.all([call(), call({ method: 'POST', headers: { Authorization: 'Bearer own' } })])
    expect(await settle(calls)).toEqual(['ok', 'ok'])
    expect(refresher).toHaveBeenCalledOnce()
    // The repeat replaces even a token that the caller set itself.
    expect(sentTokens()).toEqual(['Bearer old', 'Bearer own', 'Bearer new', 'Bearer new'])
  })

  // `refresh` is the status with which the refresh ends, where 200 stands for success and 0 for no
  // answer. The session hears of a refresh refused with 401, or of a revocation that persists
  // after a successful refresh. A refresh that fails in another way stays silent, and the caller
  // gets the original 401 in each case.
  test.each([
    { code: 'TOKEN_EXPIRED', refresh: 200, told: [] },
    { code: 'TOKEN_EXPIRED', refresh: 0, told: [] },
    { code: 'TOKEN_EXPIRED', refresh: 503, told: [] },
    { code: 'TOKEN_EXPIRED', refresh: 401, told: ['refused: PASSWORD_CHANGED'] },
    { code: 'SESSION_REVOKED', refresh: 200, told: ['notice: SESSION_REVOKED'] },
    { code: 'SESSION_REVOKED', refresh: 409, told: [] },
  ])('with $code and a refresh answered $refresh, the session hears $told', async ({ code, refresh, told }) => {
    page.answer('notes', () => refusal(401, code))
    if (refresh !== 200) refresher.mockRejectedValue(new HttpError('', { status: refresh, code: 'PASSWORD_CHANGED' }))
    expect(await call()).toMatchObject({ status: 401, code })
    expect(notices).toEqual(told)
  })

  // The fake clock stands still between the first two calls, so the second comes right after the
  // refusal. Adopting a new token counts as a new session, even for the same user.
  test('a refused refresh is not tried again at once, except in a new session', async () => {
    page.answer('notes', () => refusal(401, 'TOKEN_EXPIRED'))
    refresher.mockRejectedValue(new HttpError('', { status: 401 }))
    await call()
    await call()
    expect(refresher).toHaveBeenCalledOnce()
    adoptCredentials('ada', 'next')
    await call()
    expect(refresher).toHaveBeenCalledTimes(2)
  })
})

describe('when the user changes', () => {
  test.each([() => adoptCredentials('bob', 'of-bob'), clearInMemoryCredentials])(
    'a waiting call fails unsent',
    async (change) => {
      // The hold keeps the next call in the queue, so the user changes before it is sent.
      requestScheduler.report429()
      const result = call({ method: 'POST', body: { of: 'ada' } })
      change()
      expect(await settle(result)).toMatchObject({ code: 'AUTH_OPERATION_STALE' })
      expect(page.requests).toEqual([])
    },
  )

  test('a read is not retried', async () => {
    // The user changes while the request is under way. Without that change, a read that gets no
    // answer would be sent again.
    page.answer('notes', () => (adoptCredentials('bob', 'of-bob'), noAnswer()))
    expect(await settle(call())).toMatchObject({ code: 'AUTH_OPERATION_STALE' })
    expect(sentTokens()).toEqual(['Bearer old'])
  })

  test('a late 401 neither refreshes nor ends the new session', async () => {
    // This 401 belongs to the session of `ada`, so it must not touch the one that `bob` has just
    // begun.
    page.answer('notes', () => (adoptCredentials('bob', 'of-bob'), refusal(401, 'SESSION_REVOKED')))
    await call()
    expect({ refreshes: refresher.mock.calls, notices }).toEqual({ refreshes: [], notices: [] })
  })

  test("a late refresh neither repeats the call nor replaces the new user's token", async () => {
    // The gate keeps the refresh open until the user has changed, so its token arrives too late.
    const gate = createGate()
    refresher.mockImplementation(() => gate.wait().then(() => 'new'))
    page.answerOnce('notes', () => refusal(401, 'TOKEN_EXPIRED'))
    const result = call({ method: 'POST' })
    await gate.reached
    adoptCredentials('bob', 'of-bob')
    gate.release()
    await result
    await call({ method: 'POST' })
    // The absence of `Bearer new` proves both points: the first POST was not repeated, and the
    // second call still used the token of `bob`.
    expect(sentTokens()).toEqual(['Bearer old', 'Bearer of-bob'])
  })
})
