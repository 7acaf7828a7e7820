// All drawings of the agent on one chart, whichever answers they belong to.
import { isShownOnTimeframe } from '#chart/drawings/model/DrawingStyle.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { t } from '#app/i18n/i18n.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { AI_SOURCE } from './useAiChartLayerEvents.ts'

/** Counts those that belong on the chart's current timeframe. */
export function countAgentDrawings({ status, controller }: HostedChart): { total: number; hidden: number } {
  const manager = status.getState().drawings?.manager
  // A chart type without a time axis shows no drawings at all.
  if (!manager || manager.isDerivedAxisHidden()) return { total: 0, hidden: 0 }
  const { currentTimeframe } = controller.getContext()
  const { customTimeframes } = useAppStore.getState()
  const drawings = manager
    .getDrawings()
    .filter(
      (drawing) =>
        isAiDrawing(drawing) &&
        isShownOnTimeframe(drawing.style.timeframeVisibility, currentTimeframe, customTimeframes),
    )
  return { total: drawings.length, hidden: drawings.filter(({ visible }) => !visible).length }
}

export function setAgentDrawingsVisible({ status }: HostedChart, visible: boolean): void {
  const manager = status.getState().drawings?.manager
  const label = t(visible ? 'chartUi.indicatorHooks.showAiMark' : 'chartUi.indicatorHooks.hideAiMark')
  manager?.runHistoryTransaction(label, () => manager.setDrawingsVisibleBySource(AI_SOURCE, visible))
}

export function removeAgentDrawings({ status }: HostedChart): void {
  const manager = status.getState().drawings?.manager
  manager?.runHistoryTransaction(t('chartUi.aiLayer.clearHistory'), () => manager.removeDrawingsBySource(AI_SOURCE))
}
