/*
 * Takes scripts from source text to a chart in one call: run, convert, merge, show. The returned
 * batch is the one the chart holds, so a test can pass it on to hide or show it.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { mergeScriptBatches, toScriptBatch } from '#chart/host/scripts/toScriptBatch.ts'
import { copyBars } from '#packages/core/bars/BarColumns.ts'
import type { ScriptOutputBatch } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { convertScriptResultToChartOutput } from '#scripts/runtime/output/convertScriptResultToChartOutput.ts'
import { installScriptParts } from './ScriptResults.ts'

/** Runs the scripts on the chart's bars, and shows their outputs. */
export function showScripts(context: ChartContext, ...codes: string[]): ScriptOutputBatch {
  const bars = copyBars(context.viewport.getAllCandles())
  const batches = codes.map((code, index) => {
    const result = runScript(code, {}, { bars, options: {} })
    // Otherwise a script with a mistake would merely look like one that draws nothing.
    if (result.errors[0]) throw new Error(result.errors[0].message)
    return toScriptBatch(convertScriptResultToChartOutput(result, `script${index}`))
  })
  const batch = mergeScriptBatches(batches)
  // Must come first, as `context.scripts` is used right after it.
  installScriptParts(context)
  context.scripts!.setAllScriptResults(batch)
  return batch
}
