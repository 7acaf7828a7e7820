import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { ContextMenuTarget } from '#chart/engine/ChartControllerOptions.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import {
  editDrawingAt,
  findDrawing,
  finishPath,
  selectDrawing,
  tryOpenInlineDrawingEditorAt,
} from '#chart/engine/input/drawings/drawingPointer.ts'
import { doubleClickZone, zoneAt } from '#chart/engine/input/gestures/viewGestures.ts'
import type { CanvasCoords } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { handleChanLunClick } from '#chart/engine/input/targets/marks.ts'
import { findPanelAtY } from '#chart/engine/input/targets/panels.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** A press that moves more than this many CSS px is a drag, although the browser still reports a click. */
const CLICK_SLACK_PX = 5

/** Handles clicks, double clicks and the context menu. */
export class ChartClickHandler {
  /**
   * True once the current run of quick clicks has been handled. It is remembered because a button may be gone by the
   * second click.
   */
  private isRunSpent = false
  /** True when the last press found a drawing tool in hand, which it may have put away. */
  private wasPlacing = false
  private pressedAt: Point = { x: 0, y: 0 }

  constructor(
    private readonly context: ChartContext,
    private readonly coords: CanvasCoords,
  ) {}

  notePress({ detail: clickCount }: MouseEvent, point: Point, { isControl = false, isPlacing = false }): void {
    this.isRunSpent = isControl || (clickCount > 1 && this.isRunSpent)
    this.wasPlacing = isPlacing
    this.pressedAt = point
  }

  noteDrag(point: Point): void {
    if (distance(point, this.pressedAt) > CLICK_SLACK_PX) this.isRunSpent = true
  }

  onClick(event: MouseEvent): void {
    const { context } = this
    if (event.button !== 0 || this.isRunSpent || this.wasPlacing) return
    const point = this.coords.getCanvasCoords(event)
    if (event.detail > 1) this.isRunSpent = tryOpenInlineDrawingEditorAt(context, point)
    // These marks are large, and a press on one may also begin a pan. So they wait for the click.
    else if (!findDrawing(context, point)) this.isRunSpent = handleChanLunClick(context, point)
  }

  onDblClick(event: MouseEvent): void {
    const { context } = this
    const point = this.coords.getCanvasCoords(event)
    if (this.isRunSpent) return
    if (this.wasPlacing) return void finishPath(context)
    if (editDrawingAt(context, point)) return
    doubleClickZone(context, zoneAt(context.viewport.getConfig(), point, timeAxisHeight(context.mobile)))
  }

  onContextMenu(event: MouseEvent): void {
    const { host, drag } = this.context
    if (!host.onContextMenu || (event.button === 2 && drag.hasActiveInteraction())) return
    const point = this.coords.getCanvasCoords(event)
    // A right click during a drag is ignored. Whatever else opens the menu, such as a stylus that is held down, ends the drag.
    drag.cancel()
    host.onContextMenu({ x: event.clientX, y: event.clientY, target: this.pickMenuTarget(point) })
  }

  /** Returns what the menu is about. If that is a drawing, it is also selected. */
  private pickMenuTarget(point: Point): ContextMenuTarget {
    const panel = findPanelAtY(this.context, point.y)
    if (panel) return { kind: 'subpanel', panelType: panel.type }
    const drawing = findDrawing(this.context, point)
    if (!drawing) return { kind: 'chart' }
    selectDrawing(this.context, drawing)
    return { kind: 'drawing', drawingId: drawing.getId() }
  }
}
