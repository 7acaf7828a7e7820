// Each average once more, as a plain formula over the sources that the call has seen so far.
import { expect, test } from 'vitest'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

/** Oldest first, with NaN for na. */
type Formula = (sources: number[]) => number

const LENGTH = 5
const random = seededRandom(110)
const closes = Array.from({ length: 150 }, () => 50 + 10 * random())

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
const present = (sources: number[]) => sources.filter(Number.isFinite)
const seriesOf = (formula: Formula, sources: number[]) => sources.map((_, bar) => formula(sources.slice(0, bar + 1)))

/**
 * The window runs from oldest to newest, so the last weight falls on the newest value. Fewer
 * values than weights give NaN.
 */
function weighted(weights: number[]): Formula {
  return (sources) => {
    const window = present(sources).slice(-weights.length)
    return window.length < weights.length ? NaN : sum(window.map((value, i) => value * weights[i]!)) / sum(weights)
  }
}

function smoothed(alpha: number): Formula {
  return (sources) => {
    const values = present(sources)
    // The mean of the first five values starts the recursion. Before the fifth, the slice below is
    // empty, so the NaN seed itself is returned.
    const seed = values.length < LENGTH ? NaN : sum(values.slice(0, LENGTH)) / LENGTH
    return values.slice(LENGTH).reduce((average, value) => alpha * value + (1 - alpha) * average, seed)
  }
}

const wma = (length: number) => weighted(Array.from({ length }, (_, i) => i + 1))
const ema = smoothed(2 / (LENGTH + 1))
/**
 * The NaN warm-up of the inner average is dropped by the outer one, whose own seed thus comes from
 * the first five real averages.
 */
const ema2: Formula = (sources) => ema(seriesOf(ema, sources))

const FORMULAS: Record<string, Formula> = {
  sma: weighted([1, 1, 1, 1, 1]),
  wma: wma(LENGTH),
  swma: weighted([1, 2, 2, 1]),
  alma: weighted([0, 1, 2, 3, 4].map((position) => Math.exp(-((position - 3) ** 2) / (2 * (LENGTH / 6) ** 2)))),
  // The least-squares line through five values ends at this weighted mean.
  linreg: weighted([-1, 0, 1, 2, 3]),
  // For length 5, half the length and its square root both round down to 2, hence wma(2) twice.
  hma: (sources) => wma(2)(seriesOf((seen) => 2 * wma(2)(seen) - wma(LENGTH)(seen), sources)),
  ema,
  rma: smoothed(1 / LENGTH),
  dema: (sources) => 2 * ema(sources) - ema2(sources),
  tema: (sources) => 3 * ema(sources) - 3 * ema2(sources) + ema(seriesOf(ema2, sources)),
}

/**
 * closeTo tests a difference, which NaN cannot pass, so NaN is expected as itself.
 */
const expectClose = (values: Iterable<number>, expected: number[]) =>
  expect([...values]).toEqual(expected.map((value) => (Number.isNaN(value) ? NaN : expect.closeTo(value, 9))))

test.each(Object.entries(FORMULAS))('ta.%s with na in its source, also in a branch', (name, formula) => {
  const { plots } = testEngine.execute(
    `source = bar_index % 7 == 2 ? na : close
plot(ta.${name}(source, ${LENGTH}))
plot(bar_index % 3 == 0 ? ta.${name}(source, ${LENGTH}) : na)`,
    barsOf(closes),
  )
  const sources = closes.map((close, bar) => (bar % 7 === 2 ? NaN : close))
  // The call in the branch sees bars 0, 3, 6 and so on, so the formula gets those sources alone.
  // Below, bar / 3 is fractional on the other bars and finds nothing, which gives NaN.
  const inBranch = seriesOf(
    formula,
    sources.filter((_, bar) => bar % 3 === 0),
  )
  expectClose(plots[0]!.values, seriesOf(formula, sources))
  expectClose(
    plots[1]!.values,
    closes.map((_, bar) => inBranch[bar / 3] ?? NaN),
  )
})

test('ta.kama follows faster the straighter the path', () => {
  let average = closes[0]!
  const expected = closes.map((close, bar) => {
    const path = closes.slice(Math.max(0, bar - LENGTH), bar + 1)
    const distance = sum(path.slice(1).map((value, i) => Math.abs(value - path[i]!)))
    // The first five bars count as efficiency 0, giving the slowest speed, (2 / 31)².
    const efficiency = bar < LENGTH ? 0 : Math.abs(close - path[0]!) / distance
    return (average += (efficiency * (2 / 3 - 2 / 31) + 2 / 31) ** 2 * (close - average))
  })
  expectClose(testEngine.execute(`plot(ta.kama(close, ${LENGTH}))`, barsOf(closes)).plots[0]!.values, expected)
})
