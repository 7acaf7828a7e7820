/*
 * Tests the operations service as a whole, by sending HTTP requests to services started anew for
 * each test. They cover what holds across features: size limits of bodies, odd input, origins and
 * redirects, the language of replies, and how many reports are kept. Most compare a short outcome,
 * which is `ok` or a status with an error code. Two also look into the documents of the service
 * owner, to see what was really stored.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import manifest from '#package.json' with { type: 'json' }
import { LEGAL_PATHS, OPERATIONS_HEADERS, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { SERVICE_OWNER } from './storage/Documents.ts'

/**
 * Wrong types, a huge number, an empty text, a text that is too long, and one with a NUL and half
 * a surrogate pair, which is no valid Unicode.
 */
const WRONG_VALUES = [null, true, 1e99, {}, ['a'], '', 'a\0\ud800', 'x'.repeat(2000)]

test('the boot routes need no sign-in, and make the page neither reload nor show anything', async () => {
  const services = await startTestServices()
  expect(await services.call(`${ROUTES.appVersion}?platform=web`)).toEqual({ version: manifest.version })
  expect(await services.call(ROUTES.config)).toEqual({ sign_in: { wechat: false } })
  expect(await services.call(ROUTES.groupQr)).toEqual({ imageUrl: '' })
  expect(await services.outcome(ROUTES.analytics, { body: { event: 'feature_use' } })).toBe('ok')
})

test('the newest 500 error records are kept, and a refused report stores nothing', async () => {
  const services = await startTestServices()
  const report = (records: unknown[]) => services.outcome(ROUTES.errorReport, { body: { records, release: '1' } })
  // Two reports of 300 records carry the messages 0 to 299 and 300 to 599. Of these 600 the newest
  // 500 begin at message 100.
  const numbered = (first: number) => Array.from({ length: 300 }, (_, i) => ({ message: first + i }))
  expect([await report(numbered(0)), await report(numbered(300))]).toEqual(['ok', 'ok'])
  // The first record is fine and the second is not. Had the first been stored, the kept list would
  // begin at 101 and end with `undone`.
  expect(await report([{ message: 'undone' }, 7])).toBe('400 INVALID_REQUEST')
  const kept = services.operations.documentsOf(SERVICE_OWNER).list<{ record: { message: number } }>('errorReport')
  expect(kept.map(({ body }) => body.record.message)).toEqual(Array.from({ length: 500 }, (_, i) => 100 + i))
})

// The blank bodies are one byte over 5 MiB and 1 MiB, the limits of the two routes. The first body
// holds 5,000,000 characters of brackets, but within a text, so they nest nothing and stay below
// 5,242,880 bytes; the 9000 brackets further down do nest. The escaped quote before the 50,001
// zeros would mislead a scan that took it for the end of the text.
test.each([
  { path: ROUTES.errorReport, body: `{"records":[{"stack":"${'[,'.repeat(2_500_000)}"}]}`, outcome: 'ok' },
  { path: ROUTES.errorReport, body: ' '.repeat(5 * 2 ** 20 + 1), outcome: '413 PAYLOAD_TOO_LARGE' },
  { path: ROUTES.analytics, body: ' '.repeat(2 ** 20 + 1), outcome: '413 PAYLOAD_TOO_LARGE' },
  {
    path: ROUTES.errorReport,
    body: `{"records":${'['.repeat(9000)}${']'.repeat(9000)}}`,
    outcome: '400 INVALID_REQUEST',
  },
  { path: ROUTES.analytics, body: `["\\"",${'0,'.repeat(50_000)}0]`, outcome: '400 INVALID_REQUEST' },
  { path: ROUTES.login, body: '{"account":', outcome: '400 INVALID_REQUEST' },
  { path: ROUTES.analytics, body: '[]', outcome: '400 INVALID_REQUEST' },
])('a large or odd body at $path: $outcome', async ({ path, body, outcome }) => {
  expect(await (await startTestServices()).outcome(path, { body })).toBe(outcome)
})

