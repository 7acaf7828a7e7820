/*
 * Checks when the render pipeline draws and whether its shortcuts leave a trace in the pixels,
 * using a chart whose clock the tests move by hand. A change of the chart only requests a frame,
 * which `frame()` or `settle()` then brings about. Spies on the candle renderer and on the canvas
 * tell which frames drew bars and which were full. The reference picture usually comes from
 * `renderSync()`, which repaints everything when no rectangle is freshly marked, so the pixels
 * under test have to be read before it is called.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { GridRenderer } from '#chart/engine/axes/GridRenderer.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { countDifferences, openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { VolumeRenderer } from '#chart/engine/panels/volume/VolumeRenderer.ts'
import { PriceLinePass } from '#chart/engine/price-line/PriceLinePass.ts'
import { tickChangesWholeSeries } from '#chart/engine/series/rules/drawRules.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

failOnLeaks()

/**
 * The spy still calls the real `render`. It counts draws of the price series and not frames: a
 * partial frame draws the series once for each dirty rectangle.
 */
function watchFrames({ context }: TestChart) {
  return vi.spyOn(context.renderers.candlestickRenderer, 'render')
}

/** Full frames start by resetting the canvas. */
function watchFullFrames({ context }: TestChart) {
  return vi.spyOn(context.ctx, 'reset')
}

/** Moves the close within the last bar's range, so that the scale stays. */
function tick({ chart, viewport }: TestChart, share: number): void {
  // A share of 0 puts the close at the low and 1 puts it at the high. With a low of 10 and a high
  // of 20, a share of 0.5 gives 15.
  const last = viewport.getAllCandles().last!
  chart.updateLatestCandles([{ ...last, close: last.low + (last.high - last.low) * share }])
}

test('requests fold into one frame, the overlay alone draws no candle, and an idle chart asks for nothing', () => {
  const opened = openTestChart()
  const frames = watchFrames(opened)
  const drawLegend = vi.fn()
  Object.assign(opened.context.renderers, { legendPass: { drawLegend } })
  opened.chart.render('overlay')
  for (let i = 0; i < 10; i++) opened.chart.render()
  opened.frame()
  opened.chart.render('overlay')
  opened.frame()
  // The first frame serves all eleven requests and draws bars and legend. The second was asked for
  // the overlay alone, so only the legend count rises to 2. No frame is left waiting.
  expect([frames.mock.calls.length, drawLegend.mock.calls.length, opened.clock.frames.size]).toEqual([1, 2, 0])
})

test('a paused chart takes in its bars, and draws them for a picture or once it is seen again', () => {
  const opened = openTestChart()
  const frames = watchFrames(opened)
  const close = () => opened.viewport.getAllCandles().last!.close
  const before = close()
  opened.chart.setPaused(true)
  tick(opened, 0.5)
  expect({
    isUnchanged: close() === before,
    framesDue: opened.clock.frames.size,
    framesDrawn: frames.mock.calls.length,
  }).toEqual({ isUnchanged: false, framesDue: 0, framesDrawn: 0 })
  // The tick's request was kept although no frame was scheduled for it, so a caller that needs a
  // picture can still have it drawn during the pause.
  opened.context.renderPipeline.drawDueFrame()
  expect(frames).toHaveBeenCalled()

  tick(opened, 0.2)
  frames.mockClear()
  // No `frame()` follows, so the end of the pause has to draw at once. The count was cleared after
  // the tick, which leaves only this draw to be seen.
  opened.chart.setPaused(false)
  expect(frames).toHaveBeenCalled()
})

