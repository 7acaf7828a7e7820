// The words in which the reference formulas are written. Slow on purpose: every window is cut out and summed afresh.
// Nothing here is shared with the calculators. NaN spreads through arithmetic, which gives "only where all are present".

export type Series = number[]

/** Time, open, high, low, close, volume. */
export type Bars = Record<'t' | 'o' | 'h' | 'l' | 'c' | 'v', Series>

/**
 * `params` is `never` so that formulas with different parameter types fit this one type.
 */
export interface Formula {
  defaults: Record<string, number>
  compute: (bars: Bars, params: never) => Record<string, Series>
}

export const HOUR_MS = 3_600_000
export const DAY_MS = 24 * HOUR_MS

/**
 * Infers the parameter type from the defaults, so `compute` can only read names that have a
 * default.
 */
export function formula<Params extends Record<string, number>>(
  defaults: Params,
  compute: (bars: Bars, params: Params) => Record<string, Series>,
): Formula {
  return { defaults, compute }
}

/**
 * An index before the start or past the end reads as NaN.
 */
export const at = (x: Series, i: number) => x[i] ?? NaN
/**
 * The window of `p` values that ends at bar `i`, oldest first. For `i` = 2 and `p` = 5 it begins
 * with two NaN.
 */
export const last = (x: Series, i: number, p: number) => Array.from({ length: p }, (_, k) => at(x, i - p + 1 + k))
/**
 * The first `p - 1` bars come out empty, as does any window with a gap in it.
 */
export const roll = (x: Series, p: number, f: (window: Series, i: number) => number) =>
  x.map((_, i) => (last(x, i, p).some(Number.isNaN) ? NaN : f(last(x, i, p), i)))
export const ago = (x: Series, bars = 1) => x.map((_, i) => at(x, i - bars))
export const from = (first: number, x: Series) => x.map((value, i) => (i < first ? NaN : value))
/**
 * Keeps or blanks the whole series by one condition, not bar by bar.
 */
export const onlyIf = (holds: boolean, x: Series) => x.map((value) => (holds ? value : NaN))

/** Bar by bar over several series; empty where one of them is. */
export function zip<Inputs extends Series[]>(
  inputs: [...Inputs],
  f: (...values: { [K in keyof Inputs]: number }) => number,
): Series {
  // The first input sets the length of the result.
  return inputs[0]!.map((_, i) => {
    const values = inputs.map((x) => at(x, i))
    return values.some(Number.isNaN) ? NaN : f(...(values as { [K in keyof Inputs]: number }))
  })
}

/** Each entry from the one before it, which is NaN at the start. */
export function recur(x: Series, f: (previous: number, value: number, i: number) => number): Series {
  let previous = NaN
  // A NaN input yields NaN without calling `f` and leaves `previous` alone, so the recursion
  // resumes after a gap where it stopped.
  return x.map((value, i) => (Number.isNaN(value) ? NaN : (previous = f(previous, value, i))))
}

export const total = (x: Series) => x.reduce((a, b) => a + b, 0)
/**
 * Sums the distances from the first value, so a window of equal values returns exactly that value,
 * free of rounding. `deviation` is then exactly 0 for it.
 */
export const mean = (x: Series) => x[0]! + total(x.map((value) => value - x[0]!)) / x.length
/**
 * Divides by the count, not the count less one: the values 1 and 3 give 1.
 */
export const deviation = (x: Series) => Math.sqrt(mean(x.map((value) => (value - mean(x)) ** 2)))
export const present = (x: Series) => x.filter((value) => !Number.isNaN(value))
export const over = (a: number, b: number, ifZero = NaN) => (b === 0 ? ifZero : a / b)

export const plus = (a: Series, b: Series, times = 1) => zip([a, b], (x, y) => x + times * y)
export const minus = (a: Series, b: Series) => plus(a, b, -1)
export const scale = (x: Series, factor: number) => x.map((value) => value * factor)
export const ratio = (a: Series, b: Series, ifZero = NaN) => zip([a, b], (x, y) => over(x, y, ifZero))
export const percent = (a: Series, b: Series, ifZero = NaN) => ratio(scale(a, 100), b, ifZero)
export const change = (x: Series, bars = 1) => minus(x, ago(x, bars))
export const rateOfChange = (x: Series, bars: number, ifZero = NaN) => percent(change(x, bars), ago(x, bars), ifZero)
/**
 * The first `sum` is NaN, which `|| 0` turns into a start at zero.
 */
export const cumulate = (x: Series) => recur(x, (sum, value) => (sum || 0) + value)
export const orZero = (x: Series) => x.map((value) => value || 0)
export const positive = (x: Series) => x.map((value) => Math.max(value, 0))

