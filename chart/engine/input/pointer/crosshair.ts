import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import { rebuildPointAt, type ChartPoint } from '#chart/engine/input/snap/ChartPoint.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** A tolerance for the rounding error of converting a price to px and back, which would spoil a snapped price. */
const SAME_PLACE_PX = 1e-6

/** Moves the crosshair, or takes it away, and tells the host. */
export function setMousePosition(context: ChartContext, point: ChartPoint | null): void {
  if (!point && !context.mousePosition) return
  context.render('overlay')
  storeAndReport(context, point)
}

/** Does nothing in the phone layout, where only a finger moves the crosshair. */
export function moveMouseCrosshair(context: ChartContext, point: ChartPoint | null): void {
  if (!context.mobile) setMousePosition(context, point)
}

/** Returns a crosshair position on the close of the bar nearest to `time`, or null without bars. */
export function externalPosition(viewport: ReadonlyViewport, time: number): MousePosition | null {
  const bars = viewport.getAllCandles()
  if (bars.length === 0) return null
  const index = clamp(viewport.timeToIndex(time), 0, bars.length - 1)
  const price = bars.close[index]!
  const [x, y] = [viewport.indexToX(index), viewport.priceToY(price)]
  return { x, y, index, time: bars.time[index]!, price, inPricePane: true, isExternal: true }
}

/**
 * Runs between a frame's main canvas and its overlay. When a coast, a new bar or a key has moved the bars under a
 * resting pointer, the crosshair stays in place and reads what lies there now.
 */
export function rereadCrosshair(context: ChartContext): void {
  const { mousePosition: position, viewport } = context
  if (!position || context.isPriceAxisDragging) return
  if (position.isExternal) {
    context.mousePosition = externalPosition(viewport, position.time)
    return
  }
  const point = rebuildPointAt(viewport, position.x, position.y)
  const hasPriceMoved = Math.abs(viewport.priceToY(position.price) - position.y) > SAME_PLACE_PX
  if (hasPriceMoved || point.index !== position.index || !Object.is(point.time, position.time))
    storeAndReport(context, point)
}

function storeAndReport(context: ChartContext, point: ChartPoint | null): void {
  context.mousePosition = point && {
    x: point.x,
    y: point.y,
    index: point.index,
    time: point.time,
    price: point.price,
    inPricePane: point.y >= 0 && point.y <= mainPaneBottom(context.viewport.getConfig()),
  }
  context.host.onMouseMove?.(context.mousePosition)
}
