import { lazyLayer, type ChartLayer } from './ChartLayer.ts'

/** The host's own layers, from the bottom. Those of the features lie above them. */
export const HOST_LAYERS: readonly ChartLayer[] = [
  {
    id: 'drawings',
    inCompact: true,
    Layer: lazyLayer(() => import('#chart/host/drawings/ChartDrawings.tsx'), 'ChartDrawings', 'configUi.drawing.title'),
  },
  {
    id: 'context-menu',
    feature: 'context_menu.enabled',
    when: ({ status }) => status.contextMenu !== null,
    Layer: lazyLayer(
      () => import('#chart/host/context-menu/ChartContextMenu.tsx'),
      'RequestedContextMenu',
      'chartUi.contextMenu.label',
    ),
  },
]
