/*
 * Opens the chart page in a browser and checks the PNG that a button saves, the legend of the
 * volume panel, and the look of two more panels in the themes and on a phone. `addPanels` writes
 * those panels straight into the chart's context and then waits for the next drawing, so pictures
 * are taken after it. Each test opens a page of its own, and nothing carries over between them.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

/** Two types that the engine draws by itself, the second one collapsed. */
async function addPanels({ chart, drawn }: ChartPage): Promise<void> {
  await chart.evaluate((chart) => {
    const context = chart.getContext()
    // One value for each candle, between 50 and 230. A lag of 4 moves the same curve four bars to
    // the right, so that the two lines of a panel don't cover each other.
    const wave = (lag: number) =>
      chart
        .getViewport()
        .getAllCandles()
        .close.map((_, i) => 140 + 90 * Math.sin((i - lag) / 9))
    context.subIndicators = [
      {
        type: 'CR',
        title: 'CR 26',
        result: { type: 'CR', values: { cr: wave(0), ma1: wave(4) } },
        colors: ['#d6a245', '#53aec6'],
      },
      { type: 'EMV', title: 'EMV 14 9', result: { type: 'EMV', values: { emv: wave(0) } } },
    ]
    context.renderPipeline.togglePanelCollapse('EMV')
  })
  await drawn()
}

test('a button saves the chart as PNG, in device pixels', async () => {
  const opened = await openChartPage({ sector: 'on' }, { deviceScaleFactor: 2 })
  await addPanels(opened)
  // The wait must begin before the press, or a quick download would be missed.
  const download = opened.page.waitForEvent('download')
  await opened.press('Save as PNG')
  await (await download).saveAs('screenshots/chart/saved.png')

  const png = await readFile('screenshots/chart/saved.png')
  const { width, height } = (await opened.canvas.boundingBox())!
  // In a PNG the width stands at byte 16 and the height at byte 20, both big-endian. The box is in
  // CSS pixels, so at a scale factor of 2 a canvas 800 wide must give 1600.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([width * 2, height * 2])
})

test('the volume panel comes and goes with its switch', async () => {
  const { page, chart } = await openChartPage()
  const shown = () =>
    chart.evaluate((chart) => chart.getIndicatorLegendSnapshot().items.map(({ values }) => values.length))
  // One legend item with two values. Without the panel the item itself is gone; an item that had
  // merely lost its values would give [0].
  expect(await shown()).toEqual([2])
  await page.getByLabel('Volume', { exact: true }).uncheck()
  await expect.poll(shown).toEqual([])
})

test('pictures of the panels and the legend', async () => {
  const desktop = await openChartPage({ sector: 'on' })
  await addPanels(desktop)
  for (const theme of THEME_IDS) {
    await desktop.choose('Theme', theme)
    await photograph(desktop.canvas, `chart/panels-${theme}`)
  }
  const phone = await openChartPage({ mobile: 'on' }, PHONE)
  await addPanels(phone)
  await photograph(phone.canvas, 'chart/panels-phone')
})
