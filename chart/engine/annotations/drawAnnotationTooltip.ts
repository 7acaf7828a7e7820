import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { contains, overlapArea, type Rect } from '#chart/engine/frames/Surface.ts'
import { fromHitRect, isLabelSized } from '#chart/engine/input/targets/hitAreas.ts'
import { acceptedColor, drawText } from '#chart/engine/marks/labels/drawLabels.ts'
import type { MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { accentText, wrapText } from './annotationText.ts'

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
const PLACING = { plotInset: 4, gap: 10, margin: 2, anchorSize: 8 }
const ACCENT_BAR = { width: 3, radius: 2 }
const ALPHA = { ground: 0.96, accentBar: 0.85, border: 0.42 }

/** Draws the card with the detail of a hovered line or range, beside the labels rather than over them. */
export function drawAnnotationTooltip(context: MarksContext, annotation: AnalysisAnnotation, position: Point): void {
  const { ctx, theme, annotationHitAreas } = context
  const { kind, detail } = annotation
  const isDrawn = annotationHitAreas.some((area) => area.annotation === annotation)
  if (!isDrawn || !detail || (kind !== 'hline' && kind !== 'range')) return

  const [titleFont, bodyFont] = [canvasFont(CARD.fontSize, 600), canvasFont(CARD.fontSize)]
  const textWidth = CARD.maxWidth - 2 * CARD.paddingX
  const title = wrapText(ctx, titleFont, annotation.text, textWidth, 1)
  const body = wrapText(ctx, bodyFont, detail, textWidth)
  const width = Math.ceil(Math.max(title.width, body.width)) + 2 * CARD.paddingX
  const height = 2 * CARD.paddingY + CARD.lineHeight * (1 + body.lines.length) + CARD.titleGap
  const card = placeCard(context, position, width, height)
  const color = acceptedColor(context, annotation.color)
  drawCard(context, card, color)

  const [x, titleY] = [card.x + CARD.textX, card.y + CARD.paddingY + CARD.lineHeight / 2]
  ctx.globalAlpha = 1
  drawText(ctx, title.lines[0] ?? '', x, titleY, { font: titleFont, color: accentText(theme, color) })
  const style = { font: bodyFont, color: getCardPalette(theme).body }
  body.lines.forEach((line, k) => drawText(ctx, line, x, titleY + CARD.titleGap + (k + 1) * CARD.lineHeight, style))
}

function placeCard(
  { viewport, annotationHitAreas }: MarksContext,
  position: Point,
  width: number,
  height: number,
): Rect {
  const { plotInset, gap, margin, anchorSize } = PLACING
  const plot = getPlotClipRect(viewport.getConfig())
  const labels = annotationHitAreas.filter(isLabelSized).map(({ rect }) => fromHitRect(rect))
  const anchor =
    labels.find((label) => contains(grown(label, margin), position)) ??
    grown({ ...position, width: 0, height: 0 }, anchorSize / 2)
  const [centredX, centredY] = [anchor.x + (anchor.width - width) / 2, anchor.y + (anchor.height - height) / 2]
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
  return candidates[covered.indexOf(Math.min(...covered))]!
}

function drawCard({ ctx, theme }: MarksContext, { x, y, width, height }: Rect, color: string): void {
  const { bg, shadow } = getCardPalette(theme)
  ctx.beginPath()
  ctx.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, CARD.radius)
  ctx.globalAlpha = ALPHA.ground
  ctx.fillStyle = bg
  ctx.shadowColor = shadow
  ctx.shadowBlur = 8
  ctx.shadowOffsetY = 2
  ctx.fill()
  ctx.shadowColor = 'transparent'
  ctx.globalAlpha = ALPHA.border
  ctx.strokeStyle = ctx.fillStyle = color
  ctx.lineWidth = 1
  ctx.stroke()

  ctx.beginPath()
  ctx.roundRect(x, y + CARD.radius, ACCENT_BAR.width, height - 2 * CARD.radius, ACCENT_BAR.radius)
  ctx.globalAlpha = ALPHA.accentBar
  ctx.fill()
}

function getCardPalette(theme: ThemeConfig) {
  const shadow = isLightTheme(theme) ? 'rgba(0,0,0,0.12)' : 'rgba(0,0,0,0.4)'
  return { bg: theme.colors.backgroundElevated, body: theme.colors.text, shadow }
}

function grown({ x, y, width, height }: Rect, by: number): Rect {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by }
}
