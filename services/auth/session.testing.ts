/*
 * Lets auth tests run a page against a TestServices instance with two registered accounts, and
 * compare who is signed in as one plain object. A test opens a page through useRealService, acts
 * on it, and then compares sessionState() with settledAs(account). The last two functions imitate
 * another tab by changing the shared cookie or the session record. Since useRealService registers
 * Vitest hooks, it belongs outside the test bodies.
 */
import { afterAll, beforeAll } from 'vitest'
import type { TestAccount, TestSession } from '#local-services/operations/client.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { openTestPage, type TestPage } from '#services/page.testing.ts'
import { login } from './actions/accountActions.ts'
import { useAuthStore } from './AuthStore.ts'
import { currentAccessToken, currentUserId } from './credentials.ts'
import { AUTH_STORAGE_KEY, readRecordedUser } from './storage/sessionRecord.ts'

export const PAST_TOKEN_EXPIRY_MS = 31 * 60_000

type Shell = 'browser' | 'desktop' | 'phone'

/** The real service for all tests of a file, with two accounts that no test may change. */
export function useRealService() {
  // Empty until beforeAll has run. Object.assign below returns this same object, so callers see
  // the accounts appear, but they must not read them while the tests are still being collected.
  const world = {} as { service: TestServices; ada: TestAccount; bob: TestAccount }
  beforeAll(async () => {
    world.service = await TestServices.open()
    world.ada = await world.service.register()
    world.bob = await world.service.register()
  })
  afterAll(() => world.service.close())

  async function openPage(shell?: Shell, account?: TestAccount): Promise<TestPage> {
    const page = await openTestPage({ service: world.service, shell })
    await page.load()
    const result = account && (await login(account.username, account.password))
    if (result?.error) throw new Error(result.error)
    // Drops what the load and the sign-in have recorded, so a test sees just its own steps and
    // requests. Setting the length keeps the arrays themselves.
    page.steps.length = 0
    page.requests.length = 0
    return page
  }
  return Object.assign(world, { openPage })
}

/** Everything in the page that says who is signed in. */
export function sessionState() {
  const { user, token, isLoggedIn, isLoading, isRestoring } = useAuthStore.getState()
  return {
    shown: user?.id ?? null,
    calling: currentUserId(),
    recorded: readRecordedUser()?.id ?? null,
    hasToken: currentAccessToken() !== null,
    isTokenShown: token === currentAccessToken(),
    isLoggedIn,
    isBusy: isLoading || isRestoring,
  }
}

export function settledAs(account: { id: string } | null): ReturnType<typeof sessionState> {
  const id = account?.id ?? null
  const isIn = id !== null
  // Signed out, the store and the credentials both hold null as token. They agree, so isTokenShown
  // is true here as well.
  return { shown: id, calling: id, recorded: id, hasToken: isIn, isTokenShown: true, isLoggedIn: isIn, isBusy: false }
}

/** Resolves to the id of the account that a call reaches, or to the code of its failure. */
export function whoAmI(): Promise<string> {
  return apiRequest<{ id: string }>(OPERATIONS_ROUTES.me, { noRetry: true }).then(
    ({ id }) => id,
    ({ code }: { code: string }) => code,
  )
}

export function recordFromOtherTab(page: TestPage, user: object | null): void {
  const state = { user, token: null, isLoggedIn: user !== null }
  page.hearFromOtherTab(AUTH_STORAGE_KEY, JSON.stringify({ state, version: 0 }))
}

export function signInInOtherTab(page: TestPage, { cookie, id, user }: TestSession): void {
  // The cookie has to change first, because a tab that follows the record asks for the token of
  // the shared session.
  page.cookie = cookie
  recordFromOtherTab(page, { id, username: user.username })
}
