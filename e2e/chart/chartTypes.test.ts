/*
 * Draws the same bars as each chart type in each theme and lays the results out on one labelled
 * sheet per theme and pixel ratio. One chart page is switched from type to type, and its canvas
 * images are carried as data URLs to a second page that serves as the sheet. A second test
 * photographs single combinations of options.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { openChartPage } from './openChartPage.ts'

/**
 * Serves both as the size of the chart and as the width of its image on the sheet, so pictures
 * taken at ratio 2 keep their layout size.
 */
const CELL = { width: '500px', height: '270px' }
const SHEET_STYLE =
  'display: grid; grid-template-columns: repeat(4, auto); gap: 4px; width: max-content; font: 12px/16px sans-serif; background: #888'

test.each([1, 2])('a sheet of all eighteen types in each theme at a ratio of %i', async (ratio) => {
  const { page, chart, canvas, choose, drawn } = await openChartPage(
    { bars: '1000', reversalPercent: '0.3' },
    { deviceScaleFactor: ratio },
  )
  await chart.evaluate((chart, size) => {
    Object.assign(chart.getContext().container.style, size)
    chart.resize()
  }, CELL)
  await drawn()
  // A page of the same context shares its pixel ratio, so the images are not resampled to another
  // density.
  const sheet = await page.context().newPage()

  for (const theme of THEME_IDS) {
    await choose('Theme', theme)
    const pictures: string[] = []
    for (const type of CHART_TYPES) {
      await choose('Type', type)
      pictures.push(await canvas.getByRole('img').evaluate((main: HTMLCanvasElement) => main.toDataURL()))
    }
    // Two types that draw alike would collapse into one entry of the set. The theme is part of the
    // comparison so that a failure names it.
    expect({ theme, count: new Set(pictures).size }).toEqual({ theme, count: CHART_TYPES.length })

    // The pictures were pushed in the order of CHART_TYPES, so the index finds the matching label.
    const cells = pictures.map(
      (picture, n) => `<div>${CHART_TYPES[n]}<br><img src="${picture}" style="width: ${CELL.width}"></div>`,
    )
    await sheet.setContent(`<main style="${SHEET_STYLE}">${cells.join('')}</main>`)
    await photograph(sheet.locator('main'), `chart/types-${theme}@${ratio}`)
  }
})

test('pictures of options and scales', async () => {
  const cases: Record<string, Record<string, string>> = {
    'renko-wicks': { type: 'renko', wicks: 'on', invert: 'on' },
    'point-figure-log': { type: 'point_figure', scale: 'log', width: '12' },
    'point-figure-tiny-box': { type: 'point_figure', box: '0.000001' },
  }
  for (const [name, settings] of Object.entries(cases))
    await photograph((await openChartPage(settings)).page, `chart/${name}`)
})
