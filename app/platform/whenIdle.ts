import type { Release } from '#packages/core/lifetime/Owner.ts'

const IDLE_TIMEOUT_MS = 1500
/** This delay is used in browsers that have no idle callback. */
const IDLE_SUBSTITUTE_MS = 800

/** Runs something that can wait until the page has nothing else to do. */
export function whenIdle(run: () => void): Release {
  if (typeof requestIdleCallback === 'function') {
    const handle = requestIdleCallback(run, { timeout: IDLE_TIMEOUT_MS })
    return () => cancelIdleCallback(handle)
  }
  const timer = setTimeout(run, IDLE_SUBSTITUTE_MS)
  return () => clearTimeout(timer)
}
