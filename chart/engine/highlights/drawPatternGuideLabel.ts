/*
 * Draws a text card with a small pointer aimed at a bar. The card is sized from its measured
 * lines, placed against the bar, and placed again if it would touch the arrow marker. Its final
 * box goes into the context's `labelBoxes` before the card and then the text are painted.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { coversArrow, placeArrowMarker } from './arrows.ts'
import { placeBar, type BarPlace, type PatternGuideLabel } from './highlights.ts'

/** The card's sizes in CSS px. The insets are the least distances from the plot's edges. */
const CARD = { height: 20, heightWithSubText: 34, padding: 6, radius: 4, gapToBar: 12, insetX: 2, insetY: 4 }
/**
 * `size` is both the pointer's height and half its base. `cornerDistance` is measured to its
 * centre, so the base starts at least 3 px from the card's side.
 */
const POINTER = { size: 5, cornerDistance: 8 }
const TEXT_TOP = { main: 5, sub: 20 }

interface Card extends Rect {
  isAbove: boolean
}

/** Draws a callout below the bar, or above it where there is no room. It stands clear of an arrow. */
export function drawPatternGuideLabel(context: PassContext, label: PatternGuideLabel): void {
  const { ctx, viewport, patternArrowMarker } = context
  const bar = placeBar(context, label.index)
  if (!bar) return
  const lines = [
    { text: label.text, font: canvasFont(12, 600), top: TEXT_TOP.main, alpha: 1 },
    ...(label.subText ? [{ text: label.subText, font: canvasFont(12), top: TEXT_TOP.sub, alpha: 0.8 }] : []),
  ]
  ctx.save()
  // Each line is measured in its own font, since the heavier main text runs wider than the same
  // words in the sub text's font.
  const widths = lines.map(({ text, font }) => {
    ctx.font = font
    return measureTextCached(ctx, text)
  })
  const width = Math.ceil(Math.max(...widths)) + 2 * CARD.padding
  const height = label.subText ? CARD.heightWithSubText : CARD.height
  const plot = getPlotClipRect(viewport.getConfig())
  const arrow = patternArrowMarker && placeArrowMarker(context, patternArrowMarker)
  let card = placeCard(bar, width, height, plot)
  if (arrow && coversArrow(card, arrow)) {
    // Treats bar and arrow as one tall bar. With the bar's bottom at 100, a bearish arrow reaches
    // down to 130, and the card moves from 117 to 147 if there is room.
    const both = { x: bar.x, top: Math.min(bar.top, arrow.top), bottom: Math.max(bar.bottom, arrow.bottom) }
    card = placeCard(both, width, height, plot)
  }
  context.labelBoxes.push(card)
  drawCard(ctx, card, bar.x, label.color)

  ctx.fillStyle = '#fff'
  ctx.textAlign = 'center'
  ctx.textBaseline = 'top'
  for (const { text, font, top, alpha } of lines) {
    ctx.font = font
    ctx.globalAlpha = alpha
    ctx.fillText(text, card.x + card.width / 2, card.y + top)
  }
  ctx.restore()
}

function placeCard(bar: BarPlace, width: number, height: number, plot: Rect): Card {
  const lowestY = plot.y + plot.height - CARD.insetY - height
  const belowY = bar.bottom + CARD.gapToBar + POINTER.size
  // In a plot from 0 to 400 a card 34 high may start at 362 at the latest. A bar ending at 350
  // would need 367, so the card goes above it.
  const isAbove = belowY > lowestY
  const y = Math.max(plot.y + CARD.insetY, Math.min(isAbove ? bar.top - CARD.gapToBar - height : belowY, lowestY))
  // The left inset is applied last and wins when the card is wider than the plot, so the text's
  // beginning stays in view.
  const x = Math.max(plot.x + CARD.insetX, Math.min(bar.x - width / 2, plot.x + plot.width - CARD.insetX - width))
  return { x: Math.round(x), y: Math.round(y), width, height, isAbove }
}

function drawCard(ctx: Surface, card: Card, barX: number, color: string): void {
  const towardsBar = card.isAbove ? 1 : -1
  ctx.globalAlpha = 0.92
  ctx.fillStyle = color
  ctx.shadowColor = 'rgba(0,0,0,0.25)'
  ctx.shadowBlur = 8
  ctx.shadowOffsetY = -2 * towardsBar
  ctx.beginPath()
  ctx.roundRect(card.x, card.y, card.width, card.height, CARD.radius)
  ctx.fill()
  // Without this the pointer would cast a shadow of its own onto the card.
  ctx.shadowColor = 'transparent'

  // Near the plot's edge the card is pushed aside, and the pointer follows the bar only as far as
  // the corner distance allows.
  const x = clamp(barX, card.x + POINTER.cornerDistance, card.x + card.width - POINTER.cornerDistance)
  const y = card.isAbove ? card.y + card.height : card.y
  ctx.beginPath()
  ctx.moveTo(x - POINTER.size, y)
  ctx.lineTo(x + POINTER.size, y)
  ctx.lineTo(x, y + POINTER.size * towardsBar)
  ctx.fill()
}
