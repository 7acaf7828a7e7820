/*
 * Checks that alerts name, price and open their instruments as the charts do, in English and in
 * Chinese. Six rules that hit at once are uploaded before the page opens, and the lists are then
 * read tab by tab as lines of text. Names are compared first, then the decimals of each hit and
 * the instrument that its row opens. Clearing the history and deleting one rule come last, because
 * readList expects all six rows.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, openAlertsPanel } from './alertsJourney.ts'

/** None of them is in a new account's watchlist. Each alert was made in Chinese, and has hit. */
const INSTRUMENTS = [
  { code: '000141.SZ', 'zh-CN': '栖禾酒业', en: 'Qihe Spirits', decimals: 2, opens: 'SZ stock' },
  { code: '005930.KR', 'zh-CN': '竺野软件', en: 'Zhuye Software', decimals: 0, opens: 'KR stock' },
  { code: 'HSI.HK', 'zh-CN': 'HSI.HK', en: 'HSI.HK', decimals: 2, opens: 'HK index' },
  { code: 'DENQ', 'zh-CN': 'DENQ', en: 'DENQ', decimals: 2, opens: 'US stock' },
  { code: 'ES1', 'zh-CN': 'ES1', en: 'ES1', decimals: 2, opens: 'FX futures' },
  { code: 'EUR/USD', 'zh-CN': 'EUR/USD', en: 'EUR/USD', decimals: 5, opens: 'FX forex' },
]
const MESSAGE = 'Sell half now'
/**
 * The order must be that of the tabs in the panel: readList finds a tab by its position, since its
 * label changes with the language.
 */
const TABS = ['current', 'all', 'manage', 'history']

/**
 * Opens a tab and returns its rows, each split into lines with the title first. It fails on a tab
 * that does not show exactly one row for each instrument.
 */
async function readList(page: Page, tab: string) {
  await page.locator('.alerts-panel').getByRole('tab').nth(TABS.indexOf(tab)).click()
  const rows = page.locator('.alerts-panel .alert-row')
  // The poll fills this on each try, so what is returned is the very reading that passed.
  let texts: string[] = []
  // A row that no frame has drawn yet has no text.
  await expect.poll(async () => (texts = await rows.allInnerTexts()).filter(Boolean).length).toBe(INSTRUMENTS.length)
  return texts.map((text) => text.split(/\n+/))
}

test.each(['en', 'zh-CN'] as const)(
  'in "%s" every list names the instruments of alerts as their charts do',
  async (language) => {
    const account = await registerAccount()
    // The Chinese name is stored in both runs, so the English lists have to find the English name
    // themselves. One rule bears a message as its name, and its row must show the instrument all
    // the same.
    const alerts = INSTRUMENTS.map(({ code, 'zh-CN': name }) => ({
      clientId: code,
      ...(code === '005930.KR' ? { name: MESSAGE, message: MESSAGE } : { name }),
      symbol: code,
      type: 'price_above',
      params: { price: 0.5, operator: 'greater_than', frequency: 'once' },
    }))
    await operationsClient().call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body: { alerts } })
    const page = await openWorkbench(BITCOIN, { account, language })
    await openAlertsPanel(page)

    const names = new Set(INSTRUMENTS.map((instrument) => instrument[language]))
    for (const tab of ['all', 'manage', 'history']) {
      const shown = async () => new Set((await readList(page, tab)).map(([name]) => name))
      // Names may arrive after the rows, so the reading is repeated. Comparing sets leaves the
      // order of rows open.
      await expect.poll(shown, { message: tab }).toEqual(names)
    }
    const hits = await readList(page, 'history')
    for (const { code, [language]: name, decimals, opens } of INSTRUMENTS) {
      // A button may follow the line that ends with the price.
      const facts = hits.find(([title]) => title === name)!.findLast((line) => /\d$/.test(line))!
      const price = facts.split(' ').at(-1)!
      // A price without a point has no second part and counts as 0 decimals, while 1.08345 gives
      // 5.
      const [, fraction = ''] = price.split('.')
      expect(fraction.length, `the decimals of ${code} at ${price}`).toBe(decimals)

      // The list is opened again in each round, because the last press opened another instrument.
      await readList(page, 'all')
      await page.locator('.alert-row', { hasText: name }).getByRole('button').first().click()
      const openedSymbol = () =>
        page.evaluate(() => {
          const { displaySymbol, market, type } = workspaceState().currentSymbol!
          return `${displaySymbol} ${market} ${type}`
        })
      await expect.poll(openedSymbol).toBe(`${code} ${opens}`)
    }

    const rows = page.locator('.alerts-panel .alert-row')
    await readList(page, 'history')
    await page.locator('.alerts-panel__bar button').click()
    await expect.poll(() => rows.count()).toBe(0)
    // This reading needs all six rows, so it also shows that clearing the history left the rules
    // alone.
    const [first, ...others] = await readList(page, 'all')
    // The last button of a row deletes its rule, while the first one opens the instrument.
    await rows.filter({ hasText: first![0]! }).getByRole('button').last().click()
    await page.locator('.ks-dialog__confirm-footer button').last().click()
    // The rest must remain in their former order, each row still containing its title.
    await expect.poll(() => rows.allInnerTexts()).toEqual(others.map((lines) => expect.stringContaining(lines[0]!)))
  },
)
