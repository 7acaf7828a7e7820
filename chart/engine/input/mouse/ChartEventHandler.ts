import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { hasDrawingTool } from '#chart/engine/input/drawings/DrawingInput.ts'
import { panAtEdge, releaseDrawings, snapPointer } from '#chart/engine/input/drawings/drawingPointer.ts'
import { DrawingPress } from '#chart/engine/input/drawings/pressDrawings.ts'
import type { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { CanvasCoords } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import type { Pointer } from '#chart/engine/input/pointer/Pointer.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { ChartClickHandler } from './ChartClickHandler.ts'
import { ChartWheelController } from './ChartWheelController.ts'
import { endHover, processHover } from './hover.ts'
import { routePress } from './routePress.ts'

const PRIMARY_BUTTON = 0
const PRIMARY_BUTTON_BIT = 1

/**
 * Handles the mouse on one chart. A press begins a gesture, which then gets the moves of the whole page; without a
 * gesture the mouse hovers. Only the last move within a frame counts, and what it changes is drawn in that frame.
 */
export class ChartEventHandler extends Owner {
  private readonly coords: CanvasCoords
  private readonly click: ChartClickHandler
  private readonly moveFrame = this.own(new Slot())
  private pendingMove: MouseEvent | undefined
  /** The running gesture, from the press to the release. */
  private gesture: Gesture | undefined
  private pointerId: number | undefined
  /** True for the mouse events that browsers send after a touch, which has already been handled. */
  private isTouchEcho = false

  constructor(private readonly context: ChartContext) {
    super()
    this.coords = this.own(new CanvasCoords(context))
    this.click = new ChartClickHandler(context, this.coords)
    this.bindEvents(this.own(new ChartWheelController(context, this.coords)))
  }

  handleMouseMove(event: MouseEvent): void {
    if (this.gesture && !(event.buttons & PRIMARY_BUTTON_BIT)) return this.handleUnseenRelease()
    this.pendingMove = event
    if (!this.moveFrame.current) this.moveFrame.set(this.context.clock.requestFrame(() => this.runMoveFrame()))
  }

  /** Cancels any running interaction, without coasting and without reporting a result. */
  cancelActiveInteractions(): void {
    const { context } = this
    const wasDragging = context.drag.hasActiveInteraction()
    this.dropPendingMove()
    context.rangeSelect.cancel()
    context.drag.cancel()
    if (wasDragging) endHover(context)
  }

  private bindEvents(zoom: ChartWheelController): void {
    const { canvas } = this.context
    const on = (type: string, listener: (event: never) => void) =>
      this.own(listen(canvas, type, listener, { passive: false }))
    const onMouse = (type: string, listener: (event: MouseEvent) => void) =>
      on(type, (event: MouseEvent) => {
        if (this.isTouchEcho) return
        this.remeasureUnlessDragging()
        listener(event)
      })

    on('touchstart', () => (this.isTouchEcho = true))
    for (const type of ['pointerdown', 'pointermove']) on(type, (event: PointerEvent) => this.notePointer(event))
    onMouse('mousedown', (event) => this.handleMouseDown(event))
    onMouse('mousemove', (event) => this.gesture ?? this.handleMouseMove(event))
    onMouse('mouseleave', () => this.gesture ?? this.handleMouseLeave())
    onMouse('click', (event) => this.click.onClick(event))
    onMouse('dblclick', (event) => this.click.onDblClick(event))
    on('contextmenu', (event: Event) => event.preventDefault())
    onMouse('contextmenu', (event) => this.click.onContextMenu(event))
    on('wheel', (event: WheelEvent) => {
      this.remeasureUnlessDragging()
      zoom.onWheel(event)
    })
    this.own(listen(window, 'blur', () => this.cancelActiveInteractions()))
    this.own(listen(document, 'visibilitychange', () => document.hidden && this.cancelActiveInteractions()))
  }

  /** Has the canvas's position measured again, because no event tells a chart that it has moved across the page. */
  private remeasureUnlessDragging(): void {
    if (!this.gesture) this.coords.forget()
  }

  private notePointer({ type, pointerType, pointerId, buttons }: PointerEvent): void {
    // On a tablet a stylus also sends touch events, and the touch handler deals with its moves on the screen.
    if (pointerType === 'pen' && type === 'pointermove' && buttons !== 0) return
    this.isTouchEcho = pointerType === 'touch'
    this.pointerId = pointerId
  }

  private handleMouseDown(event: MouseEvent): void {
    if (event.button !== PRIMARY_BUTTON || isMacRightClick(event)) return
    const pointer = this.coords.pointerOf(event)
    // A pending move happened before the press, and must not count as the drag's first move.
    this.flushPendingMove()
    this.context.drag.takeHold()
    const isPlacing = hasDrawingTool(this.context.drawingManager)
    const { gesture, isControl } = routePress(this.context, pointer)
    this.click.notePress(event, pointer, { isControl, isPlacing })
    if (gesture) this.beginGlobalDrag(gesture)
  }

  /** The gesture owns the page-wide listeners, so they are removed however it ends. */
  private beginGlobalDrag(gesture: Gesture): void {
    this.gesture = gesture
    this.context.drag.begin(gesture)
    gesture.own(listen(document, 'mousemove', (event: MouseEvent) => this.handleMouseMove(event), { capture: true }))
    gesture.own(listen(document, 'mouseup', (event: MouseEvent) => this.handleMouseUp(event), { capture: true }))
    gesture.own(() => {
      this.gesture = undefined
      this.dropPendingMove()
    })
    if (this.pointerId !== undefined) gesture.own(capturePointer(this.context.canvas, this.pointerId))
  }

  private handleMouseUp(event: MouseEvent): void {
    if (event.button !== PRIMARY_BUTTON) return
    const pointer = this.coords.pointerOf(event)
    this.flushPendingMove()
    this.gesture?.release()
    if (this.isDisposed) return
    const { width, height } = this.context.viewport.getConfig()
    if (contains({ x: 0, y: 0, width, height }, pointer)) processHover(this.context, pointer)
    else endHover(this.context)
  }

  /**
   * Ends a drag whose button was released over a native menu or another program. The speed at that moment is unknown,
   * so nothing coasts.
   */
  private handleUnseenRelease(): void {
    this.context.viewport.stopInertia()
    this.gesture?.release()
    endHover(this.context)
  }

  private handleMouseLeave(): void {
    this.dropPendingMove()
    if (this.context.drag.hasActiveInteraction()) return
    releaseDrawings(this.context)
    endHover(this.context)
  }

  private runMoveFrame(): void {
    const event = this.pendingMove!
    const pointer = this.coords.pointerOf(event)
    this.dropPendingMove()
    const mayScroll = !this.gesture || this.gesture instanceof DrawingPress
    // A pointer that rests at the edge sends no more moves, so this one is repeated.
    if (mayScroll && panAtEdge(this.context, pointer.x)) this.handleMouseMove(event)
    this.processMouseMove(pointer)
    this.context.renderPipeline.drawDueFrame()
  }

  private processMouseMove(pointer: Pointer): void {
    const { context, gesture } = this
    if (!gesture) return context.drag.hasActiveInteraction() ? undefined : processHover(context, pointer)
    this.click.noteDrag(pointer)
    gesture.move(pointer)
    if (gesture.carriesCrosshair) moveMouseCrosshair(context, snapPointer(context, pointer))
  }

  private flushPendingMove(): void {
    const event = this.pendingMove
    this.dropPendingMove()
    if (event) this.processMouseMove(this.coords.pointerOf(event))
  }

  private dropPendingMove(): void {
    this.moveFrame.clear()
    this.pendingMove = undefined
  }
}

/** On a Mac, a click with Ctrl opens the menu, though it reports the main button. */
function isMacRightClick({ ctrlKey }: MouseEvent): boolean {
  return ctrlKey && navigator.userAgent.includes('Mac')
}

/** Keeps the drag's cursor, and the page's hover effects off, outside the canvas. */
function capturePointer(canvas: HTMLElement, pointerId: number): () => void {
  try {
    canvas.setPointerCapture(pointerId)
  } catch {
    // Capture fails for a pointer that is no longer down. The page-wide listeners still drive the drag.
  }
  return () => canvas.hasPointerCapture(pointerId) && canvas.releasePointerCapture(pointerId)
}
