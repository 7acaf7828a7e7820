/*
 * Holds the position of a floating panel and changes it by pointer drag, arrow keys and changes of
 * the available room. While the position is undefined, the panel stays where its own styles put
 * it; once set, `dragStyle` fixes it there. New positions pass through the frame or window limits
 * before they are stored. Closing the panel forgets the position, so each opening is placed
 * afresh. The caller has to attach `panelRef` and `dragStyle` to the panel and the handlers to its
 * grip.
 */
import {
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
} from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { centerInWindow, keepInFrame, keepInWindow, measurePanel } from './panelPlacement.ts'
import { isPressOnGrip, usePointerDrag } from './usePointerDrag.ts'

/**
 * Handed to the grip check at a press, so that the controls in a header can be told from the
 * header itself.
 */
const CONTROLS = 'button, input, select, textarea, [role="tab"], [role="slider"]'

interface PanelDragOptions {
  initialPlacement?: 'css' | 'viewport-center'
  /** Box and position are in the pixels of styles: measured ones divided by `readZoomFactor()`. */
  resolveInitialPosition?: (panelBox: DOMRect) => Point | null | undefined
  /** What the panel has to stay inside of. Without it, that is the window. */
  frameOf?: (panel: HTMLElement) => Element | null
  /** Receives where the user has left the panel. */
  onMoved?: (position: Point) => void
}

const ARROW_STEP_PX = 8
const LONG_ARROW_STEP_PX = 20
const ARROWS = new Map([
  ['ArrowLeft', { x: -1, y: 0 }],
  ['ArrowRight', { x: 1, y: 0 }],
  ['ArrowUp', { x: 0, y: -1 }],
  ['ArrowDown', { x: 0, y: 1 }],
])

/** Moves a floating panel by its header, which needs `touch-action: none`, and keeps it inside the window. */
export function usePanelDrag<Panel extends HTMLElement = HTMLDivElement>(
  open: boolean,
  options: PanelDragOptions = {},
) {
  const panelRef = useRef<Panel>(null)
  const [position, setPosition] = useState<Point>()
  const drag = usePointerDrag()

  // Effect events read the latest options without being dependencies, so new option objects on a
  // render do not place an open panel again.
  const placeAtFirst = useEffectEvent((panel: Panel) => setPosition(initialPosition(panel, options)))
  const frameOf = useEffectEvent((panel: Panel) => options.frameOf?.(panel))
  // A panel without a position is left to its styles. A correction made here is not reported to
  // `onMoved`, which hears of the user's moves only.
  const followRoom = useEffectEvent((panel: Panel) =>
    setPosition((current) => current && pullInside(current, panel, options)),
  )
  const forget = useEffectEvent(() => {
    drag.cancel()
    setPosition(undefined)
  })
  // A layout effect, so the panel is measured and placed before the browser paints it.
  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!open) return undefined
    if (!panel) return () => forget()
    placeAtFirst(panel)
    return releaseAll(
      watchRoom([panel, frameOf(panel)], () => followRoom(panel)),
      () => forget(),
    )
  }, [open])

  function handleDragStart(event: PointerEvent): void {
    const panel = panelRef.current
    // Refusing a press during a drag also matters for the cursor: a second `showGrabbing` would
    // save the grabbing style as the one to restore.
    if (!panel || drag.isDragging() || !isPressOnGrip(event, CONTROLS)) return
    event.preventDefault()
    // A panel still placed by its styles is measured, so that the drag starts from where it is
    // seen.
    const start = position ?? keepInside(measurePanel(panel), panel, options)
    // `onEnd` belongs to the render of the press and would see that render's `position`, so the
    // latest point is kept in a variable.
    let current = start
    setPosition(start)
    const stopGrabbing = showGrabbing()
    drag.start(event, {
      onMove(travel) {
        // The travel is added to the start and not to the last point. From x 100, a travel of 5
        // and then 12 gives 105 and 112, and distance cut off at an edge does not build up.
        current = keepInside({ x: start.x + travel.x, y: start.y + travel.y }, panel, options)
        setPosition(current)
      },
      onEnd(end) {
        // Runs however the drag ends, while the position is reported only after a release.
        stopGrabbing()
        if (end === 'released') options.onMoved?.(current)
      },
    })
  }

  /** For a grip that can be focused. */
  function handleArrowKeys(event: KeyboardEvent): void {
    const panel = panelRef.current
    const arrow = ARROWS.get(event.key)
    if (!panel || !arrow) return
    event.preventDefault()
    // Keeps the arrow from also moving something in an element around the grip.
    event.stopPropagation()
    const from = position ?? measurePanel(panel)
    const step = event.shiftKey ? LONG_ARROW_STEP_PX : ARROW_STEP_PX
    // From x 100, the right arrow gives 108, or 120 with Shift, unless the limit is nearer.
    const moved = keepInside({ x: from.x + arrow.x * step, y: from.y + arrow.y * step }, panel, options)
    setPosition(moved)
    options.onMoved?.(moved)
  }

  // `right`, `bottom` and `transform` are reset because the panel's own styles may use them, and
  // they would stretch or shift it away from this point.
  const dragStyle: CSSProperties | undefined = position && {
    position: 'fixed',
    left: position.x,
    top: position.y,
    right: 'auto',
    bottom: 'auto',
    transform: 'none',
  }
  return { panelRef, dragStyle, handleDragStart, handleArrowKeys }
}

