import { axisFont, blankLabels, crowds, FIGURE_DROP_PX, type AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import { formatAxisPrice } from '#chart/engine/axes/price/priceLabels.ts'
import { scaleBadgeUnder } from '#chart/engine/axes/price/scaleBadge.ts'
import { barTimeReaderOf } from '#chart/engine/axes/time/BarTimeReader.ts'
import { blindTimeLabel } from '#chart/engine/axes/time/trainingBlind.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { timeBubbleText } from './barTimeTexts.ts'
import type { CrosshairStyle } from './crosshairStyle.ts'

/** All sizes in this file are in CSS px. */
const HEIGHT = 20
const PRICE = { minWidth: 65, padding: 14 }
const TIME = { blindWidth: 74, padding: 16 }
const FIGURE_HEIGHT = 8

/** Draws the bubble on the price axis. Like the time bubble, it expects the axis font to be set on the surface. */
export function drawPriceBubble(context: PassContext, { y, price }: MousePosition, style: CrosshairStyle): void {
  const { viewport, renderers } = context
  const config = viewport.getConfig()
  const plot = getPlotClipRect(config)
  const text = formatAxisPrice(context, price)
  const width = Math.max(PRICE.minWidth, textWidth(context, text) + PRICE.padding)
  // A long price reaches into the plot rather than off the canvas.
  const x = clamp(plot.x + plot.width, 0, config.width - width)
  const top = clamp(Math.round(y) - HEIGHT / 2, plot.y, plot.y + plot.height - HEIGHT)
  const bubble = { text, x, y: top, width, height: HEIGHT }
  const { gridRenderer, priceLinePass } = renderers
  blankLabels(context, scaleBadgeUnder(context, [bubble]))
  // A price badge with half-covered figures could be misread, so it is blanked. Its tip still shows where the price is.
  blankLabels(
    context,
    priceLinePass.shownBoxes().filter((box) => crowds(figuresOf(box), bubble)),
  )
  // Blanking a label that the price badge has replaced would cut a piece out of the badge.
  drawBubble(
    context,
    bubble,
    gridRenderer.getPriceAxisLabels().filter((label) => !priceLinePass.hides(label)),
    style,
  )
}

export function drawTimeBubble(context: PassContext, { x, time }: MousePosition, style: CrosshairStyle): void {
  const config = context.viewport.getConfig()
  const plot = getPlotClipRect(config)
  const blindLabel = blindTimeLabel(context, time)
  const text = blindLabel ?? timeBubbleText(barTimeReaderOf(context), time)
  const width = blindLabel ? TIME.blindWidth : textWidth(context, text) + TIME.padding
  const left = clamp(Math.round(x - width / 2), plot.x, plot.x + plot.width - width)
  const bubble = { text, x: left, y: config.height - timeAxisHeight(context.mobile), width, height: HEIGHT }
  drawBubble(context, bubble, context.renderers.gridRenderer.getTimeAxisLabels(), style)
}

function figuresOf(box: Rect): Rect {
  return { ...box, y: box.y + (box.height - FIGURE_HEIGHT) / 2, height: FIGURE_HEIGHT }
}

function textWidth({ ctx }: PassContext, text: string): number {
  return Math.ceil(measureTextInFont(ctx, axisFont(), asZeros(text)))
}

function drawBubble(context: PassContext, bubble: AxisLabel, beneath: readonly Rect[], style: CrosshairStyle) {
  const { ctx } = context
  blankLabels(
    context,
    beneath.filter((label) => crowds(label, bubble)),
  )
  drawBox(ctx, bubble, style.label)
  ctx.fillStyle = style.labelText
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(bubble.text, bubble.x + bubble.width / 2, bubble.y + bubble.height / 2 + FIGURE_DROP_PX)
}
