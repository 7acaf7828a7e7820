import { withAlpha } from '#chart/engine/color/colorText.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

export const LINE_WIDTH_PX = 1.5

export interface FadeEnd {
  y: number
  alpha: number
}

/** The columns may be longer than `length`. */
export interface Points {
  x: Column
  y: Column
  length: number
}

/** One point for each kept bar, in the frame's one set of columns: the next call overwrites them. */
export function projectPrices(context: SeriesDrawContext, bars: VisibleBars, prices: Column): Points {
  const { x, closeY: y } = context.buffers.screen.place(context.viewport, bars, { close: prices })
  const kept = context.dsSortedIndices
  kept?.forEach((k, n) => {
    x[n] = x[k]!
    y[n] = y[k]!
  })
  return { x, y, length: (kept ?? bars).length }
}

/** Starts a new path. */
export function traceLine(ctx: Surface, { x, y, length }: Points): void {
  ctx.beginPath()
  for (let i = 0; i < length; i++) ctx.lineTo(x[i]!, y[i]!)
}

/** Starts a new path around what lies between the line and a level. */
export function traceArea(ctx: Surface, points: Points, levelY: number): void {
  traceLine(ctx, points)
  ctx.lineTo(points.x[points.length - 1]!, levelY)
  ctx.lineTo(points.x[0]!, levelY)
}

/** Round joins, since mitres would spike past the price at every sharp turn. */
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
