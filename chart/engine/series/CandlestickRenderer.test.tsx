/*
 * Checks the candlestick renderer by the pixels it leaves on a real offscreen canvas, and its
 * live-bar motion by the values it reports. Every test opens its own series through one helper,
 * which joins a viewport, a canvas, a renderer and a clock that moves only when the test sets it.
 * Motion can therefore be examined at exact moments.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { makeCandle, makeCandles, openViewport } from '#chart/engine/viewport/viewport.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { CandlestickRenderer } from './CandlestickRenderer.ts'

failOnLeaks()

/**
 * Each role has a colour of its own, so a single pixel tells which one was used. Outline and fill
 * differ for the same reason.
 */
const COLORS = {
  bullish: '#ff0000',
  bullishFill: '#880000',
  bearish: '#00ff00',
  bearishFill: '#008800',
  limitUp: '#ffff00',
  limitDown: '#00ffff',
}
const SCRIPT_COLOR = '#0000ff'
const THEME = { ...CLASSIC_DARK_THEME, colors: { ...CLASSIC_DARK_THEME.colors, ...COLORS } }

function openSeries(candles: Candle[], ratio = 1) {
  const viewport = openViewport({ candles, width: 400, height: 200 })
  const ctx = new OffscreenCanvas(400 * ratio, 200 * ratio).getContext('2d', { willReadFrequently: true })!
  ctx.scale(ratio, ratio)
  // The renderer reads the time and the motion preference through these closures, so a test
  // changes both by assigning to `nowMs` and `isReduced`.
  const clock = { nowMs: 0, isReduced: false, now: () => clock.nowMs, prefersReducedMotion: () => clock.isReduced }
  const renderer = new CandlestickRenderer(ctx, viewport, THEME, clock)
  const draw = (chartType?: string) => {
    ctx.clearRect(0, 0, 400, 200)
    renderer.render(chartType)
    return ctx.getImageData(0, 0, ctx.canvas.width, ctx.canvas.height)
  }
  // Reads one pixel at a bar and price, or null where nothing was drawn. getImageData ignores the
  // canvas scale, so the position is right only at a ratio of 1. The padding keeps leading zeros:
  // 0x008800 would otherwise print as "8800".
  const colorAt = (index: number, price: number, offsetX = 0) => {
    const x = Math.floor(viewport.indexToX(index) + offsetX)
    const [red, green, blue, alpha] = ctx.getImageData(x, Math.floor(viewport.priceToY(price)), 1, 1).data
    return alpha ? `#${((red! << 16) | (green! << 8) | blue!).toString(16).padStart(6, '0')}` : null
  }
  // Copies the numbers out, because the next read overwrites the bars. Each call also lets the
  // motion catch up with the clock.
  const shownTail = () => {
    const { length, open, high, low, close } = renderer.getRealtimeSmoothedCandles()
    return { open: open[length - 1]!, high: high[length - 1]!, low: low[length - 1]!, close: close[length - 1]! }
  }
  return { viewport, renderer, clock, draw, colorAt, shownTail }
}

/** The ink of each pixel column, grouped into runs that touch: one run per candle. */
function inkOfCandles({ data, width, height }: ImageData): number[][] {
  // Each blank column opens a new run, and the unused ones are dropped at the end. Columns of 0,
  // 5, 9, 5, 0, 0, 7 give [5, 9, 5] and [7].
  const runs: number[][] = [[]]
  for (let x = 0; x < width; x++) {
    let ink = 0
    for (let y = 0; y < height; y++) ink += data[(y * width + x) * 4 + 3]!
    if (ink > 0) runs.at(-1)!.push(ink)
    else runs.push([])
  }
  return runs.filter((run) => run.length > 0)
}

// Every step zooms a little further and flips the scale, so one run covers 24 zoom steps in both
// directions.
test.each([1, 1.25, 1.5, 2, 3])('at a ratio of %d candles are sharp, symmetric, equally wide and apart', (ratio) => {
  const { viewport, draw } = openSeries(generateBars({ count: 500, tickSize: 0.05 }), ratio)
  viewport.zoom(-50)
  for (let step = 0; step < 24; step++) {
    viewport.setInvertScale(step % 2 === 1)
    const picture = draw()
    const where = `at a width of ${viewport.getCandleWidth()}`
    // Only the alpha bytes are examined. A value between 0 and 255 means that an edge fell between
    // two device pixels and was smoothed.
    const isBlurred = picture.data.some((value, i) => i % 4 === 3 && value !== 0 && value !== 255)
    expect(isBlurred, where).toBe(false)

    // The outermost candles may be cut by the canvas.
    const candles = inkOfCandles(picture).slice(1, -1)
    const { start, end } = viewport.getVisibleRange()
    // Candles that touch would merge into one run, so a count that is too low also reveals missing
    // gaps.
    expect(candles.length, where).toBeGreaterThanOrEqual(end - start - 2)
    expect(new Set(candles.map((columns) => columns.length)).size, where).toBe(1)
    expect(
      candles.map((columns) => columns.toReversed()),
      where,
    ).toEqual(candles)
    viewport.zoom(3, 137)
  }
})

