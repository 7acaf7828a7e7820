/*
 * Decides which layers a chart has at the moment, and mounts them. Once the first bars are past,
 * the host's layers and then the provided ones each get a slot, apart from those that a compact
 * chart leaves out. A slot mounts its layer only while three answers agree: the layer's `when`,
 * its `useIsNeeded` hook and its feature switch. `when` is asked again whenever the workspace or
 * the chart's status changes, on a situation that is put together afresh from both.
 */
import { useCallback, useSyncExternalStore } from 'react'
import { ErrorBoundary } from '#app/kit/errors/ErrorBoundary.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { WaitingMenu } from '#app/kit/menu/WaitingMenu.tsx'
import { useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { isChartFeatureOn, type ChartFeatureKey } from '#packages/core/chart/chartUiFeatures.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { providedChartLayers, type ChartLayer, type LayerProps, type LayerSituation } from './ChartLayer.ts'
import { HOST_LAYERS } from './hostLayers.ts'

/**
 * Stands in for a missing `useIsNeeded`, so that a slot can call a hook unconditionally. The
 * slot's key is the layer's id, which ties one slot to one layer's hook.
 */
const useAlways = () => true

/** Mounts each layer while it is needed. The bars wait for none of them, and one that fails leaves the others alone. */
export function ChartFeatureLayer(props: LayerProps) {
  if (!useIsPastFirstBars()) return null
  return [...HOST_LAYERS, ...providedChartLayers()]
    .filter(({ inCompact }) => inCompact || !props.compact)
    .map((layer) => <LayerSlot key={layer.id} layer={layer} props={props} />)
}

function LayerSlot({ layer, props }: { layer: ChartLayer; props: LayerProps }) {
  const { Layer, when, useIsNeeded = useAlways, feature, cancel } = layer
  const chart = useHostedChart()
  // Both stores feed `when`, so both must wake the slot. The callback keeps its identity while the
  // chart stays the same; a new one at each render would make React subscribe again each time.
  const subscribe = useCallback(
    (listener: () => void) => releaseAll(useAppStore.subscribe(listener), chart.status.subscribe(listener)),
    [chart],
  )
  // The snapshot is the boolean and not the situation, which is a new object at each call and
  // would never compare equal. A slot thus renders for a store change only when the answer flips.
  // A layer without `when` always holds.
  const holds = useSyncExternalStore(subscribe, () => when?.(situationOf(chart, props)) ?? true)
  const isNeeded = useIsNeeded(chart.chartIndex)
  const isOn = useChartFeature(feature)
  // This comes after all the hooks, whose order must not depend on the answers.
  if (!holds || !isNeeded || !isOn) return null
  return (
    <ErrorBoundary fallback={null}>
      <LateBoundary screen={Layer} fallback={cancel && <WaitingMenu isOpen onClose={() => cancel(chart)} />}>
        <Layer {...props} />
      </LateBoundary>
    </ErrorBoundary>
  )
}

/**
 * Reads the stores directly instead of through hooks, because it runs inside a snapshot function,
 * outside rendering too.
 */
function situationOf({ chartIndex, session, status }: HostedChart, props: LayerProps): LayerSituation {
  const workspace = useAppStore.getState()
  const replay = replaySituationOf(chartIndex, workspace)
  return { ...props, chartIndex, workspace, session, status: status.getState(), replay }
}

/** Whether a switchable part of the chart surfaces is on. The answer holds for the life of the page. */
export function useChartFeature(key: ChartFeatureKey | undefined): boolean {
  return isChartFeatureOn(key)
}
