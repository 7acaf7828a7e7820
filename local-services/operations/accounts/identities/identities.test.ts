/*
 * Tries the ways to sign in beside passwords against running services: WeChat through its test
 * page, a relay between two devices, and Google with tokens that are signed here. `authorize`
 * plays the browser's trip to the test page, and `signIn` and `link` carry what it brings back to
 * a callback, along with the cookie of the browser that began. Each test starts services of its
 * own, so the first identity made with 'new' can be chosen again as 'test-1'. Two tests call
 * `moveAccount` directly on stored documents, to see how they are joined.
 */
import { exportJWK, generateKeyPair, SignJWT } from 'jose'
import { expect, test } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { INITIAL_CAPITAL_ID, type CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { LEGAL_CONSENT_VERSIONS as VERSIONS, type SessionReply } from '#packages/core/wire/accounts.ts'
import { WECHAT_PATHS, type WechatSubscribeReply } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { moveAccount } from './moveAccount.ts'

/**
 * The one answer to a callback from another browser, with a changed state, a second time or too
 * late. `outcome` gives status and code as one string, or 'ok'.
 */
const OVER = '400 SIGN_IN_OUT_OF_DATE'
/**
 * The query of `authorize` takes the accepted versions under these names, while the Google sign-in
 * below sends `VERSIONS` as it is.
 */
const CONSENTS = {
  termsOfServiceVersion: VERSIONS.TERMS_OF_SERVICE,
  privacyPolicyVersion: VERSIONS.PRIVACY_POLICY,
  legalDisclaimerVersion: VERSIONS.LEGAL_DISCLAIMER,
}

/**
 * Both flags are either true or absent, so the tests look for the property instead of comparing
 * with false.
 */
type WechatReply = SessionReply & { state: string; registered?: true; wechatPending?: true }

const start = () => startTestServices({ signInMethods: { wechat: true } })

/** Goes to the test page and chooses an identity there. Returns what WeChat would send back, and the browser's cookie. */
async function authorize(services: TestServices, { identity = 'new', returnPath = '/app/', token = '' } = {}) {
  // The return path travels as `state` and comes back in the reply. With a session token the trip
  // is one that links; an empty token spreads nothing, which leaves `intent` out.
  const query = new URLSearchParams({ ...CONSENTS, state: returnPath, ...(token && { intent: 'link' }) })
  const reply = await services.ask(`${ROUTES.wechat}/authorize?${query}`, token ? { token } : {})
  const { url } = ((await reply.json()) as { data: { url: string } }).data
  // The redirect isn't followed, because its address is what the tests need: `fetch` would
  // otherwise go on to the callback by itself, without the cookie.
  const chosen = await fetch(`${url}&identity=${identity}`, { redirect: 'manual' })
  // With `url` as the base, a relative Location can be read too.
  const back = new URL(chosen.headers.get('Location')!, url)
  // A request sends back only the `name=value` before the first semicolon; the attributes after it
  // are meant for the browser.
  return { path: back.pathname, query: back.search, cookie: reply.headers.get('Set-Cookie')!.split(';')[0]! }
}

/**
 * Passes no session token to `authorize`, so the callback signs in and doesn't link. Without a
 * choice, a new identity is made.
 */
async function signIn(services: TestServices, choice?: { identity?: string; returnPath?: string }) {
  const { query, cookie } = await authorize(services, choice)
  return services.call<WechatReply>(ROUTES.wechatCallback + query, { cookie })
}

test('a newcomer gets an account, and is asked once more until they have answered', async () => {
  const services = await start()
  const first = await signIn(services, { returnPath: '/app/?symbol=AAPL' })
  expect(first).toMatchObject({
    registered: true,
    state: '/app/?symbol=AAPL',
    user: { name: 'Test 1', wechatBound: true },
  })
  // The sign-in that registers doesn't ask yet; the next one with the same identity does.
  expect(first).not.toHaveProperty('wechatPending')
  const again = await signIn(services, { identity: 'test-1' })
  expect(again).toMatchObject({ wechatPending: true, user: { id: first.user.id } })
  // Merely signing in again is no answer, so the question is still open, also with '//' as the
  // return path.
  expect(await signIn(services, { identity: 'test-1', returnPath: '//' })).toHaveProperty('wechatPending')
  // A sign-in on its way to the desktop path isn't asked, although the question is still open
  // until the dismissal below.
  expect(await signIn(services, { identity: 'test-1', returnPath: WECHAT_PATHS.desktop })).not.toHaveProperty(
    'wechatPending',
  )
  await services.call(`${ROUTES.wechat}/dismiss`, { method: 'POST', token: again.token })
  expect(await signIn(services, { identity: 'test-1' })).not.toHaveProperty('wechatPending')
  // 'new' makes a second identity here, which must not end up in the first one's account.
  expect((await signIn(services)).user.id).not.toBe(first.user.id)
})

test('whoever has no password learns how to set one, which takes a contact that a code can reach', async () => {
  const services = await start()
  const { token } = await signIn(services)
  // The account came from WeChat and has neither a password nor a phone, so the refusal names the
  // missing phone and not a wrong current password.
  const body = { currentPassword: 'Before-1234', newPassword: 'After-1234' }
  expect(await services.outcome(ROUTES.password, { method: 'PUT', token, body })).toBe('400 PASSWORD_NEEDS_PHONE')
})

test('a callback works once, in the browser that began, for ten minutes', async () => {
  const services = await start()
  const { path, query, cookie } = await authorize(services)
  expect(path).toBe(WECHAT_PATHS.callback)
  const callBack = (asking: object, changed = query) => services.outcome(ROUTES.wechatCallback + changed, asking)
  // The three refused tries come first on purpose: the same query must still work afterwards, so a
  // refusal doesn't use it up.
  expect(await callBack({})).toBe(OVER)
  expect(await callBack({ cookie: 'kestrune_sign_in_browser=other' })).toBe(OVER)
  // Puts an x before the state's value, while the cookie is the right one.
  expect(await callBack({ cookie }, query.replace('state=', 'state=x'))).toBe(OVER)
  expect(await callBack({ cookie })).toBe('ok')
  expect(await callBack({ cookie })).toBe(OVER)
  // This one is never used before the clock moves, so only its age can be the reason for the
  // refusal: 11 minutes against the ten allowed.
  const late = await authorize(services)
  services.skipTime(11 * MINUTE_MS)
  expect(await callBack({ cookie: late.cookie }, late.query)).toBe(OVER)
})

/**
 * Links in three steps: the trip to the test page, the callback for a signed-in user, and a POST
 * that completes it. Returns the outcome of the last, so callers can expect either 'ok' or a
 * conflict.
 */
async function link(services: TestServices, { token }: TestAccount, identity: string) {
  const { query, cookie } = await authorize(services, { identity, token })
  // The callback that signs in must refuse a trip begun for linking, or it would open a session
  // instead. The refusal leaves the trip usable, since the next line succeeds with the same query
  // and cookie.
  expect(await services.outcome(ROUTES.wechatCallback + query, { cookie })).toBe(OVER)
  await services.call(`${ROUTES.wechat}/link/callback${query}`, { cookie, token })
  return services.outcome(`${ROUTES.wechat}/link`, { method: 'POST', token })
}

test('an identity has one account, and an account one identity', async () => {
  const services = await start()
  const [ada, bob] = [await services.register(), await services.register()]
  expect(await link(services, ada, 'new')).toBe('ok')
  // The 'new' of the line before became 'test-1', and signing in with it now opens Ada's account
  // instead of registering one.
  expect((await signIn(services, { identity: 'test-1' })).user.id).toBe(ada.id)
  // Two different conflicts share one code: here the identity already belongs to Ada, and below
  // Ada already has another identity.
  expect(await link(services, bob, 'test-1')).toBe('409 WECHAT_ALREADY_BOUND')
  expect(await link(services, ada, 'new')).toBe('409 WECHAT_ALREADY_BOUND')
})

test('a claimed account takes over what it lacks, and the placeholder ends', async () => {
  const services = await start()
  const ada = await services.register()
  const { token, user } = await signIn(services)
  const [own, theirs] = [services.operations.documentsOf(ada.id), services.operations.documentsOf(user.id)]
  // Both accounts have the key 'both', and only the placeholder has 'new'. Notes are of a kind
  // that isn't joined, so Ada's 'mine' has to stay and only 'new' moves over.
  own.put('note', 'both', 'mine')
  for (const key of ['both', 'new']) theirs.put('note', key, 'placeholder')
  // Sealed for the placeholder's id. The same handle has to open for Ada's id after the claim.
  const handle = services.operations.alerts.secrets.seal(user.id, 'webhook secret')

  // The placeholder's identity follows the official account before the claim, so that the test can
  // see the following pass to Ada.
  const { qrCodeUrl } = await services.call<WechatSubscribeReply>(`${ROUTES.wechatOfficial}/subscribe-qr`, { token })
  await fetch(`${qrCodeUrl}&identity=test-1`)

  const claim = (password: string) =>
    services.ask(`${ROUTES.wechat}/claim-existing`, { token, body: { account: ada.username, password } })
  // A wrong password ends nothing: the same placeholder session makes the next claim, which
  // succeeds.
  expect((await claim('wrong-1234')).status).toBe(401)
  const reply = (await (await claim(ada.password)).json()) as { data: SessionReply }
  expect(reply.data.user).toMatchObject({ id: ada.id, wechatBound: true })
  expect(own.list('note').map(({ body }) => body)).toEqual(['mine', 'placeholder'])
  expect(services.operations.alerts.secrets.open(ada.id, handle)).toBe('webhook secret')
  expect(services.operations.wechat!.isFollowedBy(ada.id)).toBe(true)
  // `moveAccount` ends the placeholder's sessions with this code, so the old token is refused by
  // name.
  expect(await services.outcome(ROUTES.me, { token })).toBe('401 SESSION_REVOKED')
  expect(await signIn(services, { identity: 'test-1' })).toMatchObject({ user: { id: ada.id } })

  // Another new identity with a placeholder of its own. Ada is linked by now, so her right
  // password doesn't help, and the refused claim must leave this second session working.
  const second = await signIn(services)
  const body = { account: ada.username, password: ada.password }
  const refused = await services.outcome(`${ROUTES.wechat}/claim-existing`, { token: second.token, body })
  expect(refused).toBe('409 WECHAT_ALREADY_BOUND')
  expect(await services.outcome(ROUTES.me, { token: second.token })).toBe('ok')
})

test('a claimed account takes over drawings and lists of things that it has too, but no settings', async () => {
  const services = await start()
  const { operations } = services
  const [own, theirs] = [await services.register(), await services.register()]
  const idsOf = (...ids: string[]) => ids.map((id) => ({ id }))
  const accounts = [own, theirs].map(({ id }) => operations.documentsOf(id))
  // Index 0 is the account that stays and index 1 the one that is given up, so the number in each
  // name tells where a value came from.
  for (const [index, docs] of accounts.entries()) {
    docs.put('drawings', 'AAPL', idsOf('line of both', `line ${index}`))
    docs.put('store', 'watchlistGroups', { __data: idsOf(`group ${index}`), __updatedAt: index })
    // The other account's indicators carry the later time, 1 against 0, and still lose: settings
    // aren't joined, whichever is newer.
    docs.put('store', 'indicators', { __data: idsOf(`indicator ${index}`), __updatedAt: index })
    const groupIds = [`group ${index}`]
    // Both lists have the symbol BOTH under different names and groups. The joined entry keeps the
    // name 'BOTH 0' and gets both groups.
    const entries = ['BOTH', `OWN${index}`].map((symbol) => ({ symbol, stockName: `${symbol} ${index}`, groupIds }))
    docs.put('watchlist', 'list', { entries, hasRemoved: false })
  }
  operations.database.transaction(() => moveAccount(operations, theirs.id, own.id))
  const bodyOf = (kind: string, key: string) => accounts[0]!.get(kind, key)!.body
  // Compares the listed fields only, so `__updatedAt` may be anything, but arrays must have
  // exactly these lengths: 'line of both' may appear once, not twice.
  expect({
    drawings: bodyOf('drawings', 'AAPL'),
    groups: bodyOf('store', 'watchlistGroups'),
    indicators: bodyOf('store', 'indicators'),
    watchlist: bodyOf('watchlist', 'list'),
  }).toMatchObject({
    drawings: idsOf('line of both', 'line 0', 'line 1'),
    groups: { __data: idsOf('group 0', 'group 1') },
    indicators: { __data: idsOf('indicator 0') },
    watchlist: {
      entries: [{ stockName: 'BOTH 0', groupIds: ['group 0', 'group 1'] }, { symbol: 'OWN0' }, { symbol: 'OWN1' }],
    },
  })
})

test("a claimed account takes over the other one's reviews of days that both have, and its capital", async () => {
  const services = await start()
  const { operations } = services
  const [own, theirs] = [await services.register(), await services.register()]
  const accounts = [own, theirs].map(({ id }) => operations.documentsOf(id))
  const day = 'CN:2026-03-02'
  for (const [index, docs] of accounts.entries()) {
    // The account that stays has snapshot 1 and the other one snapshot 2, of the same day.
    const version = index + 1
    // Both begin with 100. Only one entry can be the initial capital, so the other account's is
    // expected as a deposit of 100.
    docs.put('reviewCapital', INITIAL_CAPITAL_ID, { id: INITIAL_CAPITAL_ID, ts: version, type: 'init', amount: 100 })
    // The day's snapshots stay behind when both accounts have some, so only '1' is expected, and
    // the day must go on pointing at version 1.
    docs.put(`reviewSnapshot:${day}`, String(version), { version })
    // Each part of a day shows a different way to join. Text is joined by line, so 'both' appears
    // once and is followed by 'summary 0' and 'summary 1'. For the holding 'both', the conclusion
    // '0' of the staying account wins. The position is `0 * 50 || null`, thus null, in that
    // account and 50 in the other, so the gap is filled with 50.
    docs.put('reviewDay', day, {
      notes: {
        summary: { text: `both\nsummary ${index}`, series: [] },
        [`note ${index}`]: { text: 'own', series: [] },
      },
      workflow: { ...EMPTY_REVIEW_WORKFLOW, battleMemo: `memo ${index}`, positionPct: index * 50 || null },
      holdingReviews: ['both', `holding ${index}`].map((holdingId) => ({ holdingId, conclusion: `${index}` })),
      session: { currentSnapshotVersion: version },
    })
  }
  operations.database.transaction(() => moveAccount(operations, theirs.id, own.id))
  const [docs] = accounts as [Documents]
  expect({
    day: docs.get('reviewDay', day)!.body,
    snapshots: docs.keys(`reviewSnapshot:${day}`),
    capital: docs.list<CapitalEntry>('reviewCapital').map(({ body: { type, amount } }) => [type, amount]),
  }).toMatchObject({
    day: {
      notes: { summary: { text: 'both\nsummary 0\nsummary 1' }, 'note 0': { text: 'own' }, 'note 1': { text: 'own' } },
      workflow: { battleMemo: 'memo 0\nmemo 1', positionPct: 50 },
      holdingReviews: [
        { holdingId: 'both', conclusion: '0' },
        { holdingId: 'holding 0', conclusion: '0' },
        { holdingId: 'holding 1', conclusion: '1' },
      ],
      session: { currentSnapshotVersion: 1 },
    },
    snapshots: ['1'],
    capital: [
      ['init', 100],
      ['deposit', 100],
    ],
  })
})

test('a relay gives one session, to the device that began it', async () => {
  const services = await start()
  const ada = await services.register()
  // Without a token the call comes from a device that isn't signed in, as when polling and
  // inspecting; confirming passes Ada's.
  const relay = (action: string, body: object, token?: string) =>
    services.call<{ status: string; user?: { id: string } }>(`${ROUTES.wechat}/relay/${action}`, { body, token })
  const begin = () =>
    services.call<{ relayId: string; pollToken: string }>(`${ROUTES.wechat}/relay/create`, { body: {} })
  const { relayId, pollToken } = await begin()
  expect(relayId).toMatch(/^[\w-]{32}$/)
  const poll = () => relay('poll', { relayId, pollToken })
  expect(await poll()).toEqual({ status: 'pending' })
  const reference = relayId
  await relay('confirm', { reference }, ada.token)
  // The first answer is final, even when the same user repeats it.
  await expect(relay('confirm', { reference }, ada.token)).rejects.toThrow('WECHAT_RELAY_USED')
  // A wrong poll token learns only 'expired', even though the relay is confirmed, and doesn't
  // spoil it for the device that began: the next poll gets the session.
  expect(await relay('poll', { relayId, pollToken: 'guessed' })).toEqual({ status: 'expired' })
  expect(await poll()).toMatchObject({ status: 'confirmed', user: { id: ada.id } })
  // Handing out the session used up the poll token.
  expect(await poll()).toEqual({ status: 'expired' })

  const late = await begin()
  // One minute more than the five that a relay lives. Confirming it then fails, while inspecting
  // still answers, with the status 'expired'.
  services.skipTime(6 * MINUTE_MS)
  await expect(relay('confirm', { reference: late.relayId }, ada.token)).rejects.toThrow()
  expect(await relay('inspect', { reference: late.relayId })).toMatchObject({ status: 'expired' })
})

test('whoever follows the official account receives messages there', async () => {
  const services = await start()
  const { token } = await services.register()
  const status = () => services.call(`${ROUTES.wechatOfficial}/subscribe-status`, { token })
  const send = () => services.call(`${ROUTES.wechatOfficial}/messages`, { token, body: { content: 'AAPL <b>200</b>' } })
  // The array's calls run one after the other. Sending to somebody who doesn't follow is no
  // failure; it only reports that nothing was delivered.
  expect([await status(), await send()]).toEqual([{ subscribed: false }, { delivered: false }])
  const { qrCodeUrl } = await services.call<WechatSubscribeReply>(`${ROUTES.wechatOfficial}/subscribe-qr`, { token })
  const page = await fetch(`${qrCodeUrl}&identity=new`)
  expect([await status(), await send()]).toEqual([{ subscribed: true }, { delivered: true }])
  // The page is fetched again, now that a message has been sent. It shows the message with its
  // markup escaped, so the tags appear as text.
  expect(await (await fetch(page.url)).text()).toContain('AAPL &lt;b&gt;200&lt;/b&gt;')
})

test.each([{}, { wechat: false }])('without the setting nobody signs in with WeChat', async () => {
  const services = await startTestServices()
  const paths = [`${ROUTES.wechat}/authorize`, ROUTES.wechatCallback, `${ROUTES.wechatOfficial}/subscribe-status`]
  // These calls carry no session, yet even the route for signed-in users answers 501 and not 401.
  for (const path of paths) expect(await services.outcome(path)).toBe('501 WECHAT_UNAVAILABLE')
  expect((await fetch(`${services.pageOrigin}/test-sign-in/?identity=new`)).ok).toBe(false)
  const social = [ROUTES.loginNonce, `${ROUTES.login}/google`, `${ROUTES.login}/apple`]
  for (const path of social) {
    expect(await services.outcome(path, { body: { idToken: 'x', nonce: 'y' } })).toBe('501 SOCIAL_LOGIN_UNAVAILABLE')
  }
})

/**
 * Starts services that accept Google tokens for 'our-client', and returns helpers to make such
 * tokens and sign in with them. Two key pairs are made, but the service learns only the public key
 * of `own`, so whatever `stranger` signs must fail.
 */
async function startWithGoogle() {
  const [own, stranger] = [await generateKeyPair('RS256'), await generateKeyPair('RS256')]
  const services = await startTestServices({ signInMethods: { wechat: false, google: { clientId: 'our-client' } } })
  const publicKey = { ...(await exportJWK(own.publicKey)), alg: 'RS256' }
  let areKeysReachable = true
  // Looks at the flag on each call, so `cutOff` works in the middle of a test, without another
  // restart.
  const readKey = () => (areKeysReachable ? Promise.resolve(publicKey) : Promise.reject(new Error('offline')))
  services.surroundings.identityKeys = { google: readKey, apple: readKey }
  await services.restart()
  const requestNonce = async () => (await services.call<{ nonce: string }>(ROUTES.loginNonce, { method: 'POST' })).nonce
  // `change` is spread last and can therefore replace any claim, such as `aud` or `sub`, while the
  // rest of the token stays valid.
  const tokenFor = (nonce: string, change: object = {}, key = own.privateKey) =>
    new SignJWT({ iss: 'https://accounts.google.com', aud: 'our-client', sub: 'g-1', nonce, ...change })
      .setProtectedHeader({ alg: 'RS256' })
      .setExpirationTime('5m')
      .sign(key)
  // Leaving the consents out sends the current versions; a test that wants none passes an empty
  // object, since undefined would bring the default back.
  const enter = (idToken: string, nonce: string, legalConsents: object | undefined = VERSIONS) =>
    services.ask(`${ROUTES.login}/google`, { body: { idToken, nonce, legalConsents } })
  const outcome = async (...given: Parameters<typeof enter>) => {
    const reply = (await (await enter(...given)).json()) as { error?: { code: string } }
    return reply.error?.code ?? 'ok'
  }
  const cutOff = () => (areKeysReachable = false)
  return { services, requestNonce, tokenFor, enter, outcome, stranger: stranger.privateKey, cutOff }
}

test('a newcomer agrees first, with the same token, which is then used up', async () => {
  const { requestNonce, tokenFor, outcome } = await startWithGoogle()
  const nonce = await requestNonce()
  const token = await tokenFor(nonce)
  // The refusal for missing consent must not use up the nonce, or the newcomer would have to go
  // back to Google after agreeing.
  expect(await outcome(token, nonce, {})).toBe('LEGAL_CONSENT_REQUIRED')
  expect(await outcome(token, nonce)).toBe('ok')
  expect(await outcome(token, nonce)).toBe('SOCIAL_TOKEN_INVALID')
})

test('a token that is not ours, or whose keys cannot be had, signs nobody in', async () => {
  const { requestNonce, tokenFor, outcome, stranger, cutOff } = await startWithGoogle()
  const nonce = await requestNonce()
  // Each token is wrong in its own way, so every check has to work by itself. All are sent with a
  // nonce that the service did issue.
  const tokens = {
    anotherKey: await tokenFor(nonce, {}, stranger),
    anotherClient: await tokenFor(nonce, { aud: 'their-client' }),
    anotherProvider: await tokenFor(nonce, { iss: 'https://appleid.apple.com' }),
    anotherNonce: await tokenFor('invented'),
    unsigned: `${btoa('{"alg":"none"}')}.${btoa('{"sub":"g-1"}')}.`,
  }
  for (const [name, token] of Object.entries(tokens)) {
    // The name is part of the compared object, so a failure tells which token got through.
    expect({ [name]: await outcome(token, nonce) }).toEqual({ [name]: 'SOCIAL_TOKEN_INVALID' })
  }
  // Here token and request agree on the nonce, but the service never issued it.
  expect(await outcome(await tokenFor('invented'), 'invented')).toBe('SOCIAL_TOKEN_INVALID')
  cutOff()
  // This token is a good one. Its distinct code tells keys that can't be had from a token that is
  // refused.
  expect(await outcome(await tokenFor(nonce), nonce)).toBe('SOCIAL_KEYS_UNAVAILABLE')
})

test('an address in a token never opens the account that has it', async () => {
  const { services, requestNonce, tokenFor, enter } = await startWithGoogle()
  const ada = await services.register()
  // Takes a new nonce every time, because a successful sign-in uses it up.
  const open = async (claims: object) => {
    const nonce = await requestNonce()
    return ((await (await enter(await tokenFor(nonce, claims), nonce)).json()) as { data: SessionReply }).data.user
  }
  // Even a verified address doesn't lead to Ada's account. A separate one is made, without the
  // address, as that is taken.
  const taken = await open({ sub: 'g-1', email: ada.email, email_verified: true })
  expect(taken.id).not.toBe(ada.id)
  expect(taken).not.toHaveProperty('email')
  expect(await open({ sub: 'g-2', email: 'free@kestrune.example', email_verified: true })).toHaveProperty('email')
  // Without `email_verified` the address isn't kept, although nobody else has it.
  expect(await open({ sub: 'g-3', email: 'unproved@kestrune.example' })).not.toHaveProperty('email')
  // The subject alone finds the account again; this token has no address at all.
  expect((await open({ sub: 'g-1' })).id).toBe(taken.id)
})
