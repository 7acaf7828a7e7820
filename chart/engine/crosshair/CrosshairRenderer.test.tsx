/*
 * Tests the crosshair at two levels. The tables call the text builders directly, while the other
 * tests open a chart, place the pointer through `pointAt` and look at the recorded texts or the
 * overlay's pixels. With the information panel off, a pointer in the plot yields two texts, one
 * for each axis bubble, and several tests count on that number.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { scaleBadgeRect } from '#chart/engine/axes/price/scaleBadge.ts'
import { BarTimeReader } from '#chart/engine/axes/time/BarTimeReader.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { MousePosition } from '#chart/engine/context/records.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { clearSurface, drawOn } from '#chart/engine/frames/Surface.ts'
import { openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { timeAxisMarksOf } from '#chart/engine/series/derived/derivedAxis.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { at } from '#packages/core/markets/sessions/sessions.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { headerLines, timeBubbleText } from './barTimeTexts.ts'
import { findHoveredBar } from './CrosshairRenderer.ts'
import { describeBar } from './describeBar.ts'

failOnLeaks()
// Rows and bubbles are compared by their English text, so the language must be set before each
// test.
beforeEach(() => speak('en'))

/**
 * The numbers give round results: the low of 88 and the high of 110 are 22 apart, which is 25% of
 * the low, and the close of 99 lies exactly halfway.
 */
const BAR: Candle = { time: at('03-02 09:30'), open: 100, high: 110, low: 88, close: 99, volume: 0 }
const NEW_YORK = 'America/New_York'

/** Leaves the crosshair alone on the overlay, and returns its texts. */
function pointAt({ context, viewport }: TestChart, x: number, y: number, more: Partial<MousePosition> = {}) {
  // The position is derived from the viewport and written straight into the context, so no pointer
  // event or snapping takes part. `more` comes last and can override each field.
  const index = viewport.xToIndex(x)
  const time = viewport.indexToTime(index)
  context.mousePosition = { x, y, index, time, price: viewport.yToPrice(y), inPricePane: true, ...more }
  const { ctx } = context.canvasManager.overlay
  // Without this, pixels of an earlier call would still be there for the tests that read the
  // overlay.
  clearSurface(ctx, context.pixelRatio)
  return recordTexts(ctx, () => drawOn(context, ctx, () => context.renderers.crosshairRenderer.render()))
}

// Each case overrides parts of `BAR` for the bar and for its predecessor. After a close of 110, 99
// is −11 or −10%; a settlement of 90 takes precedence and gives +9 or +10%. From −40 to −30 the
// change is divided by the size of −40, hence +25% and not −25%. An expected `undefined` means
// that the panel has no such row.
test.each<[string, [string, string], Partial<Candle>, Partial<Candle> | undefined, Record<string, string | undefined>]>(
  [
    [
      'a full bar',
      ['BTC/USDT', 'FX'],
      { volume: 5, turnover: 2_469_134, tradeCount: 1_234_567 },
      { close: 110 },
      { Change: '−11.00 (−10.00%)', Range: '25.00%', Pos: '50.0%', Trades: '1,234,567', 'Avg/trade': '2' },
    ],
    [
      'futures go by the settlement',
      ['CU9999.SHF', 'FUTURES'],
      {},
      { close: 110, settle: 90 },
      { Change: '+9.00 (+10.00%)' },
    ],
    ['the oldest bar goes by its open', ['AAPL', 'US'], {}, undefined, { Change: '−1.00 (−1.00%)', Vol: undefined }],
    [
      'a rise below zero',
      ['CL', 'FX'],
      { low: -40, close: -30 },
      { close: -40 },
      { Change: '+10.00 (+25.00%)', Range: '-' },
    ],
    ['no range', ['AAPL', 'US'], { high: 99, low: 99 }, { close: 99 }, { Pos: '50.0%', Change: '0.00 (0.00%)' }],
    ['over the counter', ['EUR/USD', 'FX'], { volume: 5, turnover: 9 }, {}, { Vol: undefined, Turnover: undefined }],
  ],
)('the panel of %s', (_, [code, market], bar, previous, expected) => {
  const { chart, context } = openTestChart()
  chart.setSymbol(code, code, market)
  context.priceDecimals = 2
  // Without a predecessor `previous` must stay undefined, as spreading it would turn the oldest
  // bar into one that follows a copy of `BAR`.
  const { rows } = describeBar(context, { ...BAR, ...bar }, previous && { ...BAR, ...previous })
  const valueOf = (name: string) => rows.find(({ label }) => label === name)?.value
  expect(Object.fromEntries(Object.keys(expected).map((name) => [name, valueOf(name)]))).toEqual(expected)
})

