/*
 * Tests the ways into an account through the routes: registration, password, code, hand-off and
 * the account offered at the first start. Each case fills in a valid form or requests a real code,
 * then changes one thing, so the expected failure has a single cause. Requests sent together check
 * that a code, captcha or name serves only one of them, and moved time checks the limits and
 * expiries. The last test reads the data folder itself, to see what the services leave on disk.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { LEGAL_CONSENT_VERSIONS, type SessionReply } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { offerFirstAccount } from './firstAccount.ts'

const PHONE = '13800138000'
const WRONG_CODE = '400 VERIFICATION_CODE_INVALID'

/**
 * Gives a code that is certainly wrong: "000000" becomes "000001", and every other code becomes
 * "000000".
 */
const otherThan = (code: string) => (code === '000000' ? '000001' : '000000')

test('an account is found by name or number, however they are spelled, and outlives a restart', async () => {
  const services = await startTestServices()
  // The number has a country code and spaces, and the name has spaces around it. Both must be
  // brought into one spelling before they are stored.
  const form = { ...(await services.fillRegistration({ phone: '+86 138 0013 8000' })), username: ' Ada ' }
  const { user } = await services.call<SessionReply>(ROUTES.registerByPhone, { body: form })
  expect(user).toMatchObject({ username: 'Ada', phone: PHONE })
  // This account has no email, and the reply must leave such a field out instead of sending null.
  expect(Object.values(user)).not.toContain(null)

  await services.restart()
  // Signing in ignores case and outer spaces in the name, and takes the number in the same field.
  for (const username of ['ADA ', PHONE]) expect((await services.signIn({ ...form, username })).id).toBe(user.id)
  expect(await services.call(`${ROUTES.checkUsername}?username=aDa`)).toEqual({ available: false })
  expect(await services.call(`${ROUTES.checkUsername}?username=bob`)).toEqual({ available: true })
})

// Each row spoils one field of a form that would otherwise succeed. The other email address fails
// by its code, which was sent to the form's own address. An undefined `captchaId` vanishes when
// the body becomes JSON, so that row stands for a missing field.
test.each([
  { change: { email: PHONE }, outcome: '400 CONTACT_INVALID' },
  { change: { email: 'other@kestrune.example' }, outcome: WRONG_CODE },
  { change: { username: PHONE }, outcome: '400 USERNAME_INVALID' },
  { change: { password: 'nodigitshere', confirmPassword: 'nodigitshere' }, outcome: '400 PASSWORD_INVALID' },
  { change: { confirmPassword: 'another-1' }, outcome: '400 PASSWORD_MISMATCH' },
  { change: { legalConsents: { TERMS_OF_SERVICE: 'old' } }, outcome: '400 LEGAL_CONSENT_REQUIRED' },
  { change: { captchaId: 'invented' }, outcome: '400 CAPTCHA_REQUIRED' },
  { change: { captchaId: undefined }, outcome: '400 CAPTCHA_REQUIRED' },
])('a registration with $change fails with $outcome', async ({ change, outcome }) => {
  const services = await startTestServices()
  const body = { ...(await services.fillRegistration()), ...change }
  expect(await services.outcome(ROUTES.registerByEmail, { body })).toBe(outcome)
  // A refused registration must leave no account behind.
  expect(services.operations.users.isEmpty).toBe(true)
})

// The loser's failure shows which step stops it. With a shared code and email that is the code,
// because `register` uses it up before it creates the user, so the loser never gets as far as the
// taken address.
test.each([
  { shared: ['code', 'email'], loser: WRONG_CODE },
  { shared: ['captchaId'], loser: '400 CAPTCHA_REQUIRED' },
  { shared: ['username'], loser: '409 USERNAME_TAKEN' },
])('of two registrations at once with the same $shared, one wins', async ({ shared, loser }) => {
  const services = await startTestServices()
  // Two complete forms, each good by itself. Only the shared fields are then copied from the first
  // into the second, so nothing else can clash.
  const [first, second] = [await services.fillRegistration(), await services.fillRegistration()]
  const copied = Object.fromEntries(Object.entries(first).filter(([field]) => shared.includes(field)))
  const register = (body: object) => services.outcome(ROUTES.registerByEmail, { body })
  // Sorting puts the failure first, as digits come before letters, whichever request won.
  expect((await Promise.all([first, { ...second, ...copied }].map(register))).sort()).toEqual([loser, 'ok'])
})

