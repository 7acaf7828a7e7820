import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import { normalizeBacktestWindow, type BacktestWindow } from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { backtestSettingsOf, type BacktestSettings } from '#scripts/run/BacktestReport.ts'
import { windowOfBars, type ExactWindow } from '#scripts/run/bars/barDates.ts'
import { captureEditor, isStillInEditor, type EditorSnapshot } from '#scripts/studio/EditorSnapshot.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'

/** The studio runs on the main chart, whichever chart is active. */
export const STUDIO_CHART_INDEX = 0

/** Everything that decides the result of a run, as it was when the run began. */
export interface RunRequest extends EditorSnapshot {
  symbol: StockInfo | null
  timeframe: string
  adjustment: string
  settings: BacktestSettings
  range: BacktestRange
  customDates: { start: string; end: string }
  /** The bars of a backtest that is repeated. Its settings are its own, too, and the user's have no say in either. */
  exactWindow?: ExactWindow
}

export function captureRunRequest(): RunRequest {
  const scripts = useScriptStore.getState()
  return {
    ...captureEditor(),
    ...captureChart(),
    settings: backtestSettingsOf(scripts),
    range: scripts.backtestComputeRange,
    customDates: { start: scripts.backtestComputeStartDate, end: scripts.backtestComputeEndDate },
  }
}

export function captureChart(): Pick<RunRequest, 'symbol' | 'timeframe' | 'adjustment'> {
  const workspace = useAppStore.getState()
  return {
    symbol: followedStock(workspace, STUDIO_CHART_INDEX),
    timeframe: chartTimeframeOf(workspace, STUDIO_CHART_INDEX),
    adjustment: useChartPreferencesStore.getState().klineAdjust,
  }
}

/** The other views draw one session as a line, and have no candles to run on. */
export function canRunOn(timeframe: string): boolean {
  return timeframe !== 'intraday' && timeframe !== 'call_auction'
}

/** The dates that the request's range means today. */
export function windowOf({ timeframe, range, customDates, symbol, exactWindow }: RunRequest): BacktestWindow {
  if (symbol && exactWindow) return windowOfBars({ symbol, timeframe }, exactWindow)
  return normalizeBacktestWindow(timeframe, range, customDates.start, customDates.end, symbol)
}

/** Whether the editor, the user and the chart are still those of the request. Only then may its run deliver. */
export function isRunCurrent(request: RunRequest): boolean {
  const { symbol, timeframe, adjustment } = captureChart()
  return (
    isStillInEditor(request) &&
    (symbol === request.symbol || isSameInstrument(symbol, request.symbol)) &&
    timeframe === request.timeframe &&
    adjustment === request.adjustment
  )
}

/**
 * Whether a backtest still answers what the user asks for now. Narrower dates leave it current, since the report shows
 * any part of its run. `shown` are the dates that the user has chosen in the report.
 */
export function isBacktestCurrent(request: RunRequest, window: BacktestWindow, shown = window): boolean {
  const now = captureRunRequest()
  if (!isRunCurrent({ ...request, scriptId: now.scriptId })) return false
  // A repeated run ends with its last bar, whatever the date is by now.
  if (request.exactWindow) return shown.startDate >= window.startDate
  if (!isSameJson(request.settings, now.settings)) return false
  // A preset's dates move on at midnight, which is no change of settings.
  if (window.range === 'all' || isSameJson(windowOf(request), windowOf(now))) return true
  const { range, startDate, endDate } = windowOf(now)
  return range !== 'all' && startDate >= window.startDate && endDate <= window.endDate
}
