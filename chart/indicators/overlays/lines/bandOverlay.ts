/*
 * Makes the fill and line painters for overlays whose series enclose a band. Neither paints
 * anything unless both the upper and the lower series have values. Colours and pens go by a
 * series' place in `values`, while the tags run from upper to lower. The fill works on projected
 * edges and is split along the middle line only when that line leaves the band.
 */
import { cycledColor, type Overlay, type OverlayLook } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { isLineVisible, penAt, type Pen } from '#chart/indicators/strokes/Pen.ts'
import { projectSeries } from '#chart/indicators/strokes/projectSeries.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { fillBetween } from './fillBetween.ts'

const FILL_ALPHA = 0.08
const FILL_FOR_UNREADABLE_COLOR = '#2962ff'
const EDGE_WIDTH_PX = 1.2
const MIDDLE_WIDTH_PX = 1.5

/** The names of the series that make up a band. */
interface BandKeys {
  upper: string
  middle?: string
  lower: string
}

/** A faint fill between two series, a line for every series, and the tags UB, MB and LB. */
export function bandOverlay(keys: BandKeys): OverlayLook {
  const hasEdges = ({ values }: Overlay) => values[keys.upper]?.length && values[keys.lower]?.length
  return {
    fill: (pane, overlay) => hasEdges(overlay) && fillBand(pane, overlay, keys),
    draw: (pane, overlay) => hasEdges(overlay) && drawLines(pane, overlay, keys),
  }
}

function drawLines(pane: PricePane, overlay: Overlay, keys: BandKeys): void {
  const { values, config } = overlay
  const names = Object.keys(values)
  names.forEach((name, position) => {
    if (!isLineVisible(config, position)) return
    strokeSeries(pane.ctx, values[name]!, bandPen(overlay, position, name === keys.middle), pane)
  })
  // `indexOf` finds the series' place in `values` again, so that a tag has its line's colour.
  for (const [label, name] of Object.entries({ UB: keys.upper, MB: keys.middle, LB: keys.lower })) {
    if (name && values[name]) pane.tagLastValue(values[name], cycledColor(overlay, names.indexOf(name)), label)
  }
}

function fillBand(pane: PricePane, overlay: Overlay, keys: BandKeys): void {
  const { values } = overlay
  const color = cycledColor(overlay, 0)
  const upper = projectSeries(values[keys.upper]!, pane)
  const lower = projectSeries(values[keys.lower]!, pane)
  const middlePrices = keys.middle && values[keys.middle]
  // A colour that cannot be parsed is replaced, because the fill has to stay faint whatever the
  // line's colour is.
  pane.ctx.fillStyle = withAlpha(parseRgba(color) ? color : FILL_FOR_UNREADABLE_COLOR, FILL_ALPHA)
  if (!middlePrices) return fillBetween(pane, upper, lower)

  const middle = projectSeries(middlePrices, pane)
  let leavesBand = false
  for (let k = 0; k < middle.length; k++) {
    const halfway = (upper[k]! + lower[k]!) / 2
    // `fillBetween` passes over a bar at which either edge is missing, so a missing middle value
    // becomes the halfway point and the bar stays in both halves.
    if (Number.isNaN(middle[k]! + halfway)) middle[k] = halfway
    // The product is positive only outside the edges: with edges at y 100 and 200, a middle at 150
    // gives 50 × −50, and one at 220 gives 120 × 20.
    leavesBand ||= (middle[k]! - upper[k]!) * (middle[k]! - lower[k]!) > 0
  }
  // Two halves have twice the edges to paint. Only a middle line outside the band needs them.
  if (!leavesBand) return fillBetween(pane, upper, lower)
  fillBetween(pane, upper, middle)
  fillBetween(pane, middle, lower)
}

function bandPen(overlay: Overlay, position: number, isMiddle: boolean): Pen {
  const { color, width, style } = penAt(overlay.config, position, { color: cycledColor(overlay, position) })
  if (!isMiddle) return { color, width: width ?? EDGE_WIDTH_PX, style }
  // Without a style of its own, the middle line turns solid as soon as a width is configured.
  return { color, width: width ?? MIDDLE_WIDTH_PX, style: style ?? (width === undefined ? 'dashed' : 'solid') }
}
