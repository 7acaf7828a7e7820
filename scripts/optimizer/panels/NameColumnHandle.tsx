/*
 * Lets the user set the width of the name column by dragging, with the arrow keys or back to the
 * default by a double click. The hook owns the width, and the handle turns gestures into its
 * `preview` and `commit`. Moves only preview, so storage is written once, when the drag ends.
 */
import { useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { clamp } from '#packages/core/math/clamp.ts'

const STORAGE_KEY = 'kestrune:optimizer-name-width'
const MIN_WIDTH_PX = 120
const MAX_WIDTH_PX = 440
const DEFAULT_WIDTH_PX = 240
const KEY_STEPS_PX: Record<string, number> = { ArrowLeft: -10, ArrowRight: 10 }

export type NameColumn = ReturnType<typeof useNameColumnWidth>

/** The width of the inputs' names, which this device remembers. */
export function useNameColumnWidth() {
  // A missing or unreadable entry gives 0 or NaN, and both fall back to the default.
  const [widthPx, setWidthPx] = useState(() => bounded(Number(deviceStore.get(STORAGE_KEY)) || DEFAULT_WIDTH_PX))
  return {
    widthPx,
    preview: (px: number) => setWidthPx(bounded(px)),
    commit(px: number): void {
      setWidthPx(bounded(px))
      deviceStore.set(STORAGE_KEY, String(bounded(px)))
    },
  }
}

export function NameColumnHandle({ column, isFocusable }: { column: NameColumn; isFocusable: boolean }) {
  const { t } = useI18n()
  const drag = usePointerDrag()

  function startDrag(press: PointerEvent): void {
    if (press.button !== 0) return
    press.preventDefault()
    // `column` stays the one from the press, so each move adds `x` to the starting width, not to
    // the last preview.
    let widthPx = column.widthPx
    drag.start(press, {
      onMove: ({ x }) => column.preview((widthPx = column.widthPx + x)),
      onEnd: () => column.commit(widthPx),
    })
  }

  function handleKeyDown(event: KeyboardEvent): void {
    const stepPx = KEY_STEPS_PX[event.key]
    if (!stepPx) return
    event.preventDefault()
    column.commit(column.widthPx + stepPx)
  }

  return (
    <span
      role="separator"
      aria-orientation="vertical"
      aria-label={t('scriptStudio.panels.optimizer.resizeAria')}
      aria-valuenow={column.widthPx}
      aria-valuemin={MIN_WIDTH_PX}
      aria-valuemax={MAX_WIDTH_PX}
      tabIndex={isFocusable ? 0 : -1}
      className="optimizer-params__handle"
      onPointerDown={startDrag}
      onKeyDown={handleKeyDown}
      onDoubleClick={() => column.commit(DEFAULT_WIDTH_PX)}
    />
  )
}

/**
 * Keeps state and storage in whole pixels within the limits: 500 becomes 440.
 */
function bounded(widthPx: number): number {
  return Math.round(clamp(widthPx, MIN_WIDTH_PX, MAX_WIDTH_PX))
}
