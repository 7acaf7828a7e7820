/*
 * Draws oscillator lines over dotted levels, with or without tinted zones. The zone renderers
 * settle a span, fill the zones and then call `drawOscillator`, which builds its scale from the
 * same span, so that fills, levels and lines agree. The two-line variant goes there directly.
 */
import type { DualCloudOptions, ZoneOptions } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import { scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { drawReferenceLines } from '#chart/indicators/panels/primitives/levels.ts'
import {
  MAIN_PEN,
  renderIndicatorLine,
  styledLines,
  type PanelLine,
} from '#chart/indicators/panels/primitives/lines.ts'
import { autoExtendedRange, type ValueSpan } from '#chart/indicators/strokes/scales/panelScales.ts'

/** An oscillator's usual range, and where in it the overbought and the oversold zone begin. */
export type Zones = Omit<ZoneOptions, 'key' | 'color'>

export function renderZoneSub(panel: Panel, { key, color, ...zones }: ZoneOptions): void {
  const values = panel.values[key]
  // A hidden line comes back as an empty list, and the zones and levels are still drawn.
  if (values) renderZoneOscillatorBase(panel, styledLines(panel, [{ values, pen: { ...MAIN_PEN, color } }]), zones)
}

/** `scaledBy` are the series that may widen the range; unless given, the lines that are drawn. */
export function renderZoneOscillatorBase(
  panel: Panel,
  lines: readonly PanelLine[],
  zones: Zones,
  scaledBy = lines.map((line) => line.values),
): void {
  const span = autoExtendedRange(scaledBy, panel.range, zones)
  const yOf = scaleOn(panel, span)
  // The fills come before `drawOscillator`, or they would tint the lines and labels. Each runs
  // from an end of the span to its threshold.
  fillBetween(panel, yOf(span.max), yOf(zones.upper), zones.upperFill)
  fillBetween(panel, yOf(span.min), yOf(zones.lower), zones.lowerFill)
  drawOscillator(panel, span, zones.levels, lines)
}

/** Two lines on one range, with nothing between them. */
export function renderDualCloudSub(panel: Panel, { keys, colors, levels, min, max }: DualCloudOptions): void {
  const series = keys.map((key) => panel.values[key])
  if (!series.every(Boolean)) return
  const lines = series.map((values, k) => ({ values, pen: { ...MAIN_PEN, color: colors[k]! } }))
  // The range is taken from both series, even when `styledLines` drops a hidden one, so hiding a
  // line does not move the other.
  drawOscillator(panel, autoExtendedRange(series, panel.range, { min, max }), levels, styledLines(panel, lines))
}

export function drawOscillator(
  panel: Panel,
  span: ValueSpan,
  levels: readonly number[],
  lines: readonly PanelLine[],
): void {
  const yOf = scaleOn(panel, span)
  // `placeLabels` clamps labels into the plot, so a level outside the span would still get a label
  // at the edge. A level right on the edge is kept.
  const levelsInSpan = levels.filter((level) => level >= span.min && level <= span.max)
  drawReferenceLines(panel, levelsInSpan, yOf, () => {
    for (const line of lines) renderIndicatorLine(panel, line, yOf)
  })
}

function fillBetween({ ctx, metrics, left, right }: Panel, fromY: number, toY: number, color: string): void {
  const y = metrics.edgeY(fromY)
  ctx.fillStyle = color
  // The height may be negative, which `fillRect` accepts: from 200 to 170 it is -30.
  ctx.fillRect(left, y, right - left, metrics.edgeY(toY) - y)
}
