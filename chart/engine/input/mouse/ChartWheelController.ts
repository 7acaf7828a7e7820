import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { zoomStepsFor } from '#chart/engine/input/gestures/viewGestures.ts'
import type { CanvasCoords } from '#chart/engine/input/pointer/CanvasCoords.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** A notch of a mouse wheel comes as about 100 px, or as three lines. */
const NOTCH = { deltaPx: 100, factor: 1.1 }
const WHEEL_LINE_HEIGHT = NOTCH.deltaPx / 3
const MAX_FACTOR_PER_EVENT = 2
/**
 * Browsers send a trackpad pinch as a wheel event with Ctrl. This delta means that the fingers spread by a factor of e.
 */
const PINCH_DELTA_PX = 100
const MIN_PAN_PX = 0.5
/** A wheel gesture ends after this pause, which is longer than the gap between notches of a turning wheel. */
const WHEEL_GESTURE_END_MS = 160

/** Converts a wheel delta to a zoom factor. Scrolling up zooms in, and opposite deltas cancel out exactly. */
function wheelDeltaToZoomFactor(deltaPx: number): number {
  return clamp(NOTCH.factor ** (-deltaPx / NOTCH.deltaPx), 1 / MAX_FACTOR_PER_EVENT, MAX_FACTOR_PER_EVENT)
}

/**
 * Makes the candles spread as the fingers do. The factor is limited to that of one notch, because a real wheel with
 * Ctrl sends the same events.
 */
function pinchDeltaToZoomFactor(deltaPx: number): number {
  if (Math.abs(deltaPx) >= NOTCH.deltaPx) return wheelDeltaToZoomFactor(deltaPx)
  return clamp(Math.exp(-deltaPx / PINCH_DELTA_PX), 1 / NOTCH.factor, NOTCH.factor)
}

/**
 * Handles the wheel: it zooms around the pointer, and a sideways swipe scrolls. All events of one frame are merged into
 * one step.
 */
export class ChartWheelController extends Owner {
  private readonly frame = this.own(new Slot())
  private readonly gestureTimer = this.own(new Slot())
  private pendingFactor = 1
  private pendingPanPx = 0
  private anchorX = 0

  constructor(
    private readonly context: ChartContext,
    private readonly coords: CanvasCoords,
  ) {
    super()
  }

  onWheel(event: WheelEvent): void {
    const { viewport, clock } = this.context
    const { width, height } = viewport.getConfig()
    const pxPerUnit = (pagePx: number) => [1, WHEEL_LINE_HEIGHT, pagePx][event.deltaMode]!
    const zoomPx = pxPerUnit(height) * event.deltaY
    const factor = event.ctrlKey ? pinchDeltaToZoomFactor(zoomPx) : wheelDeltaToZoomFactor(zoomPx)
    const panPx = pxPerUnit(width) * event.deltaX
    const pans = Math.abs(panPx) > MIN_PAN_PX
    event.preventDefault()
    viewport.stopInertia()
    if (factor === 1 && !pans) return

    this.pendingFactor *= factor
    if (pans) this.pendingPanPx += panPx
    this.anchorX = this.coords.getCanvasCoords(event).x
    if (!this.frame.current) this.frame.set(clock.requestFrame(() => this.flushWheel()))
  }

  private flushWheel(): void {
    const { context, pendingFactor, pendingPanPx } = this
    this.frame.clear()
    this.pendingFactor = 1
    this.pendingPanPx = 0
    if (pendingFactor !== 1) this.zoom(pendingFactor)
    context.viewport.pan(-pendingPanPx)
    context.interaction.showViewChange()
    // History is also requested at the oldest bar, where the window no longer changes.
    context.interaction.ensureEarlierHistory()
    context.renderPipeline.drawDueFrame()
  }

  private zoom(factor: number): void {
    const { viewport, clock } = this.context
    viewport.setZoomGesture(true)
    viewport.setSmoothZoomPrice(true)
    viewport.zoom(zoomStepsFor(factor), this.anchorX)
    this.gestureTimer.set(clock.setTimer(() => this.endZoomGesture(), WHEEL_GESTURE_END_MS))
  }

  /** The price range settles only now, so the host hears of the range once more. */
  private endZoomGesture(): void {
    const { context } = this
    context.viewport.finishZoomGesture()
    context.redraw()
    context.interaction.notifyViewportChange({ force: true })
  }
}
