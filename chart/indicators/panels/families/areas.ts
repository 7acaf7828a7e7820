/*
 * Draws two families of panels: a line over a tinted area, and bars by sign with a line along
 * their ends. For an area, the values in view give the scale, and a `Mountain` carries series,
 * pen, scale and base to one of two painters: one in a single colour that bridges gaps, one that
 * splits the series into rising and falling stretches and breaks at gaps. Bars by sign are left to
 * `drawCentred`.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import type { SubIndicatorOptions } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import { scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { barsBySign, inkPair, reader } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawCentred } from '#chart/indicators/panels/primitives/drawCentred.ts'
import { fillPath } from '#chart/indicators/panels/primitives/Ink.ts'
import { MAIN_PEN, renderIndicatorLine, traceAcrossGaps } from '#chart/indicators/panels/primitives/lines.ts'
import { strokePath, type Pen } from '#chart/indicators/strokes/Pen.ts'
import { projectSeries } from '#chart/indicators/strokes/projectSeries.ts'
import { centredRange, dataRange, type ValueToY } from '#chart/indicators/strokes/scales/panelScales.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

const AREA_ALPHA = 0.07
const SLOPE_ALPHA = 0.06
/** Green for rising in both editions. */
const SLOPES = [
  { rises: true, color: GREEN },
  { rises: false, color: RED },
]
const SPLIT_BAR_ALPHA = 0.68
const SPLIT_PEN: Pen = { color: '#787b86', width: 1 }

interface Mountain {
  values: Column
  pen: Pen
  yOf: ValueToY
  baseY: number
}

/** A line over a faint area that reaches to the plot's lower end. */
export function renderAreaSub(
  panel: Panel,
  { key, color, directionColored }: SubIndicatorOptions['renderAreaSub'],
): void {
  const { style } = panel
  const values = panel.values[key]
  const span = dataRange([values], panel.range)
  // There is nothing to draw without the series or without a span of its values in view. Area and
  // line share the visibility of position 0.
  if (!values || !span || !style.subVisible(0)) return
  // On an inverted scale low values lie at the top, so the area has to reach up to `top` to stay
  // on the lower side of the values.
  const mountain = {
    values,
    pen: style.subPen(0, { ...MAIN_PEN, color }),
    yOf: scaleOn(panel, span),
    baseY: panel.inverted ? panel.top : panel.top + panel.height,
  }
  if (directionColored) drawSlopes(panel, mountain)
  else renderAreaMountainBase(panel, mountain)
}

/** Bars by sign, with the series once more as a line along their ends. */
export function renderSplitSub(panel: Panel, options: SubIndicatorOptions['renderSplitSub']): void {
  const { key, positive = panel.up, negative = panel.down } = options
  const { style } = panel
  const values = panel.values[key]
  // One switch hides both the bars and the line, as they show the same series.
  if (!style.subVisible(0)) return
  drawCentred(panel, {
    span: centredRange([values], panel.range),
    bars: [barsBySign(reader(values), inkPair(style.subHistColors(positive, negative), { alpha: SPLIT_BAR_ALPHA }))],
    lines: [{ values, pen: style.subPen(0, SPLIT_PEN) }],
  })
}

function renderAreaMountainBase(panel: Panel, { values, pen, yOf, baseY }: Mountain): void {
  const { ctx } = panel
  // Leaves the line as the current path and gives the x of its two ends, from which the path is
  // led down to the base and back.
  const [fromX, toX] = traceAcrossGaps(panel, values, yOf)
  ctx.lineTo(toX, baseY)
  ctx.lineTo(fromX, baseY)
  fillPath(ctx, { color: pen.color, alpha: AREA_ALPHA })
  // Comes after the filling, because it draws the line over the area with a path of its own.
  renderIndicatorLine(panel, { values, pen }, yOf)
}

function drawSlopes(panel: Panel, { values, pen, yOf, baseY }: Mountain): void {
  const { ctx, range, xOf } = panel
  // The result is counted from the start of the range, as are the ends from `findSlopes`, so both
  // index the same bars.
  const ys = projectSeries(values, { ...range, xOf, yOf, isLinear: true })
  const firstX = xOf(range.startIndex)
  // Bars are evenly spaced, so one step is enough to place all of them.
  const step = xOf(range.startIndex + 1) - firstX
  for (const { rises, color } of SLOPES) {
    const ends = findSlopes(values, range, rises)
    ctx.beginPath()
    // Ends come in pairs. Each pair becomes a separate shape from the base up, along the series
    // and down again, and one fill covers them all.
    for (let n = 0; n < ends.length; n += 2) {
      ctx.moveTo(firstX + ends[n]! * step, baseY)
      for (let k = ends[n]!; k <= ends[n + 1]!; k++) ctx.lineTo(firstX + k * step, ys[k]!)
      ctx.lineTo(firstX + ends[n + 1]! * step, baseY)
    }
    fillPath(ctx, { color, alpha: SLOPE_ALPHA })

    // The line needs a new path without the base, or the stroke would also run down the sides of
    // each area.
    ctx.beginPath()
    for (let n = 0; n < ends.length; n += 2) {
      ctx.moveTo(firstX + ends[n]! * step, ys[ends[n]!]!)
      for (let k = ends[n]! + 1; k <= ends[n + 1]!; k++) ctx.lineTo(firstX + k * step, ys[k]!)
    }
    strokePath(ctx, { ...pen, color })
  }
}

/**
 * The longest stretches over which the series only rises, or only falls; level counts as rising. Gives the two ends of
 * each in turn, counted from the start of the range.
 */
function findSlopes(values: Column, { startIndex, endIndex }: IndexRange, rises: boolean): number[] {
  // For 1, 2, 2, 1, 0, NaN, 1 the rising ends are 0 and 2, the falling ones 2 and 4. Neighbouring
  // stretches share their turning point, so the line has no hole there.
  const ends: number[] = []
  let from = startIndex
  for (let i = from; i <= endIndex; i++) {
    // NaN fails both comparisons, so a gap ends a stretch. The last bar gets NaN too, which closes
    // the final stretch without reading past the range.
    const change = i < endIndex ? values[i + 1]! - values[i]! : NaN
    if (rises ? change >= 0 : change < 0) continue
    // A stretch of a single bar has no length and is left out.
    if (i > from) ends.push(from - startIndex, i - startIndex)
    from = i + 1
  }
  return ends
}
