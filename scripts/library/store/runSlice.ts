import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import type { WindowDates } from '#pine/backtest/backtestRanges.ts'
import { classifyScriptLogCategory } from '#scripts/library/classifyScriptLogCategory.ts'
import type { ScriptFields, ScriptLogEntry, ScriptSlice } from './ScriptState.ts'

/** A script may log on every bar. Older lines are dropped. */
const MAX_LOG_ENTRIES = 2000

export type BacktestSettings = Pick<
  ScriptFields,
  'backtestConfig' | 'explicitBacktestConfigFields' | 'tradeDirection' | 'showScriptSignalShapes'
>

export type ScriptLogLine = Pick<ScriptLogEntry, 'level' | 'message' | 'category' | 'error'>

/** What the next run in the studio starts with, and what the runs have logged. */
export function runSlice({ get, set, save }: ScriptSlice) {
  return {
    addOutputLog(...lines: ScriptLogLine[]): void {
      const time = Date.now()
      const added = lines.map((line) => ({ time, ...line, category: classifyScriptLogCategory(line) }))
      if (added.length > 0) set({ outputLogs: [...get().outputLogs, ...added].slice(-MAX_LOG_ENTRIES) })
    },

    clearOutputLogs: (): void => set({ outputLogs: [] }),

    setParseErrors(parseErrors: PineDiagnostic[]): void {
      if (parseErrors.length > 0 || get().parseErrors.length > 0) set({ parseErrors })
    },

    setBacktestSettings: (settings: Partial<BacktestSettings>): void => save(settings),

    /** Sets what the next run covers. A range without dates keeps the stored ones for "custom". */
    setBacktestWindow(range: BacktestRange, dates?: WindowDates): void {
      const { backtestComputeStartDate, backtestComputeEndDate } = get()
      const { start, end } = dates ?? { start: backtestComputeStartDate, end: backtestComputeEndDate }
      save({
        backtestComputeRange: range,
        backtestComputeStartDate: start,
        backtestComputeEndDate: end,
        backtestViewRange: range,
        backtestViewStartDate: dates?.start ?? '',
        backtestViewEndDate: dates?.end ?? '',
        backtestRange: range,
        backtestStartDate: start,
        backtestEndDate: end,
      })
    },
  }
}
