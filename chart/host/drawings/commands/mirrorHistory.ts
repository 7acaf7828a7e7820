import type { InstrumentSnapshot } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'

/**
 * Enters each step of a chart's drawings into the page's undo history. The manager forgets its own steps when the
 * chart changes its instrument; back on that instrument, a step's snapshot serves instead. On another it does nothing.
 */
export function mirrorHistory(manager: DrawingManager): Release {
  return manager.onHistoryAction((label, before) => {
    const isShown = () => !manager.isDisposed && manager.getInstrumentKey() === before.instrumentKey
    let after: InstrumentSnapshot | undefined
    pushAppHistoryAction({
      label,
      undo() {
        after = isShown() ? { ...before, drawings: manager.exportDrawings() } : undefined
        if (after && !manager.undo()) manager.restoreGlobalHistorySnapshot(before)
      },
      redo() {
        if (after && isShown() && !manager.redo()) manager.restoreGlobalHistorySnapshot(after)
      },
    })
  })
}
