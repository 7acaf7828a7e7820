/*
 * Opens the review of a finished question on the main chart. It loads the review, checks the
 * layout, asks about leaving a running training, and then either refreshes the review already
 * shown or starts a new one. Refusals from these steps go through one helper that shows a warning
 * and returns false.
 */
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { confirmTrainingExit } from '#chart/host/replay/confirmTrainingExit.ts'
import {
  focusReviewRound,
  showReviewStatic,
  startDrillReview,
  startReviewPlay,
} from '#features/training/review/drillReviewSession.ts'
import { loadDrillReview } from '#features/training/session/drillFetch.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  getActiveDrillReview,
  patchActiveDrillReview,
  type DrillReviewMode,
} from '#state/workspace/replay/useDrillReviewStore.ts'
import { shownChartCount } from '#state/workspace/symbols/chartSlots.ts'

interface ReviewRequest {
  sessionId: string
  mode?: DrillReviewMode
}

const FAILURE_TEXTS = {
  notFound: 'drillReviewUi.quick.notFound',
  active: 'drillReviewUi.quick.stillActive',
  failed: 'drillReviewUi.toast.loadFailed',
}

const log = createLogger('openDrillReview')

/**
 * Shared by all callers: while one request is loading or waiting for an answer, another returns
 * false at once.
 */
let isOpening = false

/** Shows a finished question on the main chart. Returns whether it does; otherwise the user has been told why. */
export async function openDrillReview(request: ReviewRequest): Promise<boolean> {
  if (isOpening) return false
  isOpening = true
  try {
    return await open(request)
  } finally {
    // Runs after a throw as well, or no review could be opened again.
    isOpening = false
  }
}

async function open({ sessionId, mode = 'static' }: ReviewRequest): Promise<boolean> {
  // A failed load becomes false here, with its warning already shown, so the next check just
  // leaves.
  const review = await loadDrillReview(sessionId).catch((failure: unknown) => {
    log.warn('The review could not be read.', failure)
    return refuse(FAILURE_TEXTS[classifyDrillReviewError(failure)])
  })
  if (!review) return false
  if (shownChartCount(useAppStore.getState()) > 1) return refuse('drillReviewUi.toast.singleChartOnly')
  // Asked last, so nobody gives up a training for a review that could not be loaded or shown.
  if (!(await confirmTrainingExit('open-review'))) return false
  // Read after the waits, since the active review may have changed during them.
  const shown = getActiveDrillReview()
  // Once the day of a question has closed, its instrument and its true dates are known, and all bars are others.
  const isSame = shown?.sessionId === sessionId && shown.review.symbol.code === review.symbol.code
  if (isSame) return showAgain(review, mode)
  return startDrillReview({ review, mode }) || refuse('drillReviewUi.toast.openFailed')
}

function showAgain(review: DrillReview, mode: DrillReviewMode): boolean {
  patchActiveDrillReview({ review })
  focusReviewRound(null)
  if (mode === 'play') startReviewPlay()
  else showReviewStatic()
  return true
}

/**
 * Errors other than HTTP ones count as a plain failure. A 404 is tested first and wins over any
 * error code.
 */
export function classifyDrillReviewError(failure: unknown): keyof typeof FAILURE_TEXTS {
  if (!(failure instanceof HttpError)) return 'failed'
  if (failure.status === 404 || failure.code === 'drill_not_found') return 'notFound'
  return failure.code === 'drill_active' ? 'active' : 'failed'
}

/**
 * The literal return type lets callers return the refusal as their own result.
 */
function refuse(key: string): false {
  queuedToast.warning(t(key))
  return false
}
