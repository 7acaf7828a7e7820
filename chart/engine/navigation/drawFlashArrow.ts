/*
 * Paints one frame of a pulsing arrow at a bar from the time elapsed since the flash began. That
 * time gives the pulse number and the progress within it, and these set the opacity, the glow's
 * size and the ring's size. The canvas origin is moved to the arrow's tip, so the three drawing
 * helpers work in coordinates relative to it and must run after the move. They share the alpha and
 * colours set on the canvas, so their order matters.
 */
import { withAlpha } from '#chart/engine/color/colorText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { arrowColor } from '#chart/engine/frames/highlights/drawPatternArrowMarker.ts'
import { placeBar } from '#chart/engine/frames/highlights/placeBar.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'

/**
 * A pulse shows for 0.68 × 420 ≈ 286 ms and then leaves about 134 ms blank before the next.
 */
const PULSES = { count: 3, durationMs: 420, visibleShare: 0.68, leastAlpha: 0.35 }
export const FLASH_DURATION_MS = PULSES.count * PULSES.durationMs

/** CSS px. The shaft's ends count from the tip. */
const ARROW = { gap: 12, shaftFrom: 9.24, shaftTo: 26, headLength: 11.44, headHalfWidth: 8.36, lineWidth: 2.6 }
/**
 * The distances kept between the arrow's two ends and the plot's top and bottom.
 */
const PLOT_INSET = { tail: 2, tip: 4 }
const GLOW = {
  radiusPx: 31.9,
  growthPx: 20.9,
  stops: [
    [0, 0x66],
    [0.45, 0x24],
    [1, 0],
  ],
} as const
const RING = { radiusPx: 24.2, growthPx: 24, lineWidth: 2, alpha: 0.95 }

/** A bullish arrow stands above the bar on the screen, the others below it. Each pulse is fainter than the last. */
export function drawFlashArrow({ ctx, viewport, flashArrow }: PassContext): void {
  const bar = flashArrow && placeBar(viewport, flashArrow.index)
  if (!bar) return
  const pulses = flashArrow.elapsedMs / PULSES.durationMs
  // Progress passes 1 in the blank part of a pulse, where nothing is drawn.
  const progress = (pulses % 1) / PULSES.visibleShare
  if (progress >= 1) return

  const swell = Math.sin(progress * Math.PI)
  const color = arrowColor(flashArrow)
  const { y: top, height } = getPlotClipRect(viewport.getConfig())
  const bottom = top + height
  const tailRoom = ARROW.shaftTo + PLOT_INSET.tail
  const isAbove = flashArrow.direction === 'bullish'
  // Near an edge the arrow is pushed back into the plot and may then cover its bar. Above the bar,
  // the tip stays at least 28 px under the plot's top, which leaves room for the tail.
  const tipY = isAbove
    ? Math.min(Math.max(bar.top - ARROW.gap, top + tailRoom), bottom - PLOT_INSET.tip)
    : Math.max(Math.min(bar.bottom + ARROW.gap, bottom - tailRoom), top + PLOT_INSET.tip)

  ctx.translate(bar.x, tipY)
  // At 500 ms the second pulse has progress 0.28 and swell 0.77, so the alpha is 0.77 × 2/3 ≈
  // 0.51.
  ctx.globalAlpha = Math.max(PULSES.leastAlpha, swell) * (1 - Math.floor(pulses) / PULSES.count)
  ctx.fillStyle = ctx.strokeStyle = color
  drawArrow(ctx, isAbove ? -1 : 1)
  drawGlow(ctx, GLOW.radiusPx + GLOW.growthPx * swell, color)
  drawRing(ctx, progress)
}

/** With its tip at the origin. `tailward` is 1 when the tail lies below the tip. */
function drawArrow(ctx: Surface, tailward: 1 | -1): void {
  ctx.lineWidth = ARROW.lineWidth
  ctx.beginPath()
  ctx.moveTo(0, tailward * ARROW.shaftTo)
  ctx.lineTo(0, tailward * ARROW.shaftFrom)
  ctx.stroke()
  ctx.beginPath()
  ctx.moveTo(0, 0)
  ctx.lineTo(-ARROW.headHalfWidth, tailward * ARROW.headLength)
  ctx.lineTo(ARROW.headHalfWidth, tailward * ARROW.headLength)
  ctx.fill()
}

function drawGlow(ctx: Surface, radiusPx: number, color: string): void {
  const glow = ctx.createRadialGradient(0, 0, 0, 0, 0, radiusPx)
  // The stops hold alpha as a byte, so 0x66 becomes 0.4.
  for (const [offset, alpha] of GLOW.stops) glow.addColorStop(offset, withAlpha(color, alpha / 255))
  ctx.fillStyle = glow
  ctx.beginPath()
  ctx.arc(0, 0, radiusPx, 0, 2 * Math.PI)
  ctx.fill()
}

function drawRing(ctx: Surface, progress: number): void {
  // This multiplies the alpha in place, so the ring must come last or the other shapes would fade
  // with it.
  ctx.globalAlpha *= (1 - progress) * RING.alpha
  ctx.lineWidth = RING.lineWidth
  ctx.beginPath()
  ctx.arc(0, 0, RING.radiusPx + RING.growthPx * progress, 0, 2 * Math.PI)
  ctx.stroke()
}
