/*
 * Lets a sheet be pulled down by its handle and header through pointer events, and by its content
 * through ContentPull. Both move the element with `showPull` and put it back on release, before
 * any closing. Each path checks or is told whether the handle is held, so the two do not pull at
 * once.
 */
import { useEffect, useEffectEvent, type PointerEvent, type RefObject } from 'react'
import { isPressOnGrip, usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { rotateDragDelta } from '#app/platform/rotation/rotatedGeometry.ts'
import { ContentPull } from './ContentPull.ts'
import { CLOSING_PULL_PX } from './pullRules.ts'

const CONTROLS = 'button, a, input, textarea, select, [role="button"]'

interface SheetDragOptions {
  open: boolean
  isRotated: boolean
  onClose: () => void
}

/** Closes the sheet when it is pulled down. Returns the pointer-down handler for its handle and header. */
export function useSheetDrag(sheetRef: RefObject<HTMLElement | null>, { open, isRotated, onClose }: SheetDragOptions) {
  const drag = usePointerDrag()
  // Effect events call the latest functions without being dependencies. Otherwise a new `onClose`
  // on a render would tear down a pull in progress.
  const close = useEffectEvent(onClose)
  const isHandleHeld = useEffectEvent(drag.isDragging)
  const letGo = useEffectEvent(drag.cancel)

  useEffect(() => {
    const sheet = sheetRef.current
    if (!open || !sheet) return undefined
    const pull = new ContentPull(sheet, {
      isRotated,
      isHandleHeld: () => isHandleHeld(),
      onPull: (dy) => showPull(sheet, dy),
      onRelease({ closes }) {
        showPull(sheet, 0)
        if (closes) close()
      },
    })
    // Runs on closing as well as on unmounting, since a sheet kept mounted would otherwise go on
    // listening.
    return () => {
      pull.dispose()
      letGo()
    }
  }, [open, isRotated, sheetRef])

  return (event: PointerEvent) => {
    const sheet = sheetRef.current
    if (!sheet || drag.isDragging() || !isPressOnGrip(event, CONTROLS)) return
    let pulledPx = 0
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.start(event, {
      onMove({ x, y }) {
        pulledPx = rotateDragDelta(x, y, isRotated).dy
        showPull(sheet, pulledPx)
      },
      onEnd(end) {
        showPull(sheet, 0)
        // Only distance counts here: 80 px stays open and 81 closes. A quick 40 px in 50 ms closes
        // by the content but not by the handle.
        if (end === 'released' && pulledPx > CLOSING_PULL_PX) onClose()
      },
    })
  }
}

/** Writes the style directly to the element, so that following a finger causes no React render. */
function showPull({ style }: HTMLElement, dy: number): void {
  style.transform = dy > 0 ? `translateY(${dy}px)` : ''
  style.transition = dy > 0 ? 'none' : ''
}
