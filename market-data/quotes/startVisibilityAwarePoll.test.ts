/*
 * Drives the poll with a fake clock and a stubbed page, and compares the seconds at which its task
 * ran.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startVisibilityAwarePoll } from './startVisibilityAwarePoll.ts'

// With an interval of 60 seconds, the page hides at 70. Back at 80, 40 seconds are left until 120.
// Back at 370, the run due at 120 was missed, so the task runs at once or only at 430.
test.each([
  { name: 'a short absence keeps the schedule', hiddenS: 10, catchUpOnResume: true, runsAtS: [60, 120, 180] },
  { name: 'a long one is made up for at once', hiddenS: 300, catchUpOnResume: true, runsAtS: [60, 370, 430] },
  { name: 'or else starts the interval anew', hiddenS: 300, catchUpOnResume: false, runsAtS: [60, 430] },
])('$name', ({ hiddenS, catchUpOnResume, runsAtS }) => {
  vi.useFakeTimers({ now: 0 })
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  const stay = (visibilityState: string, seconds: number) => {
    Object.assign(page, { visibilityState }).dispatchEvent(new Event('visibilitychange'))
    vi.advanceTimersByTime(seconds * 1000)
  }

  const runs: number[] = []
  const stop = startVisibilityAwarePoll(() => runs.push(Date.now() / 1000), 60_000, { catchUpOnResume })
  stay('visible', 70)
  stay('hidden', hiddenS)
  stay('visible', 110)
  stop()
  stay('visible', 300)
  expect(runs).toEqual(runsAtS)
})
