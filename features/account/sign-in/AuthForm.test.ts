/*
 * Runs `AuthForm` and its request functions against a service, without rendering anything.
 * `openForm` puts a form into a given view, the request functions act on it, and the tests read
 * the outcome from the form's state and from the routes that the page recorded. The first tables
 * cover how a refusal finds its field. The last block crosses each way to sign in with a dialog
 * left open or closed, to check that the purpose given to `requestLogin` runs once or not at all.
 */
import { describe, expect, test, vi } from 'vitest'
import { MESSAGES } from '#local-services/operations/api/messages.ts'
import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, success } from '#services/page.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { leaveLogin, requestLogin } from '#features/account/requestLogin.ts'
import { loginWithSocial } from '#services/auth/actions/accountActions.ts'
import { pollWechatRelayLogin } from '#services/auth/actions/wechatActions.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { classifyAuthError, type AuthField, type AuthLayout, type AuthValues } from './authFields.ts'
import { AuthForm, type AuthView } from './AuthForm.ts'
import { requestVerificationCode, showRefusal, submitCodeLogin, submitPasswordLogin } from './authRequests.ts'
import { submitRegistration } from './registration.ts'

const world = useRealService()
const PROFILE = { username: 'newcomer', password: 'secret-123', confirmPassword: 'secret-123', terms: true }

async function openForm(layout: AuthLayout, view: AuthView, values: Partial<AuthValues>) {
  const page = await world.openPage()
  const form = new AuthForm(layout)
  form.turnTo(view)
  // The values come after `turnTo`, which blanks the passwords and the code whenever the mode
  // changes. Set earlier, the `secret-123` of a registration would be gone.
  form.set({ values: { ...form.state.values, ...values } })
  // A stand-still countdown: `start` sets it to 60 and nothing lowers it, so within a test the
  // wait for a new code never ends.
  const countdown = { remaining: 0, start: () => void (countdown.remaining = 60) }
  return { page, form, countdown }
}

/** Stands at the last step with the slider solved. */
async function reachProfile(account: string, values: Partial<AuthValues> = {}) {
  const opened = await openForm(
    'stepped',
    { mode: 'register', contactKind: 'email' },
    { ...PROFILE, account, ...values },
  )
  const { form, countdown } = opened
  // The first submit has a code sent, which can only then be read from the service. The other two
  // lead through the code step to the end of the profile step.
  await submitRegistration(form, countdown)
  form.edit('verifyCode', world.service.lastCode(account))
  await submitRegistration(form, countdown)
  await submitRegistration(form, countdown)
  // `solveChallenge` does nothing while there is no challenge. The stepped layout doesn't load one
  // in `turnTo`, so the submits have to come first.
  form.solveChallenge(300)
  return opened
}

// Here only the text is known, without an error code, and it may be in Chinese or English. A text
// that fits no field, such as "Too many attempts", gives undefined.
test.each([
  ['请完成滑块验证码', { slider: true }],
  ['The Verification Code is wrong', { field: 'verifyCode', step: 'code' }],
  ['该手机号已被注册', { field: 'account', step: 'contact', isRegistered: true }],
  ['Wrong password or username', { field: 'username', step: 'profile' }],
  ['两次输入的密码不一致', { field: 'confirmPassword', step: 'profile' }],
  ['账号或密码不正确', { field: 'password', step: 'profile' }],
  ['Too many attempts', undefined],
])('the refusal "%s" belongs to %o', (text, place) => {
  expect(classifyAuthError({ error: text })).toEqual(place)
})

const AT_PROFILE: AuthView = { mode: 'register', step: 'profile' }
const BY_CODE: AuthView = { loginMethod: 'code' }

// One code can belong to different fields: `PASSWORD_INVALID` marks `newPassword` when a password
// is reset, but `password` in a registration.
test.each<[OperationsErrorCode, AuthView, AuthField]>([
  ['INVALID_CREDENTIALS', {}, 'password'],
  ['VERIFICATION_CODE_INVALID', BY_CODE, 'verifyCode'],
  ['CONTACT_INVALID', BY_CODE, 'account'],
  ['ACCOUNT_NOT_FOUND', { mode: 'forgot' }, 'account'],
  ['PASSWORD_INVALID', { mode: 'forgot' }, 'newPassword'],
  ['PASSWORD_INVALID', AT_PROFILE, 'password'],
  ['PASSWORD_MISMATCH', AT_PROFILE, 'confirmPassword'],
  ['USERNAME_INVALID', AT_PROFILE, 'username'],
  ['USERNAME_TAKEN', AT_PROFILE, 'username'],
  ['LEGAL_CONSENT_REQUIRED', AT_PROFILE, 'terms'],
  ['EMAIL_ALREADY_REGISTERED', { mode: 'register' }, 'account'],
  ['PHONE_ALREADY_REGISTERED', { mode: 'register' }, 'account'],
])('the refusal %s at %o marks the field "%s" in every language', async (errorCode, view, field) => {
  const { form } = await openForm('stepped', {}, {})
  // `turnTo` would not do here: a change of mode puts the step back to `contact`, and `AT_PROFILE`
  // would lose its `profile`.
  form.set(view)
  const marked = Object.values(MESSAGES[errorCode]).map((error) => {
    // Each language starts without messages, so that a mark left by the one before can't pass for
    // its own.
    form.set({ messages: {}, formMessage: '' })
    showRefusal(form, { success: false, error, errorCode }, 'configUi.common.loginFailed')
    return form.state.messages
  })
  // The comparison is exact. A text that went to a hidden field would end in `formMessage` and
  // leave `messages` empty, which fails here.
  expect(marked).toEqual(Object.values(MESSAGES[errorCode]).map((error) => ({ [field]: error })))
})

