import { expect, test } from 'vitest'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { openTestPage, success } from '#services/page.testing.ts'
import { authApi } from './authApi.ts'
import { buildAuthUser, normalizeAvatarUrl } from './authReplies.ts'

const user = { id: 'u1', createdAt: '2026-01-02T00:00:00Z' }
const COOKIE = { sessionMode: 'cookie', token: 'access', refreshToken: null }
const BEARER = { sessionMode: 'bearer', token: 'access', refreshToken: 'refresh' }

// The rows break one rule of `validateAuthResponse` each: a reply that is no record, a user
// without an id, a refresh token in a cookie session, a cookie session on the desktop, and a
// bearer session without a refresh token.
test.each([
  { shell: 'browser', reply: 'ok', message: 'could not be read' },
  { shell: 'browser', reply: { ...COOKIE, user: {} }, message: 'incomplete' },
  { shell: 'browser', reply: { ...COOKIE, user, refreshToken: 'refresh' }, message: 'incomplete' },
  { shell: 'desktop', reply: { ...COOKIE, user }, message: 'incomplete' },
  { shell: 'desktop', reply: { ...BEARER, user, refreshToken: null }, message: 'incomplete' },
] as const)('a $shell takes no session from $reply', async ({ shell, reply, message }) => {
  const page = await openTestPage({ shell })
  page.answer('users/login', () => success(reply))
  await expect(authApi.login('ada', 'secret')).rejects.toThrow(message)
})

// An empty refresh token fails here because a cookie refresh demands exactly null, whereas a
// sign-in treats '' as null. The third row fails before any request is sent.
test.each([
  { shell: 'browser', held: null, reply: { ...COOKIE, refreshToken: '' }, code: 'INVALID_REFRESH_RESPONSE' },
  { shell: 'browser', held: null, reply: BEARER, code: 'INVALID_REFRESH_RESPONSE' },
  { shell: 'desktop', held: null, reply: BEARER, code: 'REFRESH_CREDENTIAL_MISSING' },
  { shell: 'desktop', held: 'old', reply: BEARER, code: 'AUTH_STORAGE_UNAVAILABLE' },
] as const)('a refresh in a $shell fails with $code', async ({ shell, held, reply, code }) => {
  const page = await openTestPage({ shell })
  // Only the last row gets as far as storing its tokens, and without this bridge call the storing
  // fails.
  delete page.bridge.authSessionCommit
  adoptCredentials('u1', 'old', held)
  page.answer('users/refresh', () => success(reply))
  await expect(authApi.refreshToken()).rejects.toMatchObject({ code })
})

test('an invitation goes with a code sign-in only when it may create the account, and with every social one', async () => {
  const page = await openTestPage({ address: '/?code=FRIEND' })
  for (const way of ['code', 'google']) page.answer(`users/login/${way}`, () => success({ ...COOKIE, user }))
  await authApi.loginWithCode('ada', '123456')
  await authApi.loginWithCode('ada', '123456', { acceptLegal: true })
  await authApi.loginWithSocial({ provider: 'google', idToken: 'id', nonce: 'n', fullName: 'Ada' })
  // The exact first body proves that no invitation leaked into it. In the third, `fullName` is
  // gone because only Apple sign-ins send it.
  expect(page.requests.map(({ body }) => body)).toEqual([
    { account: 'ada', code: '123456', clientType: 'web' },
    expect.objectContaining({ invitationCode: 'FRIEND', legalConsents: expect.any(Object) }),
    { idToken: 'id', nonce: 'n', clientType: 'web', invitationCode: 'FRIEND' },
  ])
})

// An empty ticket counts as none, and an `expiresIn` of '60' is dropped because it is a string.
test.each([
  { reply: { ticket: '' }, ticket: null },
  { reply: { ticket: 't', expiresIn: '60' }, ticket: { ticket: 't' } },
])('the reply $reply gives the data ticket $ticket', async ({ reply, ticket }) => {
  const page = await openTestPage()
  page.answer('users/data-ticket', () => success(reply))
  expect(await authApi.fetchDataTicket()).toEqual(ticket)
})

test('a user without a name is called after the address', () => {
  expect(buildAuthUser({ ...user, email: 'ada@mail.example' })).toMatchObject({
    username: 'ada',
    nickname: 'ada',
    createdAt: Date.UTC(2026, 0, 2),
  })
})

test.each([
  ['/api/v1/upload/files/a.png', `${env.OPERATIONS_API_URL}/api/v1/upload/files/a.png`],
  ['https://pictures.example/a.png', 'https://pictures.example/a.png'],
  ['javascript:alert(1)', ''],
  [undefined, ''],
])('the picture %s is shown from "%s"', (avatar, address) => {
  expect(normalizeAvatarUrl(avatar)).toBe(address)
})
