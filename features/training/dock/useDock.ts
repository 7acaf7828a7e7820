import { useMemo } from 'react'
import { useStore } from 'zustand'
import {
  drillProgress,
  drillViewStore,
  isServerDrillRun,
  type DrillProgress,
} from '#features/training/session/drillViewStore.ts'
import { lastReachableIndex } from '#packages/core/training/position.ts'
import {
  compoundReturns,
  summarizeTrainingRounds,
  type TrainingRoundStatistics,
} from '#packages/core/training/summarizeTrainingRounds.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRoundSummary, TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import type { TrainingDock } from './TrainingDock.ts'

/** What the dock and its capsule show of a question. */
export function useDock(dock: TrainingDock) {
  const state = useStore(dock.view)
  const isPlaying = useStore(dock.playback.view, (view) => view.isPlaying)
  // The end of a question shows in the service's view alone.
  const status = drillViewStore(({ view }) => view?.status)
  const { activeRun: run, roundHistory } = state
  const figures = useMemo(() => run && figuresOf(run, roundHistory), [run, roundHistory])
  return { ...state, run, figures, isPlaying, status, isOver: dock.isOver, canPlay: dock.hasNextBar && !state.isActing }
}

export interface DockFigures {
  /** Of the open trade, on its own size. Null without one. */
  openReturn: number | null
  /** Null while nothing has been traded. */
  questionReturn: number | null
  roundCount: number
  report: TrainingRoundStatistics
}

function figuresOf(run: TrainingRun, rounds: readonly TrainingRoundSummary[]): DockFigures {
  const last = summarizeTrainingRound(run)
  const { accountReturnRate } = last
  // The last round of an ended question is already among the others.
  const isCounted =
    run.status === 'finished' &&
    // A trade may begin and end on the bar on which the one before it has ended.
    rounds.some(({ startTime, endTime }) => startTime === last.startTime && endTime === last.endTime)
  // Practice counts here too: what has just been gained must not vanish with the end of its round.
  const counted = rounds.map((round) => ({ ...round, scored: true }))
  const rates = counted.map((round) => round.accountReturnRate).concat(isCounted ? [] : accountReturnRate)
  const traded = rates.filter((rate) => rate !== null)
  return {
    openReturn: run.position && last.returnRate,
    questionReturn: traded.length > 0 ? compoundReturns(traded) : null,
    report: summarizeTrainingRounds(run.status === 'finished' && !isCounted ? [...counted, last] : counted),
    roundCount: rounds.length + (isCounted || accountReturnRate === null ? 0 : 1),
  }
}

export function useProgress(run: TrainingRun): DrillProgress {
  const { view, bars } = drillViewStore()
  const anchorTime = useTrainingBlindStore(
    ({ trainingBlind, revealedBlind }) => (trainingBlind ?? revealedBlind)?.anchorTime,
  )
  if (view && isServerDrillRun(run)) return drillProgress(view, run, bars)
  const { candles } = run.source
  const first = Math.max(
    0,
    candles.findLastIndex(({ time }) => time <= (anchorTime ?? candles[run.startIndex]!.time)),
  )
  return { done: run.cursor - first, total: lastReachableIndex(run) - first, unit: 'bars' }
}
