import { formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { drawText } from '#chart/engine/marks/labels/drawLabels.ts'
import { MarksLayer } from '#chart/engine/marks/MarksLayer.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/**
 * The smallest gap that is marked is 0.5 %. A tiny amount is subtracted so that rounding cannot drop exactly that size.
 */
const LEAST_GAP = 0.005 - 1e-12
/** The lengths in this file are in CSS px. */
const LINE = { dash: [2, 2], alpha: 0.85, reach: 4 }
const TEXT = { fontSize: 12, height: 12, padding: 2, gap: 3, fromCandleWidth: 6, groundAlpha: 0.85 * LINE.alpha }
const TEXT_GROUND = { dark: 'rgba(0,0,0,0.4)', light: 'rgba(255,255,255,0.7)' }

/** Marks each bar that opened away from the close before it, with the size of the gap where bars are wide enough. */
export class GapMarkPass extends MarksLayer {
  hasContent(): boolean {
    return this.context.showGapMarks
  }

  draw(): void {
    const { candles, start, end } = this.context.viewport.getVisibleRange()
    for (let i = Math.max(1, start); i <= end; i++) {
      const prevClose = resolvePrevClose(candles, i)
      const open = candles.open[i]!
      if (prevClose > 0 && open > 0 && Math.abs(open / prevClose - 1) >= LEAST_GAP) this.drawGap(i, prevClose, open)
    }
  }

  private drawGap(index: number, prevClose: number, open: number): void {
    const { ctx, viewport, theme } = this.context
    const x = viewport.indexToX(index)
    if (!this.labels.holdsX(x, LINE.reach)) return
    const candleWidth = viewport.getCandleWidth()
    const left = x - candleWidth / 2 - Math.max(2, 0.6 * candleWidth)
    const right = x - candleWidth / 2 - 1
    const [closeY, openY] = [viewport.priceToY(prevClose), viewport.priceToY(open)]
    const color = open > prevClose ? theme.colors.bullish : theme.colors.bearish
    const path = beginHairline(ctx, LINE)
    path.horizontal(closeY, left, right)
    path.vertical(right, closeY, openY)
    ctx.strokeStyle = color
    ctx.stroke()
    if (candleWidth < TEXT.fromCandleWidth) return

    const text = `${withRealMinus(formatSigned((open / prevClose - 1) * 100, 1))}%`
    const font = canvasFont(TEXT.fontSize)
    const width = measureTextInFont(ctx, font, text) + 2 * TEXT.padding
    const box = {
      x: left - TEXT.gap + TEXT.padding - width,
      y: (closeY + openY - TEXT.height) / 2,
      width,
      height: TEXT.height,
    }
    if (box.x < this.labels.plot.x || !this.labels.take(box)) return
    this.labels.drawLater(() => {
      ctx.globalAlpha = TEXT.groundAlpha
      ctx.fillStyle = TEXT_GROUND[isLightTheme(theme) ? 'light' : 'dark']
      ctx.fillRect(box.x, box.y, box.width, box.height)
      ctx.globalAlpha = 1
      drawText(ctx, text, box.x + TEXT.padding, box.y + box.height / 2 + 0.5, { font, color })
    })
  }
}

/**
 * Returns the previous close. The bar's own value is preferred, because on an ex-dividend day it is lower than the
 * close of the bar before.
 */
function resolvePrevClose({ prevClose, close }: ChartBars, index: number): number {
  return prevClose[index]! > 0 ? prevClose[index]! : close[index - 1]!
}
