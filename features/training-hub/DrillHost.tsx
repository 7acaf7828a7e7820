import { Suspense, useEffect } from 'react'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { useDrillReviewStore } from '#state/workspace/replay/useDrillReviewStore.ts'
import { handleDrillDeepLinkOnce } from './drillDeepLinks.ts'
import { useBoardNamePrompt } from './profile/boardNamePrompt.ts'
import { closeDrillPoster, useDrillHubStore } from './useDrillHubStore.ts'

const DrillReviewHost = lazyWithRetry(() => import('./review/DrillReviewHost.tsx'), 'DrillReviewHost', {
  displayKey: 'drillReviewUi.controls.aria',
})
const PosterDialog = lazyWithRetry(() => import('./poster/PosterDialog.tsx'), 'PosterDialog', {
  displayKey: 'drillShareUi.poster.title',
})
const BoardNameDialog = lazyWithRetry(() => import('./profile/BoardNameDialog.tsx'), 'BoardNameDialog', {
  displayKey: 'drillUi.name.label',
})

/** What training lays over the main chart, each loaded when it is first needed. */
export function DrillHost() {
  const hasReview = useDrillReviewStore(({ active }) => active !== null)
  const posterSessionId = useDrillHubStore((state) => state.posterSessionId)
  const isNaming = useBoardNamePrompt(({ close }) => close !== null)
  useEffect(() => handleDrillDeepLinkOnce(), [])
  return (
    <>
      <Suspense>{hasReview && <DrillReviewHost />}</Suspense>
      <Suspense>{posterSessionId && <PosterDialog sessionId={posterSessionId} onClose={closeDrillPoster} />}</Suspense>
      <Suspense>{isNaming && <BoardNameDialog />}</Suspense>
    </>
  )
}
