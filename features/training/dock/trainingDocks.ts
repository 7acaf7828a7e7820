import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { TRAINING_PANE } from '#features/training/trainingScreens.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { TrainingDock } from './TrainingDock.ts'

/** The question that is being traded on. There is one at a time. */
export const useTrainingDock = create<{ dock: TrainingDock | null }>(() => ({ dock: null }))

onStartFresh(closeTrainingDock)

/** Call it once the question stands on the chart. */
export function openTrainingDock(mode: TrainingDock['mode']): void {
  closeTrainingDock()
  const dock = new TrainingDock(mode)
  useTrainingDock.setState({ dock })
  eventBus.emit('switch-right-panel-tab', { tab: TRAINING_PANE })
  dock.own(() => {
    if (useTrainingDock.getState().dock !== dock) return
    useTrainingDock.setState({ dock: null })
    useAppStore.getState().setPassingPane(null)
  })
}

export function closeTrainingDock(): void {
  useTrainingDock.getState().dock?.dispose()
}
