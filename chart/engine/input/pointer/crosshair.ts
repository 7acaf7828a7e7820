import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import { hasDrawingTool } from '#chart/engine/input/drawings/DrawingInput.ts'
import { rebuildPointAt, type ChartPoint } from '#chart/engine/input/snap/ChartPoint.ts'
import { derivedSlotsOf, hoveredElementAt } from '#chart/engine/series/derived/derivedAxis.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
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

/**
 * Shows the crosshair of a linked chart at a time, or takes it away. `onMouseMove` does not tell of it, or linked charts
 * would update each other for ever.
 */
export function setExternalCrosshair(context: ChartContext, time: number | null): void {
  const before = context.mousePosition
  context.mousePosition = time === null ? null : externalPosition(context, time)
  if (context.mousePosition?.index !== before?.index) context.host.onLinkedCrosshairMove?.()
}

/**
 * Runs between a frame's main canvas and its overlay. When a coast, a new bar or a key has moved the bars under a
 * resting pointer, the crosshair stays in place and reads what lies there now.
 */
export function rereadCrosshair(context: ChartContext): void {
  const { mousePosition: position, viewport } = context
  if (!position || context.isPriceAxisDragging) return
  if (position.isExternal) return setExternalCrosshair(context, position.time)
  const point = rebuildPointAt(viewport, position.x, position.y)
  const { index, time } = barUnder(context, point)
  const hasPriceMoved = Math.abs(viewport.priceToY(position.price) - position.y) > SAME_PLACE_PX
  if (hasPriceMoved || index !== position.index || !Object.is(time, position.time)) storeAndReport(context, point)
}

function storeAndReport(context: ChartContext, point: ChartPoint | null): void {
  const { drawingManager: drawings } = context
  context.isDrawing = hasDrawingTool(drawings) || !!drawings?.isDragging()
  context.mousePosition = point && {
    x: point.x,
    y: point.y,
    price: point.price,
    ...barUnder(context, point),
    inPricePane: point.y >= 0 && point.y <= mainPaneBottom(context.viewport.getConfig()),
  }
  context.host.onMouseMove?.(context.mousePosition)
}

/** On a chart type whose elements have slots of their own, the bar is the one that completed the element there. */
function barUnder(context: ChartContext, { x, index, time }: ChartPoint): Pick<MousePosition, 'index' | 'time'> {
  if (!derivedSlotsOf(context)) return { index, time }
  const element = hoveredElementAt(context, x)
  return { index: element?.index ?? index, time: element?.time ?? NaN }
}

/**
 * Returns a place on the close of the bar nearest to `time`, or of the last element that this bar or an earlier one ends.
 * Bars that a replay hides don't count, since the crosshair would tell their prices.
 */
function externalPosition(context: ChartContext, time: number): MousePosition | null {
  const { viewport } = context
  const bars = viewport.getAllCandles()
  if (bars.length === 0) return null
  const nearest = clamp(viewport.timeToIndex(time), 0, Math.max(0, lastKnownIndex(viewport)))
  const slots = derivedSlotsOf(context)
  // The elements in view end with the last visible bar. A later bar may have completed one that is out of view.
  const isInView = nearest <= viewport.getVisibleRange().end
  const slot = isInView ? slots?.findLast(({ bar }) => bar.sourceIndex <= nearest) : undefined
  const index = slot?.bar.sourceIndex ?? nearest
  const price = slot?.bar.close ?? bars.close[index]!
  // An element that is out of view has no slot.
  const x = slots ? (slot?.x ?? -Infinity) : viewport.indexToX(index)
  return { x, y: viewport.priceToY(price), index, time: bars.time[index]!, price, inPricePane: true, isExternal: true }
}
