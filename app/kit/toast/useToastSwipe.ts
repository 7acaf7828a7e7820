/*
 * Lets the user push a toast to the right to close it. Each press starts a drag with its own
 * `travelPx`, and the moves write straight to the element's style, so they need no render.
 */
import type { PointerEvent } from 'react'
import { isPressOnGrip, usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'

const CLOSING_TRAVEL_PX = 80
const INVISIBLE_TRAVEL_PX = 200

/** Answers the toast's pointer-down handler. */
export function useToastSwipe(onSwipe: () => void) {
  const drag = usePointerDrag()
  return (event: PointerEvent<HTMLElement>) => {
    // A captured pointer's click would never reach a button.
    if (drag.isDragging() || !isPressOnGrip(event, 'button')) return
    const toast = event.currentTarget
    let travelPx = 0
    toast.setPointerCapture(event.pointerId)
    drag.start(event, {
      onMove({ x }) {
        // The travel follows the pointer back too, so the last position counts and not the
        // farthest. At 50 px the opacity is 0.75.
        travelPx = Math.max(0, x)
        toast.style.transform = `translateX(${travelPx}px)`
        toast.style.opacity = String(Math.max(0, 1 - travelPx / INVISIBLE_TRAVEL_PX))
      },
      onEnd(end) {
        toast.style.opacity = ''
        // A closing toast keeps its shift and so leaves from where it was let go. A drag that ends
        // in another way puts it back, even beyond the limit.
        if (end === 'released' && travelPx > CLOSING_TRAVEL_PX) onSwipe()
        else toast.style.transform = ''
      },
    })
  }
}
