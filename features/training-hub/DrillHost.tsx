import { Suspense, useEffect } from 'react'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { useDrillReviewStore } from '#state/workspace/replay/useDrillReviewStore.ts'
import { handleDrillDeepLinkOnce } from './drillDeepLinks.ts'

const DrillReviewHost = lazyWithRetry(() => import('./review/DrillReviewHost.tsx'), 'DrillReviewHost', {
  displayKey: 'drillReviewUi.controls.aria',
})

/** What training lays over the main chart, each loaded when it is first needed. */
export function DrillHost() {
  const hasReview = useDrillReviewStore(({ active }) => active !== null)
  useEffect(() => handleDrillDeepLinkOnce(), [])
  return <Suspense>{hasReview && <DrillReviewHost />}</Suspense>
}
