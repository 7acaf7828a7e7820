import type { Page } from 'playwright'
import { expect } from 'vitest'

/** Waits until the service worker has kept all files that the page has loaded, so that it starts without a network. */
export async function untilKept(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  let count = 0
  await expect.poll(async () => count === (count = await countKept(page)) && count > 0, { interval: 2000 }).toBe(true)
}

/** Returns 0 while a file is missing. The last ones are those of the tabs, which load by themselves. */
function countKept(page: Page): Promise<number> {
  return page.evaluate(async () => {
    // An observer also works in a page whose clock is set, which keeps no list of its own.
    const loaded = await new Promise<PerformanceEntryList>((resolve) => {
      const observer = new PerformanceObserver((list) => {
        observer.disconnect()
        resolve(list.getEntries())
      })
      observer.observe({ type: 'resource', buffered: true })
    })
    const paths = loaded.map(({ name }) => new URL(name).pathname)
    const files = paths.filter((path) => path.startsWith('/assets/'))
    const kept = await Promise.all(files.map((path) => caches.match(path)))
    return files.some((path) => path.includes('/WatchlistPanel-')) && kept.every(Boolean) ? files.length : 0
  })
}
