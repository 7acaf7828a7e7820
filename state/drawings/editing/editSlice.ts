/*
 * Turns edits of the drawing list into state patches that carry the list and its undo history
 * together. Adding, removing and clearing each build an action, from which `performing` makes one
 * patch of list, selection, tombstones and history. Undo and redo run recorded actions from
 * `historyIndex` without adding entries. The toggles hand over a new list with no history entry,
 * so undo passes over them.
 */
import { t } from '#app/i18n/i18n.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { DrawingEditSlice, DrawingListState, DrawingSliceAccess } from '#state/drawings/DrawingsState.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { applyAction, patchDrawing, removalOf, revertAction, withEntry, type DrawingUndoAction } from './drawingUndo.ts'
import { addDrawingTombstones, removeDrawingTombstones } from './tombstones.ts'

const SYNC_HINT_KEY = 'ks_drawing_sync_hint'

export function createDrawingEditSlice({ get, edit }: DrawingSliceAccess): DrawingEditSlice {
  const find = (id: string) => get().drawings.find((drawing) => drawing.id === id)
  const toggle = (id: string, flip: (drawing: DrawingRecord) => Partial<DrawingRecord>) => {
    const drawing = find(id)
    if (drawing) edit({ drawings: patchDrawing(get().drawings, id, { ...flip(drawing), updatedAt: Date.now() }) })
  }
  // `history` itself stays as it is, so an undone entry can still be redone until a new edit cuts
  // it off. The empty selection comes after `replacingList` in order to override the one kept
  // there.
  const travel = (drawings: DrawingRecord[], historyIndex: number) =>
    edit({ ...replacingList(get(), drawings), ...selectionOf([]), historyIndex })

  return {
    addDrawing(given) {
      const drawing = { ...given, createdAt: Date.now(), zIndex: topZIndex(get().drawings) + 1 }
      edit(performing(get(), { type: 'add', drawing }))
      noteDrawingAdded(drawing.type)
      return true
    },
    updateDrawing(id, after) {
      const drawing = find(id)
      if (!drawing) return
      // Holds only the fields that the update touches, so undo leaves the others alone. A field
      // the drawing lacked is recorded as undefined.
      const before = Object.fromEntries(Object.keys(after).map((field) => [field, drawing[field]]))
      const drawings = patchDrawing(get().drawings, id, { ...after, updatedAt: Date.now() })
      edit({ drawings, ...withEntry(get(), { type: 'update', id, before, after }) })
    },
    removeDrawing(id) {
      const drawing = find(id)
      // The index must come from the list before the removal, since undo puts the drawing back at
      // that place.
      if (drawing) edit(performing(get(), { type: 'remove', drawing, index: get().drawings.indexOf(drawing) }))
    },
    // A missing `visible` counts as shown, so the first toggle hides the drawing.
    toggleVisibility: (id) => toggle(id, ({ visible }) => ({ visible: visible === false })),
    toggleLock: (id) => toggle(id, ({ locked }) => ({ locked: locked !== true })),
    clearAllDrawings() {
      const removal = removalOf(get().drawings, () => true)
      if (get().drawings.length > 0) edit(performing(get(), removal))
    },
    undo() {
      const { drawings, history, historyIndex } = get()
      // With three entries and `historyIndex` 2, this reverts entry 2 and leaves the index at 1;
      // redo then applies entry 2 again.
      if (get().canUndo()) travel(revertAction(drawings, history[historyIndex]!), historyIndex - 1)
    },
    redo() {
      const { drawings, history, historyIndex } = get()
      if (get().canRedo()) travel(applyAction(drawings, history[historyIndex + 1]!), historyIndex + 1)
    },
    canUndo: () => get().historyIndex >= 0,
    canRedo: () => get().historyIndex < get().history.length - 1,
  }
}

/** Ticks off the first trend line, and tells a guest once per device where drawings are kept. */
export function noteDrawingAdded(type: string): void {
  if (type === 'trendLine') recordFirstRunAction('draw-trendline')
  // The hint is shown only once its mark has been stored, so a device that cannot keep the mark
  // does not repeat it at every drawing.
  if (isSignedIn() || deviceStore.get(SYNC_HINT_KEY) || !deviceStore.set(SYNC_HINT_KEY, '1')) return
  eventBus.emit('store:toast', { type: 'info', message: t('stateUi.drawing.cloudSyncHint') })
}

/** The patch that carries out an action and records it. */
export function performing(state: DrawingListState, action: DrawingUndoAction) {
  return { ...replacingList(state, applyAction(state.drawings, action)), ...withEntry(state, action) }
}

export function selectionOf(ids: string[]) {
  return { selectedDrawingIds: ids, selectedDrawingId: ids.at(-1) ?? null }
}

export function topZIndex(drawings: DrawingRecord[]): number {
  // Starts from 0 and counts a missing `zIndex` as 0, so the result is never negative: −3 and −1
  // give 0, and the next drawing gets 1.
  return drawings.reduce((top, { zIndex }) => Math.max(top, zIndex ?? 0), 0)
}

/** Drawings that leave the list get a tombstone and leave the selection; those that come back lose their tombstone. */
function replacingList(state: DrawingListState, drawings: DrawingRecord[]) {
  const ids = new Set(drawings.map(({ id }) => id))
  const removedIds = state.drawings.map(({ id }) => id).filter((id) => !ids.has(id))
  // Revival comes first, and its result is passed on below. Tombstones added to the old maps would
  // bring the revived ones back.
  const revived = removeDrawingTombstones(state, [...ids])
  return {
    drawings,
    selectedDrawingIds: state.selectedDrawingIds.filter((id) => ids.has(id)),
    selectedDrawingId: ids.has(state.selectedDrawingId ?? '') ? state.selectedDrawingId : null,
    ...revived,
    ...addDrawingTombstones({ ...state, ...revived }, removedIds),
  }
}