test('a password of blanks is sent, an account of blanks is not', async () => {
  const { page, form } = await openForm('single-page', {}, { account: '  ', password: '  ' })
  await submitPasswordLogin(form)
  // The check writes an entry for each shown field, so a valid one has an empty text rather than
  // no entry.
  expect(form.state.messages).toEqual({ account: 'Enter your account', password: '' })
  form.edit('account', world.ada.username)
  // The second call finds `running` set and returns without a request. The single route also
  // proves that the submit with the blank account sent nothing.
  await Promise.all([submitPasswordLogin(form), submitPasswordLogin(form)])
  expect(page.routes).toEqual(['users/login'])
  expect(form.state.messages.password).toBe('The account or password is incorrect')
})

test('an answer that arrives after the user has turned elsewhere shows nothing there', async () => {
  const { page, form } = await openForm('stepped', {}, { account: world.ada.username, password: 'wrong' })
  // The answer is held before the submit, so that the user can turn away while the request is
  // still under way.
  const gate = page.holdAnswer('users/login')
  const submitted = submitPasswordLogin(form)
  // This raises the form's visit count, after which `isWanted` returns false for the pending
  // request.
  form.turnTo({ mode: 'forgot' })
  gate.release()
  await submitted
  const { messages, formMessage, running } = form.state
  // The refusal is dropped, but `running` is null again all the same. Otherwise the form would
  // accept no further request.
  expect({ messages, formMessage, running }).toEqual({ messages: {}, formMessage: '', running: null })
})

test('a code is sent once for each countdown, and is no good for another account', async () => {
  const { page, form, countdown } = await openForm('single-page', { loginMethod: 'code' }, { account: world.ada.email })
  expect(await requestVerificationCode(form, countdown)).toBe(true)
  // The countdown still stands at 60, so no second request leaves the page.
  expect(await requestVerificationCode(form, countdown)).toBe(false)
  expect(page.routes).toEqual(['users/send-code'])
  form.edit('verifyCode', world.service.lastCode(world.ada.email))
  // Editing the account leaves the typed code in place, so Ada's code is submitted with Bob's
  // address.
  form.edit('account', world.bob.email)
  await submitCodeLogin(form)
  expect(form.state.messages.verifyCode).toBe('The verification code is incorrect or has expired')
})

test('an address that is already registered leads back to the first step, with a fresh challenge', async () => {
  // Bob's address belongs to an existing account, but the steps before the last one let it
  // through. Only the final submit learns of it.
  const { form, countdown } = await reachProfile(world.bob.email)
  await submitRegistration(form, countdown)
  expect(form.state).toMatchObject({
    step: 'contact',
    messages: { account: 'This email address is already registered' },
    registeredAccount: world.bob.email,
    isSliderShown: false,
  })
  // The state has already changed when the submit returns, while the new challenge may still be
  // loading, hence the poll.
  await expect.poll(() => form.state.challenge).not.toBeNull()
  // The getter compares the ids of solution and challenge, so the earlier solution doesn't count
  // for the new one.
  expect(form.solution).toBeUndefined()
})

test('a name that cannot be checked or is taken stops the registration, until it is changed', async () => {
  const { page, form, countdown } = await reachProfile('new@kestrune.example', {
    username: world.ada.username,
    invitationCode: ' K7M2QX ',
  })
  // A check without an answer is not taken as "available": the registration stops with a message
  // for the whole form.
  page.answer('users/check-username', noAnswer)
  await submitRegistration(form, countdown)
  expect(form.state.formMessage).toBe('The username could not be checked. Try again later.')
  // Hands the request on to the service again. The name hasn't changed, so the next submit shows
  // that the failed check was not kept as a result.
  page.answer('users/check-username', (_, pass) => pass())
  await submitRegistration(form, countdown)
  expect(form.state.messages.username).toBe('This username is taken')
  // Neither attempt got as far as the registration itself. The solved slider is therefore still
  // unused, and the submit below needs no new one.
  expect(page.routes).not.toContain('users/register/email')

  form.edit('username', 'somebody-else')
  await submitRegistration(form, countdown)
  expect(page.toasts).toEqual(['Account created'])
  // The blanks around the invitation code are gone: ` K7M2QX ` was entered and `K7M2QX` is sent.
  expect(page.requests.findLast(({ route }) => route === 'users/register/email')?.body).toMatchObject({
    username: 'somebody-else',
    email: 'new@kestrune.example',
    password: PROFILE.password,
    invitationCode: 'K7M2QX',
  })
})

