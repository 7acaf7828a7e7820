/*
 * Keeps the crosshair, highlights and cursor in step with a mouse that drags nothing. Each move
 * goes through `processHover`, which looks for targets under the pointer and lets the topmost
 * choose the cursor; `endHover` undoes all of it when the mouse leaves or an interaction is
 * cancelled. The state between moves lives on the chart context and in the drawing manager.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { hasDrawingTool, type DrawingInput } from '#chart/engine/input/drawings/DrawingInput.ts'
import { isTextDrawing, moveOverDrawings } from '#chart/engine/input/drawings/drawingPointer.ts'
import { TIME_AXIS_DRAG_HEIGHT, zoneAt, type ChartZone } from '#chart/engine/input/gestures/viewGestures.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import { setCursor, type Cursor, type Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { hoverMarks, isOnClosableHighlight } from '#chart/engine/input/targets/marks.ts'
import { findDivider, findPanelByHandle, hitSubPanelButton } from '#chart/engine/input/targets/panels.ts'
import type { Point } from '#packages/core/math/Point.ts'

const NO_DIVIDER = -2
/**
 * Zones without an entry fall through to the drawings' cursor in `cursorAt`.
 */
const ZONE_CURSORS: Partial<Record<ChartZone, Cursor>> = { priceAxis: 'ns-resize', timeAxis: 'ew-resize' }
/** The extra handles of these drawings set the target and the stop, and move only up and down. */
const POSITION_TYPES = new Set(['longPosition', 'shortPosition'])

/** Handles a move with no button down. It updates the crosshair, the highlights and the cursor. */
export function processHover(context: ChartContext, pointer: Pointer): void {
  // The crosshair below gets this returned point, while the hit tests use the raw pointer.
  const point = moveOverDrawings(context, pointer)
  const drawing = context.drawingManager?.getHoveredDrawing()
  context.isOverTextDrawing = !!drawing && isTextDrawing(drawing)
  const isOnButton = !!hitSubPanelButton(context, pointer) || isOnClosableHighlight(context, pointer)
  // A button wins over a divider beneath it, so the divider is then neither highlighted nor given
  // its resize cursor.
  const divider = isOnButton ? undefined : findDivider(context, pointer)
  hoverMarks(context, pointer)
  hoverDivider(context, divider?.index ?? NO_DIVIDER)
  // An armed range selection overrides even buttons and dividers: without an argument, `setCursor`
  // falls back to the idle cursor, here a crosshair.
  if (context.rangeSelect.isArmed()) setCursor(context)
  else if (isOnButton) setCursor(context, 'pointer')
  else setCursor(context, divider ? 'ns-resize' : cursorAt(context, pointer))
  moveMouseCrosshair(context, point)
}

export function endHover(context: ChartContext): void {
  context.drawingManager?.clearHover()
  context.isOverTextDrawing = false
  hoverMarks(context, null)
  hoverDivider(context, NO_DIVIDER)
  setCursor(context)
  moveMouseCrosshair(context, null)
}

function hoverDivider(context: ChartContext, index: number): void {
  // Moves arrive up to once a frame, so the overlay is redrawn only when the divider changes.
  if (index === context.hoveredSubPanelDividerIndex) return
  context.hoveredSubPanelDividerIndex = index
  context.render('overlay')
}

/** Returns the cursor for what lies under the point, or undefined for the idle cursor. */
function cursorAt(context: ChartContext, point: Point): Cursor | undefined {
  if (findPanelByHandle(context, point)) return 'grab'
  const zone = zoneAt(context.viewport.getConfig(), point, TIME_AXIS_DRAG_HEIGHT)
  return ZONE_CURSORS[zone] ?? cursorOverDrawings(context.drawingManager)
}

function cursorOverDrawings(drawings: DrawingInput | undefined): Cursor | undefined {
  // Undefined leaves the choice to `getIdleCursor`, which shows a crosshair for a tool other than
  // 'cursor'.
  if (!drawings || hasDrawingTool(drawings)) return undefined
  const selected = drawings.getSelectedDrawing()
  const hovered = drawings.getHoveredDrawing()
  const handle = drawings.getHoveredControlPoint()
  if (selected && !selected.locked) {
    // Handles are numbered after the drawing's own points: with two points, 0 and 1 show 'grab',
    // and 2 upwards show 'ns-resize' on a position.
    if (handle?.drawing === selected)
      return POSITION_TYPES.has(selected.type) && handle.index >= selected.points.length ? 'ns-resize' : 'grab'
    if (hovered === selected) return 'move'
  }
  // A locked selection also ends here, so it shows 'pointer' and never hints that it can be
  // dragged.
  return hovered ? 'pointer' : undefined
}
