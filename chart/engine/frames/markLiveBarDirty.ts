import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { timeAxisHeight } from './layout/panelSizes.ts'

/** CSS px, for the joins of a line and the dot at its end. */
const STROKE_MARGIN_PX = 6

/** Marks all that the last bar can touch: from the bar before it, where lines set out, through the panels and the price axis. */
export function markLiveBarDirty({ viewport, dirtyTracker, mobile }: ChartContext): void {
  const { width, height } = viewport.getConfig()
  const x = viewport.indexToX(viewport.getAllCandles().length - 2) - STROKE_MARGIN_PX
  dirtyTracker.markDirty({ x, y: 0, width: width - x, height: height - timeAxisHeight(mobile), source: 'price_update' })
}
