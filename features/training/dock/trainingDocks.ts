import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { TrainingDock } from './TrainingDock.ts'

/** The question that is being traded on. There is one at a time. */
export const useTrainingDock = create<{ dock: TrainingDock | null }>(() => ({ dock: null }))

onStartFresh(closeTrainingDock)

/** Call it once the question stands on the chart. */
export function openTrainingDock(mode: TrainingDock['mode']): void {
  closeTrainingDock()
  const dock = new TrainingDock(mode)
  useTrainingDock.setState({ dock })
  dock.own(() => useTrainingDock.getState().dock === dock && useTrainingDock.setState({ dock: null }))
}

export function closeTrainingDock(): void {
  useTrainingDock.getState().dock?.dispose()
}
