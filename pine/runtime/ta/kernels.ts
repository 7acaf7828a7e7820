// What the `ta` functions are made of. A `create…` function is called once for a call site, and returns a step that is
// called on each bar. Within `ta`, na is NaN.
//
// A bar on which the call does not run leaves no entry. Windows and running states pass over such bars; a look back
// at a fixed offset finds na there.
import { rsiFromAverages } from '#packages/core/indicators/steps/rsiFromAverages.ts'
import { emaAlpha, rmaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { seededMovingAverageStep } from '#packages/core/indicators/windows.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { ValueWindow } from '#pine/interpreter/run/SeriesStore.ts'
import { builtin, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import { fromNumber, type PineArgument, type PineValue } from '#pine/runtime/values/PineValue.ts'

export type Step = (source: number, length: number) => number

/** A source: NaN when it is na or infinite, 1 for true, and 0 for anything else that is no number. */
export function sourceOf(value: PineArgument): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : NaN
  return value === null || value === undefined ? NaN : value === true ? 1 : 0
}

/** A source that is a price of the bar when a script gives none. An na stays na: an RSI's first bars hold no price. */
export function sourceOr(value: PineArgument, price: number): number {
  return value === undefined ? orZero(price) : sourceOf(value)
}

/** A whole number of at least `least`. */
export function lengthOf(value: PineArgument, fallback: number, least = 1): number {
  return Math.max(least, Math.floor(pineNum(value ?? fallback)))
}

/** A price or the volume of the current bar counts as 0 when the bar has none. */
export function orZero(value: number): number {
  return Number.isFinite(value) ? value : 0
}

export function safeDivide(dividend: number, divisor: number): number {
  return divisor === 0 ? NaN : dividend / divisor
}

/** A function of a source and a length, which is what most of `ta` is. */
export function sourceAndLength(defaultLength: number, createStep: (run: PineRun) => Step): PineBuiltin {
  return builtin(['source', 'length'], ({ run }) => {
    const step = createStep(run)
    return (source, length) => step(sourceOf(source), lengthOf(length, defaultLength))
  })
}

/** Applies a list kernel to the last `length` values, newest first. It gives na until there are that many. */
export function createWindowStep(run: PineRun, kernel: (window: number[]) => number): Step {
  const values = run.series.createWindow()
  return (source, length) => {
    values.record(source)
    const window = values.recentValues(length)
    return window ? kernel(window) : NaN
  }
}

/** The mean of the last `length` values. It gives the digits of `meanOf`, without building the list. */
export function recentMean({ values, count }: ValueWindow, length: number): number {
  if (length > count) return NaN
  const base = values[count - 1]!
  let sum = 0
  for (let i = count - 1; i >= count - length; i--) sum += values[i]! - base
  return base + sum / length
}

/** The age of the highest (`sign` 1) or lowest (-1) of the last `length` values, or NaN. The newest of equals wins. */
export function recentExtremeAge({ values, count }: ValueWindow, length: number, sign: 1 | -1): number {
  if (!(length <= count)) return NaN
  let best = count - 1
  for (let i = count - 2; i >= count - length; i--) if (sign * values[i]! > sign * values[best]!) best = i
  return count - 1 - best
}

export function recentExtreme(window: ValueWindow, length: number, sign: 1 | -1): number {
  return window.at(recentExtremeAge(window, length, sign))
}

/** The highest of the last `length` highs and the lowest of as many lows. */
export function createChannel(
  run: PineRun,
): (high: number, low: number, length: number) => { highest: number; lowest: number } {
  const highs = run.series.createWindow()
  const lows = run.series.createWindow()
  return (high, low, length) => {
    highs.record(high)
    lows.record(low)
    return { highest: recentExtreme(highs, length, 1), lowest: recentExtreme(lows, length, -1) }
  }
}

/** The lines of a function that returns several. */
export function tupleOf(...lines: number[]): PineValue[] {
  return lines.map(fromNumber)
}

export function createSma(run: PineRun): Step {
  const window = run.series.createWindow()
  return (source, length) => {
    window.record(source)
    return recentMean(window, length)
  }
}

export function createEma(run: PineRun): Step {
  return createSmoothedAverage(run, emaAlpha)
}

export function createRma(run: PineRun): Step {
  return createSmoothedAverage(run, rmaAlpha)
}

/** Gives each distinct length a step of its own, for functions whose state must not carry over when it changes. */
export function perLength<Value>(create: () => Value): (length: number | string) => Value {
  const byLength = new Map<number | string, Value>()
  return (length) => {
    let value = byLength.get(length)
    if (value === undefined) byLength.set(length, (value = create()))
    return value
  }
}

/** The true range against the close of the last bar on which the call ran. Without one, the bar's high stands in. */
export function createTrueRange(run: PineRun): () => number {
  const lastClose = run.series.createState()
  return () => {
    const high = orZero(run.bar.high)
    const low = orZero(run.bar.low)
    const stored = lastClose.previousState()
    const previousClose = Number.isNaN(stored) ? high : stored
    lastClose.storeState(run.bar.close)
    return Math.max(high - low, Math.abs(high - previousClose), Math.abs(low - previousClose))
  }
}

/**
 * The relative strength index. A source of na has no change, and neither has the one after it. Each length has its own
 * averages, and all measure the change from the last source.
 */
export function createRsi(run: PineRun): Step {
  const lastSource = run.series.createState()
  const averagesOf = perLength(() => [createRma(run), createRma(run)] as const)
  return (source, length) => {
    const [averageGain, averageLoss] = averagesOf(length)
    const change = source - lastSource.previousState()
    lastSource.storeState(source)
    const gain = averageGain(Math.max(change, 0), length)
    const loss = averageLoss(Math.max(-change, 0), length)
    return Number.isNaN(gain) ? NaN : rsiFromAverages(gain, loss)
  }
}

/** Starts with the plain mean of the first `length` values. After that, a source of na leaves the average as it is. */
function createSmoothedAverage(run: PineRun, alphaOf: (length: number) => number): Step {
  const average = run.series.createState()
  const firstValues = run.series.createWindow()
  return (source, length) => {
    const previous = average.previousState()
    const needsSeed = Number.isNaN(previous)
    if (needsSeed) firstValues.record(source)
    const seedWindow = needsSeed && !Number.isNaN(source) ? firstValues.recentValues(length) : undefined
    return average.storeState(seededMovingAverageStep(previous, source, seedWindow, alphaOf(length)))
  }
}
