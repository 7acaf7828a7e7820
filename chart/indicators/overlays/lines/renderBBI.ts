/*
 * Strokes the BBI series in the overlay's first colour and tags its last value in view, or draws
 * nothing when the series is missing.
 */
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { penAt } from '#chart/indicators/strokes/Pen.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'

const COLOR = '#f57c00'
const WIDTH_PX = 1.5

/** Its only line cannot be hidden. */
export function renderBBI(pane: PricePane, { values: { bbi }, colors, config }: Overlay): void {
  if (!bbi) return
  // Line and tag share this colour.
  const color = colors[0] || COLOR
  strokeSeries(pane.ctx, bbi, penAt(config, 0, { color, width: WIDTH_PX }), pane)
  pane.tagLastValue(bbi, color)
}
