import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** Types outside the catalogue get their parameters unchecked, so a value may be anything. */
export type CalculatorParams = Readonly<Record<string, unknown>>

export function paramOrDefault(value: unknown, fallback: number): number {
  return isFiniteNumber(value) ? value : fallback
}

/** A whole number of bars. It may exceed the series by far: compare before allocating or looping by it. */
export function periodParam(value: unknown, fallback: number, minimum = 1): number {
  return Math.max(minimum, Math.floor(paramOrDefault(value, fallback)))
}

/** Whole periods in the order given, each once. A single number counts as a list of one. */
export function periodListParam(value: unknown, fallback: readonly number[]): readonly number[] {
  const periods = [value].flat().filter(isFiniteNumber)
  return periods.length > 0 ? [...new Set(periods.map((period) => periodParam(period, 1)))] : fallback
}

/** Reads a parameter that has several names. The first name that holds a number is used. */
export function numberParamFromKeys(
  params: CalculatorParams,
  keys: readonly string[],
  fallback: number,
  minimum = -Infinity,
): number {
  const value = keys.map((key) => params[key]).find(isFiniteNumber)
  return value === undefined ? fallback : Math.max(minimum, value)
}

export function intParamFromKeys(
  params: CalculatorParams,
  keys: readonly string[],
  fallback: number,
  minimum = 1,
): number {
  return Math.floor(numberParamFromKeys(params, keys, fallback, minimum))
}
