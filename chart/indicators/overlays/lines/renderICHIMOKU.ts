/*
 * Draws the five Ichimoku lines over the candles and the cloud between the two senkou spans under
 * them. Both steps need every series but chikou, and paint nothing otherwise. The spans run past
 * the last bar in view by the displacement, and chikou's range is cut for a replay; each reach is
 * a copy of the pane with another `endIndex`.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import { clippedEnd } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { isLineVisible, penAt } from '#chart/indicators/strokes/Pen.ts'
import { projectSeries } from '#chart/indicators/strokes/projectSeries.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { fillBetween } from './fillBetween.ts'
import { trendRuns } from './trendRuns.ts'

const DEFAULT_DISPLACEMENT = 26
const CLOUD_ALPHA = 0.08

const LINES = {
  tenkan: { position: 0, color: '#5b5ef4' },
  kijun: { position: 1, color: RED },
  senkouA: { position: 2, color: GREEN },
  senkouB: { position: 3, color: '#ff9800' },
  chikou: { position: 4, color: '#9c27b0' },
}

type Line = keyof typeof LINES

/** The series arrive shifted. The displacement only says how far each may be followed. */
export function renderICHIMOKU(pane: PricePane, overlay: Overlay): void {
  const { values, config } = overlay
  if (!isComplete(overlay)) return
  const ahead = reachAhead(pane, overlay)
  const stroke = (line: Line, reach: PricePane) => {
    const prices = values[line]
    const { position } = LINES[line]
    if (prices && isLineVisible(config, position))
      strokeSeries(pane.ctx, prices, penAt(config, position, { color: colorOf(overlay, line) }), reach)
  }
  // The spans are stroked first, so the other lines lie over them.
  stroke('senkouA', ahead)
  stroke('senkouB', ahead)
  stroke('tenkan', pane)
  stroke('kijun', pane)
  stroke('chikou', reachBehind(pane, overlay))
}

export function fillIchimokuCloud(pane: PricePane, overlay: Overlay): void {
  if (!isComplete(overlay)) return
  const { ctx } = pane
  const spanA = overlay.values.senkouA!
  const spanB = overlay.values.senkouB!
  const ahead = reachAhead(pane, overlay)
  // Null marks a bar at which a span is missing. Equal spans count as up.
  const isUpAt = (i: number) => (Number.isNaN(spanA[i]! + spanB[i]!) ? null : spanA[i]! >= spanB[i]!)
  // The edges must be projected with the same reach that `fillBetween` gets, because it counts
  // their entries from that pane's `startIndex`.
  const edgeA = projectSeries(spanA, ahead)
  const edgeB = projectSeries(spanB, ahead)
  // An alpha of 1 replaces the colour's own, which would otherwise be multiplied with the cloud's:
  // 0.8 × 0.08 is only 0.064.
  const upFill = withAlpha(colorOf(overlay, 'senkouA'), 1)
  const downFill = withAlpha(colorOf(overlay, 'senkouB'), 1)
  // The alpha is set on the surface and not in the colour, so that a named colour is translucent too.
  ctx.globalAlpha = CLOUD_ALPHA
  // Joined runs meet where the trend turns; otherwise the cloud would have a gap between the two
  // bars.
  for (const run of trendRuns(ahead, isUpAt, { joined: true })) {
    ctx.fillStyle = run.isUp ? upFill : downFill
    fillBetween(ahead, edgeA, edgeB, run)
  }
}

function isComplete({ values: { tenkan, kijun, senkouA, senkouB } }: Overlay): boolean {
  return Boolean(tenkan && kijun && senkouA && senkouB)
}

function colorOf({ colors }: Overlay, line: Line): string {
  return colors[LINES[line].position] || LINES[line].color
}

function displacementOf({ values }: Overlay): number {
  // A displacement that is missing or 0 gives the default.
  return valueAt(values.displacement, 0) || DEFAULT_DISPLACEMENT
}

function reachAhead(pane: PricePane, overlay: Overlay): PricePane {
  // Nothing is followed beyond the plot's right edge: with bar 299 last in view and a displacement
  // of 26, the end is 325, or 310 if the plot stops there.
  const lastSlot = pane.viewport.xToIndex(pane.plot.x + pane.plot.width)
  return { ...pane, endIndex: Math.min(pane.endIndex + displacementOf(overlay), lastSlot) }
}

/** The lagging line shows later closes, so in a replay it must end early enough not to reveal the future. */
function reachBehind(pane: PricePane, overlay: Overlay): PricePane {
  const displacement = displacementOf(overlay)
  // The limit applies to the bar that a close comes from, not the bar it is drawn at. With a view
  // ending at 250, a clip at 275 and a displacement of 26, 276 is cut to 275 and the line ends at
  // 249.
  return { ...pane, endIndex: clippedEnd(pane.endIndex + displacement, pane.viewport.getClipIndex()) - displacement }
}
