import { onTestFinished, vi } from 'vitest'

const TURN_MS = 5
/** The clock moves on by this much at each turn, which makes pauses ten times as short. */
const STEP_MS = 50

/**
 * Lets pauses, retries and time limits pass quickly until the test ends. The clock moves only while the process itself
 * goes on, so a busy machine ends no request early.
 */
export function quickenClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // A test's page brings the real clock back when it closes, which is before this test has finished.
  const mover = setInterval(() => vi.isFakeTimers() && vi.advanceTimersByTime(STEP_MS), TURN_MS)
  onTestFinished(() => {
    clearInterval(mover)
    vi.useRealTimers()
  })
}
