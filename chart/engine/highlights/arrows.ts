import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'
import { placeBar, type BarPlace, type PatternArrowMarker, type PatternDirection } from './highlights.ts'

/** The shape of one kind of arrow, in CSS px. The two ends of the stem are measured from the tip. */
interface ArrowShape {
  /** The distance between the bar and the tip. */
  gap: number
  stemFrom: number
  stemTo: number
  headLength: number
  headHalfWidth: number
  lineWidth: number
}

type GlowStops = readonly (readonly [offset: number, alphaByte: number])[]

const DEFAULT_COLORS: Record<PatternDirection, string> = {
  bullish: EDITION_UP_COLOR,
  bearish: EDITION_DOWN_COLOR,
  neutral: '#5b5ef4',
}
/** The least distances of an arrow's tail and tip from the edges of the plot, in CSS px. */
const PLOT_INSET = { tail: 2, tip: 4 }

const MARKER_ARROW: ArrowShape = { gap: 10, stemFrom: 6.4, stemTo: 20, headLength: 8, headHalfWidth: 5.6, lineWidth: 2 }
const MARKER_GLOW = {
  radiusPx: 19.2,
  alpha: 0.6,
  stops: [
    [0, 0x25],
    [1, 0],
  ],
} as const
const DIAMOND = { halfSize: 8, inset: 10 }

const FLASH_ARROW: ArrowShape = {
  gap: 12,
  stemFrom: 9.24,
  stemTo: 26,
  headLength: 11.44,
  headHalfWidth: 8.36,
  lineWidth: 2.6,
}
const FLASH_GLOW = {
  radiusPx: 31.9,
  growthPx: 20.9,
  stops: [
    [0, 0x66],
    [0.45, 0x24],
    [1, 0],
  ],
} as const
const RING = { radiusPx: 24.2, growthPx: 24, lineWidth: 2, alpha: 0.95 }
const PULSES = { count: 3, durationMs: 420, visibleShare: 0.68, leastAlpha: 0.35 }
export const FLASH_DURATION_MS = PULSES.count * PULSES.durationMs

/** A bullish arrow stands above the bar and a bearish one below, both pointing at it; a neutral marker is a diamond on it. */
export function drawPatternArrowMarker(context: PassContext, marker: PatternArrowMarker): void {
  const { ctx } = context
  const place = placeArrowMarker(context, marker)
  if (!place) return
  const { x, top, bottom, tipY } = place
  const color = arrowColor(marker)

  ctx.save()
  ctx.translate(x, tipY)
  ctx.globalAlpha = 0.85
  ctx.fillStyle = ctx.strokeStyle = color
  if (marker.direction === 'bullish') drawArrow(ctx, MARKER_ARROW, -1)
  else if (marker.direction === 'bearish') drawArrow(ctx, MARKER_ARROW, 1)
  else drawDiamond(ctx, 0, (top + bottom) / 2 - tipY)
  ctx.globalAlpha = MARKER_GLOW.alpha
  if (parseRgba(color)) drawGlow(ctx, MARKER_GLOW.radiusPx, MARKER_GLOW.stops, color)
  ctx.restore()
}

/** A bullish arrow stands above the bar on the screen, the others below it. Each pulse is fainter than the last. */
export function drawFlashArrow(context: PassContext): void {
  const { ctx, viewport, flashArrow } = context
  const bar = flashArrow && placeBar(context, flashArrow.index)
  if (!bar) return
  const pulses = flashArrow.elapsedMs / PULSES.durationMs
  const progress = (pulses % 1) / PULSES.visibleShare
  if (progress >= 1) return
  const swell = Math.sin(progress * Math.PI)
  const color = arrowColor(flashArrow)
  const tailward = flashArrow.direction === 'bullish' ? -1 : 1

  ctx.translate(bar.x, placeTip(viewport, bar, FLASH_ARROW, tailward))
  ctx.globalAlpha = Math.max(PULSES.leastAlpha, swell) * (1 - Math.floor(pulses) / PULSES.count)
  ctx.fillStyle = ctx.strokeStyle = color
  drawArrow(ctx, FLASH_ARROW, tailward)
  drawGlow(ctx, FLASH_GLOW.radiusPx + FLASH_GLOW.growthPx * swell, FLASH_GLOW.stops, color)
  drawRing(ctx, progress)
}

