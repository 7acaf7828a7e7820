/*
 * Mounts the two watchlist hooks and a quote row in a browser and checks their requests, stream
 * subscriptions, render counts and eased values. The polling tests start with `openPhone`, which
 * fakes the clock, `fetch` and the stream, and then move time on by hand. The order matters there:
 * credentials, login and fallback set are in place before the hook mounts, because its effects
 * read them at once. The spies and the `asked` list are compared after the time has passed.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { publishPollingFallback } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { ingestSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useMobileWatchlistQuotes } from './useMobileWatchlistQuotes.ts'
import { useTweenedNumber } from './useTweenedNumber.ts'

const STOCKS = Array.from({ length: 300 }, (_, n): StockInfo => {
  const code = String(600_000 + n)
  return { code, name: code, market: 'SH', type: 'stock', instrumentId: `cn.stock.sse.${code}` }
})

/**
 * Settles only through the signal, so the request hangs until the reader gives up on it.
 */
const answersNever = (signal: AbortSignal) => unlessAborted(new Promise<never>(() => {}), signal)

/** Returns the number of instruments of each quote request, and the spies that stand in for the stream. */
function openPhone({ failures = 0, fail = answersNever } = {}) {
  // Only these three are faked. Promises and animation frames keep running in real time, so
  // rendering goes on while the clock stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const asked: number[] = []
  vi.stubGlobal('fetch', (_: string, { body, signal }: { body: string; signal: AbortSignal }) => {
    // Counted before the outcome is chosen, so failed requests appear in the list too. With
    // `failures` at 2, the first and second requests fail and the third is answered.
    asked.push((JSON.parse(body) as { instrumentIds: string[] }).instrumentIds.length)
    if (asked.length <= failures) return fail(signal)
    // The reply is valid but carries no quotes, so the instruments stay without a price after a
    // successful read.
    const counts = { asOfMs: 0, requestedCount: 0, returnedCount: 0 }
    const text = JSON.stringify({
      schemaVersion: 1,
      apiVersion: 'v3',
      state: 'ready',
      readiness: 'ready',
      ...counts,
      quotes: [],
    })
    // A real reply is read in a later task, which the fake clock could overtake.
    return Promise.resolve({ ok: true, status: 200, headers: new Headers(), text: () => Promise.resolve(text) })
  })
  const subscribe = vi.spyOn(realtimeDataManager, 'subscribe').mockReturnValue()
  const unsubscribe = vi.spyOn(realtimeDataManager, 'unsubscribe').mockReturnValue()
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
  return { asked, subscribe, unsubscribe }
}

test('a phone reads its list at the start and on return, and each minute only what the stream refuses', async () => {
  const { asked, subscribe, unsubscribe } = openPhone()
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  // Published before the hook mounts: the second stock is the one that HTTP has to poll although
  // the stream runs.
  publishPollingFallback({ ids: new Set([STOCKS[1]!.instrumentId!]), keys: new Set() })
  // A new array in each render has the same instruments, so the rerender below must not subscribe
  // again.
  const hook = await renderHook(() => useMobileWatchlistQuotes([...STOCKS], { maxTargets: 3 }))
  await hook.rerender()
  await vi.advanceTimersByTimeAsync(130_000)
  eventBus.emit('app:ws-visibility-resume')
  // Advancing by nothing still lets pending promises run, so the read on return is counted before
  // the unmount.
  await vi.advanceTimersByTimeAsync(0)
  await hook.unmount()
  await vi.advanceTimersByTimeAsync(130_000)
  // Three at the start, one at each of the two polls within 130 s, three on return, and nothing in
  // the 130 s after the unmount.
  expect(asked).toEqual([3, 1, 1, 3])
  expect([subscribe.mock.calls.length, unsubscribe.mock.calls.length]).toEqual([3, 3])
})

// An undefined `fail` takes the default of `openPhone`, the answer that never comes. On the slow
// line the requests go out at about 0, 10 and 20 s: 5 s until the batch times out, then 5 s until
// the retry. The third is answered, which ends the retries.
test.each([
  { line: 'slow', fail: undefined, reads: [3, 3, 3] },
  // It is asked when it is back.
  { line: 'cut', fail: () => Promise.reject(new TypeError('Failed to fetch')), reads: [3, 3] },
])('a phone reads its first prices over a $line line', async ({ fail, reads }) => {
  const { asked } = openPhone({ failures: 2, fail })
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  await renderHook(() => useMobileWatchlistQuotes([...STOCKS], { maxTargets: 3 }))
  // Long enough for the timed retries, yet short of the first poll after a minute, which would add
  // to the count.
  await vi.advanceTimersByTimeAsync(50_000)
  expect(asked).toEqual(reads)
})

test('a signed-out phone subscribes and never polls', async () => {
  const { asked, subscribe } = openPhone()
  // Without `maxTargets` the list is not cut, so all 300 stocks are subscribed.
  await renderHook(() => useMobileWatchlistQuotes(STOCKS))
  await vi.advanceTimersByTimeAsync(130_000)
  expect({ subscriptions: subscribe.mock.calls.length, asked }).toEqual({ subscriptions: 300, asked: [] })
})

test('one new price renders one row of 300', async () => {
  let renders = 0
  function Row({ stock }: { stock: StockInfo }) {
    renders++
    return <p>price {useQuote(stock)?.price}</p>
  }
  const screen = await render(STOCKS.map((stock) => <Row key={stock.code} stock={stock} />))
  ingestSnapshotQuote(STOCKS[7], { price: 5 })
  await expect.element(screen.getByText('price 5')).toBeInTheDocument()
  // 300 first renders and one more for the row whose price came in. Waiting for the text above
  // makes sure that this render is counted.
  expect(renders).toBe(301)
})

test('a number glides to a near value and jumps to a far one', async () => {
  // The tween reads `performance.now()` within animation frames, so both must be faked together to
  // advance in step.
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] })
  onTestFinished(() => void vi.useRealTimers())
  const hook = await renderHook((value = 100) => useTweenedNumber(value), { initialProps: 100 })
  await hook.rerender(101)
  await hook.act(() => void vi.advanceTimersByTime(100))
  // After about 100 of 240 ms some 0.6 of the time is left, and 0.6 cubed is about 0.2, so the
  // number stands near 100.8.
  expect(hook.result.current).toSatisfy((shown: number) => shown > 100 && shown < 101)
  await hook.act(() => void vi.advanceTimersByTime(200))
  expect(hook.result.current).toBe(101)
  // A step from 101 to 500 is far above the ratio of 0.05, so the hook returns the new value in
  // the same render, without a frame.
  await hook.rerender(500)
  expect(hook.result.current).toBe(500)
})
