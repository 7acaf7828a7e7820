// Accounts for journeys. They are made through the public routes, with the codes that the services print.
import { readFileSync } from 'node:fs'
import type { BrowserContext } from 'playwright'
import { inject } from 'vitest'
import { TestClient, type TestAccount } from '#local-services/operations/client.testing.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import type { AuthStorageRecord } from '#packages/core/accounts/isValidAuthStorageRecord.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ServicesAddress } from './ServicesProcess.ts'

interface StoredSession {
  cookies: Awaited<ReturnType<BrowserContext['cookies']>>
  localStorage: { name: string; value: string }[]
}

/** A client of the operations service, for what a journey does behind the page's back. */
export function operationsClient(services: ServicesAddress = inject('stage')): TestClient {
  return new TestClient(services.productOrigin, (target) => printedCode(target, services))
}

/** A new account, signed in as a desktop client. Give it to `openProduct` as `account`, once for each device. */
export async function registerAccount(services?: ServicesAddress): Promise<TestAccount> {
  const client = operationsClient(services)
  return settleIn(client, await client.register())
}

/**
 * Keeps the tour, the first steps and the survey from opening by themselves. `operationsClient().register()` makes a
 * newcomer.
 */
export async function settleIn(client: TestClient, account: TestAccount): Promise<TestAccount> {
  const { token } = account
  const data = { state: { completed: true, firstRunDismissed: true }, version: 2 }
  await client.call(OPERATIONS_ROUTES.sync, { token, body: { stores: { 'onboarding-storage': { data } } } })
  await client.call(OPERATIONS_ROUTES.profileSurvey, { token, body: { skipped: true } })
  return account
}

/** The verification code that was last printed for a phone number or an e-mail address. */
export function printedCode(target: string, { outputFile }: ServicesAddress = inject('stage')): string {
  const lines = readFileSync(outputFile, 'utf8').split('\n')
  const code = lines.findLast((line) => line.includes(`code for ${normalizeAccount(target)} `))?.match(/\d+$/)
  if (!code) throw new Error(`No code was printed for ${target}.`)
  return code[0]
}

/** Signs in as a browser, and returns what that browser would have stored. */
export async function openBrowserSession(
  account: TestAccount | 'fresh',
  services: ServicesAddress,
): Promise<StoredSession> {
  const client = operationsClient(services)
  const { cookie, user } = await (account === 'fresh'
    ? settleIn(client, await client.register('web'))
    : client.signIn(account, 'web'))
  const [name = '', value = ''] = cookie.split('=')
  const { id, username = id, name: nickname = username, email, phone = '', avatar = '' } = user
  const storedUser = { id, username, nickname, email, phone, avatar, createdAt: Date.parse(user.createdAt) }
  const record: AuthStorageRecord = { state: { user: storedUser, token: null, isLoggedIn: true } }
  const place = { domain: '127.0.0.1', path: OPERATIONS_API_ROOT }
  return {
    cookies: [{ name, value, ...place, expires: -1, httpOnly: true, secure: false, sameSite: 'Strict' }],
    localStorage: [{ name: 'auth-storage', value: JSON.stringify({ ...record, version: 0 }) }],
  }
}
