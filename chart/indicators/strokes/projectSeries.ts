import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import { lastValueIn, type IndexRange, type Series } from './seriesValues.ts'

/** Which entries of a series are drawn, and where, in CSS px. */
export interface SeriesProjection extends IndexRange {
  /** Returns the x of a bar. Bars are evenly spaced. */
  readonly xOf: (index: number) => number
  readonly yOf: (value: number) => number
  /** `yOf` is a straight line, and need not be asked for every point. */
  readonly isLinear?: boolean
}

export function slotCount({ startIndex, endIndex }: IndexRange): number {
  return Math.max(0, endIndex - startIndex + 1)
}

/** A y for each slot from `startIndex` on, NaN where the series is empty. `ys` may be longer than needed. */
export function projectSeries(
  values: Series,
  projection: SeriesProjection,
  ys = new Float64Array(slotCount(projection)),
): Float64Array {
  const { startIndex, endIndex, yOf, isLinear } = projection
  const first = Math.max(0, startIndex)
  const last = Math.min(endIndex, values.length - 1)
  ys.fill(NaN, 0, slotCount(projection))
  if (!isLinear) {
    for (let i = first; i <= last; i++) {
      const value = values[i] ?? NaN
      if (Number.isFinite(value)) ys[i - startIndex] = withinReach(yOf(value))
    }
    return ys
  }

  const base = lastValueIn(values, projection)
  const baseY = yOf(base)
  const probe = Math.abs(base) || 1
  const pxPerUnit = (yOf(base + probe) - baseY) / probe
  for (let i = first; i <= last; i++) {
    const value = values[i] ?? NaN
    if (Number.isFinite(value)) ys[i - startIndex] = withinReach(baseY + (value - base) * pxPerUnit)
  }
  return ys
}