test('a taken address is told only to somebody with its code, and that code survives the refusal', async () => {
  const services = await startTestServices()
  const { email } = await services.register()
  // Upper case still means the same address, so this form is for the account that exists.
  const guessed = await services.fillRegistration({ email: email.toUpperCase() })
  // Without the right code the reply speaks only of the code, and does not give away that the
  // address is taken.
  expect(await services.outcome(ROUTES.registerByEmail, { body: { ...guessed, code: '' } })).toBe(WRONG_CODE)
  // A new form is needed, since the failed attempt used up its captcha before the code was
  // checked.
  const body = await services.fillRegistration({ email })
  expect(await services.outcome(ROUTES.registerByEmail, { body })).toBe('409 EMAIL_ALREADY_REGISTERED')
  // The code was used in the same transaction that failed on the taken address, so its use was
  // undone and it still verifies.
  await services.call(ROUTES.verifyCode, { body: { target: email, purpose: 'register', code: body.code } })
})

test('a code sign-in of an unknown number asks for consent, and the same code then creates the account', async () => {
  const services = await startTestServices()
  const body = { account: PHONE, code: await services.requestCode(PHONE, 'login') }
  // The consents are read before the code is used, so this refusal costs the user no second code.
  expect(await services.outcome(ROUTES.loginWithCode, { body })).toBe('400 LEGAL_CONSENT_REQUIRED')
  const agreed = { ...body, legalConsents: LEGAL_CONSENT_VERSIONS }
  const { user } = await services.call<SessionReply>(ROUTES.loginWithCode, { body: agreed })
  // The account exists now, but the code was used up by creating it.
  expect(await services.outcome(ROUTES.loginWithCode, { body: agreed })).toBe(WRONG_CODE)

  const again = { account: PHONE, code: await services.requestCode(PHONE, 'login') }
  expect(await services.call(ROUTES.loginWithCode, { body: again })).toMatchObject({ user })
  // An account created by code has no password hash, and an empty password must not pass for that.
  const withoutPassword = { account: PHONE, password: '' }
  expect(await services.outcome(ROUTES.login, { body: withoutPassword })).toBe('401 INVALID_CREDENTIALS')
})

// A code allows five tries, and the right one counts too. After four wrong tries the right code is
// the fifth and works; after five it is the sixth and fails. At exactly five minutes a code is
// already too old.
test.each([
  { name: 'at its fifth try', wrongTries: 4, outcome: 'ok' },
  { name: 'at its sixth try', wrongTries: 5, outcome: WRONG_CODE },
  { name: 'after five minutes', laterMs: 5 * MINUTE_MS, outcome: WRONG_CODE },
  { name: 'sent for another purpose', purpose: 'verify_contact', outcome: WRONG_CODE },
])('the right code $name: $outcome', async ({ wrongTries = 0, laterMs = 0, purpose = 'login', outcome }) => {
  // The defaults let each row name only what differs from a sign-in that works.
  const services = await startTestServices()
  const code = await services.requestCode(PHONE, purpose)
  const signIn = (typed: string) =>
    services.outcome(ROUTES.loginWithCode, {
      body: { account: PHONE, code: typed, legalConsents: LEGAL_CONSENT_VERSIONS },
    })
  for (let i = 0; i < wrongTries; i++) expect(await signIn(otherThan(code))).toBe(WRONG_CODE)
  services.skipTime(laterMs)
  expect(await signIn(code)).toBe(outcome)
})

