// The date window through which a report is read. The store holds two ranges, one for the next run and one for the
// report. They are kept alike here, so that narrowing the report needs no new run, and the next run covers what is
// shown.
import { useLayoutEffect, useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { t } from '#app/i18n/i18n.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import {
  BACKTEST_RANGE_LABELS,
  backtestRangeOptionsForTimeframe,
  getDefaultCustomDates,
  calcPresetRangeDates,
  type WindowDates,
} from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { captureChart, STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import {
  findViewSlice,
  sliceBacktestResult,
  type BacktestViewSlice,
  type BacktestWindowAnalysis,
} from './sliceBacktestResult.ts'

export interface BacktestViewModel {
  viewSlice: BacktestViewSlice
  /** The curves, trades and statistics of the window. */
  view: BacktestWindowAnalysis
  viewDates: WindowDates
  availableRanges: readonly BacktestRange[]
  currentRange: BacktestRange
}

export function useBacktestViewRange(result: BacktestReport): BacktestViewModel {
  const timeframe = useAppStore((state) => chartTimeframeOf(state, STUDIO_CHART_INDEX))
  const stored = useScriptStore(
    useShallow((state) => ({
      range: state.backtestViewRange,
      start: state.backtestViewStartDate,
      end: state.backtestViewEndDate,
      computeRange: state.backtestComputeRange,
      computeStart: state.backtestComputeStartDate,
      computeEnd: state.backtestComputeEndDate,
      exactStartMs: state.backtestExactStartMS,
    })),
  )
  // A new result counts too: after midnight it was run with a preset's new dates.
  useLayoutEffect(keepRangesAlike, [timeframe, stored, result])

  const { range, start, end } = stored
  return {
    ...useMemo(() => {
      const viewSlice = findViewSlice(result, { range, startDate: start, endDate: end })
      const view = sliceBacktestResult(result, { startIndex: viewSlice.start, endIndex: viewSlice.end })
      return { viewSlice, view, viewDates: { start, end } }
    }, [result, range, start, end]),
    availableRanges: backtestRangeOptionsForTimeframe(timeframe).available,
    currentRange: range,
  }
}

/** Sets both ranges, and moves the chart to the dates. */
export function handleRangeSelect(range: BacktestRange): void {
  const state = useScriptStore.getState()
  const dates = datesOf(range)
  state.setBacktestWindow(range, dates)
  if (dates) {
    const zone = marketTimeZone(captureChart().symbol)
    eventBus.emit('chart:set-range', {
      chartIndex: STUDIO_CHART_INDEX,
      startTime: instantOnDay(dayOfDateKey(dates.start), 0, zone),
      endTime: instantOnDay(dayOfDateKey(dates.end) + 1, 0, zone) - 1,
    })
  }
  const label = t(BACKTEST_RANGE_LABELS[range])
  state.addOutputLog({ level: 'info', message: t('scriptStudio.hooks.rangeSwitched', { label }) })
}

function keepRangesAlike(): void {
  const state = useScriptStore.getState()
  const options = backtestRangeOptionsForTimeframe(captureChart().timeframe)
  // A restored run brings its exact window along, on any timeframe.
  const isUsable = (range: BacktestRange) =>
    options.available.includes(range) || (range === 'custom' && state.backtestExactStartMS !== null)
  const range = [state.backtestComputeRange, state.backtestViewRange].find(isUsable) ?? options.default
  const dates = datesOf(range)
  state.setBacktestViewRange(range)
  state.setBacktestViewDates(dates?.start ?? '', dates?.end ?? '')
  // These two setters drop the exact window, even when they change nothing.
  if (range !== state.backtestComputeRange) state.setBacktestComputeRange(range)
  if (dates && (dates.start !== state.backtestComputeStartDate || dates.end !== state.backtestComputeEndDate)) {
    state.setBacktestComputeDates(dates.start, dates.end)
  }
}

function datesOf(range: BacktestRange): WindowDates | undefined {
  const symbol = captureChart().symbol
  if (range !== 'custom') return calcPresetRangeDates(range, symbol)
  const state = useScriptStore.getState()
  const known = [
    { start: state.backtestComputeStartDate, end: state.backtestComputeEndDate },
    { start: state.backtestViewStartDate, end: state.backtestViewEndDate },
  ]
  return known.find(({ start, end }) => start && end) ?? getDefaultCustomDates(symbol)
}