type FormOfTest = Pick<Awaited<ReturnType<typeof openForm>>, 'page' | 'form' | 'countdown'>

/** Returns the session that the service gives for a sign-in that has been proved elsewhere. */
function answerAsElsewhere(page: FormOfTest['page']) {
  const user = { id: world.ada.id, createdAt: '2026-01-02T00:00:00Z' }
  page.answer('users/me', () => success(user))
  return { sessionMode: 'cookie', token: 'access', refreshToken: null, user }
}

/**
 * `open` prepares a form up to the point where one more action signs the user in, and `signIn`
 * does that action. The purpose is set between the two, so `signIn` must be what raises
 * `auth:login`.
 */
const WAYS_IN: Record<string, { open: () => Promise<FormOfTest>; signIn: (opened: FormOfTest) => Promise<unknown> }> = {
  'a password': {
    open: () => openForm('single-page', {}, { account: world.ada.username, password: world.ada.password }),
    signIn: ({ form }) => submitPasswordLogin(form),
  },
  'a code': {
    open: () => openForm('single-page', BY_CODE, { account: world.ada.email }),
    async signIn({ form, countdown }) {
      await requestVerificationCode(form, countdown)
      form.edit('verifyCode', world.service.lastCode(world.ada.email))
      await submitCodeLogin(form)
    },
  },
  'a new account': {
    // A random address and a name taken from the clock, so that a repeated registration doesn't
    // meet an account that already exists.
    open: () => reachProfile(`${crypto.randomUUID()}@kestrune.example`, { username: `u${Date.now()}` }),
    signIn: ({ form, countdown }) => submitRegistration(form, countdown),
  },
  'an account from elsewhere': {
    open: () => openForm('single-page', {}, {}),
    async signIn({ page }) {
      const session = answerAsElsewhere(page)
      page.answer('users/login/google', () => success(session))
      await loginWithSocial({ provider: 'google', idToken: 'id', nonce: 'n' })
      // With a purpose that leads back this does nothing. Without one it opens the account dialog,
      // which is why the test below checks the dialog only where it wasn't closed.
      leaveLogin()
    },
  },
  'WeChat on a phone': {
    open: () => openForm('single-page', {}, {}),
    async signIn({ page }) {
      const session = answerAsElsewhere(page)
      page.answer('oauth/wechat/relay/poll', () => success({ status: 'confirmed', ...session }))
      await pollWechatRelayLogin('relay', 'poll')
    },
  },
}

describe.each(Object.entries(WAYS_IN))('a sign-in with %s', (_name, { open, signIn }) => {
  test.each([
    { what: 'does what it was asked for, once', closes: false, count: 1 },
    { what: 'does nothing of a form that was closed', closes: true, count: 0 },
  ])('$what', async ({ closes, count }) => {
    const opened = await open()
    const wish = vi.fn()
    requestLogin('account', { afterwards: wish })
    // Nobody is signed in yet, so closing the dialog discards the purpose before `auth:login` can
    // pick it up.
    if (closes) useAppStore.getState().setAccountModalVisible(false)
    await signIn(opened)
    // Read after the sign-in, since the wish runs only if the event names the user who is then
    // signed in.
    const namespace = currentUserId()!
    for (const timestamp of [1, 2]) eventBus.emit('auth:user-stores-ready', { namespace, timestamp })
    await new Promise((resolve) => setTimeout(resolve))
    expect(wish).toHaveBeenCalledTimes(count)
    if (!closes) expect(useAppStore.getState().accountModalVisible).toBe(false)

    // A later sign-in without a request of its own must not repeat the wish: the first
    // `auth:login` has emptied the purpose.
    eventBus.emit('auth:login')
    eventBus.emit('auth:user-stores-ready', { namespace, timestamp: 3 })
    await new Promise((resolve) => setTimeout(resolve))
    expect(wish).toHaveBeenCalledTimes(count)
  })
})

test('a text for a field that is not shown becomes the message of the form', async () => {
  const { form } = await openForm('single-page', { loginMethod: 'code' }, {})
  // A sign-in by code shows no password field, so a message there would be invisible.
  form.showMessage('No password is set', 'password')
  expect(form.state).toMatchObject({ formMessage: 'No password is set', messages: {} })
})
