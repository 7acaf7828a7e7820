/*
 * Runs the session handlers in a test page against a test service, and compares the page's state,
 * toasts, dialogs and storage with what should remain. Most races are built the same way: an
 * answer is held at a gate, something else happens to the session, and the gate is then released.
 * The tests go from refused and failed refreshes through forced sign-outs to messages and records
 * from other tabs. A claim that the session has ended must be confirmed by a refused refresh, and
 * the user must be told once.
 */
import { describe, expect, onTestFinished, test } from 'vitest'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { login, logout, updateNickname } from '#services/auth/actions/accountActions.ts'
import { forceLogoutNoticeText } from '#services/auth/authEvents.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { currentAccessToken, isSignedIn } from '#services/auth/credentials.ts'
import { refreshAuthToken } from '#services/auth/refreshAuthToken.ts'
import {
  PAST_TOKEN_EXPIRY_MS,
  recordFromOtherTab,
  sessionState,
  settledAs,
  signInInOtherTab,
  useRealService,
  whoAmI,
} from '#services/auth/session.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { noAnswer, refusal, until } from '#services/page.testing.ts'
import { renewSessionToken } from './sessionLifecycle.ts'

const world = useRealService()

/**
 * Ends the session on the service behind the page's back, so the page still counts as signed in
 * until a request is refused. It needs a current access token when it is called.
 */
const endOnService = () => world.service.call(ROUTES.logout, { method: 'POST', token: currentAccessToken()! })
const forceLogout = (reason: string) => eventBus.emit('auth:force-logout', { reason, ...forceLogoutNoticeText(reason) })

/**
 * Plays the other tab. A BroadcastChannel hears what other objects of the same name post, but not
 * its own messages. It is closed after the test so that it cannot hear those of the next one.
 */
function openOtherTabsChannel(): BroadcastChannel {
  const channel = new BroadcastChannel('kestrune-auth')
  onTestFinished(() => channel.close())
  return channel
}

describe('a refresh', () => {
  test('that is refused signs out, says why once, and tells the other tabs', async () => {
    const account = await world.service.register()
    const page = await world.openPage('browser', account)
    const channel = openOtherTabsChannel()
    // The listener is in place before the refusal, because a channel does not replay earlier
    // messages.
    const heard = new Promise((resolve) => (channel.onmessage = ({ data }) => resolve(data)))
    const body = { currentPassword: account.password, newPassword: 'another-one-2' }
    await world.service.call(ROUTES.password, { method: 'PUT', token: account.token, body })

    // Two calls meet the refusal together. In endSession, isSigningOut and then isSignedIn stop a
    // second report, so one toast is expected.
    await Promise.all([whoAmI(), whoAmI()])
    expect(sessionState()).toEqual(settledAs(null))
    expect(page.toasts).toEqual(['Your password was changed. Please sign in with the new one.'])
    expect(await heard).toEqual({ kind: 'auth-revoked', cause: 'PASSWORD_CHANGED' })
  })

  // None of these is a definite refusal, not even the 403, whose body is HTML. The last case lets
  // the request through and drops the reply, so the page never learns the outcome.
  test.each([
    { mishap: 'gets no answer', answer: noAnswer },
    { mishap: 'meets a server error', answer: () => refusal(500, 'INTERNAL_ERROR') },
    { mishap: 'meets a captive portal', answer: () => new Response('<html>', { status: 403 }) },
    { mishap: 'loses its reply', answer: (_: unknown, pass: () => Promise<Response>) => pass().then(noAnswer) },
  ])('that $mishap ends nothing', async ({ answer }) => {
    const page = await world.openPage('desktop', world.ada)
    world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
    page.answerOnce('users/refresh', answer)
    // The awaits in the object run in order: the first call uses up the single bad answer, and the
    // second refreshes normally and gets the user's id.
    expect({ first: await whoAmI(), again: await whoAmI() }).toEqual({ first: 'TOKEN_EXPIRED', again: world.ada.id })
  })

  test.each(['browser', 'desktop'] as const)(
    'that answers late in a %s cannot undo a change of user',
    async (shell) => {
      const page = await world.openPage(shell, world.ada)
      const reply = page.holdAnswer('users/login')
      const signIn = login(world.bob.username, world.bob.password)
      const cookieOfAda = page.cookie
      // Once the gate is reached, the service has handled the sign-in but the page has not seen
      // the reply, so the cookie can already be Bob's.
      await reply.reached
      const cookieOfBob = page.cookie
      // Ada's cookie is put back so that the refresh goes out for her session. Bob's returns
      // before his sign-in is let through.
      page.cookie = cookieOfAda
      const late = page.holdAnswer('users/refresh')
      const token = refreshAuthToken()
      await late.reached
      page.cookie = cookieOfBob
      reply.release()
      await signIn
      // Ada's refresh is answered after Bob's sign-in has finished, the order in which a late
      // reply could overwrite the new session.
      late.release()

      expect(await token).toBeNull()
      expect(await whoAmI()).toBe(world.bob.id)
      // Loading the page again shows that the stored session is Bob's as well, not just the one in
      // memory.
      await page.load()
      expect(sessionState()).toEqual(settledAs(world.bob))
    },
  )

  test('that is refused while a sign-in is under way leaves the page to the new session', async () => {
    const account = await world.service.register()
    const page = await world.openPage('browser', account)
    const reply = page.holdAnswer('users/login')
    const signIn = login(world.bob.username, world.bob.password)
    const cookieBefore = page.cookie
    await reply.reached
    const cookieOfBob = page.cookie
    page.cookie = cookieBefore
    // The old session is ended with the old cookie in place, while the sign-in is still waiting
    // for its reply. Both the forced sign-out and the next call then run into a refusal.
    await endOnService()
    forceLogout('SESSION_REVOKED')
    await whoAmI()
    page.cookie = cookieOfBob
    reply.release()
    await signIn
    expect(sessionState()).toEqual(settledAs(world.bob))
    // endSession and forceLogout wait for the account action, then find their operation superseded
    // by the new session, so neither a toast nor a dialog may appear.
    expect([...page.toasts, ...page.questions]).toEqual([])
  })

  // Neither action brings a new session, so the sign-out that was put off until it ended must
  // still happen, with a single toast.
  test.each([
    { action: 'a new name', act: () => updateNickname('Ada') },
    { action: 'a sign-in that fails', act: () => Promise.all([login(world.bob.username, 'wrong'), whoAmI()]) },
  ])('that is refused during $action signs out after it', async ({ act }) => {
    const page = await world.openPage('browser', await world.service.register())
    await endOnService()
    await act()
    expect(sessionState()).toEqual(settledAs(null))
    expect(page.toasts).toHaveLength(1)
  })

  test('cannot sign back in after a sign-out', async () => {
    const page = await world.openPage('desktop', world.ada)
    const late = page.holdAnswer('users/refresh')
    const token = refreshAuthToken()
    await late.reached
    await logout()
    late.release()
    // The late reply must yield no token and must not put credentials back into the vault that the
    // sign-out emptied.
    expect({ token: await token, vault: [...page.vault] }).toEqual({ token: null, vault: [] })
  })
})

