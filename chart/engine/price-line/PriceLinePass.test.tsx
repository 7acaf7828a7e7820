/*
 * Checks the current price line with its badge and countdown pill, and the support and resistance
 * levels. The tests set a quote or a view, let the chart settle, and then read either the boxes
 * that the pass reports or the pixels and texts on the canvas. Where a label must give way, they
 * also compare the frame after a tick with a full redraw, which must look the same.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { coverOf } from '#chart/engine/axes/AxisLabel.ts'
import { scaleBadgeRect } from '#chart/engine/axes/price/scaleBadge.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ManualClock } from '#chart/engine/context/ManualClock.testing.ts'
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import {
  countDifferences,
  openTestChart,
  type TestChart,
  type TestChartOptions,
} from '#chart/engine/openTestChart.testing.ts'
import { at } from '#packages/core/markets/sessions/sessions.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { currentPrice } from './currentPrice.ts'

failOnLeaks()

/**
 * A coin trades round the clock, so the countdown pill does not depend on session hours.
 */
function openCoin(options: TestChartOptions = {}) {
  const opened = openTestChart(options)
  opened.chart.setSymbol('BTC/USDT', 'Bitcoin', 'FX', 'crypto')
  opened.chart.setCandles(opened.bars)
  opened.settle()
  return { ...opened, pass: opened.context.renderers.priceLinePass }
}

/**
 * The pass reports its boxes as last drawn, so the frame has to settle before a test reads them.
 */
function quote({ chart, settle }: TestChart, price: number) {
  chart.setLatestQuotePrice(price, 0)
  settle()
}

test('the line takes the quote, but not in replay or when it follows the view', () => {
  const opened = openCoin()
  const { chart, context, viewport, bars, pass } = opened
  quote(opened, bars[298]!.close)
  expect(currentPrice(context)).toEqual({ price: bars[298]!.close, isUp: true })
  // One box is the badge, the other the countdown pill.
  expect(pass.getAxisLabelObstacles()).toHaveLength(2)

  // Moves the candles to the right, so the view ends at an older bar, whose close the line must
  // then take.
  viewport.pan(400)
  chart.setPriceLineFollowsView(true)
  expect(currentPrice(context)?.price).toBe(bars[Math.floor(viewport.getEndIndex())]!.close)

  chart.setReplayMode(true)
  // Only the first bar is left. With no bar before it, its direction goes by its own open. A
  // replay has no countdown, so just the badge remains below.
  chart.setReplayClipIndex(0)
  opened.settle()
  expect(currentPrice(context)).toEqual({ price: bars[0]!.close, isUp: bars[0]!.close >= bars[0]!.open })
  expect(pass.getAxisLabelObstacles()).toHaveLength(1)

  chart.setCandles([])
  opened.settle()
  expect(pass.getAxisLabelObstacles()).toEqual([])
})

test.each([
  { name: 'an ex-dividend day that rose', code: '601086', market: 'SH', last: { prevClose: 4.3 }, isUp: true },
  {
    name: 'a future above its settlement',
    code: 'RB9999.SHF',
    market: 'FUTURES',
    last: { prevSettle: 4.3 },
    isUp: true,
  },
  { name: 'an ordinary day', code: '601086', market: 'SH', last: {}, isUp: false },
])('the badge goes by the price that the change in the legend counts from: $name', ({ code, market, last, isUp }) => {
  const { chart, context, settle } = openTestChart()
  const day = { time: 0, open: 5.7, high: 5.8, low: 5.6, close: 5.7, volume: 1 }
  chart.setSymbol(code, '', market)
  // The close of 4.45 is below the previous bar's 5.7 but above the 4.3 that the first two cases
  // supply. The ordinary day counts as down although it closed above its own open of 4.35.
  chart.setCandles([day, { ...day, time: DAY_MS, open: 4.35, low: 4.3, high: 4.5, close: 4.45, ...last }])
  settle()
  expect(currentPrice(context)).toEqual({ price: 4.45, isUp })
})

test('a price out of sight pins the badge to that end, with the pill inside', () => {
  const opened = openCoin()
  const { viewport, pass } = opened
  // With automatic scaling the scale could move to take in the quote, and the price would not be
  // out of sight.
  viewport.setAutoScale(false)
  quote(opened, 1e4)
  // The pill keeps 2 px below the badge. At the lower end there is no room there, so it has to go
  // above.
  expect(pass.getAxisLabelObstacles()).toEqual([
    { top: 6, bottom: 26 },
    { top: 28, bottom: 41 },
  ])
  quote(opened, 0.01)
  const [badge, pill] = pass.getAxisLabelObstacles()
  expect(badge!.bottom).toBe(Math.floor(mainPaneBottom(viewport.getConfig())))
  expect(pill!.bottom).toBeLessThan(badge!.top)
})

// Near the axis there is less room beside the candle, so the wait is written as the time alone.
test.each([
  { candleX: 600, text: 'Opens in 3:29:59' },
  { candleX: 715, text: '3:29:59' },
])('the wait for the market reads "$text" beside a latest candle at $candleX px', async ({ candleX, text }) => {
  await speak('en')
  // At 06:00 the New York open at 09:30 is about three and a half hours away.
  const { chart, context, viewport, settle, bars } = openTestChart({
    clock: new ManualClock(at('03-02 06:00', 'America/New_York')),
  })
  chart.setSymbol('AAPL', 'Apple', 'US')
  settle()
  // Shifts the view by the distance that the latest bar still has to candleX.
  viewport.pan(candleX - viewport.indexToX(bars.length - 1))
  const texts = recordTexts(context.ctx, () => context.renderers.priceLinePass.drawCurrentPriceLine())
  expect(texts.map((drawn) => drawn.text)).toContain(text)
})

