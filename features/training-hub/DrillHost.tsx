/*
 * Mounts the training overlays side by side, each governed by state in a store outside this
 * component. Any code can therefore open one by changing its store, without a path of props to
 * here. A screen's module is imported lazily, and LateBoundary wraps it where it is rendered. The
 * hub differs from the others: once opened it stays mounted, and closing it merely passes `open`
 * as false.
 */
import { useEffect, useState } from 'react'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useDrillReviewStore } from '#state/workspace/replay/useDrillReviewStore.ts'
import { useContestWatchStore } from './contest/watch/useContestWatchStore.ts'
import { handleDrillDeepLinkOnce } from './drillDeepLinks.ts'
import { useHonorNoticeStore } from './honors/honorNotices.ts'
import { useBoardNamePrompt } from './profile/boardNamePrompt.ts'
import { closeDrillHub, closeDrillPoster, useDrillHubStore } from './useDrillHubStore.ts'

/**
 * The import sits inside a function, so declaring the screen here does not yet fetch its module.
 */
const TrainingHub = lazyWithRetry(() => import('./hub/TrainingHub.tsx'), 'TrainingHub', {
  displayKey: 'miscUi.appShell.training',
})
const ContestWatchHost = lazyWithRetry(() => import('./contest/watch/ContestWatchHost.tsx'), 'ContestWatchHost', {
  displayKey: 'contestUi.watch.bannerAria',
})
const HonorNoticeDialog = lazyWithRetry(() => import('./honors/HonorNoticeDialog.tsx'), 'HonorNoticeDialog', {
  displayKey: 'drillHonorUi.notice.dialogTitle',
})

const DrillReviewHost = lazyWithRetry(() => import('./review/DrillReviewHost.tsx'), 'DrillReviewHost', {
  displayKey: 'drillReviewUi.controls.aria',
})
const PosterDialog = lazyWithRetry(() => import('./poster/PosterDialog.tsx'), 'PosterDialog', {
  displayKey: 'drillShareUi.poster.title',
})
const DrillBoardNameDialog = lazyWithRetry(() => import('./profile/DrillBoardNameDialog.tsx'), 'DrillBoardNameDialog', {
  displayKey: 'drillUi.name.label',
})

/** What training lays over the main chart, each loaded when it is first needed. */
export function DrillHost() {
  const hasReview = useDrillReviewStore(({ active }) => active !== null)
  const posterSessionId = useDrillHubStore((state) => state.posterSessionId)
  const isWatching = useContestWatchStore(({ active }) => active !== null)
  // The prompt counts as open while its store holds a `close` function.
  const isNaming = useBoardNamePrompt(({ close }) => close !== null)
  const notices = useHonorNoticeStore((state) => state.batch)
  // Read without a selector, so a change to any field of the hub store renders this host again.
  const { hubOpen, hubRequest, hubNonce } = useDrillHubStore()
  // A closed hub stays, so that it can fade. Another request brings a new one.
  const [wasOpen, setWasOpen] = useState(hubOpen)
  // Setting state while rendering makes React repeat the render at once, so the hub mounts without
  // waiting for an effect. The `!wasOpen` test ends the repetition, and nothing sets the flag back
  // to false.
  if (hubOpen && !wasOpen) setWasOpen(true)
  // The empty list ties this to mounting, not to later renders. The arrow returns the handler's
  // result, which React takes as the effect's cleanup, so that must stay a function or undefined.
  useEffect(() => handleDrillDeepLinkOnce(), [])
  // The lobby leads to the hub.
  const isTraining = useAppStore((state) => state.replayTrainingMode)
  // Starts fetching the hub's code as soon as training mode is on, before anyone asks to open it.
  useEffect(() => {
    if (isTraining) TrainingHub.preload()
  }, [isTraining])
  // A new `hubNonce` changes the hub's key, so React discards the old instance with its local
  // state. A closed but mounted hub gets no Escape handler, which leaves the key to whatever else
  // is open.
  return (
    <>
      {wasOpen && (
        <LateBoundary screen={TrainingHub} onEscape={hubOpen ? closeDrillHub : undefined}>
          <TrainingHub key={hubNonce} open={hubOpen} request={hubRequest} onClose={closeDrillHub} />
        </LateBoundary>
      )}
      {notices && (
        <LateBoundary screen={HonorNoticeDialog}>
          <HonorNoticeDialog batch={notices} />
        </LateBoundary>
      )}
      {isWatching && (
        <LateBoundary screen={ContestWatchHost}>
          <ContestWatchHost />
        </LateBoundary>
      )}
      {hasReview && (
        <LateBoundary screen={DrillReviewHost}>
          <DrillReviewHost />
        </LateBoundary>
      )}
      {posterSessionId && (
        <LateBoundary screen={PosterDialog} onEscape={closeDrillPoster}>
          <PosterDialog sessionId={posterSessionId} onClose={closeDrillPoster} />
        </LateBoundary>
      )}
      {isNaming && (
        <LateBoundary screen={DrillBoardNameDialog}>
          <DrillBoardNameDialog />
        </LateBoundary>
      )}
    </>
  )
}
