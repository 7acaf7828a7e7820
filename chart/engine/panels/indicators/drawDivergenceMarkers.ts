import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { valueToY } from '#chart/engine/panels/PanelScale.ts'
import { ZONE_RANGE_PADDING, type SubIndicatorPlot } from './SubIndicatorPainter.ts'

/** CSS px from the middle of a triangle to its tip, its base and its corners. */
const MARKER_RADIUS = 5
/** The range on which the RSI beneath them is drawn. */
const RSI_RANGE = { min: -100 * ZONE_RANGE_PADDING, max: 100 * (1 + ZONE_RANGE_PADDING) }

/** On an upright surface: bullish marks point up on the screen, whichever way the scale runs. */
export function drawDivergenceMarkers({ ctx, viewport }: PassContext, plot: SubIndicatorPlot): void {
  const { start, end } = viewport.getVisibleRange()
  const scale = { top: plot.top, height: plot.height, ...RSI_RANGE, inverted: viewport.getInvertScale() }
  const sides = [
    { series: plot.result.values.bull, color: plot.up, tip: -MARKER_RADIUS },
    { series: plot.result.values.bear, color: plot.down, tip: MARKER_RADIUS },
  ]
  for (const { series, color, tip } of sides) {
    if (!series) continue
    ctx.beginPath()
    for (let i = start; i <= end; i++) {
      if (!Number.isFinite(series[i])) continue
      const x = viewport.indexToX(i)
      const y = valueToY(scale, series[i]!)
      ctx.moveTo(x, y + tip)
      ctx.lineTo(x - MARKER_RADIUS, y - tip)
      ctx.lineTo(x + MARKER_RADIUS, y - tip)
    }
    ctx.fillStyle = color
    ctx.fill()
  }
}
