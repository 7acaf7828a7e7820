/*
 * Turns the vertical travel of a drag into a zoom of the price range, passing on the pixels since
 * the last move that changed y. Sideways travel has no effect.
 */
import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import { ViewDrag } from './ViewDrag.ts'

export class PriceAxisDrag extends ViewDrag {
  readonly cursor = 'ns-resize'
  private lastY: number

  constructor(context: ChartContext, start: Point) {
    super(context, 'isPriceAxisDragging')
    this.lastY = start.y
  }

  move({ y }: Point): void {
    // Even a zoom by nothing would switch the automatic range off.
    if (y === this.lastY) return
    this.context.viewport.zoomPrice(y - this.lastY)
    this.lastY = y
    this.context.redraw()
  }
}
