/*
 * Renders both hooks in one component over a stubbed `fetch` that answers once and then rejects,
 * and steps the clock by one refresh period. Two requests in all, not four, prove that the hooks
 * share them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useInfowayDepthByMarket, useInfowayDepthEnabled } from './useInfowayCapability.ts'

test('hooks share one read, refresh each minute, and know nothing after a failure', async () => {
  // `setTimeout` stays real, because `expect.poll` needs it to wait between tries.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const fetched = vi
    .spyOn(globalThis, 'fetch')
    .mockResolvedValueOnce(Response.json({ capabilities: { infowayDepthEnabled: true, depthByMarket: {} } }))
    .mockRejectedValue(new TypeError('fetch failed'))
  onTestFinished(() => {
    vi.useRealTimers()
    fetched.mockRestore()
  })
  const { result } = await renderHook(() => [useInfowayDepthEnabled(), useInfowayDepthByMarket()])
  await expect.poll(() => result.current).toEqual([true, undefined])
  vi.advanceTimersByTime(60_000)
  await expect.poll(() => result.current).toEqual([undefined, undefined])
  expect(fetched).toHaveBeenCalledTimes(2)
})
