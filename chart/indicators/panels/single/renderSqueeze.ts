/*
 * Draws momentum as bars about a centre line, then a row of state dots across the middle of the
 * panel. The momentum in view sets the scale, and without a span from it neither bars nor dots
 * appear. The dots come after the bars and so lie over them, in two passes that fill one colour
 * each.
 */
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { histogramColors, inkPair, isGrowing, reader } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawCentred } from '#chart/indicators/panels/primitives/drawCentred.ts'
import { fillPath } from '#chart/indicators/panels/primitives/Ink.ts'
import { centredRange } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'

const WEAK_ALPHA = 0.6
const MIN_DOT_RADIUS = 2
const DOT_RADIUS_PER_CANDLE_WIDTH = 0.25

/** Momentum as bars, and on the zero line a dot for each bar that tells whether the squeeze is on. */
export function renderSqueeze(panel: Panel, { dotColor }: { dotColor: string }): void {
  const { momentum } = panel.values
  const span = centredRange([momentum], panel.range)
  if (!span) return
  const valueOf = reader(momentum)
  const strong = inkPair(histogramColors(panel))
  const weak = inkPair(histogramColors(panel), { alpha: WEAK_ALPHA })
  // The previous bar decides between strong and weak ink, the sign between the two inks of that
  // pair: -2 takes entry 1, while 0 counts as positive and takes entry 0.
  const inkOf = (value: number, index: number) =>
    (isGrowing(value, valueOf(index - 1)) ? strong : weak)[value >= 0 ? 0 : 1]
  drawCentred(panel, { span, bars: [{ valueOf, inkOf }] })
  drawDots(panel, panel.palette.neutral, (state) => state !== 1)
  drawDots(panel, panel.style.subColor(2, dotColor), (state) => state === 1)
}

function drawDots(panel: Panel, color: string, isWanted: (state: number) => boolean): void {
  const { ctx, metrics, range, xOf } = panel
  // At a candle width of 6 a quarter is 1.5, so the minimum of 2 holds; at 20 the radius is 5.
  const radius = Math.max(MIN_DOT_RADIUS, panel.candleWidth * DOT_RADIUS_PER_CANDLE_WIDTH)
  const y = metrics.edgeY(panel.top + panel.height / 2)
  const { bodyDev } = barDeviceWidths(metrics, panel.candleWidth)
  ctx.beginPath()
  for (let i = range.startIndex; i <= range.endIndex; i++) {
    const state = valueAt(panel.values.sqzOn, i)
    // NaN has to be dropped first, since it also differs from 1 and would pass as a neutral dot.
    if (Number.isNaN(state) || !isWanted(state)) continue
    const x = metrics.lineX(xOf(i), bodyDev)
    // Without this move, `arc` would run a line from the previous dot into this one.
    ctx.moveTo(x + radius, y)
    ctx.arc(x, y, radius, 0, 2 * Math.PI)
  }
  fillPath(ctx, { color })
}