// The 5-minute bar that opens at 11:25 in Shanghai is labelled with its close, 11:30, while the
// New York minute keeps its opening time. On 9 March New York is already on summer time, so 09:30
// there is 21:30 in Beijing.
test.each([
  ['SH', '5m', at('03-02 11:25'), 'Mon 2026/03/02 11:30', '2026-03-02 11:30'],
  ['SH', '1w', at('03-02 00:00'), '2026/03/02', '2026-03-02'],
  ['US', '1m', at('03-09 09:30', NEW_YORK), 'Mon 2026/03/09 09:30 / BJ 21:30', '2026-03-09 09:30'],
  ['US', '1D', Date.UTC(2026, 2, 2), 'Mon 2026/03/02', '2026-03-02'],
  ['US', '1M', Date.UTC(2026, 2, 1), '2026/03', '2026-03-01'],
  ['US', '1y', Date.UTC(2026, 0, 1), 'Thu 2026/01/01', '2026-01-01'],
])('the time of a bar in %s on %s', (market, timeframe, time, bubble, header) => {
  const [code, zone] = market === 'US' ? ['AAPL', NEW_YORK] : ['600519.SH', 'Asia/Shanghai']
  const reader = new BarTimeReader({ market, code }, timeframe, zone)
  expect(timeBubbleText(reader, time)).toBe(bubble)
  expect(headerLines(reader, time)[0]).toContain(`${header} `)
})

// The four points lie on the price axis, on the time axis, in the plot and in the volume panel.
// The last one keeps only the time bubble.
test('the axes show no crosshair, and a panel no price', () => {
  const opened = openTestChart({ showCrosshairInfoPanel: false, showVolume: true })
  expect(pointAt(opened, 770, 100)).toEqual([])
  expect(pointAt(opened, 300, 490)).toEqual([])
  expect(pointAt(opened, 300, 100)).toHaveLength(2)
  expect(pointAt(opened, 300, 440).map(({ text }) => text)).toEqual([expect.stringMatching(/\d\d:\d\d/)])
})

// A price near 1e-8 needs many decimals and makes the texts wide. The corners are formed by the
// left edge and the last bar, near the top and near the foot of the plot.
test('in every corner all texts stay on the canvas and off the pointer, however long the price', () => {
  const opened = openTestChart({ bars: generateBars({ count: 300, price: 1e-8 }), showVolume: false })
  for (const x of [6, Math.round(opened.viewport.indexToX(299))]) {
    for (const y of [8, 465]) {
      const texts = pointAt(opened, x, y)
      // More than the two bubbles must have been drawn, otherwise the checks below would pass
      // without a panel.
      expect(texts.length).toBeGreaterThan(14)
      expect(
        texts.filter((box) => box.x < 0 || box.y < 0 || box.x + box.width > 800 || box.y + box.height > 500),
      ).toEqual([])
      // The comparisons are strict, so a box may touch the pointer but not contain it.
      expect(texts.filter((box) => x > box.x && x < box.x + box.width && y > box.y && y < box.y + box.height)).toEqual(
        [],
      )
    }
  }
})

// The legend cases differ only in the room they leave: an inset of 200 still admits the panel,
// which must then start below it, and 350 does not.
test.each([
  { name: 'its own pointer', panels: 1 },
  { name: 'the pointer of a linked chart', position: { isExternal: true } as const, panels: 0 },
  { name: 'a pointer that draws', state: { isDrawing: true }, panels: 0 },
  { name: 'room below a tall legend', state: { legendTopInset: 200 }, panels: 1, below: 200 },
  { name: 'too little room below the legend', state: { legendTopInset: 350 }, panels: 0 },
])('a chart with $name shows $panels information panels', ({ position = {}, state = {}, panels, below = 0 }) => {
  const opened = openTestChart()
  Object.assign(opened.context, state)
  const texts = pointAt(opened, 300, 100, position)
  // The label of the open price occurs once in a panel, so counting it counts the panels.
  const openPrices = texts.filter(({ text }) => text === 'O')
  expect(openPrices).toHaveLength(panels)
  expect(openPrices.every(({ y }) => y > below)).toBe(true)
})

