import { create } from 'zustand'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'
import type { DrillReview, DrillTimeframe } from '#packages/core/wire/drills.ts'

/** "static" shows the whole question with every trade at once, "play" lets it happen again bar by bar. */
export type DrillReviewMode = 'static' | 'play'

/** The review of a finished question, which has taken the main chart over. */
export interface ActiveDrillReview {
  sessionId: string
  review: DrillReview
  timeline: ReviewTimeline
  bars: readonly Candle[]
  baseTimeframe: DrillTimeframe
  /** What stands on the chart. It is the question's own code, so that the instrument itself stays with its loaders. */
  symbol: StockInfo
  mode: DrillReviewMode
  playing: boolean
  /** The index of the last shown bar. */
  cursor: number
  /** The round that the user is looking at in a static review. */
  focusRoundNo: number | null
  /** Counts how often a round was asked for, so that the same one can be asked for again. */
  focusNonce: number
  /** Counts how often the chart has been given other bars. */
  feedNonce: number
}

export const useDrillReviewStore = create<{ active: ActiveDrillReview | null }>(() => ({ active: null }))

storeStartsFresh(useDrillReviewStore)

export function getActiveDrillReview(): ActiveDrillReview | null {
  return useDrillReviewStore.getState().active
}

export function patchActiveDrillReview(changes: Partial<ActiveDrillReview>): void {
  const active = getActiveDrillReview()
  if (active) useDrillReviewStore.setState({ active: { ...active, ...changes } })
}
