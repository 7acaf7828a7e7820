/*
 * Draws overlays that are nothing but lines, each stroked over the bars in view with a pen made
 * from the instance's config. Colours, pens and visibility go by a series' place in `values`.
 */
import { isPriceSeries } from '#chart/indicators/catalogue/isPriceSeries.ts'
import { cycledColor, type Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { isLineVisible, penAt } from '#chart/indicators/strokes/Pen.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { MOVING_AVERAGE_OVERLAY_TYPES } from '#chart/indicators/value-tags/valueTagRoom.ts'

const COLOR = '#f57c00'
const WIDTH_PX = 1.5

/** A line for each series that holds prices. */
export function renderPlainLines(pane: PricePane, overlay: Overlay): void {
  const { type, values, config } = overlay
  Object.entries(values).forEach(([name, series], position) => {
    // The position also counts series that are skipped here, so hiding one does not shift the
    // colours of those after it.
    if (!isLineVisible(config, position) || !isPriceSeries(type, name)) return
    const color = cycledColor(overlay, position)
    strokeSeries(pane.ctx, series, penAt(config, position, { color }), pane)
    // Moving averages get no tag. A hidden line gets none either, since it has already returned
    // above.
    if (!MOVING_AVERAGE_OVERLAY_TYPES.has(type)) pane.tagLastValue(series, color)
  })
}

/** Draws the BBI line. The instance cannot hide it, since it is the only one. */
export function renderBBI(pane: PricePane, { values: { bbi }, colors, config }: Overlay): void {
  if (!bbi) return
  const color = colors[0] || COLOR
  strokeSeries(pane.ctx, bbi, penAt(config, 0, { color, width: WIDTH_PX }), pane)
  pane.tagLastValue(bbi, color)
}
