import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import type { WindowDates } from '#pine/backtest/backtestRanges.ts'
import type { ScriptSlice } from './ScriptState.ts'

/** The compute range says what the next run covers, the view range which part of the last run the report shows. */
export function rangeSlice({ get, set, save }: ScriptSlice) {
  const forgetExactWindow = () => set({ backtestExactStartMS: null, backtestExactEndMS: null })
  const setBacktestViewRange = (range: BacktestRange) => save({ backtestViewRange: range })

  function setBacktestComputeRange(range: BacktestRange): void {
    if (range !== get().backtestComputeRange) forgetExactWindow()
    save({ backtestComputeRange: range, backtestRange: range })
  }

  function setBacktestComputeDates(start: string, end: string): void {
    if (start !== get().backtestComputeStartDate || end !== get().backtestComputeEndDate) forgetExactWindow()
    save({
      backtestComputeStartDate: start,
      backtestComputeEndDate: end,
      backtestStartDate: start,
      backtestEndDate: end,
    })
  }

  function setBacktestViewDates(start: string, end: string): void {
    save({ backtestViewStartDate: start, backtestViewEndDate: end })
  }

  return {
    setBacktestComputeRange,
    setBacktestComputeDates,
    setBacktestViewRange,
    setBacktestViewDates,

    /** Sets both ranges. Without dates the report shows the whole run, and the compute dates are kept for "custom". */
    setBacktestWindow(range: BacktestRange, dates?: WindowDates): void {
      setBacktestComputeRange(range)
      setBacktestViewRange(range)
      if (dates) setBacktestComputeDates(dates.start, dates.end)
      setBacktestViewDates(dates?.start ?? '', dates?.end ?? '')
    },
  }
}
