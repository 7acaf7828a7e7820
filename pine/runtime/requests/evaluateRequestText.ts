// A request whose expression is given as a text knows prices and single indicators only. Its indicators are simpler
// than the others: most have a value from the first bar on.
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { blendStep, emaAlpha, rmaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { linearWeightedMeanOf, meanOf, varianceOf } from '#packages/core/indicators/windows.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { orZero } from '#pine/runtime/ta/kernels.ts'
import { change, trueRanges } from './requestIndicators.ts'

type ColumnName = Exclude<keyof BarColumns, 'length'>

const COLUMNS: readonly ColumnName[] = ['open', 'high', 'low', 'close', 'volume', 'time']
const DEFAULT_LENGTH = 14
/**
 * Matches text that has already lost its whitespace and capitals: "ta.sma(close,20)" yields sma,
 * close and 20. The source has to be a single word.
 */
const INDICATOR_CALL = /^ta\.(\w+)\((\w+)(?:,(\d+))?\)$/

/** Each of these is the mean of its columns. */
const PRICE_MEANS: Record<string, ColumnName[]> = {
  hl2: ['high', 'low'],
  hlc3: ['high', 'low', 'close'],
  ohlc4: ['open', 'high', 'low', 'close'],
  hlcc4: ['high', 'low', 'close', 'close'],
}
const SPELLED_MEANS = [
  PRICE_MEANS['hl2']!,
  PRICE_MEANS['hlc3']!,
  PRICE_MEANS['ohlc4']!,
  ['open', 'close'] satisfies ColumnName[],
]

const TEXT_KERNELS = new Map(
  Object.entries<(source: Column, length: number) => Column>({
    sma: (source, length) => overLastBars(source, length, meanOf),
    highest: (source, length) => overLastBars(source, length, (window) => window.reduce((a, b) => Math.max(a, b))),
    lowest: (source, length) => overLastBars(source, length, (window) => window.reduce((a, b) => Math.min(a, b))),
    // Needs a full window: with length 5, the first four bars are NaN, and so is each bar with a
    // non-finite value among its last five.
    wma: (source, length) =>
      overLastBars(source, length, (window) => (window.length === length ? linearWeightedMeanOf(window) : NaN)),
    // Blanks the first length - 1 bars only. A later hole in the source just shortens the window
    // there, where wma would give NaN.
    stdev: (source, length) =>
      overLastBars(source, length, (window) => Math.sqrt(varianceOf(window, true))).fill(NaN, 0, length - 1),
    ema: (source, length) => follow(source, emaAlpha(length)),
    rma: (source, length) => follow(source, rmaAlpha(length)),
    change,
    // With a smoothed gain of 3 and loss of 1 the result is 100 - 100 / 4 = 75. A loss of zero
    // gives 100 without dividing, even when there were no gains.
    rsi(source, length) {
      const moves = change(source, 1).map(orZero)
      const [gains, losses] = [1, -1].map((sign) =>
        follow(
          moves.map((move) => Math.max(sign * move, 0)),
          rmaAlpha(length),
        ),
      )
      return losses!.map((loss, i) => (loss === 0 ? 100 : 100 - 100 / (1 + gains![i]! / loss)))
    },
  }),
)

/**
 * Object.hasOwn keeps inherited names, such as "constructor", from passing as prices.
 */
export function isPriceName(name: string): boolean {
  return COLUMNS.some((column) => column === name) || Object.hasOwn(PRICE_MEANS, name)
}

/** The price series of a script by their names, such as "close" and "hl2". */
export function priceSeriesOf(name: string, bars: BarColumns): Column | undefined {
  const column = COLUMNS.find((candidate) => candidate === name)
  return column ? bars[column] : Object.hasOwn(PRICE_MEANS, name) ? meanOfColumns(PRICE_MEANS[name]!, bars) : undefined
}

export function evaluateRequestText(text: string, bars: BarColumns): Column {
  const compact = text.replace(/\s/g, '').toLowerCase()
  // Reads the original text, not the compact one, in which "1 2" would turn into 12.
  if (Number.isFinite(Number(text))) return new Float64Array(bars.length).fill(Number(text))
  const spelled = SPELLED_MEANS.find((columns) => compact === `(${columns.join('+')})/${columns.length}`)
  const prices = spelled ? meanOfColumns(spelled, bars) : priceSeriesOf(compact, bars)
  if (prices) return prices

  // Without a match the name is empty, finds no kernel and ends in the first error below.
  const [, name = '', sourceName, digits = DEFAULT_LENGTH] = INDICATOR_CALL.exec(compact) ?? []
  // A length of 0 becomes 1, so a window holds at least its own bar.
  const length = Math.max(1, Number(digits))
  if (name === 'atr') return follow(trueRanges(bars), rmaAlpha(length))
  const kernel = TEXT_KERNELS.get(name)
  const source = COLUMNS.find((column) => column === sourceName)
  if (!kernel) throw new PineRuntimeError(`request.security 暂不支持的表达式: ${text}`)
  if (!source) throw new PineRuntimeError(`request.security 不支持的 source: ${sourceName}`)
  return kernel(bars[source], length)
}

/**
 * A column listed twice weighs twice: for hlcc4, a high of 12, a low of 6 and a close of 10 give
 * 38 / 4 = 9.5.
 */
function meanOfColumns(columns: readonly ColumnName[], bars: BarColumns): Column {
  return bars.time.map((_, i) => columns.reduce((sum, column) => sum + bars[column][i]!, 0) / columns.length)
}

/** Applies a kernel to the finite values among the last `length` bars, newest first, however few they are. */
function overLastBars(source: Column, length: number, kernel: (window: number[]) => number): Column {
  // For i = 1 and length 5, the window holds bars 0 and 1. An empty one must not reach the
  // kernels, as the reduce of highest and lowest throws without a value.
  return source.map((_, i) => {
    const window = [...source.subarray(Math.max(0, i - length + 1), i + 1)].filter(Number.isFinite).reverse()
    return window.length > 0 ? kernel(window) : NaN
  })
}

/** Starts at the first finite value, and holds where the source has none. */
function follow(source: Column, alpha: number): Column {
  // NaN means not started yet. The map runs from the oldest bar on, so each average builds on the
  // one before.
  let average = NaN
  return source.map((value) => {
    if (Number.isFinite(value)) average = Number.isNaN(average) ? value : blendStep(average, value, alpha)
    return average
  })
}
