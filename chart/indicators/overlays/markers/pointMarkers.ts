/*
 * Draws marks at single bars: a dot for each SAR value, and triangles beyond the fractal highs and
 * lows. Both walk the bars in view and skip those whose value is NaN. The triangles of one side
 * share one path, which is painted once after the loop.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'

const COLOR = '#ff5722'
const RADIUS_PX = 2.5

/** CSS px from the price. */
const APEX_PX = 2
const BASE_PX = 14
const HALF_WIDTH_PX = 6

export function renderSAR({ ctx, startIndex, endIndex, xOf, yOf }: PricePane, { values, colors }: Overlay): void {
  ctx.fillStyle = colors[0] || COLOR
  for (let i = startIndex; i <= endIndex; i++) {
    const price = valueAt(values.sar, i)
    if (Number.isNaN(price)) continue
    // A fresh path for each dot; otherwise `arc` would link it to the previous one and `fill`
    // would paint the earlier dots again.
    ctx.beginPath()
    ctx.arc(xOf(i), yOf(price), RADIUS_PX, 0, 2 * Math.PI)
    ctx.fill()
  }
}

/** Triangles that point at the highs and lows from outside the bars. */
export function renderFractal(pane: PricePane, { values }: Overlay): void {
  // `??` turns to the second name only when the first series is absent, not when it holds nothing
  // but NaN.
  drawTriangles(pane, values.upFractal ?? values.fractalUp, RED, pane.upward)
  drawTriangles(pane, values.downFractal ?? values.fractalDown, GREEN, -pane.upward)
}

function drawTriangles(pane: PricePane, prices: Series | undefined, color: string, awayFromBar: number): void {
  const { ctx } = pane
  ctx.beginPath()
  for (let i = pane.startIndex; i <= pane.endIndex; i++) {
    const price = valueAt(prices, i)
    if (Number.isNaN(price)) continue
    const x = pane.xOf(i)
    const y = pane.yOf(price)
    // With `awayFromBar` at −1 and a price at y 100, the tip is at 98 and the base at 86.
    ctx.moveTo(x, y + awayFromBar * APEX_PX)
    ctx.lineTo(x - HALF_WIDTH_PX, y + awayFromBar * BASE_PX)
    ctx.lineTo(x + HALF_WIDTH_PX, y + awayFromBar * BASE_PX)
    ctx.closePath()
  }
  ctx.fillStyle = color
  ctx.fill()
  strokePath(ctx, { color: '#fff' })
}
