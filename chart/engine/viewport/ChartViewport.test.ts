/*
 * Checks the viewport through its public methods, on generated daily bars in a plot that holds 100
 * slots at the default width. Most tests open a view, move it, and compare the window's slots or
 * the pixels of a known bar with exact numbers. Two tests drive it with seeded random input
 * instead, so a failure repeats with the same sequence. The last one runs many operations in
 * random order and checks rules that must hold after each step.
 */
import { describe, expect, test } from 'vitest'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import type { ChartViewport } from './ChartViewport.ts'
import { indexToX, priceToY } from './projection.ts'
import { makeCandle, makeCandles, openViewport } from './viewport.testing.ts'

failOnLeaks()

const slotsOf = (viewport: ChartViewport) => [viewport.getStartIndex(), viewport.getEndIndex()]
/**
 * Goes through the bar's time because its index changes when older bars are prepended, while its
 * day does not.
 */
const xOfDay = (viewport: ChartViewport, day: number) => viewport.indexToX(viewport.timeToIndex(makeCandle(day).time))

test('a fresh view shows the latest bars with room on the right, also when the size comes after the bars', () => {
  const late = openViewport({ width: 0 })
  // This view received its bars while it had no width, so the window can be placed properly only
  // now.
  late.setSize(1073, 434)
  for (const viewport of [openViewport(), late]) {
    // The last of 1,000 bars is 999, so slots 1000 to 1004 are the five empty ones on the right.
    expect(slotsOf(viewport)).toEqual([905, 1004])
    expect(viewport.indexToX(905)).toBe(8)
    expect(viewport.getVisibleCandles()).toEqual(makeCandles(95, 905))
    expect(viewport.getRange()).toMatchObject({ startTime: makeCandle(905).time, endTime: makeCandle(1004).time })
  }
})

test('labels at the right edge push the latest bar aside, and only that', () => {
  const viewport = openViewport()
  viewport.setRightLabelWidth(81)
  expect(slotsOf(viewport)).toEqual([909, 1008])
  viewport.setRightLabelWidth(0)
  expect(slotsOf(viewport)).toEqual([905, 1004])
  viewport.pan(-200)
  viewport.setRightLabelWidth(81)
  // The pan moved 20 bars of 10 px, from 905 to 925. The latest bar then stands far left of the
  // labels, so their width changes nothing.
  expect(slotsOf(viewport)).toEqual([925, 1024])
  viewport.pan(1000)
  viewport.setRightLabelWidth(0)
  expect(slotsOf(viewport)).toEqual([825, 924])
  viewport.setRightLabelWidth(81)
  viewport.resetView()
  expect(slotsOf(viewport)).toEqual([909, 1008])
})

describe('zooming', () => {
  test.each([{ anchorX: 333 }, { anchorX: 1000 }, { anchorX: undefined }])(
    'in and out at $anchorX gives the same picture',
    ({ anchorX }) => {
      const viewport = openViewport()
      // Rounding to six decimals absorbs the floating-point error of repeated widening and
      // narrowing.
      const picture = () => [...slotsOf(viewport), viewport.indexToX(950).toFixed(6), viewport.priceToY(100).toFixed(6)]
      const before = picture()
      viewport.setSmoothZoomPrice(true)
      // The steps add up to zero, so their 5 % factors cancel, provided that no zoom on the way is
      // cut short by a limit.
      for (const steps of [2, 2, 0.3, 7, -7, -0.3, -2, -2, -9, 9]) viewport.zoom(steps, anchorX)
      // Smooth zooms only ease the price range towards its goal. Without this call the price
      // compared below could still be on its way.
      viewport.finishZoomGesture()
      expect(picture()).toEqual(before)
    },
  )

  test('keeps the bar under the pointer up to the limits, where nothing changes any more', () => {
    const viewport = openViewport()
    // Moves 300 bars back, to slots 605 to 704. Bar 640 then has enough bars on both sides to stay
    // under the pointer even at the narrowest width.
    viewport.pan(3000)
    const x = viewport.indexToX(640)
    for (const [steps, width] of [
      [100, 50],
      [-100, 1],
    ] as const) {
      viewport.zoom(steps, x)
      const version = viewport.getVersion()
      // The second zoom meets the limit already reached, so it must not raise the version.
      viewport.zoom(steps, x)
      expect([viewport.getCandleWidth(), viewport.getVersion()]).toEqual([width, version])
      expect(viewport.indexToX(640)).toBeCloseTo(x)
    }
  })
})

