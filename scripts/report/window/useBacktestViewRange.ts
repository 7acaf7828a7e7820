// The date window through which a report is read. It belongs to the report: the chart, and the settings of the next run,
// may change without any figure of a finished one.
import { useMemo } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import {
  BACKTEST_RANGE_LABELS,
  backtestRangeOptionsForTimeframe,
  calcPresetRangeDates,
  getDefaultCustomDates,
  type BacktestWindow,
  type WindowDates,
} from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { useStudioRunStore } from '#scripts/studio/run/studioRunStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import {
  findViewSlice,
  sliceBacktestResult,
  type BacktestViewSlice,
  type BacktestWindowAnalysis,
} from './sliceBacktestResult.ts'

export interface BacktestViewModel {
  /**
   * Holds the indices at which the window starts and ends in the result; `view` is cut between
   * them.
   */
  viewSlice: BacktestViewSlice
  /** The curves, trades and statistics of the window. */
  view: BacktestWindowAnalysis
  /**
   * Empty strings where the window names no dates.
   */
  viewDates: WindowDates
  /**
   * Depends on the run's timeframe alone, not on the chosen window.
   */
  availableRanges: readonly BacktestRange[]
  currentRange: BacktestRange
}

/**
 * A window chosen for the report wins over the one that the run was asked for. Either way only a
 * part of the finished result is selected, and nothing is run again.
 */
export function useBacktestViewRange(result: BacktestReport): BacktestViewModel {
  const chosen = useStudioRunStore((state) => state.reportWindow)
  // The same object is kept until the report or the chosen window changes, so that other renders
  // don't slice the result again.
  return useMemo(() => {
    const { requestedRange = 'all', requestedStartDate = '', requestedEndDate = '' } = result.dataMeta
    const ofRun = { range: requestedRange, startDate: requestedStartDate, endDate: requestedEndDate }
    const window = chosen ?? ofRun
    const viewSlice = findViewSlice(result, window)
    return {
      viewSlice,
      view: sliceBacktestResult(result, { startIndex: viewSlice.start, endIndex: viewSlice.end }),
      viewDates: { start: window.startDate, end: window.endDate },
      availableRanges: backtestRangeOptionsForTimeframe(result.timeframe).available,
      currentRange: window.range,
    }
  }, [result, chosen])
}

/** Narrows the report to the range, and moves the chart to its dates. The next run covers the range, too. */
export function handleRangeSelect({ symbol }: BacktestReport, range: BacktestRange): void {
  // Must come before `chooseReportWindow`, which writes to the script store: a custom range takes
  // its dates from there.
  const dates = datesOf(range, symbol)
  chooseReportWindow(range, dates)
  // Without dates there is no span to show, and the chart stays where it is.
  if (dates) {
    const zone = marketTimeZone(symbol)
    // The end date counts in full: for an end on the 8th, the last instant is the midnight that
    // begins the 9th, less 1 ms. That midnight is looked up in the market's zone, since a day on
    // which the clocks change doesn't last 24 hours.
    eventBus.emit('chart:set-range', {
      chartIndex: STUDIO_CHART_INDEX,
      startTime: instantOnDay(dayOfDateKey(dates.start), 0, zone),
      endTime: instantOnDay(dayOfDateKey(dates.end) + 1, 0, zone) - 1,
    })
  }
  const message = () => t('scriptStudio.hooks.rangeSwitched', { label: t(BACKTEST_RANGE_LABELS[range]) })
  useScriptStore.getState().addOutputLog({ level: 'info', message, category: 'lifecycle' })
}

/**
 * Sets the report's window and that of the next run together, so that the two agree. Missing dates
 * become empty strings for the report, while the script store is handed `undefined`.
 */
export function chooseReportWindow(range: BacktestRange, dates?: WindowDates): void {
  const reportWindow: BacktestWindow = { range, startDate: dates?.start ?? '', endDate: dates?.end ?? '' }
  useStudioRunStore.setState({ reportWindow })
  useScriptStore.getState().setBacktestWindow(range, dates)
}

/**
 * A custom range needs both stored dates. If either is missing, the default pair replaces them
 * both.
 */
function datesOf(range: BacktestRange, symbol: BacktestReport['symbol']): WindowDates | undefined {
  if (range !== 'custom') return calcPresetRangeDates(range, symbol)
  const { backtestComputeStartDate: start, backtestComputeEndDate: end } = useScriptStore.getState()
  return start && end ? { start, end } : getDefaultCustomDates(symbol)
}
