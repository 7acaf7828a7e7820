/*
 * Keeps the latest state of one run for a component, with `pollRun` doing the reading. Polling
 * needs an id and a run that is still wanted, and the effect's cleanup stops it once the run has
 * ended, the id changes or `active` turns false.
 */
import { useEffect, useState } from 'react'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { pollRun, type PollFailure } from './pollRun.ts'

/** A run as it goes on. The last state stays while it can't be read. */
export function useRunPoll(canvasId: string, runId: string | null, active: boolean) {
  const [held, setHeld] = useState<ReviewCanvasRun | null>(null)
  const [attempt, setAttempt] = useState(0)
  const [error, setError] = useStateOf<PollFailure | null>(`${canvasId}:${runId}:${attempt}`, null)
  // Right after a change of id, `held` is still the former run and must not pass for the new one.
  const run = held?.id === runId ? held : null
  const isWanted = active && (run === null || run.status === 'running')

  useEffect(() => {
    if (!runId || !isWanted) return undefined
    return pollRun({
      read: (signal) => reviewCanvasApi.getRun(canvasId, runId, signal),
      onRun(latest) {
        setHeld(latest)
        setError(null)
      },
      onFailure: setError,
    })
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- `setError` changes with the same values.
  }, [canvasId, runId, isWanted, attempt])

  // Raising the count runs the effect again, which is how reading resumes after a failure that
  // `pollRun` doesn't retry.
  return { run, error, retry: () => setAttempt((count) => count + 1) }
}
