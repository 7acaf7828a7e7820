// Hands a ranking's row to the studio, which then runs the same backtest and shows all of its report.
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { BacktestConfig, BacktestTradeDirection } from '#scripts/backtest/BacktestConfig.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { openCatalogScriptInStudio } from '#scripts/studio/studioCommands.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/chartIds.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import type { ScannedSpan } from './scanResults.ts'

interface ScannedRun extends ScannedSpan {
  backtestConfig: BacktestConfig
  timeFrame: string
  tradeDirection: BacktestTradeDirection
}

interface OpenedRow extends ScannedRun {
  strategyId: string
  stock: StockInfo
  explicitFields: readonly string[]
}

export function buildScanApplyConfig(run: ScannedRun) {
  const { marketSimMode: _, ...backtestConfig } = run.backtestConfig
  const { actualStartMS, actualEndMS } = run
  return {
    backtestConfig,
    timeFrame: normalizeTimeframe(run.timeFrame),
    tradeDirection: run.tradeDirection,
    range: 'custom' as const,
    startDate: run.actualStartDate,
    endDate: run.actualEndDate,
    exactStartMS: actualStartMS > 0 ? actualStartMS : 0,
    exactEndMS: actualEndMS >= actualStartMS ? actualEndMS : 0,
  }
}

/** Nothing changes when the user keeps the editor's unsaved text. */
export async function openScanRow(row: OpenedRow): Promise<void> {
  if (!(await openCatalogScriptInStudio(row.strategyId))) return
  const { backtestConfig, timeFrame, tradeDirection, range, ...window } = buildScanApplyConfig(row)
  const workspace = useAppStore.getState()
  void selectChartSymbol(row.stock, { trusted: 'checked' })
  workspace.setChartSessionTimeframe(chartIdOf(workspace.activeChartIndex), timeFrame)

  const store = useScriptStore.getState()
  store.setBacktestSettings({ backtestConfig, explicitBacktestConfigFields: [...row.explicitFields], tradeDirection })
  store.setBacktestWindow(range, { start: window.startDate, end: window.endDate })
  store.setBacktestExactWindow({ startMs: window.exactStartMS, endMs: window.exactEndMS })
}
