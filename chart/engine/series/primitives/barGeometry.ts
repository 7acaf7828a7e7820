import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { CrispLineMetrics } from './crispLineMetrics.ts'

interface BarDeviceWidths {
  bodyDev: number
  wickDev: number
}

/** Coordinates are clamped to this distance, which is far enough for a cut line to keep its slope on screen. */
const REACH_PX = 100_000

/**
 * Returns the widths of body and wick in device pixels. Both are odd or both even, so that the wick is centred. The
 * body is never wider than its slot, so that neighbours keep a gap. For a bar with its own width, pass the chart's
 * candle width as `referenceWidth`, so that all wicks are equally thick.
 */
export function barDeviceWidths(
  metrics: CrispLineMetrics,
  slotWidth: number,
  referenceWidth = slotWidth,
): BarDeviceWidths {
  const wickDev = Math.max(1, Math.floor(Math.min(1, referenceWidth) * metrics.scaleX))
  const sideDev = Math.max(0, Math.floor((slotWidth * metrics.scaleX - wickDev) / 2 + 1e-6))
  return { bodyDev: wickDev + 2 * sideDev, wickDev }
}

/** Returns the upper and the lower end. On an inverted scale the high is the lower one. */
export function wickEnds(highY: number, lowY: number): [top: number, bottom: number] {
  return highY <= lowY ? [highY, lowY] : [lowY, highY]
}

/**
 * Returns a body on whole device pixels, never flatter than a doji's stroke. Loops pass one `into` for all their bars.
 */
export function snapBodyRect(
  metrics: CrispLineMetrics,
  centreX: number,
  top: number,
  height: number,
  bodyDev: number,
  into: Rect = { x: 0, y: 0, width: 0, height: 0 },
): Rect {
  into.width = bodyDev / metrics.scaleX
  into.x = metrics.lineX(centreX, bodyDev) - into.width / 2
  const strokeDev = Math.max(1, Math.floor(metrics.scaleY))
  if (height * metrics.scaleY > strokeDev) {
    into.y = metrics.edgeY(top)
    into.height = metrics.edgeY(top + height) - into.y
  } else {
    into.height = strokeDev / metrics.scaleY
    into.y = metrics.lineY(top + height / 2, strokeDev) - into.height / 2
  }
  return into
}

/**
 * Clamps a coordinate. On a manual scale a price can lie millions of pixels away, and a canvas drops a path that
 * reaches so far.
 */
export function withinReach(coordinate: number): number {
  return coordinate > REACH_PX ? REACH_PX : coordinate < -REACH_PX ? -REACH_PX : coordinate
}
