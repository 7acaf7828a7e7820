/*
 * Tells a long press from a tap or a swipe: pressing down arms a timer, and the press counts when
 * the timer runs out. `start` tells whether a press is being followed, and the pending timer
 * whether it still waits, so the handlers need no further state to know the phase. Release,
 * cancellation and early drift all finish in `end`.
 */
import { useEffect, useRef, useState, type PointerEvent } from 'react'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { Point } from '#packages/core/math/Point.ts'

interface LongPressOptions {
  /** How long the press must last, in milliseconds. */
  threshold?: number
  /** CSS px that the pointer may drift before the press counts. */
  moveTolerance?: number
  haptic?: boolean
  /** These two are called only once the press has counted. */
  onMove?: (event: PointerEvent, point: Point) => void
  onRelease?: () => void
}

export function useLongPress(
  onLongPress: (start: Point, event: globalThis.PointerEvent) => void,
  { threshold = 180, moveTolerance = 8, haptic = true, onMove, onRelease }: LongPressOptions = {},
) {
  const [timer] = useState(() => new Timer())
  const start = useRef<Point>(undefined)
  const [isPressing, setPressing] = useState(false)
  useEffect(() => () => timer.clear(), [timer])

  function end(): void {
    // Asked before `clear`, while the timer can still tell a press cut short from one that has
    // counted.
    if (start.current && !timer.isPending) onRelease?.()
    timer.clear()
    start.current = undefined
    setPressing(false)
  }

  return {
    isPressing,
    onPointerDown: ({ button, clientX, clientY, nativeEvent }: PointerEvent) => {
      if (button !== 0) return
      const point = (start.current = { x: clientX, y: clientY })
      timer.start(threshold, () => {
        setPressing(true)
        if (haptic) triggerHaptic('select')
        onLongPress(point, nativeEvent)
      })
    },
    onPointerMove: (event: PointerEvent) => {
      if (!start.current) return
      const point = { x: event.clientX, y: event.clientY }
      // Drift is measured from the first point, not the last move. With a tolerance of 8, an
      // offset of (5, 6) is about 7.8 and goes on waiting, while (6, 6) is about 8.5 and ends the
      // press.
      if (!timer.isPending) onMove?.(event, point)
      else if (Math.hypot(point.x - start.current.x, point.y - start.current.y) > moveTolerance) end()
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
