/*
 * Draws paths, then marks, then free labels, on a context whose clip, font and text alignment the
 * caller has already set. The geometry turns times and prices into places, so nothing here knows
 * the scale. Texts of marks and free labels go through the same `placeLabel`, which remembers the
 * room taken: marks come first, and a later label has to move or is dropped.
 */
import type { KlineBar } from './layoutKlineWindow.ts'
import type { KlineColors } from './klineColors.ts'
import type { KlineOverlay } from './normalizeKlineOverlay.ts'

/** Writes a text near a place, and moves it by `direction` (1 is down) while another text stands there. */
export type PlaceLabel = (text: string, x: number, y: number, direction: 1 | -1) => void

export interface KlineGeometry {
  bars: readonly KlineBar[]
  plotRight: number
  xOfBar: (position: number) => number
  yOfPrice: (price: number) => number
  /** −1 for a time whose bar isn't shown. */
  positionOfTime: (time: number) => number
  xOfTime: (time: number) => number
  placeLabel: PlaceLabel
}

/** CSS px. */
export const KLINE_LABEL_SIZE = 10

const PATH = { width: 1.2, dash: [4, 3], endInset: 3, headLength: 7, headAngle: 0.45 }
/** CSS px. The gap lies between the bar and the mark's tip. */
const MARK = { gap: 3, height: 7, halfWidth: 4.5, labelAbove: 7.5 }

export function drawKlineOverlay(
  ctx: CanvasRenderingContext2D,
  { paths, marks, labels }: KlineOverlay,
  colors: KlineColors,
  geometry: KlineGeometry,
): void {
  const { bars, plotRight, yOfPrice, positionOfTime, xOfBar, xOfTime, placeLabel } = geometry
  for (const { points, tone, dash, arrow } of paths) {
    if (points.length < 2) continue
    // A null time stands at the plot's right edge, 3 px inside it so that the line's end isn't
    // clipped. A time without a shown bar lies left of the plot, so the line comes in from there.
    const places = points.map(({ time, price }) => ({
      x: time === null ? plotRight - PATH.endInset : xOfTime(time),
      y: yOfPrice(price),
    }))
    ctx.strokeStyle = ctx.fillStyle = colors[tone]
    ctx.globalAlpha = tone === 'muted' ? 0.7 : 1
    ctx.lineWidth = PATH.width
    ctx.setLineDash(dash ? PATH.dash : [])
    ctx.beginPath()
    for (const { x, y } of places) ctx.lineTo(x, y)
    ctx.stroke()
    if (arrow) drawArrowHead(ctx, places.at(-2)!, places.at(-1)!)
  }
  ctx.setLineDash([])
  ctx.globalAlpha = 1

  for (const { time, side, tone, label, price } of marks) {
    const position = positionOfTime(time)
    if (position < 0) continue
    const direction = side === 'above' ? -1 : 1
    const bar = bars[position]!
    const x = xOfBar(position)
    // For a mark above a bar whose high is at y 100, the tip is at 97, the base at 90 and the
    // label's middle at 82.5. A `price` of its own replaces the bar's high or low.
    const tip = yOfPrice(price ?? (side === 'above' ? bar.high : bar.low)) + direction * MARK.gap
    const base = tip + direction * MARK.height
    ctx.beginPath()
    ctx.moveTo(x, tip)
    ctx.lineTo(x - MARK.halfWidth, base)
    ctx.lineTo(x + MARK.halfWidth, base)
    ctx.closePath()
    // An edge of the ground's colour, so that no line touches the mark.
    ctx.strokeStyle = colors.ground
    ctx.lineWidth = 2
    ctx.stroke()
    ctx.fillStyle = colors[tone]
    ctx.fill()
    if (label)
      placeLabel(label, x, side === 'above' ? base - MARK.labelAbove : base + KLINE_LABEL_SIZE / 2 + 2, direction)
  }
  for (const { time, price, text, tone } of labels) {
    ctx.fillStyle = colors[tone]
    placeLabel(text, xOfTime(time), yOfPrice(price), -1)
  }
}

function drawArrowHead(
  ctx: CanvasRenderingContext2D,
  from: { x: number; y: number },
  to: { x: number; y: number },
): void {
  const angle = Math.atan2(to.y - from.y, to.x - from.x)
  ctx.beginPath()
  ctx.moveTo(to.x, to.y)
  for (const side of [-1, 1]) {
    // Both rear corners lie 7 px behind the tip, turned 0.45 radians to either side. For a line
    // going right they are about 6.3 px back and 3 px above and below. Two equal points give the
    // angle 0, so that head also points right.
    const turned = angle + side * PATH.headAngle
    ctx.lineTo(to.x - PATH.headLength * Math.cos(turned), to.y - PATH.headLength * Math.sin(turned))
  }
  ctx.closePath()
  ctx.fill()
}
