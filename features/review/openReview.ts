// The ways into the review. The page's first script holds this file, so it loads the review's store only when asked to.
import { importForUser, t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ReviewWorkspaceState } from '#state/review/ReviewState.ts'
import { noteReviewWindow } from '#state/review/reviewWindow.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'open-review-workspace': undefined
  }
}

/** The window's element. The button that opens it names it as what it controls. */
export const REVIEW_WINDOW_ID = 'review-floating-window'

const log = createLogger('Review')

/** The window shows at once, and fills when its store has loaded. */
export function openReviewLater(): void {
  noteReviewWindow({ isOpen: true, isMinimized: false })
  withReview((review) => review.open())
}

export const closeReviewLater = () => withReview((review) => review.close())

function withReview(use: (review: ReviewWorkspaceState) => void): void {
  importForUser(() => import('#state/review/useReviewWorkspaceStore.ts')).then(
    ({ useReviewWorkspaceStore }) => use(useReviewWorkspaceStore.getState()),
    (error: unknown) => {
      noteReviewWindow({ isOpen: false, isMinimized: false })
      log.error('The review could not be loaded.', error)
      notify.error(t('reviewFlow.panel.loadFailed'))
    },
  )
}
