// Runs before every test file, in Node and in the browser.
import { afterAll, beforeEach, vi } from 'vitest'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import './moveClock.ts'
import './withoutProduct.ts'

if ('document' in globalThis) {
  // Files that follow one another in a browser share its storage. The language, theme or account that one has left there
  // would reach the modules of the next as they load, and which file comes next depends on how fast each of them is.
  localStorage.clear()
  sessionStorage.clear()
  // Whoever opens one of them anew waits until the old one is gone.
  for (const { name } of await indexedDB.databases()) indexedDB.deleteDatabase(name!)
} else {
  // Only Node has passwords to hash.
  await import('./quickPasswords.ts')
}

beforeEach(startFresh)
// Journeys share their process, so what one file has replaced there must not reach the next.
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})
