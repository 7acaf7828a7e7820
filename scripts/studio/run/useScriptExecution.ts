import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { registerChartScriptTarget } from '#chart/host/scripts/chartScriptRunner.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { prewarmBacktestCandles } from '#scripts/run/loadRunBars.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { checkEditorScript } from '#scripts/studio/checkEditorScript.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { canRunOn, captureRunRequest, STUDIO_CHART_INDEX, windowOf } from './RunRequest.ts'
import { showStudioChart } from './studioChart.ts'
import { clearStudioDrawing, isRunActive, redrawLastRun, redrawScript, runEditorScript, stopRun } from './studioRun.ts'
import { useCurrentBacktestResult, useStudioRunStore } from './studioRunStore.ts'

const PREWARM_DELAY_MS = 250
const REPORT_REASON = 'script-report'

/** The run as the studio's buttons use it. While it is mounted, the chart can have its drawing brought up to date. */
export function useScriptExecution() {
  const [showRunConfig, setShowRunConfig] = useState(false)

  useEffect(() => {
    const runner = {
      isRunning: isRunActive,
      run: (options: { expectedSourceHash: string }) => redrawScript(options.expectedSourceHash),
      runLast: redrawLastRun,
    }
    return releaseAll(registerChartScriptTarget(runner), endWithStudio)
  }, [])

  const showsOneChart = useAppStore((state) => state.showsOneChart)
  useEffect(showStudioChart, [showsOneChart])
  usePrewarmedBars()
  useKeptReport()

  async function runOrAskForSettings(): Promise<void> {
    // Nobody should fill in the settings of a script that cannot run.
    if (needsSettings() && (await checkEditorScript()).length === 0) setShowRunConfig(true)
    else if (useScriptStore.getState().editorVisible) await runEditorScript()
  }

  function handleRunConfirm(): void {
    setShowRunConfig(false)
    useStudioRunStore.setState({ hasConfirmedSettings: true })
    void runEditorScript()
  }

  return {
    showRunConfig,
    setShowRunConfig,
    handleRunClick: () => void runOrAskForSettings(),
    handleRunConfirm,
    handleStop: stopRun,
  }
}

/** A reload would take away the report, and with it what the optimiser has found, which opens from there. */
function useKeptReport(): void {
  const hasReport = useCurrentBacktestResult() !== undefined
  useEffect(() => {
    if (!hasReport) return undefined
    BusyWorkRegistry.register(REPORT_REASON, t('scriptStudio.backtestExport.csvReportTitle'))
    return () => BusyWorkRegistry.unregister(REPORT_REASON)
  }, [hasReport])
}

/** Fetches the bars of the next backtest ahead, once the chart has come to rest on a series. */
function usePrewarmedBars(): void {
  const symbol = useAppStore((state) => followedStock(state, STUDIO_CHART_INDEX))
  const timeframe = useAppStore((state) => chartTimeframeOf(state, STUDIO_CHART_INDEX))
  useEffect(() => {
    if (!symbol || !canRunOn(timeframe)) return undefined
    const timer = setTimeout(
      () => prewarmBacktestCandles(symbol, timeframe, windowOf(captureRunRequest())),
      PREWARM_DELAY_MS,
    )
    return () => clearTimeout(timer)
  }, [symbol, timeframe])
}

function needsSettings(): boolean {
  const isStrategy = detectScriptKind(useScriptStore.getState().currentCode) === 'strategy'
  return isStrategy && !useStudioRunStore.getState().hasConfirmedSettings
}

function endWithStudio(): void {
  const { editorVisible, activeScriptIds } = useScriptStore.getState()
  // The workbench also mounts the studio anew, and then it has not been closed.
  if (editorVisible) return
  if (isRunActive()) notify.warning(t('scriptStudio.run.closed'))
  stopRun()
  const { lastBacktest, lastIndicatorRun } = useStudioRunStore.getState()
  if (activeScriptIds.length === 0 && (lastBacktest ?? lastIndicatorRun)) clearStudioDrawing()
}
