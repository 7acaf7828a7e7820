/*
 * Runs the grid renderer inside a whole test chart and checks the texts on both axes, the vertical
 * lines and the scale badge. The cases load bars, move or reconfigure the chart, render, and then
 * read either the label boxes that the renderer kept or the texts recorded while it drew. Since
 * the boxes date from the last render, a case that moves the viewport has to render again before
 * it reads them.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { countDifferences, openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { timeAxisMarksOf } from '#chart/engine/series/derived/derivedAxis.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { at } from '#packages/core/markets/sessions/sessions.testing.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { normalizeGridIntervalCandles, verticalGridLines } from './gridLines.ts'
import { GridRenderer } from './GridRenderer.ts'

failOnLeaks()

/**
 * The symbol and timeframe are set before the bars, and the chart settles last, so that the labels
 * a caller reads belong to this series.
 */
function openSeries(code: string, market: string, timeframe: string, bars: readonly Candle[]) {
  const opened = openTestChart({ width: 1000 })
  opened.chart.setSymbol(code, code, market)
  opened.chart.setTimeframe(timeframe)
  opened.chart.setCandles(bars)
  opened.settle()
  return opened
}

const barsAt = (times: number[]) => generateBars({ count: times.length }).map((bar, i) => ({ ...bar, time: times[i]! }))
const timeLabels = ({ context }: TestChart) => context.renderers.gridRenderer.getTimeAxisLabels()
const timeTexts = (opened: TestChart) => timeLabels(opened).map(({ text }) => text)
/**
 * Repeats the prices over 60 bars. With 50 threes and one 3000 the cycle is 51 long, so only bar
 * 50 gets 3000, and bars 51 to 59 start again at 3.
 */
const flatBars = (prices: number[]) =>
  generateBars({ count: 60 }).map((bar, i) => {
    const price = prices[i % prices.length]!
    return { ...bar, open: price, high: price, low: price, close: price }
  })

test.each([
  { name: 'ordinary prices', bars: generateBars({ count: 300 }) },
  { name: 'one bar', bars: generateBars({ count: 1 }) },
  { name: 'equal prices', bars: flatBars([50]) },
  { name: 'two price steps', bars: flatBars([10, 10.01, 10.02]) },
  { name: 'one bar a thousand times the rest', bars: flatBars([...Array<number>(50).fill(3), 3000]) },
  { name: 'tiny prices', bars: generateBars({ count: 300, price: 1e-8 }) },
  { name: 'huge prices', bars: generateBars({ count: 300, price: 1e7 }) },
])('labels differ and never touch, on any scale and size: $name', ({ bars }) => {
  const { chart, context, setSize } = openTestChart({ bars, pixelRatio: 1.25 })
  for (const scale of ['linear', 'log', 'percent'] as const) {
    for (const [width, height] of [
      [800, 500],
      [300, 90],
      [40, 300],
    ] as const) {
      chart.setScaleType(scale)
      chart.setInvertScale(width === 300)
      setSize(width, height)
      const grid = context.renderers.gridRenderer
      const texts = recordTexts(context.ctx, () => grid.render())
      const prices = grid.getPriceAxisLabels().map(({ text }) => text)
      expect(new Set(prices).size).toBe(prices.length)
      if (width === 800) expect(prices.length).toBeGreaterThan(0)
      // The comparisons include equality, so two boxes that merely share an edge count as
      // touching. Price labels, time labels and the badge letter are all compared with one
      // another.
      const touching = texts.filter((a) =>
        texts.some(
          (b) =>
            a !== b && a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height,
        ),
      )
      expect(touching).toEqual([])
    }
  }
})

test('a year beats a day and a day the hours, and clock labels keep one rhythm', () => {
  // The last bar falls at noon on 2 January. The midnight of 1 January must read 2026 rather than
  // 1, while those beside it read 31 and 2.
  const lastTime = Date.UTC(2026, 0, 2, 12)
  const hours = openSeries('BTC/USDT', 'FX', '1h', generateBars({ count: 300, intervalMs: HOUR_MS, lastTime }))
  hours.viewport.setRightEdgeWithCandleWidth(299, 5)
  hours.context.renderPipeline.renderSync()
  expect(timeTexts(hours).join(' ')).toContain('31 12:00 2026 12:00 2')

  const minutes = openSeries('BTC/USDT', 'FX', '1m', generateBars({ count: 300, lastTime: lastTime - HOUR_MS }))
  minutes.viewport.setRightEdgeWithCandleWidth(299, 6)
  minutes.context.renderPipeline.renderSync()
  expect(timeTexts(minutes).join(' ')).toContain('10:00 10:15 10:30 10:45')
})

test('mainland bars are named by their close', () => {
  // The stamps lie an hour before the closes: the bar of 10:30 is labelled 11:30, and the next
  // one, of 13:00, is labelled 14:00.
  const times = ['09:30', '10:30', '13:00', '14:00'].map((clock) => at(`03-02 ${clock}`))
  const opened = openSeries('600519.SH', 'SH', '1h', barsAt(times))
  opened.viewport.setRightEdgeWithCandleWidth(6, 50)
  opened.context.renderPipeline.renderSync()
  expect(timeTexts(opened).join(' ')).toContain('11:30 14:00 15:00')
})

