/*
 * Runs every type of sub-indicator through the real computation and drawing, and collects the
 * types that break a rule. `computeAll` makes one entry for each type, and `drawAlone` draws an
 * entry on a canvas of its own, giving its pixels and whether all placing arguments were finite.
 * The tests compare such images: with extreme bars, against a panel without values, and against
 * results spoilt after the present bar of a replay.
 */
import { expect, test } from 'vitest'
import { generateBars, type BarRecipe } from '#chart/engine/bars/generateBars.testing.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { drawOn } from '#chart/engine/frames/Surface.ts'
import { renderSubIndicator } from '#chart/engine/panels/indicators/renderSubIndicator.ts'
import { subIndicatorCallOf } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import { countDifferences, openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { computeEntry } from '#chart/indicators/computeEntry.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { SUB_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const SIZE = { width: 320, height: 300 }
const PLOT = { x: 4, y: 20, width: 200, height: 100 }
const BARS = generateBars({ count: 400, intervalMs: 3_600_000, volatility: 0.01 })
/** A canvas silently skips a call that has NaN or an infinity in it, so the arguments themselves are checked. */
const PLACING_CALLS = ['moveTo', 'lineTo', 'rect', 'fillRect', 'arc', 'fillText'] as const

/**
 * The bars are turned into columns once, and all types are computed from the same ones.
 */
function computeAll(bars: readonly Candle[]): SubIndicatorEntry[] {
  const columns = toBarColumns(bars)
  return SUB_INDICATOR_TYPES.map((type) => computeEntry(type, columns))
}

/** Draws one panel's content alone on a clear surface, as a worker would. */
function drawAlone({ context }: TestChart, entry: SubIndicatorEntry): { image: ImageData; isFinite: boolean } {
  const ctx = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d', { willReadFrequently: true })!
  let isFinite = true
  for (const name of PLACING_CALLS) {
    // The original is bound before it is replaced, since the wrapper has to call it with the
    // context as its receiver.
    const place = ctx[name].bind(ctx) as (...args: unknown[]) => void
    ctx[name] = (...args: unknown[]) => {
      // Once one call had a bad argument the flag stays false for the whole drawing. Strings pass
      // because `fillText` takes its text first.
      isFinite &&= args.every((arg) => typeof arg === 'string' || Number.isFinite(arg))
      place(...args)
    }
  }
  drawOn(context, ctx, () => renderSubIndicator(context, entry, PLOT))
  // Cuts out the rows of the plot but keeps the full width, so that ink over the price axis can be
  // found as well.
  return { image: ctx.getImageData(0, PLOT.y, SIZE.width, PLOT.height), isFinite }
}

function open(bars: readonly Candle[]): TestChart {
  return openTestChart({ ...SIZE, bars, parts: indicatorParts() })
}

/**
 * Returns names and not a count, so a failed expectation lists the types at fault.
 */
function typesWhere(entries: SubIndicatorEntry[], holds: (entry: SubIndicatorEntry) => boolean): string[] {
  return entries.filter(holds).map(({ type }) => type)
}

test.each<{ name: string; recipe: BarRecipe; computedOn?: number }>([
  { name: 'no bar', recipe: { count: 0 } },
  { name: 'one bar', recipe: { count: 1 } },
  { name: 'equal prices', recipe: { count: 300, volatility: 0 } },
  { name: 'tiny prices', recipe: { count: 300, price: 1e-8 } },
  { name: 'huge prices', recipe: { count: 300, price: 1e7 } },
  { name: 'a result that is too short', recipe: { count: 300 }, computedOn: 290 },
  { name: 'a result that is too long', recipe: { count: 300 }, computedOn: 330 },
])('every panel copes with $name, scrolled to both ends and on every scale', ({ recipe, computedOn }) => {
  const chart = open(generateBars(recipe))
  // `computedOn` gives the results another length than the chart's bars, for example 290 values
  // for 300 bars, where the last ten have none.
  const entries = computeAll(generateBars({ ...recipe, count: computedOn ?? recipe.count }))
  // The moves add up: the scale stays inverted after the first one, and the far pans reach one end
  // on the log scale and the other on the percent scale.
  const moves = [
    () => chart.viewport.setInvertScale(true),
    () => chart.chart.setScaleType('log'),
    () => chart.viewport.pan(1e6),
    () => chart.chart.setScaleType('percent'),
    () => chart.viewport.pan(-1e6),
  ]
  for (const move of moves) {
    move()
    expect(typesWhere(entries, (entry) => !drawAlone(chart, entry).isFinite)).toEqual([])
  }
})

test('every panel shows its values, with any list of colours, and leaves the price axis alone', () => {
  const chart = open(BARS)
  chart.viewport.pan(203)
  const { width, padding } = chart.viewport.getConfig()
  // Results of no bars show what a panel draws without values, such as its levels. Just what
  // differs from that counts as showing values.
  const blank = computeAll([])
  for (const colors of [[], ['teal'], ['#2962ff80', '']]) {
    const entries = computeAll(BARS).map((entry) => ({
      ...entry,
      colors,
      config: createIndicatorInstance(entry.type, { style: { colors, lineWidth: 1 } }),
    }))
    const faulty = typesWhere(entries, (entry) => {
      const { image } = drawAlone(chart, entry)
      const empty = drawAlone(
        chart,
        blank.find(({ type }) => type === entry.type)!,
      ).image
      // `k / 4` is the pixel, with a fraction for its later channels. That fraction does not move
      // it into another column, so each channel is tested against the start of the axis.
      const spills = image.data.some((value, k) => value > 0 && (k / 4) % width >= width - padding.right)
      // A type for which the table gives no call is exempt from the rule about the axis.
      const hasOwnAxis = !subIndicatorCallOf(entry, chart.context.theme)
      return countDifferences(image, empty) < 50 || (spills && !hasOwnAxis)
    })
    expect(faulty).toEqual([])
  }
})

test('no panel reads past the present bar of a replay', () => {
  const present = 380
  const chart = open(BARS)
  chart.chart.setReplayClipIndex(present)
  const spoil = (entry: SubIndicatorEntry): SubIndicatorEntry => {
    // `slice` copies each column before it is filled, so the entry it came from keeps its true
    // values for the comparison. With 400 bars, indices 381 to 399 are overwritten.
    const spoilt = Object.entries(entry.result.values).map(([name, column]) => [
      name,
      column.slice().fill(1e9, present + 1),
    ])
    return { ...entry, result: { type: entry.type, values: Object.fromEntries(spoilt) } }
  }
  // A value of 1e9 would stretch the scale or move a line if it were read at all, so a single
  // difference is enough to fail.
  const differs = (entry: SubIndicatorEntry) =>
    countDifferences(drawAlone(chart, entry).image, drawAlone(chart, spoil(entry)).image) > 0
  expect(typesWhere(computeAll(BARS), differs)).toEqual([])
})
