/*
 * Holds minimal versions of common indicators, each a direct loop over the bar columns that writes
 * into new arrays. The entry function binds them to one set of bars and returns them as functions
 * without arguments, ready to be timed. Their first values differ from those of a calculator that
 * leaves its warm-up empty, so they serve as a measure of speed, not of results.
 */
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/** What benches measure against: plain running sums, with no warm-up and no care for empty values. */
export function bareIndicatorLoops(bars: BarColumns) {
  // Nothing is computed here: the work, allocation included, happens when an entry is called.
  return {
    MA: () => [5, 10, 20, 60].map((period) => bareSma(bars, period)),
    EMA: () => [5, 10, 20, 60].map((period) => bareEma(bars, period)),
    MACD: () => bareMacd(bars),
    RSI: () => bareRsi(bars),
    KDJ: () => bareKdj(bars),
    BOLL: () => bareBoll(bars),
    ATR: () => bareAtr(bars),
    /** One walk over one column. */
    pass: () => bareEma(bars, 20),
  }
}

function bareSma({ length, close }: BarColumns, period: number) {
  const means = new Float64Array(length)
  let sum = 0
  for (let i = 0; i < length; i++) {
    // Adding the new close and dropping the one that leaves keeps the cost for each bar the same
    // for any period.
    sum += close[i]! - (i >= period ? close[i - period]! : 0)
    // The divisor is the full period even while the window fills: with period 5 and closes of 10,
    // the first entry is 2.
    means[i] = sum / period
  }
  return means
}

function bareEma({ length, close }: BarColumns, period: number) {
  const averages = new Float64Array(length)
  const factor = 2 / (period + 1)
  // Starting from the first close makes the first step zero, so the first entry equals that close.
  let average = close[0]!
  for (let i = 0; i < length; i++) averages[i] = average += (close[i]! - average) * factor
  return averages
}

function bareMacd({ length, close }: BarColumns) {
  const [dif, dea, histogram] = [new Float64Array(length), new Float64Array(length), new Float64Array(length)]
  let fast = close[0]!
  let slow = fast
  let signal = 0
  for (let i = 0; i < length; i++) {
    // The factors here and below have the 2 / (period + 1) form of bareEma, for periods 12 and 26;
    // the signal's 0.2 is that for 9.
    fast += (close[i]! - fast) * (2 / 13)
    slow += (close[i]! - slow) * (2 / 27)
    dif[i] = fast - slow
    dea[i] = signal += (fast - slow - signal) * 0.2
    histogram[i] = (fast - slow - signal) * 2
  }
  return [dif, dea, histogram]
}

function bareRsi({ length, close }: BarColumns) {
  const rsi = new Float64Array(length)
  let gain = 0
  let loss = 0
  // A move needs a previous close, so entry 0 keeps the 0 it was created with.
  for (let i = 1; i < length; i++) {
    const move = close[i]! - close[i - 1]!
    gain += (Math.max(move, 0) - gain) / 14
    loss += (Math.max(-move, 0) - loss) / 14
    // With gains but no loss yet, the quotient is Infinity and the result 100.
    rsi[i] = 100 - 100 / (1 + gain / loss)
  }
  return rsi
}

function bareKdj({ length, high, low, close }: BarColumns) {
  // The first eight entries of k and d hold 50, so that the step at index 8 has a previous value
  // to blend with.
  const [k, d, j] = [
    new Float64Array(length).fill(50, 0, 8),
    new Float64Array(length).fill(50, 0, 8),
    new Float64Array(length),
  ]
  for (let i = 8; i < length; i++) {
    let highest = high[i]!
    let lowest = low[i]!
    // The window is nine bars: the current one, which sets the starting extremes, and the eight
    // before it.
    for (let back = i - 8; back < i; back++) {
      if (high[back]! > highest) highest = high[back]!
      if (low[back]! < lowest) lowest = low[back]!
    }
    // A close at the highest price after a k and d of 50 gives k = 66.7, d = 55.6 and j = 88.9.
    k[i] = (k[i - 1]! * 2 + ((close[i]! - lowest) / (highest - lowest)) * 100) / 3
    d[i] = (d[i - 1]! * 2 + k[i]!) / 3
    j[i] = 3 * k[i]! - 2 * d[i]!
  }
  return [k, d, j]
}

function bareBoll({ length, close }: BarColumns) {
  const [middle, upper, lower] = [new Float64Array(length), new Float64Array(length), new Float64Array(length)]
  let sum = 0
  let squares = 0
  for (let i = 0; i < length; i++) {
    const leaving = i >= 20 ? close[i - 20]! : 0
    sum += close[i]! - leaving
    squares += close[i]! * close[i]! - leaving * leaving
    const mean = sum / 20
    // The variance is the mean of the squares less the square of the mean. Ten closes of 9 and ten
    // of 11 give 101 - 100 = 1, so the bands lie at 8 and 12.
    const width = 2 * Math.sqrt(squares / 20 - mean * mean)
    middle[i] = mean
    upper[i] = mean + width
    lower[i] = mean - width
  }
  return [middle, upper, lower]
}

function bareAtr({ length, high, low, close }: BarColumns) {
  const atr = new Float64Array(length)
  let average = 0
  for (let i = 1; i < length; i++) {
    // Measuring from the previous close as well counts a gap between bars: after a close of 10, a
    // bar from 12 to 13 has a range of 3, not 1.
    const range = Math.max(high[i]! - low[i]!, Math.abs(high[i]! - close[i - 1]!), Math.abs(low[i]! - close[i - 1]!))
    atr[i] = average += (range - average) / 14
  }
  return atr
}
