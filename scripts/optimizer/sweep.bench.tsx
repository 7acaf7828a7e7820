/*
 * Times a sweep of 200 input combinations against backtesting the same combinations one after
 * another, and reports how close the sweep comes to a perfect split of that work among the
 * workers. It then reports the longest gap between timer ticks while another sweep runs. All
 * measurements share one subject and one set of rows, and the pool is destroyed only after the
 * last sweep.
 */
import { runBacktest } from '#scripts/run/runBacktest.ts'
import { getScriptWorkerPool } from '#scripts/runtime/pool/ScriptWorkerPool.ts'
import { backtestConcurrency } from '#scripts/runtime/runBacktestBatch.ts'
import { maCrossover } from '#pine/templates/crossoverStrategyCodes.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { readParamRows } from './inputs/paramRows.ts'
import { buildCombinations } from './sweep/paramGrid.ts'
import { sweepStrategy } from './sweep/sweepStrategy.ts'
import { subjectOf } from './sweepSubject.testing.ts'

const ROUNDS = 3
/**
 * Ten values times twenty values give the 200 combinations that `sweep` insists on, so a change
 * here must change that number too.
 */
const RANGES = [
  { min: 5, max: 14, step: 1 },
  { min: 20, max: 39, step: 1 },
]

const subject = subjectOf(
  maCrossover((_chinese, english) => english),
  { barCount: 5000, warmupCount: 0 },
)
/**
 * Ranges are matched to the script's inputs by position. An input past the second would keep its
 * own range, since spreading undefined adds nothing.
 */
const rows = readParamRows(subject.code)!.map((row, index) => ({ ...row, ...RANGES[index] }))

async function sweep(): Promise<void> {
  const { summary } = await sweepStrategy(subject, rows, { signal: new AbortController().signal })
  // Failed runs and runs without a trade are counted rather than thrown, so without this check a
  // broken sweep would still yield a time.
  if (summary.succeeded !== 200) throw new Error(`The sweep failed: ${summary.firstError}`)
}

async function runOneByOne(): Promise<void> {
  for (const inputOverrides of buildCombinations(rows)) await runBacktest({ ...subject, inputOverrides })
}

async function timeOf(work: () => Promise<void>): Promise<number> {
  const startMs = performance.now()
  await work()
  return performance.now() - startMs
}

/** No task can have taken longer than the longest wait of a timer. */
async function longestPauseDuring(work: () => Promise<void>): Promise<number> {
  let [lastMs, longestMs] = [performance.now(), 0]
  // Ticks at 0, 4 and 60 ms give a longest wait of 56 ms.
  const timer = setInterval(() => {
    longestMs = Math.max(longestMs, performance.now() - lastMs)
    lastMs = performance.now()
  })
  await work()
  clearInterval(timer)
  return longestMs
}

// The first sweep starts the workers and warms their compilers up.
await sweep()
const sweepMs: number[] = []
const singlesMs: number[] = []
// The two kinds of run alternate, so that a machine that slows down midway affects both medians.
for (let round = 0; round < ROUNDS; round++) {
  sweepMs.push(await timeOf(sweep))
  singlesMs.push(await timeOf(runOneByOne))
}
/**
 * With 8 workers, singles of 8000 ms would ideally take 1000 ms, so a sweep of 1200 ms is reported
 * as 1.2.
 */
const workerCount = backtestConcurrency()
const times = `${median(sweepMs).toFixed(0)} ms against ${median(singlesMs).toFixed(0)} ms ÷ ${workerCount}`
reportFigure({
  name: `a sweep of 200 combinations on 5,000 bars, against the single runs divided by the workers (${times})`,
  value: median(sweepMs) / (median(singlesMs) / workerCount),
  goal: 1.3,
  unit: '×',
})
reportFigure({
  name: 'the longest pause of the page’s thread in that sweep',
  value: await longestPauseDuring(sweep),
  goal: 50,
  unit: 'ms',
})
getScriptWorkerPool().destroy()
