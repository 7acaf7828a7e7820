/*
 * Drives `pollRun` through a whole run on a fake clock, with answers taken from a queue, and
 * checks `revealSteps` on its own with plain steps. What the watcher hears is kept in order, so
 * one list shows both statuses and failures.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { runOf, sampleDraft } from '#features/review/canvas/canvases.testing.ts'
import type { ReviewCanvasRun, ReviewRunStep } from '#packages/core/canvas/ReviewCanvas.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { openTestPage } from '#services/page.testing.ts'
import { pollRun } from './pollRun.ts'
import { revealSteps } from './useStepReveal.ts'

const DONE = runOf({ ...sampleDraft(), version: 1 })
const RUNNING: ReviewCanvasRun = { ...DONE, status: 'running' }

test('a run is read until it has ended, and never while the page is hidden', async () => {
  const { document } = await openTestPage()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const busy = new HttpError('busy', { status: 503, retryAfterMs: 30_000 })
  const answers = [RUNNING, busy, RUNNING, DONE]
  const heard: string[] = []
  const read = vi.fn(async () => {
    const answer = answers.shift()!
    if (answer instanceof HttpError) throw answer
    return answer
  })
  onTestFinished(
    pollRun({
      read,
      onRun: ({ status }) => heard.push(status),
      onFailure: ({ retrying }) => heard.push(retrying ? 'waiting' : 'stopped'),
    }),
  )
  // The first reading comes at 0 and the second at 1000, where `busy` is thrown. Its 30 s put the
  // third at 31,000, which is 1 s after the next stretch ends.
  await vi.advanceTimersByTimeAsync(1000)
  expect(heard).toEqual(['running', 'waiting'])
  await vi.advanceTimersByTimeAsync(29_000)
  expect(read).toHaveBeenCalledTimes(2)
  document.hidden = true
  // The timer fires within this stretch, but `poll` only notes that a reading is due.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(2)
  document.hidden = false
  document.dispatchEvent(new Event('visibilitychange'))
  // The event reads at once and gets `RUNNING`, and the reading 1 s later gets `DONE`.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(heard).toEqual(['running', 'waiting', 'running', 'done'])
})

test.each([
  {
    name: 'a quick run is shown step by step',
    statuses: ['done', 'done', 'done'],
    status: 'done',
    revealed: 1,
    shown: ['done', 'running', 'pending'],
  },
  {
    name: 'what a failed run never reached is skipped',
    statuses: ['done', 'failed', 'pending'],
    status: 'failed',
    revealed: 2,
    shown: ['done', 'failed', 'skipped'],
  },
] as const)('$name', ({ statuses, status, revealed, shown }) => {
  const steps = statuses.map((one, index): ReviewRunStep => ({
    uid: `b${index}`,
    status: one,
    in: 9,
    out: 3,
    note: null,
  }))
  // In the first case three steps have finished but one is revealed, so the second poses as
  // running. In the other, both finished steps are revealed, so the run is over and its pending
  // step becomes skipped.
  const { byUid, finished } = revealSteps({ status, steps }, revealed)
  expect([...byUid.values()].map((step) => step.status)).toEqual(shown)
  expect(finished).toBe(revealed === 2)
})