// Midnight UTC is still the evening before in New York, so a stamp read on that clock would give
// the previous day, quarter or year.
test.each([
  ['1d', (i: number) => Date.UTC(2026, 0, 5) + i * 7 * DAY_MS, /^202\d\/\d\d\/\d\d$/],
  ['1q', (i: number) => Date.UTC(1960, 3 * i, 1), /^\d{4}\/(01|04|07|10)$/],
  ['1y', (i: number) => Date.UTC(1900 + i, 0, 1), /^\d{4}$/],
])('a US bar of %s keeps the date of its stamp', (timeframe, timeOf, pattern) => {
  const opened = openSeries('AAPL', 'US', timeframe, barsAt(Array.from({ length: 200 }, (_, i) => timeOf(i))))
  // The axis may go on past the last bar, index 199, where there is no stamp to compare with. A
  // box stores its left edge, so half the width is added to get the bar's x.
  const labels = timeLabels(opened).filter(({ x, width }) => opened.viewport.xToIndex(x + width / 2) < 200)
  expect(labels.length).toBeGreaterThan(4)
  for (const { text, x, width } of labels) {
    const stamp = new Date(timeOf(opened.viewport.xToIndex(x + width / 2))).toISOString().replaceAll('-', '/')
    expect(text).toMatch(pattern)
    expect(stamp.slice(0, text.length)).toBe(text)
  }
})

test('blind training replaces every date of its own symbol only', () => {
  const opened = openSeries('600519.SH', 'SH', '1m', generateBars({ count: 300 }))
  const blind = { active: true, questionNo: 1, anchorTime: opened.viewport.indexToTime(299), symbolCode: '600519.SH' }
  opened.chart.setTrainingBlindState(blind)
  opened.settle()
  // At least five labels must follow one another, each a T with an optional signed distance.
  expect(timeTexts(opened).join(' ')).toMatch(/^(T([−+]\d+)? ?){5,}$/)
  opened.chart.setTrainingBlindState({ ...blind, symbolCode: 'AAPL' })
  opened.settle()
  expect(timeTexts(opened).join(' ')).not.toContain('T')
})

test('the elements of a derived type carry the time labels', () => {
  const opened = openSeries('BTC/USDT', 'FX', '1d', generateBars({ count: 900, intervalMs: DAY_MS }))
  opened.chart.setChartType('point_figure')
  opened.settle()
  const marks = timeAxisMarksOf(opened.context)!
  expect(timeLabels(opened).length).toBeGreaterThan(0)
  for (const { text, x, width } of timeLabels(opened)) {
    // The tolerance covers the rounding from taking off half the width and adding it again. If no
    // mark matched, reading its time would fail the test.
    const mark = marks.find((candidate) => Math.abs(candidate.x - x - width / 2) < 0.01)!
    expect(text).toBe(new Date(mark.time).toISOString().slice(0, 10).replaceAll('-', '/'))
  }
})

test('fixed grid lines stay on their bars through a pan', () => {
  const { chart, context, viewport } = openTestChart()
  chart.setGridInterval('fixed', 20.7)
  for (const dx of [0, 37]) {
    viewport.pan(dx)
    // The interval of 20.7 is cut to 20, so each line must stand on a bar index divisible by 20
    // before and after the pan. An empty list would fail too, as its set lacks 0.
    const bars = verticalGridLines(context, [], null).map((x) => viewport.xToIndex(x) % 20)
    expect(new Set(bars)).toEqual(new Set([0]))
  }
  expect([NaN, '5', 0, -5, 1e6].map(normalizeGridIntervalCandles)).toEqual([20, 20, 1, 1, 10_000])
})

test.each([
  { name: 'theme', change: ({ chart }: TestChart) => chart.setTheme(CLASSIC_LIGHT_THEME) },
  { name: 'size', change: ({ setSize }: TestChart) => setSize(900, 620) },
  { name: 'panel', change: ({ chart }: TestChart) => chart.setShowVolume(true) },
])('the kept grid lines follow a new $name', ({ change }) => {
  const opened = openTestChart({ pixelRatio: 1.5 })
  const { context } = opened
  change(opened)
  opened.settle()
  const kept = opened.pixels()
  // The new renderer starts with nothing kept and has to draw its lines afresh. Equal pixels show
  // that the old one didn't reuse an image from before the change.
  Object.assign(context.renderers, { gridRenderer: new GridRenderer(context) })
  context.renderPipeline.renderSync()
  expect(countDifferences(kept, opened.pixels())).toBe(0)
})

// On a phone only a manual scale gets a badge, while a desktop shows one for an automatic scale
// too.
test.each([
  { mobile: false, isAuto: true, letters: ['A'] },
  { mobile: true, isAuto: true, letters: [] },
  { mobile: true, isAuto: false, letters: ['M'] },
])('the scale badge: %o', ({ mobile, isAuto, letters }) => {
  const { context, viewport } = openTestChart({ mobile })
  viewport.setAutoScale(isAuto)
  const texts = recordTexts(context.ctx, () => context.renderers.gridRenderer.render()).map(({ text }) => text)
  expect(texts.filter((text) => text === 'A' || text === 'M')).toEqual(letters)
})
