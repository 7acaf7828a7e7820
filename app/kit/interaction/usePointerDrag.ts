import { useEffect, useRef, type PointerEvent as ReactPointerEvent } from 'react'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'

interface DragHandlers {
  /** Receives the distance from where the pointer was pressed, in CSS px at any interface zoom. */
  onMove: (travel: Point) => void
  /** Runs once. The drag is cancelled by the system, by `cancel` and by unmounting. */
  onEnd?: (end: 'released' | 'cancelled') => void
}

/** Follows one pressed pointer anywhere on the page. A press during a drag is ignored. */
export function usePointerDrag() {
  const cancelRef = useRef<Release>(null)
  useEffect(() => () => cancelRef.current?.(), [])

  function start(press: ReactPointerEvent, { onMove, onEnd }: DragHandlers): boolean {
    if (cancelRef.current) return false
    const zoom = readZoomFactor()
    const follow = (type: string, handle: (event: PointerEvent) => void) =>
      listen(document, type, (event: PointerEvent) => event.pointerId === press.pointerId && handle(event), {
        capture: true,
      })
    const stopFollowing = releaseAll(
      follow('pointermove', (event) => {
        // The browser's menu, which a Ctrl-click opens on a Mac, swallows the release.
        if (event.buttons === 0) return end('released')
        onMove({ x: (event.clientX - press.clientX) / zoom, y: (event.clientY - press.clientY) / zoom })
      }),
      follow('pointerup', () => end('released')),
      follow('pointercancel', () => end('cancelled')),
    )
    function end(how: 'released' | 'cancelled'): void {
      stopFollowing()
      cancelRef.current = null
      onEnd?.(how)
    }
    cancelRef.current = () => end('cancelled')
    return true
  }

  return { start, cancel: () => cancelRef.current?.(), isDragging: () => cancelRef.current !== null }
}

/**
 * Whether the main button was pressed on the element itself, and not on one of `controls` or in a portal opened from
 * it.
 */
export function isPressOnGrip({ button, target, currentTarget }: ReactPointerEvent, controls: string): boolean {
  return button === 0 && target instanceof Element && currentTarget.contains(target) && !target.closest(controls)
}
