// Runs before every test file, in Node and in the browser.
import { afterAll, beforeEach, vi } from 'vitest'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import './moveClock.ts'
import './withoutProduct.ts'

beforeEach(startFresh)
// Node tests share their process too, so what one file has replaced there must not reach the next.
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})
