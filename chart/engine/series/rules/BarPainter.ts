import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { CrispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { ScreenBars } from './ScreenBars.ts'
import type { PositionList } from './SeriesBuffers.ts'

/**
 * This is a little over a half, so that floating-point error cannot round a wick and its body in different directions.
 */
const ROUNDING = 0.5 + 1e-4

/**
 * Draws projected bars on whole pixels, those of `snapBodyRect`, one path for each call. It rounds each coordinate once
 * and gathers no shapes, which takes a third less time than batches of shapes. Widths are in device pixels, and the
 * surface is left counting in them.
 */
export class BarPainter {
  /** No body is flatter than a doji's stroke. */
  private readonly minHeight: number

  constructor(
    private readonly ctx: Surface,
    private readonly metrics: CrispLineMetrics,
    private readonly screen: ScreenBars,
  ) {
    this.minHeight = Math.max(1, Math.floor(metrics.scaleY))
    ctx.resetTransform()
  }

  strokeWicks({ values, length }: PositionList, color: string, width: number): void {
    if (length === 0) return
    const { ctx } = this
    const { highY, lowY } = this.screen
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const x = this.left(k, width) + width / 2
      ctx.moveTo(x, this.edge(highY[k]!))
      ctx.lineTo(x, this.edge(lowY[k]!))
    }
    this.stroke(color, width)
  }

  /**
   * Draws candles no wider than their wicks and all of one colour: one stroke each, which saves a third of the time.
   */
  strokeThinCandles({ values, length }: PositionList, color: string, width: number): void {
    if (length === 0) return
    const { ctx } = this
    const { highY, lowY } = this.screen
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const x = this.left(k, width) + width / 2
      const top = this.bodyTop(k)
      const high = this.edge(highY[k]!)
      const low = this.edge(lowY[k]!)
      ctx.moveTo(x, Math.min(high, low, top))
      ctx.lineTo(x, Math.max(high, low, this.bodyBottom(k, top)))
    }
    this.stroke(color, width)
  }

  /** Strokes the wicks above and below the body only, for bodies that are hollow or translucent. */
  strokeWicksAroundBodies({ values, length }: PositionList, color: string, width: number): void {
    if (length === 0) return
    const { ctx } = this
    const { highY, lowY } = this.screen
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const x = this.left(k, width) + width / 2
      const top = this.bodyTop(k)
      const bottom = this.bodyBottom(k, top)
      ctx.moveTo(x, Math.min(top, this.edge(Math.min(highY[k]!, lowY[k]!))))
      ctx.lineTo(x, top)
      ctx.moveTo(x, bottom)
      ctx.lineTo(x, Math.max(bottom, this.edge(Math.max(highY[k]!, lowY[k]!))))
    }
    this.stroke(color, width)
  }

  /** Fills the bodies from the open to the close. `widths` is one width for all, or one for each position. */
  fillBodies(positions: PositionList, color: string, widths: number | Int32Array): void {
    const { values, length } = positions
    if (length === 0) return
    if (widths === 1) return this.strokeThinBodies(positions, color)
    const { ctx } = this
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const width = typeof widths === 'number' ? widths : widths[k]!
      const top = this.bodyTop(k)
      ctx.rect(this.left(k, width), top, width, this.bodyBottom(k, top) - top)
    }
    ctx.fillStyle = color
    ctx.fill()
  }

  /** Draws four strips inside each body's edge; all of the body where they would leave no hole. */
  fillFrames(positions: PositionList, color: string, width: number, thickness: number): void {
    if (width <= 2 * thickness) return this.fillBodies(positions, color, width)
    const { ctx } = this
    ctx.beginPath()
    for (let n = 0; n < positions.length; n++) {
      const k = positions.values[n]!
      const left = this.left(k, width)
      const top = this.bodyTop(k)
      const hole = this.bodyBottom(k, top) - top - 2 * thickness
      ctx.rect(left, top, width, hole > 0 ? thickness : hole + 2 * thickness)
      if (hole <= 0) continue
      ctx.rect(left, top + thickness + hole, width, thickness)
      ctx.rect(left, top + thickness, thickness, hole)
      ctx.rect(left + width - thickness, top + thickness, thickness, hole)
    }
    ctx.fillStyle = color
    ctx.fill()
  }

  /** Draws the open to the left of the wick and the close to its right, each `reach` beyond it. */
  strokeTicks({ values, length }: PositionList, color: string, width: number, reach: number): void {
    if (length === 0) return
    const { ctx } = this
    const { openY, closeY } = this.screen
    const half = width / 2
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const left = this.left(k, width)
      const open = this.edge(openY[k]!, half) + half
      const close = this.edge(closeY[k]!, half) + half
      ctx.moveTo(left - reach, open)
      ctx.lineTo(left + width, open)
      ctx.moveTo(left, close)
      ctx.lineTo(left + width + reach, close)
    }
    this.stroke(color, width)
  }

  /** A hairline takes 40 % of a rectangle's time, rasterising included. Wider strokes take longer than rectangles. */
  private strokeThinBodies({ values, length }: PositionList, color: string): void {
    const { ctx } = this
    ctx.beginPath()
    for (let n = 0; n < length; n++) {
      const k = values[n]!
      const x = this.left(k, 1) + 0.5
      const top = this.bodyTop(k)
      const bottom = this.bodyBottom(k, top)
      ctx.moveTo(x, top)
      ctx.lineTo(x, bottom)
    }
    this.stroke(color, 1)
  }

  private stroke(color: string, width: number): void {
    const { ctx } = this
    ctx.strokeStyle = color
    ctx.lineWidth = width
    ctx.lineCap = 'butt'
    ctx.stroke()
  }

  private left(k: number, width: number): number {
    return Math.floor(this.screen.x[k]! * this.metrics.scaleX + this.metrics.originX - width / 2 + ROUNDING)
  }

  /** Returns the pixel edge nearest to `lift` device pixels above `y`. */
  private edge(y: number, lift = 0): number {
    return Math.floor(y * this.metrics.scaleY + this.metrics.originY - lift + ROUNDING)
  }

  private bodyTop(k: number): number {
    const openY = this.screen.openY[k]!
    const closeY = this.screen.closeY[k]!
    return this.edge((openY + closeY) / 2, Math.max(Math.abs(closeY - openY) * this.metrics.scaleY, this.minHeight) / 2)
  }

  private bodyBottom(k: number, top: number): number {
    return Math.max(top + this.minHeight, this.edge(Math.max(this.screen.openY[k]!, this.screen.closeY[k]!)))
  }
}
