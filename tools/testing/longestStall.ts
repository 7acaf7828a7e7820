import { setTimeout as wait } from 'node:timers/promises'

/** Returns how long the work kept the event loop from everybody else at a stretch, and how long it took in all. */
export async function longestStall(work: () => Promise<unknown>): Promise<{ longestMs: number; tookMs: number }> {
  // The garbage of preparing the request, and of a closed service, is not this one's. It is freed a moment later.
  globalThis.gc!()
  await wait(1)
  const startMs = performance.now()
  let [lastMs, longestMs] = [startMs, 0]
  const timer = setInterval(() => {
    longestMs = Math.max(longestMs, performance.now() - lastMs)
    lastMs = performance.now()
  }, 1)
  await work()
  await wait(2)
  clearInterval(timer)
  return { longestMs, tookMs: performance.now() - startMs }
}
