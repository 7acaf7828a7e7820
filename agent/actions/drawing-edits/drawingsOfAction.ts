// The drawings that an action of the agent changes: those of its own chart, while it shows them.
import { t } from '#app/i18n/i18n.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'

interface ActionPlace {
  chartId?: string
  instrumentId?: string
}

/** Undefined when the chart shows something else by now, or no drawings at all. */
export function drawingsOfAction(place: ActionPlace): DrawingManager | undefined {
  const manager = isShown(place) ? drawingsOfChart(indexOf(place)) : undefined
  return manager?.isDerivedAxisHidden() ? undefined : manager
}

/** Throws with what the user can do about it when the chart doesn't show the drawings. */
export function demandDrawings(place: ActionPlace): DrawingManager {
  assertViewHasDrawings(place)
  const manager = drawingsOfAction(place)
  if (!manager) throw new Error(t('chartAgent.journal.chartChanged'))
  return manager
}

/** Throws with the reason while the chart shows the right instrument, but in a view that has no drawings. */
export function assertViewHasDrawings(place: ActionPlace): void {
  const state = useAppStore.getState()
  if (isShown(place) && viewLimitOf(state, chartTimeframeOf(state, indexOf(place)))) {
    throw new Error(t('configUi.drawing.derivedAxisUnsupported'))
  }
}

function isShown(place: ActionPlace): boolean {
  const shown = followedStock(useAppStore.getState(), indexOf(place))
  return lowerText(shown?.instrumentId) === lowerText(place.instrumentId)
}

function indexOf({ chartId = '' }: ActionPlace): number {
  return chartIndexOf(chartId)
}
