/*
 * Puts seven instruments on the watchlist through the service, then opens the market tab from each
 * row and hands it to `hear` and `hearChoices` under its symbol. Each round starts and ends on the
 * watchlist pane.
 */
import { test } from 'vitest'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** One of each kind that the market tab shows in its own way. */
const KINDS = [
  { symbol: '600519.SH', stockMarket: 'SH', stockType: 'stock' },
  { symbol: 'AAPL', stockMarket: 'US', stockType: 'stock' },
  { symbol: '00700.HK', stockMarket: 'HK', stockType: 'stock' },
  { symbol: 'RB9999.SHF', stockMarket: 'FUTURES', stockType: 'futures' },
  { symbol: 'EUR/USD', stockMarket: 'FX', stockType: 'forex' },
  { symbol: '510300.SH', stockMarket: 'SH', stockType: 'etf' },
  { symbol: '000300.SH', stockMarket: 'SH', stockType: 'index' },
]

test('the market tab tells what is written down of each kind of instrument', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/market/told.txt', async ({ call }) => {
    // The fields of a kind are sent as they stand, so their names must stay those of the route.
    // The symbol doubles as the name.
    for (const kind of KINDS) await call(ROUTES.watchlist, { ...kind, stockName: kind.symbol })
  })
  for (const { symbol } of KINDS) {
    await rowOf(page, symbol).click()
    await page.locator('[data-row="market"]').click()
    // Without this wait the tab could still show the previous instrument when it is heard.
    await page.locator('.market-hero').getByText(symbol).waitFor()
    await hear(symbol)
    await hearChoices(symbol, page.locator('.market-tab'))
    await page.locator('[data-row="watchlist"]').click()
  }
})
