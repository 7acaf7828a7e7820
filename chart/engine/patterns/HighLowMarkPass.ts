import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import type { HighLowPainter } from '#chart/engine/parts.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'

/** The types that draw highs and lows on the bar axis. */
const MARKED_TYPES = new Set<ChartType>([
  'candle',
  'hollow',
  'volume_candle',
  'ohlc',
  'heikinashi',
  'high_low',
  'hlc_area',
])
/** CSS px. */
const FONT_SIZE = { desktop: 11, phone: 10 }
const LEADER = { gap: 2, length: 14, textGap: 4 }

interface Extreme {
  index: number
  price: number
}

/** Writes the highest and the lowest price in view beside their bars. */
export class HighLowMarkPass extends RenderPass implements HighLowPainter {
  private drawnKey = ''

  needsFullRedraw(): boolean {
    return computeKey(this.findExtremes()) !== this.drawnKey
  }

  drawHighLowMarks(plotBottom: number): void {
    const extremes = this.findExtremes()
    this.drawnKey = computeKey(extremes)
    for (const extreme of extremes) this.drawMark(extreme, plotBottom)
  }

  /** Of bars with the same price the first counts, so that a mark stays put while a new bar only equals it. */
  private findExtremes(): Extreme[] {
    const { showHighLowMarks, chartType, viewport } = this.context
    const { candles, start, end } = viewport.getVisibleRange()
    if (!showHighLowMarks || !MARKED_TYPES.has(chartType) || end < start) return []
    const { high, low } = candles
    let [highest, lowest] = [start, start]
    for (let i = start + 1; i <= end; i++) {
      if (high[i]! > high[highest]!) highest = i
      if (low[i]! < low[lowest]!) lowest = i
    }
    const top = { index: highest, price: high[highest]! }
    return low[lowest] === top.price ? [top] : [top, { index: lowest, price: low[lowest]! }]
  }

  private drawMark({ index, price }: Extreme, plotBottom: number): void {
    const { context } = this
    const { ctx, viewport, theme } = context
    const plot = getPlotClipRect(viewport.getConfig())
    const x = viewport.indexToX(index)
    const priceY = viewport.priceToY(price)
    if (x < plot.x || x > plot.x + plot.width || !Number.isFinite(priceY)) return

    const size = FONT_SIZE[context.mobile ? 'phone' : 'desktop']
    const y = clamp(priceY, plot.y + size / 2 + 1, plotBottom - size / 2 - 1)
    // In a low chart the extreme lies under the legend, where its label would show through the legend's figures.
    const legend = legendBox(context)
    const isAsHighAsLegend = y - size / 2 < legend.y + legend.height || y < context.legendTopInset
    if (isAsHighAsLegend && x < legend.x + legend.width) return
    const inwards = x > plot.x + plot.width / 2 ? -1 : 1
    const from = x + inwards * (viewport.getCandleWidth() / 2 + LEADER.gap)
    const to = from + inwards * LEADER.length
    const text = formatPrice(context, price)
    const font = canvasFont(size)
    const width = measureTextInFont(ctx, font, text)
    const left = inwards > 0 ? to + LEADER.textGap : to - LEADER.textGap - width
    // In a narrow chart the edge would cut digits off the label, and the rest would read as another price.
    if (left < plot.x || left + width > plot.x + plot.width) return

    ctx.strokeStyle = ctx.fillStyle = theme.colors.textSecondary
    beginHairline(ctx).horizontal(y, from, to)
    ctx.stroke()
    ctx.globalAlpha = 1
    ctx.font = font
    ctx.textAlign = 'left'
    ctx.textBaseline = 'middle'
    ctx.fillText(text, left, y)
    context.labelBoxes.push({ x: left, y: y - size / 2, width, height: size })
  }
}

function computeKey(extremes: readonly Extreme[]): string {
  return extremes.map(({ index, price }) => `${index}:${price}`).join('|')
}
