// The oscillators, bands, ranges and statistics once more, as plain formulas over the bars on which the call has run.
import { describe, expect, test } from 'vitest'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { HISTORICAL_STATE } from '#pine/interpreter/run/BarExecutionState.ts'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

/**
 * The window length of most formulas. The calls in `FORMULAS` spell it out as 5, so the two must
 * change together.
 */
const N = 5
/**
 * The fixed seed gives the same bars on each run. Adding or moving a draw below changes the bars
 * that follow.
 */
const random = seededRandom(111)
// Whole prices make ties, which the extremes, ranks and crosses must break rightly.
const BARS = Array.from({ length: 120 }, (_, index) => {
  const [open, close] = [50 + Math.round(8 * random()), 50 + Math.round(8 * random())]
  // High and low may equal the body's ends, so a bar with equal open and close can have no range
  // at all. That exercises the divisions by zero.
  const [high, low] = [Math.max(open, close) + Math.round(random()), Math.min(open, close) - Math.round(random())]
  // Must match the `source` line of the script in the test below: na on bars 2, 9, 16 and so on.
  const source = index % 7 === 2 ? NaN : close
  return { index, time: index * DAY_MS, open, high, low, close, volume: 1 + Math.round(99 * random()), source }
})

type Bar = (typeof BARS)[number]
/** Gets the bars of all calls so far, oldest first. NaN is na. */
type Formula = (calls: Bar[]) => number
type Line = number[]

const sum = (values: Line) => values.reduce((total, value) => total + value, 0)
const mean = (values: Line) => sum(values) / values.length
const divide = (a: number, b: number) => (b === 0 ? NaN : a / b)
const ascending = (values: Line) => values.toSorted((a, b) => a - b)
/**
 * The first step has nothing before it and is NaN: 50, 53, 51 gives NaN, 3, -2.
 */
const steps = (values: Line) => values.map((value, i) => value - (values[i - 1] ?? NaN))
/**
 * Works the formula out afresh for each prefix of the calls. This is slow, but no state is carried
 * from bar to bar, which is what makes it an independent check on the running steps.
 */
const lineOf = (formula: Formula, calls: Bar[]) => calls.map((_, i) => formula(calls.slice(0, i + 1)))
const column = (calls: Bar[], name: keyof Bar) => calls.map((bar) => bar[name])
const now = (calls: Bar[]) => calls.at(-1)!
const withSource = (calls: Bar[]) => calls.filter(({ source }) => !Number.isNaN(source))
/** The source a number of bars back, which is na where the call did not run. */
const back = (calls: Bar[], offset: number) =>
  calls.find((bar) => bar.index === now(calls).index - offset)?.source ?? NaN

/**
 * Passes over na before it takes the last values, so a window may reach back over more calls than
 * its length. It gives NaN until it is full.
 */
function windowOf(values: Line, length: number, formula: (window: Line) => number): number {
  const window = values.filter(Number.isFinite).slice(-length)
  return window.length < length ? NaN : formula(window)
}

/**
 * Seeds with the plain mean of the first `length` values, then moves by `alpha` towards each new
 * one, while na repeats the average. With length 3 and alpha 0.5, the values 1, 2, 3, 5 give NaN,
 * NaN, 2, 3.5.
 */
function smooth(values: Line, length: number, alpha: number): Line {
  let average = NaN
  return values.map((value, i) => {
    if (Number.isNaN(value)) return average
    if (Number.isNaN(average)) return (average = windowOf(values.slice(0, i + 1), length, mean))
    return (average += alpha * (value - average))
  })
}

const ema = (values: Line, length: number) => smooth(values, length, 2 / (length + 1))
const rma = (values: Line, length: number) => smooth(values, length, 1 / length).at(-1)!

function overSource(formula: (window: Line) => number, length = N): Formula {
  return (calls) => windowOf(column(calls, 'source'), length, formula)
}

const highest = (values: Line) => windowOf(values, N, (window) => Math.max(...window))
const lowest = (values: Line) => windowOf(values, N, (window) => Math.min(...window))
const top: Formula = (calls) => highest(column(calls, 'high'))
const bottom: Formula = (calls) => lowest(column(calls, 'low'))
/**
 * Where the close lies between the lowest low and the highest high, from 0 to 100. A window
 * without range gives NaN.
 */
const inRange: Formula = (calls) => 100 * divide(now(calls).close - bottom(calls), top(calls) - bottom(calls))
/**
 * The divisor is left to the callers: N for the standard deviation, N - 1 for the unbiased
 * variance.
 */
