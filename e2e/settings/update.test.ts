import { cpSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { LOST_FILE, OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { ENGLISH, openTabBeside, untilOpen } from '#e2e/start/visitor.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'

const TAKE_OVER_WAIT_MS = 15_000

const workingFolder = buildProbedProduct()
const pageFolder = join(workingFolder, 'dist/page')

const entryOf = (page: Page) => page.locator('script[type=module][src]').getAttribute('src')
const cacheCount = (page: Page) => page.evaluate(async () => (await caches.keys()).length)

/** Makes the served page another build of the same version. Its scripts have new addresses, as a real one’s do. */
function publishNewBuild(): void {
  cpSync(join(pageFolder, 'assets'), join(pageFolder, 'next'), { recursive: true, filter: () => true })
  renameSync(join(pageFolder, 'next'), join(pageFolder, 'assets/next'))
  for (const name of ['index.html', 'sw.js']) {
    const file = join(pageFolder, name)
    writeFileSync(file, readFileSync(file, 'utf8').replaceAll(/\/assets\/(?=[\w.-]+\.js)/g, '/assets/next/'))
  }
}

/** Makes the page look for a new build at once, as it does when another worker takes over, and not minutes later. */
function lookForNewBuild(page: Page): Promise<unknown> {
  return page.evaluate(() => navigator.serviceWorker.dispatchEvent(new Event('controllerchange')))
}

/**
 * The browser lets a worker take over only once the old one is idle, and may put that off for minutes. Stopping the
 * workers, as it does itself after a while, ends that wait. A worker that was not told to take over goes on waiting.
 */
async function letNewWorkerIn(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('ServiceWorker.enable')
  const isWaiting = () => page.evaluate(async () => Boolean((await navigator.serviceWorker.getRegistration())?.waiting))
  while ((await cacheCount(page)) < 2) {
    // On a busy machine it takes long to install, and then to be told.
    const hadInstalled = await isWaiting()
    const deadline = Date.now() + TAKE_OVER_WAIT_MS
    while ((await cacheCount(page)) < 2 && Date.now() < deadline) await page.waitForTimeout(200)
    if (hadInstalled && (await isWaiting())) await devTools.send('ServiceWorker.stopAllWorkers')
  }
}

test('a new build is offered in both tabs, waits for an unsaved ticket, and never reloads into dead services', async () => {
  const stage = await OwnStage.open({ workingFolder })
  const options = { account: 'fresh', serviceWorkers: 'allow', expectedErrors: LOST_FILE } as const
  const page = await stage.openProduct('/', { ...ENGLISH, ...options })
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  const other = await openTabBeside(page)
  await untilOpen(other)
  await chooseFromMenu(page, 'help', 'Support tickets')
  await page.getByRole('button', { name: 'New ticket' }).click()
  await page.getByLabel('Subject').fill('Half a thought')

  publishNewBuild()
  await lookForNewBuild(other)
  await other.getByRole('button', { name: 'Update now' }).waitFor()
  await photograph(other, 'settings/update-counting')
  await stage.stop()
  await other.getByRole('button', { name: 'Update now' }).click()
  await other.locator('.update-prompt').waitFor({ state: 'detached' })
  expect(await entryOf(other)).not.toContain('next')
  await stage.start()

  // A plain reload gets the new build too, whose worker then tells the tab that stayed behind.
  await other.reload()
  await letNewWorkerIn(other)
  await page.getByText('A ticket that is not sent yet').waitFor()
  await photograph(page, 'settings/update-blocked')
  expect([await entryOf(other), await page.getByLabel('Subject').inputValue()]).toEqual([
    expect.stringContaining('next'),
    'Half a thought',
  ])
  await expect.poll(() => cacheCount(other)).toBe(2)
  expect(await other.locator('.update-prompt').count()).toBe(0)

  await page.getByLabel('Subject').fill('')
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: 'Update now' }).click()])
  expect(await entryOf(page)).toContain('next')
  await other.close()
  await page.reload()
  await expect.poll(() => cacheCount(page)).toBe(1)
})