test('at the foot of the axis the badge stays on its line, and the scale badge gives way whole', () => {
  const opened = openCoin({ pixelRatio: 2 })
  const { chart, context, viewport, pass } = opened
  viewport.setAutoScale(false)
  const bottom = Math.floor(mainPaneBottom(viewport.getConfig()))
  const { x } = scaleBadgeRect(viewport.getConfig(), false)
  // Counts the distinct colours in a patch of 30 by 11 CSS px around the foot of the scale badge.
  // Coordinates are doubled for the pixel ratio of 2, and each RGBA pixel is read as one 32-bit
  // number. A count of 1 means that nothing but background is there.
  const shadesAtFoot = () =>
    new Set(new Uint32Array(context.ctx.getImageData(2 * (x - 5), 2 * (bottom - 12), 60, 22).data.buffer)).size

  quote(opened, viewport.yToPrice(bottom - 12))
  // The badge is 20 px high and centred on its price, so a line at bottom - 12 gives bottom - 22
  // to bottom - 2, without being pushed up.
  expect(pass.getAxisLabelObstacles()[0]).toEqual({ top: bottom - 22, bottom: bottom - 2 })
  // The badge's lower edge cuts through the scale badge's top.
  quote(opened, viewport.yToPrice(bottom - 24))
  expect(shadesAtFoot()).toBe(1)

  quote(opened, viewport.yToPrice(bottom - 60))
  expect(shadesAtFoot()).toBeGreaterThan(1)
  // A tick repaints only a band around the quote. A full redraw must not change a pixel, or the
  // tick has left something behind.
  const afterTick = opened.pixels()
  chart.forceRedraw()
  opened.settle()
  expect(countDifferences(afterTick, opened.pixels())).toBe(0)
})

test('only a badge that is wider than the axis reaches into the plot', () => {
  expect(openCoin().pass.getPlotIntrusion()).toBeNull()
  const { pass, chart } = openCoin({ bars: generateBars({ count: 300, price: 1e7 }) })
  // The span ends with the badge, so the pill adds nothing to it.
  expect(pass.getPlotIntrusion()?.bottom).toBe(pass.getAxisLabelObstacles()[0]!.bottom)
  // No settling is needed: the stored boxes stay, but the pass returns none of them while the line
  // is off.
  chart.setShowCurrentPriceLine(false)
  expect([pass.getPlotIntrusion(), pass.getAxisLabelObstacles()]).toEqual([null, []])
})

test('axis labels give way whole, and come back when the price has passed', () => {
  const opened = openCoin({ pixelRatio: 2 })
  const { chart, context, viewport, pass } = opened
  const { gridRenderer } = context.renderers
  const label = gridRenderer.getPriceAxisLabels()[3]!
  viewport.setAutoScale(false)
  // The badge's lower edge cuts through the label's top.
  quote(opened, viewport.yToPrice(label.y - 8))
  const { x, y, width, height } = coverOf(label)
  const top = pass.getAxisLabelObstacles()[0]!.bottom
  const { data, width: stride } = opened.pixels()
  const shades = new Set<number>()
  // Starts below the badge, whose own pixels would add shades, and runs to the label's lower edge
  // in device pixels. Each pixel has four bytes, of which only the first, red, is compared.
  for (let row = 2 * top; row < 2 * (y + height); row++) {
    for (let column = 2 * x; column < 2 * (x + width); column++) shades.add(data[4 * (row * stride + column)]!)
  }
  expect(shades.size).toBe(1)

  quote(opened, viewport.yToPrice(label.y - 60))
  const afterTick = opened.pixels()
  chart.forceRedraw()
  opened.settle()
  expect(countDifferences(afterTick, opened.pixels())).toBe(0)
})

test("levels are named in the instrument's format, the strongest last", () => {
  const { chart, context, pass, bars } = openCoin({ bars: generateBars({ count: 300, price: 2e-5, tickSize: 1e-8 }) })
  const price = bars.at(-1)!.close
  // The tier B level loses its given blue, while the level without a tier keeps it. The unnamed
  // one is called by its price, with eight decimals for the tick size of 1e-8, and its three
  // touches. The level at 1 lies far outside the view and must not appear.
  chart.setSupportResistanceLines([
    { price, type: 'support', tier: 'A', touches: 3 },
    { price, type: 'resistance', tier: 'B', label: 'flipped', isRoleReversed: true, color: '#0000ff' },
    { price, type: 'resistance', label: 'own colour', color: '#0000ff' },
    { price: 1, type: 'resistance', label: 'out of sight' },
  ])
  const texts = recordTexts(context.ctx, () => pass.drawSupportResistanceLines())
  expect(texts.map(({ text, color }) => [text, color])).toEqual([
    ['own colour', '#0000ff'],
    ['flipped', '#f9a825'],
    [`${price.toFixed(8)} · 3`, '#089981'],
  ])
})

test.each([false, true])('a zone spans its prices, inverted: %s', (invert) => {
  const { chart, context, viewport, pass, boundsOf } = openCoin()
  chart.setInvertScale(invert)
  // On an inverted scale y 100 has the lower price, so the two are sorted to keep priceMin below
  // priceMax.
  const [priceMin, priceMax] = [100, 160].map((y) => viewport.yToPrice(y)).toSorted((a, b) => a - b)
  chart.setSupportResistanceLines([{ price: viewport.yToPrice(130), priceMin, priceMax, type: 'support' }])
  // Candles may share the zone's colour, so the canvas is emptied before the bounds of that colour
  // are measured.
  context.ctx.clearRect(0, 0, 800, 500)
  pass.drawSupportResistanceLines()
  expect(boundsOf('#089981')).toMatchObject({ y: 100, height: 60 })
})
