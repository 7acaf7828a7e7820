/*
 * Follows one account's ledger from the first entry to its clearing, through two open workbenches.
 * The first enters a holding, a sale, a dividend and the initial capital, and takes back a removal
 * on the way. Once the service has stored all of it, the second opens, takes back a deletion,
 * compares the figures, withdraws all the cash and clears the ledger. The first then reloads and
 * must find it empty.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { ReviewWorkspaceDay } from '#packages/core/review/records/ReviewDay.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * The name matches any part of a label, so it must fit just one text box at the time.
 */
const fill = (page: Page, field: string, text: string) => page.getByRole('textbox', { name: field }).fill(text)

async function openHoldings(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Holdings' }).click()
}

/** Clicks, and takes it back. The toast with Undo goes by itself, so the wait for it begins before the click. */
async function clickAndUndo(page: Page, control: Locator): Promise<void> {
  await Promise.all([page.getByRole('button', { name: 'Undo', exact: true }).click(), control.click()])
}

/** The figure beside its label in the dialog of the capital. */
function figureOf(page: Page, label: string): Promise<string> {
  // A label has to occur in one block only, because Playwright refuses to read the text of an
  // ambiguous locator.
  return page.locator('.capital__figures div').filter({ hasText: label }).locator('dd').innerText()
}

test('a holding, a sale, a dividend and the capital add up to the cent, also on another device, which clears them', async () => {
  const account = await registerAccount()
  const page = await openWorkbench('/', { account })
  await openHoldings(page)
  await page.getByRole('button', { name: 'Add holding' }).click()
  await page.getByLabel('Search stocks and funds').fill('600519')
  await page.locator('.add-holding__row').first().waitFor()
  await page.keyboard.press('Enter')
  await fill(page, 'Quantity held', '1,000')
  await fill(page, 'Cost per unit', '100.1234')
  await page.keyboard.press('Enter')

  await page.locator('.holding-row').last().hover()
  await page.getByRole('button', { name: 'Actions for' }).click()
  await page.getByRole('menuitem', { name: 'Record sale' }).click()
  // The quantity stays as the dialog presets it. The check of the table row below expects 100.
  await fill(page, 'Price', '110')
  await page.getByText('More options').click()
  await fill(page, 'Fees', '12.34')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Record dividend' }).click()
  await fill(page, 'Dividend received', '50')
  await page.keyboard.press('Enter')
  // The dividend must stand in the history before the sale is removed.
  await page.getByRole('button', { name: 'Edit Cash dividend' }).waitFor()
  await page.getByRole('button', { name: 'Remove Sell' }).click()
  await clickAndUndo(page, page.getByRole('button', { name: 'Remove', exact: true }))
  const sale = page.locator('.trade-history__table tr', { hasText: 'Sell' }).locator('td')
  // The sale has to come back with its price, quantity and fees unchanged.
  await expect.poll(async () => (await sale.allInnerTexts()).slice(1, 4)).toEqual(['110.0000', '100', '12.34'])
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Capital and cash' }).click()
  await fill(page, 'Initial capital', '5,000')
  await page.keyboard.press('Escape')

  // The other device reads the ledger only as it opens.
  const storedCounts = async () => {
    const path = `${OPERATIONS_ROUTES.review}/days/2026-01-05`
    const { holdings, capitalLedger } = await operationsClient().call<ReviewWorkspaceDay>(path, {
      token: account.token,
    })
    // As long as nothing is stored, both counts are undefined and the poll goes on. The three
    // trades are the holding as entered, the sale and the dividend.
    return { trades: holdings[0]?.trades.length, capital: capitalLedger?.length }
  }
  await expect.poll(storedCounts).toEqual({ trades: 3, capital: 1 })
  const other = await openWorkbench('/', { account })
  await openHoldings(other)
  // 900 are left of the 1,000 after the sale of 100.
  const held = other.locator('.holding-row', { hasText: '900' })
  await held.hover()
  await other.getByRole('button', { name: 'Actions for' }).click()
  await clickAndUndo(other, other.getByRole('menuitem', { name: 'Delete holding' }))
  await held.waitFor()
  await other.getByRole('button', { name: 'Capital and cash' }).click()
  // 5,000 of capital, 11,000 less 12.34 from the sale, and 50 of dividend. Entering the holding
  // took nothing from the cash. Only this first figure needs polling, as the others come with it.
  await expect.poll(() => figureOf(other, 'Cash')).toBe('16,037.66')
  // A gain of 9.8766 on each of 100 units is 987.66, less the fees of 12.34. The dividend is
  // counted apart.
  expect(await figureOf(other, 'Realized P&L')).toBe('+975.32')
  expect(await figureOf(other, 'Dividends')).toBe('50.00')
  await fill(other, 'Amount', '16,037.66')
  await other.getByRole('button', { name: 'Withdraw' }).click()
  await expect.poll(() => figureOf(other, 'Cash')).toBe('0.00')
  // The initial capital isn't among the deposits. The sign is a true minus, not a hyphen, so the
  // expected text must have it too.
  expect(await figureOf(other, 'Deposits less withdrawals')).toBe('−16,037.66')
  // The newest entry is the first row. Its first cell is left out of the comparison.
  const newest = await other.locator('.capital__table tbody tr').first().locator('td').allInnerTexts()
  expect(newest.slice(1, 6)).toEqual(['Withdrawal', '—', '−16,037.66', '0.00', 'Withdrawal'])
  await other.keyboard.press('Escape')

  await other.getByRole('button', { name: 'Show all figures' }).click()
  await other.getByRole('button', { name: 'Clear the ledger' }).click()
  await other.getByText('Trades: 3').waitFor()
  await other.getByRole('button', { name: 'Clear ledger' }).click()
  await other.getByText('No holdings yet').first().waitFor()
  // This page still holds the ledger from before the clearing, so it has to load again.
  await page.reload()
  await page.getByText('No holdings yet').waitFor()
})
