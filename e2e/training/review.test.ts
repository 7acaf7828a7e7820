import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

const lastBarTime = (page: Page) =>
  page.evaluate(() => {
    const { time, length } = hostedChart.controller.getViewport().getAllCandles()
    return time[length - 1]!
  })

test('a finished question is shown as a whole, played again, and left for what the chart showed before', async () => {
  const page = await openChart('/', { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 })
  await button(page, 'Training').click()
  await button(page, 'Start').click()
  await page.getByText(/of 20$/).waitFor()
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  await button(page, 'Buy 50%').click()
  await page.getByText(/^Long 50% · /).waitFor()
  for (const day of [1, 2, 3]) {
    await page.keyboard.press('ArrowRight')
    await page.getByText(`Day ${day} of 20`).waitFor()
  }
  await button(page, 'Close position').click()
  await page.getByRole('group', { name: 'Last trade' }).waitFor()
  await button(page, 'End question').click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
  await button(page, 'Evaluate').click()
  await page
    .getByText(/^Trade 1 /)
    .first()
    .waitFor()
  await photograph(page, 'review/ended')

  await button(page, 'Review').click()
  await page.getByRole('group', { name: 'Review', exact: true }).waitFor()
  await photograph(page, 'review/static')
  const end = await lastBarTime(page)
  await page.getByRole('radio', { name: 'Bar by bar' }).click()
  await page.getByText(/^Bar 1: Long 50%/).waitFor()
  await button(page, 'Pause').click()
  await photograph(page, 'review/play')
  expect(await lastBarTime(page)).toBeLessThan(end)
  await page.keyboard.press('Escape')
  await waitForSeries(page, { code: '600519' })
})
