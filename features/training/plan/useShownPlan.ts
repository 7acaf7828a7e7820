/*
 * Derives the plan to show from the run, the plan's state and whether playback is running.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { shownPlan, type ShownPlan } from './PlanOperations.ts'

export function useShownPlan({ plan, playback }: TrainingDock, run: TrainingRun): ShownPlan {
  const state = useStore(plan.view)
  // Selecting the flag alone avoids a render for other playback changes.
  const isPlaying = useStore(playback.view, (view) => view.isPlaying)
  return useMemo(() => shownPlan(run, state, isPlaying), [run, state, isPlaying])
}
