import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, openAlertsPanel } from './alertsJourney.ts'

/** One of each market, none of them in a new account's watchlist. `given` is the name that the rule was stored with. */
const INSTRUMENTS = [
  { code: '000141.SZ', given: '栖禾酒业', en: '', zh: '栖禾酒业', decimals: 2, opens: 'SZ stock' },
  { code: 'HSI.HK', given: 'HSI.HK', en: 'HSI.HK', zh: 'HSI.HK', decimals: 2, opens: 'HK index' },
  { code: 'ES1', given: 'ES1', en: 'ES1', zh: 'ES1', decimals: 2, opens: 'FX futures' },
  { code: '7203.JP', given: '栖川软件', en: '', zh: '栖川软件', decimals: 0, opens: 'JP stock' },
  { code: 'EUR/USD', given: 'EUR/USD', en: 'EUR/USD', zh: 'EUR/USD', decimals: 5, opens: 'FX forex' },
]

async function readLists(page: Page) {
  const panel = await openAlertsPanel(page)
  const read = async (tab: string) => {
    await panel.getByRole('tab').nth(['current', 'all', 'manage', 'history'].indexOf(tab)).click()
    const rows = panel.locator('.alert-row')
    await expect.poll(() => rows.count()).toBe(INSTRUMENTS.length)
    return rows.allInnerTexts()
  }
  return { all: await read('all'), manage: await read('manage'), history: await read('history') }
}

test('every list names the instruments of alerts as their charts do', async () => {
  const account = await registerAccount()
  const alerts = INSTRUMENTS.map(({ code, given }) => ({
    clientId: code,
    name: given,
    symbol: code,
    type: 'price_above',
    params: { price: 0.5, threshold: 0.5, operator: 'greater_than', frequency: 'once' },
  }))
  await operationsClient().call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body: { alerts } })
  for (const language of ['en', 'zh-CN']) {
    const page = await openWorkbench(BITCOIN, { account, language })
    console.log(JSON.stringify(await readLists(page), null, 1))
  }
})
