/*
 * Tests the legend snapshot and the screenshot on real test charts. The snapshot tests change the
 * chart and read the record back. The screenshot tests go through a helper that catches the
 * caption, lets something happen while the wordmark loads, and then returns the finished picture.
 * Two further tests call the search for a blank gap and the wordmark loader directly.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { countDifferences, openTestChart, pixelsOf, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import { panelEntry, pointAt, showPanels } from '#chart/engine/panels/panels.testing.ts'
import type { ScriptLegendPlot } from '#chart/engine/parts.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { VOLUME_LEGEND_ITEM_ID } from './LegendSnapshotBuilder.ts'
import { findBlankBefore, loadBrandWordmark } from './ScreenshotComposer.ts'

failOnLeaks()
beforeAll(() => speak('en'))

/**
 * Relies on captureScreenshot drawing the caption before its first await, which holds without a
 * worker. The last text right after the call is therefore the caption, and `meanwhile` runs while
 * the wordmark is still loading. The last text at the end is the brand's name if the image did not
 * arrive, or else the caption again.
 */
async function capture({ chart }: TestChart, meanwhile = () => {}) {
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText')
  onTestFinished(() => fillText.mockRestore())
  const pending = chart.captureScreenshot()
  const caption = fillText.mock.lastCall![0]
  meanwhile()
  const { blob } = await pending
  return { caption, picture: await createImageBitmap(blob), lastText: fillText.mock.lastCall![0] }
}

test('the snapshot holds every indicator, the volume and the comparisons at one bar', () => {
  const opened = openTestChart({ showVolume: true })
  const { chart, bars, viewport } = opened
  // The indicator's value equals the bar's index, so the snapshot reveals which bar was read.
  showPanels(opened, panelEntry('RSI', { rsi: (i) => i }))
  const comparison = { id: 'same', label: 'Same', color: '#fff', market: '', code: 'X', candles: bars }
  chart.setComparisonSeries([comparison, { ...comparison, id: 'empty', candles: [] }])
  expect(chart.getIndicatorLegendSnapshot()).toMatchObject({ hoverIndex: 299, source: 'latest' })

  pointAt(opened, 290)
  // The comparison uses the chart's own bars, so the expected change is that of the chart itself
  // since the first visible bar.
  const changePct = (bars[290]!.close / bars[viewport.getVisibleRange().start]!.close - 1) * 100
  const snapshot = chart.getIndicatorLegendSnapshot()
  expect(snapshot).toMatchObject({
    hoverIndex: 290,
    source: 'hover',
    items: [
      { id: 'builtin_RSI', values: [{ value: 290 }] },
      { id: VOLUME_LEGEND_ITEM_ID, values: [{ value: bars[290]!.volume }, { label: 'MA20' }] },
    ],
  })
  expect(snapshot.comparisons![0]).toEqual({ id: 'same', close: bars[290]!.close, changePct })
  // A comparison without candles may report its change as null or leave it out.
  expect(snapshot.comparisons![1]?.changePct ?? null).toBeNull()

  chart.setReplayClipIndex(250)
  // The replay ends at bar 250, so the readout stops there although the pointer was put on 290.
  expect(chart.getIndicatorLegendSnapshot().hoverIndex).toBe(250)
  chart.setChartType('renko')
  expect(chart.getIndicatorLegendSnapshot().items).toHaveLength(1)
})

test('the plots of a script make one item', () => {
  const { chart, context } = openTestChart({ showVolume: false })
  const values = Array.from({ length: 300 }, () => 7)
  // Only the two plots of script a may appear: the second plot has no value at the bar, and the
  // third belongs to no script. The last has neither id nor title, so it is labelled 'Plot' and
  // keeps its base colour.
  const plots: ScriptLegendPlot[] = [
    { scriptId: 'a', id: 'fast', title: 'Fast', values, color: 'red', colors: values.map(() => 'blue') },
    { scriptId: 'b', values: [], color: 'red' },
    { values, color: 'red' },
    { scriptId: 'a', values, color: 'red' },
  ]
  Object.assign(context, { scripts: { getLegendPlots: () => plots, formatScriptValue: String } })
  expect(chart.getIndicatorLegendSnapshot().items).toMatchObject([
    {
      id: 'script_a',
      values: [
        { key: 'fast', color: 'blue' },
        { label: 'Plot', displayValue: '7', color: 'red' },
      ],
    },
  ])
})

test('an empty chart has an empty snapshot, and still a picture', async () => {
  const opened = openTestChart({ bars: [] })
  expect(opened.chart.getIndicatorLegendSnapshot()).toEqual({ hoverIndex: -1, source: 'latest', items: [] })
  // With no instrument to name, trimming removes the two spaces before the date, and the caption
  // is the date alone.
  expect((await capture(opened)).caption).toMatch(/^\d{4}-\d\d-\d\d$/)
})

