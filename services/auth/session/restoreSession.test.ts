/*
 * Checks whom a page signs in when it starts: from a stored session, from a legacy cache, or from
 * a hand-off link. Tests usually open a page, change its storage, cookie, address or next answer,
 * and start it again. They then compare sessionState() with settledAs(), and page.steps with the
 * workspace steps they expect. page.load() is awaited as a whole, while page.start() followed by
 * page.restored() leaves room to look or act in between.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { answerConfirmation } from '#app/kit/dialog/confirm/confirmDialog.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { login, logout } from '#services/auth/actions/accountActions.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { sessionState, settledAs, useRealService, whoAmI } from '#services/auth/session.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { noAnswer, refusal, until, type TestPage } from '#services/page.testing.ts'
import { noteSignInStarted } from './handoffLink.ts'

const world = useRealService()

function countLogins() {
  // Hears events from this call on, so a sign-in made earlier by openPage does not count. The
  // listener is released when the test ends.
  const heard = vi.fn()
  onTestFinished(eventBus.on('auth:login', heard))
  return heard
}

describe('a stored session', () => {
  test('is shown at once, confirmed, and opened without "auth:login"', async () => {
    const { id } = world.ada
    const page = await world.openPage('browser', world.ada)
    page.start()
    const logins = countLogins()
    // No answer has been awaited yet, so this is what the page shows from its own record.
    expect(useAuthStore.getState()).toMatchObject({ user: { id }, isHydrated: true, isRestoring: true })
    await page.restored()
    // The exact list also fixes the order: the namespace is entered before sync is bound and the
    // pipeline starts. openPage has emptied the steps of the first sign-in.
    expect(page.steps).toEqual([`enter ${id}`, `bind ${id} with identity`, `pipeline ${id}`])
    expect(logins).not.toHaveBeenCalled()
  })

  // The last answer never settles, so the page must finish its start without it.
  test.each([
    { service: 'is down', answer: noAnswer },
    { service: 'fails', answer: () => refusal(500, 'INTERNAL_ERROR') },
    { service: 'hangs', answer: () => new Promise<never>(() => {}) },
  ])('stays signed in while the service $service', async ({ answer }) => {
    const page = await world.openPage('browser', world.ada)
    page.answerOnce('users/refresh', answer)
    await page.load()
    // Without a token, isTokenShown still holds, because the store and the credentials are both
    // null.
    expect(sessionState()).toEqual({ ...settledAs(world.ada), hasToken: false })
    expect(page.steps).toContain(`pipeline ${world.ada.id}`)
  })

  test('that started without the service gets its token at the next call', async () => {
    const page = await world.openPage('browser', world.ada)
    page.answerOnce('users/refresh', noAnswer)
    await page.load()
    expect(await whoAmI()).toBe(world.ada.id)
  })

  // Bob's cookie is valid, but the record names Ada. The page must end signed out and not slip
  // into Bob's account.
  test.each([
    { cookie: 'is gone', take: async () => '' },
    { cookie: "is another user's", take: async () => (await world.service.signIn(world.bob, 'web')).cookie },
  ])('ends quietly when the cookie $cookie', async ({ take }) => {
    const page = await world.openPage('browser', world.ada)
    page.cookie = await take()
    await page.load()
    expect({ ...sessionState(), toasts: page.toasts }).toEqual({ ...settledAs(null), toasts: [] })
    expect(page.steps).toContain('leave')
  })

  // In turn: broken JSON, no object, a signed-in flag without a user, and a user whose id is a
  // number. The cookie from openPage stays valid, so the record alone decides.
  test.each(['{', 'null', '{"state":{"isLoggedIn":true}}', '{"state":{"isLoggedIn":true,"user":{"id":1}}}'])(
    'that reads %s signs nobody in, though the cookie would',
    async (record) => {
      const page = await world.openPage('browser', world.ada)
      page.storage.setItem('auth-storage', record)
      await page.load()
      expect(sessionState()).toEqual(settledAs(null))
    },
  )

  test('does not undo a sign-out that another tab records during the restore', async () => {
    const page = await world.openPage('browser', world.ada)
    // Holding the profile keeps the restore half-way, so that the other tab's sign-out arrives
    // before it ends. Just the record is checked afterwards, since a tab does not follow a
    // sign-out made elsewhere.
    const profile = page.holdAnswer('users/me')
    page.start()
    await profile.reached
    page.hearFromOtherTab('auth-storage', '{"state":{"user":null,"isLoggedIn":false}}')
    profile.release()
    await page.restored()
    expect(sessionState().recorded).toBeNull()
  })
})

test.each([true, false])('a legacy cache is removed, and opens the workspace if it is whole: %s', async (isWhole) => {
  const { ada, service } = world
  const page = await world.openPage()
  page.storage.setItem('kestrune_token', (await service.signIn(ada)).token)
  // The token is valid in both cases, so the outcome depends on whether the cached user can be
  // parsed.
  page.storage.setItem('kestrune_user', isWhole ? JSON.stringify({ id: ada.id, username: 'ada' }) : '{')
  await page.load()
  expect(sessionState()).toEqual(settledAs(isWhole ? ada : null))
  expect(page.steps.includes(`pipeline ${ada.id}`)).toBe(isWhole)
  expect([...page.storage.entries.keys()].filter((key) => key.startsWith('kestrune_'))).toEqual([])
})

test('a token in the query is removed and never used', async () => {
  const page = await world.openPage()
  // csrf_token shows that a parameter merely ending in "token" must survive, as must the fragment.
  page.goTo(`/app/?a=1&token=${world.ada.token}&csrf_token=2#x`)
  await page.load()
  expect(page.location.search + page.location.hash).toBe('?a=1&csrf_token=2#x')
  expect(page.requests).toEqual([])
})

describe('a hand-off link', () => {
  // Signs the account in apart from the page and trades that token for a hand-off token. It
  // returns right after the start, so the caller can act before the restore ends.
  async function followLinkOf(account: TestAccount, page: TestPage): Promise<void> {
    const { token } = await world.service.signIn(account)
    const handoff = await world.service.call<{ token: string }>(ROUTES.ssoHandoff, { method: 'POST', token })
    page.goTo(`/app/#news&handoff=${handoff.token}`)
    page.start()
  }

  async function answerQuestion(page: TestPage, isYes: boolean): Promise<void> {
    // The question appears some time after the start, and an answer given before it would reach no
    // dialog.
    await until(() => page.questions.length > 0)
    answerConfirmation(isYes)
    await page.restored()
  }

  test.each(['browser', 'desktop'] as const)(
    'signs a %s in directly, once, after a sign-in it started',
    async (shell) => {
      const page = await world.openPage(shell)
      noteSignInStarted()
      await followLinkOf(world.ada, page)
      const logins = countLogins()
      // The hand-off field has left "#news&handoff=…" before the restore is over, and the page's
      // own part remains.
      expect(page.location.hash).toBe('#news')
      await page.restored()
      expect(logins).toHaveBeenCalledOnce()

      // The finished sign-in has removed the mark. A missing mark reads as 0, which makes its age
      // far greater than ten minutes, so this second link brings up the question.
      await followLinkOf(world.bob, page)
      await answerQuestion(page, false)
      expect(sessionState()).toEqual(settledAs(world.ada))
    },
  )

  test.each([true, false])('that nobody expected is exchanged only after a yes: %s', async (isYes) => {
    const page = await world.openPage('browser', world.ada)
    // Eleven minutes are 660,000 ms, beyond the 600,000 ms for which a link is expected, so the
    // mark no longer helps.
    page.storage.setItem('ks_sign_in_started_at', String(Date.now() - 11 * 60_000))
    await followLinkOf(world.bob, page)
    await answerQuestion(page, isYes)
    expect(sessionState()).toEqual(settledAs(isYes ? world.bob : world.ada))
    // After a no, the hand-off token is not even sent to the service.
    expect(page.routes.includes('users/sso-exchange')).toBe(isYes)
  })

  test('that has expired by the yes says so, and the stored session goes on', async () => {
    const page = await world.openPage('browser', world.ada)
    await followLinkOf(world.bob, page)
    // The service's clock moves on while the question is open, so the token is too old once the
    // yes comes.
    world.service.skipTime(61_000)
    await answerQuestion(page, true)
    expect(sessionState()).toEqual(settledAs(world.ada))
    expect(page.toasts).toEqual(['The sign-in link has expired or was already used'])
  })

  // The accounts are read inside functions because this table is built before beforeAll has
  // registered them.
  test.each([
    { by: 'a sign-out', act: (): Promise<unknown> => logout(), winner: (): TestAccount | null => null },
    { by: 'a sign-in', act: () => login(world.bob.username, world.bob.password), winner: () => world.bob },
  ])('is overtaken by $by', async ({ act, winner }) => {
    const page = await world.openPage()
    noteSignInStarted()
    const exchange = page.holdAnswer('users/sso-exchange')
    await followLinkOf(world.ada, page)
    await exchange.reached
    // The newer action starts while the exchange is still held. Its answer then arrives late and
    // must not sign Ada in.
    const overtaking = act()
    exchange.release()
    await overtaking
    expect(sessionState()).toEqual(settledAs(winner()))
  })
})