// The bubble reaches 10 px up from its middle and the badge's figures 4 px down from theirs. At 12
// px apart they overlap by 2 px, at 19 px they are 5 px clear of each other.
test.each([
  { distance: 12, isBlanked: true },
  { distance: 19, isBlanked: false },
])('the price bubble $distance px below the price badge leaves no half figures', ({ distance, isBlanked }) => {
  const opened = openTestChart({ showCrosshairInfoPanel: false })
  const { viewport, context, bars } = opened
  // Moves the last close to a height of 200, well away from the plot's edges, where the bubble
  // would be clamped and the distance would no longer hold.
  viewport.panVertical(200 - viewport.priceToY(bars.at(-1)!.close))
  // The badge's box is read from the last frame, so a frame must be drawn after the pan.
  context.renderPipeline.renderSync()
  const { x, y, width, height } = context.renderers.priceLinePass.shownBoxes()[0]!
  pointAt(opened, 300, y + height / 2 + distance)
  const overlay = opened.pixels('overlay')
  // Each pixel takes four bytes, and the offset of 3 picks its alpha: 255 where the overlay covers
  // the badge, 0 where the badge shows through.
  expect(overlay.data[4 * ((y + 7) * overlay.width + x + Math.floor(width / 2)) + 3]).toBe(isBlanked ? 255 : 0)
})

// With the pointer 6 px above the scale badge, the bubble's lower half of 10 px reaches 4 px into
// it. The bubble's text must stay centred on the pointer, and the opaque pixel near the badge's
// lower edge shows that all of it was blanked.
test('at the foot of the price axis the price bubble stays on its line, and the scale badge gives way', () => {
  const opened = openTestChart({ showCrosshairInfoPanel: false, showVolume: false })
  const badge = scaleBadgeRect(opened.viewport.getConfig(), false)
  const y = badge.y - 6
  const [price] = pointAt(opened, 300, y)
  expect(Math.abs(price!.y + price!.height / 2 - y)).toBeLessThan(2)
  const overlay = opened.pixels('overlay')
  expect(overlay.data[4 * ((badge.y + badge.height - 2) * overlay.width + badge.x + 8) + 3]).toBe(255)
})

// The dot is found by its colour, which follows the bar's direction. It must be seen once before
// the pan, or its later absence would prove nothing. A height of 440 lies in the volume panel.
test('a close that a manual scale pushes into a panel gets no dot', () => {
  const opened = openTestChart({ showCrosshairInfoPanel: false, showVolume: true })
  const { context, viewport } = opened
  const index = viewport.xToIndex(300)
  const { open, close } = viewport.getAllCandles().at(index)!
  const dot = () => {
    pointAt(opened, viewport.indexToX(index), 20)
    return opened.boundsOf(context.theme.colors[close >= open ? 'bullish' : 'bearish'], 'overlay')
  }
  expect(dot()).toBeDefined()
  viewport.panVertical(440 - viewport.priceToY(close))
  expect(dot()).toBeUndefined()
})

// Bar 281 lies past the replay's last revealed bar, 280, and gets the two bubbles but no panel.
// Bar 277 is three before the anchor and reads "T−3" in both the time bubble and the panel. The
// final pattern rules out clock times and dates.
test('replay and blind training give nothing away', () => {
  const opened = openTestChart()
  const { chart, context, viewport } = opened
  chart.setReplayMode(true)
  chart.setReplayClipIndex(280, true)
  chart.setTrainingBlindState({ active: true, questionNo: 1, anchorTime: viewport.indexToTime(280), symbolCode: null })
  expect(pointAt(opened, viewport.indexToX(281), 100)).toHaveLength(2)
  expect(findHoveredBar(context)?.bar).toBeUndefined()
  const texts = pointAt(opened, viewport.indexToX(277), 100).map(({ text }) => text)
  expect(texts.filter((text) => text === 'T−3')).toHaveLength(2)
  expect(texts.join(' ')).not.toMatch(/\d\d[:/-]\d\d/)
})

// The pointer is put 1 px beside a renko element, and the reported position must carry the
// element's own x and time. On kagi just the two bubbles are left.
test('on a derived type the crosshair stands on the element; kagi has none', () => {
  const opened = openTestChart()
  opened.chart.setChartType('renko')
  opened.settle()
  const { x, time } = timeAxisMarksOf(opened.context)!.at(-2)!
  pointAt(opened, x + 1, 100)
  expect(findHoveredBar(opened.context)).toMatchObject({ position: { x, time }, bar: { time, volume: 0 } })
  opened.chart.setChartType('kagi')
  opened.settle()
  expect(pointAt(opened, 300, 100)).toHaveLength(2)
})