test('a wrong value in any field never fails the service', async () => {
  const services = await startTestServices()
  const { token, email, password } = await services.register()
  const code = '123456'
  const requests: [string, string, object][] = [
    ['POST', ROUTES.registerByEmail, { ...(await services.fillRegistration()), code }],
    ['POST', ROUTES.login, { account: email, password, captchaId: 'x' }],
    ['POST', ROUTES.loginWithCode, { account: email, code, legalConsents: {} }],
    ['POST', ROUTES.refresh, { refreshToken: 'x' }],
    ['POST', ROUTES.sendCode, { target: email, purpose: 'login' }],
    ['POST', ROUTES.verifyCode, { target: email, purpose: 'login', code }],
    ['POST', ROUTES.resetPassword, { account: email, code, newPassword: password }],
    ['PUT', ROUTES.password, { currentPassword: 'x', newPassword: password }],
    ['PATCH', ROUTES.me, { name: 'Ada' }],
    ['POST', ROUTES.bindPhone, { phone: '13800138000', code }],
  ]
  // One field at a time gets a wrong value while the others keep theirs, so a failing case points
  // to a single field.
  for (const [method, path, valid] of requests) {
    for (const field of Object.keys(valid)) {
      for (const value of WRONG_VALUES) {
        const outcome = await services.outcome(path, { method, token, body: { ...valid, [field]: value } })
        // Any 4xx status will do. Both a 5xx and an `ok` fail the test, and the message names the
        // path, the field and the value.
        expect(outcome, `${path} with ${field} ${JSON.stringify(value)}`).toMatch(/^4/)
      }
    }
  }
  // Both values are texts, if odd ones, so the login refuses them as wrong credentials and not as
  // malformed input.
  const body = { account: 'a\0\ud800', password: 'a\0\ud800' }
  expect(await services.outcome(ROUTES.login, { body })).toBe('401 INVALID_CREDENTIALS')
})

test('a desktop window’s page may call, after the browser has asked for leave', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  const ask = async (method: string, more: Record<string, string>) => {
    // The page's origin differs from that of the service, so a browser sends an OPTIONS request
    // before one with an Authorization header.
    const headers = { Origin: 'kestrune://desktop', ...more }
    const response = await fetch(services.pageOrigin + ROUTES.me, { method, headers })
    return [
      response.status,
      ...['Allow-Origin', 'Allow-Headers'].map((name) => response.headers.get(`Access-Control-${name}`)),
    ]
  }
  const wanted = 'authorization,x-kestrune-expected-user-id'
  // Even the 401 has to name the allowed origin, since the browser would otherwise keep the page
  // from reading the refusal. A null stands for a header that is absent.
  expect([
    await ask('OPTIONS', { 'Access-Control-Request-Method': 'GET', 'Access-Control-Request-Headers': wanted }),
    await ask('GET', { Authorization: `Bearer ${token}` }),
    await ask('GET', {}),
  ]).toEqual([
    [204, 'kestrune://desktop', wanted],
    [200, 'kestrune://desktop', null],
    [401, 'kestrune://desktop', null],
  ])
})

test('the newest 100 crash reports of the desktop are kept, none longer than 64 kB', async () => {
  const services = await startTestServices()
  const report = (body: unknown) => services.outcome(ROUTES.crashReport, { body })
  // Ids 0 to 100 make 101 reports, one too many, so id 0 is dropped and id 1 becomes the oldest.
  for (let id = 0; id < 101; id++) await report({ id })
  // The text alone fills 64 kB, so the JSON around it takes the body over the limit. Being
  // refused, it pushes out no older report.
  expect(await report({ stack: 'x'.repeat(65_536) })).toBe('413 PAYLOAD_TOO_LARGE')
  const kept = services.operations.documentsOf(SERVICE_OWNER).list<{ id: number }>('crashReport')
  expect([kept.length, kept[0]!.body.id]).toEqual([100, 1])
})

