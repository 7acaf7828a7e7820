// What may lie over a chart, or run beside it without being seen. The host has layers of its own, and the page's start
// hands in those of the features, which the host may not import.
import type { ComponentType } from 'react'
import type { TextScope } from '#app/i18n/catalog/catalogLoaders.ts'
import { lazyWithRetry, type LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import type { ChartStatus, HostedChart } from '#chart/host/HostedChart.ts'
import type { ReplaySituation } from '#chart/host/replay/shownSession.ts'
import type { ChartFeatureKey } from '#packages/core/chart/chartUiFeatures.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

/** How the surface shows this chart. */
export interface LayerProps {
  isActive: boolean
  /** A compact chart has no legend, no menus and no dialogs. */
  compact: boolean
  showsLegend: boolean
}

export interface LayerSituation extends LayerProps {
  chartIndex: number
  workspace: AppState
  session: ChartSession
  status: ChartStatus
  replay: ReplaySituation
}

export interface ChartLayer {
  id: string
  /** The component, made with `lazyLayer`. It reaches its chart through `useHostedChart`. */
  Layer: LateComponent<LayerProps>
  /** The layer is mounted only while this holds. It is asked at every tick, so it should only read fields. */
  when?: (situation: LayerSituation) => boolean
  /** A further condition, for a fact that another store than the workspace owns. */
  useIsNeeded?: (chartIndex: number) => boolean
  feature?: ChartFeatureKey
  /** A compact chart shows the layer only if this is set. */
  inCompact?: true
  /** For a menu: withdraws the request for it. Escape or a press does so while the layer's code is loading. */
  cancel?: (chart: HostedChart) => void
}

let featureLayers: readonly ChartLayer[] = []

/** Call it once, before the first chart is mounted. */
export function provideChartLayers(layers: readonly ChartLayer[]): void {
  featureLayers = layers
}

export function providedChartLayers(): readonly ChartLayer[] {
  return featureLayers
}

/**
 * `loader` is a bare `() => import(…)`. The text of `labelKey` names the layer when its code cannot be loaded. A layer
 * that most charts have names the few texts that it needs.
 */
export function lazyLayer<Name extends string>(
  loader: () => Promise<Record<NoInfer<Name>, ComponentType<LayerProps>>>,
  exportName: Name,
  labelKey: string,
  texts?: TextScope,
): LateComponent<LayerProps> {
  return lazyWithRetry<Record<string, ComponentType<LayerProps>>, string>(
    loader,
    exportName,
    { displayKey: labelKey },
    { texts },
  )
}