/** Returns where the marker stands inside the plot, or undefined when its bar is not visible. */
export function placeArrowMarker(
  context: PassContext,
  { index, direction }: PatternArrowMarker,
): (BarPlace & { tipY: number }) | undefined {
  const { viewport } = context
  const bar = placeBar(context, index)
  if (!bar) return undefined
  const { x } = bar
  if (direction === 'bullish' || direction === 'bearish') {
    const tailward = direction === 'bullish' ? -1 : 1
    const tipY = placeTip(viewport, bar, MARKER_ARROW, tailward)
    const tailY = tipY + tailward * MARKER_ARROW.stemTo
    return { x, top: Math.min(tipY, tailY), bottom: Math.max(tipY, tailY), tipY }
  }
  const { y: top, height } = getPlotClipRect(viewport.getConfig())
  const y = Math.min(Math.max((bar.top + bar.bottom) / 2, top + DIAMOND.inset), top + height - DIAMOND.inset)
  return { x, top: y - DIAMOND.halfSize, bottom: y + DIAMOND.halfSize, tipY: bar.bottom + MARKER_ARROW.gap }
}

/** Whether a label would lie on the marker, or touch it. */
export function coversArrow(label: Rect, { x, top, bottom }: BarPlace): boolean {
  const margin = MARKER_ARROW.headHalfWidth
  const isBeside = x < label.x - margin || x > label.x + label.width + margin
  return !isBeside && bottom > label.y - margin && top < label.y + label.height + margin
}

function arrowColor({ color, direction }: PatternArrowMarker): string {
  return color ?? DEFAULT_COLORS[direction] ?? DEFAULT_COLORS.neutral
}

/** Returns the y of the tip, moved so that the whole arrow stays in the plot. `tailward` is 1 below the bar, −1 above it. */
function placeTip(viewport: ReadonlyViewport, bar: BarPlace, { gap, stemTo }: ArrowShape, tailward: 1 | -1): number {
  const { y: top, height } = getPlotClipRect(viewport.getConfig())
  const bottom = top + height
  const tailRoom = stemTo + PLOT_INSET.tail
  return tailward < 0
    ? Math.min(Math.max(bar.top - gap, top + tailRoom), bottom - PLOT_INSET.tip)
    : Math.max(Math.min(bar.bottom + gap, bottom - tailRoom), top + PLOT_INSET.tip)
}

/** Draws the arrow with its tip at the origin. */
function drawArrow(ctx: Surface, shape: ArrowShape, tailward: 1 | -1): void {
  ctx.lineWidth = shape.lineWidth
  ctx.beginPath()
  ctx.moveTo(0, tailward * shape.stemTo)
  ctx.lineTo(0, tailward * shape.stemFrom)
  ctx.stroke()
  ctx.beginPath()
  ctx.moveTo(0, 0)
  ctx.lineTo(-shape.headHalfWidth, tailward * shape.headLength)
  ctx.lineTo(shape.headHalfWidth, tailward * shape.headLength)
  ctx.fill()
}

function drawGlow(ctx: Surface, radiusPx: number, stops: GlowStops, color: string): void {
  const glow = ctx.createRadialGradient(0, 0, 0, 0, 0, radiusPx)
  for (const [offset, alpha] of stops) glow.addColorStop(offset, withAlpha(color, alpha / 255))
  ctx.fillStyle = glow
  ctx.beginPath()
  ctx.arc(0, 0, radiusPx, 0, 2 * Math.PI)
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

function drawRing(ctx: Surface, progress: number): void {
  ctx.globalAlpha *= (1 - progress) * RING.alpha
  ctx.lineWidth = RING.lineWidth
  ctx.beginPath()
  ctx.arc(0, 0, RING.radiusPx + RING.growthPx * progress, 0, 2 * Math.PI)
  ctx.stroke()
}