const squares = (window: Line) => sum(window.map((value) => (value - mean(window)) ** 2))
const deviation = (window: Line) => mean(window.map((value) => Math.abs(value - mean(window))))
const stdev = overSource((window) => Math.sqrt(squares(window) / N))

const trueRanges = (calls: Bar[]) =>
  calls.map(({ high, low }, i) => {
    // The close comes from the previous call, which need not be the previous bar. The first call
    // measures from its own high, which leaves high - low.
    const before = calls[i - 1]?.close ?? high
    return Math.max(high - low, Math.abs(high - before), Math.abs(low - before))
  })

const rsi: Formula = (calls) => {
  // An na source makes two changes NaN, its own and the next. `Math.max` keeps them NaN, so `rma`
  // passes over them.
  const changes = steps(column(calls, 'source'))
  const [gain, loss] = [1, -1].map((sign) =>
    rma(
      changes.map((change) => Math.max(sign * change, 0)),
      N,
    ),
  )
  // With no movement at all the ratio would be 0 / 0, so 50 stands in. With a loss of 0 alone the
  // ratio is infinite and the result 100. A gain of 2 and a loss of 1 give 100 - 100 / 3, about
  // 66.7.
  return gain === 0 && loss === 0 ? 50 : 100 - 100 / (1 + gain! / loss!)
}

const rsiInRange: Formula = (calls) => {
  const line = lineOf(rsi, calls)
  return 100 * divide(line.at(-1)! - lowest(line), highest(line) - lowest(line))
}

function stochRsi(calls: Bar[]): [k: number, d: number] {
  // Three stages, with the lengths 3 and 2 from the call: the RSI's place in its own recent range,
  // the mean of three of those, then the mean of two of these means.
  const raw = lineOf(rsiInRange, calls)
  const k = raw.map((_, i) => windowOf(raw.slice(0, i + 1), 3, mean))
  return [k.at(-1)!, windowOf(k, 2, mean)]
}

function kdj(calls: Bar[]): [k: number, d: number, j: number] {
  if (calls.length < N || Number.isNaN(now(calls).source)) return [NaN, NaN, NaN]
  let [k, d] = [50, 50]
  // Smoothing starts at the Nth call, when the range is first full, and skips the calls with an na
  // source.
  const positions = lineOf(inRange, calls).filter((_, i) => i >= N - 1 && !Number.isNaN(calls[i]!.source))
  for (const position of positions) {
    // A flat range counts as the middle, 50. From the start at 50, a position of 80 gives k = 180
    // / 3 = 60, d = (150 + 60) / 4 = 52.5 and j = 180 - 105 = 75.
    k = (2 * k + (Number.isNaN(position) ? 50 : position)) / 3
    d = (3 * d + k) / 4
  }
  return [k, d, 3 * k - 2 * d]
}

function macd(calls: Bar[]): [line: number, signal: number, histogram: number] {
  const slow = ema(column(calls, 'source'), 6)
  // NaN until the slow average is seeded, so the signal takes its seed from the first four values
  // after that. On an na source both averages hold, and the signal still moves towards the
  // repeated line.
  const line = ema(column(calls, 'source'), 3).map((fast, i) => fast - slow[i]!)
  const signal = ema(line, 4).at(-1)!
  return [line.at(-1)!, signal, 2 * (line.at(-1)! - signal)]
}

function directionalIndex(calls: Bar[], side: 'up' | 'down'): number {
  const moves = calls.map(({ high, low }, i) => {
    const before = calls[i - 1]
    // The first call has no bar to compare with and counts its whole range as a move up.
    const [up, down] = before ? [high - before.high, before.low - low] : [high - low, 0]
    const [own, other] = side === 'up' ? [up, down] : [down, up]
    // Only the larger move counts, and a tie counts for neither side. A high up by 3 and a low
    // down by 1 give 3 for up and 0 for down.
    return own > other && own > 0 ? own : 0
  })
  // `|| 0` turns the NaN of the first calls into 0, so this index has no na.
  return (100 * rma(moves, N)) / rma(trueRanges(calls), N) || 0
}

const adx: Formula = (calls) => {
  // The zeros from before the directional indexes are ready are ordinary values here, and they
  // take part in the seed of the average over 3.
  const spreads = lineOf((seen) => {
    const [up, down] = [directionalIndex(seen, 'up'), directionalIndex(seen, 'down')]
    return (100 * Math.abs(up - down)) / (up + down) || 0
  }, calls)
  return rma(spreads, 3) || 0
}

