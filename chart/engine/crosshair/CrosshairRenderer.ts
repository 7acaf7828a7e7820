import { axisFont } from '#chart/engine/axes/options.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { timeAxisMarksOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { drawPriceBubble, drawTimeBubble } from './axisBubbles.ts'
import { crosshairStyle } from './crosshairStyle.ts'
import { describeBar } from './describeBar.ts'
import { findHoveredBar } from './findHoveredBar.ts'
import { drawInfoPanel } from './infoPanel.ts'

const DOT = { radiusPx: 3.5, glowPx: 6 }

/** What follows the pointer: two lines, a dot on the close, a bubble on each axis and the bar's information panel. */
export class CrosshairRenderer extends RenderPass {
  render(): void {
    const { context } = this
    const { ctx, theme, mousePosition: pointer } = context
    const config = context.viewport.getConfig()
    const plot = getPlotClipRect(config)
    const area = getPlotClipRect(config, config.height - timeAxisHeight(context.mobile))
    const hovered = pointer && holds(area, pointer) && findHoveredBar(context)
    if (!hovered) return

    const { position, bar, previous } = hovered
    const style = crosshairStyle(theme)
    if (bar) this.drawCloseDot(position.x, bar, plot)
    const line = beginHairline(ctx, style.line)
    line.horizontal(position.y, area.x, area.x + area.width)
    if (holds(area, position)) line.vertical(position.x, area.y, area.y + area.height)
    ctx.strokeStyle = theme.colors.crosshair
    ctx.stroke()
    ctx.globalAlpha = 1

    ctx.font = axisFont()
    if (holds(plot, pointer)) drawPriceBubble(context, position, style)
    // Beside the elements of a derived type, the pointer's time is not that of the axis.
    const hasTime = Number.isFinite(position.time) && (bar || !timeAxisMarksOf(context))
    if (hasTime) drawTimeBubble(context, position, style)
    if (bar && context.showCrosshairInfoPanel)
      drawInfoPanel(context, position, describeBar(context, bar, previous), style)
  }

  private drawCloseDot(x: number, { open, close }: Candle, plot: Rect): void {
    const { ctx, viewport, theme } = this.context
    const y = viewport.priceToY(close)
    // A manual scale can put the close where a panel is.
    if (!holds(plot, { x, y })) return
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

function holds(rect: Rect, { x, y }: { x: number; y: number }): boolean {
  return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height
}
