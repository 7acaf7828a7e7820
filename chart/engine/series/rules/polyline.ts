import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { SeriesDrawContext } from './SeriesDrawContext.ts'

export const LINE_WIDTH_PX = 1.5

interface FadeEnd {
  y: number
  alpha: number
}

/** The points of a line. The columns may be longer than `length`. */
export interface Points {
  x: Column
  y: Column
  length: number
}

/** Returns one point for each kept bar, in the frame's one set of columns: the next call overwrites them. */
export function projectPrices(context: SeriesDrawContext, bars: VisibleBars, prices: Column): Points {
  const { x, closeY: y } = context.buffers.screen.place(context.viewport, bars, { close: prices })
  const kept = context.dsSortedIndices
  kept?.forEach((k, n) => {
    x[n] = x[k]!
    y[n] = y[k]!
  })
  return { x, y, length: (kept ?? bars).length }
}

/**
 * Starts a new path along the points; given a level, around what lies between them and it. One function for both:
 * a shorter one is inlined into callers that run once a frame, where its canvas calls take 60 % longer.
 */
export function traceLine(ctx: Surface, { x, y, length }: Points, { toLevelY }: { toLevelY?: number } = {}): void {
  ctx.beginPath()
  ctx.moveTo(x[0]!, y[0]!)
  for (let i = 1; i < length; i++) ctx.lineTo(x[i]!, y[i]!)
  if (toLevelY === undefined) return
  ctx.lineTo(x[length - 1]!, toLevelY)
  ctx.lineTo(x[0]!, toLevelY)
}

/** Strokes the path with round joins, because mitres would spike past the price at every sharp turn. */
export function strokeLine(ctx: Surface, color: string, widthPx = LINE_WIDTH_PX): void {
  ctx.strokeStyle = color
  ctx.lineWidth = widthPx
  ctx.lineJoin = 'round'
  ctx.stroke()
}

export function fillFading(ctx: Surface, color: string, from: FadeEnd, to: FadeEnd): void {
  const gradient = ctx.createLinearGradient(0, from.y, 0, to.y)
  gradient.addColorStop(0, withAlpha(color, from.alpha))
  gradient.addColorStop(1, withAlpha(color, to.alpha))
  ctx.fillStyle = gradient
  ctx.fill()
}
