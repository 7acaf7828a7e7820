/*
 * Drives a chart through its public calls and checks where the window, the crosshair and the
 * arrows end up, and what the host is told. Most tests open a chart with 300 bars, act, let the
 * frames run with `settle`, and then compare bar indices. Time comes from the test's own clock, so
 * waits are exact. The expected numbers rest on a plot that shows 73 bars at a candle width of 8.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openHandledChart } from '#chart/engine/input/hands.testing.ts'
import { openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

/**
 * The arrows are drawn in this colour so that `boundsOf` can find them among the pixels.
 */
const MAGENTA = '#ff00ff'

/**
 * Both ends are included, so 114 to 186 are 73 bars.
 */
const windowOf = ({ viewport }: TestChart) => [viewport.getStartIndex(), viewport.getEndIndex()]

/** Shows the 73 bars from 114 to 186, of 300. */
function openInTheMiddle() {
  const opened = openTestChart()
  // The bar is centred, with 36 bars on each side: 150 - 36 = 114 and 150 + 36 = 186.
  opened.chart.scrollToIndex(150)
  expect(windowOf(opened)).toEqual([114, 186])
  return opened
}

test('a move reports the zoom, the range and the wish for history, in that order; the same range only once', () => {
  const heard: string[] = []
  const { chart } = openTestChart({
    onZoomChange: (percent) => heard.push(`${percent} %`),
    onViewportChange: ({ startIndex }) => heard.push(`from ${startIndex}`),
    onLoadMore: () => void heard.push('more'),
  })
  // Drops what was reported while the chart opened.
  heard.length = 0
  // The first call is held at bar 0 and reports all three. The second leads to the same range, so
  // only the zoom is reported, and no second wish is sent while the first is unanswered.
  chart.scrollToIndex(-5)
  chart.scrollToIndex(0)
  expect(heard).toEqual(['100 %', 'from 0', 'more', '100 %'])
  chart.zoomByDelta(2)
  expect(heard).toContain('110 %')
})

// An answer of undefined means that bars are on their way, so the chart must wait. After false or
// a thrown error it may ask again, but only after a pause. `JSON.parse('{')` is there to throw.
test.each([
  { name: 'is loading', answer: () => undefined, asksAgain: false },
  { name: 'declines', answer: () => false, asksAgain: true },
  { name: 'fails', answer: () => JSON.parse('{') as boolean, asksAgain: true },
])('a host that $name is asked for earlier bars again: $asksAgain', ({ answer, asksAgain }) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  const onLoadMore = vi.fn(answer)
  const { chart, clock } = openTestChart({ onLoadMore })
  // Forgets earlier calls, lets time pass and tells whether the chart then asks. The waits add up:
  // 50 ms and then 30 ms make 80 ms, so the order of the two calls below matters.
  const asksAfter = (ms: number) => {
    onLoadMore.mockClear()
    clock.advance(ms)
    chart.ensureEarlierHistory()
    return onLoadMore.mock.calls.length > 0
  }
  // Centred on 77 the window starts at bar 41, which is not yet close enough to the first bar. On
  // 76 it starts at 40, and the chart asks.
  chart.scrollToIndex(77)
  expect(onLoadMore).not.toHaveBeenCalled()
  chart.scrollToIndex(76)
  expect(onLoadMore).toHaveBeenCalledOnce()
  expect({ at50: asksAfter(50), at30: asksAfter(30) }).toEqual({ at50: false, at30: asksAgain })
  chart.resetLoadMore()
  expect(asksAfter(80)).toBe(true)
  // The reset comes first, so that only the mark for the end of history can be what keeps the
  // chart silent.
  chart.resetLoadMore()
  chart.markNoMoreHistory()
  expect(asksAfter(80)).toBe(false)
})

// The window is 114 to 186. A cursor one bar outside moves it by that bar. Five bars outside,
// following moves it by five, to 119, while otherwise the cursor is centred: 191 - 36 = 155. When
// following, a cursor to the left of the window leaves it where it is.
test.each([
  { index: 186, follow: false, result: 'kept', start: 114 },
  { index: 187, follow: false, result: 'followed', start: 115 },
  { index: 113, follow: false, result: 'followed', start: 113 },
  { index: 191, follow: true, result: 'followed', start: 119 },
  { index: 191, follow: false, result: 'centered', start: 155 },
  { index: 113, follow: true, result: 'kept', start: 114 },
])('a replay cursor at $index, follow $follow: $result', ({ index, follow, result, start }) => {
  const opened = openInTheMiddle()
  expect(opened.chart.placeReplayCursor(index, follow)).toBe(result)
  expect(windowOf(opened)).toEqual([start, start + 72])
})

