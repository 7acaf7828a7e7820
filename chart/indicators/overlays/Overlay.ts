import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { PricePane } from './PricePane.ts'

/** The colours for an overlay that has none of its own. */
export const DEFAULT_OVERLAY_COLORS: readonly string[] = ['#5b5ef4', '#ff6d00', '#e91e63', '#00bcd4', '#9c27b0']

/** One indicator to draw. A series' position in `values` is its position in the colours and in the style's lists. */
export interface Overlay extends IndicatorResult {
  colors: readonly string[]
  config: IndicatorConfig | undefined
}

/** Draws nothing when a series that it needs is missing. The surface's state is restored after it. */
type OverlayHandler = (pane: PricePane, overlay: Overlay) => void

export interface OverlayLook {
  /** Draws what lies under the candles. */
  fill?: OverlayHandler
  /** Draws what lies over the candles. */
  draw: OverlayHandler
}

/** Returns a line's colour. When there are more lines than colours, the colours repeat. */
export function cycledColor({ colors }: Overlay, position: number): string {
  return colors[position % colors.length] || DEFAULT_OVERLAY_COLORS[position % DEFAULT_OVERLAY_COLORS.length]!
}
