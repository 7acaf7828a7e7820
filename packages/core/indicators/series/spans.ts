// Statistics of the entries from `first` to `last`, both included. Empty entries and those beyond the column are skipped.
import type { Column } from '#packages/core/bars/BarColumns.ts'

/** Returns -Infinity when the span has no value. */
export function highestIn(values: Column, first: number, last: number): number {
  let highest = -Infinity
  const end = Math.min(last, values.length - 1)
  for (let i = Math.max(0, first); i <= end; i++) if (values[i]! > highest) highest = values[i]!
  return highest
}

/** Returns Infinity when the span has no value. */
export function lowestIn(values: Column, first: number, last: number): number {
  let lowest = Infinity
  const end = Math.min(last, values.length - 1)
  for (let i = Math.max(0, first); i <= end; i++) if (values[i]! < lowest) lowest = values[i]!
  return lowest
}

/** Counts only the values above `floor`, and returns 0 when there are none. */
export function meanIn(values: Column, first: number, last: number, floor = -Infinity): number {
  let sum = 0
  let count = 0
  const end = Math.min(last, values.length - 1)
  for (let i = Math.max(0, first); i <= end; i++) {
    if (!(values[i]! > floor)) continue
    sum += values[i]!
    count++
  }
  return count === 0 ? 0 : sum / count
}

export function sumIn(values: Column, first: number, last: number): number {
  let sum = 0
  const end = Math.min(last, values.length - 1)
  for (let i = Math.max(0, first); i <= end; i++) sum += values[i]! || 0
  return sum
}

/** Returns the first index of the span at which `holds` is true. */
export function firstIndexIn(first: number, last: number, holds: (index: number) => boolean): number | undefined {
  for (let i = first; i <= last; i++) if (holds(i)) return i
  return undefined
}

export function countIn(first: number, last: number, holds: (index: number) => boolean): number {
  let count = 0
  for (let i = first; i <= last; i++) if (holds(i)) count++
  return count
}

/**
 * Tells whether an entry is the highest (`sign` 1) or the lowest (-1) among `left` entries before it and `right` after
 * it. Of equal extremes the first counts. An empty entry in the window rules the pivot out.
 */
export function isPivotAt(values: Column, index: number, sign: number, left: number, right: number): boolean {
  const value = sign * values[index]!
  for (let i = index - 1; i >= index - left; i--) if (!(value > sign * values[i]!)) return false
  for (let i = index + 1; i <= index + right; i++) if (!(value >= sign * values[i]!)) return false
  return true
}

/** The pivots from `first` on that have `halfWindow` entries on each side, up to the entry before `end`. */
export function findPivots(
  values: Column,
  sign: number,
  halfWindow: number,
  first = 0,
  end: number = values.length,
): number[] {
  const pivots: number[] = []
  for (let i = Math.max(first, halfWindow); i < end - halfWindow; i++) {
    if (isPivotAt(values, i, sign, halfWindow, halfWindow)) pivots.push(i)
  }
  return pivots
}
