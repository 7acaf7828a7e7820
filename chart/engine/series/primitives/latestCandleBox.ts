import type { Rect } from '#chart/engine/frames/Surface.ts'
import { clippedEnd, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { wickEnds } from './barGeometry.ts'

/** Returns the box of the latest candle from high to low, while it is in view. Labels must not cover it. */
export function latestCandleBox(viewport: ReadonlyViewport): Rect | undefined {
  const { candles, start, end } = viewport.getVisibleRange()
  if (end < start || end !== clippedEnd(candles.length - 1, viewport.getClipIndex())) return undefined
  const [top, bottom] = wickEnds(viewport.priceToY(candles.high[end]!), viewport.priceToY(candles.low[end]!))
  const width = viewport.getCandleWidth()
  return { x: viewport.indexToX(end) - width / 2, y: top, width, height: bottom - top }
}
