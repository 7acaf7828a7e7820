/*
 * Draws the chart types on real canvases and judges them by their pixels. Most tests use
 * openSeries, which paints a series alone, so that a pixel's alpha tells whether the series covers
 * it. They then probe single prices with paintAt, total the paint with inkOf, or compare two
 * frames pixel by pixel. The tick test opens a whole chart instead, because it compares an update
 * with a full redraw.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { countDifferences, openTestChart } from '#chart/engine/openTestChart.testing.ts'
import { CandlestickRenderer } from '#chart/engine/series/CandlestickRenderer.ts'
import { candlesAt, type BarPrices } from '#chart/engine/series/derived/derivedBars.testing.ts'
import { PointFigureRenderer } from '#chart/engine/series/point-figure/PointFigureRenderer.ts'
import { openViewport } from '#chart/engine/viewport/viewport.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { CHART_TYPES, type ChartType } from '#packages/core/chart/ChartSettings.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const SIZE = { width: 868, height: 300 }
/**
 * Rising is pure red and falling pure green, so paintAt can tell direction by comparing two
 * channels. Fills equal their outlines, so a body and its wick read the same.
 */
const COLORS = {
  bullish: '#ff0000',
  bullishFill: '#ff0000',
  bearish: '#00ff00',
  bearishFill: '#00ff00',
  line: '#0000ff',
}
const THEME = { ...CLASSIC_DARK_THEME, colors: { ...CLASSIC_DARK_THEME.colors, ...COLORS } }

/** The series alone, on a clear canvas. */
function openSeries(candles: Candle[], ratio = 1) {
  const viewport = openViewport({ candles, ...SIZE })
  const ctx = new OffscreenCanvas(SIZE.width * ratio, SIZE.height * ratio).getContext('2d', {
    willReadFrequently: true,
  })!
  // Drawing stays in CSS pixels while the canvas holds device pixels: at a ratio of 2 it is 1736
  // by 600.
  ctx.scale(ratio, ratio)
  const renderer = new CandlestickRenderer(ctx, viewport, THEME)
  const pointFigure = new PointFigureRenderer(ctx, viewport, THEME)
  const draw = (type: ChartType) => {
    ctx.clearRect(0, 0, SIZE.width, SIZE.height)
    if (type === 'point_figure') pointFigure.render()
    else renderer.render(type)
    return ctx.getImageData(0, 0, ctx.canvas.width, ctx.canvas.height)
  }
  // Looks up a CSS position directly in device pixels, which agree only at a ratio of 1, the one
  // openAt uses. An alpha of 140 reads as 0.55, and an unpainted pixel gives null.
  const paintAt = (x: number, price: number) => {
    const [red, green, , alpha] = ctx.getImageData(Math.floor(x), Math.floor(viewport.priceToY(price)), 1, 1).data
    return alpha ? `${red! > green! ? 'up' : 'down'} ${(alpha / 255).toFixed(2)}` : null
  }
  return { viewport, renderer, draw, paintAt }
}

const openAt = (...prices: BarPrices[]) => openSeries(candlesAt(prices))
/**
 * Every fourth byte is an alpha, so a blank frame sums to 0.
 */
const inkOf = ({ data }: ImageData) => data.reduce((sum, value, i) => (i % 4 === 3 ? sum + value : sum), 0)

test('the eighteen types all look different', () => {
  const candles = generateBars({ count: 300, volatility: 0.01 })
  // The set merges equal totals, so two types with the same amount of paint would bring the size
  // below 18.
  expect(new Set(CHART_TYPES.map((type) => inkOf(openSeries(candles).draw(type)))).size).toBe(18)
})

test.each([
  'hollow',
  'ohlc',
  'heikinashi',
  'high_low',
  'volume_candle',
  'renko',
  'range',
  'line_break',
  'point_figure',
] as const)('%s is as large on an inverted scale', (type) => {
  const { viewport, draw } = openSeries(generateBars({ count: 300 }))
  const upright = inkOf(draw(type))
  viewport.setInvertScale(true)
  // One decimal digit allows a deviation of less than 0.05. Inversion puts the high below the low
  // on the screen, and shapes must not lose their height by it.
  expect(inkOf(draw(type)) / upright).toBeCloseTo(1, 1)
})