test('a number gets ten codes in half an hour, whatever they are for', async () => {
  const services = await startTestServices()
  for (let i = 0; i < 10; i++) await services.requestCode(PHONE, 'login')
  services.skipTime(29 * MINUTE_MS)
  // Still refused after 29 minutes although the purpose is another one, because codes are counted
  // for the number alone.
  await expect(services.requestCode(PHONE, 'reset_password')).rejects.toThrow('TOO_MANY_ATTEMPTS')
  // Makes it thirty minutes since the ten codes, when they stop counting.
  services.skipTime(MINUTE_MS)
  await services.requestCode(PHONE, 'login')
})

test('twenty wrong passwords at once get ten tries, for a known and an unknown account alike', async () => {
  const services = await startTestServices()
  const account = await services.register()
  // The unknown name must show the same pattern, or the limit would tell which accounts exist.
  for (const name of [account.username, 'nobody']) {
    const guess = () => services.outcome(ROUTES.login, { body: { account: name, password: 'wrong-123' } })
    // All twenty are sent before any is answered. Ten still get no verdict on their password, so
    // the limit must count a try before its result is known.
    expect((await Promise.all(Array.from({ length: 20 }, guess))).sort()).toEqual([
      ...Array(10).fill('401 INVALID_CREDENTIALS'),
      ...Array(10).fill('429 TOO_MANY_ATTEMPTS'),
    ])
  }
  // The address leads to the same account as the name, and attempts count for the account. So even
  // the right password is refused here, with the time left to wait.
  const byAddress = await services.ask(ROUTES.login, { body: { account: account.email, password: account.password } })
  const { retryAfterMs } = (await byAddress.json()) as { retryAfterMs: number }
  services.skipTime(retryAfterMs)
  // A right password is no guess, so it never adds up.
  for (let count = 0; count <= 10; count++) await services.signIn(account)
})

test.each([
  {
    client: 'a browser',
    clientType: 'web' as const,
    // Joins the name and value of every cookie in the reply, as a browser would send them back.
    marksOf: (signedIn: Response) => ({
      cookie: signedIn.headers
        .getSetCookie()
        .map((cookie) => cookie.split(';')[0])
        .join('; '),
    }),
  },
  {
    client: 'an app, which sends no cookies,',
    clientType: 'desktop' as const,
    // An app gets its marks in the reply's body and returns them in a header.
    marksOf: async (signedIn: Response) => {
      const { data } = (await signedIn.json()) as { data: SessionReply }
      return { headers: { [OPERATIONS_HEADERS.browserMarks]: data.browserMarks! } }
    },
  },
])('whoever has signed in with $client before gets in there, whatever strangers try', async (sample) => {
  const { clientType, marksOf } = sample
  const services = await startTestServices()
  const { username, email, password, id } = await services.register()
  const signedIn = await services.ask(ROUTES.login, { body: { account: username, password }, clientType })
  // Whatever the client kept from its first sign-in goes along with each request that the owner
  // makes. Requests without it count as a stranger's.
  const own = { clientType, ...(await marksOf(signedIn)) }
  const typed = { account: username, password }
  const ask = (path: string, sending: object) => services.outcome(path, sending)
  const codeFor = { target: email, purpose: 'login' }
  // Eleven rounds go one past the limit of ten, for password guesses and for codes sent.
  for (let i = 0; i < 11; i++) {
    await ask(ROUTES.login, { body: { account: username, password: 'guess-123' } })
    await ask(ROUTES.sendCode, { body: codeFor })
  }
  // The four requests run in this order, one after the other. The owner gets in although the
  // stranger before was refused, so the two are counted apart.
  expect({
    stranger: await ask(ROUTES.login, { body: typed }),
    owner: await ask(ROUTES.login, { body: typed, ...own }),
    strangersCode: await ask(ROUTES.sendCode, { body: codeFor }),
    ownersCode: await ask(ROUTES.sendCode, { body: codeFor, ...own }),
  }).toEqual({
    stranger: '429 TOO_MANY_ATTEMPTS',
    owner: 'ok',
    strangersCode: '429 TOO_MANY_ATTEMPTS',
    ownersCode: 'ok',
  })

  // The last code sent is the owner's, as the stranger's request for one was refused.
  const code = services.lastCode(email)
  // Five wrong tries would spoil a code for the person who makes them. Made by a stranger, they
  // leave the owner's code good.
  for (let i = 0; i < 5; i++) await ask(ROUTES.loginWithCode, { body: { account: email, code: otherThan(code) } })
  const { user } = await services.call<SessionReply>(ROUTES.loginWithCode, { body: { account: email, code }, ...own })
  expect(user.id).toBe(id)

  // The browser's own attempts are as few as a stranger's.
  const guess = () => ask(ROUTES.login, { body: { account: username, password: 'guess-123' }, ...own })
  // The owner's successful sign-in cleared the earlier count, so ten guesses are admitted and the
  // eleventh is refused. After sorting, the 429 stands last.
  expect((await Promise.all(Array.from({ length: 11 }, guess))).sort().at(-1)).toBe('429 TOO_MANY_ATTEMPTS')
})

