/*
 * Times a full scan of the strategy templates on ten made-up series against the same scripts on
 * the same candles, sent straight to the batch runner. The difference between the two is the work
 * that a scan does around its runs. The bars are already in memory, so loading plays no part in
 * either figure.
 */
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { subjectOf } from '#scripts/optimizer/sweepSubject.testing.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { getScriptWorkerPool } from '#scripts/runtime/pool/ScriptWorkerPool.ts'
import { runBacktestBatch } from '#scripts/runtime/runBacktestBatch.ts'
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { runScan } from './runScan.ts'

const SPAN = { actualStartDate: '', actualEndDate: '', actualStartMS: 0, actualEndMS: 0 }

const strategies = localizedBuiltinTemplates.filter(({ kind }) => kind === 'strategy')
const { settings, bars: sample } = subjectOf('', { warmupCount: 0 })
const series = Array.from({ length: 10 }, (_, seed) => ({
  ...sample,
  symbol: { ...sample.symbol, code: `S${seed}` },
  candles: randomWalk(2500, seed + 1),
}))
const { signal } = new AbortController()

async function scan(): Promise<void> {
  const { omissions } = await runScan({
    stocks: series.map(({ symbol }) => symbol),
    strategies,
    settings,
    signal,
    // Found by identity, since the scan hands back the very stock objects it was given.
    loadBars: async (stock) => ({ ok: true, bars: series.find(({ symbol }) => symbol === stock)!, span: SPAN }),
    onProgress: () => {},
  })
  // A template without a trade has still run in full. Any other omission means work that failed or
  // was skipped, which would falsify the time.
  const failure = omissions.find(({ reason }) => reason !== 'noSignal')
  if (failure) throw new Error(`The scan failed: ${failure.message}`)
}

await compareSpeed({
  name: `${strategies.length} templates on ten stocks of 2,500 bars, against their runs on as many workers alone`,
  goal: 1.3,
  subject: scan,
  baseline: () =>
    runBacktestBatch({
      items: series.flatMap(({ candles }) => strategies.map(({ code }) => ({ code, candles }))),
      run: ({ code, candles }) => quickRunScript(code, candles),
      signal,
      onResult: () => {},
    }),
})
getScriptWorkerPool().destroy()
