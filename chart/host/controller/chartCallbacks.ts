/*
 * Translates what the chart engine reports into changes of the workspace, the legend, the history,
 * linked charts and page events. One object of callbacks is made for each hosted chart and closes
 * over it, so its handlers pass on that chart's id or index where it matters. Stores are read at
 * the moment of a call and not when the object is made. Removing an indicator is a function of its
 * own, because the context menu uses it as well.
 */
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import type { ChartCallbacks } from '#chart/engine/ChartControllerOptions.ts'
import { VOLUME_PANEL_TYPE } from '#chart/engine/frames/layout/SubPanel.ts'
import { isScriptSubPanelKey } from '#chart/engine/panels/scriptPanelKey.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { ChartLegendStore } from '#chart/host/legend/ChartLegendStore.ts'
import { legendParts } from '#chart/host/legend/legendParts.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { writeStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'

/**
 * Adds the event to the bus's type map, so that its name and payload are checked where it is
 * emitted below.
 */
declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The user wants the settings of an analysis. */
    'advanced-indicator:open-settings': { type: string }
  }
}

/** The ids under which a legend names the analyses. */
const ANALYSIS_TYPES: Record<string, string> = { __VP__: 'VOLUME_PROFILE', __SMC__: 'SMC', __CHANLUN__: 'CHANLUN' }

/** All charts share one position. */
export const DOW_LEGEND_POSITION_KEY = 'dow-theory-legend-pos'

const log = createLogger('ChartHost')
/**
 * Holds the getter, not a state: each `workspace()` call reads the current values.
 */
const workspace = useAppStore.getState

/** What the workspace does when the engine reports something. */
export function chartCallbacks(chart: HostedChart): ChartCallbacks {
  return {
    onMouseMove(position) {
      // A missing position and a time that isn't a finite number both become undefined, and linked
      // charts then clear their crosshair instead of moving it.
      const time = Number.isFinite(position?.time) ? position!.time : undefined
      useMousePositionStore.getState().setMousePosition(position && { ...position, time, chartIndex: chart.chartIndex })
      if (time === undefined) chartSyncManager.broadcastCrosshairClear(chart.chartId)
      else chartSyncManager.broadcastCrosshair(chart.chartId, time)
      chart.legend.refresh()
    },
    onLinkedCrosshairMove: () => chart.legend.refresh(),
    // The engine reports its zoom with every frame of the main canvas, so this also sees the bars that it had queued.
    onZoomChange(percent) {
      // Several charts can report a zoom, but the workspace keeps one percentage, so only the
      // active chart may write it.
      if (chart.chartIndex === workspace().activeChartIndex) workspace().setZoomPercent(percent)
      chart.noticeChanges()
    },
    onViewportChange() {
      // A zoom reports its range once more when it has ended. Linked charts would only jitter meanwhile.
      if (!chart.controller.getViewport().isZoomGesture()) chartSyncManager.broadcastViewportChange(chart.chartId)
      if (chart.controller.hasComparisonSeries()) chart.legend.refresh()
    },
    onPanEnd: () => chart.history.endPan(),
    onLoadMore: () => chart.history.loadMore(),
    onChanLunRecalcPendingChange: (pending) =>
      chart.history.reportChanLunRecalc({ phase: pending ? 'recalc-start' : 'recalc-end' }),
    onSubPanelLayoutChange: (layout) => ChartLegendStore.getState().setSubPanelLayout(chart.chartId, layout),
    onComparisonRowsChange: (count) => ChartLegendStore.getState().setComparisonRows(chart.chartId, count),
    onSubPanelHeightCommit: (ratios) => workspace().setSubPanelHeightRatios(ratios),
    onOpenAnalysisSettings: (type) => eventBus.emit('advanced-indicator:open-settings', { type }),
    onDowLegendMoved: (position) => writeStoredJson(DOW_LEGEND_POSITION_KEY, position),
    onFeedbackCue: triggerHaptic,
    // Storing the request is all it takes to open the menu, which renders from this status.
    onContextMenu: (contextMenu) => chart.status.setState({ contextMenu }),
    onEditDrawing: (id) => chart.status.getState().drawings?.open(id),
    // The handler is looked up on each call, so one that is registered after the chart was made
    // still works.
    onEditIndicator: (type) => legendParts().onEditIndicator?.(type, chart.chartIndex),
    onRemoveIndicator: (id) => removeIndicator(chart, id),
    onToggleIndicatorVisibility(type) {
      const indicator = workspace().indicators.find((candidate) => candidate.type === type)
      // A missing `visible` counts as shown: undefined and true both turn into false, and only an
      // explicit false turns into true. A type that the workspace doesn't list changes nothing.
      if (indicator) workspace().updateIndicator(type, { visible: indicator.visible === false })
    },
    onChartBodyDoubleClick() {
      const { chartSettings, toggleAllIndicatorsVisibility } = workspace()
      if (chartSettings.dblClickTogglesIndicators) toggleAllIndicatorsVisibility()
      // The result tells the engine whether the double click was used here.
      return chartSettings.dblClickTogglesIndicators
    },
    onHighlightClose: () => eventBus.emit('education:clearHighlight', undefined),
    onAnnotationClick({ text, kind, position }: { text?: unknown; kind?: unknown; position?: unknown }) {
      log.info('[Annotation Click]', text)
      // The fields arrive untyped, so the position is checked before it serves as a bar index.
      // Other kinds are only logged.
      if (kind === 'marker' && typeof position === 'number') chart.controller.scrollToIndex(position)
    },
  }
}

/** `id` names a panel or a row of the legend. */
export function removeIndicator({ chartIndex }: HostedChart, id: string): void {
  // Three kinds of id end in three places. Volume is a chart setting and is switched off, a script
  // panel is announced as closed, and the rest leave the workspace's indicators. Legend ids are
  // translated first: `__SMC__` becomes `SMC`, while an id that isn't in the table is used as it
  // is.
  if (id === VOLUME_PANEL_TYPE) workspace().updateChartSettings({ showVolume: false })
  else if (isScriptSubPanelKey(id)) eventBus.emit('script:panel-closed', { chartIndex, panelKey: id })
  else workspace().removeIndicator(ANALYSIS_TYPES[id] ?? id)
}
