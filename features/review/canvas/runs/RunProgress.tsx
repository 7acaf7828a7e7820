/*
 * Shows a run as a line of text and a bar, both drawn from the count of finished steps, and adds a
 * remark when the run is slow. `useSlowAfter` decides that with one timer, set again when the
 * start changes.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ProgressBar } from '#app/kit/status/ProgressBar.tsx'
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { countFinishedSteps } from './useStepReveal.ts'
import './RunProgress.css'

const SLOW_AFTER_MS = 10_000

/** How far a run has come. */
export function RunProgress({ run }: { run: ReviewCanvasRun }) {
  const { t } = useI18n()
  const [done, total] = [countFinishedSteps(run), run.steps.length]
  const isSlow = useSlowAfter(run.startedAt) && done < total
  const text = t('aiCanvasResult.progress.running', { done, total })
  return (
    <div className="run-progress">
      <p role="status">{text}</p>
      <ProgressBar percent={total === 0 ? 0 : (done / total) * 100} label={text} />
      {isSlow && <p className="run-progress__slow">{t('aiCanvasResult.progress.slow')}</p>}
    </div>
  )
}

/** Whether this long has passed since the start. A time that can't be read counts as now. */
export function useSlowAfter(startedAt: string): boolean {
  const [slowStart, setSlowStart] = useState<string>()
  useEffect(() => {
    const startMs = Date.parse(startedAt)
    // A run that began 4 s ago has 6 s left. One that began 12 s ago gives −2 s, which is raised
    // to 0 below.
    const leftMs = (Number.isNaN(startMs) ? Date.now() : startMs) + SLOW_AFTER_MS - Date.now()
    const timer = setTimeout(() => setSlowStart(startedAt), Math.max(0, leftMs))
    return () => clearTimeout(timer)
  }, [startedAt])
  // Comparing starts, in place of keeping a flag, makes a new run count as not slow from its first
  // render.
  return slowStart === startedAt
}
