/*
 * Reads a run at once, hands it to `onRun`, and sets a timer for the next reading while its status
 * is `running`. `poll` decides whether to read now, and `readOnce` turns the outcome into a delay,
 * or into none, which ends the loop. The `Release` it returns aborts the reading in flight, clears
 * the timer and stops listening to the page.
 */
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isRetryableReviewError, parseReviewApiError } from '#state/review/model/reviewErrors.ts'

const INTERVAL_MS = 1000
const LEAST_RETRY_DELAY_MS = 3000

export interface PollFailure {
  /** "UNKNOWN" when the service named none. */
  code: string
  status: number
  /** It is asked again by itself. */
  retrying: boolean
}

interface RunWatcher {
  read: (signal: AbortSignal) => Promise<ReviewCanvasRun>
  onRun: (run: ReviewCanvasRun) => void
  onFailure: (failure: PollFailure) => void
}

/** Reads a run again and again until it has ended, and only while the page is visible. */
export function pollRun({ read, onRun, onFailure }: RunWatcher): Release {
  const stopped = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isReading = false
  // A reading came due while the page was hidden. No timer is set for it, so the return of the
  // page must start it.
  let isDue = false

  async function poll(): Promise<void> {
    if (stopped.signal.aborted || isReading) return
    isDue = document.hidden
    if (isDue) return
    isReading = true
    const delayMs = await readOnce()
    isReading = false
    if (delayMs !== undefined && !stopped.signal.aborted) timer = setTimeout(() => void poll(), delayMs)
  }

  /** Resolves to the time until the next reading, if there is one. */
  async function readOnce(): Promise<number | undefined> {
    try {
      const run = await read(stopped.signal)
      if (stopped.signal.aborted) return undefined
      onRun(run)
      return run.status === 'running' ? INTERVAL_MS : undefined
    } catch (failure) {
      if (stopped.signal.aborted || isAbortError(failure)) return undefined
      const error = parseReviewApiError(failure)
      const retrying = isRetryableReviewError(error)
      onFailure({ code: error.code || 'UNKNOWN', status: error.status, retrying })
      // The service may ask for a longer wait, but not for a shorter one: 30,000 stays 30,000, and
      // 0 becomes 3000.
      return retrying ? Math.max(LEAST_RETRY_DELAY_MS, error.retryAfterMs) : undefined
    }
  }

  void poll()
  return releaseAll(
    listen(document, 'visibilitychange', () => {
      // Without `isDue`, coming back would read early, and the timer already set would then start
      // a second chain of readings.
      if (isDue && !document.hidden) void poll()
    }),
    () => {
      stopped.abort()
      clearTimeout(timer)
    },
  )
}
