/*
 * Measures how long the page's thread is busy while the pool calculates ten indicators, and
 * divides that by the cost of the least work such a batch needs. Each round changes the bars,
 * times the batch and then the baseline, so both see the same data. The time is gathered in one
 * module variable, which works because rounds run strictly one after another.
 */
import { computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { packBars } from '#packages/core/bars/packedBars.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { createIndicatorWorker } from './calculateIndicatorsParallel.ts'
import { IndicatorWorkerPool } from './IndicatorWorkerPool.ts'

const TYPES = ['MA', 'EMA', 'MACD', 'RSI', 'KDJ', 'BOLL', 'ATR', 'SUPERTREND', 'ICHIMOKU', 'VWAP']
const WORKER_COUNT = 4
const ROUNDS = 15

const candles = randomWalk(100_000)
const jobs = TYPES.map((type) => ({ type, params: {}, candles, symbol: 'AAPL' }))
/**
 * Receives messages and ignores them, so the baseline pays for copying on this side without any
 * calculation.
 */
const sink = new Worker(URL.createObjectURL(new Blob(['onmessage = () => {}'], { type: 'text/javascript' })))

/** Only the time in which the page's thread works counts, not the time in which it waits. */
let busyMs = 0

/** Brackets the pool's listener, which reads each reply and posts the next job. */
function createTimedWorker(): Worker {
  const worker = createIndicatorWorker()
  // Listeners run in the order they were added. This one comes before the pool's; the other is
  // added in a microtask, after the pool has attached its own. A message handled from 100 to 103
  // ms thus adds -100 + 103 = 3.
  worker.addEventListener('message', () => (busyMs -= performance.now()))
  queueMicrotask(() => worker.addEventListener('message', () => (busyMs += performance.now())))
  return worker
}

async function timeBatch(pool: IndicatorWorkerPool): Promise<number> {
  const startMs = performance.now()
  const asked = pool.calculateBatch(jobs)
  // Assigned, not added: this resets the sum and counts the synchronous part of the call. Replies
  // come in later tasks and add to it.
  busyMs = performance.now() - startMs
  await asked
  // The promise can settle before the closing listener of the last message has run. A fresh task
  // makes sure that its time is included.
  await new Promise((resolve) => setTimeout(resolve))
  return busyMs
}

function timeLeastWork(): number {
  const startMs = performance.now()
  // Hashed and packed once, then cloned for each of the four workers by `postMessage`.
  const message = { signature: computeCandleSignature(candles), packed: packBars(candles) }
  for (let i = 0; i < WORKER_COUNT; i++) sink.postMessage(message)
  return performance.now() - startMs
}

const pool = new IndicatorWorkerPool({ createWorker: createTimedWorker, cores: WORKER_COUNT + 1 })
const batchMs: number[] = []
const leastMs: number[] = []
for (let round = 0; round < ROUNDS; round++) {
  // The last close is changed, so that no cache holds the result.
  candles.close[candles.length - 1]! += 0.01
  batchMs.push(await timeBatch(pool))
  leastMs.push(timeLeastWork())
  // Leaves time for leftover work to end before the next round is measured.
  await new Promise((resolve) => setTimeout(resolve, 50))
}
pool.destroy()
sink.terminate()

const times = `${median(batchMs).toFixed(1)} ms against ${median(leastMs).toFixed(1)} ms`
reportFigure({
  name: `the page's thread during ten indicators on 100,000 bars, against packing, hashing and copying (${times})`,
  value: median(batchMs) / median(leastMs),
  goal: 1.5,
  unit: '×',
})