test('a tick and its motion are partial frames, unless something unmarked changed as well', () => {
  const opened = openTestChart()
  const frames = watchFrames(opened)
  const fullFrames = watchFullFrames(opened)
  const { open, close, low, high } = opened.bars.at(-1)!
  // Works back from the wanted close to a share: the close goes 30% of the way to the open. With
  // an open of 10 and a close of 20 it becomes 17, so the bar keeps its direction.
  tick(opened, (close * 0.7 + open * 0.3 - low) / (high - low))
  opened.settle()
  expect(frames.mock.calls.length).toBeGreaterThan(1)
  expect(fullFrames).not.toHaveBeenCalled()

  opened.chart.updateLatestCandles([opened.bars.at(-1)!])
  // The highlight is written straight into the context and marks no rectangle. The plain
  // `render()` after it must therefore widen the frame to the whole canvas, or the circle at bar
  // 280 would stay outside the live bar's rectangle.
  opened.context.patternCircleHighlight = { index: 280, color: '#ff00ff' }
  opened.chart.render()
  opened.frame()
  expect(opened.boundsOf('#ff00ff')).toBeDefined()
})

test('a glide of two pixels draws no frame in which the bar would look the same', () => {
  const opened = openTestChart()
  const { context, viewport } = opened
  const { low, high, close } = viewport.getAllCandles().last!
  // The price falls as y grows, so this difference is positive.
  const onePixel = viewport.yToPrice(0) - viewport.yToPrice(1)
  const frames = vi.fn()
  // This listener counts frames that draw the main canvas. A glide frame that is put off never
  // emits, because the scheduler's `prepare` step turns it down first.
  context.renderPipeline.framePainted.add(frames)
  // Moves the close two pixels towards the middle of the bar's range, so that it does not leave
  // the range and change the scale. With a low of 100, a high of 110, a close of 108 and 0.5 per
  // pixel, the new close is 107 and the share 0.7.
  tick(opened, (close - low + 2 * onePixel * (close > (low + high) / 2 ? -1 : 1)) / (high - low))
  opened.settle()
  // Of eleven: the tick's own, one for each pixel, and the last.
  expect(frames.mock.calls.length).toBeLessThanOrEqual(4)
})

test('a failing frame is tried again after 200, 400 and 800 ms, and leaves no clip behind', () => {
  const opened = openTestChart()
  const { chart, clock, context } = opened
  const before = opened.pixels()
  for (const level of ['error', 'warn'] as const) {
    const spy = vi.spyOn(console, level).mockImplementation(() => {})
    onTestFinished(() => spy.mockRestore())
  }
  // Fails at the worst moment, with a saved state and an empty clip on the canvas. If either
  // survived, later frames would draw nothing visible.
  const frames = watchFrames(opened).mockImplementation(() => {
    context.ctx.save()
    context.ctx.clip(new Path2D())
    throw new Error('broken')
  })
  // Milliseconds until the first waiting timer, or undefined when there is none.
  const nextDelay = () => [...clock.timers].map(({ atMs }) => atMs - clock.now())[0]

  chart.render()
  // The first delay follows the original failure and the next two follow failed retries. The third
  // retry fails as well and sets no timer, hence the undefined. Advancing by 1000 ms gets past
  // even the longest delay.
  for (const delayMs of [200, 400, 800, undefined]) {
    opened.frame()
    expect(nextDelay()).toBe(delayMs)
    clock.advance(1000)
  }
  frames.mockRestore()
  chart.render()
  opened.frame()
  expect(countDifferences(opened.pixels(), before)).toBe(0)

  watchFrames(opened).mockImplementation(() => {
    throw new Error('broken again')
  })
  chart.render()
  opened.frame()
  // The good frame in between has reset the count, so the delays begin at 200 ms again rather than
  // staying exhausted.
  expect(nextDelay()).toBe(200)
  chart.destroy()
  // Destroying the chart must also drop the retry that is still waiting.
  expect(clock.timers.size).toBe(0)
})

test('bars wait for a container that gets its size after a minute', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const { container, clock, viewport, context, boundsOf } = openTestChart({ width: 0 })
  clock.advance(60_000)
  container.style.width = '600px'
  // Each attempt settles the clock before it counts the bars. They are held back until `resize`
  // sees a width above 0 and applies the pending candles.
  await expect.poll(() => (clock.settle(), viewport.getAllCandles().length)).toBe(300)
  expect(boundsOf(context.theme.colors.bullish)).toBeDefined()
})

