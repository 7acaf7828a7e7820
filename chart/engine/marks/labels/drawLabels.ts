import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'

/** The sizes of every layer's labels, in CSS px. */
export const LABEL = { fontSize: 10, height: 16, padding: 5, radius: 4 }

const DARK_BOX = { fill: 'rgba(15, 18, 24, 0.88)', border: 'rgba(148, 163, 184, 0.5)' }
/** A label further than this from its anchor is tied to it by a line. */
const LEADER_FROM_PX = 12

interface LabelBoxStyle {
  alpha?: number
  /** Replaces the quiet outline by a stronger one in this colour. */
  outline?: string
  /** Replaces the background and the outline in dark themes. */
  onDark?: { fill: string; border: string }
}

export interface TextStyle {
  font: string
  color: string
  align?: CanvasTextAlign
}

export function labelWidth(ctx: Surface, font: string, text: string): number {
  return Math.ceil(measureTextInFont(ctx, font, text)) + 2 * LABEL.padding
}

/** Draws a label's background on whole device pixels. The alpha stays set for its text. */
export function drawLabelBox({ ctx, theme, pixelRatio }: PassContext, box: Rect, style: LabelBoxStyle = {}): void {
  const { background, border } = theme.colors
  const colors = isLightTheme(theme) ? { fill: background, border } : (style.onDark ?? DARK_BOX)
  const lineWidth = style.outline ? 1.5 : 1
  const x = Math.round(box.x * pixelRatio) / pixelRatio + lineWidth / 2
  const y = Math.round(box.y * pixelRatio) / pixelRatio + lineWidth / 2
  ctx.globalAlpha = style.alpha ?? 1
  ctx.fillStyle = colors.fill
  ctx.strokeStyle = style.outline ?? colors.border
  ctx.lineWidth = lineWidth
  ctx.beginPath()
  ctx.roundRect(x, y, box.width - lineWidth, box.height - lineWidth, LABEL.radius)
  ctx.fill()
  ctx.stroke()
}

/** Draws a box with one line of text. With an anchor, a label that had to move away is tied to it. */
export function drawLabel(
  context: PassContext,
  box: Rect,
  text: string,
  style: LabelBoxStyle & TextStyle & { anchor?: Point },
): void {
  if (style.anchor) drawLeader(context.ctx, style.anchor, box, style.color, style.alpha)
  drawLabelBox(context, box, style)
  drawText(context.ctx, text, box.x + LABEL.padding, box.y + box.height / 2 + 0.5, style)
}

/** Ties a label to its anchor by a faint line, unless it stands right beside it. */
export function drawLeader(ctx: Surface, anchor: Point, box: Rect, color: string, alpha = 1): void {
  const x = clamp(anchor.x, box.x, box.x + box.width)
  const y = clamp(anchor.y, box.y, box.y + box.height)
  if (Math.hypot(x - anchor.x, y - anchor.y) <= LEADER_FROM_PX) return
  ctx.globalAlpha = 0.45 * alpha
  ctx.strokeStyle = color
  ctx.lineWidth = 1
  strokeLine(ctx, anchor.x, anchor.y, x, y)
}

/** `y` is the middle of the line. With a halo colour the text stays readable on top of lines and bars. */
export function drawText(ctx: Surface, text: string, x: number, y: number, style: TextStyle & { halo?: string }): void {
  ctx.font = style.font
  ctx.textAlign = style.align ?? 'left'
  ctx.textBaseline = 'middle'
  if (style.halo) {
    ctx.strokeStyle = style.halo
    ctx.lineWidth = 3
    ctx.lineJoin = 'round'
    ctx.strokeText(text, x, y)
  }
  ctx.fillStyle = style.color
  ctx.fillText(text, x, y)
}

export function strokeLine(ctx: Surface, x1: number, y1: number, x2: number, y2: number): void {
  ctx.beginPath()
  ctx.moveTo(x1, y1)
  ctx.lineTo(x2, y2)
  ctx.stroke()
}

/** Begins a path with one circle, for the caller to fill or stroke. */
export function traceDot(ctx: Surface, x: number, y: number, radius: number): void {
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
}

/** Begins a path with a triangle on a level base. */
export function traceTriangle(ctx: Surface, x: number, apexY: number, baseY: number, halfWidth: number): void {
  ctx.beginPath()
  ctx.moveTo(x, apexY)
  ctx.lineTo(x - halfWidth, baseY)
  ctx.lineTo(x + halfWidth, baseY)
  ctx.closePath()
}

/**
 * Returns a colour that the canvas accepts. A canvas ignores an invalid colour, and would draw in the previous mark's.
 */
export function acceptedColor({ ctx, theme }: PassContext, color: string): string {
  if (typeof color === 'string' && parseRgba(color)) return color
  ctx.fillStyle = theme.colors.textSecondary
  ctx.fillStyle = color
  return ctx.fillStyle
}
