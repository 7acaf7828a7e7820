/*
 * Runs the board hook on faked timers against a scripted loader: two kinds of failure, then an
 * answer. It proves that the first load is immediate, that failures are followed by further loads
 * without the user, and that a call of retry brings the rows and clears the error.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useMarketBoardsResource } from './useMarketBoardsResource.ts'

test('a list loads at once, again and again while the service fails, and whenever the user asks', async () => {
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const answers = [
    () => Promise.reject(new TypeError('Failed to fetch')),
    () => Promise.reject(new HttpError('Broken', { status: 500 })),
    () => Promise.reject(new HttpError('Broken', { status: 500 })),
    () => Promise.resolve({ rows: [] }),
  ]
  // The mock records a call before it runs this function, so the first call sees a length of 1 and
  // takes answer 0.
  const load = vi.fn(() => answers[load.mock.calls.length - 1]!())
  const { result, act } = await renderHook(() => useMarketBoardsResource('rank:US', load, { pollMs: 600_000 }))
  const pass = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms))
    // What the hook starts in answer to a timer runs once React has rendered.
    await act(() => vi.advanceTimersByTimeAsync(1))
  }

  await pass(0)
  expect(load).toHaveBeenCalledTimes(1)
  expect(result.current.error).toBeInstanceOf(Error)
  // The poll period is 600 seconds, so a second call within 31 seconds can only come from the
  // failure.
  await pass(31_000)
  expect(load).toHaveBeenCalledTimes(2)
  await pass(31_000)
  expect(load).toHaveBeenCalledTimes(3)
  result.current.retry()
  await pass(0)
  expect(result.current).toMatchObject({ data: { rows: [] }, error: undefined })
})
