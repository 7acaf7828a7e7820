import type { Locator, Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { ask } from '#e2e/agent/agentJourney.ts'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkbench, pressRow } from './openWorkbench.ts'
import { settle } from '#e2e/everyScreen/tours.ts'

/** A Saturday, when no news come that would push the others down. */
const MORNING = Date.parse('2026-12-19T10:00:00+08:00')
/** Instruments that a new workspace doesn't show. */
const UNKNOWN_CODES = ['DENQ', 'FIRQ']

const isNameRequest = ({ pathname }: URL) => pathname === DATA_ROUTES.resolve
const isLookup = (url: URL) => url.pathname.startsWith(DATA_ROUTES.instruments) && !isNameRequest(url)

/** Each leads to controls that open an instrument which the page has still to look up. */
const WAYS: Record<string, (page: Page) => Promise<Locator>> = {
  async "the alerts' overview"(page) {
    await pressRow(page, 'alerts')
    await page.locator('.alerts-panel').getByRole('tab', { name: 'All' }).click()
    return page.locator('.alert-row--group > button')
  },
  // It comes before the news and the list, which may look up the same stocks.
  async 'an answer'(page) {
    await pressRow(page, 'agent')
    const answer = await ask(page.locator('.agent-panel'), 'Which stocks are on the Dragon-Tiger list?')
    return answer.getByRole('button', { name: /^View .+ on the chart$/ })
  },
  async 'the news'(page) {
    await pressRow(page, 'news')
    const stocks = page.locator('.news-item__topic[data-topic="stock"]')
    await stocks.first().waitFor()
    // The next items may be about the same stock, which has been looked up by then and shows its English name.
    const [newest, ...others] = await stocks.allTextContents()
    return stocks.first().or(stocks.nth(1 + others.findIndex((name) => name !== newest)))
  },
  async 'the Dragon-Tiger list'(page) {
    await pressRow(page, 'auction')
    await page.getByRole('radio', { name: 'Dragon-Tiger' }).click()
    return page.locator('.listing__name')
  },
}

test('of two instruments the later one stays on the chart, whatever becomes of the first', async () => {
  const stage = await OwnStage.open({ timeMs: MORNING })
  const account = await stage.registerAccount()
  const params = { price: 1e9, operator: 'greater_than', frequency: 'once' }
  const alerts = UNKNOWN_CODES.map((code) => ({
    clientId: code,
    name: code,
    symbol: code,
    type: 'price_above',
    params,
  }))
  await operationsClient(stage.address).call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body: { alerts } })
  // An instrument whose name has come needs no look-up.
  const prepare = (opened: Page) => opened.route(isNameRequest, (route) => route.abort())
  const page = await openWorkbench('/', { account, prepare }, (path, options) => stage.openProduct(path, options))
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
