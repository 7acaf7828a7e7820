/*
 * Measures whether the cost of one tick grows with the number of bars. A real scheduler and pool
 * run against an idle worker and a hand-driven clock, so neither analysis work nor debounce delays
 * enter the figures.
 */
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { AdvancedIndicatorWorkerPool } from '#analysis/worker/AdvancedIndicatorWorkerPool.ts'
import { packResult, type AdvancedIndicatorRequest } from '#analysis/worker/messages.ts'
import { randomWalk, walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { AnalysisScheduler } from './AnalysisScheduler.ts'
import { createAnalyzedChart } from './createAnalyzedChart.testing.ts'

const NO_FINDINGS = packResult(new ChanLunCalculator().calculate(randomWalk(0)))

/** Copies each request as a real channel does, and answers it with nothing. */
class IdleWorker extends EventTarget {
  postMessage(request: AdvancedIndicatorRequest): void {
    const data = { requestId: structuredClone(request).requestId, type: 'result', data: NO_FINDINGS }
    queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data })))
  }

  terminate(): void {}
}

/** Returns a tick, followed to the point where its requests have been posted and answered. */
function tickOf(barCount: number) {
  const { chart, bars } = createAnalyzedChart(walkCandles(barCount))
  const due: (() => void)[] = []
  const clock = { setTimer: (callback: () => void) => (due.push(callback), () => {}) }
  const pool = new AdvancedIndicatorWorkerPool(() => new IdleWorker())
  const shown = { showSMC: true, showMainForce: true, showChanLun: true, showDowTheory: true }
  const scheduler = new AnalysisScheduler(Object.assign(chart, shown, { clock }), () => pool)
  // The last bar is marked as forming, so ChanLun finds nothing new after the first tick, while
  // the other three are asked each time.
  const last = { ...bars.last!, _factState: 'forming' as const }
  return async () => {
    bars.updateLast(last)
    scheduler.requestAdvancedRecalc(true)
    // `splice(0)` empties the queue before the callbacks run, so a timer set by one of them waits
    // for the next tick.
    for (const callback of due.splice(0)) callback()
    // The answers arrive as microtasks and are handled before this resolves. Otherwise the lanes
    // would still be running, and the next tick would post nothing.
    await new Promise(setImmediate)
  }
}

await compareSpeed({
  name: 'a tick with all four analyses on 100,000 bars, against 1,000',
  goal: 1.2,
  subject: tickOf(100_000),
  baseline: tickOf(1000),
})