function band(basis: Formula, width: Formula): (calls: Bar[]) => Line {
  // The order is middle, upper, lower, as in `linesOf`. The factor 0 still multiplies the width,
  // so a width of NaN blanks the middle line too.
  return (calls) => [0, 1.5, -1.5].map((factor) => basis(calls) + factor * width(calls))
}

function pivot(sign: 1 | -1): Formula {
  return (calls) => {
    // For 2 bars on the left and 1 on the right, the candidate lies one bar back and its
    // neighbours at offsets 0, 2 and 3. Equal neighbours beat it; na ones do not.
    const isBeaten = [0, 2, 3].some((offset) => sign * back(calls, offset) >= sign * back(calls, 1))
    return now(calls).index < 3 || isBeaten ? NaN : back(calls, 1)
  }
}

function barsToExtreme(extreme: (values: Line) => number): Formula {
  return (calls) => {
    const value = extreme(column(calls, 'source'))
    // `findLast` lets the newest of equal extremes win. While the window is not full the extreme
    // is NaN, which equals nothing, and the result is NaN.
    return (calls.findLast(({ source }) => source === value)?.index ?? NaN) - now(calls).index
  }
}

/** A total that starts again after a bar without the call. */
function unbrokenTotal(flow: (bar: Bar) => number): Formula {
  // Keeps the calls whose distance in bars equals their distance in calls. With calls on bars 0, 3
  // and 6, bar 3 is three bars but one call back from bar 6, so it drops out and the last call
  // stands alone.
  return (calls) => sum(calls.filter(({ index }, i) => now(calls).index - index === calls.length - 1 - i).map(flow))
}

function overPairs(formula: (products: number, a: Line, b: Line) => number): Formula {
  return (calls) => {
    // A bar with an na source is dropped whole, which keeps the two columns paired.
    const pairs = withSource(calls).slice(-N)
    const [a, b] = [column(pairs, 'source'), column(pairs, 'open')]
    return pairs.length < N ? NaN : formula(sum(a.map((value, i) => (value - mean(a)) * (b[i]! - mean(b)))), a, b)
  }
}

const rises = (calls: Bar[]) => calls.filter(({ open, close }) => close > open)
/**
 * Keeps `Math.atanh` finite, as it is infinite at 1 and -1.
 */
const clamp = (value: number) => Math.max(-0.999, Math.min(0.999, value))

/**
 * Each key is pasted into the script as the call under test, so its arguments must agree with the
 * numbers in its formula. `ta.tr` and `ta.obv` look up the previous close in `BARS`, and so see
 * bars on which the call did not run.
 */