describe('a forced sign-out', () => {
  test.each([
    { when: 'the session still lives', answer: undefined },
    { when: 'the service cannot be asked', answer: noAnswer },
  ])('is ignored when $when', async ({ answer }) => {
    const page = await world.openPage('browser', world.ada)
    if (answer) page.answer('users/refresh', answer)
    forceLogout('SESSION_REVOKED')
    // The emit returns before the check behind it has ended, so a refresh is awaited before the
    // state is read.
    await refreshAuthToken()
    expect({ ...sessionState(), questions: page.questions }).toEqual({ ...settledAs(world.ada), questions: [] })
  })

  test('shows one dialog and no toast, however many learn of it at once', async () => {
    const page = await world.openPage('browser', world.ada)
    await endOnService()
    // A plain refresh and two claims meet the same refusal. While forcedChecks is above zero,
    // endSession stays silent and leaves the message to the dialog, and a later claim finds its
    // operation stale.
    const refreshed = refreshAuthToken()
    forceLogout('SIGNED_IN_ELSEWHERE')
    forceLogout('SIGNED_IN_ELSEWHERE')
    await Promise.all([refreshed, whoAmI(), until(() => !isSignedIn())])
    expect(page.questions).toMatchObject([{ title: 'Signed in on another device', cancelText: '' }])
    expect(page.toasts).toEqual([])
  })
})

// Both operations share one warning, because warnOfStorage remembers that it has spoken. The
// second event is still logged.
test('failures of the secure storage show one toast', async () => {
  const page = await world.openPage()
  for (const operation of ['storeDelete', 'storeSet'] as const) {
    eventBus.emit('auth:token-persist-failed', { operation, reason: 'locked' })
  }
  expect(page.toasts).toEqual(['Secure storage is not available'])
})

