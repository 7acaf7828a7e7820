import { useEffect, useRef, useState, type HTMLAttributes, type MouseEvent, type TouchEvent } from 'react'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { useLongPress } from './useLongPress.ts'

const HOLD = { threshold: 360, moveTolerance: 12 }
/** The click that ends a long press comes within this time of the release, if it comes at all. */
const CLICK_WINDOW_MS = 300

/**
 * Tells a press from a long one. A right click and the menu key count as long ones, for those who have no touch screen.
 * Without `onHold` there is only the press.
 */
export function usePressOrHold(onPress: () => void, onHold?: (windowPoint: Point) => void) {
  const skipsClick = useRef(false)
  const [timer] = useState(() => new Timer())
  useEffect(() => () => timer.clear(), [timer])
  const { isPressing: _isPressing, ...pressHandlers } = useLongPress(
    (start) => {
      skipsClick.current = true
      onHold?.(start)
    },
    { ...HOLD, onRelease: () => timer.start(CLICK_WINDOW_MS, () => (skipsClick.current = false)) },
  )
  return {
    onClick() {
      if (!skipsClick.current) onPress()
      skipsClick.current = false
    },
    // The click after a long press would hit whatever the press has opened under the finger.
    onTouchEnd(event: TouchEvent) {
      if (skipsClick.current && event.cancelable) event.preventDefault()
    },
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      if (!skipsClick.current) onHold?.({ x: event.clientX, y: event.clientY })
    },
    ...(onHold && pressHandlers),
  } satisfies HTMLAttributes<HTMLElement>
}
