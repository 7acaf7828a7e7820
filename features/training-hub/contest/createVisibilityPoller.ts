import { Timer } from '#packages/core/lifetime/Timer.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

interface PollerOptions {
  run: () => Promise<unknown>
  /** Null for no further run. Asked again after each run, and by `rearm`. */
  nextDelayMs: () => number | null
  now?: () => number
}

/** Runs again and again while the page is visible. What fell due meanwhile runs as soon as it is shown again. */
export function createVisibilityPoller({ run, nextDelayMs, now = Date.now }: PollerOptions) {
  const timer = new Timer()
  let dueMs: number | null = null
  let isStopped = false
  let isRunning = false

  function rearm(): void {
    timer.clear()
    if (isStopped || isRunning) return
    const delayMs = nextDelayMs()
    dueMs = delayMs === null ? null : now() + Math.max(0, delayMs)
    if (dueMs !== null && !pageVisibility.isPageHidden()) timer.start(dueMs - now(), () => void fire())
  }

  async function fire(): Promise<void> {
    if (isStopped || isRunning || pageVisibility.isPageHidden()) return
    isRunning = true
    dueMs = null
    await run().catch(() => undefined)
    isRunning = false
    rearm()
  }

  const release = pageVisibility.onChange(() => {
    if (pageVisibility.isPageHidden()) timer.clear()
    else if (isRunning) return
    else if (dueMs === null) rearm()
    else if (dueMs <= now()) void fire()
    else timer.start(dueMs - now(), () => void fire())
  })
  rearm()
  return {
    rearm,
    stop() {
      isStopped = true
      timer.clear()
      release()
    },
  }
}
