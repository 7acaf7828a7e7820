import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { findDrawing, selectDrawing } from '#chart/engine/input/drawings/drawingPointer.ts'
import { dragView } from '#chart/engine/input/gestures/dragView.ts'
import { distance } from '#chart/engine/input/pointer/Pointer.ts'
import { rebuildPointAt } from '#chart/engine/input/snap/ChartPoint.ts'
import { zoneAt } from '#chart/engine/input/targets/axes.ts'
import { TOUCH_OPTIONS } from '#chart/engine/input/touch/options.ts'
import { TouchPhase, type Finger, type TouchMachine } from '#chart/engine/input/touch/TouchPhase.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { Dragging } from './Dragging.ts'
import { Inspecting } from './Inspecting.ts'

/** The finger that a pinch leaves behind is no tap, and owes the host the pinch's end. */
type Origin = 'chart' | 'button' | 'pinch'

const log = createLogger('TouchHandler')

/** One finger is down, and may yet turn out to tap, to drag or to hold. */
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
    // The bars catch up with the finger; an axis would only jump.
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
    const { context } = machine
    const drawing = context.host.onContextMenu && findDrawing(context, start)
    this.reportPinchEnd()
    context.host.onFeedbackCue?.('select')
    machine.enter(drawing ? undefined : new Inspecting(machine, start))
    log.debug(drawing ? '长按命中绘图，打开上下文菜单' : '触发长按十字线')
    if (!drawing) return

    selectDrawing(context, drawing)
    const { time } = rebuildPointAt(context.viewport, start.x, start.y)
    const target = { kind: 'drawing', drawingId: drawing.getId() } as const
    context.host.onContextMenu?.({ x: start.clientX, y: start.clientY, target, time })
  }

  private reportPinchEnd(): void {
    if (this.origin === 'pinch') this.machine.context.host.onPanEnd?.()
  }
}
