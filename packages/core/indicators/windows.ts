// Statistics of a single window, for callers that work one bar at a time.
// A window has its newest value first, and NaN is the empty value.
import { realSpread } from './spread.ts'
import { blendStep } from './steps/smoothingSteps.ts'

type Window = readonly number[]

/** Lambert's constant: it keeps most readings of the commodity channel index within ±100. */
export const CCI_SCALE = 0.015

export function meanOf(window: Window): number {
  const base = window[0]!
  return base + sumOf(window, (value) => value - base) / window.length
}

export function linearWeightedMeanOf(window: Window): number {
  const count = window.length
  return sumOf(window, (value, age) => value * (count - age)) / ((count * (count + 1)) / 2)
}

export function varianceOf(window: Window, biased: boolean): number {
  if (!biased && window.length < 2) return NaN
  const mean = meanOf(window)
  return sumOf(window, (value) => (value - mean) ** 2) / (biased ? window.length : window.length - 1)
}

export function meanDeviationOf(window: Window): number {
  const mean = meanOf(window)
  return sumOf(window, (value) => Math.abs(value - mean)) / window.length
}

export function cciValueOf(window: Window): number {
  const mean = meanOf(window)
  const deviation = realSpread(meanDeviationOf(window), mean)
  return deviation === 0 ? NaN : (window[0]! - mean) / (CCI_SCALE * deviation)
}

/** The least-squares line, `shift` bars after the newest value. */
export function linregValueOf(window: Window, shift: number): number {
  if (window.length < 2) return window[0] ?? NaN
  const mean = meanOf(window)
  const middle = (window.length - 1) / 2
  const slope =
    sumOf(window, (value, age) => (middle - age) * (value - mean)) / sumOf(window, (_, age) => (middle - age) ** 2)
  return mean + slope * (middle + shift)
}

/** Both windows hold `length` + 1 values. */
export function mfiRatioOf(prices: Window, volumes: Window, length: number): number {
  let inflow = 0
  let outflow = 0
  for (let age = 0; age < length; age++) {
    const flow = prices[age]! * volumes[age]!
    if (prices[age]! > prices[age + 1]!) inflow += flow
    else if (prices[age]! < prices[age + 1]!) outflow += flow
  }
  return moneyFlowIndex(inflow, outflow)
}

export function moneyFlowIndex(inflow: number, outflow: number): number {
  return outflow === 0 ? 100 : 100 - 100 / (1 + inflow / outflow)
}

export function seededMovingAverageStep(
  previous: number,
  value: number,
  seedWindow: Window | undefined,
  factor: number,
): number {
  if (Number.isNaN(previous)) return seedWindow ? meanOf(seedWindow) : NaN
  return Number.isNaN(value) ? previous : blendStep(previous, value, factor)
}

/** The window of the last `count` finite values up to `index` − `skip`, or nothing when there are fewer. */
export function lastFiniteValues(
  values: ArrayLike<number>,
  index: number,
  count: number,
  skip = 0,
): number[] | undefined {
  const window: number[] = []
  for (let i = index - skip; i >= 0 && window.length < count; i--)
    if (Number.isFinite(values[i])) window.push(values[i]!)
  return window.length === count ? window : undefined
}

function sumOf(window: Window, term: (value: number, age: number) => number): number {
  return window.reduce((sum, value, age) => sum + term(value, age), 0)
}
