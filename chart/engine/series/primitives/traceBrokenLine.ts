import type { Surface } from '#chart/engine/frames/Surface.ts'
import { withinReach } from './barGeometry.ts'

/** This buffer is reused between calls to avoid allocation. Its content is valid during one call only. */
let scratch = new Float64Array(0)

/** Starts a new path through the first `count` of `ys`, one for each slot from `startX` on. A NaN breaks the line. */
export function traceBrokenLine(ctx: Surface, ys: Float64Array, count: number, startX: number, stepPx: number): void {
  let isInRun = false
  ctx.beginPath()
  for (let k = 0; k < count; k++) {
    const y = ys[k]!
    const hasValue = !Number.isNaN(y)
    if (hasValue && isInRun) ctx.lineTo(startX + k * stepPx, y)
    else if (hasValue) ctx.moveTo(startX + k * stepPx, y)
    isInRun = hasValue
  }
}

/** The entries of a series from `start` to `end` inclusive, at even distances. */
interface SlotRun {
  readonly start: number
  readonly end: number
  readonly stepPx: number
  readonly xOf: (entry: number) => number
}

/** Starts a new path through a part of a series. A NaN breaks the line. */
export function traceSeries(
  ctx: Surface,
  { start, end, stepPx, xOf }: SlotRun,
  values: ArrayLike<number>,
  yOf: (value: number) => number,
): void {
  const count = end - start + 1
  if (scratch.length < count) scratch = new Float64Array(2 * count)
  for (let k = 0; k < count; k++) {
    const value = values[start + k]!
    scratch[k] = Number.isFinite(value) ? withinReach(yOf(value)) : NaN
  }
  traceBrokenLine(ctx, scratch, count, xOf(start), stepPx)
}
