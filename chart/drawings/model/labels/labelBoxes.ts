// The boxes in which drawings show values and names. All lengths are CSS px.
import type { DrawingThemeColors } from '#chart/drawings/model/drawingColors.ts'
import { asZeros, measureTextCached, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { wrapTextLines } from './wrapTextLines.ts'

const CORNER_RADIUS = 3
const VALUE_INSET = { x: 4, y: 2 }
const NAME_LABEL = {
  fontSize: 11,
  lineHeightFactor: 1.35,
  minTextWidth: 40,
  maxWidth: 240,
  shareOfWidth: 0.5,
  inset: 6,
  topInset: 3,
  accentWidth: 2,
  gap: 4,
}
const ANCHORED_LABEL = { gap: 6, topMargin: 2, maxWidth: 320, shareOfWidth: 0.6 }

export type LabelAlign = 'left' | 'center' | 'right'
export type LabelBaseline = 'top' | 'middle' | 'bottom'
export type LabelSide = 'above' | 'below' | 'middle'

/** The share of a box's width or height that lies before its anchor. */
const SHARE_BEFORE = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 }

interface ValueLabel extends Point {
  text: string
  font: string
  align: LabelAlign
  baseline: LabelBaseline
  fontSize: number
}

interface FloatingLabel extends Point {
  text: string
  align: LabelAlign
  vertical: LabelSide
  /** The colour of the accent bar. */
  color: string
  textColor?: string | undefined
  fontSize?: number | undefined
  /** The label stays inside, and is left out when its anchor lies above or below. */
  bounds: Rect
  colors: DrawingThemeColors
}

interface LabelLayout {
  width: number
  height: number
  lines: string[]
  lineHeight: number
}

interface AnchoredLabel {
  text: string
  font: string
  fontSize: number
  padding: number
  lineHeightFactor: number
  minWidth: number
  minHeight: number
  maxWidth?: number
  anchor: Point
  pane: Rect
}

/** Returns where the ground of a value label lies. */
export function placeValueLabel(ctx: Surface, { text, x, y, align, baseline, fontSize, font }: ValueLabel): Rect {
  const width = measureTextInFont(ctx, font, asZeros(text))
  return {
    x: x - width * SHARE_BEFORE[align] - VALUE_INSET.x,
    y: y - fontSize * SHARE_BEFORE[baseline] - VALUE_INSET.y,
    width: width + 2 * VALUE_INSET.x,
    height: fontSize + 2 * VALUE_INSET.y,
  }
}

/** Returns where the label stands, or null when nothing was painted. */
export function renderFloatingLabel(ctx: Surface, label: FloatingLabel): Rect | null {
  const { x, y, bounds, colors, fontSize = NAME_LABEL.fontSize } = label
  const text = label.text.trim()
  if (!text || !Number.isFinite(x) || !(y >= bounds.y && y <= bounds.y + bounds.height)) return null

  const { inset, topInset, accentWidth, gap } = NAME_LABEL
  const frameWidth = 2 * inset + accentWidth
  const maxWidth = Math.min(NAME_LABEL.maxWidth, bounds.width * NAME_LABEL.shareOfWidth) - frameWidth
  ctx.font = canvasFont(fontSize, 500)
  const lines = wrapTextLines(ctx, text, Math.max(NAME_LABEL.minTextWidth, maxWidth))
  const lineHeight = Math.round(fontSize * NAME_LABEL.lineHeightFactor)
  const width = widest(ctx, lines) + frameWidth
  const height = lines.length * lineHeight + 2 * topInset
  const top = { above: y - height - gap, below: y + gap, middle: y - height / 2 }[label.vertical]
  const box = keepInside({ x: x - width * SHARE_BEFORE[label.align], y: top, width, height }, bounds)
  const ink = { accent: label.color, text: label.textColor ?? colors.text, background: colors.tooltipBg }
  drawLabelBox(ctx, box, { width, height, lines, lineHeight }, fontSize, ink)
  return box
}

export function drawLabelBox(
  ctx: Surface,
  box: Rect,
  { lines, lineHeight }: LabelLayout,
  fontSize: number,
  ink: { accent: string; text: string; background: string },
): void {
  const { inset, topInset, accentWidth } = NAME_LABEL
  fillBox(ctx, box, ink.background)
  ctx.fillStyle = ink.accent
  ctx.fillRect(box.x, box.y + 2, accentWidth, Math.max(0, box.height - 4))
  ctx.font = canvasFont(fontSize, 500)
  ctx.fillStyle = ink.text
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  lines.forEach((line, row) =>
    ctx.fillText(line, box.x + accentWidth + inset, box.y + topInset + (row + 0.5) * lineHeight),
  )
}

/** Fits a box around a text, to the right of the anchor: above it where there is room, else below. */
export function layoutAnchoredLabel(ctx: Surface, label: AnchoredLabel): { fit: LabelLayout; origin: Point } {
  const { anchor, pane, padding } = label
  const { gap, topMargin, maxWidth, shareOfWidth } = ANCHORED_LABEL
  ctx.font = label.font
  const boxWidth = Math.max(label.minWidth, label.maxWidth ?? Math.min(maxWidth, pane.width * shareOfWidth))
  const lines = wrapTextLines(ctx, label.text, boxWidth - 2 * padding)
  const lineHeight = label.fontSize * label.lineHeightFactor
  const width = Math.max(label.minWidth, widest(ctx, lines) + 2 * padding)
  const height = Math.max(label.minHeight, Math.ceil(lines.length * lineHeight) + 2 * padding)
  const above = anchor.y - height - gap
  const top = above >= pane.y + topMargin ? above : anchor.y + gap
  const { x, y } = keepInside({ x: anchor.x + gap, y: top, width, height }, pane)
  return { fit: { width, height, lines, lineHeight }, origin: { x, y } }
}

export function fillBox(ctx: Surface, { x, y, width, height }: Rect, color: string, radius = CORNER_RADIUS): void {
  ctx.fillStyle = color
  ctx.beginPath()
  ctx.roundRect(x, y, width, height, radius)
  ctx.fill()
}

/** Moves a box into an area. One that is too large keeps its top left corner there, where its text begins. */
export function keepInside(box: Rect, area: Rect): Rect {
  return {
    ...box,
    x: Math.max(area.x, Math.min(box.x, area.x + area.width - box.width)),
    y: Math.max(area.y, Math.min(box.y, area.y + area.height - box.height)),
  }
}

function widest(ctx: Surface, lines: string[]): number {
  return Math.ceil(Math.max(...lines.map((line) => measureTextCached(ctx, line))))
}