export const sum = (x: Series, p: number) => roll(x, p, total)
export const sma = (x: Series, p: number) => roll(x, p, mean)
export const wma = (x: Series, p: number) =>
  weighted(
    x,
    Array.from({ length: p }, (_, k) => k + 1),
  )
/**
 * Weights run from the oldest value to the newest and need not add up to 1. `wma` over 10, 20, 30
 * uses 1, 2, 3 and gives 140 / 6 ≈ 23.33.
 */
export const weighted = (x: Series, weights: Series) =>
  roll(x, weights.length, (w) => total(w.map((value, k) => value * weights[k]!)) / total(weights))
export const stdev = (x: Series, p: number) => roll(x, p, deviation)
export const highest = (x: Series, p: number) => roll(x, p, (w) => Math.max(...w))
export const lowest = (x: Series, p: number) => roll(x, p, (w) => Math.min(...w))

/** Starts with the mean of the first `p` present values. */
export function smooth(x: Series, p: number, factor: number): Series {
  const seed: Series = []
  return recur(x, (previous, value) => {
    // By now the seed is complete and `previous` is a number. With `p` = 3 and factor 0.5, the
    // values 2, 4, 6, 8 give NaN, NaN, 4, 6.
    if (seed.length >= p) return previous + factor * (value - previous)
    // `push` returns the new length, so the mean appears on the bar that completes the seed.
    return seed.push(value) === p ? mean(seed) : NaN
  })
}
/**
 * Moves by 1/p per bar, slower than `strictEma` for any period above 1: 1/14 against 2/15 at 14.
 */
export const wilder = (x: Series, p: number) => smooth(x, p, 1 / p)
/** The plain mean so far, until there are `p` values. */
export const earlyWilder = (x: Series, p: number) =>
  recur(x, (previous, value, i) => (previous || 0) + (value - (previous || 0)) / Math.min(i + 1, p))
export const strictEma = (x: Series, p: number) => smooth(x, p, 2 / (p + 1))
/** A series shorter than the period starts with its first value. */
export const ema = (x: Series, p: number) => smooth(x, present(x).length < p ? 1 : p, 2 / (p + 1))

export const hl2 = ({ h, l }: Bars) => scale(plus(h, l), 0.5)
export const hlc3 = ({ h, l, c }: Bars) => zip([h, l, c], (high, low, close) => (high + low + close) / 3)
export const ohlc4 = ({ o, h, l, c }: Bars) =>
  zip([o, h, l, c], (open, high, low, close) => (open + high + low + close) / 4)
/**
 * Bar 0 has no previous close, so its range is just high less low.
 */
export const trueRange = ({ h, l, c }: Bars) =>
  h.map((high, i) =>
    Math.max(high - l[i]!, ...(i === 0 ? [] : [Math.abs(high - c[i - 1]!), Math.abs(l[i]! - c[i - 1]!)])),
  )
/** Without bar 0, so from bar `p` on. */
export const atr = (bars: Bars, p: number) => wilder(from(1, trueRange(bars)), p)
/**
 * Halfway between the window's highest high and lowest low, which may lie on different bars.
 */
export const midpoint = ({ h, l }: Bars, p: number) => scale(plus(highest(h, p), lowest(l, p)), 0.5)

export function rsi(x: Series, p: number): Series {
  const gains = wilder(positive(change(x)), p)
  const losses = wilder(positive(scale(change(x), -1)), p)
  // Average gain 2 and loss 1 give 100 - 100 / 3 ≈ 66.7. Zero loss is handled apart to avoid the
  // division: 100 if there were gains, 50 if the price did not move.
  return zip([gains, losses], (gain, loss) => (loss > 0 ? 100 - 100 / (1 + gain / loss) : gain > 0 ? 100 : 50))
}

export function fitLine(y: Series): { slope: number; end: number; squaredError: number } {
  // Measuring positions from the middle makes them add up to zero, so the line passes through the
  // mean there and the slope needs no correction.
  const middle = (y.length - 1) / 2
  // A single value has no spread in position, and the zero fallback makes its line flat.
  const slope = over(
    total(y.map((value, x) => (x - middle) * (value - mean(y)))),
    total(y.map((_, x) => (x - middle) ** 2)),
    0,
  )
  const squaredError = total(y.map((value, x) => (value - mean(y) - slope * (x - middle)) ** 2))
  // `end` is the line's value at the newest entry. For 1, 2, 4 the slope is 1.5, the end 2.33 +
  // 1.5 ≈ 3.83 and the squared error 1/6.
  return { slope, end: mean(y) + slope * middle, squaredError }
}
