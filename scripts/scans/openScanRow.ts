// Hands a ranking's row to the studio, which then runs the same backtest and shows all of its report.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { BacktestConfig, BacktestTradeDirection } from '#scripts/backtest/BacktestConfig.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { runInStudio, type StudioRunOrder } from '#scripts/studio/run/runInStudio.ts'
import { studioScriptOf } from '#scripts/studio/studioCommands.ts'
import type { ScannedSpan } from './scanResults.ts'

interface ScannedRun extends ScannedSpan {
  strategyId: string
  stock: StockInfo
  timeFrame: string
  backtestConfig: BacktestConfig
  explicitFields: readonly string[]
  tradeDirection: BacktestTradeDirection
}

export async function openScanRow(run: ScannedRun): Promise<void> {
  const strategy = StrategyCatalog.getById(run.strategyId)
  if (!strategy) return
  const script = studioScriptOf(strategy)
  const { currentScriptId, currentCode } = useScriptStore.getState()
  // The studio would keep the unsaved edits of its open script, but the row's figures are those of the saved text.
  const isEdited = script.scriptId === currentScriptId && script.code !== currentCode
  await runInStudio({
    script: isEdited ? { code: script.code, name: strategy.title } : script,
    ...buildScanApplyConfig(run),
  })
}

export function buildScanApplyConfig(run: ScannedRun): Omit<StudioRunOrder, 'script'> {
  const { marketSimMode: _, ...backtestConfig } = run.backtestConfig
  return {
    symbol: run.stock,
    timeframe: normalizeTimeframe(run.timeFrame),
    settings: { backtestConfig, explicitFields: run.explicitFields, tradeDirection: run.tradeDirection },
    exactWindow: { startMs: run.actualStartMS, endMs: run.actualEndMS },
  }
}