// Only the later end counts: 100 and 40 show 28 to 100, because 100 - 72 = 28. Past the last bar,
// 299, the window stops at 303, and before the first at 0. A time of NaN changes nothing.
test.each([
  { name: 'inside, given backwards', bars: [100, 40], shows: [28, 100] },
  { name: 'of one moment', bars: [100, 100], shows: [28, 100] },
  { name: 'after the bars', bars: [400, 450], shows: [231, 303] },
  { name: 'before the bars', bars: [-90, -40], shows: [0, 72] },
  { name: 'that is no time', bars: [NaN, 40], shows: [114, 186] },
])('another chart’s range $name ends at the right edge of a full plot', ({ bars: [from, to], shows }) => {
  const opened = openInTheMiddle()
  // Indices such as -90 or 450 have no bar, so their times come from the viewport and not from the
  // list of bars.
  const timeOf = (index = NaN) => (Number.isNaN(index) ? NaN : opened.viewport.indexToTime(index))
  opened.chart.setExternalRangeByTime(timeOf(from), timeOf(to))
  expect(windowOf(opened)).toEqual(shows)
  // The span asked for is not zoomed to; the candles keep their width.
  expect(opened.viewport.getCandleWidth()).toBe(8)
})

test('the right edge goes to the last bar at or before a time', () => {
  const { chart, viewport, bars } = openTestChart()
  // This is the last millisecond of bar 200, so a search for the nearest bar would wrongly give
  // 201.
  expect(chart.restoreRightEdgeByTime(bars[200]!.time + MINUTE_MS - 1, 4)).toBe(true)
  expect([viewport.getEndIndex(), viewport.getCandleWidth()]).toEqual([200, 4])
  // No bar is at or before this time, so the call reports false and the window starts at the first
  // bar.
  expect(chart.restoreRightEdgeByTime(bars[0]!.time - 1, 4)).toBe(false)
  expect(viewport.getStartIndex()).toBe(0)
})

test('another chart’s crosshair stands on a close. The host hears that values change, but of no pointer', () => {
  const onMouseMove = vi.fn()
  const onLinkedCrosshairMove = vi.fn()
  const { chart, context, bars, settle } = openTestChart({ onMouseMove, onLinkedCrosshairMove })
  // Ten minutes before the first bar, the crosshair is held at bar 0.
  chart.setExternalCrosshairByTime(bars[0]!.time - 10 * MINUTE_MS)
  expect(context.mousePosition).toMatchObject({ index: 0, price: bars[0]!.close, time: bars[0]!.time })
  expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(0)
  // The same bar again changes no value, so the host hears of it once. Clearing twice likewise
  // adds only one report.
  chart.setExternalCrosshairByTime(bars[0]!.time)
  settle()
  expect(onLinkedCrosshairMove).toHaveBeenCalledTimes(1)
  chart.clearExternalCrosshair()
  chart.clearExternalCrosshair()
  // Without a crosshair the legend falls back to the last bar, 299 of 300.
  expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(299)
  expect(onLinkedCrosshairMove).toHaveBeenCalledTimes(2)
  expect(onMouseMove).not.toHaveBeenCalled()
})

// On these types an element stands for a stretch of bars, so a bar's index and its place on the
// axis differ. What is reported must be the source bar of the element under the pointer.
test.each(['renko', 'range', 'line_break', 'point_figure'] as const)(
  '%s: pointer, linked crosshair and legend name the bar of the element',
  (chartType) => {
    const onMouseMove = vi.fn()
    const { chart, context, bars, mouse, settle } = openHandledChart({
      bars: generateBars({ count: 3000 }),
      onMouseMove,
    })
    chart.setChartType(chartType)
    settle()
    const slots = derivedSlotsOf(context)!
    const slot = slots.at(-5)!
    const { sourceIndex: index, time } = slot.bar
    mouse.move({ x: slot.x + 1, y: 200 })
    settle()
    expect(onMouseMove.mock.lastCall).toEqual([expect.objectContaining({ index, time })])
    expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(index)

    // Looks for a gap between elements. If one comes from bar 2900 and the next from 2904, the
    // crosshair is sent to 2903, which has no element, and must stand on the last one before it.
    // `findLast` matters as several elements may share a source bar.
    const next = slots.find(({ bar }) => bar.sourceIndex > index + 1)!.bar.sourceIndex
    const last = slots.findLast(({ bar }) => bar.sourceIndex < next)!
    chart.setExternalCrosshairByTime(bars[next - 1]!.time)
    settle()
    expect(context.mousePosition).toMatchObject({ x: last.x, index: last.bar.sourceIndex, time: last.time })
  },
)