test('a chart that has been larger has the picture of one that was opened at its size', async () => {
  const shrunk = openTestChart({ width: 1000, height: 500, pixelRatio: 1.5 })
  // Shrinking may leave canvases larger than the chart. Whatever they hold beyond its edge must
  // not reach the picture.
  shrunk.setSize(800, 400)
  const fresh = openTestChart({ width: 800, height: 400, pixelRatio: 1.5 })
  const [one, other] = [await capture(shrunk), await capture(fresh)].map(({ picture }) => pixelsOf(picture))
  expect(countDifferences(one!, other!)).toBe(0)
})

test('the picture is the chart as it was, in device pixels, though it is resized meanwhile', async () => {
  const opened = openTestChart({ pixelRatio: 2 })
  opened.chart.setSymbol('600519.SH', '贵州茅台', 'SH')
  // The resize comes after the layers have been copied, so the picture keeps the old size: 800 by
  // 500 CSS px at a ratio of 2 is 1600 by 1000.
  const { picture, caption } = await capture(opened, () => opened.setSize(300, 200))
  expect([picture.width, picture.height]).toEqual([1600, 1000])
  expect(caption).toMatch(/^贵州茅台 \(600519\.SH\) {2}\d{4}-/)
})

test('the picture of a blind question does not name the instrument', async () => {
  const opened = openTestChart()
  opened.chart.setSymbol('600519.SH', '贵州茅台', 'SH')
  // The code matches the chart's symbol, which the caption requires before it puts the question's
  // number in place of the name.
  opened.chart.setTrainingBlindState({ active: true, questionNo: 3, anchorTime: null, symbolCode: '600519.SH' })
  expect((await capture(opened)).caption).toMatch(/^Question 3 {2}\d{4}-/)
})

test('a picture taken before the next frame shows the change already', async () => {
  const opened = openTestChart()
  // The new theme is not drawn yet when the capture starts. The capture has to draw the due frame
  // itself.
  opened.chart.setTheme(CLASSIC_LIGHT_THEME)
  const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
  // A canvas of one pixel keeps only the picture's top left corner, where the background shows.
  ctx.drawImage((await capture(opened)).picture, 0, 0)
  const { r, g, b } = parseRgba(CLASSIC_LIGHT_THEME.colors.background)!
  expect([...ctx.getImageData(0, 0, 1, 1).data]).toEqual([r, g, b, 255])
})

test('the wordmark keeps off the buttons of a collapsed last panel', async () => {
  const opened = openTestChart({ showVolume: true })
  const drawImage = vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage')
  onTestFinished(() => drawImage.mockRestore())
  const wordmarkRight = async () => {
    await opened.chart.captureScreenshot()
    // The wordmark is drawn last, so the last call is its own. The check for an image element
    // makes sure that it is not a chart layer, which would be a canvas.
    const [image, x, , width] = drawImage.mock.lastCall!
    expect(image).toBeInstanceOf(HTMLImageElement)
    return x + width
  }
  expect(await wordmarkRight()).toBeCloseTo(800 - 72)
  opened.context.renderPipeline.togglePanelCollapse(opened.context.subPanels[0]!.type)
  // Collapsing the last panel lowers its header to the wordmark's height, so the mark must move
  // left of the button.
  expect(await wordmarkRight()).toBeLessThan(opened.context.subPanels[0]!.collapseBtn!.x)
})

test('the caption clears the time axis up to a gap between two labels', () => {
  const ctx = Object.assign(document.createElement('canvas'), { width: 200, height: 40 }).getContext('2d')!
  // The blocks cover 60–69, 74–83, 88–97 and 150–159. From 80, the gap at 70–73 is too narrow for
  // 10 px, so the search goes on to 50–59 and returns 50. From 130, the ten columns 120–129 are
  // blank already, which gives 120.
  for (const x of [60, 74, 88, 150]) ctx.fillRect(x, 20, 10, 10)
  expect([80, 130].map((x) => findBlankBefore(ctx, x, 10, 10))).toEqual([50, 120])
})

test('a wordmark that is missing or late gives way to the name', async () => {
  const opened = openTestChart()
  // An image that fails to load has no natural width, which the loader turns into undefined.
  expect(await loadBrandWordmark('data:image/png;base64,', opened.clock)).toBeUndefined()

  // With the setter stubbed, neither load nor error fires. An image without a source counts as
  // complete, so that getter is stubbed too, and only the timeout can settle the promise.
  const neverLoads = vi.spyOn(HTMLImageElement.prototype, 'src', 'set').mockImplementation(() => {})
  const neverCompletes = vi.spyOn(HTMLImageElement.prototype, 'complete', 'get').mockReturnValue(false)
  onTestFinished(() => [neverLoads, neverCompletes].forEach((spy) => spy.mockRestore()))
  // The timer is already set when `meanwhile` runs, so advancing the clock by the full 800 ms
  // makes the wordmark late.
  expect((await capture(opened, () => opened.clock.advance(800))).lastText).toBe('Kestrune')
})
