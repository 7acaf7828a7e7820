import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** A line can be hit within this many CSS px on either side. */
const SEGMENT_REACH_PX = 5

/**
 * An annotation's area that is larger than this (CSS px), such as a line across the plot, can be hovered but not
 * clicked.
 */
const LARGEST_LABEL = { w: 280, h: 80 }

export interface HitRect {
  x: number
  y: number
  w: number
  h: number
}

export interface Segment {
  x1: number
  y1: number
  x2: number
  y2: number
}

export interface BarMarkHitArea {
  id?: string
  rect: HitRect
  onClick(): void
}

export interface AnnotationHitArea {
  rect: HitRect
  annotation: AnalysisAnnotation
}

export type DivergenceHoverTarget = { key: string } & ({ rect: HitRect } | { segment: Segment })

export interface AgentNoteHoverTarget {
  id: string
  rect: HitRect
}

export function toHitRect({ x, y, width, height }: Rect): HitRect {
  return { x, y, w: width, h: height }
}

export function fromHitRect({ x, y, w, h }: HitRect): Rect {
  return { x, y, width: w, height: h }
}

export function isLabelSized({ rect }: AnnotationHitArea): boolean {
  return rect.w <= LARGEST_LABEL.w && rect.h <= LARGEST_LABEL.h
}

/** Returns the first of the areas that lies under the point. */
export function findArea<Area extends { rect: HitRect }>(areas: readonly Area[], point: Point): Area | undefined {
  return areas.find(({ rect }) => isInRect(rect, point))
}

/** Returns the divergence under the point. A label wins over the lines that run under it. */
export function findDivergenceKey(targets: readonly DivergenceHoverTarget[], point: Point): string | null {
  const target =
    targets.find((each) => 'rect' in each && isInRect(each.rect, point)) ??
    targets.find((each) => 'segment' in each && distanceToSegment(each.segment, point) <= SEGMENT_REACH_PX)
  return target?.key ?? null
}

function isInRect(rect: HitRect, point: Point): boolean {
  return contains(fromHitRect(rect), point)
}

function distanceToSegment({ x1, y1, x2, y2 }: Segment, point: Point): number {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const share = clamp(((point.x - x1) * dx + (point.y - y1) * dy) / (dx * dx + dy * dy || 1), 0, 1)
  return distance(point, { x: x1 + share * dx, y: y1 + share * dy })
}
