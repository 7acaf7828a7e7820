/*
 * Checks the price range through a whole viewport, by acting as a user or a feed would and then
 * reading prices, spans or y positions. Most expected numbers follow from two facts: the plot is
 * 400 px high and starts at y 6, and the automatic range adds 8% of the extremes' distance on
 * either side. A change to the padding or to the test viewport's size therefore shifts many of
 * them together.
 */
import { describe, expect, test } from 'vitest'
import { FakeInertiaWindow } from '#chart/engine/time/inertiaWindow.testing.ts'
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import { makeCandle, makeCandles, openViewport } from '#chart/engine/viewport/viewport.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

/**
 * Has to match the top padding of the viewport under test.
 */
const PLOT_TOP = 6

const pricesOf = (viewport: ChartViewport) => [viewport.getRange().minPrice, viewport.getRange().maxPrice]
const spanOf = (viewport: ChartViewport) => viewport.getRange().maxPrice - viewport.getRange().minPrice
/**
 * These bars reach from 99 to 101, so their fitted span is 2 × 1.16 = 2.32, a figure that returns
 * in several tests.
 */
const flatCandles = () => makeCandles(1000, 0, () => 100)
const candlesBetween = (low: number, high: number) =>
  makeCandles(200).map((candle) => ({ ...candle, open: low, low, high, close: high }))

describe.each(['linear', 'log', 'percent'] as const)('on the %s scale', (scaleType) => {
  const spans = [
    [5, 5],
    [1e-8, 2e-8],
    [1e-8, 1e-8],
    [9_999_999, 10_000_000],
    [1e-8, 10_000_000],
  ]
  // Negative prices are left out on the log scale, as they have no logarithm.
  test.each(scaleType === 'log' ? spans : [...spans, [-40, -10]])(
    'prices from %d to %d fill the plot, either way up',
    (low, high) => {
      const viewport = openViewport({ candles: candlesBetween(low, high) })
      viewport.setScaleType(scaleType)
      const [highY, lowY] = [viewport.priceToY(high), viewport.priceToY(low)]
      // The extremes fill 400 / 1.16, about 345 px, around the middle at 206, hence 34 and 378.
      // Equal prices have no distance and sit on the middle itself.
      expect([highY, lowY].map(Math.round)).toEqual(low === high ? [206, 206] : [34, 378])
      viewport.setInvertScale(true)
      expect(viewport.priceToY(high)).toBeCloseTo(lowY, 3)
      // Compared as a ratio, since an absolute comparison would accept nearly anything at prices
      // like 1e-8.
      expect(viewport.yToPrice(lowY) / high).toBeCloseTo(1)
    },
  )

  test.each([false, true])('a vertical drag takes the bars along (inverted: %s)', (isInverted) => {
    const viewport = openViewport()
    viewport.setScaleType(scaleType)
    viewport.setInvertScale(isInverted)
    const y = viewport.priceToY(100)
    // The drag moves bars down by 37 px in both orientations, which needs the opposite price
    // change when the scale is inverted.
    viewport.panVertical(37)
    expect(viewport.priceToY(100)).toBeCloseTo(y + 37)
  })
})

test('a low of zero among positive bars does not squash them', () => {
  // The whole bar is skipped, not just its low, so the minimum stays at 99 and the padded range
  // starts at 98.84.
  const candles = flatCandles().with(990, { ...makeCandle(990, 100), low: 0 })
  expect(openViewport({ candles }).getRange().minPrice).toBeGreaterThan(98)
})

test('a live bar moves the range and the version only with the visible extremes, outwards and back', () => {
  const viewport = openViewport()
  const [prices, version] = [pricesOf(viewport), viewport.getVersion()]
  viewport.updateLastCandle(makeCandle(999, 100))
  expect(viewport.getVersion()).toBe(version)
  expect(viewport.getVisibleCandles().at(-1)?.high).toBe(101)
  viewport.updateLastCandle(makeCandle(999, 111))
  // The new high of 112 is the top extreme, so it lands just below the top padding: 6 + 400 × 0.08
  // / 1.16 is about 33.6.
  expect(viewport.priceToY(112)).toBeCloseTo(33.6, 1)
  expect(viewport.getVersion()).toBeGreaterThan(version)
  viewport.updateLastCandle(makeCandle(999, 100))
  expect(pricesOf(viewport)).toEqual(prices)
})

test('a range set by hand stays until it is given back', () => {
  const viewport = openViewport()
  viewport.zoomPrice(-20)
  const prices = pricesOf(viewport)
  // Prices of 500 and 600 would stretch an automatic range far upwards, so unchanged prices show
  // that manual mode holds.
  viewport.updateLastCandle(makeCandle(999, 500))
  viewport.appendNewCandle(makeCandle(1000, 600))
  viewport.zoom(3)
  viewport.pan(-50)
  viewport.setSize(800, 500)
  viewport.setCandles(makeCandles(1001), true)
  expect({ shown: pricesOf(viewport), autoScale: viewport.getAutoScale() }).toEqual({ shown: prices, autoScale: false })
  viewport.resetPriceScale()
  expect(pricesOf(viewport)).not.toEqual(prices)
})

// The floor is the smaller of two limits. For 10 to 20 the fixed span of 0.02 wins; for 1.085 to
// 1.086 it is a tenth of the automatic span, 0.00116 / 10.
test.each([
  { low: 10, high: 20, leastSpan: 0.02 },
  { low: 1.085, high: 1.086, leastSpan: 0.000116 },
])('the price axis of $low to $high zooms in gently, down to a span of $leastSpan', ({ low, high, leastSpan }) => {
  const viewport = openViewport({ candles: candlesBetween(low, high) })
  const span = spanOf(viewport)
  viewport.zoomPrice(-100)
  // One call counts at most 24 px, so -100 zooms no further than -24 would.
  expect(span / spanOf(viewport)).toBeCloseTo(1.01 ** 24)
  for (let i = 0; i < 100; i++) viewport.zoomPrice(-24)
  expect(spanOf(viewport)).toBeCloseTo(leastSpan, 8)
})