test('a linked crosshair beyond the bricks in view stands on none of them, and comes back with its own', () => {
  const { chart, context, viewport, bars, settle } = openTestChart({ bars: generateBars({ count: 3000 }) })
  chart.setChartType('renko')
  chart.scrollToIndex(1000)
  settle()
  const { time } = bars[2500]!
  chart.setExternalCrosshairByTime(time)
  settle()
  // An x of -Infinity keeps the crosshair off the plot, while index and time still name bar 2500
  // for the legend.
  expect(context.mousePosition).toMatchObject({ x: -Infinity, index: 2500, time })
  expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(2500)
  chart.scrollToIndex(2600)
  settle()
  // Once bar 2500 is in the window, the crosshair takes the last brick made at or before it, and
  // with it that brick's index, which may be lower than 2500.
  const brick = derivedSlotsOf(context)!.findLast(({ bar }) => bar.sourceIndex <= 2500)!
  expect(viewport.getEndIndex()).toBeGreaterThan(2500)
  expect(context.mousePosition).toMatchObject({ x: brick.x, index: brick.bar.sourceIndex })
})

test('on a kagi chart, which keeps the axis of the bars, the legend tells the values of the pointed bar', () => {
  const onMouseMove = vi.fn()
  const { chart, viewport, mouse, settle } = openHandledChart({ onMouseMove })
  chart.setChartType('kagi')
  settle()
  mouse.move({ x: viewport.indexToX(280), y: 200 })
  settle()
  expect(onMouseMove.mock.lastCall).toEqual([expect.objectContaining({ index: 280 })])
  expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(280)
})

test('another chart’s crosshair tells no price that a replay hides', () => {
  const { chart, context, bars } = openTestChart()
  // Bar 280 lies behind the clip, so the crosshair is held at 250 and shows that bar's close.
  chart.setReplayClipIndex(250)
  chart.setExternalCrosshairByTime(bars[280]!.time)
  expect(context.mousePosition).toMatchObject({ index: 250, price: bars[250]!.close })
})

test('beside the elements of a derived type the pointer has no time', () => {
  const onMouseMove = vi.fn()
  const { chart, context, mouse, settle } = openHandledChart({ onMouseMove })
  chart.setChartType('renko')
  chart.setRenkoOptions({ mode: 'fixed', fixedSize: 2 })
  settle()
  // A point 100 pixels left of the first element belongs to no bar, which the host is told by a
  // time of NaN.
  mouse.move({ x: derivedSlotsOf(context)![0]!.x - 100, y: 200 })
  settle()
  expect(onMouseMove.mock.lastCall).toEqual([expect.objectContaining({ time: NaN })])
})

test('another chart’s crosshair keeps to its bar through a coast, unreported', () => {
  const onMouseMove = vi.fn()
  const { chart, context, viewport, bars, mouse, settle } = openHandledChart({ onMouseMove })
  mouse.fling()
  // The fling itself may have reported moves; only those after the crosshair is set count here.
  onMouseMove.mockClear()
  chart.setExternalCrosshairByTime(bars[230]!.time)
  settle()
  // Worked out after the coast has ended, since the bar's x changes while the chart moves.
  const place = { x: viewport.indexToX(230), y: viewport.priceToY(bars[230]!.close) }
  expect(context.mousePosition).toMatchObject({ index: 230, ...place })
  expect(onMouseMove).not.toHaveBeenCalled()
})

