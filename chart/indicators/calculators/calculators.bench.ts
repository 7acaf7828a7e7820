/*
 * Times the indicator calculators on one long random walk. It first compares some with bare loops,
 * then a very long period with a short one, and last the slowest five and the whole catalogue with
 * a single pass over one column. The comparisons are awaited one after another, so their timings
 * don't overlap.
 */
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareSpeed, median } from '#tools/testing/compareSpeed.ts'
import { bareIndicatorLoops } from './bareIndicatorLoops.testing.ts'
import { walkingCandles } from './bars.testing.ts'
import { indicatorCalculators } from './indicatorCalculators.ts'

const bars = toBarColumns(walkingCandles(100_000, { spacingMs: 5 * MINUTE_MS }))
/**
 * `pass` is taken out because it is no indicator type: the loop below looks up each remaining key
 * as a calculator.
 */
const { pass, ...BARE_LOOPS } = bareIndicatorLoops(bars)
const run = (type: string, params = {}) => indicatorCalculators.get(type)!(bars, params)
const runAll = () => AVAILABLE_INDICATORS.map(({ type }) => run(type).type)

// As in a long session, the shared helpers have met every caller before they are timed.
runAll()
for (const [type, baseline] of Object.entries(BARE_LOOPS)) {
  await compareSpeed({ name: `${type} against a bare loop`, goal: 3, subject: () => run(type), baseline })
}
await compareSpeed({
  name: 'MA with period 9,999 against period 5',
  goal: 2,
  // Both sides draw one line, so they differ in window length alone.
  subject: () => run('MA', { periods: [9999] }),
  baseline: () => run('MA', { periods: [5] }),
})

/**
 * This quick ranking only picks the candidates; the comparison below does the real timing.
 */
const slowestFirst = [...indicatorCalculators.keys()]
  .map((type) => ({ type, ms: medianMs(() => run(type), 3) }))
  .toSorted((a, b) => b.ms - a.ms)
// Each is timed in turns with the pass. Timed apart, a busy machine slowed only one of the two.
for (const { type } of slowestFirst.slice(0, 5)) {
  await compareSpeed({
    name: `${type}, among the five slowest, against one pass`,
    goal: 1000,
    subject: () => run(type),
    baseline: pass,
  })
}
await compareSpeed({ name: 'the whole catalogue against one pass', goal: 3000, subject: runAll, baseline: pass })

function medianMs(work: () => unknown, rounds: number): number {
  const times = Array.from({ length: rounds }, () => {
    const startMs = performance.now()
    work()
    return performance.now() - startMs
  })
  // With three rounds, one slow outlier can't move the median beyond the other two times.
  return median(times)
}