describe('another tab', () => {
  test('signs in, and this one follows without writing the record back', async () => {
    const { ada, service } = world
    const page = await world.openPage()
    signInInOtherTab(page, await service.signIn(ada, 'web'))
    // Taken right after the other tab's write, so that the last line can show that following it
    // left the record untouched.
    const record = page.storage.getItem('auth-storage')
    // Following starts from an event and offers no promise to await, so the test watches the
    // page's recorded steps instead.
    await until(() => page.steps.includes(`pipeline ${ada.id}`))
    expect(sessionState()).toEqual(settledAs(ada))
    expect(useAuthStore.getState().user?.createdAt).toBe(Date.parse(ada.user.createdAt))
    expect(page.storage.getItem('auth-storage')).toBe(record)
  })

  test("changes account: this tab's calls never reach it, and its record then moves this tab", async () => {
    const { ada, bob, service } = world
    const page = await world.openPage('browser', ada)
    await endOnService()
    const ofBob = await service.signIn(bob, 'web')
    // Tabs share the cookie, so this one now sends Bob's while it still shows Ada. The call must
    // fail rather than answer with Bob's id.
    page.cookie = ofBob.cookie
    expect(await whoAmI()).toBe('SESSION_REVOKED')
    // The mismatch alone neither signs Ada out nor shows a toast; the tab moves when Bob's record
    // arrives.
    expect({ ...sessionState(), toasts: page.toasts }).toEqual({ ...settledAs(ada), toasts: [] })

    signInInOtherTab(page, ofBob)
    await until(() => page.steps.includes(`pipeline ${bob.id}`))
    // Ada's pending work is flushed before Bob's workspace is entered.
    expect(page.steps.indexOf('flush')).toBeLessThan(page.steps.indexOf(`enter ${bob.id}`))
    expect(await whoAmI()).toBe(bob.id)
  })

  test('keeps its record when this tab fails to follow and signs out', async () => {
    const page = await world.openPage('browser', world.ada)
    // Without an answer from this route the page cannot follow Bob. It signs itself out, but must
    // leave the other tab's record in place.
    page.answer('users/me', noAnswer)
    signInInOtherTab(page, await world.service.signIn(world.bob, 'web'))
    await until(() => !isSignedIn())
    expect(sessionState()).toEqual({ ...settledAs(null), recorded: world.bob.id })
  })

  test.each(['users/refresh', 'users/me'])(
    'signs in twice while this one waits for %s: the later wins',
    async (route) => {
      const { ada, bob, service } = world
      const page = await world.openPage()
      const gate = page.holdAnswer(route)
      signInInOtherTab(page, await service.signIn(ada, 'web'))
      await gate.reached
      signInInOtherTab(page, await service.signIn(bob, 'web'))
      // Ada's answer is released after Bob's record has arrived, so it is out of date and her
      // workspace must not be entered.
      gate.release()
      await until(() => page.steps.includes(`pipeline ${bob.id}`))
      expect(sessionState()).toEqual(settledAs(bob))
      expect(page.steps).not.toContain(`enter ${ada.id}`)
    },
  )

  test('changes the nickname, signs out, or writes nonsense: only the first has an effect', async () => {
    const page = await world.openPage('browser', world.ada)
    // The four messages are a changed nickname, a removed user, an id of the wrong type and broken
    // JSON. The empty lists at the end show that none of them starts a request or a workspace
    // change.
    recordFromOtherTab(page, { ...useAuthStore.getState().user, nickname: 'Countess' })
    recordFromOtherTab(page, null)
    recordFromOtherTab(page, { id: 7 })
    page.hearFromOtherTab('auth-storage', '{')
    expect(useAuthStore.getState().user?.nickname).toBe('Countess')
    expect({ steps: page.steps, routes: page.routes }).toEqual({ steps: [], routes: [] })
  })

  test('reports a revocation, which counts only once the service confirms it', async () => {
    const page = await world.openPage('browser', world.ada)
    const channel = openOtherTabsChannel()
    const check = page.holdAnswer('users/refresh')
    channel.postMessage({ kind: 'auth-revoked', cause: 'SESSION_EXPIRED' })
    await check.reached
    check.release()
    // The first claim is checked while the session still lives. Waiting for a renewal gives that
    // check time to end before the page is found still signed in.
    await renewSessionToken()
    expect(isSignedIn()).toBe(true)

    await endOnService()
    // Two claims with different causes arrive together, and a single toast is expected, which
    // names the second cause.
    channel.postMessage({ kind: 'auth-revoked', cause: 'SESSION_EXPIRED' })
    channel.postMessage({ kind: 'auth-revoked', cause: 'SIGNED_IN_ELSEWHERE' })
    await until(() => !isSignedIn())
    expect(page.toasts).toEqual(['Your account signed in on another device. Please sign in again.'])
  })
})
