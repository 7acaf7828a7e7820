// All lengths here are style pixels. Measured pixels differ from them by the interface zoom.
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

const EDGE_MARGIN_PX = 8
const CENTERED_MARGIN_PX = 16
const UNMEASURED_WIDTH_PX = 100
const UNMEASURED_HEIGHT_PX = 40

export function measurePanel(panel: Element): DOMRect {
  const { x, y, width, height } = panel.getBoundingClientRect()
  const zoom = readZoomFactor()
  return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom)
}

/** A panel larger than the window keeps its top left corner in view. */
export function keepInWindow(position: Point, panel: HTMLElement | null, marginPx = EDGE_MARGIN_PX): Point {
  const room = roomAround(panel)
  return {
    x: clamp(position.x, marginPx, room.x - marginPx),
    y: clamp(position.y, marginPx, room.y - marginPx),
  }
}

/** The same for a panel that belongs to a part of the page. */
export function keepInFrame(position: Point, panel: HTMLElement, frame: Element): Point {
  const { left, top, right, bottom } = measurePanel(frame)
  return {
    x: clamp(position.x, left + EDGE_MARGIN_PX, right - panel.offsetWidth - EDGE_MARGIN_PX),
    y: clamp(position.y, top + EDGE_MARGIN_PX, bottom - panel.offsetHeight - EDGE_MARGIN_PX),
  }
}

export function centerInWindow(panel: HTMLElement): Point {
  const room = roomAround(panel)
  return keepInWindow({ x: Math.round(room.x / 2), y: Math.round(room.y / 2) }, panel, CENTERED_MARGIN_PX)
}

function roomAround(panel: HTMLElement | null): Point {
  const zoom = readZoomFactor()
  return {
    x: window.innerWidth / zoom - (panel?.offsetWidth || UNMEASURED_WIDTH_PX),
    y: window.innerHeight / zoom - (panel?.offsetHeight || UNMEASURED_HEIGHT_PX),
  }
}
