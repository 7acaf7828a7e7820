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

/** For a drawing that runs on to the edges of the plot. */
export const UNBOUNDED_DRAWING_BOUNDS: Readonly<DrawingBounds> = {
  minX: -Infinity,
  maxX: Infinity,
  minY: -Infinity,
  maxY: Infinity,
}

/** Wider than any stroke's cap, so that a cut end never shows. */
const CUT_MARGIN_PX = 64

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

/** Touching counts. */
export function boundsOverlap(a: DrawingBounds, b: DrawingBounds): boolean {
  return a.minX <= b.maxX && a.maxX >= b.minX && a.minY <= b.maxY && a.maxY >= b.minY
}

export function midpointOf(a: Point, b: Point): Point {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }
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

export function canvasCssSize(ctx: Surface): { width: number; height: number } {
  const pixelRatio = ctx.getTransform().a
  return { width: ctx.canvas.width / pixelRatio, height: ctx.canvas.height / pixelRatio }
}

/**
 * Strokes the part of a segment that is near the area. The canvas would work through every dash of a line whose ends
 * lie a million pixels away. The dashes keep their place along the whole segment, so they do not crawl in a pan.
 */
export function strokeSegment(ctx: Surface, from: Point, to: Point, area: Rect): void {
  const dx = to.x - from.x
  const dy = to.y - from.y
  const left = (area.x - CUT_MARGIN_PX - from.x) / dx
  const right = (area.x + area.width + CUT_MARGIN_PX - from.x) / dx
  const top = (area.y - CUT_MARGIN_PX - from.y) / dy
  const bottom = (area.y + area.height + CUT_MARGIN_PX - from.y) / dy
  const start = Math.max(0, Math.min(left, right), Math.min(top, bottom))
  const end = Math.min(1, Math.max(left, right), Math.max(top, bottom))
  if (!(start <= end)) return
  if (start > 0) ctx.lineDashOffset = start * Math.hypot(dx, dy)
  ctx.beginPath()
  ctx.moveTo(from.x + dx * start, from.y + dy * start)
  ctx.lineTo(from.x + dx * end, from.y + dy * end)
  ctx.stroke()
  if (start > 0) ctx.lineDashOffset = 0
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
