/*
 * Keeps a chart's indicator notes in step with the agent's records. A change of the chart's
 * series, of the preferences or of the records runs the same feed, which works out the note panes
 * anew and passes them on if they differ.
 */
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { aiLayerRecords, notePanesOf, subscribeAiLayerRecords } from '#state/agent/aiLayerRecords.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Shows the agent's notes that were written about what the chart shows now. */
export function useAgentIndicatorNotes(chart: HostedChart): void {
  useChartFeed(chart, feedNotes)
}

function feedNotes(chart: HostedChart): Release {
  const { controller, chartIndex } = chart
  // Starts empty like the chart, so a first feed without notes sends nothing.
  let shown: AgentNotePane[] = []
  const feed = () => {
    const series = chartSeriesOf(useAppStore.getState(), chartIndex)
    const panes = series ? notePanesOf(aiLayerRecords(), series) : []
    // Compared by content, because the panes are worked out anew on each run.
    if (isSameJson(panes, shown)) return
    shown = panes
    controller.setAgentIndicatorNotes(panes)
  }
  // A chart without a series gives an empty list.
  const readSeries = () => Object.values(chartSeriesOf(useAppStore.getState(), chartIndex) ?? {})
  // The last entry takes the notes off on release, unless the chart is already disposed.
  return releaseAll(
    watchWorkspace(readSeries, feed),
    useChartPreferencesStore.subscribe(feed),
    subscribeAiLayerRecords(feed),
    () => !chart.isDisposed && controller.setAgentIndicatorNotes([]),
  )
}
