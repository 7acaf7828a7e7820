/*
 * Checks on rendered pixels where arrows, circles, callouts and ranges land, and when no highlight
 * may appear at all. A helper settles a test chart, keeps its pixels, then writes highlights
 * straight into the chart's context and renders again. The tests compare the bounds of the
 * highlight's colour with positions taken from the viewport, the plot rectangle or the derived
 * slots, or they look only at how many pixels changed.
 */
import { expect, test } from 'vitest'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { countDifferences, openTestChart } from '#chart/engine/openTestChart.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import type { PatternHighlightRange } from './highlights.ts'

failOnLeaks()

const color = '#ff00ff'

function show(highlights: Partial<ChartState>, { inverted = false } = {}) {
  const opened = openTestChart()
  opened.chart.setInvertScale(inverted)
  opened.settle()
  // The baseline is taken after the scale is inverted and settled, so `changedPixels` counts only
  // what the highlights add.
  const before = opened.pixels()
  Object.assign(opened.context, highlights)
  opened.chart.render()
  opened.frame()
  return { ...opened, changedPixels: countDifferences(before, opened.pixels()) }
}

test.each([false, true])('arrows stand beside the bar, not on it (inverted: %s)', (inverted) => {
  for (const direction of ['bullish', 'bearish'] as const) {
    const { viewport, bars, boundsOf } = show({ patternArrowMarker: { index: 280, direction, color } }, { inverted })
    // On an inverted scale the high has the larger y, so the gap is measured from the smaller or
    // larger of both ends, not from a fixed price.
    const ends = [bars[280]!.high, bars[280]!.low].map((price) => viewport.priceToY(price))
    const arrow = boundsOf(color)!
    const gap = direction === 'bullish' ? Math.min(...ends) - (arrow.y + arrow.height) : arrow.y - Math.max(...ends)
    expect(gap).toBeGreaterThan(0)
    expect(gap).toBeLessThan(14)
  }
})

test.each<{ name: string; highlights: Partial<ChartState> }>([
  {
    name: 'a label',
    highlights: { patternGuideLabel: { index: 299, text: 'A long text '.repeat(5), subText: 'More', color } },
  },
  {
    name: "a range's name",
    highlights: { patternHighlightRange: { start: 299, end: 999, name: 'A long text '.repeat(5), color } },
  },
])('$name at the last bar stays whole', ({ highlights }) => {
  const { viewport, boundsOf } = show(highlights)
  const plot = getPlotClipRect(viewport.getConfig())
  const atEdge = boundsOf(color)!
  expect(atEdge.x + atEdge.width).toBeLessThanOrEqual(plot.x + plot.width)
  // A card or name cut off at the edge would pass the check above, so the width has to show that
  // the long text is all there.
  expect(atEdge.width).toBeGreaterThan(280)
})

test.each([
  { name: 'room', index: 280 },
  { name: 'no room', index: 'lowest' },
] as const)('a callout with $name below its bar leaves the arrow whole', ({ index: wanted }) => {
  const { viewport } = show({})
  const { candles, start, end } = viewport.getVisibleRange()
  const lows = [...candles.low.subarray(start, end + 1)]
  // `indexOf` counts from the first visible bar, so `start` turns it back into a bar index. The
  // lowest low stands nearest the plot's bottom, which forces the callout above the bar.
  const index = wanted === 'lowest' ? start + lows.indexOf(Math.min(...lows)) : wanted
  for (const direction of ['bullish', 'bearish'] as const) {
    const patternArrowMarker = { index, direction, color }
    // The callout is blue so that the bounds of `color` belong to the arrow alone.
    const patternGuideLabel = { index, text: 'Hammer', subText: 'A long lower wick', color: '#0000ff' }
    const withCallout = show({ patternArrowMarker, patternGuideLabel })
    expect(withCallout.boundsOf(color)).toEqual(show({ patternArrowMarker }).boundsOf(color))
  }
})

test.each(['renko', 'range', 'line_break', 'point_figure'] as const)(
  '%s: arrow and circle stand at the first element that ends at their bar or after it',
  (chartType) => {
    for (const mark of ['patternArrowMarker', 'patternCircleHighlight'] as const) {
      const opened = openTestChart({ bars: generateBars({ count: 3000 }) })
      opened.chart.setChartType(chartType)
      opened.settle()
      const slots = derivedSlotsOf(opened.context)!
      const middle = slots.length >> 1
      // Looks for an element that ends more than one bar after its predecessor. With ends at 1500
      // and 1504, `index` becomes 1503, a bar at which no element ends, and the mark must move on
      // to the element of 1504.
      const k = slots.findIndex(({ bar }, at) => at > middle && bar.sourceIndex - slots[at - 1]!.bar.sourceIndex > 1)
      const index = slots[k]!.bar.sourceIndex - 1
      Object.assign(opened.context, { [mark]: { index, direction: 'bullish', color } })
      opened.chart.render()
      opened.frame()
      const { x, width } = opened.boundsOf(color)!
      expect(Math.abs(x + width / 2 - slots[k]!.x)).toBeLessThan(2)
    }
  },
)

test('a range of all bars in view is closed at the top and the bottom of the plot', () => {
  const { viewport, pixels } = show({ patternHighlightRange: { start: 0, end: 299, color } })
  const plot = getPlotClipRect(viewport.getConfig())
  const { data, width } = pixels()
  // Reads the blue byte of the pixel at x 400. The border's centre is held 1.5 px inside the plot
  // and is 1.5 px wide, so it covers 0.75 to 2.25 px from the edge, which includes both sampled
  // rows.
  const blueAt = (y: number) => data[(y * width + 400) * 4 + 2]!
  expect(Math.min(blueAt(plot.y + 1), blueAt(plot.y + plot.height - 2))).toBeGreaterThan(100)
})

// The first three have no visible bar to stand on. The closable range ends at 301, ahead of the
// replay, and drawing even its visible part would give the match away.
test.each<{ name: string; highlights: Partial<ChartState> }>([
  { name: 'before the first bar', highlights: { patternHighlightRange: { start: -9, end: -1, color } } },
  { name: 'out of view', highlights: { patternCircleHighlight: { index: 0, color } } },
  { name: 'past the last bar', highlights: { patternArrowMarker: { index: 301, direction: 'neutral' } } },
  { name: 'in replay', highlights: { isReplay: true, patternGuideLabel: { index: 280, text: 'Here', color } } },
  { name: 'in replay', highlights: { isReplay: true, patternHighlightRange: { start: 270, end: 280, color } } },
  {
    name: 'in replay, of a match that is still ahead',
    highlights: { isReplay: true, patternHighlightRange: { start: 290, end: 301, color, isClosable: true } },
  },
])('nothing is drawn $name', ({ highlights }) => {
  expect(show(highlights).changedPixels).toBe(0)
})

// These are the same bars as in the replay case above that draws nothing, so the added mark alone
// makes the difference.
test.each<Partial<PatternHighlightRange>>([{ previewId: 1 }, { isClosable: true }])(
  'what the user chooses or finds is drawn in a replay: %o',
  (mark) => {
    const patternHighlightRange = { start: 270, end: 280, color, ...mark }
    expect(show({ isReplay: true, patternHighlightRange }).changedPixels).toBeGreaterThan(0)
  },
)
