/*
 * Opens each chart twice, drawn once on the page and once by a worker, and demands that the
 * results do not differ in a single pixel. `both` applies a change to the two charts, and
 * `differences` has each settle, fetches the worker's picture and counts the unequal pixels.
 * Awaiting `differences` therefore also brings the worker up to date, which several tests use
 * before the step that matters. The last tests turn to what the page itself draws around the
 * worker's canvas: the crosshair, the marks and the screenshot.
 */
import '@fontsource/ibm-plex-sans/latin-400.css'
import '@fontsource/ibm-plex-sans/latin-500.css'
import '@fontsource/ibm-plex-sans/latin-600.css'
import { beforeEach, expect, test } from 'vitest'
import { SUPPORTED_LOCALES, type Locale } from '#app/i18n/locale.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { mouseOn } from '#chart/engine/input/hands.testing.ts'
import { sampleFindings } from '#chart/engine/marks/sampleFindings.testing.ts'
import { countDifferences, pixelsOf } from '#chart/engine/openTestChart.testing.ts'
import { EVERY_OVERLAY_OUTPUT, EVERY_PANEL_OUTPUT } from '#chart/indicators/scripts/everyOutput.testing.ts'
import { showScripts } from '#chart/indicators/scripts/showScripts.testing.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { OVERLAY_INDICATOR_TYPES, SUB_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { registerHolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { canvasFont, provideUiFontFamily } from '#packages/core/theme/canvasFont.ts'
import { CLASSIC_DARK_THEME, THEMES } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { openTwins, stillClock, type IndicatorChart } from './openWorkerChart.testing.ts'

const SMALL = { width: 420, height: 360 }

failOnLeaks()
beforeEach(async () => {
  await speakWithFont('en')
  // A canvas does not redraw its text when a font arrives late, so the three imported weights are
  // loaded before any chart opens.
  await Promise.all([400, 500, 600].map((weight) => document.fonts.load(canvasFont(12, weight))))
})

/** As in the product, each language has fallback fonts of its own. */
function speakWithFont(locale: Locale): Promise<void> {
  // The locale is part of the list, so a change of language also changes the font family that the
  // worker has to be told.
  provideUiFontFamily(() => `"IBM Plex Sans", "Fallback of ${locale}", sans-serif`)
  return speak(locale)
}

/** Moves the last close to a place between the bar's low (0) and high (1), or beyond. */
function tick({ chart, viewport }: IndicatorChart, share: number): void {
  const last = viewport.getAllCandles().last!
  // With a low of 10 and a high of 12, a share of 0.5 gives 11 and a share of 1.5 gives 13. A flat
  // bar has no range, so 0.01 takes its place and the share still counts.
  const close = last.low + share * (last.high - last.low || 0.01)
  // A close beyond the old range widens the bar, so that the high and low still enclose it.
  chart.updateLatestCandles([{ ...last, close, high: Math.max(last.high, close), low: Math.min(last.low, close) }])
}

// A ratio of 1.5 puts odd coordinates between device pixels, as 3 becomes 4.5, so any difference
// in rounding would show.
test.each([1, 1.5, 2])('every chart type, with options of its own, at pixel ratio %d', async (pixelRatio) => {
  const { both, differences } = openTwins({ ...SMALL, pixelRatio })
  // The options are set before the loop picks the types, so they must be kept for a type that is
  // not showing yet.
  both(({ chart }) => {
    chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
    chart.setRenkoOptions({ showWicks: true, atrPeriod: 5 })
    chart.setRangeOptions({ mode: 'fixed', rangeSize: 0.5 })
    chart.setKagiOptions({ reversalPercent: 0.3 })
    chart.setLineBreakOptions({ count: 2 })
    chart.setBaselineOptions({ mode: 'custom', price: 99 })
    chart.setPointFigureConfig({ reversalBoxes: 2 })
  })
  for (const type of CHART_TYPES) {
    both(({ chart }) => chart.setChartType(type))
    expect(await differences(), type).toBe(0)
  }
})

test('every indicator, on the price pane and in panels, on an inverted scale too', async () => {
  const { both, differences } = openTwins({ width: 420, height: 600 })
  const types = [...OVERLAY_INDICATOR_TYPES, ...SUB_INDICATOR_TYPES]
  for (let i = 0; i < types.length; i += 4) {
    const shown = types.slice(i, i + 4)
    both(({ chart, show }) => {
      // As i rises in fours, this holds for 0, 12, 24 and so on: one group in three is drawn
      // upside down.
      chart.setInvertScale(i % 12 === 0)
      show(...shown)
    })
    expect(await differences(), shown.join()).toBe(0)
  }
})

