/*
 * Paints the support and resistance levels of a chart onto its plot. Each level is paired with the
 * look that levelLook gives it for this frame's pulse, and the pairs are sorted once so that both
 * passes share the same order. The first pass fills the zones, and the second adds label, line and
 * dot level by level. Within a level the label comes first, because its left edge decides how long
 * the line may be.
 */
import { FIGURE_DROP_PX } from '#chart/engine/axes/AxisLabel.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { levelLook, type LevelLook, type SupportResistanceLine } from './SupportResistanceLine.ts'

const PULSE_PERIOD_MS = 800
/**
 * Ascending ranks put the strongest tier last in the drawing order, so it covers the others. The
 * sort is stable, so levels of equal rank keep the order they came in.
 */
const TIER_RANKS = { C: 0, B: 1, A: 2 }
const ZONE = { priceShare: 0.002, barWidthPx: 2, outline: { alpha: 0.35, dash: [4, 3] } }
/** The line fades in over this share of the plot's width. */
const FADE_IN = 0.06
const GLOW_PX = 4
/** The label's sizes in CSS px. */
const LABEL = { height: 16, padding: 5, inset: 2, radius: 3 }
const DOT = { inset: 6, radius: 3, swell: 2, halo: 3 }

/**
 * Draws all zones, then all lines, the strongest on top. The pulse requests no frames: it advances whenever one is
 * drawn.
 */
export function drawSupportResistanceLines(context: PassContext): void {
  const { ctx, viewport, clock, supportResistanceLines } = context
  const plot = getPlotClipRect(viewport.getConfig())
  // Shifts the sine from -1..1 to 0..1. Within a period the pulse is 0.5 at 0 ms, 1 at 200 ms and
  // 0 at 600 ms.
  const pulse = (Math.sin((clock.dateNow() / PULSE_PERIOD_MS) * 2 * Math.PI) + 1) / 2
  const levels = supportResistanceLines
    .toSorted((a, b) => TIER_RANKS[a.tier ?? 'C'] - TIER_RANKS[b.tier ?? 'C'])
    .map((level) => ({ level, look: levelLook(level, pulse) }))

  for (const { level, look } of levels) if (look.zone) drawZone(context, level, look.zone, plot)
  for (const { level, look } of levels) {
    const y = viewport.priceToY(level.price)
    // Written as a negation so that a NaN coordinate is skipped as well as one outside the plot.
    if (!(y >= plot.y && y <= plot.y + plot.height)) continue
    // An empty label falls back to the price too, which `??` would not do.
    const name = level.label || formatPrice(context, level.price)
    const labelLeft = drawLabel(ctx, (level.touches ?? 0) > 0 ? `${name} · ${level.touches}` : name, y, look, plot)
    drawLine(ctx, y, look, { ...plot, width: labelLeft - plot.x })
    if (look.standsOut && level.nearCurrent) drawDot(ctx, { x: plot.x + DOT.inset, y }, look.color, pulse)
  }
}

function drawZone(
  context: PassContext,
  level: SupportResistanceLine,
  zone: NonNullable<LevelLook['zone']>,
  plot: Rect,
) {
  const { ctx, viewport } = context
  const { price, priceMin = price * (1 - ZONE.priceShare), priceMax = price * (1 + ZONE.priceShare) } = level
  // Which bound lies higher on screen depends on the scale's direction, so the edges are ordered
  // by pixel and not by price. A price of 100 without bounds gives a zone from 99.8 to 100.2.
  const edges = [viewport.priceToY(priceMin), viewport.priceToY(priceMax)]
  const y = Math.max(plot.y, Math.min(...edges))
  const height = Math.min(plot.y + plot.height, Math.max(...edges)) - y
  // Clipping to the plot turns the height negative for a zone wholly outside it. NaN fails this
  // test as well.
  if (!(height > 0)) return
  ctx.fillStyle = ctx.strokeStyle = zone.color
  ctx.globalAlpha = zone.alpha
  ctx.fillRect(plot.x, y, plot.width, height)
  // The bar at the left edge is three times as opaque as the zone, up to 0.6: a zone at 0.13 gets
  // a bar at 0.39.
  ctx.globalAlpha = Math.min(0.6, 3 * zone.alpha)
  ctx.fillRect(plot.x, y, ZONE.barWidthPx, height)
  if (!zone.outlined) return
  beginHairline(ctx, ZONE.outline).box({ ...plot, y, height })
  ctx.stroke()
}

function drawLine(ctx: Surface, y: number, { color, line, standsOut }: LevelLook, { x, width }: Rect): void {
  const gradient = ctx.createLinearGradient(x, 0, x + width * FADE_IN, 0)
  gradient.addColorStop(0, withAlpha(color, 0))
  gradient.addColorStop(1, color)
  beginHairline(ctx, line).horizontal(y, x, x + width)
  ctx.strokeStyle = gradient
  ctx.shadowColor = color
  ctx.shadowBlur = standsOut ? GLOW_PX : 0
  ctx.stroke()
  // The shadow is part of the canvas state, so without this the next level's label would glow too.
  ctx.shadowBlur = 0
}

/**
 * Draws a level's label and returns its left edge. The box is translucent, so the line must end there or it would
 * strike the text out.
 */
function drawLabel(ctx: Surface, text: string, y: number, { color, label }: LevelLook, plot: Rect): number {
  const font = canvasFont(12, label.weight)
  const width = measureTextInFont(ctx, font, text) + 2 * LABEL.padding
  const x = plot.x + plot.width - LABEL.inset - width
  const { fillAlpha, outlineAlpha: borderAlpha } = label
  const box = { x, y: y - LABEL.height / 2, width, height: LABEL.height }
  drawBox(ctx, box, { radius: LABEL.radius, fill: color, fillAlpha, border: color, borderAlpha })
  ctx.globalAlpha = label.textAlpha
  ctx.font = font
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  ctx.fillText(text, x + LABEL.padding, y + FIGURE_DROP_PX)
  return x
}

function drawDot(ctx: Surface, { x, y }: { x: number; y: number }, color: string, pulse: number): void {
  const fillCircle = (radius: number, alpha: number) => {
    ctx.globalAlpha = alpha
    ctx.beginPath()
    ctx.arc(x, y, radius, 0, 2 * Math.PI)
    ctx.fill()
  }
  // The dot swells from 3 to 5 px as the pulse rises, while its opacity falls from 0.7 to 0.4. The
  // halo stays 3 px wider.
  const radius = DOT.radius + DOT.swell * pulse
  ctx.fillStyle = color
  fillCircle(radius, 0.7 - 0.3 * pulse)
  fillCircle(radius + DOT.halo, 0.25 - 0.1 * pulse)
}
