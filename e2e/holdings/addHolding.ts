/*
 * Records 1000 units at 100 each of the instrument that Enter picks from a search for the code, by
 * driving the pane's own search and form.
 */
import type { Page } from 'playwright'

/** In the watchlist. It resolves once the service has stored the holding. */
export async function addHolding(page: Page, code: string): Promise<void> {
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await page.getByRole('button', { name: 'Add holding' }).click()
  await page.getByLabel('Search stocks and funds').fill(code)
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Quantity held' }).fill('1000')
  await page.getByRole('textbox', { name: 'Cost per unit' }).fill('100')
  // The wait begins before Enter is pressed, so that a quick answer can't slip past.
  const isStored = page.waitForResponse((answer) => answer.url().includes('/review/holdings/') && answer.ok())
  await page.keyboard.press('Enter')
  await isStored
}
