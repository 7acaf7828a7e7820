/*
 * Renders the guide for one task before its control exists, adds the control much later, and
 * expects a single ring around it.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { LISTED_TASKS } from './firstRunTasks.ts'
import { useFirstSteps } from './firstSteps.ts'
import { FirstSteps } from './FirstStepsList.tsx'

test('a control is pointed at however late its place loads', async () => {
  // Only the intervals are faked, so the polling at the end can still wait in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  useFirstSteps.setState({ guided: LISTED_TASKS.find(({ id }) => id === 'run-template')! })
  const screen = (hasLoaded: boolean) => (
    <>
      <FirstSteps />
      {hasLoaded && <button data-guide-target="run-btn">Run</button>}
    </>
  )
  const { rerender } = await render(screen(false))
  // At one search every 100 ms this makes 200 empty attempts, far beyond the 15 after which the
  // fallback is tried too.
  vi.advanceTimersByTime(20_000)
  await rerender(screen(true))
  // Ten more searches. The control has to be found in the same place twice running before it is
  // pointed at.
  vi.advanceTimersByTime(1000)
  await expect.poll(() => document.querySelectorAll('.guide-ring').length).toBe(1)
})