test.each([1, 1.25, 2, 3])('bars are sharp at a ratio of %d', (ratio) => {
  const { draw } = openSeries(generateBars({ count: 300 }), ratio)
  // An alpha other than 0 or 255 means an edge that covers part of a device pixel.
  for (const type of ['hollow', 'ohlc', 'heikinashi', 'high_low', 'volume_candle', 'line_break'] as const)
    expect(
      draw(type).data.some((value, i) => i % 4 === 3 && value % 255 !== 0),
      type,
    ).toBe(false)
})

test.each([1, 1.25, 2, 3])('a filled hollow candle has a candle’s pixels at a ratio of %d', (ratio) => {
  // Mirrors the open above the close: an open of 10 with a close of 12 becomes 14.
  const falling = generateBars({ count: 500 }).map((bar) => ({
    ...bar,
    open: bar.close + Math.abs(bar.open - bar.close),
  }))
  // Drops dojis, and bars whose mirrored open now lies above their high.
  const { viewport, draw } = openSeries(
    falling.filter(({ open, high, close }) => open > close && open <= high),
    ratio,
  )
  // Narrow widths matter because drawCandles may paint a candle in one stroke, where the hollow
  // rule still paints wick and body.
  for (const width of [1, 2.5, 8]) {
    viewport.setRightEdgeWithCandleWidth(viewport.getEndIndex(), width)
    expect(countDifferences(draw('hollow'), draw('candle'))).toBe(0)
  }
})

test('no type writes to the series that it draws', () => {
  const { viewport, draw } = openSeries(generateBars({ count: 300 }))
  // The copy is needed, or the array would be compared with itself.
  const before = viewport.getAllCandles().close.slice()
  for (const type of CHART_TYPES) draw(type)
  expect(viewport.getAllCandles().close).toEqual(before)
})

test('a high-low bar is two fifths of its slot wide', () => {
  const { viewport, draw, paintAt } = openAt([10, 22, 8, 20])
  viewport.setRightEdgeWithCandleWidth(viewport.getEndIndex(), 7)
  draw('high_low')
  // Two fifths of 7 is 2.8, which shows as three painted columns out of the seven probed.
  expect([-3, -2, -1, 0, 1, 2, 3].filter((offset) => paintAt(viewport.indexToX(0) + offset, 15))).toHaveLength(3)
})

test.each(['hollow', 'ohlc', 'heikinashi', 'high_low', 'volume_candle'] as const)(
  '%s still shows a bar that reaches far beyond a scale set by hand',
  (type) => {
    const { viewport, draw, paintAt } = openAt([10, 11, 9, 10], [10, 11, 9, 10])
    // Autoscale goes off before the high is raised, so that the scale does not follow it and the
    // bar really leaves the view.
    viewport.setAutoScale(false)
    viewport.updateLastCandle({ ...viewport.getAllCandles().last!, high: 1e9 })
    draw(type)
    expect(paintAt(viewport.indexToX(1), 10.9)).not.toBeNull()
  },
)

test('a rising hollow candle is empty inside, wick included; a falling one is filled', () => {
  const { viewport, draw, paintAt } = openAt([10, 22, 8, 20], [20, 22, 8, 10])
  draw('hollow')
  // Probes the upper wick, the body between 10 and 20, and the lower wick.
  const along = (index: number) => [21, 15, 9].map((price) => paintAt(viewport.indexToX(index), price))
  expect(along(0)).toEqual(['up 1.00', null, 'up 1.00'])
  expect(along(1)).toEqual(['down 1.00', 'down 1.00', 'down 1.00'])
})

test('an OHLC bar has its open at the left and its close at the right', () => {
  const { viewport, draw, paintAt } = openAt([10, 22, 8, 20])
  draw('ohlc')
  const [left, right] = [-3, 3].map((offset) => viewport.indexToX(0) + offset) as [number, number]
  expect([paintAt(left, 10), paintAt(right, 10), paintAt(left, 20), paintAt(right, 20)]).toEqual([
    'up 1.00',
    null,
    null,
    'up 1.00',
  ])
})

