import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { Rect } from './Surface.ts'

/** Returns the lower edge of the price pane. */
export function mainPaneBottom({ height, padding }: ViewportConfig): number {
  return height - padding.bottom
}

/** Returns the plot from its top down to `bottomY`. Always a rectangle inside the canvas, however small the chart. */
export function getPlotClipRect(config: ViewportConfig, bottomY = mainPaneBottom(config)): Rect {
  const width = usable(config.width)
  const height = usable(config.height)
  const top = Math.min(usable(config.padding.top), height)
  const left = Math.min(usable(config.padding.left), width)
  const right = Math.max(left, width - usable(config.padding.right))
  const bottom = clamp(usable(bottomY), top, height)
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** Returns the place in the plot that is nearest to the point. */
export function keepInPlot<Place extends Point>(config: ViewportConfig, point: Place): Place {
  const { x, y, width, height } = getPlotClipRect(config)
  return { ...point, x: clamp(point.x, x, x + width), y: clamp(point.y, y, y + height) }
}

/** Where the chart has written a label in this frame. */
export interface LabelBox extends Rect {
  /** It is the price at the highest or lowest bar in view. */
  isExtreme?: true
}

/**
 * Returns the figures that no drawing's text may cover: the prices at the highest and lowest bar, and the value tags of the
 * indicators, which are those labels that end at the plot's right edge.
 */
export function figuresAmong(labelBoxes: readonly LabelBox[], plot: Rect): Rect[] {
  return labelBoxes.filter(({ x, width, isExtreme }) => isExtreme || Math.abs(x + width - plot.x - plot.width) < 1)
}

function usable(lengthPx: number): number {
  return Number.isFinite(lengthPx) ? Math.max(0, lengthPx) : 0
}
