/*
 * Lists the layers that the host itself lays over a chart or runs beside it, each with the
 * conditions for mounting it. `ChartFeatureLayer` goes through the list in order, so a later entry
 * is rendered after an earlier one. The code of each entry is a dynamic import, and is loaded
 * apart from this list. Entries without `inCompact`, which are the legend, the replay and the
 * context menu, stay away from compact charts whatever their `when` says.
 */
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { compareUnsupportedReason } from '#chart/host/comparison/compareRules.ts'
import { useCompareSymbols } from '#chart/host/comparison/compareSymbolsStore.ts'
import { lazyLayer, type ChartLayer } from './ChartLayer.ts'

export const LEGEND = lazyWithRetry(
  () => import('#chart/host/legend/ChartOverlayTop.tsx'),
  'ChartOverlayTop',
  { displayKey: 'chartUi.indicator.title' },
  { texts: 'view' },
)

/** The host's own layers, from the bottom. Those of the features lie above them. */
export const HOST_LAYERS: readonly ChartLayer[] = [
  {
    id: 'upkeep',
    inCompact: true,
    Layer: lazyWithRetry(
      () => import('#chart/host/ChartUpkeep.tsx'),
      'ChartUpkeep',
      { displayKey: 'miscUi.appShell.workspace' },
      { texts: 'frame' },
    ),
  },
  {
    id: 'drawings',
    inCompact: true,
    Layer: lazyLayer(
      () => import('#chart/host/drawings/ChartDrawings.tsx'),
      'ChartDrawings',
      'shellUi.mainLayout.drawingToolbarAria',
      'view',
    ),
  },
  {
    id: 'comparisons',
    inCompact: true,
    // The function names a reason against comparing, so an empty answer is what lets the layer
    // mount.
    when: ({ workspace, session, chartIndex }) => !compareUnsupportedReason(workspace, session.timeframe, chartIndex),
    // The compared symbols live in a store that the slot does not subscribe to for `when`. Read
    // there, a newly added symbol would not wake the slot, so this has to be a hook.
    useIsNeeded: (chartIndex) => useCompareSymbols(chartIndex).length > 0,
    Layer: lazyLayer(
      () => import('#chart/host/comparison/CompareSeries.ts'),
      'CompareSeries',
      'chartScaleCompare.compare.title',
    ),
  },
  {
    id: 'legend',
    // Without candles there is nothing to read out, so the legend waits for the first one.
    when: ({ showsLegend, session }) => showsLegend && session.candles.length > 0,
    Layer: LEGEND,
  },
  {
    id: 'replay',
    // Choosing the starting point mounts the layer even in training mode. Any later stage of a
    // replay mounts it only outside that mode.
    when: ({ replay, workspace }) => replay === 'selecting' || (replay !== 'live' && !workspace.replayTrainingMode),
    Layer: lazyLayer(
      () => import('#chart/host/replay/ReplayTrainingHost.tsx'),
      'ReplayTrainingHost',
      'chartUi.replay.title',
    ),
  },
  {
    id: 'context-menu',
    feature: 'context_menu.enabled',
    when: ({ status }) => status.contextMenu !== null,
    // Clearing the request also turns `when` false, which takes the waiting menu away together
    // with the slot's content.
    cancel: ({ status }) => status.setState({ contextMenu: null }),
    Layer: lazyLayer(
      () => import('#chart/host/context-menu/ChartContextMenu.tsx'),
      'RequestedContextMenu',
      'chartUi.contextMenu.label',
    ),
  },
]
