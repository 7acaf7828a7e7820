import { comparisonRebaseFactor, findComparisonAnchor, type ComparisonSeries } from '#chart/engine/bars/comparisons.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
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
    const factor = comparisonRebaseFactor(candles, aligned, anchor, percentBase)

    ctx.beginPath()
    let isPenDown = false
    for (let i = anchor; i <= end; i++) {
      const price = aligned[i]! * factor
      const hasPrice = Number.isFinite(price)
      if (hasPrice) {
        const x = viewport.indexToX(i)
        const y = withinReach(viewport.priceToY(price))
        if (isPenDown) ctx.lineTo(x, y)
        else ctx.moveTo(x, y)
      }
      isPenDown = hasPrice
    }
    ctx.lineCap = 'round'
    strokeLine(ctx, color)
  }
}
