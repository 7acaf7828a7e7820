import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'

/**
 * One polygon in the surface's fill style, between two edges from `projectSeries`, whichever is on top. Bars at which
 * an edge is missing are bridged. Its corners lie on whole pixel rows: a faint fill shows no difference, and it is
 * painted twice as fast.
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
  const { scaleY } = crispLineMetrics(ctx)
  const trace = (edge: Float64Array, start: number, direction: 1 | -1) => {
    for (let k = start; k >= from && k <= to; k += direction) {
      if (!Number.isNaN(first[k]! + second[k]!)) ctx.lineTo(startX + k * step, Math.round(edge[k]! * scaleY) / scaleY)
    }
  }
  ctx.beginPath()
  trace(first, from, 1)
  trace(second, to, -1)
  ctx.fill()
}
