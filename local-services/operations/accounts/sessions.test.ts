/*
 * Drives complete test services over their routes to pin down how a session is renewed, refused,
 * handed over and ended. Every test starts its own services and registers its own accounts, so no
 * state passes between tests. Time moves through `skipTime` instead of waiting, and `restart`
 * shows what outlives the process. Results are mostly compared as text, either "ok" or the status
 * with the failure's code, so a test also fixes the reason for a refusal. Where requests run at
 * once, the results are sorted or compared without regard to which came first.
 */
import { expect, test, vi } from 'vitest'
import type { Asking } from '#local-services/operations/client.testing.ts'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import {
  HANDOFF_TOKEN_PATTERN,
  type HandoffReply,
  type SessionReply,
  type SessionTokens,
  type SignedInUser,
} from '#packages/core/wire/accounts.ts'
import { OPERATIONS_HEADERS as HEADERS, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { ACCESS_TOKEN_LIFETIME_MS, SESSION_LIFETIME_MS } from './Sessions.ts'

const PHONE = '13800138000'

const me = (services: TestServices, token: string) => services.outcome(ROUTES.me, { token })
/**
 * The identity belongs to the session and not to a token, so two tokens with the same identity
 * prove that a refresh continued the session.
 */
const identityOf = async (services: TestServices, token: string) =>
  (await services.call<SignedInUser>(ROUTES.me, { token })).sessionIdentity
/**
 * Sends the cookie without an access token, as a tab does that has only the cookie left.
 */
const asBrowser = (cookie: string): Asking => ({ method: 'POST', clientType: 'web', cookie })

test('a browser has a lasting cookie, with which its tabs refresh together into the same session', async () => {
  const services = await startTestServices()
  const { username: account, password } = await services.register()
  const reply = await services.ask(ROUTES.login, { body: { account, password }, clientType: 'web' })
  // The part before the first "; " is the name and value, which is all that a browser sends back.
  // The rest are attributes, sorted below so that their order doesn't matter.
  const [cookie = '', ...attributes] = reply.headers.getSetCookie()[0]!.split('; ')
  expect(attributes.sort()).toEqual(['HttpOnly', expect.stringMatching(/^Max-Age/), 'Path=/api/v1', 'SameSite=Strict'])
  const { data } = (await reply.json()) as { data: SessionReply }
  // A browser gets no refresh token in the reply, where scripts could read it: its HttpOnly cookie
  // does that work.
  expect(data).toMatchObject({ sessionMode: 'cookie', refreshToken: null })
  // Read now, because the token has expired by the time the tabs are compared with it.
  const identity = await identityOf(services, data.token)

  services.skipTime(ACCESS_TOKEN_LIFETIME_MS)
  await services.restart()
  expect(await me(services, data.token)).toBe('401 TOKEN_EXPIRED')
  // Both tabs send the same cookie at once. This works because a cookie's refresh does not replace
  // the cookie, unlike a bearer refresh, which replaces its token.
  const tabs = await Promise.all([1, 2].map(() => services.call<SessionTokens>(ROUTES.refresh, asBrowser(cookie))))
  for (const { token } of tabs) expect(await identityOf(services, token)).toBe(identity)
  // The cookie can only renew. Without an access token it opens no other route here, even though
  // its session is alive.
  expect(await services.outcome(ROUTES.me, { cookie, clientType: 'web' })).toBe('401 UNAUTHORIZED')
})

test('a refresh token works until its successor is first used; shown after that, it ends the session', async () => {
  const services = await startTestServices()
  const { refreshToken, token: oldToken } = await services.register()
  const old = { body: { refreshToken } }
  // Plays a reply that never reached the client: its refresh token stays unused until later in the
  // test.
  const lost = await services.call<SessionTokens>(ROUTES.refresh, old)
  expect(await me(services, oldToken)).toBe('ok')
  await services.restart()
  // No successor has been used yet, so the old token is still good and yields a further one. A
  // client that lost a reply can simply ask again.
  const received = await services.call<SessionTokens>(ROUTES.refresh, old)
  expect(received.refreshToken).not.toBe(refreshToken)

  expect(await me(services, received.token)).toBe('ok')
  // Changes only the last character, to "B" if it was "A" and to "A" otherwise, so the guess
  // always differs from the real token. It is refused, yet the session lives on, as the next
  // refresh shows.
  const guessed = { body: { refreshToken: refreshToken!.slice(0, -1) + (refreshToken!.endsWith('A') ? 'B' : 'A') } }
  expect(await services.outcome(ROUTES.refresh, guessed)).toBe('401 SESSION_REVOKED')
  // The first use of a successor is what retires the old token.
  const { refreshToken: newest } = await services.call<SessionTokens>(ROUTES.refresh, {
    body: { refreshToken: lost.refreshToken },
  })
  // Showing the retired token now ends the whole session, so that even the newest token is refused
  // afterwards.
  expect(await services.outcome(ROUTES.refresh, old)).toBe('401 SESSION_REVOKED')
  expect(await services.outcome(ROUTES.refresh, { body: { refreshToken: newest } })).toBe('401 SESSION_REVOKED')
})

test('a full disk signs no browser out, whose refresh would only store a later expiry', async () => {
  const services = await startTestServices()
  const { cookie } = await services.register('web')
  // Replaced only after the registration, which needs a working transaction itself. The error
  // carries the code by which a full disk is recognised.
  vi.spyOn(services.operations.database, 'transaction').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' })
  })
  const { token } = await services.call<SessionTokens>(ROUTES.refresh, asBrowser(cookie))
  expect(await me(services, token)).toBe('ok')
})

