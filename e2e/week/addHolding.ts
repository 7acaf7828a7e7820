import type { Trader } from './Trader.ts'

interface Held {
  code: string
  name: string
  /** As the list of holdings writes it. */
  quantity: string
  cost: string
  /** The market must have been open on that day. */
  since: string
}

/** Adds it beside the watchlist, where the holdings stay open. */
export async function addHolding(trader: Trader, { code, name, quantity, cost, since }: Held): Promise<void> {
  const { page } = trader
  await trader.find('tab', 'Holdings').click()
  await trader.press('Add holding')
  await page.getByLabel('Search stocks and funds').fill(code)
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await trader.find('textbox', 'Quantity held').fill(quantity.replace(',', ''))
  await trader.find('textbox', 'Cost per unit ({currency})').fill(cost)
  await trader.find('textbox', 'As of').fill(since)
  await trader.press('Add holding', page.getByRole('dialog'))
  await page.locator('.holding-row', { hasText: name }).getByText(quantity).waitFor()
}
