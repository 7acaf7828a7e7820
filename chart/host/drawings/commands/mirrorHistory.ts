import { rebaseHistorySnapshot, type Snapshot } from '#chart/drawings/history/DrawingHistory.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { drawingsOfInstrument } from '#chart/host/linking/mountedCharts.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'

/**
 * Enters each step of a chart's drawings into the page's undo history. The step outlasts the manager that made it: it
 * acts on the drawings that the instrument has by then, and waits while no chart shows that instrument.
 */
export function mirrorHistory(manager: DrawingManager, chartIndex: number): Release {
  return manager.onHistoryAction((label, step) => {
    const { instrumentKey } = step
    const shownDrawings = () => drawingsOfInstrument(instrumentKey, chartIndex)
    // What another chart or device has drawn since the step must outlast its undo.
    const travel = (from: Snapshot, to: Snapshot) => {
      const current = shownDrawings()
      const drawings = current && rebaseHistorySnapshot(from, current.exportDrawings())(to)
      if (drawings) current.restoreGlobalHistorySnapshot({ instrumentKey, drawings })
    }
    step.drop = pushAppHistoryAction({
      label,
      isReachable: () => shownDrawings() !== undefined,
      undo: () => travel(step.after, step.drawings),
      redo: () => travel(step.drawings, step.after),
    })
  })
}
