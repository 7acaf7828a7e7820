/*
 * Runs `dataFetch` against a stubbed browser flag and a `fetch` that succeeds at once, and follows
 * what `isOffline` makes of both.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { isOffline, onReachabilityChange, dataFetch } from './reachability.ts'

test('an answer to what was asked since outweighs the browser’s flag, until the flag falls anew', async () => {
  const network = { onLine: true }
  vi.stubGlobal('navigator', network)
  vi.stubGlobal('fetch', () => Promise.resolve(new Response()))
  onTestFinished(() => void vi.unstubAllGlobals())
  const onChange = vi.fn()
  onTestFinished(onReachabilityChange(onChange))

  // Sent while the flag is still up, this call belongs to no outage, so its answer can't outweigh
  // the later fall.
  const sentBefore = dataFetch('/api/')
  network.onLine = false
  expect(isOffline()).toBe(true)
  await sentBefore
  expect(isOffline()).toBe(true)
  await dataFetch('/api/')
  expect({ isOffline: isOffline(), changes: onChange.mock.calls.length }).toEqual({ isOffline: false, changes: 1 })

  network.onLine = true
  // This check also drops the old outage; without it, the answer noted above would still count
  // after the next fall.
  expect(isOffline()).toBe(false)
  network.onLine = false
  expect(isOffline()).toBe(true)
})
