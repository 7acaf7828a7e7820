/*
 * Positions a floating panel over the chart by writing its left and top styles directly, without a
 * React render. A layout effect tries six spots along the plot's edges, scores each by the area it
 * would cover, and keeps the result in a ref. A drag writes to the same ref and marks the place as
 * chosen, after which the effect only keeps that place inside the parent.
 */
import { useLayoutEffect, useRef, type PointerEvent } from 'react'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { boundsOfRect, growBounds, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { keepInside } from '#chart/drawings/model/labels/labelBoxes.ts'
import { inlineEditorGeometry } from '#chart/host/drawings/text/inlineEditorGeometry.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'

const MARGIN_PX = 8
/** The quote line and the legend stand above this. */
const TOP_PX = 56
/** Room for a drawing's handles and labels. */
const CLEARANCE_PX = 20

/**
 * Places the panel where it covers least of its drawing, and looks again whenever `occasion`, its size or the
 * chart's changes. It moves only when that gains something, and no more once the user has dragged it.
 */
export function usePanelPlace(drawing: DrawingObject, occasion: string) {
  const panelRef = useRef<HTMLDivElement>(null)
  const place = useRef<{ at: Point; isChosen: boolean }>(null)
  const drag = usePointerDrag()

  useLayoutEffect(() => {
    const panel = panelRef.current!
    const arrange = () => {
      // Even a chosen place passes through `moveTo` again, since a smaller chart may have left it
      // outside.
      const at = place.current?.isChosen ? place.current.at : clearestPlace(panel, drawing, place.current?.at)
      place.current = { at: moveTo(panel, at), isChosen: place.current?.isChosen ?? false }
    }
    arrange()
    const sizes = new ResizeObserver(arrange)
    for (const element of [panel, panel.offsetParent]) if (element) sizes.observe(element)
    return () => sizes.disconnect()
  }, [drawing, occasion])

  function startDrag(event: PointerEvent): void {
    // The travel is added to where the panel stood at the press, so this must be read before the
    // drag moves it.
    const { x, y } = place.current!.at
    event.preventDefault()
    drag.start(event, {
      onMove: (travel) =>
        (place.current = { at: moveTo(panelRef.current!, { x: x + travel.x, y: y + travel.y }), isChosen: true }),
    })
  }

  return { panelRef, startDrag }
}

function clearestPlace(panel: HTMLElement, drawing: DrawingObject, current: Point | undefined): Point {
  const { plot } = drawing.scene
  const [left, right] = [plot.x + MARGIN_PX, plot.x + plot.width - panel.offsetWidth - MARGIN_PX]
  const rows = [TOP_PX, plot.y + plot.height - panel.offsetHeight - MARGIN_PX]
  // The order settles ties: top middle, right, left, then the same along the bottom.
  const corners = rows.flatMap((y) => [(left + right) / 2, right, left].map((x) => ({ x, y })))
  const editor = drawing.isEditing ? inlineEditorGeometry(drawing) : undefined
  const obstacles = [drawing.getVisualBounds(), editor && boundsOfRect(editor)].flatMap((bounds) =>
    bounds ? [growBounds(bounds, CLEARANCE_PX)] : [],
  )
  const covered = (at: Point) =>
    obstacles.reduce((sum, bounds) => sum + sharedArea(bounds, boundsOfRect(boxAt(panel, at))), 0)
  // Only a strictly smaller cover wins, so the current place, coming first, stays on a tie.
  return [...(current ? [current] : []), ...corners].reduce((best, at) => (covered(at) < covered(best) ? at : best))
}

function moveTo(panel: HTMLElement, at: Point): Point {
  const { x, y } = boxAt(panel, at)
  Object.assign(panel.style, { left: `${Math.round(x)}px`, top: `${Math.round(y)}px` })
  // Returns the place after clamping, unrounded, so the ref holds what is shown.
  return { x, y }
}

function boxAt(panel: HTMLElement, at: Point): Rect {
  const { clientWidth = 0, clientHeight = 0 } = panel.offsetParent ?? {}
  const room = { x: MARGIN_PX, y: MARGIN_PX, width: clientWidth - 2 * MARGIN_PX, height: clientHeight - 2 * MARGIN_PX }
  return keepInside({ ...at, width: panel.offsetWidth, height: panel.offsetHeight }, room)
}

function sharedArea(a: DrawingBounds, b: DrawingBounds): number {
  const width = Math.min(a.maxX, b.maxX) - Math.max(a.minX, b.minX)
  const height = Math.min(a.maxY, b.maxY) - Math.max(a.minY, b.minY)
  // Each side is cut at 0 on its own, because two negative gaps, such as -5 and -4, would multiply
  // to 20.
  return Math.max(0, width) * Math.max(0, height)
}
