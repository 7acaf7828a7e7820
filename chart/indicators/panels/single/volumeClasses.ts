/*
 * Draws two kinds of volume bars in which the height is an amount and the ink tells the bar's
 * class. Both scales start at zero, and both look up the ink by bar index in a map built once per
 * call. A class that the map does not hold falls back to an entry that it surely has, so the
 * lookup cannot come back empty.
 */
import { RED } from '#chart/engine/color/indicatorColors.ts'
import { EffortClass } from '#chart/indicators/calculators/volume/waveEffortCalculators.ts'
import { innerBand, scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { histogramColors, inkPair, positiveReader, type InkPair } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawBars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { drawReferenceLines } from '#chart/indicators/panels/primitives/levels.ts'
import { extremesOf } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'

/** In the order of the instance's colours: pocket pivot, heavy and rising, heavy and falling, dried up, all others. */
const POCKET_CLASSES = [
  { volType: 4, color: '#2196f3' },
  { volType: 3, color: '#4caf50' },
  { volType: 2, color: RED },
  { volType: 1, color: '#ff9800' },
  { volType: 0, color: '#616161' },
]

const EFFORT = { averageVolume: 1, leastMax: 2, headroom: 1.1, normalAlpha: 0.4 }

export function renderPocketVol(panel: Panel, { colors }: { colors: readonly string[] }): void {
  const { volume, volType } = panel.values
  const { max } = extremesOf([volume], panel.range)
  if (!volType || max <= 0) return
  // The map is keyed by `volType`, but the colours go by row: `colors[1]` belongs to type 3. `||`
  // also replaces an empty string with the row's own colour.
  const inks = new Map(POCKET_CLASSES.map((row, k) => [row.volType, { color: colors[k] || row.color }]))
  // Unknown types and NaN take the ink of type 0. The `!` holds because the table has a row for 0.
  const inkOf = (_: number, index: number) => inks.get(valueAt(volType, index)) ?? inks.get(0)!
  drawBars(panel, { valueOf: positiveReader(volume), inkOf }, scaleOn(panel, { min: 0, max }, innerBand(panel)))
}

/** Volume against its average, each bar in the look of what that effort achieved. */
export function renderEffortResult(panel: Panel): void {
  const { relVol, cls, up } = panel.values
  if (!relVol) return
  // With a largest value of 1.5 the headroom gives 1.65, so the axis still ends at 2; a value of 3
  // gives about 3.3. The floor also keeps the average line at 1 in view during quiet stretches.
  const max = Math.max(EFFORT.leastMax, extremesOf([relVol], panel.range).max * EFFORT.headroom)
  const yOf = scaleOn(panel, { min: 0, max }, innerBand(panel))
  const inks = effortInks(panel)
  // `up` below 1 selects the second ink. NaN is not below 1 and therefore selects the first.
  const inkOf = (_: number, index: number) =>
    (inks.get(valueAt(cls, index)) ?? inks.get(EffortClass.normal)!)[valueAt(up, index) < 1 ? 1 : 0]
  // The bars are passed as a callback, so `drawReferenceLines` decides when they are drawn
  // relative to its line.
  drawReferenceLines(panel, [EFFORT.averageVolume], yOf, () =>
    drawBars(panel, { valueOf: positiveReader(relVol), inkOf }, yOf),
  )
}

function effortInks(panel: Panel): ReadonlyMap<number, InkPair> {
  const colors = histogramColors(panel)
  const { highlight } = panel.theme.colors
  const { neutral } = panel.palette
  // Stall and quiet bars repeat one colour in both places, so direction does not show in them. The
  // other three classes share the histogram colours and differ by alpha or outline.
  return new Map([
    [EffortClass.normal, inkPair(colors, { alpha: EFFORT.normalAlpha })],
    [EffortClass.stall, inkPair([highlight, highlight])],
    [EffortClass.followThrough, inkPair(colors)],
    [EffortClass.quietNarrow, inkPair([neutral, neutral])],
    [EffortClass.lock, inkPair(colors, { shape: 'outlined' })],
  ])
}
