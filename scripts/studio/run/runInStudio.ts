import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { seriesOf } from '#market-data/bars/Series.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestSettings } from '#scripts/run/BacktestReport.ts'
import type { ExactWindow } from '#scripts/run/bars/barDates.ts'
import { captureEditor, isStillInEditor } from '#scripts/studio/EditorSnapshot.ts'
import { loadScriptIntoStudio, type StudioScript } from '#scripts/studio/studioCommands.ts'
import { useChartPreferencesStore, type KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { STUDIO_CHART_INDEX } from './RunRequest.ts'
import { runEditorScript, stopRun, type RunOutcome } from './studioRun.ts'

export interface StudioRunOrder {
  script: StudioScript
  symbol: StockInfo
  timeframe: string
  adjustment: KlineAdjust
  settings: BacktestSettings
  exactWindow: ExactWindow
  /** Is called once the script is in the editor, where the user may keep their unsaved text instead. */
  onLoaded?: () => void
}

/**
 * Repeats in the studio a backtest that was made elsewhere, such as a row of a scan: the same script, instrument,
 * settings and bars, without warm-up. The user's own settings stay, and the next run uses them again. It is "cancelled"
 * when the user keeps their unsaved text.
 */
export async function runInStudio(order: StudioRunOrder): Promise<RunOutcome> {
  const { script, symbol, timeframe, settings, exactWindow } = order
  if (!(await loadScriptIntoStudio(script))) return { status: 'cancelled' }
  order.onLoaded?.()
  stopRun()
  const editor = captureEditor()
  const opened = await selectChartSymbol(symbol, { chartIndex: STUDIO_CHART_INDEX })
  if (opened === 'unresolved') return { status: 'failed' }
  const { editorVisible } = useScriptStore.getState()
  if (opened === 'superseded' || !editorVisible || !isStillInEditor(editor)) return { status: 'stale' }

  if (isAdjustedOtherwise(order)) {
    useChartPreferencesStore.getState().setKlineAdjust(order.adjustment)
    notify.info(t('scriptStudio.crossScanner.adjustmentRestored'))
  }
  const workspace = useAppStore.getState()
  if (workspace.chartTimeframeOverrides[STUDIO_CHART_INDEX] === undefined) workspace.setTimeframe(timeframe)
  else workspace.setChartTimeframeOverride(STUDIO_CHART_INDEX, timeframe)
  return runEditorScript({ repeats: { settings, exactWindow } })
}

/** Whether the charts now show this instrument with another price adjustment. Coins and futures have none. */
export function isAdjustedOtherwise({ symbol, timeframe, adjustment }: Omit<StudioRunOrder, 'script'>): boolean {
  return (
    seriesOf(symbol, timeframe).dimensions.adjust !==
    seriesOf(symbol, timeframe, { adjust: adjustment }).dimensions.adjust
  )
}
