/*
 * Paints a small card with a heading and wrapped body lines beside a rectangle on the chart. The
 * texts are wrapped and measured first, because the card's size follows from the lines they take.
 * With that size a place is chosen among four candidates, then ground, border and accent bar are
 * painted, and the texts go on top. Nothing is stored between calls, but the canvas is left with
 * changed styles.
 */
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { accentText, wrapText } from '#chart/engine/annotations/annotationText.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { overlapArea, type Rect } from '#chart/engine/frames/Surface.ts'
import { fromHitRect, isLabelSized } from '#chart/engine/input/targets/hitAreas.ts'
import type { MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { acceptedColor, drawText } from './drawLabels.ts'

/** The card's sizes in CSS px. The text begins further in than the padding, beside the accent bar. */
const CARD = {
  maxWidth: 220,
  fontSize: 12,
  lineHeight: 16,
  paddingX: 10,
  paddingY: 8,
  titleGap: 4,
  textX: 14,
  radius: 7,
}
const PLACING = { plotInset: 4, gap: 10, margin: 2 }
const ACCENT_BAR = { width: 3, radius: 2 }
const ALPHA = { ground: 0.96, accentBar: 0.85, border: 0.42 }

interface TextCard {
  title: string
  /** Each text begins a line, and takes as many as it needs. */
  body: readonly string[]
  color: string
}

/** Draws what there is to say of something on the chart, beside its `anchor` and not over labels. */
export function drawTextCard(context: MarksContext, anchor: Rect, { title, body, color: givenColor }: TextCard): void {
  const { ctx, theme } = context
  const [titleFont, bodyFont] = [canvasFont(CARD.fontSize, 600), canvasFont(CARD.fontSize)]
  const textWidth = CARD.maxWidth - 2 * CARD.paddingX
  const heading = wrapText(ctx, titleFont, title, textWidth, 1)
  const texts = body.map((text) => wrapText(ctx, bodyFont, text, textWidth))
  const lines = texts.flatMap((text) => text.lines)
  const width = Math.ceil(Math.max(heading.width, ...texts.map((text) => text.width))) + 2 * CARD.paddingX
  // One title line, the body lines and the gap: two body lines give 2 * 8 + 16 * 3 + 4 = 68 px.
  const height = 2 * CARD.paddingY + CARD.lineHeight * (1 + lines.length) + CARD.titleGap
  const card = placeCard(context, anchor, width, height)
  const color = acceptedColor(context, givenColor)
  drawCard(context, card, color)

  const [x, titleY] = [card.x + CARD.textX, card.y + CARD.paddingY + CARD.lineHeight / 2]
  ctx.globalAlpha = 1
  drawText(ctx, heading.lines[0] ?? '', x, titleY, { font: titleFont, color: accentText(theme, color) })
  const style = { font: bodyFont, color: getCardPalette(theme).body }
  lines.forEach((line, k) => drawText(ctx, line, x, titleY + CARD.titleGap + (k + 1) * CARD.lineHeight, style))
}

function placeCard({ viewport, annotationHitAreas }: MarksContext, anchor: Rect, width: number, height: number): Rect {
  const { plotInset, gap, margin } = PLACING
  const plot = getPlotClipRect(viewport.getConfig())
  // The anchor counts as a label too, since the clamping below can push a candidate back over it.
  const labels = [anchor, ...annotationHitAreas.filter(isLabelSized).map(({ rect }) => fromHitRect(rect))]
  const [centredX, centredY] = [anchor.x + (anchor.width - width) / 2, anchor.y + (anchor.height - height) / 2]
  // The order is the preference: above, right, left, below. The left and top limits are applied
  // last, so a card too large for the plot keeps its beginning inside and runs over at the right
  // or bottom.
  const candidates = [
    { x: centredX, y: anchor.y - gap - height },
    { x: anchor.x + anchor.width + gap, y: centredY },
    { x: anchor.x - gap - width, y: centredY },
    { x: centredX, y: anchor.y + anchor.height + gap },
  ].map(({ x, y }) => ({
    x: Math.round(Math.max(plot.x + plotInset, Math.min(x, plot.x + plot.width - plotInset - width))),
    y: Math.round(Math.max(plot.y + plotInset, Math.min(y, plot.y + plot.height - plotInset - height))),
    width,
    height,
  }))
  const covered = candidates.map((card) => overlapArea(grown(card, margin), labels))
  // `indexOf` finds the first minimum, so among equally free places the earlier candidate wins.
  return candidates[covered.indexOf(Math.min(...covered))]!
}

function drawCard({ ctx, theme }: MarksContext, { x, y, width, height }: Rect, color: string): void {
  const { bg, shadow } = getCardPalette(theme)
  ctx.beginPath()
  // The half pixel inset keeps the 1 px border, which is centred on the path, within the card's
  // box.
  ctx.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, CARD.radius)
  ctx.globalAlpha = ALPHA.ground
  ctx.fillStyle = bg
  ctx.shadowColor = shadow
  ctx.shadowBlur = 8
  ctx.shadowOffsetY = 2
  ctx.fill()
  // Without this the border and the accent bar would cast shadows as well.
  ctx.shadowColor = 'transparent'
  ctx.globalAlpha = ALPHA.border
  // The fill colour is set along with the stroke because the accent bar below is filled with it.
  ctx.strokeStyle = ctx.fillStyle = color
  ctx.lineWidth = 1
  ctx.stroke()

  ctx.beginPath()
  // The bar leaves out the rounded corners: on a card 68 px high it starts 7 px down and is 54 px
  // long.
  ctx.roundRect(x, y + CARD.radius, ACCENT_BAR.width, height - 2 * CARD.radius, ACCENT_BAR.radius)
  ctx.globalAlpha = ALPHA.accentBar
  ctx.fill()
}

function getCardPalette(theme: ThemeConfig) {
  const shadow = isLightTheme(theme) ? 'rgba(0,0,0,0.12)' : 'rgba(0,0,0,0.4)'
  return { bg: theme.colors.backgroundElevated, body: theme.colors.text, shadow }
}

export function grown({ x, y, width, height }: Rect, by: number): Rect {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by }
}
