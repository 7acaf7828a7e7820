/*
 * Measures how long the projection of a finished strategy run takes, relative to a bare loop over
 * the same equity values. The script runs once, before the comparison, so its own time is not
 * counted. Seeded prices give both sides the same data on every run.
 */
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { BacktestEngine } from './BacktestEngine.ts'

const CODE = `strategy("Bench", commission_value = 0.1)
if bar_index % 40 == 0
    strategy.entry("L", strategy.long, 10)
if bar_index % 40 == 20
    strategy.entry("S", strategy.short, 10)`

const random = seededRandom(1)
let cents = 100_000
const bars = barsOf(Array.from({ length: 100_000 }, () => (cents += Math.round((random() - 0.5) * 100)) / 100))
const result = testEngine.execute(CODE, bars, { strategyConfig: { initialCapital: 1e6, liquidateAtEnd: true } })
const { barSnapshots, closedTrades } = result.strategyRuntimeOutput!
// An entry every 20 bars makes 5,000 in 100,000 bars. Each reversal closes the trade before it,
// which gives 4,999, and the liquidation at the end closes the last.
if (closedTrades.length !== 5000) throw new Error(`${closedTrades.length} trades`)
const engine = new BacktestEngine({ initialCapital: 1e6 })

function drawdownAndSharpe() {
  let [peak, drawdown, sum, squares] = [0, 0, 0, 0]
  for (let i = 1; i < barSnapshots.length; i++) {
    const { equity } = barSnapshots[i]!
    const change = equity / barSnapshots[i - 1]!.equity - 1
    peak = Math.max(peak, equity)
    drawdown = Math.max(drawdown, 1 - equity / peak)
    sum += change
    squares += change * change
  }
  const mean = sum / barSnapshots.length
  return [drawdown, mean / Math.sqrt(squares / barSnapshots.length - mean * mean)]
}

await compareSpeed({
  name: 'projection and statistics of 100,000 bars and 5,000 trades, against a loop for drawdown and Sharpe ratio',
  goal: 15,
  // Neither `warnings` nor `runtimeSnapshots` is read here, so their cost stays outside the
  // measurement.
  subject: () => engine.run(bars, result),
  baseline: drawdownAndSharpe,
})
