/*
 * Checks the marker overlays by what reaches the canvas: the words written, the heights they stand
 * at, the strokes, and whether a given bar and price has ink. Each test opens a chart, builds
 * overlays from made-up series with `overlayOf` and hands them to `paint`. The pivots sit near bar
 * 299, the last one, unless a test moves the view.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { INK, openOverlayChart, overlayOf } from '#chart/indicators/overlays/overlays.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

// Price labels come first and percentages after them. From 110 to 88 is −20.0% and from 88 to 99
// is +12.5%; a swing needs four bars to get one, so 270 to 273 has none. In the last case the
// third label would cover the first.
test.each([
  { name: 'a single pivot', zigzag: { 270: 110 }, words: ['110.00'] },
  { name: 'a swing of three bars', zigzag: { 270: 110, 273: 88 }, words: ['110.00', '88.00'] },
  {
    name: 'swings of four',
    zigzag: { 260: 110, 264: 88, 290: 99 },
    words: ['110.00', '88.00', '99.00', '−20.0%', '+12.5%'],
  },
  { name: 'a replay', zigzag: { 260: 110, 290: 99 }, clipIndex: 289, words: ['110.00'] },
  { name: 'labels that would cover each other', zigzag: { 270: 110, 271: 90, 272: 110 }, words: ['110.00', '90.00'] },
] as { name: string; zigzag: Record<number, number>; clipIndex?: number; words: string[] }[])(
  'ZigZag labels: $name',
  ({ zigzag, clipIndex = -1, words }) => {
    const { chart, paint } = openOverlayChart()
    chart.setReplayClipIndex(clipIndex)
    expect(paint(overlayOf('ZIGZAG', { zigzag })).words).toEqual(words)
  },
)

test('the ZigZag line crosses a view that holds no pivot', () => {
  const { viewport, bars, paint } = openOverlayChart()
  // Pivots 5 and 295 both fall outside this view. They share one price, so the line between them
  // is flat and must pass through bar 190 at that price.
  viewport.setRightEdgeWithCandleWidth(200, 20)
  const price = bars[190]!.close
  expect(paint(overlayOf('ZIGZAG', { zigzag: { 5: price, 295: price } })).isInked(190, price)).toBe(true)
})

test.each([false, true])('marks stand on the side away from the bar; inverted: %s', (inverted) => {
  const { chart, viewport, paint } = openOverlayChart()
  chart.setInvertScale(inverted)
  // Flat lines at 80 and 120 bracket the marks at 90 and 110.
  const frame = overlayOf('MA', { high: 120, low: 80 })
  const pricesOfTexts = (overlay: typeof frame) => paint(frame, overlay).texts.map(({ y }) => viewport.yToPrice(y))
  const swings = overlayOf('ZIGZAG', { zigzag: { 270: 110, 272: 90 } })
  const counts = overlayOf('NINE_TURN', { up: { 270: 9 }, down: { 272: 9 }, upAnchor: 110, downAnchor: 90 })
  // Comparing prices instead of pixels lets one expectation serve both orientations of the scale.
  for (const [high, low] of [pricesOfTexts(swings), pricesOfTexts(counts)])
    expect([high! > 110, low! < 90]).toEqual([true, true])

  const { isInked } = paint(frame, overlayOf('FRACTAL', { upFractal: { 270: 110 }, fractalDown: { 270: 90 } }))
  // Each triangle begins 2 px outside its price, so 111 and 89 are inked while 109 and 91, on the
  // bar's side, stay empty.
  expect([111, 109, 91, 89].map((price) => isInked(270, price))).toEqual([true, false, false, true])
})

test('narrow bars show only the counts that are complete', () => {
  const { viewport, paint } = openOverlayChart()
  // The second entry of `lineVisibility` hides the falling sequence, so its 13 at bar 290 never
  // shows.
  const series = { up: { 280: 9, 283: 12, 284: 13 }, down: { 290: 13 }, upAnchor: 100, downAnchor: 100 }
  const style = { colors: [], lineWidth: 1, lineVisibility: [true, false] }
  const overlay = overlayOf('NINE_TURN', series, [INK], { params: { count: 13 }, style })
  expect(paint(overlay).words).toEqual(['9', '12', '13'])
  // Bars this narrow are under the 7 px step, which drops 9 and 12 because they are below the
  // completion count of 13.
  viewport.setRightEdgeWithCandleWidth(299, 3)
  expect(paint(overlay).words).toEqual(['13'])
})

test('pivot levels are those of the last bar in view, and SAR is a dot for each value', () => {
  const { paint } = openOverlayChart()
  // `pp` is 100 only at the last bar, and the one value of `r1` lies far to the left of the view,
  // so that level has neither line nor label.
  const levels = paint(overlayOf('PIVOT', { pp: (i) => (i < 299 ? 90 : 100), r1: { 3: 110 }, s1: 95 }))
  expect(levels.words).toEqual(['PP 100.00', 'S1 95.00'])
  expect(levels.strokes.map(({ dash }) => dash)).toEqual(['', '4,2'])

  const { isInked } = paint(overlayOf('SAR', { sar: 110 }))
  // Empty canvas halfway between two bars shows that the dots are not joined.
  expect([isInked(270, 110), isInked(270.5, 110)]).toEqual([true, false])
})

test('no ZigZag label covers the latest candle', () => {
  const bars = generateBars({ count: 300 })
  // The last candle now spans 80 to 120, so the label of the pivot one bar before it would cover
  // it. The percentage sits midway along the swing and stays.
  const { paint } = openOverlayChart({ bars: bars.with(-1, { ...bars.at(-1)!, high: 120, low: 80 }) })
  expect(paint(overlayOf('ZIGZAG', { zigzag: { 270: 110, 298: 99 } })).words).toEqual(['110.00', '−10.0%'])
})
