import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

/**
 * Runs a task at an interval, for the first time after one interval, and pauses while the page is hidden. When a run
 * was missed in the meantime, it is made up for as soon as the page is visible again, unless `catchUpOnResume` is false.
 */
export function startVisibilityAwarePoll(
  task: () => unknown,
  intervalMs: number,
  { catchUpOnResume = true } = {},
): Release {
  const timer = new Timer()
  let lastRunAt = Date.now()
  const startInterval = () => {
    lastRunAt = Date.now()
    timer.start(intervalMs, run)
  }
  const run = () => {
    if (pageVisibility.isPageHidden()) return
    startInterval()
    task()
  }
  const followVisibility = () => {
    const leftMs = lastRunAt + intervalMs - Date.now()
    if (pageVisibility.isPageHidden()) timer.clear()
    else if (leftMs > 0) timer.start(leftMs, run)
    else if (catchUpOnResume) run()
    else startInterval()
  }
  startInterval()
  return releaseAll(() => timer.clear(), pageVisibility.onChange(followVisibility))
}
