import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'

/**
 * The number of files that the page has loaded, once the service worker has kept them all. The last ones are those of
 * the tabs, which load by themselves.
 */
const countKept = (page: Page) =>
  page.evaluate(async () => {
    const paths = performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname)
    const files = paths.filter((path) => path.startsWith('/assets/'))
    const kept = await Promise.all(files.map((path) => caches.match(path)))
    return files.some((path) => path.includes('/WatchlistPanel-')) && kept.every(Boolean) ? files.length : 0
  })

test('after one visit the phone starts without its services, and a line says that there is no connection', async () => {
  const stage = await OwnStage.open()
  const options = { ...PHONE, serviceWorkers: 'allow', expectedErrors: /fetch|network|Unable to/i } as const
  const page = await openWorkbench('/', options, (path, more) => stage.openProduct(path, more))
  const banner = page.getByText('No connection.')
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  let count = 0
  await expect.poll(async () => count === (count = await countKept(page)) && count > 0, { interval: 2000 }).toBe(true)

  // Services on this machine answer without a network, whatever the browser's flag says.
  await page.evaluate(() => {
    Object.defineProperty(navigator, 'onLine', { value: false, configurable: true })
    window.dispatchEvent(new Event('offline'))
  })
  await banner.waitFor({ state: 'detached' })

  await stage.stop()
  await page.goto(new URL('/app/', page.url()).href)
  await page.waitForFunction(() => globalThis.hostedChart?.controller.getViewport().getAllCandles().length > 0)
  await pressRow(page, 'watchlist')
  await rowOf(page, 'AAPL').waitFor()
  await page.context().setOffline(true)
  await banner.waitFor()
})
