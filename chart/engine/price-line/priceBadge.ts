/*
 * Lays out and paints the badge that shows a price on the price axis. The layout measures the text
 * in the axis font and returns a box in CSS px, and the drawing fills that box without measuring
 * again, so both must use the same font.
 */
import type { AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import { axisFont, FIGURE_DROP_PX } from '#chart/engine/axes/options.ts'
import { formatAxisPrice } from '#chart/engine/axes/price/priceLabels.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'

/** CSS px, like every size here. */
const HEIGHT = { desktop: 20, phone: 18 }
const PADDING = 6
const TIP = 5
const RADIUS = 3

/** At the start of the axis, or as far into the plot as its text needs. A price out of sight pins it to that end. */
export function layoutPriceBadge(context: PassContext, price: number, bounds: VerticalSpan): AxisLabel {
  const { ctx, viewport, mobile } = context
  const { width: chartWidth, padding } = viewport.getConfig()
  const text = formatAxisPrice(context, price)
  const width = Math.ceil(measureTextInFont(ctx, axisFont(), text)) + 2 * PADDING
  const height = HEIGHT[mobile ? 'phone' : 'desktop']
  // On a chart 800 wide with a right padding of 60, a badge of 50 starts at 740, and one of 80
  // starts at 720, 20 px into the plot.
  const x = Math.max(padding.left, chartWidth - Math.max(padding.right, width))
  // The lower limit is applied first and the upper one last, so in a pane shorter than the badge
  // the top edge wins.
  const top = Math.min(Math.round(viewport.priceToY(price) - height / 2), Math.floor(bounds.bottom) - height)
  return { text, x, y: Math.max(bounds.top, top), width, height }
}

export function drawPriceBadge(ctx: Surface, { text, x, y, width, height }: AxisLabel, color: string): void {
  const right = x + width
  const middle = y + height / 2
  ctx.fillStyle = color
  ctx.beginPath()
  // The tip reaches 5 px left of the box that the layout returned.
  ctx.moveTo(x - TIP, middle)
  ctx.lineTo(x, y)
  ctx.arcTo(right, y, right, middle, RADIUS)
  ctx.arcTo(right, y + height, x, y + height, RADIUS)
  ctx.lineTo(x, y + height)
  ctx.fill()
  ctx.font = axisFont()
  ctx.fillStyle = '#ffffff'
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(text, x + width / 2, middle + FIGURE_DROP_PX)
}
