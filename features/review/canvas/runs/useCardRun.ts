import { useEffect, useEffectEvent } from 'react'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { useRunPoll } from './useRunPoll.ts'
import { countFinishedSteps } from './useStepReveal.ts'

export interface CardRun {
  running: boolean
  /** The number of the step that is running, from 1. */
  step: number
  /** 0 while it isn't known. */
  total: number
}

/** The newest run of a canvas, as its card shows it. `onChanged` is told when that run has ended. */
export function useCardRun({ id, lastRun }: ReviewCanvas, active: boolean, onChanged: () => void): CardRun {
  const isRunning = lastRun?.status === 'running'
  const { run } = useRunPoll(id, isRunning ? lastRun.id : null, active)
  const hasEnded = isRunning && run !== null && run.status !== 'running'
  const tellChange = useEffectEvent(onChanged)
  useEffect(() => {
    if (hasEnded) tellChange()
  }, [hasEnded])
  const total = run?.steps.length ?? lastRun?.stepsTotal ?? 0
  const done = run ? countFinishedSteps(run) : (lastRun?.stepsDone ?? 0)
  return { running: isRunning && !hasEnded, step: Math.min(done + 1, Math.max(total, 1)), total }
}
