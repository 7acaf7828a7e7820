import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { FINGER_REACH, hasDrawingTool } from '#chart/engine/input/drawings/DrawingInput.ts'
import { findDrawing, selectDrawing } from '#chart/engine/input/drawings/drawingPointer.ts'
import { touchDrawings } from '#chart/engine/input/drawings/pressDrawings.ts'
import type { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { SubPanelResizeController } from '#chart/engine/input/gestures/panelGestures.ts'
import { dragView, zoneAt } from '#chart/engine/input/gestures/viewGestures.ts'
import { rebuildPointAt } from '#chart/engine/input/snap/ChartPoint.ts'
import { DIVIDER_TOUCH_SLOP, findDivider, hitSubPanelButton } from '#chart/engine/input/targets/panels.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { distance } from '#packages/core/math/Point.ts'
import { TOUCH_OPTIONS } from './options.ts'
import { TouchPhase, type Finger, type TouchMachine } from './TouchPhase.ts'

/** Where the press comes from. The finger that remains after a pinch cannot tap, and must report the pinch's end. */
type Origin = 'chart' | 'button' | 'pinch'

const log = createLogger('TouchHandler')

type Ending = 'release' | 'cancel' | 'dispose'

/** How a drag ends when its finger has not lifted. The view's end is reported by the pinch that takes it over. */
const INTERRUPTIONS = {
  view: { secondFinger: 'dispose', system: 'cancel' },
  edit: { secondFinger: 'release', system: 'release' },
  selection: { secondFinger: 'cancel', system: 'cancel' },
} satisfies Record<string, { secondFinger: Ending; system: Ending }>

/** Returns the phase that a single finger begins, depending on what it lands on. A touch that ends a path has none. */
export function firstPhase(machine: TouchMachine, finger: Finger): TouchPhase | undefined {
  const { context } = machine
  if (machine.taps.endsPath(finger)) return undefined
  const selection = context.rangeSelect.press(finger)
  if (selection) return new Dragging(machine, selection, 'selection')
  if (hitSubPanelButton(context, finger)) return new Pressing(machine, finger, 'button')
  const divider = findDivider(context, finger, DIVIDER_TOUCH_SLOP)
  const isInPlot = contains(getPlotClipRect(context.viewport.getConfig()), finger)
  if (!divider && isInPlot && hasDrawingTool(context.drawingManager)) return new Placing(machine, finger)
  const edit = divider ? new SubPanelResizeController(context, divider, finger) : touchDrawings(context, finger)
  if (edit && !divider) return new HoldingDrawing(machine, edit, finger)
  return edit ? new Dragging(machine, edit, 'edit') : new Pressing(machine, finger, 'chart')
}

/** The phase in which one finger is down, and it is not yet known whether it will tap, drag or hold. */
export class Pressing extends TouchPhase {
  override readonly claimsTouch: boolean

  constructor(
    machine: TouchMachine,
    private readonly start: Finger,
    private readonly origin: Origin,
  ) {
    super(machine)
    // A plain tap is a click for the page as well: it activates the chart, and closes menus.
    this.claimsTouch = origin !== 'chart'
    this.own(machine.context.clock.setTimer(() => this.hold(), TOUCH_OPTIONS.longPressMs))
  }

  move([finger]: readonly Finger[]): void {
    const { machine, start } = this
    const { context } = machine
    const slackPx = this.origin === 'button' ? TOUCH_OPTIONS.buttonSlackPx : TOUCH_OPTIONS.dragStartPx
    if (distance(start, finger!) <= slackPx) return

    machine.crosshair.dismiss()
    const zone = zoneAt(context.viewport.getConfig(), start, timeAxisHeight(context.mobile))
    // A pan starts from the press, so that the bars catch up with the finger. An axis starts from here, or it would jump.
    const gesture = dragView(context, zone, zone === 'body' ? start : finger!, { vertical: false })
    machine.enter(new Dragging(machine, gesture, 'view'))
    gesture.move(finger!)
  }

  lift(): void {
    if (this.origin === 'pinch') this.reportPinchEnd()
    else this.machine.taps.tap(this.start)
  }

  yieldToPinch(): void {}

  cancel(): void {
    this.reportPinchEnd()
  }

  private hold(): void {
    const { machine, start } = this
    this.reportPinchEnd()
    machine.context.host.onFeedbackCue?.('select')
    if (openDrawingMenu(machine, start)) return
    log.debug('触发长按十字线')
    machine.enter(new Inspecting(machine, start))
  }

  private reportPinchEnd(): void {
    if (this.origin === 'pinch') this.machine.context.host.onPanEnd?.()
  }
}

/** The phase in which one finger drives a `Gesture`, as the mouse does. */
class Dragging extends TouchPhase {
  constructor(
    machine: TouchMachine,
    private readonly gesture: Gesture,
    private readonly kind: keyof typeof INTERRUPTIONS,
  ) {
    super(machine)
    machine.context.drag.begin(gesture)
  }

  move([finger]: readonly Finger[]): void {
    // The gesture may have ended already, because the window lost focus or a range selection was cancelled.
    if (!this.gesture.isDisposed) this.gesture.move(finger!)
  }

  lift(): void {
    this.gesture.release()
  }

  yieldToPinch(): void {
    this.gesture[INTERRUPTIONS[this.kind].secondFinger]()
  }

  cancel(): void {
    this.gesture[INTERRUPTIONS[this.kind].system]()
  }
}

/** The phase in which a finger has a tool in hand. It places its point when it moves or lifts, so that a pinch places none. */
class Placing extends TouchPhase {
  constructor(
    machine: TouchMachine,
    private readonly start: Finger,
  ) {
    super(machine)
  }

  move(fingers: readonly Finger[]): void {
    const { machine, start } = this
    if (distance(start, fingers[0]!) <= TOUCH_OPTIONS.dragStartPx) return
    const press = touchDrawings(machine.context, start)
    const next = press ? new Dragging(machine, press, 'edit') : new Pressing(machine, start, 'chart')
    machine.enter(next)
    next.move(fingers)
  }

  lift(): void {
    const press = touchDrawings(this.machine.context, this.start)
    if (press) press.release()
    else this.machine.taps.tap(this.start)
  }

  yieldToPinch(): void {}

  cancel(): void {}
}

/** The phase in which a finger holds a drawing. Fingers tremble, so only a clear move drags. */
class HoldingDrawing extends Dragging {
  private hasMoved = false

  constructor(
    machine: TouchMachine,
    gesture: Gesture,
    private readonly start: Finger,
  ) {
    super(machine, gesture, 'edit')
    const { clock, drawingManager, host } = machine.context
    const hold = () => {
      if (this.hasMoved || !drawingManager?.isDragging()) return
      if (!openDrawingMenu(machine, start)) return
      gesture.release()
      host.onFeedbackCue?.('select')
    }
    this.own(clock.setTimer(hold, TOUCH_OPTIONS.longPressMs))
  }

  override move(fingers: readonly Finger[]): void {
    this.hasMoved ||= distance(this.start, fingers[0]!) > TOUCH_OPTIONS.dragStartPx
    if (this.hasMoved) super.move(fingers)
  }
}

/** The phase after a long press, in which the crosshair follows the finger and the bars stand still. */
class Inspecting extends TouchPhase {
  constructor(machine: TouchMachine, finger: Finger) {
    super(machine)
    machine.crosshair.moveTo(finger)
  }

  move([finger]: readonly Finger[]): void {
    this.machine.crosshair.moveTo(finger!)
  }

  lift(): void {
    this.machine.crosshair.letGo()
  }

  yieldToPinch(): void {}

  cancel(): void {}
}

/** Ends the touch with the menu of the drawing under the finger. Returns false when there is none. */
function openDrawingMenu(machine: TouchMachine, finger: Finger): boolean {
  const { context } = machine
  const drawing = context.host.onContextMenu && findDrawing(context, finger, FINGER_REACH.bodyPx)
  if (!drawing) return false
  log.debug('长按命中绘图，打开上下文菜单')
  machine.enter(undefined)
  selectDrawing(context, drawing)
  const { time } = rebuildPointAt(context.viewport, finger.x, finger.y)
  const target = { kind: 'drawing', drawingId: drawing.getId() } as const
  context.host.onContextMenu?.({ x: finger.clientX, y: finger.clientY, target, time })
  return true
}
