// The bars that follow a drill's question. They stay hidden until the user reveals them.
import { create } from 'zustand'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'

interface TrainingFuture {
  chartId: string
  /** The time of the chart's last bar when the question was dealt. */
  endTime: number
  candles: readonly Candle[]
  /** How many of the bars are to be shown. */
  revealCount: number
}

export interface RevealedFuture {
  chartId: string
  timeframe: string
  /** The time of the replay bar that the revealed bars follow. */
  boundaryTime: number
  candles: readonly Candle[]
}

interface TrainingFutureState {
  future: TrainingFuture | null
  shown: boolean
  revealed: RevealedFuture | null
  /** Setting a future also hides what was revealed of the previous one. */
  setTrainingFuture: (future: TrainingFuture | null) => void
  setTrainingRevealed: (revealed: RevealedFuture | null) => void
}

export const useTrainingFutureStore = create<TrainingFutureState>((set) => ({
  future: null,
  shown: false,
  revealed: null,
  setTrainingFuture: (future) => set({ future, shown: false, revealed: null }),
  setTrainingRevealed: (revealed) => set({ revealed, shown: revealed !== null }),
}))

onStartFresh(clearTrainingFuture)

export function clearTrainingFuture(): void {
  useTrainingFutureStore.getState().setTrainingFuture(null)
}

/** Returns the future bars when they continue this chart's last bar. */
export function trainingFutureCandles(
  future: TrainingFuture | null,
  chartId: string,
  lastBar: Candle | undefined,
): readonly Candle[] | null {
  const continues = future?.chartId === chartId && future.endTime === lastBar?.time
  return continues && future.candles.length > 0 ? future.candles : null
}

export function revealedTrainingCandles(
  future: TrainingFuture | null,
  chartId: string,
  lastBar: Candle | undefined,
): Candle[] | null {
  return future && (trainingFutureCandles(future, chartId, lastBar)?.slice(0, Math.max(1, future.revealCount)) ?? null)
}

/** Returns the replayed bars followed by the revealed ones, or null when these do not continue the replay. */
export function mergeRevealedFuture(
  revealed: RevealedFuture | null,
  chartId: string,
  replayBars: readonly Candle[],
  replayIndex: number,
  replayTimeframe: string | null | undefined,
): Candle[] | null {
  if (revealed?.chartId !== chartId || revealed.candles.length === 0 || !replayTimeframe) return null
  if (normalizeTimeframe(replayTimeframe) !== normalizeTimeframe(revealed.timeframe)) return null
  if (replayBars[replayIndex]?.time !== revealed.boundaryTime) return null
  return replayBars.slice(0, replayIndex + 1).concat(revealed.candles)
}
