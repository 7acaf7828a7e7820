/*
 * Drives the account actions through an opened test page and a service the tests share, then
 * judges them by the session state, the steps the page recorded and what the service answers to
 * direct calls. The page is opened before an action is called, because the actions work on
 * module-wide state such as the auth store. Tests of overlapping operations park the first one at
 * a gate and start the second while it waits, so their order doesn't depend on timing. Where a
 * test calls `page.load()` and looks at the state again, it checks what a reload brings back.
 */
import { describe, expect, onTestFinished, test } from 'vitest'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { currentAccessToken, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import {
  PAST_TOKEN_EXPIRY_MS,
  sessionState,
  settledAs,
  useRealService,
  whoAmI,
} from '#services/auth/session.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { requestScheduler } from '#services/http/RequestScheduler.ts'
import { createGate, noAnswer, type TestPage } from '#services/page.testing.ts'
import * as actions from './accountActions.ts'

const world = useRealService()
const SHELLS = ['browser', 'desktop', 'phone'] as const
const PASSWORD = 'correct-horse-1'

/**
 * Bus events and identity announcements go into the same `page.steps` as the page's own steps, so
 * one array shows their relative order. What each subscription returns is handed to
 * `onTestFinished`, which ends it with the test.
 */
function noteEvents(page: TestPage): void {
  for (const key of ['auth:login', 'auth:logout', 'kestrune:auth-logout-drawing-flush'] as const) {
    onTestFinished(eventBus.on(key, () => page.steps.push(key)))
  }
  onTestFinished(subscribeAuthIdentityChange((reason) => page.steps.push(`announce ${reason}`)))
}

// The shell's name is part of both email and username, so the three runs don't register the same
// account.
test.each(SHELLS)('in a %s, a person registers, comes back, edits the account and signs out', async (shell) => {
  const page = await world.openPage(shell)
  const email = `${shell}@kestrune.example`
  await actions.sendCode(email, 'register')
  const { captchaId } = await actions.getRegistrationSliderCaptcha()
  const code = world.service.lastCode(email)
  // Verifying leaves the code usable: the same `code` goes into the form below, and the
  // registration still accepts it.
  expect(await actions.verifyContactCode(email, code, 'register')).toEqual({ success: true })
  const form = { username: `小明${shell}`, email, code, password: PASSWORD, confirmPassword: PASSWORD, captchaId }
  expect(await actions.registerByEmail(form)).toEqual({ success: true, isNewUser: true })
  const user = useAuthStore.getState().user!
  expect(await actions.checkUsername(form.username)).toEqual({ available: false })

  // With the access token outdated before the reload, the page has to get its session back by
  // other means than that token.
  world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
  await page.load()
  expect(sessionState()).toEqual(settledAs(user))

  // This time the token runs out while the page is open, so the nickname change has to succeed
  // without a reload or a new sign-in.
  world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
  expect(await actions.updateNickname(' 明 ')).toEqual({ success: true })
  expect(await actions.changePassword(PASSWORD, 'another-one-2')).toEqual({ success: true })
  expect(useAuthStore.getState().user?.nickname).toBe('明')

  // Taken while still signed in, for two uses: the search through storage and log just below, and
  // the last call, which the service must refuse.
  const token = currentAccessToken()!
  const exposed = JSON.stringify([[...page.storage.entries], [...page.tabStorage.entries], page.logged])
  // The code is looked for with its quotes, as a whole JSON string, so that the same digits inside
  // a longer value don't count. The filter keeps what it finds, so a failing run shows which of
  // the three leaked.
  expect([token, PASSWORD, `"${code}"`].filter((secret) => exposed.includes(secret))).toEqual([])

  await actions.logout()
  await page.load()
  expect(sessionState()).toEqual(settledAs(null))
  expect({ cookie: page.cookie, vault: [...page.vault] }).toEqual({ cookie: '', vault: [] })
  // The refusal shows that the session has ended on the service too, and not just on the page.
  expect(await world.service.outcome(ROUTES.me, { token })).toBe('401 SESSION_REVOKED')
})

test('signing in, changing account and signing out each tell the workspace in their order', async () => {
  const { ada, bob } = world
  const page = await world.openPage()
  noteEvents(page)
  const opening = (id: string) => ['announce login', `enter ${id}`, `bind ${id} with identity`, `pipeline ${id}`]

  await actions.login(ada.username, ada.password)
  // `splice(0)` empties the array as it reads it, so the next comparison starts from the steps of
  // the next action.
  expect(page.steps.splice(0)).toEqual([...opening(ada.id), 'auth:login'])
  await actions.login(bob.username, bob.password)
  // A change of account flushes and stops the sync before the new identity is announced. No
  // 'auth:logout' appears, since the former user is replaced and not signed out.
  expect(page.steps.splice(0)).toEqual(['flush', 'stop sync', ...opening(bob.id), 'auth:login'])
  await actions.logout()
  expect(page.steps).toEqual([
    'kestrune:auth-logout-drawing-flush',
    'auth:logout',
    'stop sync',
    'announce logout',
    'stop streams',
    'leave',
  ])
})

test('a code sign-in creates an account only with consent, which can then bind a phone and reset its password', async () => {
  await world.openPage()
  const { service } = world
  const email = 'new@kestrune.example'
  const code = await service.requestCode(email, 'login')
  // The refusal doesn't use up the code: the same one works below once `acceptLegal` is set.
  expect(await actions.loginWithCode(email, code)).toMatchObject({ errorCode: 'LEGAL_CONSENT_REQUIRED' })
  const { captchaId } = await actions.getLoginCaptcha()
  expect(await actions.loginWithCode(email, code, { acceptLegal: true, captchaId, captchaX: 1 })).toEqual({
    success: true,
  })

  // This registration goes straight to the service, so the number gets another owner while the
  // page stays signed in to the new account.
  await service.call(ROUTES.registerByPhone, { body: await service.fillRegistration({ phone: '13800138000' }) })
  const bind = async (phone: string) => actions.bindPhone(phone, await service.requestCode(phone, 'register'))
  expect(await bind('13800138000')).toMatchObject({ error: 'PHONE_ALREADY_BOUND', errorMessage: expect.any(String) })
  expect(await bind('13900139000')).toEqual({ success: true })
  expect(useAuthStore.getState().user?.phone).toBe('13900139000')

  await actions.logout()
  // The reset names the account by email and the sign-in after it by phone, so it also shows that
  // the bound number leads to the same account.
  await actions.resetPassword(email, await service.requestCode(email, 'reset_password'), PASSWORD)
  expect(await actions.login('13900139000', PASSWORD)).toEqual({ success: true })
})

test.each([
  { act: () => actions.changePassword('old', 'with a blank 1'), error: 'The password cannot contain spaces' },
  { act: () => actions.resetPassword('ada', '123456', 'short1'), error: 'The password needs at least 8 characters' },
  { act: () => actions.register('ada', 'a@b.example', 'lettersonly'), error: 'The password needs a digit' },
  { act: () => actions.updateNickname('  '), error: 'Enter a nickname' },
])('"$error" needs no request', async ({ act, error }) => {
  // The `changePassword` row needs a signed-in page: a guest would be told to sign in before the
  // new password is looked at.
  const page = await world.openPage('browser', world.ada)
  expect(await act()).toEqual({ success: false, error })
  expect(page.requests).toEqual([])
})

describe('a sign-in', () => {
  test('outlasts the answer to the sign-out before it, which deletes the cookie', async () => {
    const { ada, bob } = world
    const page = await world.openPage('browser', ada)
    const gate = createGate()
    // The service handles the sign-out at once, but the page sees its effect late: the cookie is
    // put back after `pass()` and deleted when the gate opens. If Bob's sign-in had stored its
    // cookie by then, this deletion would take it away.
    page.answerOnce('users/logout', async (_, pass) => {
      const { cookie } = page
      const response = await pass()
      page.cookie = cookie
      await gate.wait()
      page.cookie = ''
      return response
    })
    const signedOut = actions.logout()
    const signedIn = actions.login(bob.username, bob.password)
    // The wait has a limit because the sign-in may itself be queued behind the held sign-out, and
    // the gate opens on the next line.
    await raceWithTimeout(signedIn, 1000)
    gate.release()
    await Promise.all([signedOut, signedIn])
    await page.load()
    expect(sessionState()).toEqual(settledAs(bob))
  })

  test('on a known desktop gets its code after a sign-out, however many codes a stranger has asked for', async () => {
    const owner = await world.service.register()
    await world.openPage('desktop', owner)
    await actions.logout()
    const asking = { body: { target: owner.email, purpose: 'login' } }
    // Ten requests from outside the page use up the allowance, so the eleventh gets a 429. The
    // page's own request for the same address still succeeds, so the known desktop isn't counted
    // together with them.
    for (let count = 0; count < 10; count++) await world.service.outcome(ROUTES.sendCode, asking)
    expect(await world.service.outcome(ROUTES.sendCode, asking)).toBe('429 TOO_MANY_ATTEMPTS')
    expect(await actions.sendCode(owner.email, 'login')).toMatchObject({ success: true })
    await actions.loginWithCode(owner.email, world.service.lastCode(owner.email))
    expect(sessionState()).toEqual(settledAs(owner))
  })

  test('with a wrong password leaves the signed-in user alone', async () => {
    await world.openPage('browser', world.ada)
    // The refusal comes before any session is applied, so `runSignIn` gives up and keeps the one
    // that was there.
    expect(await actions.login('nobody', 'wrong')).toMatchObject({ success: false, errorCode: 'INVALID_CREDENTIALS' })
    expect(sessionState()).toEqual(settledAs(world.ada))
  })

  test('survives a lost profile, a failing callback and a full storage', async () => {
    const { ada, bob } = world
    const page = await world.openPage('browser', bob)
    // Three faults meet in one sign-in: no answer for the profile, a storage that takes no more,
    // and a rejecting callback. None may fail it, and `recorded: null` is the one difference from
    // a normal result.
    page.answerOnce('users/me', noAnswer)
    page.storage.isFull = true
    const onAuthenticated = () => Promise.reject(new Error('broken'))
    expect(await actions.login(ada.username, ada.password, { onAuthenticated })).toEqual({ success: true })
    expect(sessionState()).toEqual({ ...settledAs(ada), recorded: null })
  })

  test.each(['browser', 'desktop'] as const)('whose workspace does not open ends signed out in a %s', async (shell) => {
    const page = await world.openPage(shell)
    // The commit starts to fail once the namespace is entered, so an earlier credential write
    // still succeeds and it is the rollback that meets the broken storage.
    page.host.enterUserNamespace = async () => {
      page.bridge.authSessionCommit = async () => ({ error: 'Secure storage unavailable' })
      throw new Error('no database')
    }
    expect(await actions.login(world.ada.username, world.ada.password)).toMatchObject({ success: false })
    expect(sessionState()).toEqual(settledAs(null))
  })

  // Each entry stops a sign-in at one point and returns the gate that holds it there.
  const WAITS = {
    reply: (page: TestPage) => page.holdAnswer('users/login'),
    profile: (page: TestPage) => page.holdAnswer('users/me'),
    'credential write'(page: TestPage) {
      const gate = createGate()
      const commit = page.bridge.authSessionCommit!
      // The write is delayed, not replaced: `commit` was taken before the override and gets the
      // same pair after the release.
      page.bridge.authSessionCommit = (pair) => gate.wait().then(() => commit(pair))
      return gate
    },
    namespace(page: TestPage) {
      const gate = createGate()
      page.host.enterUserNamespace = gate.wait
      return gate
    },
  }
  // Both members are functions, so `world` is read when a test runs and not while the suite is
  // collected.
  const INTERRUPTIONS = {
    'a sign-out': { act: () => actions.logout(), winner: () => null },
    'another sign-in': { act: () => actions.login(world.bob.username, world.bob.password), winner: () => world.bob },
  }

  describe.each(Object.entries(WAITS))('that waits for its %s', (wait, hold) => {
    async function interrupt(act: () => Promise<unknown>) {
      const page = await world.openPage('desktop')
      const gate = hold(page)
      const first = actions.login(world.ada.username, world.ada.password)
      // Without this wait the second action could overtake the first before it gets to the chosen
      // point. The gate opens after the second has begun, so the first resumes already superseded.
      await gate.reached
      const second = act()
      gate.release()
      await second
      expect(await first).toMatchObject({ success: false, errorCode: 'AUTH_OPERATION_STALE' })
      return page
    }

    test.each(Object.entries(INTERRUPTIONS))('gives way to %s', async (_name, { act, winner }) => {
      const page = await interrupt(act)
      expect(sessionState()).toEqual(settledAs(winner()))
      // The final state could look right even if Ada's pipeline had been started in between, so
      // the steps are checked as well.
      expect(page.steps).not.toContain(`pipeline ${world.ada.id}`)
      await page.load()
      expect(await whoAmI()).toBe(winner()?.id ?? 'UNAUTHORIZED')
    })

    test('is never left half-done by a failing one', async () => {
      await interrupt(() => actions.login(`nobody at ${wait}`, 'wrong'))
      // At 'namespace' the sign-in is far enough along that the refused one leaves Ada signed in.
      // At the three earlier points nobody is. The overtaken action reports itself stale in both
      // cases.
      expect(sessionState()).toEqual(settledAs(wait === 'namespace' ? world.ada : null))
    })
  })
})

describe('a sign-out', () => {
  test('ends the session on the service although the queue is held and the token outdated', async () => {
    const page = await world.openPage('browser', world.ada)
    // Copied before the sign-out, which clears the page's cookie, so that the last call can ask
    // for a refresh as this browser would have.
    const { cookie } = page
    world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
    requestScheduler.report429(60_000)
    await actions.logout()
    const asking = { method: 'POST', cookie, clientType: 'web' } as const
    expect(await world.service.outcome(ROUTES.refresh, asking)).toBe('401 SESSION_REVOKED')
  })

  test('needs no answer from the service', async () => {
    const page = await world.openPage('browser', world.ada)
    // `answer` and not `answerOnce`, so a repeated request would get no reply either.
    page.answer('users/logout', noAnswer)
    await actions.logout()
    await page.load()
    expect(sessionState()).toEqual(settledAs(null))
  })

  test('fails, without hanging the page, when the desktop cannot delete the tokens', async () => {
    const page = await world.openPage('desktop', world.ada)
    page.bridge.authSessionCommit = async () => ({ error: 'Secure storage unavailable' })
    await expect(actions.logout()).rejects.toThrow('could not be removed from this device')
    // The session is kept when its tokens can't be deleted, and the state is settled again instead
    // of still loading.
    expect(sessionState()).toEqual(settledAs(world.ada))
  })
})
