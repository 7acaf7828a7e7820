import { rebaseHistorySnapshot, type Snapshot } from '#chart/drawings/history/DrawingHistory.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'

/**
 * Enters each step of a chart's drawings into the page's undo history. The manager forgets its own steps when the
 * chart changes its instrument; back on that instrument, a step's snapshots serve instead. On another it does nothing.
 */
export function mirrorHistory(manager: DrawingManager): Release {
  return manager.onHistoryAction((label, step) => {
    const { instrumentKey } = step
    const isShown = () => !manager.isDisposed && manager.getInstrumentKey() === instrumentKey
    // What another chart or device has drawn since the step must outlast its undo.
    const travel = (from: Snapshot, to: Snapshot) => {
      const drawings = rebaseHistorySnapshot(from, manager.exportDrawings())(to)
      manager.restoreGlobalHistorySnapshot({ instrumentKey, drawings })
    }
    let isUndone = false
    step.drop = pushAppHistoryAction({
      label,
      undo() {
        isUndone = isShown()
        if (isUndone && !manager.undo()) travel(step.after, step.drawings)
      },
      redo() {
        if (isUndone && isShown() && !manager.redo()) travel(step.drawings, step.after)
      },
    })
  })
}
