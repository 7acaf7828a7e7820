// Both streams in a real browser, with the real shared worker, against services that are killed and started again.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { build } from 'vite'
import { beforeAll, expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { Probe } from './page/main.ts'

declare const probe: Probe

/** A Tuesday morning in Shanghai, with two hours of trading ahead. */
const OPENING_MS = Date.parse('2026-03-03T09:31:00+08:00')

let workingFolder: string

// Builds the probe page once for all tests into a temporary folder, which the returned function
// removes after the last one.
beforeAll(async () => {
  workingFolder = mkdtempSync(join(tmpdir(), 'kestrune-live-'))
  const options = { outDir: join(workingFolder, 'dist/page') }
  const settings = { root: 'e2e/live/page', configFile: 'vite.config.ts' }
  await build({ ...settings, logLevel: 'error', environments: { client: { build: options } } })
  return () => rmSync(workingFolder, { recursive: true })
})

const openStage = () => OwnStage.open({ timeMs: OPENING_MS, workingFolder })
/**
 * Returns a copy taken at this moment, so each check has to look again.
 */
const look = (page: Page) => page.evaluate(() => probe.look())

/** Waits until the quotes and the bars of both instruments are newer than they are now. */
async function expectPricesToMove(page: Page): Promise<void> {
  // Four times: quote and bar of BTC/USDT, then quote and bar of 600519.SH. One that has not
  // arrived counts as 0, so on a new page this also waits for the first data.
  const before = (await look(page)).times
  const moved = async () => (await look(page)).times.map((time, i) => time > before[i]!)
  await expect.poll(moved).toEqual([true, true, true, true])
}

/**
 * A page of the same context shares its storage, and with it the sign-in and the shared worker.
 */
async function openTabBeside(page: Page): Promise<Page> {
  const tab = await page.context().newPage()
  await tab.goto(page.url())
  return tab
}

/** Ends every other session of the account, whose open streams are then sent "force_logout". */
async function changePasswordElsewhere(stage: OwnStage, account: TestAccount): Promise<void> {
  // Works once per account: the password on the server changes, but account.password keeps the old
  // one, with which a second call would sign in.
  const client = operationsClient(stage.address)
  const { token } = await client.signIn(account)
  const body = { currentPassword: account.password, newPassword: `${account.password}2` }
  await client.call(OPERATIONS_ROUTES.password, { method: 'PUT', token, body })
}

test('prices and business events go on through two restarts, each after the token has expired', async () => {
  const stage = await openStage()
  const account = await stage.registerAccount()
  const page = await stage.openProduct('/', { account })
  await expectPricesToMove(page)
  // The first call can be satisfied by the first data to arrive. The second shows that newer data
  // follows.
  await expectPricesToMove(page)

  const eventsStreams = async () => (await look(page)).eventsStreams ?? 0
  await expect.poll(eventsStreams).toBeGreaterThan(0)
  // Both are counted from the opening, not from each other: 09:31 becomes 10:06 and then 11:11.
  for (const minutesLater of [35, 100]) {
    const streamsBefore = await eventsStreams()
    await stage.stop()
    // The page must have noticed the loss before the clock moves and the services return, or the
    // check after the restart could pass on the old connection.
    await expect.poll(async () => (await look(page)).state).toBe('connecting')
    await stage.setTime(OPENING_MS + minutesLater * MINUTE_MS)
    await stage.start()
    await expectPricesToMove(page)
    // The events stream has waits of its own, and could otherwise sleep through a whole run of the services.
    await expect.poll(eventsStreams).toBeGreaterThan(streamsBefore)
  }

  // One stream before the restarts and at least one more after each make three.
  expect(await eventsStreams()).toBeGreaterThanOrEqual(3)
  await changePasswordElsewhere(stage, account)
  await expect.poll(() => look(page)).toMatchObject({ signOutReasons: ['PASSWORD_CHANGED'], userId: null })
})

test('three tabs share one events stream, and a sign-out in one stops the prices of all', async () => {
  const stage = await openStage()
  const first = await stage.openProduct('/', { account: 'fresh' })
  const tabs = [first, await openTabBeside(first), await openTabBeside(first)]
  await Promise.all(tabs.map(expectPricesToMove))
  // Each tab reports the streams of all tabs together, so 1 in each of them means a single shared
  // stream.
  for (const tab of tabs) await expect.poll(() => look(tab)).toMatchObject({ usingShared: true, eventsStreams: 1 })

  await first.evaluate(() => probe.logout())
  for (const tab of tabs) await expect.poll(() => look(tab)).toMatchObject({ userId: null, state: 'disconnected' })
})

test('prices begin with the sign-in, and the next account hears nothing of the one before', async () => {
  const stage = await openStage()
  const [ann, bob] = [await stage.registerAccount(), await stage.registerAccount()]
  const page = await stage.openProduct('/')
  // The second account signs in over the first, without a sign-out between them.
  for (const { username, password } of [ann, bob]) {
    await page.evaluate(([name, secret]) => probe.login(name, secret), [username, password] as const)
    await expectPricesToMove(page)
    // The count has to be 1 for the second account too, so it does not go on from the first.
    await expect.poll(() => look(page)).toMatchObject({ eventsStreams: 1 })
  }

  await changePasswordElsewhere(stage, ann)
  // Waiting for new prices gives a wrongly delivered sign-out time to arrive before the state is
  // read.
  await expectPricesToMove(page)
  expect(await look(page)).toMatchObject({ userId: bob.id, signOutReasons: [] })
  await changePasswordElsewhere(stage, bob)
  await expect.poll(() => look(page)).toMatchObject({ userId: null, signOutReasons: ['PASSWORD_CHANGED'] })
})
