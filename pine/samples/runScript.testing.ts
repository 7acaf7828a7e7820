import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { SAMPLE_CHARTS, type SampleChart } from './sampleCharts.testing.ts'

/** Time stands still, so that a busy machine cannot make a run time out. */
export const testEngine = new PineEngine({ clock: () => 0 })

export function runScript(
  source: string,
  options: PineExecuteOptions = {},
  chart: SampleChart = SAMPLE_CHARTS.days,
): PineScriptResult {
  return testEngine.execute(source, chart.bars, { ...chart.options, ...options })
}