const FORMULAS: Record<string, (calls: Bar[]) => number | boolean | Line> = {
  'ta.vwma(source, 5)': (calls) => {
    const window = withSource(calls).slice(-N)
    return window.length < N ? NaN : sum(window.map((bar) => bar.source * bar.volume)) / sum(column(window, 'volume'))
  },
  'ta.vidya(close, 5, 3)': (calls) =>
    calls.reduce((average, { index, close }, i) => {
      // Four closes make three changes. A bar without the call leaves a gap, and the changes on
      // both sides of it are filtered out.
      const path = [3, 2, 1, 0].map((offset) => calls.find((bar) => bar.index === index - offset)?.close ?? NaN)
      const changes = steps(path).filter(Number.isFinite)
      // Net movement over total movement: changes of 2, -1 and 3 give 4 / 6. Without movement it
      // is 0, and the average stays where it is.
      const momentum = Math.abs(sum(changes)) / sum(changes.map(Math.abs)) || 0
      return i === 0 ? close : average + (2 / (N + 1)) * momentum * (close - average)
    }, NaN),
  'ta.rsi(source, 5)': rsi,
  'ta.stoch(source, high, low, 5)': (calls) => (Number.isNaN(now(calls).source) ? NaN : inRange(calls)),
  'ta.willr(5)': (calls) => inRange(calls) - 100,
  'ta.kdj(source, high, low, 5, 3, 4)': kdj,
  'ta.macd(source, 3, 6, 4)': macd,
  'ta.stochrsi(source, 5, 5, 3, 2)': stochRsi,
  'ta.cci(source, 5)': overSource((window) => divide(window.at(-1)! - mean(window), 0.015 * deviation(window))),
  'ta.dev(source, 5)': overSource(deviation),
  'ta.cog(source, 5)': overSource((window) => -sum(window.map((value, i) => value * (N - i))) / sum(window)),
  'ta.cmo(source, 5)': overSource((window) => {
    // The first step is NaN and is cut off, which is why this window takes N + 1 sources to get N
    // changes.
    const changes = steps(window).slice(1)
    return 100 * divide(sum(changes), sum(changes.map(Math.abs)))
  }, N + 1),
  'ta.mfi(source, 5)': (calls) => {
    const window = withSource(calls).slice(-N - 1)
    const changes = steps(column(window, 'close'))
    const [inflow, outflow] = [1, -1].map((sign) =>
      sum(window.map(({ close, volume }, i) => (sign * changes[i]! > 0 ? close * volume : 0))),
    )
    // Without outflow the result is 100, even when there is no inflow either.
    return window.length <= N ? NaN : outflow === 0 ? 100 : 100 - 100 / (1 + inflow! / outflow!)
  },
  'ta.fisher(source, 5)': (calls) => {
    const sources = column(withSource(calls), 'source')
    const positions = sources.slice(N - 1).map((value, i) => {
      // Position `i` belongs to the source at index N - 1 + i, so the prefix must end just after
      // it.
      const [high, low] = [highest(sources.slice(0, N + i)), lowest(sources.slice(0, N + i))]
      // Maps the range to -1 to 1: in a window from 50 to 58, 56 gives 12 / 8 - 1 = 0.5. A flat
      // window gives 0.
      return high > low ? clamp((2 * (value - low)) / (high - low) - 1) : 0
    })
    if (positions.length === 0 || Number.isNaN(now(calls).source)) return NaN
    // The first position starts the average unhalved: 0.5 and then 0.1 give 0.3. The check above
    // also keeps `reduce` from throwing on an empty list.
    return Math.atanh(positions.reduce((before, position) => (before + position) / 2))
  },
  'ta.tsi(source, 3, 5)': (calls) => {
    // An unknown change counts as 0 here, unlike in `rsi`, so it does move the averages.
    const changes = lineOf((seen) => back(seen, 0) - back(seen, 1) || 0, calls)
    const twice = (values: Line) => ema(ema(values, N), 3).at(-1)!
    return 100 * divide(twice(changes), twice(changes.map(Math.abs)))
  },
  'ta.bb(source, 5, 1.5)': band(overSource(mean), stdev),
  'ta.bbw(source, 5, 1.5)': (calls) => (3 * stdev(calls)) / overSource(mean)(calls),
  'ta.kc(source, 5, 1.5)': band(
    (calls) => ema(column(calls, 'source'), N).at(-1)!,
    (calls) => ema(trueRanges(calls), N).at(-1)!,
  ),
  'ta.donchian(5)': (calls) => [(top(calls) + bottom(calls)) / 2, top(calls), bottom(calls)],
  'ta.tr(true)': (calls) => trueRanges(BARS)[now(calls).index]!,
  'ta.atr(5)': (calls) => rma(trueRanges(calls), N),
  'ta.dmi(5, 3)': (calls) => [directionalIndex(calls, 'up'), directionalIndex(calls, 'down'), adx(calls)],
  'ta.adx(5, 3)': adx,
  'ta.highest(source, 5)': overSource(highest),
  'ta.lowest(5)': bottom,
  'ta.highestbars(source, 5)': barsToExtreme(highest),
  'ta.lowestbars(source, 5)': barsToExtreme(lowest),
  'ta.pivothigh(source, 2, 1)': pivot(1),
  'ta.pivotlow(source, 2, 1)': pivot(-1),
  'ta.change(source)': (calls) => back(calls, 0) - back(calls, 1),
  'ta.mom(source, 3)': (calls) => back(calls, 0) - back(calls, 3),
  'ta.roc(source, 3)': (calls) => 100 * (back(calls, 0) / back(calls, 3) - 1),
  'ta.crossover(source, 54)': (calls) => back(calls, 1) <= 54 && back(calls, 0) > 54,
  'ta.crossunder(source, 54)': (calls) => back(calls, 1) >= 54 && back(calls, 0) < 54,
  'ta.rising(source, 2)': (calls) => back(calls, 2) < back(calls, 1) && back(calls, 1) < back(calls, 0),
  'ta.falling(source, 2)': (calls) => back(calls, 2) > back(calls, 1) && back(calls, 1) > back(calls, 0),
  'ta.cum(source)': (calls) => sum(column(withSource(calls), 'source')),
  'ta.barssince(close > open)': (calls) => now(calls).index - (rises(calls).at(-1)?.index ?? NaN),
  'ta.valuewhen(close > open, source, 1)': (calls) => rises(calls).at(-2)?.source ?? NaN,
  'ta.obv()': unbrokenTotal(
    ({ index, close, volume }) => Math.sign(close - (BARS[index - 1]?.close ?? close)) * volume,
  ),
  'ta.wvad()': unbrokenTotal(({ open, high, low, close, volume }) => (volume * (close - open)) / (high - low) || 0),
  'ta.accdist()': unbrokenTotal(
    ({ high, low, close, volume }) => (volume * (2 * close - low - high)) / (high - low) || 0,
  ),
  'ta.stdev(source, 5)': stdev,
  'ta.variance(source, 5, false)': overSource((window) => squares(window) / (N - 1)),
  'ta.covariance(source, open, 5)': overPairs((products) => products / N),
  'ta.correlation(source, open, 5)': overPairs((products, a, b) =>
    divide(products, Math.sqrt(squares(a) * squares(b))),
  ),
  'ta.median(source, 4)': overSource((window) => mean(ascending(window).slice(1, 3)), 4),
  'ta.percentile_nearest_rank(source, 5, 70)': overSource((window) => ascending(window)[3]!),
  'ta.percentile_linear_interpolation(source, 5, 70)': overSource(
    (window) => 0.2 * ascending(window)[2]! + 0.8 * ascending(window)[3]!,
  ),
  'ta.percentrank(source, 5)': (calls) => {
    const { source } = now(calls)
    const rank = overSource((window) => (100 * window.filter((value) => value <= source).length) / N)
    // The current source is ranked against the N sources before it and is not one of them.
    return Number.isNaN(source) ? NaN : rank(calls.slice(0, -1))
  },
  'ta.range(source, 5)': overSource((window) => highest(window) - lowest(window)),
  'ta.mode(source, 5)': overSource((window) => {
    const countOf = (value: number) => window.filter((other) => other === value).length
    // Sorting is stable, so among values that occur equally often the smallest stays in front.
    return ascending(window).toSorted((a, b) => countOf(b) - countOf(a))[0]!
  }),
}