test('without bars nothing moves and nothing is reported', () => {
  const onViewportChange = vi.fn()
  const { chart, clock } = openTestChart({ bars: [], onViewportChange })
  chart.scrollToIndex(3)
  chart.setExternalRangeByTime(1, 2)
  chart.setExternalCrosshairByTime(1)
  chart.flashArrowAtIndex(0, 'neutral')
  expect({ cursor: chart.placeReplayCursor(3), restored: chart.restoreRightEdgeByTime(1, 8) }).toEqual({
    cursor: 'kept',
    restored: false,
  })
  // No frame may be waiting either, so the arrow flash must not have begun.
  expect([onViewportChange.mock.calls.length, clock.frames.size]).toEqual([0, 0])
})

test('a coast does not carry the chart away from where it was sent', () => {
  const opened = openHandledChart()
  opened.mouse.fling()
  // The jump comes while the coast still runs. Had the coast gone on, the window would end
  // elsewhere than 114 to 186.
  opened.chart.scrollToIndex(150)
  opened.settle()
  expect(windowOf(opened)).toEqual([114, 186])
})

test.each([false, true])('an arrow flashes above its bar on the overlay alone; inverted: %s', (isInverted) => {
  const { chart, context, viewport, bars, frame, settle, boundsOf } = openInTheMiddle()
  chart.setInvertScale(isInverted)
  settle()
  const drawCandles = vi.spyOn(context.renderers.candlestickRenderer, 'render')
  chart.flashArrowAtIndex(150, 'bullish', { color: MAGENTA })
  // Nine frames are few enough for the flash to be still running.
  for (let i = 0; i < 9; i++) frame()
  const glow = boundsOf(MAGENTA, 'overlay')!
  // On an inverted scale the low is the upper end of the bar on the screen.
  const barTop = viewport.priceToY(isInverted ? bars[150]!.low : bars[150]!.high)
  expect(Math.abs(glow.x + glow.width / 2 - viewport.indexToX(150))).toBeLessThan(2)
  // The centre of the glow's round lower end should be 12 pixels above the bar, but never higher
  // than 34: a bar top at 200 gives 188, one at 40 gives 34.
  expect(Math.abs(glow.y + glow.height - glow.width / 2 - Math.max(34, barTop - 12))).toBeLessThan(3)
  expect(drawCandles).not.toHaveBeenCalled()
})

test('a flash stays on its bar when earlier ones arrive, and leaves an arrow until that is cleared', () => {
  const all = generateBars({ count: 400 })
  // The chart starts with bars 100 to 399, so its bar 280 is number 380 of them all and gets that
  // index once the first hundred are added.
  const { chart, context, frame, settle, boundsOf } = openTestChart({ bars: all.slice(100) })
  chart.flashArrowAtIndex(280, 'bearish', { color: MAGENTA })
  frame()
  chart.prependCandles(all.slice(0, 100))
  settle()
  expect(context.patternArrowMarker).toEqual({ index: 380, direction: 'bearish', color: MAGENTA })
  expect(boundsOf(MAGENTA, 'overlay')).toBeUndefined()

  chart.flashArrowAtIndex(390, 'bearish')
  chart.clearPatternEnhancements()
  settle()
  expect(context.patternArrowMarker).toBeNull()

  // Only 50 bars remain, so index 390 has no bar. The flash ends without leaving an arrow.
  chart.flashArrowAtIndex(390, 'bearish')
  chart.setCandles(all.slice(0, 50))
  settle()
  expect(context.patternArrowMarker).toBeNull()
})

test('an arrow is shown for its own time, whatever an earlier one had left', () => {
  const { chart, context, clock, settle } = openTestChart()
  const arrowAfter = (ms: number) => {
    clock.advance(ms)
    settle()
    return context.patternArrowMarker?.index
  }
  chart.flashArrowAtIndex(100, 'bullish', { stayMs: 4000 })
  expect(arrowAfter(3000)).toBe(100)
  // The second arrow starts at 3000 ms. At 5000 ms the first one's 4000 ms are over, which must
  // not remove the second; at 7500 ms its own time is over too.
  chart.flashArrowAtIndex(200, 'neutral', { stayMs: 4000 })
  expect([arrowAfter(2000), arrowAfter(2500)]).toEqual([200, undefined])
  chart.flashArrowAtIndex(100, 'bullish', { stayMs: 4000 })
  expect(arrowAfter(60_000), 'after a while on a hidden page, which draws no frames').toBeUndefined()
})
