import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'

/** Half the height of a figure, as a share of the font's size. */
const HALF_FIGURE_HEIGHT = 0.35

interface LabelLook {
  /** The size of the surface's font, which the caller has set to measure the text. */
  fontSizePx: number
  radiusPx: number
  /** Goes under a translucent `fill`, so that what lies behind the box does not run through the text. */
  ground?: string
  fill: string
  textColor: string
}

/** A rounded box with its text in the middle. Edges and baseline lie on device pixels, and the height never varies. */
export function drawLabelBox(ctx: Surface, box: Rect, text: string, look: LabelLook): void {
  const metrics = crispLineMetrics(ctx)
  const left = metrics.edgeX(box.x)
  const width = metrics.edgeX(box.x + box.width) - left
  const top = metrics.edgeY(box.y)
  const height = Math.floor(box.height * metrics.scaleY) / metrics.scaleY
  ctx.beginPath()
  ctx.roundRect(left, top, width, height, look.radiusPx)
  for (const color of look.ground ? [look.ground, look.fill] : [look.fill]) {
    ctx.fillStyle = color
    ctx.fill()
  }
  ctx.fillStyle = look.textColor
  ctx.textAlign = 'center'
  ctx.textBaseline = 'alphabetic'
  ctx.fillText(text, left + width / 2, metrics.edgeY(top + height / 2 + look.fontSizePx * HALF_FIGURE_HEIGHT))
}
