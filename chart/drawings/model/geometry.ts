import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** Time and price are what counts. `x` and `y` are their projection, in CSS px of the chart's canvas. */
export interface DrawingPoint extends DrawingAnchor, Point {}

export interface DrawingBounds {
  minX: number
  maxX: number
  minY: number
  maxY: number
}

/** The bounds of a drawing that extends to the edges of the plot. */
export const UNBOUNDED_DRAWING_BOUNDS: Readonly<DrawingBounds> = {
  minX: -Infinity,
  maxX: Infinity,
  minY: -Infinity,
  maxY: Infinity,
}

/** Wider than any stroke's cap, so that a cut end never shows. */
const CUT_MARGIN_PX = 64
const WHOLE_SEGMENT = [0, 1] as const
const CURVE_SEGMENTS = { least: 16, most: 1000, perRootPx: 4 }

/** Points that have no place, such as a negative price on a log scale, are left out. */
export function boundsOfPoints(points: readonly Point[]): DrawingBounds | null {
  const bounds = { minX: Infinity, maxX: -Infinity, minY: Infinity, maxY: -Infinity }
  for (const { x, y } of points) {
    if (!Number.isFinite(x + y)) continue
    bounds.minX = Math.min(bounds.minX, x)
    bounds.maxX = Math.max(bounds.maxX, x)
    bounds.minY = Math.min(bounds.minY, y)
    bounds.maxY = Math.max(bounds.maxY, y)
  }
  return bounds.minX <= bounds.maxX ? bounds : null
}

export function boundsOfRect({ x, y, width, height }: Rect): DrawingBounds {
  return { minX: x, maxX: x + width, minY: y, maxY: y + height }
}

export function growBounds({ minX, maxX, minY, maxY }: DrawingBounds, px: number): DrawingBounds {
  return { minX: minX - px, maxX: maxX + px, minY: minY - px, maxY: maxY + px }
}

/** Whether the bounds overlap or touch. */
export function boundsOverlap(a: DrawingBounds, b: DrawingBounds): boolean {
  return a.minX <= b.maxX && a.maxX >= b.minX && a.minY <= b.maxY && a.maxY >= b.minY
}

export function midpointOf(a: Point, b: Point): Point {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }
}

/** The point at a share of the way from `a` to `b`. A share outside 0 to 1 lies beyond them. */
export function pointAlong(a: Point, b: Point, share: number): Point {
  return { x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share }
}

/** Angles are radians, and turn clockwise on the screen, as those of the canvas do. */
export function pointAround(centre: Point, radius: number, angle: number): Point {
  return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) }
}

export function angleOf(from: Point, to: Point): number {
  return Math.atan2(to.y - from.y, to.x - from.x)
}

/** The angle as people read it: in degrees, and positive for a line that rises. */
export function slopeDegrees(from: Point, to: Point): number {
  return (Math.atan2(from.y - to.y, to.x - from.x) * 180) / Math.PI
}

/** Moves a point by the way from `from` to `to`. */
export function shiftPoint({ x, y }: Point, from: Point, to: Point): Point {
  return { x: x + to.x - from.x, y: y + to.y - from.y }
}

export function boundsBetween(a: Point, b: Point): DrawingBounds {
  return { minX: Math.min(a.x, b.x), maxX: Math.max(a.x, b.x), minY: Math.min(a.y, b.y), maxY: Math.max(a.y, b.y) }
}

export function boundsAround({ x, y }: Point, radius: number): DrawingBounds {
  return { minX: x - radius, maxX: x + radius, minY: y - radius, maxY: y + radius }
}

/** Clockwise from the top left. */
export function cornersOf({ minX, maxX, minY, maxY }: DrawingBounds): [Point, Point, Point, Point] {
  return [
    { x: minX, y: minY },
    { x: maxX, y: minY },
    { x: maxX, y: maxY },
    { x: minX, y: maxY },
  ]
}

/** An upright line is never extended, and an extension never shortens a line whose anchor lies beyond the edge. */
export function extendToEdges(
  first: Point,
  second: Point,
  { extendLeft, extendRight }: { extendLeft?: boolean; extendRight?: boolean },
  plot: Rect,
): [Point, Point] {
  if ((!extendLeft && !extendRight) || first.x === second.x) return [first, second]
  const [left, right] = first.x < second.x ? [first, second] : [second, first]
  const at = (x: number) => ({ x, y: left.y + ((right.y - left.y) / (right.x - left.x)) * (x - left.x) })
  return [
    extendLeft ? at(Math.min(left.x, plot.x)) : left,
    extendRight ? at(Math.max(right.x, plot.x + plot.width)) : right,
  ]
}

/**
 * Turns a curve, given for shares from 0 to 1, into the polyline that is both painted and hit. The number of points
 * depends on the curve's length alone, so that a pan does not change its shape.
 */