test.each<{ name: string; bar: Partial<Candle>; script?: string; body: string; wick: string }>([
  { name: 'a rising bar', bar: { close: 101 }, body: COLORS.bullishFill, wick: COLORS.bullish },
  { name: 'a falling bar', bar: { close: 99 }, body: COLORS.bearishFill, wick: COLORS.bearish },
  { name: 'limit up', bar: { close: 101, limitFlag: 'up' }, body: COLORS.limitUp, wick: COLORS.limitUp },
  { name: 'a doji at limit down', bar: { limitFlag: 'down' }, body: COLORS.limitDown, wick: COLORS.limitDown },
  { name: 'a doji', bar: {}, body: COLORS.bullish, wick: COLORS.bullish },
  { name: 'a doji after a gap down', bar: { prevClose: 102 }, body: COLORS.bearish, wick: COLORS.bearish },
  { name: 'a script colour', bar: { close: 99 }, script: SCRIPT_COLOR, body: SCRIPT_COLOR, wick: COLORS.bearish },
  { name: 'a doji in a script colour', bar: {}, script: SCRIPT_COLOR, body: SCRIPT_COLOR, wick: COLORS.bullish },
])('the colours of $name', ({ bar, script, body, wick }) => {
  const last = { ...makeCandle(199), open: 100, high: 104, low: 97, close: 100, ...bar }
  const { renderer, draw, colorAt } = openSeries([...makeCandles(199, 0, () => 100), last])
  // Builds a sparse array with an entry at index 199 alone. In the cases without a script colour
  // that entry is undefined, and the bar keeps its own colours.
  renderer.setScriptBarcolors(Object.assign([], { 199: script }))
  // An unknown chart type must still draw candles, so the colours below test the fallback as well.
  draw('a type from a later version')
  // The first probe sits 2 px beside the centre, where the body has no wick over it. The second is
  // at 103, above every body here but under the high of 104. The third shows that the wick is
  // narrower than the body.
  expect([colorAt(199, (last.open + last.close) / 2, 2), colorAt(199, 103), colorAt(199, 103, 2)]).toEqual([
    body,
    wick,
    null,
  ])
})

test('a bar that reaches far beyond a scale set by hand is still drawn', () => {
  const { viewport, draw, colorAt } = openSeries(makeCandles(100, 0, () => 100))
  viewport.zoomPrice(1)
  viewport.updateLastCandle({ ...makeCandle(99), open: 1, low: 1, high: 1e10, close: 1e10 })
  draw()
  expect(colorAt(99, 100, 2)).toBe(COLORS.bullishFill)
})

test('the live bar eases to a tick, and the next one grows out of its open', () => {
  const { viewport, renderer, clock, shownTail } = openSeries(makeCandles(100, 0, () => 100))
  expect(shownTail().close).toBe(100.5)
  expect(renderer.hasActiveRealtimeMotion()).toBe(false)

  viewport.updateLastCandle({ ...makeCandle(99, 100), high: 102, close: 102 })
  // The clock has not moved since the tick, so the bar still shows its old close.
  expect(shownTail().close).toBe(100.5)
  clock.nowMs += 50
  const underWay = shownTail()
  expect(underWay.close).toBeGreaterThan(100.5)
  expect(underWay.close).toBeLessThan(102)
  expect(underWay.high).toBeGreaterThanOrEqual(underWay.close)
  // Easing touches only the bars on show; the stored candle has the new close at once.
  expect(viewport.getAllCandles().close[99]).toBe(102)

  viewport.appendNewCandle(makeCandle(100, 102.5))
  expect(shownTail()).toEqual({ open: 102, high: 102, low: 102, close: 102 })
  clock.nowMs += 1000
  // Time alone does not end the motion. It counts as active until the bars are read again, which
  // puts the final values on show.
  expect(renderer.hasActiveRealtimeMotion()).toBe(true)
  expect(shownTail()).toEqual({ open: 102, high: 103.5, low: 101.5, close: 103 })
  expect(renderer.hasActiveRealtimeMotion()).toBe(false)
})

test.each<{ name: string; close?: number; before?: (series: ReturnType<typeof openSeries>) => unknown }>([
  { name: 'a gap', close: 150 },
  { name: 'reduced motion', before: ({ clock }) => (clock.isReduced = true) },
  { name: 'a change of instrument', before: ({ renderer }) => renderer.resetTailMotion() },
  { name: 'a live bar off screen', before: ({ viewport }) => viewport.pan(300) },
])('nothing eases with $name', ({ close = 101, before }) => {
  const series = openSeries(makeCandles(100, 0, () => 100))
  series.draw()
  // This runs after a first draw, so that there is a bar on show from which the tick could have
  // eased.
  before?.(series)
  series.viewport.updateLastCandle({ ...makeCandle(99, 100), high: close, close })
  series.draw()
  expect(series.renderer.hasActiveRealtimeMotion()).toBe(false)
})

test('options are normalised, and only a real change asks for a redraw', () => {
  const { renderer } = openSeries([])
  // The invalid size and the fractional period normalise to the values already held, so nothing
  // has changed.
  expect(renderer.setRenkoOptions({ mode: 'atr', fixedSize: NaN, atrPeriod: 14.9 })).toBe(false)
  expect(renderer.setRenkoOptions({ mode: 'fixed', atrPeriod: 0.5 })).toBe(true)
  expect(renderer.setRenkoOptions({ showWicks: true })).toBe(true)
  // Each call merges into the options: the mode set earlier survives the later change of
  // `showWicks`, and the period of 0.5 has been raised to 1.
  expect(renderer.getRenkoOptions()).toMatchObject({ mode: 'fixed', atrPeriod: 1, fixedSize: 1, showWicks: true })
})
