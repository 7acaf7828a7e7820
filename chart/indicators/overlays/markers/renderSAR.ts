/*
 * Draws a filled dot at each SAR value in view, in the instance's first colour or a default.
 */
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'

const COLOR = '#ff5722'
const RADIUS_PX = 2.5

export function renderSAR({ ctx, startIndex, endIndex, xOf, yOf }: PricePane, { values, colors }: Overlay): void {
  ctx.fillStyle = colors[0] || COLOR
  for (let i = startIndex; i <= endIndex; i++) {
    const price = valueAt(values.sar, i)
    // Bars without a value get no dot.
    if (Number.isNaN(price)) continue
    // Without a new path, `arc` would connect this dot to the last.
    ctx.beginPath()
    ctx.arc(xOf(i), yOf(price), RADIUS_PX, 0, 2 * Math.PI)
    ctx.fill()
  }
}
