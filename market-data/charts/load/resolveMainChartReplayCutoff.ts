import { useAppStore } from '#state/workspace/AppStore.ts'
import { replayReachedTime } from '#state/workspace/replay/replaySlice.ts'
import { showsTimeframe } from '#state/workspace/sessions/sessionSeries.ts'

/**
 * While the replay moves to this timeframe, returns the time that the user has reached. The bars that are loaded into the
 * replayed chart must reach back to that time.
 */
export function resolveMainChartReplayCutoff(timeframe: string): number | undefined {
  const state = useAppStore.getState()
  const { replaySnapshot: snapshot, replayIndex, replayCursorTime: cursorMs } = state
  if (!state.replayMode || !cursorMs) return undefined
  if (!snapshot && replayIndex < 0) return state.replayRebaseCutoffTime ?? cursorMs
  if (!snapshot || replayIndex < 0 || showsTimeframe(snapshot, timeframe)) return undefined
  return replayReachedTime(state) || cursorMs
}
