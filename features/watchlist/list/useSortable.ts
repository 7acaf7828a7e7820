/*
 * Lets the rows of a list be reordered with the browser's own drag and drop. A handle's drag start
 * stores the item's id as state, the targets under the pointer turn that into an aim above or
 * below themselves, and a drop converts the aim into two indexes for onReorder. The list itself
 * stays with the caller, who has to apply the move. The drag state also drives the drop marker
 * through the data-drop-position attribute.
 */
import { useEffect, useState, type DragEvent } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const PAYLOAD_TYPE = 'application/x-sortable-index'
const DRAG_IMAGE_GRIP_PX = 20

type DropPosition = 'above' | 'below'

interface SortableOptions<Item> {
  items: readonly Item[]
  itemIdKey: keyof Item
  onReorder: (fromIndex: number, toIndex: number) => void
  /** Whether the first may be dropped beside the second. */
  canDrop: (dragged: Item, target: Item) => boolean
  disabled?: boolean
}

interface Drag {
  id: unknown
  dropIndex?: number
  dropPosition?: DropPosition
}

export type Sortable = ReturnType<typeof useSortable>

const log = createLogger('Sortable')

/** The list may change during a drag, so the dragged item is followed by its id, not by the index that it started at. */
export function useSortable<Item>({ items, itemIdKey, onReorder, canDrop, disabled = false }: SortableOptions<Item>) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const isDragging = drag !== null
  // This is -1 without a drag, and also once the dragged item has left the list. Every target then
  // refuses the drop.
  const dragIndex = drag ? items.findIndex((item) => item[itemIdKey] === drag.id) : -1
  const accepts = (index: number) => !disabled && dragIndex >= 0 && canDrop(items[dragIndex]!, items[index]!)

  // An element that was removed during its drag never hears of the end. The mouse is silent until then.
  useEffect(
    () => (isDragging ? listen(window, 'mousemove', (event: MouseEvent) => event.buttons || setDrag(null)) : undefined),
    [isDragging],
  )

  function dragHandleProps(index: number) {
    return {
      draggable: !disabled,
      onDragStart(event: DragEvent<HTMLElement>) {
        if (disabled) return event.preventDefault()
        const id = items[index]![itemIdKey]
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData(PAYLOAD_TYPE, String(index))
        showDragImage(event)
        log.debug('start drag watchlist item', { index, id })
        setDrag({ id })
      },
      onDragEnd() {
        log.debug('end drag watchlist item', { dragIndex, ...drag })
        setDrag(null)
      },
    }
  }

  function dropTargetProps(index: number) {
    function aim(event: DragEvent<HTMLElement>): void {
      if (!drag || !accepts(index)) return
      // The browser permits a drop only where this event is cancelled, so a target that returns
      // early above gets no drop.
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      const dropPosition = dropPositionOf(event.currentTarget, event.clientY)
      // The over event repeats even while the pointer rests. Comparing first avoids a render for
      // each one.
      if (drag.dropIndex !== index || drag.dropPosition !== dropPosition)
        setDrag({ ...drag, dropIndex: index, dropPosition })
    }
    return {
      'data-sortable-item': true,
      'data-drop-position': drag?.dropIndex === index ? drag.dropPosition : undefined,
      onDragEnter: aim,
      onDragOver: aim,
      onDragLeave(event: DragEvent<HTMLElement>) {
        // Moving onto a child of the row fires this too, though the pointer is still inside.
        if (event.currentTarget.contains(event.relatedTarget as Node | null)) return
        // The next row is entered before this one is left, so the aim may already be there and
        // must survive.
        setDrag((now) => (now?.dropIndex === index ? { id: now.id } : now))
      },
      onDrop(event: DragEvent<HTMLElement>) {
        event.preventDefault()
        setDrag(null)
        // The payload shows that the drag began at such a handle. Its index may be outdated by
        // now, so the move uses dragIndex.
        const payload = event.dataTransfer.getData(PAYLOAD_TYPE)
        if (!payload) return
        if (!/^\d+$/.test(payload) || !accepts(index))
          return log.warn('drop ignored: invalid drag index', { payload, index })
        const gap = index + Number(dropPositionOf(event.currentTarget, event.clientY) === 'below')
        // Taking the row out shifts the later ones up by one. Row 1 dropped below row 3 aims at
        // gap 4 and lands at 3. Dropped above row 2, it has gap 2, which is its own place 1, and
        // nothing moves.
        const toIndex = dragIndex < gap ? gap - 1 : gap
        if (toIndex === dragIndex) return
        onReorder(dragIndex, toIndex)
        log.info('watchlist reordered by drag', { fromIndex: dragIndex, toIndex })
      },
    }
  }

  return { dragHandleProps, dropTargetProps, isDragging, dragIndex }
}

export function dropPositionOf(element: Element, pointerY: number): DropPosition {
  const { top, height } = element.getBoundingClientRect()
  return pointerY < top + height / 2 ? 'above' : 'below'
}

/** A section is dragged by its handle, but moves whole. The browser takes its picture of the copy after the event. */
function showDragImage({ currentTarget, dataTransfer }: DragEvent<HTMLElement>): void {
  const row = currentTarget.closest<HTMLElement>('[data-sortable-item]')!
  const copy = row.cloneNode(true) as HTMLElement
  copy.style.cssText = `position: fixed; top: -1000px; width: ${row.offsetWidth}px; height: ${row.offsetHeight}px; opacity: 0.6; scale: 0.98; pointer-events: none`
  document.body.append(copy)
  dataTransfer.setDragImage(copy, DRAG_IMAGE_GRIP_PX, DRAG_IMAGE_GRIP_PX)
  setTimeout(() => copy.remove())
}