// The second case changes the ratio without telling the chart, so the check at the start of a
// frame has to notice it and resize.
test.each([
  { name: 'announced', change: (opened: TestChart) => opened.setPixelRatio(1.25) },
  { name: 'found by a frame', change: (opened: TestChart) => (opened.display.devicePixelRatio = 1.25) },
])('a new pixel ratio, $name while a bar moves, gives the picture of a chart opened with it', ({ change }) => {
  const opened = openTestChart()
  tick(opened, 0.9)
  opened.frame()
  change(opened)
  opened.settle()
  const fresh = openTestChart({ pixelRatio: 1.25 })
  tick(fresh, 0.9)
  fresh.settle()
  // 800 CSS px at a ratio of 1.25 make 1000 device pixels.
  expect(opened.context.canvas.width).toBe(1000)
  expect(countDifferences(opened.pixels(), fresh.pixels())).toBe(0)
})

test('a chart 1 px wide draws without a failure, and comes back', () => {
  const { setSize, clock, context, boundsOf } = openTestChart({ showVolume: true })
  setSize(1, 1)
  // A size with a zero side is ignored, so the canvas keeps its width of 1 from the call before.
  setSize(0, 300)
  expect(context.canvas.width).toBe(1)
  setSize(800, 500)
  // A frame that failed at the tiny size would have left a retry timer here.
  expect(clock.timers.size).toBe(0)
  expect(boundsOf(context.theme.colors.bullish)!.width).toBeGreaterThan(400)
})

test.each([
  { pixelRatio: 1, chartType: 'candle' },
  { pixelRatio: 1.25, chartType: 'candle' },
  { pixelRatio: 1.5, chartType: 'hollow' },
  { pixelRatio: 1, chartType: 'heikinashi' },
  { pixelRatio: 1.25, chartType: 'ohlc' },
  { pixelRatio: 1.25, chartType: 'high_low' },
  { pixelRatio: 1.25, chartType: 'column' },
  { pixelRatio: 1, chartType: 'area' },
] as const)(
  'partial frames show the pixels of full ones through 250 random operations and ticks: $chartType at ratio $pixelRatio',
  ({ pixelRatio, chartType }) => {
    // The seed depends only on the case, for example 1.25 * 100 + 6 = 131 for candles at 1.25, so
    // a failing step can be reproduced.
    const random = seededRandom(pixelRatio * 100 + chartType.length)
    const between = (min: number, max: number) => min + random() * (max - min)
    const opened = openTestChart({ width: 480, height: 420, pixelRatio, chartType, showVolume: true })
    const { chart, viewport, context } = opened
    chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
    chart.setVolumeMaPeriod(0)
    const bars = viewport.getAllCandles()
    // These operations act on the viewport directly, so the wrapper asks for the frame itself.
    const move = (change: () => unknown) => () => {
      change()
      chart.render()
    }
    // Settings outlast their step, so the weighted ones return to 0, -1 or null in 70 to 80% of
    // their turns.
    const operations = [
      () => chart.appendCandle({ ...bars.last!, time: bars.last!.time + 60_000, _factState: 'forming' }),
      () => chart.prependCandles(generateBars({ count: 5, lastTime: bars.time[0]! - 60_000 })),
      () => chart.setLatestQuotePrice(bars.last!.close * between(0.999, 1.001), bars.last!.time + 1),
      () => chart.setLatestQuotePrice(null),
      () => chart.setVolumeMaPeriod(random() < 0.8 ? 0 : 20),
      () => chart.updateLatestCandles([{ ...bars.last!, volume: bars.last!.volume * between(1, 1.5) }]),
      () => opened.setSize(Math.round(between(440, 520)), Math.round(between(380, 460))),
      () => chart.setReplayClipIndex(random() < 0.7 ? -1 : bars.length - 4),
      () => {
        const range = { start: bars.length - 12, end: bars.length - 1, color: '#5b5ef4', name: 'Flag' }
        chart.setPatternHighlightRange(random() < 0.7 ? null : range)
      },
      () => chart.setScaleType(random() < 0.5 ? 'percent' : 'log'),
      () => chart.setInvertScale(random() < 0.5),
      move(() => viewport.panVertical(between(-150, 150))),
      move(() => viewport.pan(between(-60, 60))),
      move(() => viewport.zoom(between(-4, 4))),
      move(() => viewport.scrollToLatest()),
    ]
    const fullFrames = watchFullFrames(opened)
    let partialCount = 0

    for (let step = 0; step < 250; step++) {
      operations[Math.floor(random() * operations.length)]!()
      opened.frame()
      tick(opened, random())
      // The tick's own frame, or the last of its motion.
      if (random() < 0.5) {
        opened.frame()
        // Jumps ahead in the motion, so that the frame drawn below is a late one and not the
        // tick's own.
        if (opened.clock.frames.size > 0) opened.clock.advance(1000)
      }
      fullFrames.mockClear()
      context.renderPipeline.drawDueFrame()
      // The spy was cleared just before, so it saw only the due frame. A step in which no frame
      // was due counts as partial too.
      if (fullFrames.mock.calls.length === 0) partialCount++
      const shown = opened.pixels()
      // The clock has not moved since the last picture, so the live bar stands at the same point
      // of its glide in both.
      context.renderPipeline.renderSync()
      expect(countDifferences(shown, opened.pixels()), `step ${step}`).toBe(0)
    }
    // Without this minimum the test would also pass if every frame were drawn in full.
    if (!tickChangesWholeSeries(chartType)) expect(partialCount).toBeGreaterThan(80)
  },
)

