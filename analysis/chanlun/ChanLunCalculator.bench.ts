/*
 * Measures the ChanLun calculator against a bare pass over the same bars, then the bar-by-bar
 * replay against the calculator. The comparisons are awaited in turn, so they do not disturb each
 * other.
 */
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { ChanLunCalculator } from './ChanLunCalculator.ts'
import { ChanLunReplay } from './ChanLunReplay.ts'

/** The least that gives a list of each: merged bars, fractals and the ends of strokes. */
function findStrokesBare({ length, high, low }: BarColumns) {
  const lines = [{ high: high[0]!, low: low[0]!, end: 0, rises: true }]
  const fractals: { at: number; price: number; isTop: boolean }[] = []
  const ends: typeof fractals = []
  for (let i = 1; i < length; i++) {
    const last = lines[lines.length - 1]!
    const rises = high[i]! > last.high
    // High and low must move the same way to begin a new line; otherwise the bar is merged. After
    // a rising line of 10/9, a bar of 12/8 gives 12/9.
    if (rises !== low[i]! > last.low) {
      last.high = last.rises ? Math.max(last.high, high[i]!) : Math.min(last.high, high[i]!)
      last.low = last.rises ? Math.max(last.low, low[i]!) : Math.min(last.low, low[i]!)
      last.end = i
      continue
    }
    lines.push({ high: high[i]!, low: low[i]!, end: i, rises })
    if (rises === last.rises) continue
    const fractal = { at: lines.length, price: last.rises ? last.high : last.low, isTop: last.rises }
    fractals.push(fractal)
    const end = ends[ends.length - 1]
    // A top must lie above the last end and a bottom must not, whether it replaces an end of its
    // own kind or follows one of the other.
    if (end && fractal.price > end.price !== fractal.isTop) continue
    if (end?.isTop === fractal.isTop) ends[ends.length - 1] = fractal
    else if (!end || fractal.at - end.at >= 4) ends.push(fractal)
  }
  return [lines, fractals, ends]
}

const calculator = new ChanLunCalculator()
const calculateUnsigned = (bars: BarColumns) => calculator.calculate(bars, {}, { count: bars.length, value: 0 })

const long = randomWalk(100_000)
await compareSpeed({
  name: 'ChanLun over 100,000 bars, without their signature',
  goal: 5,
  subject: () => calculateUnsigned(long),
  baseline: () => findStrokesBare(long),
})

const bars = randomWalk(20_000)
await compareSpeed({
  name: 'the exact replay of 20,000 bars, against one calculation without their signature',
  goal: 500,
  // A new replay for each run, so no progress is carried over.
  subject: () => new ChanLunReplay({}).advanceTo(bars, bars.length - 1),
  baseline: () => calculateUnsigned(bars),
})
