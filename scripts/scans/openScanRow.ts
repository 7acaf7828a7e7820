// Hands a ranking's row to the studio, which then runs the same backtest and shows all of its report.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { replayCutoffOf } from '#chart/host/replay/shownSession.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { BacktestConfig, BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { closeTimesOf } from '#scripts/run/bars/barDates.ts'
import { isAdjustedOtherwise, runInStudio, type StudioRunOrder } from '#scripts/studio/run/runInStudio.ts'
import { captureChart, STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { studioScriptOf } from '#scripts/studio/studioCommands.ts'
import type { KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import type { ScannedSpan } from './scanResults.ts'

interface ScannedRun extends ScannedSpan {
  strategyId: string
  stock: StockInfo
  timeFrame: string
  adjustment: KlineAdjust
  backtestConfig: BacktestConfig
  explicitFields: readonly string[]
  tradeDirection: BacktestTradeDirection
}

/** `closeRanking` is called once the row's script is in the studio. */
export async function openScanRow(run: ScannedRun, closeRanking: () => void): Promise<void> {
  const strategy = StrategyCatalog.getById(run.strategyId)
  if (!strategy) return
  if (isBarredByReplay(run)) return void notify.warning(t('scriptStudio.crossScanner.notInReplay'))
  const script = studioScriptOf(strategy)
  const { currentScriptId, currentCode } = useScriptStore.getState()
  // The studio would keep the unsaved edits of its open script, but the row's figures are those of the saved text.
  const isEdited = script.scriptId === currentScriptId && script.code !== currentCode
  await runInStudio({
    script: isEdited ? { code: script.code, name: strategy.title } : script,
    ...buildScanApplyConfig(run),
    onLoaded: closeRanking,
  })
}

export function buildScanApplyConfig(run: ScannedRun): Omit<StudioRunOrder, 'script'> {
  const { marketSimMode: _, ...backtestConfig } = run.backtestConfig
  return {
    symbol: run.stock,
    timeframe: normalizeTimeframe(run.timeFrame),
    adjustment: run.adjustment,
    settings: { backtestConfig, explicitFields: run.explicitFields, tradeDirection: run.tradeDirection },
    exactWindow: { startMs: run.actualStartMS, endMs: run.actualEndMS },
  }
}

/**
 * The time up to which a scan may know the market: that of the main chart's replay for every instrument, and that of
 * another chart's replay for the instrument which it shows.
 */
export function scanCutoffOf(stock: StockInfo, state = useAppStore.getState()): number | undefined {
  const { replayChartIndex } = state
  if (replayChartIndex === null) return undefined
  const isBound = replayChartIndex === STUDIO_CHART_INDEX || isReplayed(state, stock)
  return isBound ? replayCutoffOf(replayChartIndex, state) : undefined
}

/** Whether the scan saw a bar that a replay has not shown yet. */
export function isAheadOfReplay({
  stock,
  timeFrame,
  actualEndMS,
}: Pick<ScannedRun, 'stock' | 'timeFrame' | 'actualEndMS'>) {
  const cutoff = scanCutoffOf(stock)
  return cutoff !== undefined && closeTimesOf({ symbol: stock, timeframe: timeFrame })(actualEndMS) > cutoff
}

/**
 * The studio would cut the row's bars off at the replay's moment, and another price adjustment would end the replay
 * unasked. The row of another instrument is no such case: going there leaves the replay as any change of instrument does.
 */
function isBarredByReplay(run: ScannedRun): boolean {
  if (scanCutoffOf(run.stock) === undefined || !isSameInstrument(captureChart().symbol, run.stock)) return false
  return isAheadOfReplay(run) || isAdjustedOtherwise(buildScanApplyConfig(run))
}