test('a tick of the only bar moves the zero of the percent scale', () => {
  const opened = openTestChart({ bars: generateBars({ count: 1 }) })
  opened.chart.setScaleType('percent')
  opened.settle()
  tick(opened, 0.5)
  opened.settle()
  // A partial frame would leave the rest of the picture on the old scale, and the full frame below
  // would then differ.
  const shown = opened.pixels()
  opened.context.renderPipeline.renderSync()
  expect(countDifferences(shown, opened.pixels())).toBe(0)
})

test.each([
  { pixelRatio: 1, candleWidth: 1 },
  { pixelRatio: 1.25, candleWidth: 1 },
  { pixelRatio: 1.5, candleWidth: 5 },
  { pixelRatio: 2, candleWidth: 8 },
])('what a pan keeps from step to step is what a new chart would draw: %o', ({ pixelRatio, candleWidth }) => {
  const opened = openTestChart({ pixelRatio, bars: generateBars({ count: 3000 }), showVolume: true })
  const { chart, context, viewport, bars } = opened
  viewport.setRightEdgeWithCandleWidth(2900, candleWidth)
  for (const dx of [3, 40, 7, -90, 400, 2, -11]) {
    viewport.pan(dx)
    if (dx === 7) viewport.zoom(1, 200)
    // 6e7 ms are 1000 minutes, which puts the ten copies ahead of the first bar.
    if (dx === 400) chart.prependCandles(bars.slice(0, 10).map((bar) => ({ ...bar, time: bar.time - 6e7 })))
    if (dx === 2) chart.updateLatestCandles([{ ...bars.at(-1)!, volume: 5 * bars.at(-1)!.volume }])
    context.renderPipeline.renderSync()
    const kept = opened.pixels()
    // From here on nothing kept from earlier frames may be used: the bars count as rewritten and
    // the three renderers are new. They stay in place, so the next step tests what they have kept
    // since.
    viewport.getAllCandles().markRewritten()
    Object.assign(context.renderers, {
      gridRenderer: new GridRenderer(context),
      volumeRenderer: new VolumeRenderer(context),
      priceLinePass: new PriceLinePass(context),
    })
    context.renderPipeline.renderSync()
    // `dx` is on both sides only so that a failure names its step.
    expect({ dx, differences: countDifferences(kept, opened.pixels()) }).toEqual({ dx, differences: 0 })
  }
})
