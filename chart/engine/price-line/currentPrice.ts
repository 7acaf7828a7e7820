import { axisFont, FIGURE_DROP_PX, type AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import { formatAxisPrice } from '#chart/engine/axes/price/priceLabels.ts'
import { isQuotePrice } from '#chart/engine/bars/live/formingBar.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { changeReferenceOf } from '#chart/engine/legend/readouts/barReadouts.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'

interface CurrentPrice {
  price: number
  isUp: boolean
}

/** All sizes in this file are in CSS px. */
const HEIGHT = { desktop: 20, phone: 18 }
const PADDING = 6
const TIP = 5
const RADIUS = 3

/**
 * Returns the live quote, or else the last bar's close. In replay that is the last revealed bar, and when the line
 * follows the view it is the last visible one.
 */
export function currentPrice(context: PassContext): CurrentPrice | undefined {
  const { viewport, isReplay, priceLineFollowsView, latestQuotePrice: quote } = context
  const last = lastKnownIndex(viewport)
  if (last < 0) return undefined
  const bars = viewport.getAllCandles()
  const index = priceLineFollowsView && !isReplay ? clamp(Math.floor(viewport.getEndIndex()), 0, last) : last
  const isLive = !isReplay && !priceLineFollowsView && viewport.getClipIndex() < 0
  const bar = bars.at(index)!
  const price = isLive && isQuotePrice(quote) ? quote : bar.close
  return { price, isUp: price >= changeReferenceOf(context, bar, bars.at(index - 1)) }
}

/**
 * Places the badge at the start of the axis, or as far into the plot as its text needs. A price outside the pane pins
 * it to that edge.
 */
export function layoutPriceBadge(context: PassContext, price: number, bounds: VerticalSpan): AxisLabel {
  const { ctx, viewport, mobile } = context
  const { width: chartWidth, padding } = viewport.getConfig()
  const text = formatAxisPrice(context, price)
  const width = Math.ceil(measureTextInFont(ctx, axisFont(), text)) + 2 * PADDING
  const height = HEIGHT[mobile ? 'phone' : 'desktop']
  const x = Math.max(padding.left, chartWidth - Math.max(padding.right, width))
  const top = Math.min(Math.round(viewport.priceToY(price) - height / 2), Math.floor(bounds.bottom) - height)
  return { text, x, y: Math.max(bounds.top, top), width, height }
}

export function drawPriceBadge(ctx: Surface, { text, x, y, width, height }: AxisLabel, color: string): void {
  const right = x + width
  const middle = y + height / 2
  ctx.fillStyle = color
  ctx.beginPath()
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