export function sampleCurve(pointAt: (share: number) => Point, roughLengthPx: number): Point[] {
  const { least, most, perRootPx } = CURVE_SEGMENTS
  const count = clamp(Math.ceil(perRootPx * Math.sqrt(roughLengthPx)), least, most)
  const points: Point[] = []
  for (let i = 0; i <= count; i++) points.push(pointAt(i / count))
  return points
}

/**
 * Returns the x of the centre of a box that stands `gapPx` above the middle of a line, or below it with a negative gap.
 * On a level line that is the middle. On a slope the box steps aside, as far as it must to keep off the line.
 */
export function centreClearOfLine(a: Point, b: Point, widthPx: number, gapPx: number): number {
  const clearPx = (gapPx * (b.x - a.x)) / (a.y - b.y)
  const stepPx = Math.max(0, widthPx / 2 - Math.abs(clearPx)) || 0
  return (a.x + b.x) / 2 - (clearPx < 0 ? -stepPx : stepPx)
}

export const pointToLineDistance = distanceWithin(0, 1)
export const pointToRayDistance = distanceWithin(0, Infinity)
export const pointToInfiniteLineDistance = distanceWithin(-Infinity, Infinity)

/** A length by which a line from any of the points surely passes every edge of the canvas. */
export function canvasReach(canvas: { width: number; height: number }, ...points: Point[]): number {
  const distances = points.map(({ x, y }) => Math.hypot(x, y)).filter(Number.isFinite)
  return 2 * Math.max(canvas.width, canvas.height) + Math.max(0, ...distances)
}

/**
 * Strokes the part of a segment that is near the area. The canvas would work through every dash of a line whose ends
 * lie a million pixels away. The dashes keep their place along the whole segment, so they do not crawl in a pan.
 */
export function strokeSegment(ctx: Surface, from: Point, to: Point, area: Rect): void {
  const dx = to.x - from.x
  const dy = to.y - from.y
  const [start, end] = shareNear(from, to, area)
  if (!(start <= end)) return
  if (start > 0) ctx.lineDashOffset = start * Math.hypot(dx, dy)
  ctx.beginPath()
  ctx.moveTo(from.x + dx * start, from.y + dy * start)
  ctx.lineTo(from.x + dx * end, from.y + dy * end)
  ctx.stroke()
  if (start > 0) ctx.lineDashOffset = 0
}

/** Does for a polyline what `strokeSegment` does for a segment. It has a gap at each point without a place. */
export function strokePolyline(ctx: Surface, points: readonly Point[], area: Rect, dashOffset = 0): void {
  let travelledPx = dashOffset
  let isJoined = false
  ctx.beginPath()
  for (let i = 1; i < points.length; i++) {
    const from = points[i - 1]!
    const to = points[i]!
    const dx = to.x - from.x
    const dy = to.y - from.y
    const lengthPx = Math.sqrt(dx * dx + dy * dy) || 0
    const [start, end] = isNear(from, area) && isNear(to, area) ? WHOLE_SEGMENT : shareNear(from, to, area)
    if (start <= end) {
      if (!isJoined) {
        ctx.stroke()
        ctx.beginPath()
        ctx.lineDashOffset = travelledPx + start * lengthPx
        ctx.moveTo(from.x + dx * start, from.y + dy * start)
      }
      ctx.lineTo(from.x + dx * end, from.y + dy * end)
    }
    isJoined = start <= end && end === 1
    travelledPx += lengthPx
  }
  ctx.stroke()
  ctx.lineDashOffset = 0
}

/** Whether the point lies in the area, or so close that a stroke through it may show there. */
export function isNear({ x, y }: Point, area: Rect): boolean {
  const margin = CUT_MARGIN_PX
  return (
    x >= area.x - margin &&
    x <= area.x + area.width + margin &&
    y >= area.y - margin &&
    y <= area.y + area.height + margin
  )
}

/** The part of a segment that is near the area, in lengths of the segment. There is none unless start ≤ end. */
function shareNear(from: Point, to: Point, area: Rect): readonly [start: number, end: number] {
  const left = (area.x - CUT_MARGIN_PX - from.x) / (to.x - from.x)
  const right = (area.x + area.width + CUT_MARGIN_PX - from.x) / (to.x - from.x)
  const top = (area.y - CUT_MARGIN_PX - from.y) / (to.y - from.y)
  const bottom = (area.y + area.height + CUT_MARGIN_PX - from.y) / (to.y - from.y)
  return [
    Math.max(0, Math.min(left, right), Math.min(top, bottom)),
    Math.min(1, Math.max(left, right), Math.max(top, bottom)),
  ]
}

/** `least` and `most` bound the nearest point, in lengths of the segment from its first end. */
function distanceWithin(least: number, most: number) {
  return (px: number, py: number, x1: number, y1: number, x2: number, y2: number): number => {
    const dx = x2 - x1
    const dy = y2 - y1
    const squared = dx * dx + dy * dy
    const share = squared === 0 ? 0 : clamp(((px - x1) * dx + (py - y1) * dy) / squared, least, most)
    return Math.hypot(px - x1 - share * dx, py - y1 - share * dy)
  }
}
