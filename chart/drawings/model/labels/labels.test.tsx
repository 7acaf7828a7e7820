/*
 * Checks the texts that drawings show and the places they take. The plain text and box functions
 * run alone on a one-pixel canvas, with expected results that can be worked out by hand. Rules
 * that depend on other figures run on a real chart from openDrawingChart, where a test either
 * records the texts that are painted or reads the opacity of a pixel.
 */
import { expect, test } from 'vitest'
import { NO_SCENE } from '#chart/drawings/model/DrawingScene.ts'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { HighLowMarkPass } from '#chart/engine/patterns/HighLowMarkPass.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { drawAxisDateTag } from './axisTags.ts'
import { formatPriceMove } from './drawingTexts.ts'
import { layoutAnchoredLabel } from './labelBoxes.ts'
import { wrapTextLines } from './wrapTextLines.ts'

/**
 * In a monospace font widths follow the character count, so a room of 'abcd' holds four Latin
 * letters.
 */
const FONT = '10px monospace'
const ctx = new OffscreenCanvas(1, 1).getContext('2d')!

// A CRLF counts as one break, and the blank after it is dropped because it would open a line. The
// six letters of 'cdefgh' exceed a room of four, so they split into 'cdef' and 'gh', and 'i' still
// fits behind the rest. The full-width comma may not start a line, so it stays on the first line
// although that line is then wider than the room.
test.each([
  { text: '', room: 'abc', lines: [''] },
  { text: 'ab\r\n cd', room: 'abc', lines: ['ab', 'cd'] },
  { text: 'ab cdefgh i', room: 'abcd', lines: ['ab', 'cdef', 'gh i'] },
  { text: '突破了，再看', room: '突破了', lines: ['突破了，', '再看'] },
])('"$text" wraps as $lines', ({ text, room, lines }) => {
  // The wrapping measures in the surface's current font, so the font must be set before the room
  // is measured.
  ctx.font = FONT
  expect(wrapTextLines(ctx, text, ctx.measureText(room).width + 0.1)).toEqual(lines)
})

// The box takes its minimum size of 50 by 20, and only 10 px are free above the anchor. Its x of
// 150 is the pane's right edge of 200 less the width of 50.
test('a label without room above its anchor goes below, and stays inside the pane', () => {
  const box = { text: 'note', font: FONT, fontSize: 10, padding: 4, lineHeightFactor: 1, minWidth: 50, minHeight: 20 }
  const pane = { x: 0, y: 0, width: 200, height: 200 }
  expect(layoutAnchoredLabel(ctx, { ...box, pane, anchor: { x: 190, y: 10 } }).origin).toEqual({ x: 150, y: 16 })
})

// The percentage is taken over the size of the start price, so a rise from -10 to -5 is +50% and
// not -50%. A start of 0 has no percentage and reads +0.00%.
test.each([
  { from: -10, to: -5, text: '+5.00 (+50.00%)' },
  { from: 0, to: -2, text: '−2.00 (+0.00%)' },
])('a move from $from to $to reads $text', ({ from, to, text }) => {
  expect(formatPriceMove(NO_SCENE, from, to)).toBe(text)
})

test('a price tag blanks the axis number that it would half cover, and no other', () => {
  const { context, draw, inkAt } = openDrawingChart()
  const [touched, other] = context.drawingLayer.getShownAxisLabels()
  draw('horizontalLine', { x: 100, y: touched!.y - 8 })
  // The sample lies in the number's bottom pixel row. Opaque ink there on the drawing layer means
  // that the number beneath is hidden, and 0 means that it still shows through.
  const inks = [touched!, other!].map(({ x, y, height }) => inkAt({ x: x + 2, y: y + height - 1 }))
  expect(inks).toEqual([255, 0])
})

