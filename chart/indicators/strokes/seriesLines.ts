import type { Surface } from '#chart/engine/frames/Surface.ts'
import { traceBrokenLine } from '#chart/engine/series/primitives/traceBrokenLine.ts'
import { normalizeCanvasColor } from '#packages/core/theme/colorText.ts'
import { strokePath, type Pen } from './Pen.ts'
import { projectSeries, slotCount, type SeriesProjection } from './projectSeries.ts'
import { valueAt, type Series } from './seriesValues.ts'

/** This buffer is reused between calls to avoid allocation. Its content is valid during one call only. */
let scratch = new Float64Array(0)

/** One path, broken at empty values. Its ends are the surface's: butt ones, so that dots stay apart, unless changed. */
export function strokeSeries(ctx: Surface, values: Series, pen: Pen, projection: SeriesProjection): void {
  const count = slotCount(projection)
  if (scratch.length < count) scratch = new Float64Array(2 * count)
  const ys = projectSeries(values, projection, scratch)
  const startX = projection.xOf(projection.startIndex)
  const step = projection.xOf(projection.startIndex + 1) - startX
  traceBrokenLine(ctx, ys, count, startX, step)
  strokePath(ctx, pen)
}

/** A script's plot: the same with round ends. */
export function strokeSeriesPolyline(ctx: Surface, values: Series, pen: Pen, projection: SeriesProjection): void {
  ctx.lineCap = 'round'
  strokeSeries(ctx, values, pen, projection)
}

/**
 * Each segment in the colour of the bar at which it ends. A colour of null leaves that segment out; a missing one is
 * the pen's. The dash is the caller's.
 */
export function strokeColoredSeriesPolyline(
  ctx: Surface,
  values: Series,
  barColors: ArrayLike<string | null | undefined>,
  { color: baseColor, width = 1 }: Omit<Pen, 'style'>,
  { startIndex, endIndex, xOf, yOf }: SeriesProjection,
): void {
  ctx.lineWidth = width
  ctx.lineJoin = ctx.lineCap = 'round'
  for (let i = startIndex + 1; i <= endIndex; i++) {
    const from = valueAt(values, i - 1)
    const to = valueAt(values, i)
    const color = barColors[i]
    if (Number.isNaN(from) || Number.isNaN(to) || color === null) continue
    ctx.strokeStyle = normalizeCanvasColor(color ?? baseColor)
    ctx.beginPath()
    ctx.moveTo(xOf(i - 1), yOf(from))
    ctx.lineTo(xOf(i), yOf(to))
    ctx.stroke()
  }
}