test.each([false, true])(
  'a baseline cuts a crossing segment, the higher prices rising (inverted: %s)',
  (isInverted) => {
    const { viewport, renderer, draw, paintAt } = openAt(10, 20)
    viewport.setInvertScale(isInverted)
    // The shares stand for prices 11, 14 and 16 on the segment. Moving the baseline to 12
    // therefore changes only the middle one.
    const along = () =>
      [0.1, 0.4, 0.6].map((share) => paintAt(viewport.indexToX(share), 10 + 10 * share)?.split(' ')[0])
    draw('baseline')
    expect(along()).toEqual(['down', 'down', 'up'])
    renderer.setBaselineOptions({ mode: 'custom', price: 12 })
    draw('baseline')
    expect(along()).toEqual(['down', 'up', 'up'])
    renderer.setBaselineOptions({ price: 0 })
    expect(inkOf(draw('baseline'))).toBe(0)
  },
)

test('the last bar’s bricks are fainter, and bars without a brick are candles', () => {
  const { renderer, draw, paintAt } = openAt(10, 11, 12)
  renderer.setRenkoOptions({ mode: 'fixed', fixedSize: 1 })
  draw('renko')
  // Half a point above the open is the middle of a rising brick of size 1.
  const paints = renderer.getRenkoDisplayBricks().map(({ x, bar }) => paintAt(x, bar.open + 0.5))
  expect(paints).toEqual(['up 1.00', 'up 0.55'])
  // A brick of 50 is far more than the move from 10 to 12, so none forms.
  renderer.setRenkoOptions({ fixedSize: 50 })
  expect(countDifferences(draw('renko'), draw('candle'))).toBe(0)
})

test('the wick of a provisional range bar does not show through its body', () => {
  const { renderer, draw, paintAt } = openAt(10, [10, 11.5, 10, 11.5])
  renderer.setRangeOptions({ mode: 'fixed', rangeSize: 1 })
  draw('range')
  const { x } = renderer.getRangeDisplayBars()[0]!
  // Wick and body painted over each other at 0.55 would add up to 1 - 0.45 × 0.45, about 0.80.
  expect([paintAt(x, 11.3), paintAt(x, 10.5)]).toEqual(['up 0.55', 'up 0.55'])
})

test('kagi in replay knows nothing of the bars after the clip', () => {
  const [rising, falling] = [15, 10].map((future) => {
    const { viewport, draw } = openAt(10, 12, 11, 14, 13.99, future, future)
    // The clip is at the 13.99 bar, so the two series differ only in the bars behind it.
    viewport.setClipIndex(4)
    return draw('kagi')
  })
  // Without this check two blank frames would pass as equal.
  expect(inkOf(rising!)).toBeGreaterThan(0)
  expect(countDifferences(rising!, falling!)).toBe(0)
})

test.each(CHART_TYPES)('%s shows after a tick what a full frame would', (type) => {
  const { chart, bars, settle, pixels } = openTestChart()
  chart.setChartType(type)
  settle()
  const last = bars.at(-1)!
  chart.updateLatestCandles([{ ...last, close: last.high, volume: 1e5 }])
  settle()
  const afterTick = pixels()
  // The same state is drawn again in full, so anything that the tick left stale shows as a
  // difference.
  chart.forceRedraw()
  settle()
  expect(countDifferences(afterTick, pixels())).toBe(0)
})

test.each([
  { name: 'one bar', candles: candlesAt([[10, 12, 9, 11]]) },
  { name: 'equal prices', candles: generateBars({ count: 50, volatility: 0 }) },
  { name: 'a spike', candles: candlesAt([10, 11, 10_000, 10, 11]) },
  { name: 'dust', candles: generateBars({ count: 50, price: 1e-8 }) },
  { name: 'negative prices', candles: generateBars({ count: 50, price: -37 }) },
  { name: 'no volumes', candles: generateBars({ count: 50 }).map((bar, i) => ({ ...bar, volume: i % 2 ? 0 : NaN })) },
])('every type copes with $name', ({ candles }) => {
  const { viewport, draw } = openSeries(candles)
  for (const scale of ['linear', 'log'] as const) {
    // The log scale is tried with the negative prices too, which have no logarithm.
    viewport.setScaleType(scale)
    for (const type of CHART_TYPES) expect(() => draw(type)).not.toThrow()
    // Holds without volumes as well: neither 0 nor NaN raises the maximum in bodyWidths, so the
    // share is 0.5 and a body asks for 0.2 + 1.3 × 0.5 = 0.85 of its slot.
    expect(inkOf(draw('volume_candle'))).toBeGreaterThan(0)
  }
})
