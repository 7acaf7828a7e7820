/*
 * Moves the chart's range so that the priced trades of a question are visible with some space
 * around them. Trades without a bar on the chart are ignored, and a range that already shows the
 * rest stays as it is.
 */
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'

const MIN_BARS = 24
const MIN_PADDING = 3
const PADDING_SHARE = 0.12

/** Brings all trades of a question into view, unless they are there already. `indexOf` finds the bar of the chart. */
export function fitReviewOpsInView(
  viewport: ChartViewport,
  { ops }: ReviewTimeline,
  indexOf: (time: number) => number,
): void {
  const count = viewport.getAllCandles().length
  const indices = ops
    .filter(({ price }) => price !== undefined)
    .map(({ time }) => indexOf(time))
    .filter((index) => index >= 0 && index < count)
  if (indices.length === 0) return
  const [low, high] = [Math.min(...indices), Math.max(...indices)]
  const { startIndex, endIndex } = viewport.getRange()
  if (low >= startIndex && high <= endIndex) return
  const padding = Math.max(MIN_PADDING, Math.ceil((high - low + 1) * PADDING_SHARE))
  const missing = Math.max(0, MIN_BARS - (high - low + 1 + 2 * padding))
  const from = Math.max(0, low - padding - Math.floor(missing / 2))
  // Trades on bars 100 to 109 get 3 bars of padding and 4 more per side, so 93 to 116, which is 24
  // bars. At the chart's start, the lost left side is added on the right.
  const to = Math.min(count - 1, Math.max(high + padding + Math.ceil(missing / 2), from + MIN_BARS - 1))
  viewport.setRange(from, to)
}