test('every output of a script, also after earlier bars have come', async () => {
  const { both, differences } = openTwins({ width: 600, height: 500 })
  both(({ context }) => showScripts(context, EVERY_OVERLAY_OUTPUT, EVERY_PANEL_OUTPUT))
  expect(await differences()).toBe(0)
  // Twenty earlier bars shift the index of each bar already there, so script output tied to the
  // old indexes would land in the wrong place.
  both(({ chart, viewport }) =>
    chart.prependCandles(generateBars({ count: 20, lastTime: viewport.getAllCandles().time[0]! - MINUTE_MS })),
  )
  expect(await differences()).toBe(0)
})

test('what lies outside the state travels too', async () => {
  const bars = generateBars({ count: 80, intervalMs: DAY_MS, volatility: 0.08 })
  const theme = { ...CLASSIC_DARK_THEME, colors: { ...CLASSIC_DARK_THEME.colors, limitUp: '#ff0', limitDown: '#0ff' } }
  const { page, both, differences } = openTwins({ ...SMALL, bars, theme })
  // The entries run in this order on the same two charts and are not undone, so each one builds on
  // those before it.
  const changes: Record<string, (opened: IndicatorChart) => unknown> = {
    'the timeframe': ({ chart }) => chart.setTimeframe('1d'),
    'limit flags and the countdown': ({ chart }) => chart.setSymbol('600519.SH', 'Moutai', 'SH'),
    'a refreshed calendar': () => registerHolidayCalendar('cn-stock', new Map([['2026-06-12', 'closed']])),
    'script bar colours': ({ context }) =>
      context.renderers.candlestickRenderer.setScriptBarcolors(bars.map(() => 'pink')),
    turnover: ({ chart }) => chart.setCandles(bars.map((bar) => ({ ...bar, volume: 0, turnover: bar.volume }))),
    'a manual scale': ({ viewport }) => viewport.zoomPrice(10),
    'blind training': ({ chart }) =>
      chart.setTrainingBlindState({ active: true, questionNo: 1, anchorTime: bars[60]!.time, symbolCode: null }),
  }
  for (const [name, change] of Object.entries(changes)) {
    // Kept to prove below that the change is visible. Two charts that both ignored it would also
    // be equal.
    const before = page.pixels()
    both(change)
    // Registering a calendar touches no chart, so a redraw has to be asked for.
    both(({ context }) => context.redraw())
    expect(await differences(), name).toBe(0)
    expect(countDifferences(before, page.pixels()), `${name} must show`).toBeGreaterThan(0)
  }
})

test('a thousand random operations', async () => {
  const { both, differences } = openTwins(SMALL)
  // A fixed seed repeats the same sequence in each run, so the step named in a failure can be
  // reached again.
  const random = seededRandom(25)
  // The share must be at least 0 and below 1. For three items, 0.5 gives index 1, while a share of
  // 1 would point past the end.
  const pick = <Item,>(items: readonly Item[], share: number) => items[Math.floor(share * items.length)]!
  // An operation takes its variation from `share` alone. If it drew a random number itself, the
  // two charts would get different values and part ways.
  const operations: ((opened: IndicatorChart, share: number) => unknown)[] = [
    tick,
    (opened, share) => tick(opened, 3 * share - 1),
    ({ chart, viewport }) => {
      const last = viewport.getAllCandles().last!
      chart.appendCandle({ ...last, time: last.time + MINUTE_MS, open: last.close })
    },
    ({ chart, viewport }) =>
      chart.prependCandles(generateBars({ count: 20, lastTime: viewport.getAllCandles().time[0]! - MINUTE_MS })),
    ({ viewport, context }, share) => [viewport.pan(200 * share - 100), context.interaction.showViewChange()],
    ({ chart }, share) => chart.zoomByDelta(10 * share - 5),
    ({ chart }) => chart.resetView(),
    ({ setSize }, share) => setSize(300 + Math.round(200 * share), 400 - Math.round(100 * share)),
    ({ setPixelRatio }, share) => setPixelRatio(pick([1, 1.25, 2], share)),
    ({ chart }, share) => chart.setChartType(share < 0.5 ? 'candle' : pick(CHART_TYPES, 2 * share - 1)),
    ({ chart }, share) => chart.setScaleType(pick(['linear', 'log', 'percent'], share)),
    ({ chart }, share) => chart.setTheme(pick(Object.values(THEMES), share)),
    ({ chart }, share) => chart.setVolumeMaPeriod(share < 0.5 ? 0 : 20),
    ({ context }, share) => context.renderPipeline.togglePanelCollapse(pick(['__volume__', 'RSI'], share)),
    ({ chart }, share) => chart.setSubPanelHeightRatios({ RSI: 0.1 + share / 5 }),
    (opened, share) => {
      // Without sub-panels `pick` returns undefined despite its type, hence the `?.`.
      const handle = pick(opened.context.subPanels, share)?.dragHandle
      // The target may lie outside the chart: a share of 0.1 gives y = 450, while the canvas is at
      // most 400 high.
      if (handle) mouseOn(opened).drag({ x: handle.x + 5, y: handle.y + 5 }, { x: 50, y: 500 * (1 - share) })
    },
    ({ chart }, share) => [
      chart.setVolumeProfileParams({ colorBySide: share < 0.2 }),
      chart.setShowVolumeProfile(share < 0.4),
    ],
    ({ chart }, share) => chart.setShowHighLowMarks(share < 0.8),
    ({ show }, share) => show(...pick([[], [], ['BOLL'], ['RSI', 'MA'], ['MACD', 'RSI']], share)),
  ]
  both(({ chart }) => chart.setSymbol('AAPL', 'Apple', 'US'))

  for (let step = 1; step <= 1000; step++) {
    const [operation, share] = [pick(operations, random()), random()]
    both((opened) => operation(opened, share))
    // The language belongs to the whole page and not to one chart, so it changes once, outside
    // `both`.
    if (random() < 0.02) await speakWithFont(pick(SUPPORTED_LOCALES, share))
    // Skipping the frame in about half of the steps lets several changes pile up and reach the
    // worker together.
    if (random() < 0.5) both(({ frame }) => frame())
    // Comparing only at each fifth step leaves the worker behind for a while, so the changes
    // between two comparisons may overlap.
    if (step % 5 === 0) expect(await differences(), `step ${step}`).toBe(0)
  }
})

