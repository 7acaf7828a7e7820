/*
 * Draws a triangle for each fractal value in view, red ones on the high side and green ones on the
 * low side. Both sides go through `drawTriangles` and differ only in series, colour and the sign
 * of their offset.
 */
import { GREEN, RED } from '#chart/engine/color/fixedColors.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'

/** CSS px from the price. */
const APEX_PX = 2
const BASE_PX = 14
const HALF_WIDTH_PX = 6

/** Triangles that point at the highs and lows from outside the bars. */
export function renderFractal(pane: PricePane, { values }: Overlay): void {
  // `pane.upward` is the sign of a y step towards higher prices, so the marks change sides with an
  // inverted scale.
  drawTriangles(pane, values.upFractal ?? values.fractalUp, RED, pane.upward)
  drawTriangles(pane, values.downFractal ?? values.fractalDown, GREEN, -pane.upward)
}

function drawTriangles(pane: PricePane, prices: Series | undefined, color: string, awayFromBar: number): void {
  const { ctx } = pane
  // One path collects all triangles of this side, so the fill and the white outline are each
  // painted once.
  ctx.beginPath()
  for (let i = pane.startIndex; i <= pane.endIndex; i++) {
    const price = valueAt(prices, i)
    if (Number.isNaN(price)) continue
    const x = pane.xOf(i)
    const y = pane.yOf(price)
    ctx.moveTo(x, y + awayFromBar * APEX_PX)
    ctx.lineTo(x - HALF_WIDTH_PX, y + awayFromBar * BASE_PX)
    ctx.lineTo(x + HALF_WIDTH_PX, y + awayFromBar * BASE_PX)
    ctx.closePath()
  }
  ctx.fillStyle = color
  ctx.fill()
  strokePath(ctx, { color: '#fff' })
}
