import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { WINDOW_OPTIONS } from '#chart/engine/viewport/options.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { Gesture, stopCoasting } from './Gesture.ts'

/** The height in CSS px of the strip at the chart's bottom in which the mouse drags the time axis, in either layout. */
export const TIME_AXIS_DRAG_HEIGHT = 30

export type ChartZone = 'priceAxis' | 'timeAxis' | 'body'

type DragFlag = 'isDragging' | 'isPriceAxisDragging' | 'isTimeAxisDragging'

/** Vertical moves up to this size are ignored, because a sideways drag wobbles. They add up, so a slow drag loses nothing. */
const VERTICAL_SLACK_PX = 1

const ZOOM_STEPS_PER_PX = 0.05
const MAX_STEPS_PER_MOVE = 4

/** Returns the zone under a point. The corner belongs to the price axis. */
export function zoneAt({ width, height, padding }: ViewportConfig, { x, y }: Point, timeAxisPx: number): ChartZone {
  if (x >= width - padding.right) return 'priceAxis'
  return y >= height - timeAxisPx ? 'timeAxis' : 'body'
}

/** Returns the drag that a press in this zone begins. */
export function dragView(context: ChartContext, zone: ChartZone, start: Point, pan: { vertical: boolean }): Gesture {
  if (zone === 'priceAxis') return new PriceAxisDrag(context, start)
  return zone === 'timeAxis' ? new TimeAxisDrag(context, start) : new PanDrag(context, start, pan)
}

/**
 * A double click on the time axis scrolls to the latest bar. Elsewhere it resets the view, unless the host handles it.
 */
export function doubleClickZone({ interaction, host }: ChartContext, zone: ChartZone): void {
  if (zone === 'timeAxis') interaction.scrollToLatest()
  else if (zone === 'priceAxis' || !host.onChartBodyDoubleClick?.()) interaction.resetView()
}

/** Returns the steps of the viewport's `zoom` that widen the candles by this factor. */
export function zoomStepsFor(factor: number): number {
  return Math.log(factor) / Math.log(WINDOW_OPTIONS.zoomStepFactor)
}

/**
 * A drag that moves the view. While it runs, its flag in the context makes heavy work wait. Its end is reported
 * through `onPanEnd`.
 */
abstract class ViewDrag extends Gesture {
  constructor(context: ChartContext, flag: DragFlag) {
    super(context)
    context[flag] = true
    this.own(() => {
      context[flag] = false
      if (!context._destroyed) context.dataManager.flushPendingTicks()
      context.redraw()
    })
  }

  protected override onRelease(): void {
    this.context.host.onPanEnd?.()
  }

  protected override onCancel(): void {
    stopCoasting(this.context)
    this.context.host.onPanEnd?.()
  }
}

/**
 * Pans the bars, and lets them coast after the release. With `vertical` it also moves a price range that the user has
 * set by hand.
 */
class PanDrag extends ViewDrag {
  readonly cursor = 'grabbing'
  override readonly carriesCrosshair = true
  private readonly last: Point

  constructor(
    context: ChartContext,
    start: Point,
    private readonly options: { vertical: boolean },
  ) {
    super(context, 'isDragging')
    this.last = { x: start.x, y: start.y }
  }

  move({ x, y }: Point): void {
    const { last } = this
    const { viewport, interaction } = this.context
    const version = viewport.getVersion()
    viewport.pan(x - last.x)
    viewport.recordPanVelocity(x - last.x)
    last.x = x
    if (Math.abs(y - last.y) > VERTICAL_SLACK_PX) {
      if (this.options.vertical && !viewport.getAutoScale()) viewport.panVertical(y - last.y)
      last.y = y
    }
    if (viewport.getVersion() !== version) interaction.showViewChange()
    // A pull against the oldest bar moves nothing, but shows that the user wants earlier bars.
    else interaction.ensureEarlierHistory()
  }

  protected override onRelease(): void {
    onPanEndWithInertia(this.context)
  }
}

class PriceAxisDrag extends ViewDrag {
  readonly cursor = 'ns-resize'
  private lastY: number

  constructor(context: ChartContext, start: Point) {
    super(context, 'isPriceAxisDragging')
    this.lastY = start.y
  }

  move({ y }: Point): void {
    // A zoom by zero must be skipped, because it would still switch the automatic range off.
    if (y === this.lastY) return
    this.context.viewport.zoomPrice(y - this.lastY)
    this.lastY = y
    this.context.redraw()
  }
}

class TimeAxisDrag extends ViewDrag {
  readonly cursor = 'ew-resize'
  override readonly carriesCrosshair = true
  private lastX: number

  constructor(context: ChartContext, start: Point) {
    super(context, 'isTimeAxisDragging')
    this.lastX = start.x
  }

  move({ x }: Point): void {
    const steps = clamp((x - this.lastX) * ZOOM_STEPS_PER_PX, -MAX_STEPS_PER_MOVE, MAX_STEPS_PER_MOVE)
    this.lastX = x
    this.context.viewport.zoom(steps, x)
    this.context.interaction.showViewChange()
  }
}

/** The coast starts before the host is told, so that a host which then moves the chart stops it. */
function onPanEndWithInertia(context: ChartContext): void {
  const { viewport, interaction } = context

  function showStep(): void {
    if (!viewport.isInertiaActive()) viewport.finishPanning()
    interaction.showViewChange()
  }

  viewport.startInertia(() => {
    showStep()
    context.renderPipeline.drawDueFrame()
  })
  showStep()
  context.host.onPanEnd?.()
}