test('panning widens the range at once, and narrows it slowly but not while coasting', () => {
  const window = new FakeInertiaWindow()
  const viewport = openViewport({ window, candles: makeCandles(1000, 0, (day) => (day === 900 ? 150 : 100)) })
  const flat = spanOf(viewport)
  viewport.pan(10)
  viewport.pan(100)
  const wide = spanOf(viewport)
  expect(viewport.priceToY(151)).toBeGreaterThan(PLOT_TOP)
  viewport.recordPanVelocity(-20)
  viewport.recordPanVelocity(-20)
  viewport.startInertia(() => {})
  window.runFrames()
  // Bar 900, the only high one, has left the window by now, so just the tracked range can keep the
  // span wide.
  expect(viewport.getStartIndex()).toBeGreaterThan(900)
  expect(spanOf(viewport)).toBe(wide)
  viewport.pan(-10)
  // The first drag after the coast takes off 12% of the excess over the flat span.
  expect(spanOf(viewport)).toBeCloseTo(wide - 0.12 * (wide - flat))
})

test('after a pan, new values of a far line change no range, and its removal fits it at once', () => {
  const viewport = openViewport({ candles: flatCandles() })
  // Every call makes a new array, because sources are compared by identity and a reused one would
  // count as no change.
  const show = (price: number) => viewport.setSupplementalPriceSources([{ values: new Float64Array(1000).fill(price) }])
  const fitted = spanOf(viewport)
  show(300)
  viewport.pan(10)
  const wide = spanOf(viewport)
  show(300)
  expect(spanOf(viewport)).toBe(wide)
  viewport.setSupplementalPriceSources([])
  expect(spanOf(viewport)).toBeCloseTo(fitted)
})

test('a zoom gesture eases the range, and settles it at its end', () => {
  const viewport = openViewport({ candles: makeCandles(1000, 0, (day) => (day === 910 ? 150 : 100)) })
  viewport.setSmoothZoomPrice(true)
  viewport.zoom(0.1)
  viewport.zoom(10)
  // Bar 910 came into view with the first zoom and left with the second; a span above 20 shows
  // that its effect is still fading.
  expect(spanOf(viewport)).toBeGreaterThan(20)
  viewport.finishZoomGesture()
  expect(spanOf(viewport)).toBeCloseTo(2.32)
})

test('the legend keeps its room at the top, and the vertical scale stretches the bars', () => {
  const viewport = openViewport({ candles: flatCandles() })
  viewport.setAutoScaleTopInset(100)
  // The inset takes 100 of the 400 px, so the bars centre in the remaining 300: 6 + 100 + 150 =
  // 256.
  expect(viewport.priceToY(100)).toBeCloseTo(256)
  viewport.setInvertScale(true)
  expect(viewport.priceToY(100)).toBeCloseTo(256)
  const span = spanOf(viewport)
  viewport.setVerticalScale(2)
  expect(spanOf(viewport)).toBeCloseTo(span / 2)
})

test('other series widen the range where they show, and stay on their bars when older ones come', () => {
  const viewport = openViewport({ candles: flatCandles() })
  // The 900s lie on bars left of the window and must not count; only the 120 from bar 990 on may
  // raise the top.
  const values = new Float64Array(1000).fill(NaN).fill(900, 0, 900).fill(120, 990)
  viewport.setSupplementalPriceSources([{ values }])
  viewport.setComparePriceSources([
    { values: Array.from(values, (_, i) => (i < 950 ? null : i < 999 ? 10 : 8)), rebase: true },
  ])
  const prices = pricesOf(viewport)
  // The rebased series drops from 10 to 8, so its low is 0.8 of the anchor bar's close of 100.5,
  // or 80.4.
  expect([viewport.priceToY(120), viewport.priceToY(100.5 * 0.8)].map(Math.round)).toEqual([34, 378])

  const version = viewport.getVersion()
  viewport.setSupplementalPriceSources([{ values }])
  expect(viewport.getVersion()).toBe(version)
  // The 300 older bars move each source's first index along. Without that, the values would end
  // before the window and the range would shrink to the bars.
  viewport.prependCandles(makeCandles(300, -300))
  expect(pricesOf(viewport)).toEqual(prices)
})

test('panning past the bars of a replay keeps the range', () => {
  const viewport = openViewport({ candles: flatCandles() })
  viewport.pan(3000)
  viewport.setClipIndex(650)
  viewport.pan(-2000)
  expect(viewport.getVisibleCandles()).toEqual([])
  // Fitting an empty view would use the fallback extremes of 1 and 1, with a span of 0.02, so 2.32
  // proves the range was kept.
  expect(spanOf(viewport)).toBeCloseTo(2.32)
})

test('a log range set by hand can still be zoomed when the bars in view have gone below zero', () => {
  const viewport = openViewport({ candles: makeCandles(300) })
  viewport.setScaleType('log')
  viewport.setAutoScale(false)
  viewport.setCandles(
    makeCandles(300, 0, () => -37),
    true,
  )
  // The automatic range is negative here and its logarithm is NaN. The zoom must then ignore that
  // limit, or NaN would spread into the range.
  viewport.zoomPrice(10)
  expect(viewport.getRange().minPrice).toBeGreaterThan(0)
})
