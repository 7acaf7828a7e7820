/*
 * Draws real scripts on a small chart and checks the result, mostly by reading pixels back and
 * otherwise through the context's lists of shapes, plots and labels. `openChart` photographs the
 * bare chart before it shows the scripts, so a test can compare with and without them. The script
 * runs once per call, so whatever a test changes afterwards must be handled by the chart from the
 * output it already holds.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { countDifferences, openTestChart } from '#chart/engine/openTestChart.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { EVERY_OVERLAY_OUTPUT, EVERY_PANEL_OUTPUT } from './everyOutput.testing.ts'
import { scriptAxisLabels } from './plots/panelAxis.ts'
import { showScripts } from './showScripts.testing.ts'

/**
 * The last bar has index 199; positions in the tests below count on that.
 */
const BARS = generateBars({ count: 200 })
const OVERLAY = 'indicator("x", overlay=true)\n'
const FILL = { barIndex: 190, title: '', style: 'circle', location: 'abovebar', color: '#fff', size: 'tiny' } as const

failOnLeaks()

/**
 * `picture` settles the chart before it reads the pixels. `colorAt` takes a new picture on each
 * call unless it is given one, so it sees the latest change, but a loop over many points should
 * pass `from`.
 */
function openChart(...codes: string[]) {
  const opened = openTestChart({ bars: BARS, width: 600, height: 500, showGrid: false })
  const picture = () => (opened.settle(), opened.pixels())
  const bare = picture()
  const batch = showScripts(opened.context, ...codes)
  const colorAt = (x: number, y: number, from = picture()) => {
    // Four bytes per pixel, row by row: in a picture 600 wide, the point (10, 2) starts at 4 × (2
    // × 600 + 10) = 4840. The alpha byte is left out of the answer.
    const start = 4 * (Math.floor(y) * from.width + Math.floor(x))
    return Array.from(from.data.subarray(start, start + 3))
  }
  return { ...opened, batch, bare, picture, colorAt }
}

test('outputs and artifacts stay on their bars through earlier history, hiding and showing', () => {
  const { chart, context, batch, picture } = openChart(EVERY_OVERLAY_OUTPUT, EVERY_PANEL_OUTPUT)
  chart.setScriptSignalShapesVisible(true)
  chart.setBacktestExecutionArtifacts({ shapes: [FILL], lines: [], labels: [] })
  const before = picture()
  // The earlier bars end one minute before the first one, so the series stays continuous and each
  // old index moves up by 300.
  chart.prependCandles(generateBars({ count: 300, lastTime: BARS[0]!.time - MINUTE_MS }))
  chart.setScriptResultsHidden(batch, true)
  // Hiding the scripts takes away their plots and shapes, but the backtest's fill does not belong
  // to the batch and remains.
  expect([context.scriptPlotOverlays.length, context.scriptShapes.length]).toEqual([0, 1])
  chart.setScriptResultsHidden(batch, false)
  // 190 + 300: the fill has moved along with its bar.
  expect(context.scriptShapes.at(-1)!.barIndex).toBe(490)
  expect(countDifferences(before, picture())).toBe(0)
})

test.each(['histogram', 'columns'])('a %s plot on the price pane leaves the candles their height', (style) => {
  const { context, viewport } = openChart()
  const { minPrice, maxPrice } = viewport.getRange()
  // The values of `close - open` lie around zero, far from the prices. If they or their base at 0
  // counted for the scale, the range would stretch and flatten the candles.
  showScripts(context, `${OVERLAY}plot(close - open, style=plot.style_${style})`)
  expect(viewport.getRange()).toMatchObject({ minPrice, maxPrice })
})

test('nothing is drawn on another series, and nothing beyond the last bar', () => {
  const { chart, context } = openChart(EVERY_OVERLAY_OUTPUT)
  chart.setCandles(BARS.slice(0, 150))
  expect([context.scriptPlotOverlays[0]!.values.length, context.scriptLabels.length]).toEqual([150, 0])
  // Only the opens differ here. Equal times and closes are not enough for the output to be kept.
  chart.setCandles(BARS.map((bar) => ({ ...bar, open: bar.close })))
  expect(context.hasScriptOutput).toBe(false)
})

test('a label may stand after the last bar, and stays there when the next one comes', () => {
  // On the last bar, 199, this gives index 202. After one more bar the label must still be at 202
  // and not at 203.
  const label = 'label.new(bar_index + 3, close, color=#0000ff, style=label.style_label_center)'
  const { chart, viewport, colorAt } = openChart(`${OVERLAY}if barstate.islast\n    ${label}`)
  const last = BARS.at(-1)!
  const ahead = () => colorAt(viewport.indexToX(202), viewport.priceToY(last.close))
  expect(ahead()).toEqual([0, 0, 255])
  chart.appendCandle({ ...last, time: last.time + MINUTE_MS })
  expect(ahead()).toEqual([0, 0, 255])
})

test("a backtest's fills take the place of the signal markers, and a replay shows no fills", () => {
  const { chart, context } = openChart(`${OVERLAY}plotshape(bar_index == 5, location=location.abovebar)`)
  const shown = () => context.scriptShapes.map(({ barIndex }) => barIndex)
  // The script's own marker is on bar 5 and the fill on bar 190, so the indexes tell which of the
  // two kinds is shown.
  chart.setBacktestExecutionArtifacts({ shapes: [FILL], lines: [], labels: [] })
  expect(shown()).toEqual([190])
  chart.setScriptSignalShapesVisible(true)
  expect(shown()).toEqual([5, 190])
  chart.setReplayMode(true)
  expect(shown()).toEqual([5])
})

