/*
 * Describes analysis drawings as plain data and paints them on a canvas. Callers build a list of
 * shapes, partly with the geometry helpers, and `drawShapes` paints it in list order, so later
 * shapes cover earlier ones. Dash and opacity are set anew where needed, so one shape's paint does
 * not leak into the next.
 */
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { drawText, type TextStyle } from '#chart/engine/marks/labels/drawLabels.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** The fill is painted first, then the stroke. */
export interface Paint {
  fill?: string
  stroke?: string
  width?: number
  dash?: readonly number[]
  alpha?: number
}

/** What an analysis draws, in CSS px. A text's `at.y` is the middle of its line. */
export type Shape =
  | { kind: 'path'; points: readonly Point[]; paint: Paint }
  | { kind: 'box'; rect: Rect; radius: number; paint: Paint }
  | { kind: 'dot'; at: Point; radius: number; paint: Paint }
  | { kind: 'text'; at: Point; text: string; style: TextStyle & { halo?: string; alpha?: number } }

/**
 * One shared array, because `drawShapes` compares dashes by identity.
 */
const SOLID: readonly number[] = []

export function drawShapes(ctx: Surface, shapes: readonly Shape[]): void {
  let shownDash = SOLID
  // Puts the canvas into the state that `shownDash` claims. Without it a dash left by earlier
  // drawing would stay on the first solid shapes.
  ctx.setLineDash(SOLID)
  ctx.lineJoin = 'round'
  for (const shape of shapes) {
    const dash = (shape.kind !== 'text' && shape.paint.dash) || SOLID
    // Skips the call while the same array is in use. Equal dashes in separate arrays only cost
    // another call.
    if (dash !== shownDash) ctx.setLineDash((shownDash = dash))
    if (shape.kind === 'text') {
      ctx.globalAlpha = shape.style.alpha ?? 1
      drawText(ctx, shape.text, shape.at.x, shape.at.y, shape.style)
      continue
    }
    ctx.beginPath()
    // No `moveTo` is needed: on an empty path the first `lineTo` just sets the starting point. The
    // path is not closed, so a stroke leaves the last side open.
    if (shape.kind === 'path') for (const { x, y } of shape.points) ctx.lineTo(x, y)
    else if (shape.kind === 'dot') ctx.arc(shape.at.x, shape.at.y, shape.radius, 0, 2 * Math.PI)
    else ctx.roundRect(shape.rect.x, shape.rect.y, shape.rect.width, shape.rect.height, shape.radius)
    paintPath(ctx, shape.paint)
  }
}

/** Returns the rectangle between two corners, whichever way the price scale runs. */
export function rectBetween(a: Point, b: Point): Rect {
  // Corners (10, 50) and (4, 20) give x 4, y 20, width 6 and height 30.
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), width: Math.abs(b.x - a.x), height: Math.abs(b.y - a.y) }
}

export function rectAround({ x, y }: Point, width: number, height = width): Rect {
  return { x: x - width / 2, y: y - height / 2, width, height }
}

export function centerOf({ x, y, width, height }: Rect): Point {
  return { x: x + width / 2, y: y + height / 2 }
}

/** Returns a triangle on a level base. */
export function triangle(x: number, apexY: number, baseY: number, halfWidth: number): Point[] {
  // Points up on the screen if `apexY` is less than `baseY`, otherwise down.
  return [
    { x, y: apexY },
    { x: x - halfWidth, y: baseY },
    { x: x + halfWidth, y: baseY },
  ]
}

function paintPath(ctx: Surface, { fill, stroke, width = 1, alpha = 1 }: Paint): void {
  // One opacity covers both fill and stroke.
  ctx.globalAlpha = alpha
  if (fill) {
    ctx.fillStyle = fill
    ctx.fill()
  }
  if (stroke) {
    ctx.strokeStyle = stroke
    ctx.lineWidth = width
    ctx.stroke()
  }
}
