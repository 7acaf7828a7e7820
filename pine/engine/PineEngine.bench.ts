/*
 * Times scripts and a built-in function against plain loops that work out the same figures by
 * hand. All cases read one random walk of closes, whose seed is fixed so that runs can be
 * compared. Scripts go through the whole engine, while `averageThroughTable` calls the function
 * from the registry directly, which leaves out parsing and interpretation. The comparisons are
 * awaited one after another, so that they do not disturb each other's times.
 */
import { emptyColumn, sliceBars } from '#packages/core/bars/BarColumns.ts'
import { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { PineEngine } from './PineEngine.ts'

const BAR_COUNT = 20_000

const random = seededRandom(18)
let price = 1000
const bars = barsOf(Array.from({ length: BAR_COUNT }, () => (price += random() - 0.5)))
const { close, high, low } = bars
const engine = new PineEngine()
const builtins = registerAllPineStdlib()

/**
 * Runs the script once beforehand and throws on any error or log. A script that stops early would
 * otherwise pass for a fast one.
 */
function runner(source: string, series = bars) {
  const run = () => engine.execute(source, series, { timeframe: '1d' })
  const { errors, logs } = run()
  if (errors.length + logs.length > 0) throw new Error(JSON.stringify([errors[0], logs[0]]))
  return run
}

/**
 * Adds up the whole window anew on each bar. With a length of 10, bar 9 is the first to have a
 * mean.
 */
function meanBefore(bar: number, length: number): number {
  if (bar < length - 1) return NaN
  let sum = 0
  for (let i = bar - length + 1; i <= bar; i++) sum += close[i]!
  return sum / length
}

function crossingByHand() {
  const [fast, slow, gap, crossings] = [0, 1, 2, 3].map(() => emptyColumn(BAR_COUNT))
  let count = 0
  for (let bar = 0; bar < BAR_COUNT; bar++) {
    fast![bar] = meanBefore(bar, 10)
    slow![bar] = meanBefore(bar, 30)
    // Comparisons with NaN are false, so nothing counts before bar 30: the slow mean begins at bar
    // 29, and a crossing needs the bar before it too.
    if (bar > 0 && fast![bar - 1]! <= slow![bar - 1]! && fast![bar]! > slow![bar]!) count++
    gap![bar] = ((fast![bar]! - slow![bar]!) / (high[bar]! - low[bar]!)) * 100
    crossings![bar] = count
  }
  return [fast, slow, gap, crossings]
}

function loopByHand() {
  const sums = emptyColumn(BAR_COUNT)
  // Bar 50 is the first with 50 earlier bars; its last offset reads bar 0.
  for (let bar = 50; bar < BAR_COUNT; bar++) {
    let sum = 0
    for (let offset = 1; offset <= 50; offset++) sum += close[bar - offset]!
    sums[bar] = sum
  }
  return sums
}

function averageThroughTable(sourceAt: (bar: number) => number | null) {
  const run = new PineRun(bars, {}, 5, () => 0)
  const callSite = { line: 1, col: 1, libraryPath: '', fnName: 'ta.sma', key: '1_1', positionalCount: 2, names: [] }
  const sma = builtins.get('ta.sma')!.bind({ run, callSite })
  const means = emptyColumn(BAR_COUNT)
  for (let bar = 0; bar < BAR_COUNT; bar++) {
    // The function gets no bar among its arguments, so the run must be moved on before each call.
    run.barIndex = bar
    means[bar] = sma(sourceAt(bar), 20) as number
  }
  return means
}

function averageByHand() {
  const means = emptyColumn(BAR_COUNT)
  for (let bar = 0; bar < BAR_COUNT; bar++) means[bar] = meanBefore(bar, 20)
  return means
}

await compareSpeed({
  name: 'two averages, a crossing, arithmetic and four plots on 20,000 bars',
  goal: 10,
  baseline: crossingByHand,
  subject: runner(`
fast = ta.sma(close, 10)
slow = ta.sma(close, 30)
var crossings = 0
if ta.crossover(fast, slow)
    crossings += 1
gap = (fast - slow) / (high - low) * 100
plot(fast, "Fast")
plot(slow, "Slow", color = color.red)
plot(gap, "Gap")
plot(crossings, "Crossings")`),
})

await compareSpeed({
  name: 'a loop over 50 earlier bars on each of 20,000',
  goal: 20,
  baseline: loopByHand,
  subject: runner(`
sum = 0.0
for i = 1 to 50
    sum += close[i]
plot(sum)`),
})

/**
 * Fewer bars, because each takes 100 × 100 reads: 2,000 bars already make 20 million.
 */
const fewBars = sliceBars(bars, 0, 2000)

function sumsByHand() {
  // Built once, outside the loop over the bars, as the script fills its `var` list on the first
  // bar only.
  const list = Array.from({ length: 100 }, (_, index) => index / 7)
  const sums = emptyColumn(fewBars.length)
  for (let bar = 0; bar < fewBars.length; bar++) {
    let sum = 0
    for (let i = 0; i < 100; i++) for (let j = 0; j < 100; j++) sum += list[j]!
    sums[bar] = sum
  }
  return sums
}

await compareSpeed({
  name: '100 × 100 turns that read arrays, on each of 2,000 bars',
  goal: 30,
  baseline: sumsByHand,
  subject: runner(
    `
var list = array.new_float()
if barstate.isfirst
    for i = 0 to 99
        list.push(i / 7)
sum = 0.0
for i = 0 to 99
    for j = 0 to 99
        sum += array.get(list, j)
plot(sum)`,
    fewBars,
  ),
})

await compareSpeed({
  name: 'ta.sma(close, 20) through the table on 20,000 bars',
  goal: 5,
  baseline: averageByHand,
  subject: () => averageThroughTable((bar) => close[bar]!),
})

await compareSpeed({
  name: 'ta.sma of a source that is always na, against the ordinary call',
  goal: 3,
  baseline: () => averageThroughTable((bar) => close[bar]!),
  // Both sides take the same path and differ only in the source, so the ratio shows what na values
  // cost.
  subject: () => averageThroughTable(() => null),
})
