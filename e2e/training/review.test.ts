import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { pickTool } from '#e2e/drawings/drawingJourney.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { button, finishQuestion } from './finishQuestion.ts'

const lastBarTime = (page: Page) =>
  page.evaluate(() => {
    const { time, length } = hostedChart.controller.getViewport().getAllCandles()
    return time[length - 1]!
  })

const showCharts = (page: Page, cols: number) =>
  page.evaluate((count) => workspaceState().setChartLayout({ rows: 1, cols: count }), cols)

test('a finished question is shown as a whole, played again, and left for what the chart showed before', async () => {
  const page = await openChart('/', { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 })
  await finishQuestion(page)
  // The round that began after that trade has none.
  await page.getByRole('region', { name: 'Result of the question' }).getByText('1 round', { exact: true }).waitFor()
  await button(page, 'Evaluate').click()
  await page
    .getByText(/^Trade 1 /)
    .first()
    .waitFor()
  await photograph(page, 'review/ended')

  await button(page, 'Review').click()
  const review = page.getByRole('group', { name: 'Review', exact: true })
  await review.waitFor()
  await photograph(page, 'review/static')
  // With other charts beside it, the chart's own head names the instrument too, not the question's code.
  await showCharts(page, 2)
  // Both show the code until the catalogue has told the name.
  const countNamed = async () => {
    const name = await page.locator('.drill-review__title').innerText()
    return page.locator('.chart-cell__instrument').first().getByText(name, { exact: true }).count()
  }
  await expect.poll(countNamed).toBe(1)
  await showCharts(page, 1)
  const end = await lastBarTime(page)
  await page.getByRole('radio', { name: 'Bar by bar' }).click()
  // It plays by itself, until somebody takes hold of it.
  await review.getByRole('slider').press('Home')
  await page.getByText(/^Bar 1: Long 50%/).waitFor()
  await photograph(page, 'review/play')
  expect(await lastBarTime(page)).toBeLessThan(end)
  // Escape puts a drawing tool down first.
  await pickTool(page, 'Lines', 'Trend line')
  await page.keyboard.press('Escape')
  await review.getByRole('slider').press('Escape')
  await waitForSeries(page, { code: '600519' })
})
