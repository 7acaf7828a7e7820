/*
 * Renders two panels whose scale is centred, so that bars can rise or fall from the middle. One
 * pairs momentum bars with two passes of state dots; the other layers bands, three sets of bars
 * and a trend line on one shared scale. Both work out a span from the visible values first and
 * draw nothing without it. The order of the drawing calls is the order of the layers, so moving a
 * call changes what covers what.
 */
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import {
  barsInOneInk,
  histogramColors,
  inkPair,
  isGrowing,
  reader,
} from '#chart/indicators/panels/primitives/barRules.ts'
import { drawBars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawCentred } from '#chart/indicators/panels/primitives/drawCentred.ts'
import { fillPath } from '#chart/indicators/panels/primitives/Ink.ts'
import { drawZeroLine } from '#chart/indicators/panels/primitives/levels.ts'
import { renderIndicatorLine } from '#chart/indicators/panels/primitives/lines.ts'
import { centredRange } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

const WEAK_ALPHA = 0.6
const MIN_DOT_RADIUS = 2
const DOT_RADIUS_PER_CANDLE_WIDTH = 0.25

const HEADROOM = 1.15
const BAND_PEN = { color: 'rgba(99, 102, 241, 0.4)', style: 'dashed' }
const QUIET_INK = { color: '#94a3b8', alpha: 0.35 }
const SIGNAL_ALPHA = 0.95
const TREND_WIDTH = 1.5
/** Every new instance starts with this colour, so finding it means that the user has not chosen one. */
const DEFAULT_TREND_COLOR = '#ffffff'

/** Momentum as bars, and on the zero line a dot for each bar that tells whether the squeeze is on. */
export function renderSqueeze(panel: Panel, { dotColor }: { dotColor: string }): void {
  const { momentum } = panel.values
  const span = centredRange([momentum], panel.range)
  // The dots are left out as well when momentum gives no span, even if there are states to show.
  if (!span) return
  const valueOf = reader(momentum)
  const strong = inkPair(histogramColors(panel))
  const weak = inkPair(histogramColors(panel), { alpha: WEAK_ALPHA })
  // The first index compares with the bar before, the second goes by sign. A value of -3 takes the
  // second ink of its pair, strong or weak.
  const inkOf = (value: number, index: number) =>
    (isGrowing(value, valueOf(index - 1)) ? strong : weak)[value >= 0 ? 0 : 1]
  drawCentred(panel, { span, bars: [{ valueOf, inkOf }] })
  // The two tests exclude each other, so a bar gets one dot at most. Splitting by colour lets each
  // pass fill its dots as a single path.
  drawDots(panel, panel.palette.neutral, (state) => state !== 1)
  drawDots(panel, panel.style.subColor(2, dotColor), (state) => state === 1)
}

function drawDots(panel: Panel, color: string, isWanted: (state: number) => boolean): void {
  const { ctx, metrics, range, xOf } = panel
  // The quarter passes the minimum of 2 once candles are wider than 8: width 12 gives a radius of
  // 3.
  const radius = Math.max(MIN_DOT_RADIUS, panel.candleWidth * DOT_RADIUS_PER_CANDLE_WIDTH)
  const y = metrics.edgeY(panel.top + panel.height / 2)
  const { bodyDev } = barDeviceWidths(metrics, panel.candleWidth)
  ctx.beginPath()
  for (let i = range.startIndex; i <= range.endIndex; i++) {
    const state = valueAt(panel.values.sqzOn, i)
    // A bar without a state must be skipped here, because NaN !== 1 holds and the neutral pass
    // would accept it.
    if (Number.isNaN(state) || !isWanted(state)) continue
    const x = metrics.lineX(xOf(i), bodyDev)
    // Starts a new subpath at the point where the arc begins, which keeps neighbouring dots
    // unconnected.
    ctx.moveTo(x + radius, y)
    ctx.arc(x, y, radius, 0, 2 * Math.PI)
  }
  fillPath(ctx, { color })
}

/** `lineColor` is one that stands out on the theme. */
export function renderQQEMod(panel: Panel, { lineColor }: { lineColor: string }): void {
  const { style, range } = panel
  const { secondaryTrend, secondaryHist, upSignal, downSignal, bbUpper, bbLower } = panel.values
  // All six series share this span, so bands, bars and trend can be read against each other.
  const span = centredRange([secondaryTrend, secondaryHist, upSignal, downSignal, bbUpper, bbLower], range, HEADROOM)
  if (!secondaryTrend || !span) return
  const yOf = scaleOn(panel, span)

  // The zero line and the bands go down first and end up behind the bars.
  drawZeroLine(panel, yOf(0))
  for (const values of [bbUpper, bbLower]) renderIndicatorLine(panel, { values, pen: BAND_PEN }, yOf)
  const barSets = [
    barsInOneInk(reader(secondaryHist), QUIET_INK),
    barsInOneInk(reader(upSignal), { color: style.subColorExplicit(1, EDITION_UP_COLOR), alpha: SIGNAL_ALPHA }),
    barsInOneInk(reader(downSignal), { color: style.subColorExplicit(2, EDITION_DOWN_COLOR), alpha: SIGNAL_ALPHA }),
  ]
  // The quiet histogram is drawn before the signals. Where both have a bar, the nearly opaque
  // signal colour lies on top of the faint grey.
  for (const bars of barSets) drawBars(panel, bars, yOf)

  const chosen = style.subColorExplicit(0, lineColor)
  // The comparison ignores case: a stored `#FFFFFF` is replaced by `lineColor`, while `#FF0000` is
  // kept as it is.
  const color = chosen.toLowerCase() === DEFAULT_TREND_COLOR ? lineColor : chosen
  renderIndicatorLine(panel, { values: secondaryTrend, pen: { color, width: TREND_WIDTH } }, yOf)
}
