/*
 * Draws a main line, its signal line and bars for the gap between them, all on one scale around
 * zero. One path reads the bars from a `histogram` column and needs all three series; the other
 * works out main minus signal for itself and needs only the main one. Both take their bars from
 * `gradientBars` and end in `drawCentred`, which puts the lines over the bars.
 */
import type { SubIndicatorOptions } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { momentumBars, reader } from '#chart/indicators/panels/primitives/barRules.ts'
import type { Bars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawCentred } from '#chart/indicators/panels/primitives/drawCentred.ts'
import { MAIN_PEN, SIGNAL_PEN, styledLines, type PanelLine } from '#chart/indicators/panels/primitives/lines.ts'
import { aroundZero, centredRange, extremesOf } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'

type Pair<Value> = readonly [Value, Value]

const USUAL_COLORS: Pair<string> = [MAIN_PEN.color, SIGNAL_PEN.color]

export function renderMACD(panel: Panel): void {
  // Only this one of the three histogram renderers lets the instance's colours replace the usual
  // ones.
  renderDualLineHistogram(panel, ['dif', 'dea'], entryColors(panel))
}

export function renderMACDV(panel: Panel): void {
  renderDualLineHistogram(panel, ['macdv', 'signal'], USUAL_COLORS)
}

export function renderPPO(panel: Panel): void {
  renderDualLineHistogram(panel, ['ppo', 'signal'], USUAL_COLORS)
}

/** Looks like MACD, for a result that brings no histogram. */
export function renderMACDLike(panel: Panel, { keys }: SubIndicatorOptions['renderMACDLike']): void {
  const main = panel.values[keys[0]]
  const signal = panel.values[keys[1]]
  if (main) renderMACDLikeInternal(panel, [main, signal], thinLines([main, signal], entryColors(panel)))
}

/** The same with lines that follow the instance's widths, styles and visibility. */
export function renderSignalSub(panel: Panel, { keys, colors }: SubIndicatorOptions['renderSignalSub']): void {
  const main = panel.values[keys[0]]
  const signal = panel.values[keys[1]]
  if (!main) return
  // The position in this list selects the style entry: 0 for the main line, 1 for the signal.
  const lines = styledLines(panel, [
    { values: main, pen: { ...MAIN_PEN, color: colors[0] } },
    { values: signal, pen: { ...SIGNAL_PEN, color: colors[1] } },
  ])
  renderMACDLikeInternal(panel, [main, signal], lines)
}

function renderDualLineHistogram(panel: Panel, keys: Pair<string>, colors: Pair<string>): void {
  const { [keys[0]]: main, [keys[1]]: signal, histogram } = panel.values
  if (!main || !signal || !histogram) return
  drawCentred(panel, {
    span: centredRange([main, signal, histogram], panel.range),
    bars: [gradientBars(panel, reader(histogram))],
    lines: thinLines([main, signal], colors),
  })
}

/** The difference shows only between two lines that show; hiding one leaves the scale as it is. */
function renderMACDLikeInternal(panel: Panel, [main, signal]: Pair<Series | undefined>, lines: PanelLine[]): void {
  const { range } = panel
  const differenceAt = (index: number) => valueAt(main, index) - valueAt(signal, index)
  let reach = 0
  // A gap gives NaN, which `Math.max` would carry through to the end, so it counts as 0. The reach
  // is needed because a bar can be longer than either line is far from zero: 2 and -3 differ by 5.
  for (let i = range.startIndex; i <= range.endIndex; i++) reach = Math.max(reach, Math.abs(differenceAt(i)) || 0)
  // `reach` is an absolute value, so passing it as the upper bound is enough: `aroundZero` evens
  // out the two sides.
  drawCentred(panel, {
    span: aroundZero(extremesOf([main, signal], range, { min: 0, max: reach })),
    bars: lines.length === 2 ? [gradientBars(panel, differenceAt)] : [],
    lines,
  })
}

/**
 * Solid while the bars move away from zero, hollow when they do not.
 */
function gradientBars(panel: Panel, valueOf: Bars['valueOf']): Bars {
  return momentumBars(panel, valueOf, { shape: 'hollow' })
}

function entryColors({ style }: Panel): Pair<string> {
  return [style.subColor(0, USUAL_COLORS[0]), style.subColor(1, USUAL_COLORS[1])]
}

/**
 * Unlike `styledLines`, this keeps a missing series as an entry. The result thus has two lines,
 * which is what `renderMACDLikeInternal` checks before it draws bars.
 */
function thinLines(series: Pair<Series | undefined>, colors: Pair<string>): PanelLine[] {
  return series.map((values, k) => ({ values, pen: { color: colors[k]! } }))
}
