/*
 * Strokes one line for each comparison series that is not hidden. The visible range gives an
 * anchor bar, the anchor gives one factor for all closes, and the trace runs from there to the
 * range's end, so a pan can change both.
 */
import { comparisonRebaseFactor, findComparisonAnchor, type ComparisonSeries } from '#chart/engine/bars/comparisons.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { traceSeries } from '#chart/engine/series/primitives/traceBrokenLine.ts'
import { strokeLine } from '#chart/engine/series/rules/polyline.ts'

/** Draws other instruments as lines that start on the chart's own price, so that their distance is relative performance. */
export class ComparisonSeriesPass extends RenderPass {
  drawComparisonSeries(): void {
    for (const series of this.context.comparisonSeries) if (!series.hidden) this.drawLine(series)
  }

  private drawLine({ aligned, color }: ComparisonSeries): void {
    const { ctx, viewport } = this.context
    const { candles, start, end } = viewport.getVisibleRange()
    const anchor = findComparisonAnchor(candles, aligned, start, end)
    if (anchor < 0) return
    const percentBase = viewport.getScaleType() === 'percent' ? viewport.getPercentBasePrice() : null
    // If the chart closes at 100 where the other closes at 5000, the factor is 0.02 and a later
    // 5100 is drawn at 102. On the percent scale the base price replaces the 100.
    const factor = comparisonRebaseFactor(candles, aligned, anchor, percentBase)

    const stepPx = viewport.getCandleWidth() + viewport.getCandleSpacing()
    const run = { start: anchor, end, stepPx, xOf: (index: number) => viewport.indexToX(index) }
    traceSeries(ctx, run, aligned, (close) => viewport.priceToY(close * factor))
    ctx.lineCap = 'round'
    strokeLine(ctx, color)
  }
}