test('two ticks before one frame of the worker leave no ghost of the price line', async () => {
  const { both, differences } = openTwins({ height: 900 })
  both(({ chart }) => chart.setVolumeMaPeriod(0))
  await differences()
  // Nothing is awaited between the two frames, so the page cannot handle a reply from the worker
  // in between. The regions of both ticks must add up for the line at 100 to be cleared.
  both(({ chart, viewport, frame }) => {
    for (const y of [100, 110]) {
      chart.setLatestQuotePrice(viewport.yToPrice(y))
      frame()
    }
  })
  expect(await differences()).toBe(0)
})

test('after the last tick the worker lets the bar glide to its price by itself', async () => {
  const { worker, both, differences } = openTwins({ ...SMALL, createClock: () => stillClock({ glides: true }) })
  await differences()
  both((opened) => tick(opened, 1.5))
  // The glide takes several frames, so the pictures become equal only after some time.
  await expect.poll(differences).toBe(0)
  // One request comes from opening the chart and one from the tick. More would mean that the page
  // had driven the glide.
  expect(worker.posted.filter((message) => 'frame' in message)).toHaveLength(2)
})

test("the crosshair's bubbles blank the labels that the worker has drawn", async () => {
  const { page, worker, both, differences } = openTwins(SMALL)
  await differences()
  const badge = page.context.renderers.priceLinePass.shownBoxes()[0]!
  both((opened) => mouseOn(opened).move({ x: 200, y: badge.y + 20 }))
  both(({ settle }) => settle())
  // Without a mouse position neither overlay would show a crosshair, and the comparison below
  // would prove nothing.
  expect(worker.context.mousePosition).not.toBeNull()
  expect(countDifferences(page.pixels('overlay'), worker.pixels('overlay'))).toBe(0)
})

test("the page's marks avoid the labels that the worker has drawn, and leave with their layer", async () => {
  const { page, worker, both, differences } = openTwins()
  both(({ chart, show, context }) => {
    show('MA')
    chart.setShowVolumeProfile(true)
    chart.setAnalysisAnnotations(sampleFindings(context).annotations(30))
  })
  await differences()
  // The boxes come back with the worker's message about a finished frame, so they may arrive later
  // than the picture.
  await expect.poll(() => worker.context.labelBoxes).toEqual(page.context.labelBoxes)
  expect(worker.context.annotationHitAreas).toEqual(page.context.annotationHitAreas)

  both(({ chart }) => chart.setAnalysisAnnotations([]))
  expect(await differences()).toBe(0)
  // The areas that react to the mouse must go with the marks, or an invisible mark could still be
  // hit.
  expect(worker.context.annotationHitAreas).toEqual([])
})

test('a screenshot shows a blind question although the worker has not drawn it yet', async () => {
  const { page, worker, both, differences } = openTwins(SMALL)
  await differences()
  // Nothing waits for the worker after this change, so the capture starts while its last picture
  // still lacks the question.
  both(({ chart }) => chart.setTrainingBlindState({ active: true, questionNo: 1, anchorTime: null, symbolCode: null }))
  const timeAxes = await Promise.all(
    [worker, page].map(async ({ chart }) => {
      const { blob } = await chart.captureScreenshot()
      // Keeps only the bottom 30 rows, from y = 330, where the time axis lies.
      return pixelsOf(await createImageBitmap(blob, 0, SMALL.height - 30, SMALL.width, 30))
    }),
  )
  expect(countDifferences(timeAxes[0]!, timeAxes[1]!)).toBe(0)
})