test('a plot of 80 lies on the line at 80, whatever else the panel holds', () => {
  const line =
    'hline(80, color=color.red, linestyle=hline.style_solid, linewidth=3)\nhline(20)\nplotshape(true, location=location.bottom)'
  const { context, viewport, picture, colorAt } = openChart(
    `indicator("x")\nplot(80, color=#0000ff, linewidth=5)\n${line}`,
  )
  // One picture serves the whole column; without it, each row would settle and read the chart
  // again.
  const drawn = picture()
  const { plotTop, plotHeight } = context.subPanels[0]!
  const column = Array.from({ length: plotHeight }, (_, y) => colorAt(viewport.indexToX(170), plotTop + y, drawn))
  expect(column.some(([red, , blue]) => blue === 255 && red === 0)).toBe(true)
  expect(column.filter(([red, green]) => red! > 240 && green! < 100)).toEqual([])
})

test('a hidden plot stretches its panel only if a fill ends at it', () => {
  const pictureOf = (more: string) =>
    openChart(`indicator("x")\nplot(bar_index % 20, color=#0000ff)\n${more}`).picture()
  const alone = pictureOf('')
  // The visible plot runs from 0 to 19. A scale that reached up to 2000 would press it flat, which
  // the pixel comparison would notice.
  const hidden = 'plot(2000, display=display.data_window)'
  expect(countDifferences(alone, pictureOf(hidden))).toBe(0)
  expect(countDifferences(alone, pictureOf(`fill(${hidden}, plot(1000), color=#00ff00)`))).toBeGreaterThan(1000)
})

// Full red would add about 4% of 255, so 10, once capped. At transparency 97 the colour's own 3%
// is below the cap and adds about 7.
test.each([
  { transparency: 0, rise: 10 },
  { transparency: 97, rise: 7 },
])('a background of transparency $transparency keeps its own strength, up to 4%', ({ transparency, rise }) => {
  const { viewport, bare, colorAt } = openChart(`${OVERLAY}bgcolor(color.new(#ff0000, ${transparency}))`)
  const point = [viewport.indexToX(170), 8] as const
  expect(Math.abs(colorAt(...point)[0]! - colorAt(...point, bare)[0]! - rise)).toBeLessThanOrEqual(1)
})

test('a fill of one colour is a band without gaps, broken only where a value is missing', () => {
  const { viewport, colorAt } = openChart(`${OVERLAY}fill(plot(bar_index == 180 ? na : 200), plot(300), color=#0000ff)`)
  const isFilledAt = (index: number) => colorAt(viewport.indexToX(index), viewport.priceToY(250))[2]! > 100
  // A missing value at 180 breaks the band on both sides, from 179 to 181, so 179.5 is empty as
  // well. The point at 170.5 would reveal a seam between two bars.
  expect([170, 170.5, 179.5, 180, 181.5].map(isFilledAt)).toEqual([true, true, false, false, true])
})

test('white text stays white on a blue box, also on a light chart', () => {
  // Full blocks serve as text so that the middle of the box, bar 170 at price 250, falls on a
  // glyph and not between letters.
  const box = 'box.new(160, 300, 180, 200, bgcolor=#0000ff, text="█████████", text_size=size.large)'
  const { chart, viewport, colorAt } = openChart(`${OVERLAY}plot(200)\nplot(300)\nif barstate.islast\n    ${box}`)
  chart.setTheme(CLASSIC_LIGHT_THEME)
  expect(colorAt(viewport.indexToX(170), viewport.priceToY(250))).toEqual([255, 255, 255])
})

test('the date below a narrow table at the right edge is written in full', async () => {
  // The date is found by its English wording, so the language must be set before the chart draws
  // it.
  await speak('en')
  const { chart, context, viewport, settle } = openChart(
    `${OVERLAY}var t = table.new(position.top_right, 1, 1)\ntable.cell(t, 0, 0, "x")`,
  )
  const texts = recordTexts(context.ctx, () => {
    chart.setScriptTables(context.scriptTables, { time: BARS[0]!.time })
    settle()
  })
  const { x, width } = getPlotClipRect(viewport.getConfig())
  const date = texts.find(({ text }) => text.startsWith('As of'))!
  expect(date.x + date.width).toBeLessThan(x + width)
})

test('a table of 10,000 cells keeps off the price axis', () => {
  const cells =
    'if barstate.islast\n    for c = 0 to 99\n        for r = 0 to 99\n            table.cell(t, c, r, "x", bgcolor=#0000ff)'
  const { viewport, colorAt } = openChart(`${OVERLAY}var t = table.new(position.top_right, 100, 100)\n${cells}`)
  const axisX = 600 - viewport.getConfig().padding.right
  // Three pixels before the axis the table's blue must be there, and two pixels past the boundary
  // it must not.
  expect([axisX - 3, axisX + 2].map((x) => colorAt(x, 103)[2] === 255)).toEqual([true, false])
})

test.each([
  [100, ['80', '60', '40', '20']],
  [0.03, ['0.020', '0.010']],
  [0.00004, ['0.00003', '0.00002', '0.00001']],
])('the axis from 0 to %d', (max, texts) => {
  // Labels come from the lowest up, hence the `reverse`. The ends get none: from 0 to 100 there is
  // no label at 0 or 100. Small ranges gain decimals, so that neighbouring labels stay distinct.
  const labels = scriptAxisLabels({ min: 0, max, top: 0, height: 200, inverted: false })
  expect(labels.map(({ text }) => text).reverse()).toEqual(texts)
})
