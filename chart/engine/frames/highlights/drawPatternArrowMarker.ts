/*
 * Paints the direction marker of a highlighted bar and tests whether a label would hit it.
 * `placeArrowMarker` takes the bar's box from `placeBar`, sets the tip a gap away and shifts the
 * marker to stay in the plot. `drawPatternArrowMarker` paints the shape at that place and a glow
 * over it. `coversArrow` expects a box from the same placement, so that its answer matches what is
 * painted.
 */
import { parseRgba, withAlpha } from '#chart/engine/color/colorText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'
import type { PatternArrowMarker, PatternDirection } from './highlights.ts'
import { placeBar, type BarPlace } from './placeBar.ts'

const DEFAULT_COLORS: Record<PatternDirection, string> = {
  bullish: EDITION_UP_COLOR,
  bearish: EDITION_DOWN_COLOR,
  neutral: '#5b5ef4',
}

/** CSS px. The stem's ends count from the tip. */
const ARROW = { gap: 10, stemFrom: 6.4, stemTo: 20, headLength: 8, headHalfWidth: 5.6, tailInset: 2, tipInset: 4 }
const DIAMOND = { halfSize: 8, inset: 10 }
const GLOW = { radiusPx: 19.2, centreAlpha: 0x25 / 255, alpha: 0.6 }

/** A bullish arrow stands above the bar and a bearish one below, both pointing at it; a neutral marker is a diamond on it. */
export function drawPatternArrowMarker({ ctx, viewport }: PassContext, marker: PatternArrowMarker): void {
  const place = placeArrowMarker(viewport, marker)
  if (!place) return
  const { x, top, bottom, tipY } = place
  const color = arrowColor(marker)
  ctx.save()
  ctx.globalAlpha = 0.85
  ctx.fillStyle = ctx.strokeStyle = color
  ctx.lineWidth = 2
  if (marker.direction === 'bullish') drawArrow(ctx, x, tipY, -1)
  else if (marker.direction === 'bearish') drawArrow(ctx, x, tipY, 1)
  else drawDiamond(ctx, x, (top + bottom) / 2)
  // A colour that `parseRgba` cannot read gets no glow, but the marker itself is still drawn.
  if (parseRgba(color)) drawGlow(ctx, x, tipY, color)
  ctx.restore()
}

/** Where the marker stands, inside the plot; none for a bar that does not show. */
export function placeArrowMarker(
  viewport: ReadonlyViewport,
  { index, direction }: PatternArrowMarker,
): (BarPlace & { tipY: number }) | undefined {
  const bar = placeBar(viewport, index)
  if (!bar) return undefined
  const { x } = bar
  const { y: top, height } = getPlotClipRect(viewport.getConfig())
  const bottom = top + height
  const tailRoom = ARROW.stemTo + ARROW.tailInset
  if (direction === 'bullish') {
    // In a plot from 0 to 400, a bar top at 100 puts the tip at 90 and the tail at 70. A bar top
    // at 20 would put the tip at 10, so it is held at 22 and the tail ends at 2. The outer limit
    // wins in a very low plot, which keeps the tip inside rather than the tail.
    const tipY = Math.min(Math.max(bar.top - ARROW.gap, top + tailRoom), bottom - ARROW.tipInset)
    return { x, top: tipY - ARROW.stemTo, bottom: tipY, tipY }
  }
  if (direction === 'bearish') {
    const tipY = Math.max(Math.min(bar.bottom + ARROW.gap, bottom - tailRoom), top + ARROW.tipInset)
    return { x, top: tipY, bottom: tipY + ARROW.stemTo, tipY }
  }
  const y = Math.min(Math.max((bar.top + bar.bottom) / 2, top + DIAMOND.inset), bottom - DIAMOND.inset)
  return { x, top: y - DIAMOND.halfSize, bottom: y + DIAMOND.halfSize, tipY: bar.bottom + ARROW.gap }
}

/** Whether a label would lie on the marker, or touch it. */
export function coversArrow(label: Rect, { x, top, bottom }: BarPlace): boolean {
  const margin = ARROW.headHalfWidth
  // The strict comparisons make a mere touch count as covering: for a label from 100 to 150, the
  // marker is beside it only below 94.4 or above 155.6.
  const isBeside = x < label.x - margin || x > label.x + label.width + margin
  return !isBeside && bottom > label.y - margin && top < label.y + label.height + margin
}

export function arrowColor({ color, direction }: PatternArrowMarker): string {
  // The last fallback serves a direction that is not in the table at run time.
  return color ?? DEFAULT_COLORS[direction] ?? DEFAULT_COLORS.neutral
}

/** `tailward` is 1 when the tail lies below the tip. */
function drawArrow(ctx: Surface, x: number, tipY: number, tailward: 1 | -1): void {
  ctx.beginPath()
  ctx.moveTo(x, tipY + tailward * ARROW.stemTo)
  // The stem ends 6.4 px from the tip, inside the 8 px head, so no gap shows between them.
  ctx.lineTo(x, tipY + tailward * ARROW.stemFrom)
  ctx.stroke()
  ctx.beginPath()
  ctx.moveTo(x, tipY)
  ctx.lineTo(x - ARROW.headHalfWidth, tipY + tailward * ARROW.headLength)
  ctx.lineTo(x + ARROW.headHalfWidth, tipY + tailward * ARROW.headLength)
  ctx.fill()
}

function drawDiamond(ctx: Surface, x: number, y: number): void {
  ctx.beginPath()
  ctx.moveTo(x, y - DIAMOND.halfSize)
  ctx.lineTo(x + DIAMOND.halfSize, y)
  ctx.lineTo(x, y + DIAMOND.halfSize)
  ctx.lineTo(x - DIAMOND.halfSize, y)
  ctx.fill()
}

function drawGlow(ctx: Surface, x: number, y: number, color: string): void {
  const glow = ctx.createRadialGradient(x, y, 0, x, y, GLOW.radiusPx)
  glow.addColorStop(0, withAlpha(color, GLOW.centreAlpha))
  glow.addColorStop(1, withAlpha(color, 0))
  // This replaces the marker's 0.85 instead of multiplying it; the caller's `restore` undoes it.
  ctx.globalAlpha = GLOW.alpha
  ctx.fillStyle = glow
  ctx.beginPath()
  ctx.arc(x, y, GLOW.radiusPx, 0, 2 * Math.PI)
  ctx.fill()
}