/**
 * A resolved position wins. If the resolver is absent or returns nothing, the panel is centred on
 * request, and otherwise stays with its styles.
 */
function initialPosition(panel: HTMLElement, options: PanelDragOptions): Point | undefined {
  const wanted = options.resolveInitialPosition?.(measurePanel(panel))
  if (wanted) return keepInside(wanted, panel, options)
  return options.initialPlacement === 'viewport-center' ? centerInWindow(panel) : undefined
}

function keepInside(position: Point, panel: HTMLElement, { frameOf }: PanelDragOptions): Point {
  const frame = frameOf?.(panel)
  return frame ? keepInFrame(position, panel, frame) : keepInWindow(position, panel)
}

/**
 * Returns the same object when nothing changes, so React can skip the render. This matters because
 * a `ResizeObserver` also reports once when it begins to observe.
 */
function pullInside(position: Point, panel: HTMLElement, options: PanelDragOptions): Point {
  const inside = keepInside(position, panel, options)
  return inside.x === position.x && inside.y === position.y ? position : inside
}

/**
 * Watches the panel as well as its frame, since a panel that grows can leave the room without the
 * window changing. Missing elements are skipped.
 */
function watchRoom(elements: readonly (Element | null | undefined)[], onChange: () => void): Release {
  const sizes = new ResizeObserver(onChange)
  for (const element of elements) if (element) sizes.observe(element)
  return releaseAll(listen(window, 'resize', onChange), () => sizes.disconnect())
}

/**
 * Saves the body's inline values and returns the function that puts them back. Turning off
 * `userSelect` keeps the drag from marking text on the page.
 */
function showGrabbing(): Release {
  const { style } = document.body
  const { cursor, userSelect } = style
  Object.assign(style, { cursor: 'grabbing', userSelect: 'none' })
  return () => void Object.assign(style, { cursor, userSelect })
}

/** A panel that can be dragged and that Escape closes. */
export function useFloatingPanel<Panel extends HTMLElement = HTMLDivElement>(
  open: boolean,
  onClose: () => void,
  options?: PanelDragOptions,
) {
  // The drag hook creates the ref, so it runs first, and Escape is then tied to the same element
  // and the same `open`.
  const panel = usePanelDrag<Panel>(open, options)
  useEscapeClose(onClose, open, panel.panelRef)
  return panel
}
