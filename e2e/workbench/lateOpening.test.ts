import type { Locator, Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { openWorkbench, pressRow } from './openWorkbench.ts'
import { settle } from './tours.ts'

const isLookup = ({ pathname }: URL) => pathname.startsWith(DATA_ROUTES.instruments)

/** Each leads to controls that open an instrument which the page has still to look up. */
const WAYS: Record<string, (page: Page) => Promise<Locator>> = {
  async 'the news'(page) {
    await pressRow(page, 'news')
    return page.locator('.news-item__topic[data-topic="stock"]')
  },
  async 'the Dragon-Tiger list'(page) {
    await pressRow(page, 'auction')
    await page.getByRole('radio', { name: 'Dragon-Tiger' }).click()
    return page.locator('.listing__name')
  },
}

test('of two instruments the later one stays on the chart, whatever becomes of the first', async () => {
  const page = await openWorkbench()
  const shownCode = () => page.evaluate(() => hostedChart.session.symbol?.code)
  for (const [way, open] of Object.entries(WAYS)) {
    const controls = await open(page)
    await controls.first().waitFor()
    for (const [index, outcome] of ['found', 'missing'].entries()) {
      const held: Route[] = []
      let isHolding = true
      await page.route(isLookup, (route) => (isHolding ? void held.push(route) : route.continue()))
      await controls.nth(index).click()
      await expect.poll(() => held.length, { message: `${way} looked nothing up` }).toBeGreaterThan(0)
      isHolding = false
      const before = await shownCode()
      await page.locator('.chart-container').focus()
      await page.keyboard.press('PageDown')
      await expect.poll(shownCode).not.toBe(before)
      await waitForSeries(page)
      const chosen = await shownCode()
      await Promise.all(held.map((route) => (outcome === 'found' ? route.continue() : route.fulfill({ status: 404 }))))
      await settle(page)
      await page.unroute(isLookup)
      expect({ code: await shownCode(), pickers: await page.locator('.picker').count() }, `${way}, ${outcome}`).toEqual(
        {
          code: chosen,
          pickers: 0,
        },
      )
    }
  }
})
