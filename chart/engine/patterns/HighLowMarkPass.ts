import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'
import { drawText } from '#chart/engine/marks/labels/drawLabels.ts'
import { cardBoxes } from '#chart/engine/marks/labels/LabelBoard.ts'
import type { HighLowPainter } from '#chart/engine/parts.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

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
/** The lengths in this file are in CSS px. */
const FONT_SIZE = { desktop: 11, phone: 10 }
const LEADER = { gap: 2, length: 14, textGap: 4 }

interface Extreme {
  kind: 'high' | 'low'
  index: number
  price: number
}

interface Mark extends Extreme {
  text: string
  /** The horizontal line from the bar to the text. */
  leader: { from: number; to: number; y: number }
  /** The text's preferred box. The plot's edges may still push it inwards. */
  box: Rect
}

/** Writes the highest and the lowest price in view beside their bars. */
export class HighLowMarkPass extends RenderPass implements HighLowPainter {
  private drawnKey = ''

  needsFullRedraw(): boolean {
    return computeKey(this.placeMarks()) !== this.drawnKey
  }

  drawHighLowMarks(plotBottom: number): void {
    const marks = this.placeMarks()
    this.drawnKey = computeKey(marks)
    for (const mark of marks) this.drawMark(mark, plotBottom)
  }

  private placeMarks(): Mark[] {
    return this.findExtremes().flatMap((extreme) => this.placeMark(extreme) ?? [])
  }

  /**
   * Finds the highest and lowest bar. The first of equal bars wins, so a mark does not move when a new bar only equals
   * it.
   */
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
    const top: Extreme = { kind: 'high', index: highest, price: high[highest]! }
    return low[lowest] === top.price ? [top] : [top, { kind: 'low', index: lowest, price: low[lowest]! }]
  }

  private placeMark(extreme: Extreme): Mark | undefined {
    const { context } = this
    const { ctx, viewport } = context
    const plot = getPlotClipRect(viewport.getConfig())
    const x = viewport.indexToX(extreme.index)
    const y = viewport.priceToY(extreme.price)
    if (x < plot.x || x > plot.x + plot.width || !Number.isFinite(y)) return undefined

    const inwards = x > plot.x + plot.width / 2 ? -1 : 1
    const from = x + inwards * (viewport.getCandleWidth() / 2 + LEADER.gap)
    const to = from + inwards * LEADER.length
    const text = formatPrice(context, extreme.price)
    const height = FONT_SIZE[context.mobile ? 'phone' : 'desktop']
    const width = measureTextInFont(ctx, canvasFont(height), text)
    const left = inwards > 0 ? to + LEADER.textGap : to - LEADER.textGap - width
    // In a narrow chart the edge would cut digits off the label, and the rest would read as another price.
    if (left < plot.x || left + width > plot.x + plot.width) return undefined
    const box = { x: left, y: y - height / 2, width, height }
    return { ...extreme, text, leader: { from, to, y }, box: this.moveClearOfBars(box, extreme.kind) }
  }

  /** No bar reaches past the extreme, so half the text's height outwards is always enough. */
  private moveClearOfBars(box: Rect, kind: Extreme['kind']): Rect {
    const { viewport } = this.context
    const { candles, start, end } = viewport.getVisibleRange()
    const isAbove = (kind === 'high') !== viewport.getInvertScale()
    const last = Math.min(end, viewport.xToIndex(box.x + box.width))
    let { y } = box
    for (let i = Math.max(start, viewport.xToIndex(box.x)); i <= last; i++) {
      const barY = viewport.priceToY(candles[kind][i]!)
      if (isAbove ? barY - box.height < y : barY + 1 > y) y = isAbove ? barY - box.height : barY + 1
    }
    return { ...box, y }
  }

  private drawMark({ text, leader, box: wanted }: Mark, plotBottom: number): void {
    const { context } = this
    const { ctx, viewport, theme } = context
    const plot = getPlotClipRect(viewport.getConfig())
    const legend = legendBox(context)
    const isInLegendColumn = wanted.x < legend.x + legend.width
    const top = isInLegendColumn ? legend.y + legend.height : plot.y + 1
    // In a low chart the extreme lies under the legend, where its label would show through the legend's figures.
    if (isInLegendColumn && (leader.y - wanted.height / 2 < top || leader.y < plot.y + context.legendTopInset)) return
    const box = { ...wanted, y: clamp(wanted.y, top, plotBottom - wanted.height - 1) }
    // The mark passes from bar to bar during a pan. If the other labels made room for it, they would jump.
    if ([...context.labelBoxes, ...cardBoxes(context)].some((taken) => overlaps(box, taken))) return

    const color = theme.colors.textSecondary
    ctx.strokeStyle = color
    beginHairline(ctx).horizontal(clamp(leader.y, box.y, box.y + box.height), leader.from, leader.to)
    ctx.stroke()
    ctx.globalAlpha = 1
    // Where the plot is too low for the text to get clear of the bars, the halo keeps it readable.
    const halo = box.y === wanted.y ? undefined : theme.colors.background
    drawText(ctx, text, box.x, box.y + box.height / 2, { font: canvasFont(box.height), color, halo })
    context.labelBoxes.push({ ...box, isExtreme: true })
  }
}

/** The place is part of the key, because the live bar can push a text aside without being an extreme itself. */
function computeKey(marks: readonly Mark[]): string {
  return marks.map(({ index, price, box }) => `${index}:${price}:${box.y}`).join('|')
}
