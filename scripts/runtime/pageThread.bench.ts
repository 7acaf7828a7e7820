import { packBars } from '#packages/core/bars/packedBars.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { convertScriptResultToChartOutput } from './output/convertScriptResultToChartOutput.ts'
import { packScriptResult } from './pool/packedScriptResult.ts'
import type { ScriptWorkerRequest } from './pool/scriptMessages.ts'
import { ScriptWorkerPool } from './pool/ScriptWorkerPool.ts'

/**
 * An entry comes every 10 bars and changes side each time, so the result holds many trades besides
 * the plot.
 */
const CODE = `strategy("Bench")
if bar_index % 10 == 0
    strategy.entry("E", bar_index % 20 == 0 ? strategy.long : strategy.short)
plot(ta.sma(close, 10))`

const bars = barsOf(Array.from({ length: 100_000 }, (_, index) => 100 + (index % 37)))
const result = runScript(CODE, {}, { bars, options: {} })
const packed = packScriptResult(result)
const request = { code: CODE, candles: packBars(bars) }

/** It has the result ready, so only the page's work is timed: both messages are copied once. */
class ReadyWorker extends EventTarget {
  postMessage(posted: ScriptWorkerRequest): void {
    // The inner clone is the request's copy on its way in, the outer one the reply's copy on its
    // way back.
    const data = structuredClone({ requestId: structuredClone(posted).requestId, type: 'result', ...packed })
    // The reply is delayed until `postMessage` has returned, as with a real worker.
    queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data })))
  }

  terminate(): void {}
}

const pool = new ScriptWorkerPool({ workerFactory: () => new ReadyWorker(), workerCount: 1 })
await compareSpeed({
  name: 'the page’s thread for a backtest of 100,000 bars, against cloning its request and result',
  goal: 1.5,
  subject: async () => convertScriptResultToChartOutput(await pool.executeAsync('pine', CODE, bars), 'bench'),
  baseline: () => [structuredClone(request), structuredClone(result)],
})
pool.destroy()