test('a session lives as long as it is refreshed', async () => {
  const services = await startTestServices()
  const { cookie } = await services.register('web')
  const outcomes = []
  // The first two waits stop an hour short of the lifetime and pass, because each refresh starts
  // the lifetime anew. The third lasts exactly one lifetime, which is already too long.
  for (const idleMs of [
    SESSION_LIFETIME_MS - 60 * MINUTE_MS,
    SESSION_LIFETIME_MS - 60 * MINUTE_MS,
    SESSION_LIFETIME_MS,
  ]) {
    services.skipTime(idleMs)
    outcomes.push(await services.outcome(ROUTES.refresh, asBrowser(cookie)))
  }
  expect(outcomes).toEqual(['ok', 'ok', '401 SESSION_EXPIRED'])
})

test('no credential stands in for another, and none can be altered', async () => {
  const services = await startTestServices()
  const { token, refreshToken } = await services.register()
  const { ticket } = await services.call<{ ticket: string }>(ROUTES.dataTicket, { method: 'POST', token })
  const [header, payload, signature] = token.split('.')
  const claims = JSON.parse(Buffer.from(payload!, 'base64url').toString()) as object
  // Moves the expiry far ahead but keeps the old signature, which no longer fits the changed
  // claims.
  const later = Buffer.from(JSON.stringify({ ...claims, exp: 9_999_999_999 })).toString('base64url')
  const prolonged = [header, later, signature].join('.')
  // Besides the prolonged token, these are real credentials of the wrong kind, a good token with a
  // character outside ASCII added, and texts that have no token's shape. All must give a plain 401
  // and not an internal error.
  for (const forged of [prolonged, refreshToken!, ticket, `${token}é`, '.', '']) {
    expect(await me(services, forged)).toBe('401 UNAUTHORIZED')
  }
  expect(await services.outcome(ROUTES.refresh, { body: { refreshToken: token } })).toBe('401 SESSION_REVOKED')
  expect(await services.outcome(ROUTES.ssoExchange, { method: 'POST', token: ticket })).toBe('401 HANDOFF_INVALID')
})

test.each([HEADERS.expectedUserId, HEADERS.expectedSessionIdentity])(
  'a request with another %s is refused, and nobody is signed out',
  async (header) => {
    const services = await startTestServices()
    const { token, cookie, id } = await services.register('web')
    const headers = { [header]: 'somebody-else' }
    // A write, so that the refusal is seen to come before the change.
    const rename = { method: 'PATCH', token, body: { name: 'Ada' } }
    expect(await services.outcome(ROUTES.me, { ...rename, headers })).toBe('403 IDENTITY_MISMATCH')
    expect(await services.outcome(ROUTES.refresh, { ...asBrowser(cookie), headers })).toBe('409 SESSION_CONFLICT')
    expect(await services.outcome(ROUTES.logout, { ...asBrowser(cookie), headers })).toBe('403 IDENTITY_MISMATCH')

    // With the right headers the same token still works after three refusals, so none of them
    // ended the session.
    const right = { [HEADERS.expectedUserId]: id, [HEADERS.expectedSessionIdentity]: await identityOf(services, token) }
    expect(await services.call(ROUTES.me, { ...rename, headers: right })).toMatchObject({ name: 'Ada' })
  },
)

test('a sign-out ends the session of its token, however old, and clears only that session’s cookie', async () => {
  const services = await startTestServices()
  const [ann, bob] = await Promise.all([services.register('web'), services.register('web')])
  const refresh = (cookie: string) => services.outcome(ROUTES.refresh, asBrowser(cookie))
  // Always sends Bob's cookie, whichever token goes with it, and returns the Set-Cookie header,
  // which is null if the cookie was left alone.
  const signOut = async (token?: string) =>
    (await services.ask(ROUTES.logout, { ...asBrowser(bob.cookie), token })).headers.get('Set-Cookie')
  // From here on both access tokens have expired, yet Ann's must still find the session that it is
  // to end.
  services.skipTime(ACCESS_TOKEN_LIFETIME_MS)

  expect([await signOut(ann.token), await signOut('unknown')]).toEqual([null, null])
  // Ann's session ended by her token although Bob's cookie came along, and the unknown token did
  // not touch Bob's.
  expect([await refresh(ann.cookie), await refresh(bob.cookie)]).toEqual(['401 SESSION_REVOKED', 'ok'])
  // Without a token the cookie decides. A Max-Age of 0 makes the browser drop it.
  expect(await signOut()).toContain('Max-Age=0')
  // Bob's token has expired as well, but the end of the session is the reason that is told.
  expect(await me(services, bob.token)).toBe('401 SESSION_REVOKED')
})

