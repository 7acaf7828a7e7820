// The undo history of edits that are made in the store. Those made on a chart have their own, in its drawing manager.
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'

const MAX_HISTORY_ENTRIES = 100

export type DrawingUndoAction =
  | { type: 'add'; drawing: DrawingRecord }
  /** `index` is where the drawing stood, since the order of the list is the order of painting. */
  | { type: 'remove'; drawing: DrawingRecord; index: number }
  | { type: 'update'; id: string; before: Partial<DrawingRecord>; after: Partial<DrawingRecord> }
  | { type: 'batch'; actions: DrawingUndoAction[] }
  | { type: 'snapshot'; drawings: DrawingRecord[]; after: DrawingRecord[] }

export interface DrawingHistoryState {
  history: DrawingUndoAction[]
  /** The last entry that is applied, or −1. */
  historyIndex: number
}

export const EMPTY_HISTORY: DrawingHistoryState = { history: [], historyIndex: -1 }

export function withEntry(state: DrawingHistoryState, action: DrawingUndoAction): DrawingHistoryState {
  const history = [...state.history.slice(0, state.historyIndex + 1), action].slice(-MAX_HISTORY_ENTRIES)
  return { history, historyIndex: history.length - 1 }
}

export function applyAction(list: DrawingRecord[], action: DrawingUndoAction): DrawingRecord[] {
  switch (action.type) {
    case 'add':
      return [...without(list, action.drawing), action.drawing]
    case 'remove':
      return without(list, action.drawing)
    case 'update':
      return patchDrawing(list, action.id, action.after)
    case 'batch':
      return action.actions.reduce(applyAction, list)
    case 'snapshot':
      return action.after
  }
}

export function revertAction(list: DrawingRecord[], action: DrawingUndoAction): DrawingRecord[] {
  switch (action.type) {
    case 'add':
      return without(list, action.drawing)
    case 'remove':
      return without(list, action.drawing).toSpliced(action.index, 0, action.drawing)
    case 'update':
      return patchDrawing(list, action.id, action.before)
    case 'batch':
      return action.actions.reduceRight(revertAction, list)
    case 'snapshot':
      return action.drawings
  }
}

/** One entry that removes the chosen drawings in the order of the list. */
export function removalOf(list: DrawingRecord[], isChosen: (drawing: DrawingRecord) => boolean): DrawingUndoAction {
  const actions: DrawingUndoAction[] = []
  list.forEach((drawing, index) => {
    if (isChosen(drawing)) actions.push({ type: 'remove', drawing, index: index - actions.length })
  })
  return { type: 'batch', actions }
}

export function additionOf(drawings: DrawingRecord[]): DrawingUndoAction {
  return { type: 'batch', actions: drawings.map((drawing) => ({ type: 'add', drawing })) }
}

export function patchDrawing(list: DrawingRecord[], id: string, patch: Partial<DrawingRecord>): DrawingRecord[] {
  return list.map((drawing) => (drawing.id === id ? { ...drawing, ...patch } : drawing))
}

function without(list: DrawingRecord[], { id }: DrawingRecord): DrawingRecord[] {
  return list.filter((drawing) => drawing.id !== id)
}
