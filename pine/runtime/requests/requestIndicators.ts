// The `ta` functions that a request knows, over whole series. Their defaults and zero cases are their own, and differ
// from those of the functions that run on the chart's bars.
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { MACD_HISTOGRAM_SCALE } from '#packages/core/indicators/macdHistogramScale.ts'
import { rsiFromAverages } from '#packages/core/indicators/steps/rsiFromAverages.ts'
import { emaAlpha, rmaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import {
  cciValueOf,
  linearWeightedMeanOf,
  linregValueOf,
  meanOf,
  mfiRatioOf,
  seededMovingAverageStep,
  varianceOf,
} from '#packages/core/indicators/windows.ts'
import type { CallShape, ParameterNames } from '#pine/runtime/PineBuiltin.ts'
import { orZero, safeDivide } from '#pine/runtime/ta/kernels.ts'

/** A call's arguments, by the names of its parameters. A number is the argument's value on the first requested bar. */
interface IndicatorCall {
  bars: BarColumns
  /**
   * The fallback names a price of the bars, for a call that leaves the source out.
   */
  series: (name: string, fallback?: string) => Column
  number: (name: string, fallback: number) => number
  length: (name: string, fallback: number) => number
  /** When the day of a bar began. */
  dayOf: (time: number) => number
}

export interface RequestIndicator {
  /**
   * A function where the meaning of a positional argument depends on how many there are.
   */
  params: ParameterNames | ((call: CallShape) => ParameterNames)
  compute: (call: IndicatorCall) => Column | Column[] | boolean[]
}

/**
 * The window comes newest first and must not be empty, since `highestOf` and `lowestOf` reduce it
 * without a starting value.
 */
type Kernel = (window: number[]) => number

const SOURCE_AND_LENGTH = ['source|series', 'length']

const highestOf: Kernel = (window) => window.reduce((a, b) => Math.max(a, b))
const lowestOf: Kernel = (window) => window.reduce((a, b) => Math.min(a, b))
const deviationOf: Kernel = (window) => Math.sqrt(varianceOf(window, true))

const bands: RequestIndicator = {
  params: [...SOURCE_AND_LENGTH, 'mult'],
  compute({ series, length, number }) {
    const basis = overWindows(series('source'), length('length', 20), meanOf)
    const deviation = overWindows(series('source'), length('length', 20), deviationOf)
    // The order is that of the script's tuple: middle, upper, lower. A mean of 100 with a
    // deviation of 3 and a `mult` of 2 gives 100, 106 and 94.
    return [basis, ...[1, -1].map((side) => basis.map((mean, i) => mean + side * number('mult', 2) * deviation[i]!))]
  },
}

export const REQUEST_INDICATORS: ReadonlyMap<string, RequestIndicator> = new Map(
  Object.entries<RequestIndicator>({
    'ta.sma': ofSource(9, (source, length) => overWindows(source, length, meanOf)),
    'ta.wma': ofSource(9, wma),
    'ta.ema': ofSource(9, ema),
    'ta.rma': ofSource(9, rma),
    'ta.hma': ofSource(9, (source, length) => {
      const full = wma(source, length)
      // The minimum keeps a length of 1 from being halved to 0. A length of 9 uses averages over 9
      // and 4 values and then one over 3, so the first result is on bar 11.
      const raw = wma(source, Math.max(1, length >> 1)).map((half, i) => 2 * half - full[i]!)
      return wma(raw, Math.floor(Math.sqrt(length)))
    }),
    'ta.stdev': ofSource(14, (source, length) => overWindows(source, length, deviationOf)),
    'ta.change': ofSource(1, change),
    'ta.mom': ofSource(1, change),
    'ta.roc': ofSource(1, (source, length) =>
      change(source, length).map((move, i) => 100 * safeDivide(move, source[i - length]!)),
    ),
    'ta.rsi': ofSource(14, (source, length) => {
      // The first bar has no move. Its NaN passes through `Math.max` and isn't counted by `rma`,
      // so a length of 14 gives its first value on bar 15.
      const moves = change(source, 1)
      const losses = rma(
        moves.map((move) => Math.max(-move, 0)),
        length,
      )
      return rma(
        moves.map((move) => Math.max(move, 0)),
        length,
      ).map((gain, i) => (Number.isNaN(gain) ? NaN : rsiFromAverages(gain, losses[i]!)))
    }),
    'ta.highest': ofPrice('high', 14, (source, length) => overWindows(source, length, highestOf)),
    'ta.lowest': ofPrice('low', 14, (source, length) => overWindows(source, length, lowestOf)),
    'ta.cci': ofPrice('hlc3', 20, (source, length) => overWindows(source, length, cciValueOf)),
    'ta.mfi': ofPrice('hlc3', 14, (source, length, { volume }) => {
      const volumes = volume.map(orZero)
      // Each price is compared with the one before it, so `length` moves take one price more.
      return overWindows(source, length + 1, (prices, i) =>
        mfiRatioOf(prices, newestFirst(volumes, i + 1, length + 1), length),
      )
    }),
    'ta.atr': {
      // The length is the fourth of four arguments, the second of two or three, and otherwise the
      // first. The names before it only hold places, because the prices are taken from the bars
      // whatever the script passes.
      params: ({ positionalCount }) => [
        ...Array<string>(positionalCount >= 4 ? 3 : positionalCount >= 2 ? 1 : 0).fill(''),
        'length',
      ],
      compute: ({ bars, length }) => rma(trueRanges(bars), length('length', 14)),
    },
    'ta.vwap': {
      params: ['source'],
      compute({ bars, series, dayOf }) {
        let turnover = 0
        let volume = 0
        // NaN equals no day, so the first bar starts new sums.
        let day = NaN
        return series('source', 'hlc3').map((price, i) => {
          const isSameDay = dayOf(bars.time[i]!) === day
          day = dayOf(bars.time[i]!)
          const traded = orZero(bars.volume[i]!)
          // The sums run on within a day and start again with the next. After 100 traded at 10 and
          // 300 at 12, they are 4600 and 400, which gives 11.5.
          turnover = price * traded + (isSameDay ? turnover : 0)
          volume = traded + (isSameDay ? volume : 0)
          return safeDivide(turnover, volume)
        })
      },
    },
    'ta.linreg': {
      params: [...SOURCE_AND_LENGTH, 'offset'],
      compute: ({ series, length, number }) => {
        const offset = Math.floor(number('offset', 0))
        return overWindows(series('source'), length('length', 14), (window) => linregValueOf(window, offset))
      },
    },
    'ta.crossover': crossing(1),
    'ta.crossunder': crossing(-1),
    'ta.macd': {
      params: ['source', 'fast|fastlen', 'slow|slowlen', 'signal|siglen'],
      compute({ series, length }) {
        const slow = ema(series('source'), length('slow', 26))
        // It is NaN until the slow average has begun, and `ema` skips those bars. With the
        // defaults, the line starts on bar 26 and the signal on bar 34.
        const macd = ema(series('source'), length('fast', 12)).map((fast, i) => fast - slow[i]!)
        const signal = ema(macd, length('signal', 9))
        return [macd, signal, macd.map((value, i) => (value - signal[i]!) * MACD_HISTOGRAM_SCALE)]
      },
    },
    'ta.bb': bands,
    'ta.bbands': bands,
  }),
)

export function trueRanges({ high, low, close }: BarColumns): Column {
  // The first bar has no close before it. Its NaN must become zero, or `Math.max` would make the
  // whole range NaN.
  const reach = (price: number, i: number) => orZero(Math.abs(price - close[i - 1]!))
  // With a high of 12, a low of 11 and a previous close of 9, the distances are 1, 3 and 2, so the
  // range is 3.
  return high.map((top, i) => Math.max(top - low[i]!, reach(top, i), reach(low[i]!, i)))
}

/**
 * The first `length` results are NaN, as there is nothing to compare with yet.
 */
export function change(source: Column, length: number): Column {
  return source.map((value, i) => value - source[i - length]!)
}

function ofSource(defaultLength: number, compute: (source: Column, length: number) => Column): RequestIndicator {
  return {
    params: SOURCE_AND_LENGTH,
    compute: ({ series, length }) => compute(series('source'), length('length', defaultLength)),
  }
}

/** A single argument without a name is the length, and the source is then a price of the bars. */
function ofPrice(
  price: string,
  defaultLength: number,
  compute: (source: Column, length: number, bars: BarColumns) => Column,
): RequestIndicator {
  return {
    // In `ta.highest(10)` the 10 is the length. In `ta.highest(close, length = 10)` the single
    // positional argument is the source, because the length has its name.
    params: ({ positionalCount, names }) =>
      positionalCount === 1 && !names.includes('length') ? SOURCE_AND_LENGTH.toReversed() : SOURCE_AND_LENGTH,
    compute: ({ bars, series, length }) => compute(series('source', price), length('length', defaultLength), bars),
  }
}

/**
 * The sign mirrors the gap, so that one test serves both directions.
 */
function crossing(sign: 1 | -1): RequestIndicator {
  return {
    params: ['source1|a', 'source2|b'],
    compute({ series }) {
      const second = series('source2')
      const gaps = series('source1').map((first, i) => sign * (first - second[i]!))
      // Touching counts as not yet crossed: gaps of 0 and then 1 cross, while 1 and then 0 don't.
      // The first bar has no previous gap and is false. `Array.from` is needed because mapping a
      // column would turn the booleans into numbers.
      return Array.from(gaps, (gap, i) => gap > 0 && gaps[i - 1]! <= 0)
    },
  }
}

/** Applies a kernel to the last `length` finite values of each bar, newest first. */
function overWindows(source: Column, length: number, kernel: (window: number[], index: number) => number): Column {
  // Holds the finite values without gaps, so a window is the end of what has been filled so far.
  const finite = new Float64Array(source.length)
  let count = 0
  return source.map((value, index) => {
    if (Number.isFinite(value)) finite[count++] = value
    // With a length of 3, the values 5, NaN, 7 and 8 give NaN three times and then the kernel of
    // 8, 7 and 5. A later bar without a value gets the result of the same window again. The index
    // is for kernels that read a second column, as `ta.mfi` does.
    return count < length ? NaN : kernel(newestFirst(finite, count, length), index)
  })
}

/**
 * `end` is exclusive and must be at least `length`, or the window would reach before the first
 * value.
 */
function newestFirst(values: Column, end: number, length: number): number[] {
  const window: number[] = []
  for (let i = end - 1; i >= end - length; i--) window.push(values[i]!)
  return window
}

function wma(source: Column, length: number): Column {
  return overWindows(source, length, linearWeightedMeanOf)
}

function ema(source: Column, length: number): Column {
  return smooth(source, length, emaAlpha(length))
}

/**
 * Differs from `ema` only in the weight of a new value.
 */
function rma(source: Column, length: number): Column {
  return smooth(source, length, rmaAlpha(length))
}

/** Starts with the mean of the first `length` finite values, and holds where the source has none. */
function smooth(source: Column, length: number, alpha: number): Column {
  const firstValues: number[] = []
  let average = NaN
  return source.map((value) => {
    if (Number.isNaN(average) && Number.isFinite(value)) firstValues.push(value)
    // The seed is given on one bar only, since the average is a number from then on. It is
    // reversed to be newest first, like the windows. With a length of 3, the values 1, 2 and 6
    // start the average at 3.
    const seed = Number.isNaN(average) && firstValues.length === length ? firstValues.toReversed() : undefined
    return (average = seededMovingAverageStep(average, value, seed, alpha))
  })
}
