import type { DragEvent, KeyboardEvent } from 'react'

/**
 * Only this page knows it, so nothing else can be dropped on a condition. It names the group, because a row that is dragged
 * over may read the type but not the data. Browsers keep types in small letters.
 */
const dragTypeOf = (groupId: string) => `application/x-kestrune-condition-${groupId}`.toLowerCase()

interface PlaceInGroup {
  groupId: string
  index: number
  siblings: number
  onMove: (from: number, to: number) => void
}

/** Lets a condition or a group be moved among its siblings, with the pointer or the keys. */
export function conditionDrag({ groupId, index, siblings, onMove }: PlaceInGroup) {
  const dragType = dragTypeOf(groupId)
  return {
    grip: {
      draggable: true,
      onDragStart({ dataTransfer, currentTarget }: DragEvent<HTMLElement>) {
        dataTransfer.effectAllowed = 'move'
        dataTransfer.setData(dragType, String(index))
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
      // What comes from another group goes on to the row around this one.
      onDragOver(event: DragEvent) {
        if (event.dataTransfer.types.includes(dragType)) event.preventDefault()
      },
      onDrop(event: DragEvent) {
        if (!event.dataTransfer.types.includes(dragType)) return
        event.preventDefault()
        event.stopPropagation()
        const from = Number(event.dataTransfer.getData(dragType))
        if (from !== index) onMove(from, index)
      },
    },
  }
}
