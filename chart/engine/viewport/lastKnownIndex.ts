import type { ReadonlyViewport } from './ReadonlyViewport.ts'
import { clippedEnd } from './VisibleRangeCache.ts'

/** The last bar that the user may know of: a replay hides the later ones. −1 without bars. */
export function lastKnownIndex(viewport: ReadonlyViewport): number {
  return clippedEnd(viewport.getAllCandles().length - 1, viewport.getClipIndex())
}
