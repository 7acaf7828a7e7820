import { useEffect, useRef, useState, type PointerEvent } from 'react'
import { isPressOnGrip, usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { isUprightOverlayMode, useLandscapeLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import { clamp } from '#packages/core/math/clamp.ts'

const GRIP_HEIGHT_PX = 60
const CONTROLS = 'button, input, select, textarea, a, [role="button"], [role="tab"], [role="checkbox"], [role="slider"]'

/** Lets the user push a dialog aside by its top, to see the chart behind it. */
export function useDialogDrag() {
  const [offset, setOffset] = useState({ x: 0, y: 0 })
  const [isDragging, setDragging] = useState(false)
  const landscapeLayer = useLandscapeLayer()
  const drag = usePointerDrag()
  const dialogRef = useRef<Element>(null)
  const isAside = offset.x !== 0 || offset.y !== 0
  // In a smaller window, a dialog that was pushed aside could lie outside of it.
  useEffect(() => {
    if (!isAside) return undefined
    return listen(window, 'resize', () => {
      const { left, top, width, height } = dialogRef.current!.getBoundingClientRect()
      const zoom = readZoomFactor()
      setOffset(({ x, y }) => ({
        x: x + (clamp(left, 0, Math.max(0, innerWidth - width)) - left) / zoom,
        y: y + (clamp(top, 0, Math.max(0, innerHeight - height)) - top) / zoom,
      }))
    })
  }, [isAside])

  function onPointerDown(event: PointerEvent): void {
    const zoom = readZoomFactor()
    const { clientX, clientY } = event
    const depthPx = (clientY - event.currentTarget.getBoundingClientRect().top) / zoom
    // A dialog that fills the window has nothing behind it to look at.
    const fillsWindow = event.currentTarget.clientWidth * zoom >= window.innerWidth - 1
    const isTurned = landscapeLayer !== null && !isUprightOverlayMode()
    if (fillsWindow || isTurned || depthPx > GRIP_HEIGHT_PX || !isPressOnGrip(event, CONTROLS)) return
    event.preventDefault()
    dialogRef.current = event.currentTarget
    setDragging(true)
    drag.start(event, {
      // The mouse can leave the window, but the grabbed point must stay inside it, or the dialog could not be dragged
      // back.
      onMove: (travel) =>
        setOffset({
          x: offset.x + clamp(travel.x, -clientX / zoom, (window.innerWidth - clientX) / zoom),
          y: offset.y + clamp(travel.y, -clientY / zoom, (window.innerHeight - clientY) / zoom),
        }),
      onEnd: () => setDragging(false),
    })
  }

  const transform = isAside ? `translate(${offset.x}px, ${offset.y}px)` : undefined
  return { transform, isDragging, onPointerDown }
}
