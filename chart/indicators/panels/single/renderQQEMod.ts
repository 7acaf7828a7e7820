/*
 * Draws layers on one zero-centred scale, from back to front: zero line, dashed bands, three sets
 * of bars, trend line. It calls the primitives itself instead of `drawCentred`, which would put
 * the bands over the bars and the zero line on top.
 */
import { scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { barsInOneInk, reader } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawBars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawZeroLine } from '#chart/indicators/panels/primitives/levels.ts'
import { renderIndicatorLine } from '#chart/indicators/panels/primitives/lines.ts'
import { centredRange } from '#chart/indicators/strokes/scales/panelScales.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

const HEADROOM = 1.15
const BAND_PEN = { color: 'rgba(99, 102, 241, 0.4)', style: 'dashed' }
const QUIET_INK = { color: '#94a3b8', alpha: 0.35 }
const SIGNAL_ALPHA = 0.95
const TREND_WIDTH = 1.5
/** Every instance starts with a copy of this, so it is nobody's choice. */
const DEFAULT_TREND_COLOR = '#ffffff'

/** `lineColor` is one that stands out on the theme. */
export function renderQQEMod(panel: Panel, { lineColor }: { lineColor: string }): void {
  const { style, range } = panel
  const { secondaryTrend, secondaryHist, upSignal, downSignal, bbUpper, bbLower } = panel.values
  // All six series share the span, so none is cut off when another is small. Only the trend is
  // required.
  const span = centredRange([secondaryTrend, secondaryHist, upSignal, downSignal, bbUpper, bbLower], range, HEADROOM)
  if (!secondaryTrend || !span) return
  const yOf = scaleOn(panel, span)

  drawZeroLine(panel, yOf(0))
  for (const values of [bbUpper, bbLower]) renderIndicatorLine(panel, { values, pen: BAND_PEN }, yOf)
  // Later sets cover earlier ones at the same bar. Where a signal is NaN or 0 it has no bar, and
  // the quiet one stays visible.
  const barSets = [
    barsInOneInk(reader(secondaryHist), QUIET_INK),
    barsInOneInk(reader(upSignal), { color: style.subColorExplicit(1, EDITION_UP_COLOR), alpha: SIGNAL_ALPHA }),
    barsInOneInk(reader(downSignal), { color: style.subColorExplicit(2, EDITION_DOWN_COLOR), alpha: SIGNAL_ALPHA }),
  ]
  for (const bars of barSets) drawBars(panel, bars, yOf)

  const chosen = style.subColorExplicit(0, lineColor)
  // The default white counts as no choice and gives way to `lineColor`; lower-casing makes
  // '#FFFFFF' match too.
  const color = chosen.toLowerCase() === DEFAULT_TREND_COLOR ? lineColor : chosen
  renderIndicatorLine(panel, { values: secondaryTrend, pen: { color, width: TREND_WIDTH } }, yOf)
}
