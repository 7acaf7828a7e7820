/*
 * Times a strategy that changes sides every ten bars. On 100,000 bars it is set against the same
 * body run as an indicator plus one decimal sum per bar, and then against itself on the first
 * 10,000 of those bars. The prices come from a seeded generator, so each run of the benchmark
 * meets the same ones.
 */
import { Decimal } from '#packages/core/math/Decimal.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

const BODY = `
fast = ta.sma(close, 10)
slow = ta.ema(close, 30)
phase = bar_index % 20
if phase == 0
    strategy.entry("L", strategy.long, 10)
if phase == 10
    strategy.entry("S", strategy.short, 10)
plot(fast)
plot(slow)`

const random = seededRandom(1)
let cents = 100_000
const closes = Array.from({ length: 100_000 }, () => (cents += Math.round((random() - 0.5) * 100)) / 100)
const bars = barsOf(closes)
const fewerBars = barsOf(closes.slice(0, 10_000))
const engine = new PineEngine()

function runStrategy(series: typeof bars) {
  const result = engine.execute(`strategy("Bench", commission_value = 0.1)${BODY}`, series)
  // An order every ten bars makes 10,000 fills on 100,000 bars. Any other number throws, so a
  // script that failed isn't timed.
  if (result.strategyRuntimeOutput?.fills.length !== series.length / 10) throw new Error(JSON.stringify(result.errors))
  return result
}

await compareSpeed({
  name: 'a strategy on 100,000 bars, against the indicator and one equity in decimals for each bar',
  goal: 1.5,
  subject: () => runStrategy(bars),
  baseline: () => [
    engine.execute(`indicator("Bench")${BODY}`, bars),
    bars.close.map((close) => Decimal.mul(close, 10).plus(98_765.43).toNumber()),
  ],
})

await compareSpeed({
  name: 'the same strategy, against 10,000 bars',
  goal: 12,
  subject: () => runStrategy(bars),
  baseline: () => runStrategy(fewerBars),
})
