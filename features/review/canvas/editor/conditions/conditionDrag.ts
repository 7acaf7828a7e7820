import type { DragEvent, KeyboardEvent } from 'react'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** Only this page knows it, so nothing else can be dropped on a condition. */
const DRAG_TYPE = 'application/x-kestrune-condition'

interface PlaceInGroup {
  groupId: string
  index: number
  siblings: number
  onMove: (from: number, to: number) => void
}

/** Lets a condition or a group be moved among its siblings, with the pointer or the keys. */
export function conditionDrag({ groupId, index, siblings, onMove }: PlaceInGroup) {
  return {
    grip: {
      draggable: true,
      onDragStart({ dataTransfer, currentTarget }: DragEvent<HTMLElement>) {
        dataTransfer.effectAllowed = 'move'
        dataTransfer.setData(DRAG_TYPE, JSON.stringify({ groupId, from: index }))
        const row = currentTarget.closest('[data-drop]')
        if (row) dataTransfer.setDragImage(row, 0, 0)
      },
      onKeyDown(event: KeyboardEvent) {
        const step = event.key === 'ArrowUp' ? -1 : event.key === 'ArrowDown' ? 1 : 0
        if (!event.altKey || step === 0) return
        event.preventDefault()
        const to = index + step
        if (to >= 0 && to < siblings) onMove(index, to)
      },
    },
    row: {
      'data-drop': true,
      onDragOver(event: DragEvent) {
        if (event.dataTransfer.types.includes(DRAG_TYPE)) event.preventDefault()
      },
      onDrop(event: DragEvent) {
        const { groupId: from, from: start } = fieldsOf(parseJson(event.dataTransfer.getData(DRAG_TYPE)))
        // What comes from another group goes on to the row around this one.
        if (from !== groupId || typeof start !== 'number') return
        event.preventDefault()
        event.stopPropagation()
        if (start !== index) onMove(start, index)
      },
    },
  }
}
