import { useEffect, useState, type PointerEvent, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { scrollRegionAround } from '#app/kit/focus/scrollRegion.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { useFocusTrap } from '#app/kit/focus/useFocusTrap.ts'
import { isPressOnGrip, usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { useReviewModeStore } from '#features/review/canvas/reviewMode.ts'
import { REVIEW_WINDOW_ID } from '#features/review/openReview.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { DailyReviewWorkbench } from './DailyReviewWorkbench.tsx'
import { useIsReviewMaximized } from './reviewMaximizing.ts'
import {
  draggedBounds,
  readReviewWindowBounds,
  RESIZE_EDGES,
  storeReviewWindowBounds,
  type ResizeEdge,
  type ReviewWindowBounds,
} from './reviewWindowBounds.ts'
import './ReviewFloatingWindow.css'

const GRIP = '.review-header'
const CONTROLS = 'button, input, select, a, [role="tab"]'
/** Says which part of the workbench lies under the maximized window. */
const COVERED_ATTRIBUTE = 'data-covered'
const DRAGGING_CLASS = 'is-resizing-review-window'

/** The daily review, as a window over the workbench that leaves the charts usable. */
export function ReviewFloatingWindow() {
  useEffect(() => {
    countFeatureUse('review_workspace')
    // A way of reviewing that was shown for this opening only ends with it.
    return () => useReviewModeStore.getState().restoreSaved()
  }, [])
  return (
    <ReviewWindowFrame>
      <DailyReviewWorkbench />
    </ReviewWindowFrame>
  )
}

/** Lets a press on a text focus the part of the window that scrolls, so that the arrow keys scroll it. */
function focusWithPress(target: EventTarget): void {
  const region = scrollRegionAround(target, 'y')
  if (!region || region.hasAttribute('tabindex')) return
  region.tabIndex = -1
  // Its ring would show with the first key, although no key leads there.
  region.style.outline = 'none'
}

/** Its content is made outside, so moving and resizing the window renders nothing of it. */
function ReviewWindowFrame({ children }: { children: ReactNode }) {
  const { t } = useI18n()
  const isMinimized = useReviewWorkspaceStore((review) => review.isMinimized)
  const isMaximized = useIsReviewMaximized()
  const covered = isMaximized ? (isDesktopHost() ? 'below-title-bar' : 'whole-page') : undefined
  const section = useFocusTrap<HTMLElement>({ enabled: !isMinimized, trapTab: false, autoFocus: false })
  const [bounds, setBounds] = useState(readReviewWindowBounds)
  const drag = usePointerDrag()
  useEscapeClose(() => useReviewWorkspaceStore.getState().minimize(), !isMinimized, section)
  useEffect(() => listen(window, 'resize', () => setBounds(readReviewWindowBounds())), [])
  useEffect(() => {
    const own = section.current!
    if (!isMinimized && !own.contains(document.activeElement)) own.focus({ preventScroll: true })
  }, [isMinimized, section])

  // Tab would lead on to controls that nobody can see.
  useEffect(() => {
    if (isMinimized || !covered) return undefined
    document.documentElement.setAttribute(COVERED_ATTRIBUTE, covered)
    return () => document.documentElement.removeAttribute(COVERED_ATTRIBUTE)
  }, [isMinimized, covered])

  function startDrag(event: PointerEvent, edge?: ResizeEdge): void {
    let latest: ReviewWindowBounds | undefined
    const isStarted = drag.start(event, {
      onMove: (travel) => setBounds((latest = draggedBounds(bounds, travel, edge))),
      onEnd() {
        document.body.classList.remove(DRAGGING_CLASS)
        // A press alone keeps the size that a larger window had.
        if (latest) storeReviewWindowBounds(latest)
      },
    })
    if (isStarted) document.body.classList.add(DRAGGING_CLASS)
  }

  function startResize(event: PointerEvent, edge: ResizeEdge): void {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    startDrag(event, edge)
  }

  function startMove(event: PointerEvent): void {
    focusWithPress(event.target)
    if (isMaximized) return
    if ((event.target as Element).closest(GRIP) && isPressOnGrip(event, CONTROLS)) startDrag(event)
  }

  return createPortal(
    <section
      ref={section}
      id={REVIEW_WINDOW_ID}
      role="dialog"
      aria-modal="false"
      aria-label={t('reviewFlow.common.workbenchTitle')}
      tabIndex={-1}
      data-keyboard-scope="review"
      className="review-window"
      hidden={isMinimized}
      data-maximized={covered}
      style={isMaximized ? undefined : { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height }}
      onPointerDown={startMove}
    >
      {children}
      {!isMaximized &&
        RESIZE_EDGES.map((edge) => (
          <div
            key={edge}
            aria-hidden
            className="review-window__edge"
            data-edge={edge}
            onPointerDown={(event) => startResize(event, edge)}
          />
        ))}
    </section>,
    document.body,
  )
}
