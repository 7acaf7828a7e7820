/*
 * Starts a run of a canvas and gives back the run to show, or null if there is none. `launch` lets
 * one start through at a time. `startOrJoin` first sends what the review still owes, then asks for
 * the run, and falls back to the run named in a failure.
 */
import { useRef, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { newReviewRequestId } from '#state/review/model/model.ts'
import { aiCanvasErrorKey, parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { sendOwedReview } from '#state/review/useReviewWorkspaceStore.ts'

/** Starts a run of a canvas, or joins the one that is going already. */
export function useRunLauncher(canvasId: string) {
  // `busy` is seen only at the next render, so a second click before that is stopped by this ref.
  const isLaunching = useRef(false)
  const [busy, setBusy] = useState(false)

  async function launch(version: number): Promise<ReviewCanvasRun | null> {
    if (isLaunching.current) return null
    isLaunching.current = true
    setBusy(true)
    try {
      return await startOrJoin(canvasId, version)
    } finally {
      isLaunching.current = false
      setBusy(false)
    }
  }
  return { launch, busy }
}

export async function startOrJoin(canvasId: string, version: number): Promise<ReviewCanvasRun | null> {
  await sendOwedReview()
  try {
    const run = await reviewCanvasApi.run(canvasId, { requestId: newReviewRequestId(), version })
    countFeatureUse('review_wf_run')
    return run
  } catch (failure) {
    const { code, runId } = parseReviewApiError(failure)
    // A failure that names a run leaves something to show, so no warning is given. If that run
    // can't be read, the caller gets null.
    if (runId) return reviewCanvasApi.getRun(canvasId, runId).catch(() => null)
    notify.warning(t(aiCanvasErrorKey(code)))
    return null
  }
}
