import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** CSS px at the chart's bottom in which the mouse takes hold of the time axis, in either layout. */
export const TIME_AXIS_DRAG_HEIGHT = 30

export type ChartZone = 'priceAxis' | 'timeAxis' | 'body'

/** The corner belongs to the price axis. */
export function zoneAt({ width, height, padding }: ViewportConfig, { x, y }: Point, timeAxisPx: number): ChartZone {
  if (x >= width - padding.right) return 'priceAxis'
  return y >= height - timeAxisPx ? 'timeAxis' : 'body'
}
