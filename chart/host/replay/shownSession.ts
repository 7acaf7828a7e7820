// Which bars a chart shows: those of its live session, or a replay's.
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { replayCutoffTime } from '#state/workspace/replay/replayBars.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

/**
 * "selecting" waits for the user to cut a bar, and "drillStart" for a drill to deal its first question. "rebasing"
 * waits for the bars of another timeframe, and shows none meanwhile.
 */
export type ReplaySituation = 'live' | 'selecting' | 'drillStart' | 'active' | 'rebasing'

export function replaySituationOf(chartIndex: number, state: AppState = useAppStore.getState()): ReplaySituation {
  if (!state.replayMode || state.replayChartIndex !== chartIndex) return 'live'
  if (state.replayIndex >= 0) return 'active'
  if (state.replayCursorTime !== null) return 'rebasing'
  return state.replayTrainingMode && !state.isChoosingTrainingStart ? 'drillStart' : 'selecting'
}

/** How far the replay of a chart has come. */
export function replayPlaceOf(chartIndex: number, state: AppState = useAppStore.getState()) {
  const { replayCursorTime: cursorTime, replayIndex, replaySnapshot } = state
  const nextBarTime = replaySnapshot?.candles[replayIndex + 1]?.time ?? Infinity
  return { situation: replaySituationOf(chartIndex, state), cursorTime, nextBarTime }
}

type ReplayPlace = ReturnType<typeof replayPlaceOf>

/** Whether a start was chosen. A jump to an earlier date is one too, but not a step back, nor another timeframe. */
export function isReplayStart(before: ReplayPlace, { situation, nextBarTime }: ReplayPlace): boolean {
  if (situation !== 'active') return false
  const hasJumpedBack = before.cursorTime !== null && nextBarTime < before.cursorTime
  return before.situation === 'selecting' || (before.situation === 'active' && hasJumpedBack)
}

/** Whether the chart shows a replay's bars, which nothing live may reach. */
export function isReplayProjection(chartIndex: number, state?: AppState): boolean {
  const situation = replaySituationOf(chartIndex, state)
  return situation === 'active' || situation === 'rebasing'
}

/** The time up to which the chart's replay has shown the market. Undefined for a chart that shows live bars. */
export function replayCutoffOf(chartIndex: number, state: AppState = useAppStore.getState()): number | undefined {
  if (!isReplayProjection(chartIndex, state)) return undefined
  const { replaySnapshot, replayIndex, replayPhase, replayRebaseCutoffTime } = state
  return replaySnapshot
    ? replayCutoffTime(replaySnapshot, replayIndex, replayPhase)
    : (replayRebaseCutoffTime ?? undefined)
}

export function shownSessionOf({ chartId, chartIndex, session }: HostedChart): ChartSession {
  if (!isReplayProjection(chartIndex)) return session
  const { replaySnapshot } = useAppStore.getState()
  const source = replaySnapshot?.chartId === chartId ? replaySnapshot : session
  return { ...source, candles: getResearchCandles(chartId).candles, lastMutation: null }
}

/** Calls `onChange` at once, and whenever `shownSessionOf` would return something else. */
export function watchShownSession(chart: HostedChart, onChange: () => void): Release {
  const readInputs = () => {
    const { replaySnapshot, replayIndex, replayPhase, replayTrainingMode } = useAppStore.getState()
    const situation = replaySituationOf(chart.chartIndex)
    if (situation !== 'active') return [situation, chart.session]
    return [situation, replaySnapshot, replayIndex, replayPhase, replayTrainingMode]
  }
  return releaseAll(watchWorkspace(readInputs, onChange), useTrainingFutureStore.subscribe(onChange))
}
