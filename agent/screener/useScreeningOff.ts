import { isTrainingActive } from '#agent/asking/charts/agentChartState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** A search of today's market would tell how a replay or a drill ends. */
export function useScreeningOff(): boolean {
  return useAppStore((state) => state.replayMode || isTrainingActive(state))
}
