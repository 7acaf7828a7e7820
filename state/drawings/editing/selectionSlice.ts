/*
 * Handles the selection and what is done to the selected drawings: deleting, copying, pasting,
 * stacking, and export and import of the list. Deleting, pasting and importing go through
 * `performing` as one batch, so a single undo reverts each. Changes of stacking order pass no
 * history entry.
 */
import { newDrawingId, readDrawingRecords, type DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { DrawingSelectionSlice, DrawingSliceAccess } from '#state/drawings/DrawingsState.ts'
import { additionOf, removalOf } from './drawingUndo.ts'
import { performing, selectionOf, topZIndex } from './editSlice.ts'

const PASTE_OFFSET = { time: 1800, priceShare: 0.002, minPrice: 0.01 }

export function createDrawingSelectionSlice({ get, set, edit }: DrawingSliceAccess): DrawingSelectionSlice {
  const selectedBesides = (id: string) => get().selectedDrawingIds.filter((other) => other !== id)
  const selected = () => {
    const { drawings, selectedDrawingId, selectedDrawingIds } = get()
    // Falls back to the single id when the list of ids is empty; a null id matches no drawing. The
    // result follows the order of the drawings, not of selection.
    const ids = selectedDrawingIds.length > 0 ? selectedDrawingIds : [selectedDrawingId]
    return drawings.filter(({ id }) => ids.includes(id))
  }
  const reorder = (id: string, end: 'front' | 'back') => {
    const { drawings } = get()
    const drawing = drawings.find((other) => other.id === id)
    if (!drawing) return
    const others = drawings.filter((other) => other !== drawing)
    if (end === 'front') return edit({ drawings: [...others, { ...drawing, zIndex: topZIndex(drawings) + 1 }] })
    // Never above 0: with `zIndex` 2 and 5 the bottom is 0, and the drawing gets −1.
    const bottom = drawings.reduce((lowest, { zIndex }) => Math.min(lowest, zIndex ?? 0), 0)
    edit({ drawings: [{ ...drawing, zIndex: bottom - 1 }, ...others] })
  }

  return {
    setSelection(ids) {
      // The same ids in the same order cause no state change.
      if (ids.join() !== get().selectedDrawingIds.join()) set(selectionOf(ids))
    },
    // An id that is already selected moves to the end, which makes it the `selectedDrawingId`.
    addToSelection: (id) => get().setSelection([...selectedBesides(id), id]),
    removeFromSelection: (id) => get().setSelection(selectedBesides(id)),
    clearSelection: () => get().setSelection([]),
    selectAll: () => get().setSelection(get().drawings.map(({ id }) => id)),
    deleteSelected() {
      const chosen = new Set(selected())
      const removal = removalOf(get().drawings, (drawing) => chosen.has(drawing))
      if (chosen.size > 0) edit({ ...performing(get(), removal), ...selectionOf([]) })
    },
    copySelected() {
      const copiedDrawings = selected()
      // An empty selection keeps what was copied before.
      if (copiedDrawings.length > 0) set({ copiedDrawings })
    },
    pasteCopied() {
      // Read once, so that the copies stack above everything in their own order: with a top of 4,
      // three copies get 5, 6 and 7.
      const top = topZIndex(get().drawings)
      const copies = get().copiedDrawings.map((drawing, index) => ({
        ...drawing,
        id: newDrawingId(),
        createdAt: Date.now(),
        zIndex: top + 1 + index,
        points: drawing.points.map(offsetPoint),
      }))
      if (copies.length > 0)
        edit({ ...performing(get(), additionOf(copies)), ...selectionOf(copies.map(({ id }) => id)) })
    },
    bringToFront: (id) => reorder(id, 'front'),
    sendToBack: (id) => reorder(id, 'back'),
    exportDrawings: () =>
      JSON.stringify({ version: 1, exportedAt: new Date().toISOString(), drawings: get().drawings }, null, 2),
    importDrawings(text) {
      const given = readDrawingRecords(fieldsOf(parseJson(text))['drawings'])
      // New ids let imported drawings join the list; an added drawing replaces one with the same
      // id.
      const copies = given.map((drawing) => ({ ...drawing, id: newDrawingId(), createdAt: Date.now() }))
      if (copies.length > 0) edit(performing(get(), additionOf(copies)))
    },
  }
}

function offsetPoint({ time, price }: DrawingAnchor): DrawingAnchor {
  // A price of 100 moves up by 0.2, while a price of 2 would move by only 0.004 and so gets the
  // minimum of 0.01.
  const priceOffset = Math.max(Math.abs(price) * PASTE_OFFSET.priceShare, PASTE_OFFSET.minPrice)
  return { time: time + PASTE_OFFSET.time, price: price + priceOffset }
}
