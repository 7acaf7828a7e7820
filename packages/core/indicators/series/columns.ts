// Arithmetic on whole columns. Each function returns a new column, empty wherever one of its operands is.
import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'

/**
 * Builds a column from a callback; entries before `first` stay empty. A callback is several times slower than a plain
 * loop, so the common operations have their own functions.
 */
export function buildColumn(length: number, valueAt: (index: number) => number, first = 0): Column {
  const result = startColumn(length, first)
  for (let i = first; i < length; i++) result[i] = valueAt(i)
  return result
}

/** A column that is empty before `first`; the caller writes the rest. */
export function startColumn(length: number, first: number): Column {
  return new Float64Array(length).fill(NaN, 0, first)
}

export function add(left: Column, right: Column): Column {
  return addScaled(left, right, 1)
}

export function subtract(left: Column, right: Column): Column {
  return addScaled(left, right, -1)
}

/** base + factor × step */
export function addScaled(base: Column, step: Column, factor: number): Column {
  const result = new Float64Array(base.length)
  for (let i = 0; i < result.length; i++) result[i] = base[i]! + factor * step[i]!
  return result
}

export function multiply(left: Column, right: Column): Column {
  const result = new Float64Array(left.length)
  for (let i = 0; i < result.length; i++) result[i] = left[i]! * right[i]!
  return result
}

export function scale(values: Column, factor: number): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) result[i] = values[i]! * factor
  return result
}

export function addConstant(values: Column, constant: number): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) result[i] = values[i]! + constant
  return result
}

export function midpoint(left: Column, right: Column): Column {
  const result = new Float64Array(left.length)
  for (let i = 0; i < result.length; i++) result[i] = (left[i]! + right[i]!) / 2
  return result
}

export function absolute(values: Column): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) result[i] = Math.abs(values[i]!)
  return result
}

/** Returns the sign of each value: 1, 0 or −1. */
export function signs(values: Column): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) {
    const value = values[i]!
    // Math.sign branches, and on price moves every second branch is mispredicted.
    result[i] = Number.isNaN(value) ? NaN : +(value > 0) - +(value < 0)
  }
  return result
}

export function positivePart(values: Column): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) result[i] = Math.max(values[i]!, 0)
  return result
}

/** Divides entry by entry. A zero denominator gives `whenZero`, which is empty by default. */
export function ratio(numerators: Column, denominators: Column, whenZero = NaN): Column {
  return scaledRatio(numerators, denominators, 1, whenZero)
}

/** `ratio` in percent; `whenZero` is written as it stands. */
export function percentRatio(numerators: Column, denominators: Column, whenZero = NaN): Column {
  return scaledRatio(numerators, denominators, 100, whenZero)
}

/** Each entry moved `barCount` bars later; what passes the end is dropped. */
export function delay(values: Column, barCount = 1): Column {
  const result = startColumn(values.length, barCount)
  if (barCount < values.length) result.set(values.subarray(0, values.length - barCount), barCount)
  return result
}

export function change(values: Column, barCount = 1): Column {
  const result = startColumn(values.length, barCount)
  for (let i = barCount; i < result.length; i++) result[i] = values[i]! - values[i - barCount]!
  return result
}

/** Returns the change as a percentage of the older value. */
export function rateOfChange(values: Column, barCount: number, whenZero = NaN): Column {
  const older = delay(values, barCount)
  return percentRatio(subtract(values, older), older, whenZero)
}

/** An empty entry stays empty and leaves the sum as it is. */
export function cumulativeSum(values: Column): Column {
  const result = emptyColumn(values.length)
  let sum = 0
  for (let i = 0; i < values.length; i++) if (!Number.isNaN(values[i])) result[i] = sum += values[i]!
  return result
}

export function bandsAround(middle: Column, width: Column, multiplier: number): { upper: Column; lower: Column } {
  return { upper: addScaled(middle, width, multiplier), lower: addScaled(middle, width, -multiplier) }
}

export function finiteOrEmpty(value: number): number {
  return Number.isFinite(value) ? value : NaN
}

export function finiteColumn(values: Column): Column {
  const result = new Float64Array(values.length)
  for (let i = 0; i < result.length; i++) result[i] = finiteOrEmpty(values[i]!)
  return result
}

function scaledRatio(numerators: Column, denominators: Column, factor: number, whenZero: number): Column {
  const result = new Float64Array(numerators.length)
  for (let i = 0; i < result.length; i++) {
    const numerator = numerators[i]!
    if (denominators[i] !== 0) result[i] = (numerator / denominators[i]!) * factor
    else result[i] = Number.isNaN(numerator) ? NaN : whenZero
  }
  return result
}
