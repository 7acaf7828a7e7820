/*
 * Turns the state of a dock into what its views show. `useDock` subscribes to the dock, its
 * playback and the service's view, and derives the money figures from the active run together with
 * the rounds that ended before it. `useProgress` measures how far a question has come, either by
 * the service's view or by counting candles. Nothing here changes the dock.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import {
  drillProgress,
  drillViewStore,
  isServerDrillRun,
  type DrillProgress,
} from '#features/training/session/drillViewStore.ts'
import { reviewMessageText } from '#features/training/session/reviewMessageText.ts'
import { lastReachableIndex } from '#packages/core/training/position.ts'
import {
  compoundReturns,
  summarizeTrainingRounds,
  type TrainingRoundStatistics,
} from '#packages/core/training/summarizeTrainingRounds.ts'
import { trainingRunMetrics } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRoundSummary, TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { barEndTime } from '#state/workspace/replay/replayBars.ts'
import { withLastRound } from './roundRecords.ts'
import type { TrainingDock } from './TrainingDock.ts'

/** What the dock and its capsule show of a question. */
export function useDock(dock: TrainingDock) {
  const { t } = useI18n()
  const state = useStore(dock.view)
  const isPlaying = useStore(dock.playback.view, (view) => view.isPlaying)
  // The end of a question shows in the service's view alone.
  const status = drillViewStore(({ view }) => view?.status)
  const { activeRun: run, roundHistory } = state
  // Worked out again only when the run or the history is another object, so both have to be
  // replaced, not mutated, for the figures to move.
  const figures = useMemo(() => run && figuresOf(run, roundHistory), [run, roundHistory])
  return {
    ...state,
    run,
    figures,
    isPlaying,
    status,
    message: reviewMessageText(state.message, t),
    isOver: dock.isOver,
    canPlay: dock.hasNextBar && !state.isActing,
  }
}

export interface DockFigures {
  /** Of the open trade, on its own size. Null without one. */
  openReturn: number | null
  /** Null while nothing has been traded. */
  questionReturn: number | null
  /**
   * Ended rounds plus the open trade, if there is one.
   */
  roundCount: number
  report: TrainingRoundStatistics
}

function figuresOf(run: TrainingRun, rounds: readonly TrainingRoundSummary[]): DockFigures {
  const { returnRate, accountReturnRate } = trainingRunMetrics(run)
  // Practice counts here too: what has just been gained must not vanish with the end of its round.
  const ended = withLastRound(run, rounds).map((round) => ({ ...round, scored: true }))
  // The open trade joins with its rate so far, so the return of the question moves with each bar.
  // Concatenating an empty array adds nothing when no position is open.
  const rates = ended.map((round) => round.accountReturnRate).concat(run.position ? accountReturnRate : [])
  // Rounds without a rate are left out, which is what makes `questionReturn` null rather than 0
  // before the first trade.
  const traded = rates.filter((rate) => rate !== null)
  return {
    openReturn: run.position && returnRate,
    questionReturn: traded.length > 0 ? compoundReturns(traded) : null,
    report: summarizeTrainingRounds(ended),
    roundCount: ended.length + (run.position ? 1 : 0),
  }
}

/**
 * Both stores are read before the early return, because hooks have to run in the same order on
 * each render.
 */
export function useProgress(dock: TrainingDock, run: TrainingRun): DrillProgress {
  const startTime = useStore(dock.view, (state) => state.startTime)
  const { view, bars } = drillViewStore()
  if (view && isServerDrillRun(run)) return drillProgress(view, run, bars)
  const { source } = run
  // Counting starts at the last candle that had ended by the start time. If there is none, the
  // search gives -1 and the maximum makes it 0.
  const first = Math.max(
    0,
    source.candles.findLastIndex((bar) => barEndTime(source, bar) <= (startTime ?? 0)),
  )
  // With `first` at 100, a cursor at 112 and a last reachable index of 160, this says 12 of 60
  // bars.
  return { done: run.cursor - first, total: lastReachableIndex(run) - first, unit: 'bars' }
}