test('a new password ends the other sessions and their hand-offs; a reset ends all', async () => {
  const services = await startTestServices()
  const account = await services.register()
  const other = await services.signIn(account)
  // Asked for by the session that is about to be ended. No time passes before its exchange below,
  // so only the password change can make it invalid.
  const handoff = await services.call<HandoffReply>(ROUTES.ssoHandoff, { method: 'POST', token: other.token })
  const change = (currentPassword: string) =>
    services.outcome(ROUTES.password, {
      method: 'PUT',
      token: account.token,
      body: { currentPassword, newPassword: 'second-22' },
    })
  expect([await change('wrong-123'), await change(account.password)]).toEqual(['400 CURRENT_PASSWORD_WRONG', 'ok'])
  // The session that made the change goes on with its old token.
  expect([await me(services, account.token), await me(services, other.token)]).toEqual(['ok', '401 PASSWORD_CHANGED'])
  expect(await services.outcome(ROUTES.ssoExchange, { method: 'POST', token: handoff.token })).toBe(
    '401 HANDOFF_INVALID',
  )
  await expect(services.signIn(account)).rejects.toThrow('INVALID_CREDENTIALS')

  const code = await services.requestCode(account.email, 'reset_password')
  // A reset is proved by a code and not by a session, so there is none to spare.
  await services.call(ROUTES.resetPassword, { body: { account: account.email, code, newPassword: 'third-333' } })
  expect(await me(services, account.token)).toBe('401 PASSWORD_CHANGED')
  await services.signIn({ ...account, password: 'third-333' })
})

test('of two sessions that change the password at once, one wins and the other is ended', async () => {
  const services = await startTestServices()
  const account = await services.register()
  // Both changes name the same current password, so each would succeed alone. The number in the
  // new password tells later whose change won.
  const changes = [account, await services.signIn(account)].map(({ token }, i) => {
    const body = { currentPassword: account.password, newPassword: `password-${i}` }
    return services.outcome(ROUTES.password, { method: 'PUT', token, body })
  })
  const outcomes = await Promise.all(changes)
  // Either may win, so the test compares a sorted copy. `outcomes` itself must keep its order,
  // because the position of "ok" picks the password: with "ok" second, it is "password-1".
  expect(outcomes.toSorted()).toEqual(['401 PASSWORD_CHANGED', 'ok'])
  await services.signIn({ ...account, password: `password-${outcomes.indexOf('ok')}` })
})

test('a hand-off, also one asked for by cookie alone, signs in once and only within a minute', async () => {
  const services = await startTestServices()
  const { cookie } = await services.register('web')
  const ask = async () => (await services.call<HandoffReply>(ROUTES.ssoHandoff, asBrowser(cookie))).token
  const exchange = (token: string) => services.outcome(ROUTES.ssoExchange, { method: 'POST', token })
  // Both are issued before the clock moves, so `late` is exactly a minute old when it is tried.
  const [first, late] = [await ask(), await ask()]
  expect(first).toMatch(HANDOFF_TOKEN_PATTERN)
  // The same token is sent twice at once, and only one request can take it.
  expect((await Promise.all([exchange(first), exchange(first)])).sort()).toEqual(['401 HANDOFF_INVALID', 'ok'])
  services.skipTime(MINUTE_MS)
  expect(await exchange(late)).toBe('401 HANDOFF_INVALID')
  await services.call(ROUTES.logout, asBrowser(cookie))
  // The helper still sends the cookie after the sign-out, and is told that the session has ended.
  await expect(ask()).rejects.toThrow('SESSION_REVOKED')
})

test('binding a number keeps the session, and a number of another account is refused', async () => {
  const services = await startTestServices()
  const [ann, bob] = await Promise.all([services.register(), services.register('web')])
  const bind = async (token: string) => {
    // The code is always a right one for the number, so Bob's refusal below can only be about the
    // number itself.
    const body = { phone: PHONE, code: await services.requestCode(PHONE, 'register') }
    return services.call<SessionReply>(ROUTES.bindPhone, { token, body })
  }
  const { user, token, refreshToken } = await bind(ann.token)
  expect(user.phone).toBe(PHONE)
  // Binding replies with new tokens, but they belong to the session that Ann already had.
  expect(await identityOf(services, token)).toBe(await identityOf(services, ann.token))
  expect(await services.outcome(ROUTES.refresh, { body: { refreshToken } })).toBe('ok')
  await expect(bind(bob.token)).rejects.toThrow('PHONE_ALREADY_BOUND')
})