test("a level's name stands beside the price at the chart's low", () => {
  // Each bar is one lower than the bar before, so the chart's low of 101 is at the last of the 100
  // bars.
  const falling = generateBars({ count: 100 }).map((bar, i) => ({
    ...bar,
    open: 201 - i,
    high: 202 - i,
    low: 200 - i,
    close: 200.5 - i,
  }))
  const { manager, context, settle } = openDrawingChart({
    bars: falling,
    parts: { highLowPass: (context) => new HighLowMarkPass(context) },
  })
  // The mark in the lower half of the plot is the low's, since the high has an extreme box too.
  const low = context.labelBoxes.find(({ isExtreme, y }) => isExtreme && y > manager.scene.plot.height / 2)!
  const { time, price } = manager.scene.pointUnder({ x: low.x, y: low.y + low.height })
  const aiLabel = 'The lower edge of the range since spring'
  const metadata = { source: 'ai-analysis', aiLabel }
  manager.importDrawings([{ id: 'level', type: 'horizontalLine', points: [{ time, price }], metadata }])
  settle()
  const name = recordTexts(ctx, () => manager.render(ctx)).find(({ text }) => text === aiLabel)!
  expect(name.x + name.width).toBeLessThanOrEqual(low.x)
})

// The label avoids the price by trying left, right, above and below in turn. Left of 300 it starts
// at 300 - 150 = 150. Left of 70 would leave the plot, so it starts at the price's right edge, 70
// + 60 = 130. With tags from 170 on, that place is taken too, and it goes above, to 200 - 20 =
// 180. Near the top it goes below, to 10 + 12 = 22.
test.each([
  { price: { x: 300, y: 200 }, label: { x: 310, y: 205 }, to: { x: 150, y: 205 } },
  { price: { x: 70, y: 200 }, label: { x: 10, y: 205 }, to: { x: 130, y: 205 } },
  { price: { x: 70, y: 200 }, tags: 170, label: { x: 10, y: 205 }, to: { x: 10, y: 180 } },
  { price: { x: 70, y: 10 }, tags: 170, label: { x: 10, y: 8 }, to: { x: 10, y: 22 } },
])('a label of 150 px beside a price at $price goes to $to', ({ price, tags, label, to }) => {
  const { context, manager } = openDrawingChart()
  const { scene } = manager
  const right = scene.plot.x + scene.plot.width
  context.labelBoxes = [{ ...price, width: 60, height: 12, isExtreme: true }]
  if (tags) context.labelBoxes.push({ x: tags, y: 0, width: right - tags, height: 400 })
  const size = { width: 150, height: 20 }
  expect(scene.besideFigures({ ...label, ...size }, scene.plot)).toEqual({ ...to, ...size })
})

test('a date tag names the bar as the crosshair does, and hides its date in blind training', () => {
  const { chart, draw } = openDrawingChart()
  const line = draw('verticalLine', { x: 300, y: 200 })
  const textOn = (timeframe: string, time: string, barTime = time) => {
    chart.setTimeframe(timeframe)
    chart.setCandles(generateBars({ count: 2, intervalMs: DAY_MS, lastTime: Date.parse(barTime) }))
    return recordTexts(ctx, () => drawAxisDateTag(ctx, line, { time: Date.parse(time), x: 300 }))[0]!.text
  }
  chart.setSymbol('AAPL', 'Stock', 'US')
  // The anchor is at midnight UTC, as from a daily chart, while the day's bar opens at 14:30 UTC.
  // The tag names the bar, in New York time.
  const fromDailyChart = textOn('1h', '2026-02-03T00:00Z', '2026-02-03T14:30Z')
  chart.setSymbol('600519.SH', 'Stock', 'SH')
  const afternoon = '2026-02-03T14:00+08:00'
  // The hourly bar that starts at 14:00 in Shanghai is named by its end, 15:00, and a daily bar by
  // its date alone.
  expect({ fromDailyChart, hourly: textOn('1h', afternoon), daily: textOn('1d', afternoon) }).toEqual({
    fromDailyChart: '2026/02/03 09:30',
    hourly: '2026/02/03 15:00',
    daily: '2026/02/03',
  })
  const anchorTime = Date.parse(afternoon)
  chart.setTrainingBlindState({ active: true, questionNo: 1, anchorTime, symbolCode: null })
  expect(textOn('1h', afternoon)).toBe('T')
})
