import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { AgentChartState } from '#agent/sending/AskedCharts.ts'
import { replayCutoffOf } from '#chart/host/replay/shownSession.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { publishAgentChartScope } from './agentChartScope.ts'

type Abilities = Pick<AgentCapabilities, 'features' | 'chartScope'>

/**
 * Whether the agent may speak about the charts now; while it is blocked, no question can be asked. The charts that the
 * service covers are made known to `checkInstrumentSupport`.
 */
export function useAgentAvailability(capabilities: Abilities | undefined): {
  blocked: boolean
  state: AgentChartState
} {
  const scope = capabilities?.features.chartScope === true ? capabilities.chartScope : undefined
  useEffect(() => publishAgentChartScope(scope), [scope])
  const state = useAppStore(useShallow((workspace) => agentChartState(workspace, capabilities)))
  return { state, blocked: state.kind === 'training' || state.kind === 'replay_unsupported' }
}

export function agentChartState(workspace: AppState, capabilities: Abilities | undefined): AgentChartState {
  if (isTrainingActive(workspace)) return { kind: 'training' }
  if (!workspace.replayMode) return { kind: 'live' }
  const cutoffMs = agentReplayCutoff(workspace)
  if (cutoffMs === null) return { kind: 'replay_selecting' }
  if (capabilities?.features.replayCutoff !== true) return { kind: 'replay_unsupported' }
  return { kind: 'replay', cutoffMs, chartIndex: replayChartIndexOf(workspace) }
}

/** A drill that has dealt no question yet shows the live market, so the agent may still answer. */
export function isTrainingActive(workspace: AppState): boolean {
  const { replayTrainingMode, replayRebaseCutoffTime, replayIndex, replayCursorTime } = workspace
  return replayTrainingMode && (replayRebaseCutoffTime !== null || replayIndex !== -1 || replayCursorTime !== null)
}

/** The end of what the replay has shown. Nobody who answers may know anything later. Null while there is no replay. */
export function agentReplayCutoff(workspace: AppState = useAppStore.getState()): number | null {
  if (isTrainingActive(workspace) || !workspace.replayMode) return null
  const cutoffMs = replayCutoffOf(replayChartIndexOf(workspace), workspace)
  return cutoffMs !== undefined && Number.isSafeInteger(cutoffMs) && cutoffMs > 0 ? cutoffMs : null
}

/** Whether a stored answer may be shown and applied now: during a replay, only one that knows nothing later. */
export function isTurnUsableUnderReplay(
  context: Pick<AgentChartContext, 'replayCutoffMs'> | null | undefined,
  workspace: AppState = useAppStore.getState(),
): boolean {
  if (isTrainingActive(workspace)) return false
  const cutoffMs = agentReplayCutoff(workspace)
  return cutoffMs === null || (context?.replayCutoffMs !== undefined && context.replayCutoffMs <= cutoffMs)
}

function replayChartIndexOf({ replayChartIndex }: AppState): number {
  return Math.max(0, replayChartIndex ?? 0)
}
