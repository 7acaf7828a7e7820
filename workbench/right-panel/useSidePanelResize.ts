/*
 * Keeps the width of a side panel while its user drags, double-clicks or presses keys on the grip.
 * The state starts from the stored width, and a layout effect copies each change to the style
 * variable. Moves change only the state and a ref; the end of a drag, a double click and a key go
 * through `commit`, which also stores the width.
 */
import { useLayoutEffect, useRef, useState, type HTMLAttributes, type RefObject } from 'react'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const WIDTH_PX = { min: 260, default: 296, max: 560 }
const KEY_STEP_PX = 16
export const SIDE_PANEL_WIDTH = '--side-panel-width'
const STORAGE_KEY = HABIT_KEYS.sidePanelWidth

/**
 * The grip is at the left edge, so moving it left widens the panel: from 296, ArrowLeft gives 312
 * and ArrowRight 280. `commit` clamps a step past either limit.
 */
const KEY_WIDTHS = new Map<string, (width: number) => number>([
  ['ArrowLeft', (width) => width + KEY_STEP_PX],
  ['ArrowRight', (width) => width - KEY_STEP_PX],
  ['Home', () => WIDTH_PX.min],
  ['End', () => WIDTH_PX.max],
])

/**
 * Makes an element the grip at the left edge of a panel. The width is written as a style variable on the grip's parent,
 * so that a drag renders the grip alone.
 */
export function useSidePanelResize(gripRef: RefObject<HTMLElement | null>) {
  const [width, setWidth] = useState(readSidePanelWidth)
  const draggedWidth = useRef(width)
  const drag = usePointerDrag()
  useLayoutEffect(
    () => gripRef.current?.parentElement?.style.setProperty(SIDE_PANEL_WIDTH, `${width}px`),
    [gripRef, width],
  )

  /** In a small window, the panel is narrower than it was made. */
  const shownWidth = () => Math.min(width, gripRef.current?.parentElement?.offsetWidth || width)

  function commit(wanted: number): void {
    setWidth(clampWidth(wanted))
    writeStoredJson(STORAGE_KEY, clampWidth(wanted))
  }

  const gripProps: HTMLAttributes<HTMLElement> = {
    role: 'separator',
    tabIndex: 0,
    'aria-orientation': 'vertical',
    'aria-valuenow': width,
    'aria-valuemin': WIDTH_PX.min,
    'aria-valuemax': WIDTH_PX.max,
    onPointerDown(press) {
      if (press.button !== 0) return
      press.preventDefault()
      press.currentTarget.setPointerCapture(press.pointerId)
      const start = shownWidth()
      // If the drag ends before it moves, `onEnd` commits this width, not the narrower one on show
      // or one left from an earlier drag.
      draggedWidth.current = width
      drag.start(press, {
        // A pull to the left has a negative `x`: from 296, an `x` of -40 gives 336.
        onMove: ({ x }) => setWidth((draggedWidth.current = clampWidth(start - x))),
        onEnd: () => commit(draggedWidth.current),
      })
    },
    onDoubleClick: () => commit(WIDTH_PX.default),
    onKeyDown(event) {
      const next = KEY_WIDTHS.get(event.key)
      if (!next) return
      event.preventDefault()
      commit(next(shownWidth()))
    },
  }
  return { width, gripProps }
}

/**
 * Clamps on reading too, so a stored 900 gives 560, and anything that is no finite number gives
 * the default.
 */
export function readSidePanelWidth(): number {
  const stored = readStoredJson(STORAGE_KEY)
  return isFiniteNumber(stored) ? clampWidth(stored) : WIDTH_PX.default
}

function clampWidth(width: number): number {
  return clamp(Math.round(width), WIDTH_PX.min, WIDTH_PX.max)
}