describe('panning', () => {
  test('follows the pointer by whole bars through zooms, ticks, older bars and layout changes', () => {
    const random = seededRandom(6)
    const viewport = openViewport({ candles: makeCandles(5000) })
    viewport.pan(20_000)
    let firstDay = 0
    const interruptions = [
      () => viewport.prependCandles(makeCandles(12, (firstDay -= 10))),
      () => viewport.updateLastCandle(makeCandle(4999, 50 + 100 * random())),
      () => viewport.setSupplementalPriceSources([{ values: [] }]),
      () => viewport.setSize(1073, 300 + 200 * random()),
      () => viewport.setCandles(makeCandles(5000 - firstDay, firstDay), true),
      () => viewport.zoomPrice(3),
    ]
    for (let drag = 0; drag < 20; drag++) {
      viewport.zoom(8 * random() - 4, 1000 * random())
      const step = viewport.getCandleWidth() + viewport.getCandleSpacing()
      // Read after the zoom, which may move day 3000, so that only the drag's own pans count from
      // here.
      let pointerX = xOfDay(viewport, 3000)
      for (const interrupt of interruptions) {
        const dxPx = 80 * random() - 40
        viewport.pan(dxPx)
        pointerX += dxPx
        const x = xOfDay(viewport, 3000)
        // The window moves by whole bars and carries the remaining pixels over, so the bar may
        // trail the pointer by less than one step, and the error must not add up.
        expect(Math.abs(x - pointerX)).toBeLessThan(step)
        interrupt()
        // The interruption itself must not shift the bar, nor lose the pixels carried over.
        expect(xOfDay(viewport, 3000)).toBeCloseTo(x)
      }
      viewport.finishPanning()
    }
  })

  test('out of the right margin moves by exactly the dragged bars', () => {
    const viewport = openViewport()
    const x = viewport.indexToX(950)
    viewport.pan(200)
    expect(viewport.indexToX(950)).toBe(x + 200)
  })

  test.each([1, 5, 1000])('far past both ends of %i bars keeps bars in view, and turns back at once', (count) => {
    const viewport = openViewport({ candles: makeCandles(count) })
    for (const direction of [1, -1]) {
      viewport.pan(direction * 1e6)
      // With 1 bar the bound is 0.5, so that bar must show; with 5 it is 2.5, so three must; with
      // 1,000 it is 25.
      expect(viewport.getVisibleCandles().length).toBeGreaterThanOrEqual(Math.min(25, count / 2))
      const start = viewport.getStartIndex()
      // Only 20 px back must move the window: the distance dragged beyond the limit is not stored
      // up.
      viewport.pan(-direction * 20)
      expect(viewport.getStartIndex()).not.toBe(start)
    }
  })

  test('does nothing while all bars stand centred in the plot', () => {
    const viewport = openViewport({ candles: makeCandles(4) })
    viewport.setRange(0, 3)
    viewport.pan(300)
    // The middle of bars 0 to 3 is index 1.5. Half a gap is added because a slot includes the gap
    // after its body, and the result is the centre of a plot 1005 px wide that starts at 4 px.
    expect(viewport.indexToX(1.5) + viewport.getCandleSpacing() / 2).toBeCloseTo(4 + 1005 / 2)
  })
})

describe('arriving bars', () => {
  test('a new bar moves a window that shows the last bar, and no other', () => {
    const viewport = openViewport()
    viewport.appendNewCandle(makeCandle(1000))
    expect(slotsOf(viewport)).toEqual([906, 1005])
    viewport.pan(500)
    const [range, version] = [viewport.getRange(), viewport.getVersion()]
    // The window now ends at 955, so the new bar is out of view. Its price of 900 would show up in
    // the range if it were counted.
    viewport.appendNewCandle(makeCandle(1001, 900))
    expect([viewport.getRange(), viewport.getVersion()]).toEqual([range, version])
  })

  test('a chart that starts empty fills the plot before it scrolls', () => {
    const viewport = openViewport({ candles: [] })
    for (const candle of makeCandles(50)) viewport.appendNewCandle(candle)
    expect(viewport.getVisibleCandles()).toHaveLength(50)
  })

  test('a replaced series keeps the same bars in view only when asked to', () => {
    const viewport = openViewport()
    viewport.setCandles(makeCandles(1230, -200), true)
    // The new series begins 200 days earlier, so 905 becomes 1105. The 30 newer bars at its end do
    // not pull the window along.
    expect(slotsOf(viewport)).toEqual([1105, 1204])
    viewport.setCandles(makeCandles(300))
    expect(slotsOf(viewport)).toEqual([205, 304])
  })
})

test.each([
  { name: 'the latest bars keep their usual room', panPx: 0, slots: [953, 1002] },
  { name: 'older bars keep their right edge', panPx: 3000, slots: [655, 704] },
  { name: 'the earliest bars stay', panPx: 1e6, slots: [1, 50] },
])('in a narrower chart $name', ({ panPx, slots }) => {
  const viewport = openViewport()
  viewport.pan(panPx)
  viewport.setSize(573, 434)
  expect(slotsOf(viewport)).toEqual(slots)
})

