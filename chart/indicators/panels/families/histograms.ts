/*
 * Draws histograms around a zero line. Each renderer picks its series from `panel.values`, derives
 * a span from the part in view and hands bars and inks to `drawCentred`, which draws nothing if
 * the span is null. The renderers differ mainly in what picks a bar's colour: its sign, its
 * series, or its change from the bar before.
 */
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import {
  barsBySign,
  barsInOneInk,
  histogramColors,
  inkPair,
  isGrowing,
  momentumBars,
  reader,
} from '#chart/indicators/panels/primitives/barRules.ts'
import type { Bars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawCentred } from '#chart/indicators/panels/primitives/drawCentred.ts'
import { centredRange } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'

const FADING_ALPHA = 0.44
const EXPLOSION_COLOR = '#ff9800'

/** Coloured by the step from the bar before; a first bar, by its sign. */
export function renderColoredHistogram(panel: Panel, { key }: { key: string }): void {
  const values = panel.values[key]
  const [rise, fall] = inkPair(histogramColors(panel))
  // `|| 0` makes a missing predecessor count as zero. The sign itself plays no part: -1 after -3
  // is a rise, and 2 after 2 a fall.
  const inkOf = (value: number, index: number) => (value > (valueAt(values, index - 1) || 0) ? rise : fall)
  drawCentred(panel, { span: centredRange([values], panel.range), bars: [{ valueOf: reader(values), inkOf }] })
}

/**
 * Ignores the instance's colours, as `momentumBars` takes the theme's: 2 after 3 is a faded up
 * bar, -4 after -3 a solid down bar.
 */
export function renderFourColorHistogram(panel: Panel, { key }: { key: string }): void {
  const values = panel.values[key]
  drawCentred(panel, {
    span: centredRange([values], panel.range),
    bars: [momentumBars(panel, reader(values), { alpha: FADING_ALPHA })],
  })
}

export function renderNetVol(panel: Panel): void {
  const { netVol } = panel.values
  drawCentred(panel, {
    span: centredRange([netVol], panel.range),
    bars: [barsBySign(reader(netVol), inkPair(histogramColors(panel)))],
  })
}

export function renderWaddah(panel: Panel): void {
  const { trend, explosion } = panel.values
  // `explosion` may be missing, because `renderIndicatorLine` skips a line without values.
  if (!trend) return
  drawCentred(panel, {
    span: centredRange([trend, explosion], panel.range),
    bars: [barsBySign(reader(trend), inkPair(histogramColors(panel)))],
    lines: [{ values: explosion, pen: { color: panel.style.subColor(2, EXPLOSION_COLOR) } }],
  })
}

export function renderBullBear(panel: Panel): void {
  const { bull, bear } = panel.values
  if (!bull || !bear) return
  const [rise, fall] = inkPair(histogramColors(panel))
  drawCentred(panel, {
    span: centredRange([bull, bear], panel.range),
    bars: [barsInOneInk(onSide(bull, 1), rise), barsInOneInk(onSide(bear, -1), fall)],
  })
}

export function renderGator(panel: Panel): void {
  const { gatorUp, gatorDown } = panel.values
  if (!gatorUp || !gatorDown) return
  const [rise, fall] = inkPair(histogramColors(panel))
  // The colour tells growth, not side: below zero, -4 after -3 gets `rise`, and an unchanged bar
  // gets `fall`.
  const bars = [onSide(gatorUp, 1), onSide(gatorDown, -1)].map((valueOf): Bars => ({
    valueOf,
    inkOf: (value, index) => (isGrowing(value, valueOf(index - 1)) ? rise : fall),
  }))
  drawCentred(panel, { span: centredRange([gatorUp, gatorDown], panel.range), bars })
}

/** Returns a reader that puts the series' absolute values on one side of zero. */
function onSide(series: Series, side: 1 | -1): Bars['valueOf'] {
  // NaN stays NaN here, so `drawBars` still leaves a gap. With side -1, both 5 and -5 become -5.
  return (index) => side * Math.abs(valueAt(series, index))
}
