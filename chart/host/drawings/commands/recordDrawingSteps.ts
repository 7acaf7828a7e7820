import { rebaseHistorySnapshot, type Snapshot } from '#chart/drawings/history/rebaseHistorySnapshot.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { drawingsOfInstrument } from '#chart/host/linking/mountedCharts.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'

/**
 * Enters each step of a chart's drawings into the page's undo history. The step outlasts the manager that made it: it
 * acts on the drawings that the instrument has by then, and waits while no chart shows that instrument, or a replay
 * holds back what it would change.
 */
export function recordDrawingSteps(manager: DrawingManager, chartIndex: number): Release {
  return manager.onHistoryAction((label, step) => {
    const { instrumentKey } = step
    const shownDrawings = () => drawingsOfInstrument(instrumentKey, chartIndex)
    /** What another chart or device has drawn since the step outlasts its undo. Undefined when nothing is left to do. */
    const resultOf = (direction: 'undo' | 'redo'): Snapshot | undefined => {
      const shown = shownDrawings()
      const current = shown?.exportDrawings()
      const [from, to] = direction === 'undo' ? [step.after, step.drawings] : [step.drawings, step.after]
      const result = current && rebaseHistorySnapshot(from, current)(to)
      if (!result || isSameJson(result, current)) return undefined
      return shown!.changesHeldBack({ instrumentKey, drawings: result }) ? undefined : result
    }
    const travel = (direction: 'undo' | 'redo') => {
      const drawings = resultOf(direction)
      if (!drawings) return
      shownDrawings()?.restoreGlobalHistorySnapshot({ instrumentKey, drawings })
      step.settings?.[direction]()
    }
    step.drop = pushAppHistoryAction({
      label,
      canRun: (direction) => resultOf(direction) !== undefined,
      undo: () => travel('undo'),
      redo: () => travel('redo'),
    })
  })
}
