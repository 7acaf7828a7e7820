import type { Page } from 'playwright'
import { expect } from 'vitest'

declare global {
  var loadedFiles: Set<string> | undefined
}

/** For a page that has not loaded yet. The browser's own list of requests ends at 250. */
export function noteLoadedFiles(page: Page): Promise<unknown> {
  return page.addInitScript(() => {
    const files = (globalThis.loadedFiles = new Set<string>())
    new PerformanceObserver((list) => {
      for (const { name } of list.getEntries()) {
        const { pathname } = new URL(name)
        if (pathname.startsWith('/assets/')) files.add(pathname)
      }
    }).observe({ type: 'resource', buffered: true })
  })
}

/**
 * Waits until the service worker has kept all files that the page has loaded, so that it starts without a network. The
 * page needs `noteLoadedFiles`.
 */
export async function untilKept(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  let count = 0
  await expect.poll(async () => count === (count = await countKept(page)) && count > 0, { interval: 2000 }).toBe(true)
}

/** Returns 0 while a file is missing. The last ones are those of the tabs, which load by themselves. */
function countKept(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const files = [...globalThis.loadedFiles!]
    const kept = await Promise.all(files.map((path) => caches.match(path)))
    return files.some((path) => path.includes('/WatchlistPanel-')) && kept.every(Boolean) ? files.length : 0
  })
}
