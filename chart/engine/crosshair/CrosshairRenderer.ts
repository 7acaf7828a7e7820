import { axisFont } from '#chart/engine/axes/AxisLabel.ts'
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import { hoveredElementAt, timeAxisMarksOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { drawPriceBubble, drawTimeBubble } from './axisBubbles.ts'
import { crosshairStyle } from './crosshairStyle.ts'
import { describeBar } from './describeBar.ts'
import { drawInfoPanel } from './infoPanel.ts'

const DOT = { radiusPx: 3.5, glowPx: 6 }

interface HoveredBar {
  /** On a derived chart type this holds the element's x and time, and the index of the bar that it comes from. */
  position: MousePosition
  /** The bar is absent over an empty slot, over a bar that replay hides, and on a kagi chart. */
  bar?: Candle
  previous?: Candle
}

/**
 * Draws what follows the pointer, on the overlay canvas: two lines, a dot on the close, a bubble on each axis and the
 * bar's information panel.
 */
export class CrosshairRenderer extends RenderPass {
  render(): void {
    const { context } = this
    const { ctx, theme, mousePosition: pointer } = context
    const config = context.viewport.getConfig()
    const plot = getPlotClipRect(config)
    const area = getPlotClipRect(config, config.height - timeAxisHeight(context.mobile))
    const hovered = pointer && contains(area, pointer) && findHoveredBar(context)
    if (!hovered) return

    const { position, bar, previous } = hovered
    const style = crosshairStyle(theme)
    if (bar) this.drawCloseDot(position.x, bar, plot)
    const line = beginHairline(ctx, style.line)
    line.horizontal(position.y, area.x, area.x + area.width)
    if (contains(area, position)) line.vertical(position.x, area.y, area.y + area.height)
    ctx.strokeStyle = theme.colors.crosshair
    ctx.stroke()
    ctx.globalAlpha = 1

    ctx.font = axisFont()
    if (contains(plot, pointer)) drawPriceBubble(context, position, style)
    // Beside the elements of a derived type, the pointer's time is not that of the axis.
    const hasTime = Number.isFinite(position.time) && (bar || !timeAxisMarksOf(context))
    if (hasTime) drawTimeBubble(context, position, style)
    if (bar && context.showCrosshairInfoPanel && !position.isExternal && !this.isPlaceTaken())
      drawInfoPanel(context, position, describeBar(context, bar, previous), style)
  }

  /**
   * The panel stands right beside the pointer, where the card of a hovered line or analysis opens. It would cover a text
   * that is being read, and the bars between which somebody draws.
   */
  private isPlaceTaken(): boolean {
    const { context } = this
    return (
      context.isOverTextDrawing ||
      context.isDrawing ||
      (context.hoveredAnnotation?.kind === 'hline' && !!context.hoveredAnnotation.detail) ||
      !!context.renderers.marksRenderer?.hasTooltip() ||
      (!isDerivedChartType(context.chartType) && !!context.renderers.analysesRenderer?.hasTooltip())
    )
  }

  private drawCloseDot(x: number, { open, close }: Candle, plot: Rect): void {
    const { ctx, viewport, theme } = this.context
    const y = viewport.priceToY(close)
    // A manual scale can put the close where a panel is.
    if (!contains(plot, { x, y })) return
    ctx.fillStyle = ctx.shadowColor = close >= open ? theme.colors.bullish : theme.colors.bearish
    ctx.shadowBlur = DOT.glowPx
    ctx.beginPath()
    ctx.arc(x, y, DOT.radiusPx, 0, 2 * Math.PI)
    ctx.fill()
    ctx.shadowBlur = 0
    ctx.strokeStyle = theme.colors.crosshairLabel
    ctx.lineWidth = 1
    ctx.stroke()
  }
}

/** Returns what stands under the pointer; null without a pointer or without bars. */
export function findHoveredBar(context: PassContext): HoveredBar | null {
  const { viewport, mousePosition: position } = context
  const bars = viewport.getAllCandles()
  if (!position || bars.length === 0) return null

  if (isDerivedChartType(context.chartType)) {
    const element = hoveredElementAt(context, position.x)
    if (!element) return { position }
    const { bar, previousBar: previous, x, time, index } = element
    return { position: { ...position, x, time, index }, bar, previous }
  }
  if (position.index > lastKnownIndex(viewport)) return { position }
  return { position, bar: bars.at(position.index), previous: bars.at(position.index - 1) }
}
