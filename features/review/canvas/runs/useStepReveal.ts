import { useEffect, useMemo, useRef } from 'react'
import { useStateOf } from '#app/kit/useStateOf.ts'
import type { ReviewCanvasRun, ReviewRunStep } from '#packages/core/canvas/ReviewCanvas.ts'

/** Steps that finish within a moment are still seen one after the other. */
const REVEAL_INTERVAL_MS = 250

export interface StepReveal {
  /** The steps as they are shown. */
  byUid: ReadonlyMap<string, ReviewRunStep>
  /** The step that is shown as running. */
  current: string | null
  /** The run has ended, and all of it is shown. */
  finished: boolean
}

export function countFinishedSteps(run: Pick<ReviewCanvasRun, 'steps'> | null): number {
  return run?.steps.filter(isFinished).length ?? 0
}

export function useStepReveal(run: ReviewCanvasRun | null, intervalMs = REVEAL_INTERVAL_MS): StepReveal {
  const runId = run?.id
  const target = countFinishedSteps(run)
  const [revealed, setRevealed] = useStateOf(runId, 0)
  const lastAtMs = useRef(0)
  useEffect(() => void (lastAtMs.current = performance.now()), [runId])
  useEffect(() => {
    if (revealed >= target) return undefined
    const waitMs = Math.max(0, lastAtMs.current + intervalMs - performance.now())
    const timer = setTimeout(() => {
      lastAtMs.current = performance.now()
      setRevealed(revealed + 1)
    }, waitMs)
    return () => clearTimeout(timer)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- `setRevealed` changes with the run.
  }, [runId, revealed, target, intervalMs])
  return useMemo(() => revealSteps(run, revealed), [run, revealed])
}

/** The first `revealed` steps show what has become of them, and the next one is running. */
export function revealSteps(run: Pick<ReviewCanvasRun, 'status' | 'steps'> | null, revealed: number): StepReveal {
  if (!run) return { byUid: new Map(), current: null, finished: true }
  const isGoingOn = run.status === 'running' || revealed < countFinishedSteps(run)
  const shown = run.steps.map((step, index): ReviewRunStep => {
    if (!isGoingOn) return isFinished(step) ? step : { ...step, status: 'skipped' }
    if (index < revealed) return step
    return index === revealed
      ? { ...step, status: 'running', out: null }
      : { ...step, status: 'pending', in: null, out: null }
  })
  return {
    byUid: new Map(shown.map((step) => [step.uid, step])),
    current: (isGoingOn && run.steps[revealed]?.uid) || null,
    finished: !isGoingOn,
  }
}

function isFinished({ status }: ReviewRunStep): boolean {
  return status !== 'pending' && status !== 'running'
}
