import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { finishPath } from '#chart/engine/input/drawings/drawingPointer.ts'
import { doubleClickZone, zoneAt } from '#chart/engine/input/gestures/viewGestures.ts'
import { pressLegend } from '#chart/engine/input/targets/legend.ts'
import {
  handleAnnotationClick,
  handleBarMarkClick,
  handleChanLunClick,
  isOnClosableHighlight,
} from '#chart/engine/input/targets/marks.ts'
import { activateSubPanelButton } from '#chart/engine/input/targets/panels.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { TOUCH_OPTIONS } from './options.ts'
import type { TouchCrosshair } from './TouchCrosshair.ts'

/** Hands a tap to whatever lies under it. Two quick taps that hit nothing make a double tap. */
export class Taps {
  private lastTap: { point: Point; atMs: number } | undefined

  constructor(
    private readonly context: ChartContext,
    private readonly crosshair: TouchCrosshair,
  ) {}

  tap(point: Point): void {
    const { context, lastTap } = this
    this.lastTap = undefined
    if (activateSubPanelButton(context, point)) return
    if (this.crosshair.isPinned) return this.crosshair.dismiss()
    if (tapLegend(context, point) || handleBarMarkClick(context, point)) return
    if (isOnClosableHighlight(context, point, 'finger')) return context.host.onHighlightClose?.()
    if (handleAnnotationClick(context, point) || handleChanLunClick(context, point)) return
    context.drawingManager?.selectDrawing(null)

    if (this.isSecond(point, lastTap)) doubleTap(context, point)
  }

  /**
   * With a drawing tool selected, a touch places a point and is not a tap. Returns true for the second of two quick
   * touches, which ends a path.
   */
  endsPath(point: Point): boolean {
    const { context, lastTap } = this
    if (context.drawingManager?.getCurrentTool() !== 'path') return false
    this.lastTap = undefined
    return this.isSecond(point, lastTap) && finishPath(context)
  }

  /** Returns whether this tap completes a double tap. If not, it is remembered as a first tap. */
  private isSecond(point: Point, lastTap: Taps['lastTap']): boolean {
    const atMs = this.context.clock.now()
    const { doubleTapMs, doubleTapPx } = TOUCH_OPTIONS
    if (lastTap && atMs - lastTap.atMs <= doubleTapMs && distance(point, lastTap.point) <= doubleTapPx) return true
    this.lastTap = { point, atMs }
    return false
  }
}

function tapLegend(context: ChartContext, point: Point): boolean {
  const taken = pressLegend(context, point)
  if (typeof taken === 'object') taken.release()
  return !!taken
}

/** Handles a double tap. On the price axis it toggles the automatic range. */
function doubleTap(context: ChartContext, point: Point): void {
  const zone = zoneAt(context.viewport.getConfig(), point, timeAxisHeight(context.mobile))
  if (zone === 'priceAxis') context.interaction.togglePriceAutoScale()
  else doubleClickZone(context, zone)
}