test.each([
  { path: `${ROUTES.login}/google`, body: { idToken: 'x' }, outcome: '501 SOCIAL_LOGIN_UNAVAILABLE' },
  { path: `${ROUTES.wechat}/authorize`, outcome: '501 WECHAT_UNAVAILABLE' },
  { path: '/api/v1/users/register', body: { username: 'ada' }, outcome: '404 NOT_FOUND' },
])('$path lets nobody in', async ({ path, body, outcome }) => {
  expect(await (await startTestServices()).outcome(path, { body })).toBe(outcome)
})

test('the first start offers an account with a password and a link, and later starts only its address', async () => {
  const services = await startTestServices()
  const offer = async () => (await offerFirstAccount(services.operations, 'http://page')).join('\n')
  const first = await offer()
  // Picks the name, the password and the hand-off token out of the printed text; `[^]+` also runs
  // across line breaks. If the text doesn't match, the empty defaults make the password check
  // below fail.
  const [, username = '', password = '', token] = /name: (\S+)\s+Password: +(\S+)[^]+#handoff=(\S+)/.exec(first) ?? []
  expect(validatePassword(password).valid).toBe(true)
  const { user } = await services.signIn({ username, password })

  // This link outlives the one-minute hand-offs of a running session: it still works after 14
  // minutes, but only once.
  services.skipTime(14 * MINUTE_MS)
  const exchange = () => services.outcome(ROUTES.ssoExchange, { method: 'POST', token })
  expect([await exchange(), await exchange()]).toEqual(['ok', '401 HANDOFF_INVALID'])
  await services.restart()
  // A later start prints just the last line of the first offer, which contains the account's email
  // address and no credentials.
  expect(await offer()).toBe(first.split('\n').at(-1))
  expect(await offer()).toContain(user.email)
})

test('the data folder is private, and holds no password, cookie or token in the clear', async () => {
  const services = await startTestServices()
  const { password, token, refreshToken, username } = await services.register()
  const { cookie } = await services.signIn({ username, password }, 'web')
  const handoff = await services.call<{ token: string }>(ROUTES.ssoHandoff, { method: 'POST', token })
  // Plays somebody who types the password into the account field. Failed attempts are counted by
  // account name, so that text must not reach the disk in the clear either.
  await services.outcome(ROUTES.login, { body: { account: password, password: username } })

  const { dataFolder } = services.settings
  // The prefix also catches the files that SQLite may keep beside the database, where recent
  // writes can still be.
  const files = readdirSync(dataFolder).filter((file) => file.startsWith('operations.db'))
  // Latin-1 turns every byte into one character, so binary files can be searched as text.
  const stored = files.map((file) => readFileSync(join(dataFolder, file), 'latin1')).join()
  // Shows that the search can find stored text at all. Otherwise the empty result below would
  // prove nothing.
  expect(stored).toContain(username)
  // Takes what follows the last dot, which for an access token is its signature. A secret without
  // a dot is searched for whole.
  const secrets = [password, token, refreshToken!, cookie, handoff.token].map((secret) => secret.split('.').at(-1)!)
  expect(secrets.filter((secret) => stored.includes(secret))).toEqual([])
  // The mask drops the bits for the file type. What remains, 0o700, gives access to the owner
  // alone.
  expect(statSync(dataFolder).mode & 0o777).toBe(0o700)
})
