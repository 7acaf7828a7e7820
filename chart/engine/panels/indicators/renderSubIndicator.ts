import { indicatorColors } from '#chart/engine/color/indicatorColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { valueToY } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import { panelBarsOf, resultOn } from '#chart/engine/panels/panelBars.ts'
import { renderGenericSubIndicator } from './genericSubIndicator.ts'
import {
  ZONE_RANGE_PADDING,
  type SubIndicatorCall,
  type SubIndicatorOperation,
  type SubIndicatorOperations,
  type SubIndicatorPlot,
} from './SubIndicatorPainter.ts'
import { subIndicatorCallOf } from './subIndicatorTable.ts'

/** The distance in CSS px from the middle of a triangle to its tip, its base and its corners. */
const MARKER_RADIUS = 5
/** The range of the RSI line on which the triangles are placed. */
const RSI_RANGE = { min: -100 * ZONE_RANGE_PADDING, max: 100 * (1 + ZONE_RANGE_PADDING) }

/** Draws the content of a built-in indicator's panel. It stays empty where its painter was not handed in. */
export function renderSubIndicator(context: PassContext, entry: SubIndicatorEntry, rect: Rect): void {
  const { ctx, theme } = context
  const colors = entry.colors && indicatorColors(entry.type, entry.colors, theme)
  const call = subIndicatorCallOf({ ...entry, colors }, theme)
  if (!call) return renderGenericSubIndicator(context, entry, rect)
  const painter = context.renderers.subIndicatorRenderer
  if (!painter) return

  const { bullish: up, bearish: down } = theme.colors
  const bars = panelBarsOf(context)
  const plot = { bars, result: resultOn(bars, entry.result), top: rect.y, height: rect.height, up, down }
  ctx.save()
  painter.setActiveSubIndicator(colors, entry.config)
  perform(painter, call, plot)
  painter.setActiveSubIndicator()
  ctx.restore()
  if (entry.type === 'DIVERGENCE') drawDivergenceMarkers(context, plot)
}

function perform<Name extends SubIndicatorOperation>(
  operations: SubIndicatorOperations,
  { operation, options }: SubIndicatorCall<Name>,
  plot: SubIndicatorPlot,
): void {
  operations[operation](plot, options)
}

/** Draws the divergence triangles. Bullish ones point up on the screen, also on an inverted scale. */
function drawDivergenceMarkers({ ctx, viewport }: PassContext, plot: SubIndicatorPlot): void {
  const { start, end, xOf } = plot.bars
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
      const x = xOf(i)
      const y = valueToY(scale, series[i]!)
      ctx.moveTo(x, y + tip)
      ctx.lineTo(x - MARKER_RADIUS, y - tip)
      ctx.lineTo(x + MARKER_RADIUS, y - tip)
    }
    ctx.fillStyle = color
    ctx.fill()
  }
}