test.each([50, 400, 900])('a range of %i bars is fitted into the plot, its end first', (count) => {
  const viewport = openViewport()
  viewport.setRange(950 - count + 1, 950)
  expect(viewport.indexToX(950)).toBeLessThan(1009)
  expect(viewport.indexToX(950)).toBeGreaterThan(995)
  // At the minimum width of 1 px a step takes 2 px, so 1005 px hold 502 bars. A range of 900
  // therefore loses its start and keeps its end.
  expect(viewport.getVisibleCandles()).toHaveLength(Math.min(count, 502))
})

test.each([
  { right: 500, fits: true, slots: [401, 500] },
  { right: 49, fits: false, slots: [0, 49] },
  { right: 5, fits: false, slots: [0, 99] },
])('a right edge at bar $right shows $slots', ({ right, fits, slots }) => {
  const viewport = openViewport()
  expect(viewport.setRightEdgeWithCandleWidth(right, 8)).toBe(fits)
  expect(slotsOf(viewport)).toEqual(slots)
})

test('cutting the bars for a replay moves nothing, through a new panel, older bars and a shorter series', () => {
  const viewport = openViewport()
  const pixels = () => [xOfDay(viewport, 910), viewport.priceToY(95), viewport.priceToY(105)]
  // The matchers let the later comparison of the whole list tolerate rounding.
  const before = pixels().map((px) => expect.closeTo(px))
  expect(viewport.setClipIndex(915, true)).toBe(true)
  viewport.getConfig().padding.bottom += 120
  // The padding was changed in place, which the viewport cannot notice, so it has to be told.
  viewport.recalculate()
  viewport.prependCandles(makeCandles(50, -50))
  // The series now runs from day -100 to day 915 and ends at the clipped bar. Day 915 has index
  // 1015, which the clip must follow.
  viewport.setCandles(makeCandles(1016, -100), true, true)
  expect(pixels()).toEqual(before)
  expect(viewport.getClipIndex()).toBe(1015)
  expect(viewport.getVisibleCandles().at(-1)).toEqual(makeCandle(915))
})

test.each([0, 1, 3, 500])('no operation on %i bars leaves a broken or unannounced transform', (count) => {
  const random = seededRandom(count + 1)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const signed = (size: number) => (2 * random() - 1) * size
  const viewport = openViewport({ candles: makeCandles(count) })
  // These track the outermost days, so that appended and prepended bars join the series without a
  // gap.
  let [firstDay, lastDay] = [0, count - 1]
  const operations = [
    () => viewport.pan(signed(3000)),
    () => viewport.zoom(signed(60), pick([undefined, signed(1200)])),
    () => viewport.setSize(pick([1, 30, 80, 400, 1073]), pick([1, 434])),
    () => viewport.zoomPrice(signed(50)),
    () => viewport.panVertical(signed(900)),
    () => viewport.setScaleType(pick(['linear', 'log', 'percent'] as const)),
    () => viewport.setInvertScale(random() < 0.5),
    () => viewport.updateLastCandle(makeCandle(lastDay, 100 + signed(50))),
    () => count > 3 && viewport.appendNewCandle(makeCandle(++lastDay)),
    () => count > 3 && viewport.prependCandles([makeCandle(--firstDay)]),
    () => viewport.setRange(signed(600), signed(600)),
    () => viewport.setClipIndex(pick([-1, -1, count >> 1]), random() < 0.5),
    () => viewport.scrollToEarliest(),
    () => viewport.resetView(),
  ]
  const probe = () => [viewport.indexToX(0), viewport.priceToY(100), viewport.yToPrice(50)]
  for (let i = 0; i < 2000; i++) {
    const [before, version] = [probe(), viewport.getVersion()]
    pick(operations)()
    const snapshot = viewport.toSnapshot()
    expect(probe().every(Number.isFinite) && slotsOf(viewport).every(Number.isInteger)).toBe(true)
    // The free functions applied to a snapshot must agree exactly with the viewport's own methods.
    expect([indexToX(snapshot, 0), priceToY(snapshot, 100)]).toEqual(probe().slice(0, 2))
    // A clip may hide every bar in the window, so both sides are true while one is set. Otherwise
    // bars must show exactly when the series has any.
    expect(viewport.getVisibleCandles().length > 0 || viewport.getClipIndex() >= 0).toBe(
      count > 0 || viewport.getClipIndex() >= 0,
    )
    // Anything cached by version relies on this: an unchanged version means an identical
    // transform.
    if (viewport.getVersion() === version) expect(probe()).toEqual(before)
  }
})