// Browsers send the origin `null` for pages without an origin of their own, such as sandboxed
// frames.
test.each(['http://127.0.0.1:1', 'null'])('a page of the origin %s changes nothing', async (origin) => {
  const services = await startTestServices()
  const { token, cookie } = await services.register('web')
  const outcome = await services.outcome(ROUTES.logout, { method: 'POST', cookie, headers: { Origin: origin } })
  // The token still works afterwards, which shows that the refused logout ended no session.
  expect([outcome, await services.outcome(ROUTES.me, { token })]).toEqual(['403 ORIGIN_NOT_ALLOWED', 'ok'])
})

test('a failure names its field, and speaks simplified Chinese unless the page names its language', async () => {
  const services = await startTestServices()
  // The browser prefers English here, but the page's own header is absent, so the message stays
  // Chinese.
  const reply = await services.ask(ROUTES.login, { body: { account: 7 }, headers: { 'Accept-Language': 'en' } })
  expect(await reply.json()).toEqual({
    success: false,
    error: {
      code: 'INVALID_REQUEST',
      message: '请求内容有误：account',
      details: { field: 'account', reason: 'account must be a text.' },
    },
  })
})

test('every route refuses in the language that the page names', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  // The reverse of the test above: the page asks for English and the browser for Chinese, and the
  // page has to win.
  const headers = { [OPERATIONS_HEADERS.pageLanguage]: 'en', 'Accept-Language': 'zh-CN' }
  const provoke = async (method: string, path: string) => {
    // `fetch` allows no body with GET.
    const body = method === 'GET' ? undefined : '{"username":7}'
    // Every path parameter, with its pattern if it has one, becomes `x`, so that the request
    // reaches the route.
    const reply = await services.ask(path.replaceAll(/:\w+(?:\{.+?\})?/g, 'x'), { method, body, token, headers })
    if (!reply.ok) return `${method} ${path}: ${await reply.text()}`
    // The body of a successful reply is not needed, and a stream might stay open if it were not
    // cancelled.
    await reply.body?.cancel()
    // `flat` drops empty arrays, so only refusals remain in the list.
    return []
  }
  // Hono lists middleware and catch-all handlers under the method `ALL`.
  const routes = services.routes.operations.filter(({ method }) => method !== 'ALL')
  const refusals = (await Promise.all(routes.map(({ method, path }) => provoke(method, path)))).flat()
  // Without this, an empty list of refusals would pass the check below.
  expect(refusals.length).toBeGreaterThan(100)
  expect(refusals.filter((text) => /\p{Script=Han}/u.test(text))).toEqual([])
})

test('a page asked for at localhost is redirected to the one name that has the cookies', async () => {
  const { pageOrigin } = await startTestServices()
  const headers = { Host: `localhost:${new URL(pageOrigin).port}` }
  // `node:http` sends the given Host header and follows no redirect, so the 302 itself can be
  // seen. The double slash must come back behind the full origin, as a Location of `//app/` alone
  // would name a host called `app`.
  const [reply] = (await once(get(`${pageOrigin}//app/?symbol=A`, { headers }), 'response')) as [IncomingMessage]
  expect({ status: reply.statusCode, location: reply.headers.location }).toEqual({
    status: 302,
    location: `${pageOrigin}//app/?symbol=A`,
  })
})

// The cases cover a second choice in Accept-Language, a `lang` in the query that beats the header,
// and Chinese in traditional characters.
test.each([
  { path: LEGAL_PATHS.terms, asked: 'fr, en-GB;q=0.8', title: 'Terms of service' },
  { path: `${LEGAL_PATHS.privacy}?lang=ko`, asked: 'en', title: '개인정보 처리방침' },
  { path: LEGAL_PATHS.disclaimer, asked: 'zh-Hant', title: '風險揭露' },
])('$path can be read in the reader’s language', async ({ path, asked, title }) => {
  const reply = await (await startTestServices()).ask(path, { headers: { 'Accept-Language': asked } })
  expect(await reply.text()).toContain(`<h1>${title}</h1>`)
})