/** Every bar is first played as unconfirmed ticks at other prices, which must leave nothing behind. */
function plotsAfterTicks(script: string): Line[] {
  const interpreter = testEngine.createInterpreter(script, toBarColumns(BARS), {})
  interpreter.initForBarByBar()
  for (const { index, time } of BARS) {
    // The ticks lie far outside and inside the real prices, so an extreme, total or average that
    // kept one of them would show in the plots.
    for (const price of [1, 99, 54, 2]) {
      const candle = { time, open: price, high: price + 1, low: price, close: price + 1, volume: price }
      interpreter.executeSingleBarWithOptions(index, {
        candle,
        executionState: { ...HISTORICAL_STATE, isConfirmed: false },
      })
    }
    // Runs the same bar again without a candle of its own, this time with the prices in `BARS`.
    interpreter.executeSingleBarWithOptions(index)
  }
  return interpreter.buildFinalResult().plots.map(({ values }) => [...values])
}

describe.each([
  ['on every bar', 1],
  ['in a branch taken on every third bar', 3],
])('with na in the source, %s', (_, every) => {
  test.each(Object.entries(FORMULAS))('%s', (call, formula) => {
    const calls = BARS.filter(({ index }) => index % every === 0)
    // `flat` treats single results and tuples alike, and `Number` turns booleans into 1 and 0, to
    // compare with plotted values.
    const expected = calls.map((_, i) => [formula(calls.slice(0, i + 1))].flat().map(Number))
    const names = expected[0]!.map((_, i) => `line${i}`)
    const plots = plotsAfterTicks(`source = bar_index % 7 == 2 ? na : close
if bar_index % ${every} == 0
    ${names.length > 1 ? `[${names.join(', ')}]` : 'line0'} = ${call}
${names.map((name) => `    plot(${name})`).join('\n')}`)
    // Compares just the bars on which the call ran. NaN is matched exactly, as `closeTo` is meant
    // for numbers, and the rest to 8 digits because the running steps may round differently.
    expect(calls.map(({ index }) => plots.map((values) => values[index]))).toEqual(
      expected.map((values) => values.map((value) => (Number.isNaN(value) ? NaN : expect.closeTo(value, 8)))),
    )
  })
})
