/*
 * Runs the script over the bars in ascending order after a single setup, and returns what the
 * interpreter then builds. Each bar gets its own execution state, and no broker takes part, so
 * nothing here depends on fills.
 */
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineInterpreter } from '#pine/interpreter/PineInterpreter.ts'
import { buildBarExecutionState } from '#pine/interpreter/run/BarExecutionState.ts'

/** Executes each bar once. An indicator's live bar is never played as ticks. */
export function executeIndicator(interpreter: PineInterpreter): PineScriptResult {
  const { barCount, options } = interpreter.run
  interpreter.initForBarByBar()
  for (let barIndex = 0; barIndex < barCount; barIndex++) {
    const executionState = buildBarExecutionState(barCount, barIndex, options.realtimeLastBarMode)
    interpreter.executeSingleBarWithOptions(barIndex, { executionState })
  }
  return interpreter.buildFinalResult()
}
