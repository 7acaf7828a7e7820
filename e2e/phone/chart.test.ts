import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { dragFinger } from './gestures.ts'

test('a chart of 90 minutes, a second stock over it, and its quote', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'timeframe-menu')
  await page.getByPlaceholder('90').fill('90')
  await page.getByRole('button', { name: 'Add 90 min' }).tap()
  await waitForSeries(page, { timeframe: 'custom_90m' })

  await pressRow(page, 'compare')
  await page.getByRole('button', { name: 'Jingzhou Bank' }).tap()
  await page.waitForFunction(() => hostedChart.controller.hasComparisonSeries())
  await page.goBack()
  await page.goBack()

  const [change, sign] = await page
    .locator('.headline-price')
    .evaluate((price) => [price.lastElementChild!.textContent, price.dataset['sign']])
  // A change too small to be written has a colour, but no sign.
  expect(['+ 1', '− -1', '0 1', '0 0', '0 -1']).toContain(`${change?.[0]} ${sign}`)
  await pressRow(page, 'market')
  const view = page.getByRole('dialog', { name: 'Lanchuan Spirits' })
  await view.getByText('Prev close').waitFor()
  await view.getByRole('button', { name: 'Full data' }).tap()
  await view.getByText('Company profile').waitFor()
  await page.goBack()
  await view.waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toBe('/chart')
})

test('an upright phone shows its chart on its side, where a finger still drags it', async () => {
  const page = await openWorkbench('/', PHONE)
  await waitForSeries(page)
  await page.getByRole('button', { name: 'More' }).tap()
  await page.getByRole('menuitem', { name: 'Chart in landscape' }).tap()
  const turned = page.locator('[data-forced-landscape]')
  await turned.waitFor()
  const endOf = () => page.evaluate(() => hostedChart.controller.getViewport().getVisibleRange().end)
  const before = await endOf()
  await dragFinger(page, { x: 200, y: 300 }, { y: 300 })
  await expect.poll(endOf).toBeLessThan(before)
  await page.goBack()
  await turned.waitFor({ state: 'detached' })
})

test('a narrow phone scrolls to the timeframe of a question, and shows it beside the chart when it is turned', async () => {
  const page = await openWorkbench('/', { ...PHONE, viewport: { width: 320, height: 760 } })
  await pressRow(page, 'training')
  await page.locator('.training-setup [type="submit"]').tap()
  const question = page.locator('.training-dock')
  await question.waitFor()
  const timeframe = page.locator('.timeframes__pinned [aria-current="true"]')
  const isInView = () =>
    timeframe.evaluate(
      (button) => button.getBoundingClientRect().right <= button.parentElement!.getBoundingClientRect().right,
    )
  await expect.poll(isInView).toBe(true)
  await page.setViewportSize({ width: 760, height: 360 })
  const chartSize = () => page.evaluate(() => hostedChart.controller.getViewport().getConfig())
  await expect.poll(async () => (await chartSize()).height).toBeGreaterThan(200)
  const box = (await question.boundingBox())!
  expect({ left: box.x, isWithin: box.y + box.height <= 360 }).toEqual({
    left: expect.closeTo((await chartSize()).width, -1),
    isWithin: true,
  })
})
