import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'

/**
 * One polygon in the surface's fill style, between two edges from `projectSeries`, whichever is on top. Bars at which
 * an edge is missing are bridged.
 */
export function fillBetween(
  pane: PricePane,
  first: Float64Array,
  second: Float64Array,
  range: IndexRange = pane,
): void {
  const { ctx, startIndex, xOf } = pane
  const from = range.startIndex - startIndex
  const to = range.endIndex - startIndex
  const startX = xOf(startIndex)
  const step = xOf(startIndex + 1) - startX
  ctx.beginPath()
  for (let k = from; k <= to; k++) if (!Number.isNaN(first[k]! + second[k]!)) ctx.lineTo(startX + k * step, first[k]!)
  for (let k = to; k >= from; k--) if (!Number.isNaN(first[k]! + second[k]!)) ctx.lineTo(startX + k * step, second[k]!)
  ctx.fill()
}
