import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { buildReplayPartialBar } from '#state/workspace/replay/replayBars.ts'
import { chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { mergeRevealedFuture, useTrainingFutureStore, type RevealedFuture } from './useTrainingFutureStore.ts'

const NO_BARS: readonly Candle[] = []

/** The bars that the user sees on a chart. An analysis of a replayed chart must not know the later ones. */
interface ResearchView {
  /** The list never changes; new bars bring a new list. */
  candles: readonly Candle[]
  /** The chart is being replayed. */
  replay: boolean
  /** There is something to analyse. */
  ready: boolean
  /** The last bar shows only a step of the replay, not the whole bar. */
  partialTail: boolean
}

export function useResearchCandles(chartId: string): ResearchView {
  const inputs = useAppStore(useShallow((state: AppState) => researchInputsOf(state, chartId)))
  const revealed = useTrainingFutureStore((state) => state.revealed)
  return useMemo(() => researchViewOf(inputs, revealed), [inputs, revealed])
}

/** The same view, for a caller outside React. */
export function getResearchCandles(chartId: string): ResearchView {
  return researchViewOf(researchInputsOf(useAppStore.getState(), chartId), useTrainingFutureStore.getState().revealed)
}

function researchInputsOf(state: AppState, chartId: string) {
  const { replayMode, replayChartIndex, replayIndex, replayPhase, replayTrainingMode, replaySnapshot } = state
  const replay = replayMode && replayChartIndex === chartIndexOf(chartId)
  const isFrozen = replay && replaySnapshot?.chartId === chartId
  // The live list changes in place, so its version is an input too.
  const { candles, dataVersion, timeframe } = isFrozen ? replaySnapshot : state.getChartSession(chartId)
  const position = replay ? { replayIndex, replayPhase } : { replayIndex: -1, replayPhase: -1 }
  return { chartId, replay, candles, dataVersion, timeframe, mayReveal: isFrozen && replayTrainingMode, ...position }
}

function researchViewOf(inputs: ReturnType<typeof researchInputsOf>, revealed: RevealedFuture | null): ResearchView {
  const { chartId, replay, candles, timeframe, mayReveal, replayIndex, replayPhase } = inputs
  if (!replay) return { candles: candles.length > 0 ? [...candles] : NO_BARS, replay, ready: true, partialTail: false }
  if (replayIndex < 0) return { candles: NO_BARS, replay, ready: false, partialTail: false }

  const extended = mayReveal ? mergeRevealedFuture(revealed, chartId, candles, replayIndex, timeframe) : null
  const shown = buildReplayPartialBar(extended ?? candles, extended ? extended.length - 1 : replayIndex, replayPhase)
  const ready = shown.length > 0
  return { candles: shown, replay, ready, partialTail: ready && replayPhase >= 0 && replayPhase <= 2 }
}
