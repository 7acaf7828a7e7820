/*
 * Checks derived chart types through what the time axis and the pointer report on a rendered
 * chart. A helper opens a chart of one type and reads its elements back by asking for the hovered
 * element at each axis mark. The tests then pan, change type or options, replay and tick, and
 * check which elements show, which bars they come from and how the price range follows.
 */
import { expect, test } from 'vitest'
import { formatAxisPrice } from '#chart/engine/axes/price/priceLabels.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { openTestChart } from '#chart/engine/openTestChart.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { hoveredElementAt, timeAxisMarksOf } from './derivedAxis.ts'
import { candlesAt } from './derivedBars.testing.ts'

failOnLeaks()

const SLOTTED = ['renko', 'range', 'line_break', 'point_figure'] as const

function openDerived(chartType: ChartType, bars: Candle[], size?: number) {
  const opened = openTestChart({ bars })
  const { chart, context } = opened
  chart.setChartType(chartType)
  // One size serves the three types that have such an option; line break has none and ignores it.
  if (size) {
    chart.setRenkoOptions({ mode: 'fixed', fixedSize: size })
    chart.setRangeOptions({ mode: 'fixed', rangeSize: size })
    chart.setPointFigureConfig({ autoBoxSize: false, boxSize: size })
  }
  opened.settle()
  // A type without slots has no marks and gives an empty list.
  const elements = () => (timeAxisMarksOf(context) ?? []).map(({ x }) => hoveredElementAt(context, x)!)
  return { ...opened, elements }
}

test('a few bricks stand at the right edge, a twentieth of the plot each, and answer the pointer', () => {
  // The bar at 12 completes the bricks 10 to 11 and 11 to 12, and the bar at 13 completes the
  // third. Three bricks would fill the plot, but the layout cuts it into at least 20 slots.
  const { context, viewport, bars, chart } = openDerived('renko', candlesAt([10, 12, 13]), 1)
  const slot = viewport.getChartWidth() / 20
  const right = viewport.getConfig().width - viewport.getConfig().padding.right
  const { time } = bars[2]!
  expect(hoveredElementAt(context, right - 0.9 * slot)).toEqual({
    x: expect.closeTo(right - slot / 2),
    time,
    index: 2,
    bar: { time, open: 12, high: 13, low: 12, close: 13, volume: 0 },
    previousBar: { time: bars[1]!.time, open: 11, high: 12, low: 11, close: 12, volume: 0 },
  })
  // The three bricks reach 3 slots back from the right edge, so 3.1 slots is just before the first
  // one.
  expect([right + 1, right - 3.1 * slot].map((x) => hoveredElementAt(context, x))).toEqual([null, null])
  expect(chart.getRenderDiagnostics()).toMatchObject({ renderedBrickCount: 3, renderFallback: false })
})

test('a column reads from its start price to its end price', () => {
  const { elements } = openDerived('point_figure', candlesAt([10, 15, 12]), 1)
  // The column of rising prices ends at 15, so the falling one starts a box lower, at 14, and its
  // open is above its close.
  expect(elements().at(-1)).toMatchObject({ index: 2, bar: { open: 14, high: 14, low: 12, close: 12 } })
})

test.each(SLOTTED)('%s follows the window, and widens the price range only while it is the type', (type) => {
  const { chart, context, viewport, settle, elements } = openDerived(type, generateBars({ count: 3000 }))
  viewport.pan(5000)
  chart.render()
  settle()
  const shown = elements()
  expect(shown.at(-1)!.index).toBeLessThanOrEqual(viewport.getEndIndex())
  expect(shown.at(-1)!.index).toBeGreaterThan(viewport.getStartIndex())
  const { minPrice, maxPrice } = viewport.getRange()
  expect(shown.every(({ bar }) => bar.low > minPrice && bar.high < maxPrice)).toBe(true)
  chart.setScaleType('percent')
  // The percent scale counts from the open of the first element shown, not from a candle.
  expect(formatAxisPrice(context, shown[0]!.bar.open)).toBe('0.00%')
  chart.setScaleType('linear')

  // Kagi is not laid out in slots, so it has no marks of its own and must give up the price range
  // that the elements had widened.
  chart.setChartType('kagi')
  settle()
  expect(timeAxisMarksOf(context)).toBeNull()
  expect(viewport.getRange().maxPrice - viewport.getRange().minPrice).toBeLessThan(maxPrice - minPrice)
})

test.each([
  { name: 'another type', change: (chart: ChartController) => chart.setChartType('line') },
  { name: 'a smaller brick', change: (chart: ChartController) => chart.setRenkoOptions({ fixedSize: 0.05 }) },
])('after a pan, $name does not inherit the bricks’ price range, unless it was set by hand', ({ change }) => {
  for (const isByHand of [false, true]) {
    const { chart, viewport, settle } = openDerived('renko', generateBars({ count: 3000, volatility: 0.01 }), 5)
    viewport.pan(100)
    // Moving the prices by hand ends automatic scaling, and such a range must survive the change.
    if (isByHand) viewport.panVertical(5)
    const before = viewport.getRange()
    change(chart)
    settle()
    const after = viewport.getRange()
    if (!isByHand) viewport.resetPriceScale()
    // In the automatic case a further reset must change nothing, which shows that no leftover
    // width was still narrowing away.
    expect(after).toEqual(isByHand ? before : viewport.getRange())
  }
})

test.each(SLOTTED)('%s has nothing to show or to point at in a window past the replay clip', (type) => {
  const { chart, settle, elements } = openDerived(type, generateBars({ count: 3000 }))
  // The window stays at the newest bars while the known ones end at 1000, so the visible range is
  // empty.
  chart.setReplayClipIndex(1000, true)
  settle()
  expect(elements()).toEqual([])
})

test.each(SLOTTED)('%s in replay shows what the bars up to the clip would', (type) => {
  const bars = generateBars({ count: 400 })
  const replay = openDerived(type, bars)
  // From 380 to 381 the series can continue with one more bar, but 360 lies behind it and forces a
  // rebuild from the first bar.
  for (const clip of [380, 381, 360]) {
    replay.chart.setReplayClipIndex(clip)
    replay.settle()
    const cut = openDerived(type, bars.slice(0, clip + 1))
    expect(
      replay
        .elements()
        .slice(-5)
        .map(({ bar }) => bar),
    ).toEqual(
      cut
        .elements()
        .slice(-5)
        .map(({ bar }) => bar),
    )
  }
})

// At this size a move of 1 in price is a million bricks, so the newest elements appear only if the
// older ones are counted and never built.
test.each(SLOTTED)('%s draws a size of a millionth on a price of 60,000', (type) => {
  const { elements } = openDerived(type, generateBars({ count: 20_000, price: 60_000 }), 1e-6)
  expect(elements().at(-1)!.index).toBeGreaterThan(19_900)
})

test('a tick leaves the automatic box size alone, and the chart comes to rest', () => {
  const { chart, context, bars, frame, settle } = openDerived('candle', generateBars({ count: 30 }))
  const { pointFigureRenderer } = context.renderers
  // The size is read before the tick and again after the switch. Doubling the high makes the last
  // bar's range huge, which would show in a size that took that bar in.
  const size = pointFigureRenderer.getBoxSize()
  const last = bars.at(-1)!
  chart.updateLatestCandles([{ ...last, close: last.close + 0.05, high: 2 * last.high }])
  frame()
  chart.setChartType('point_figure')
  settle()
  expect([size, pointFigureRenderer.getBoxSize()]).toEqual([0.2, 0.2])
  expect(context.renderers.candlestickRenderer.hasActiveRealtimeMotion()).toBe(false)
})
