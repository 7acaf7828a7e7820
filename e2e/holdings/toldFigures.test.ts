/*
 * Walks through the table of all figures in a large ledger and names the state after each action,
 * so that it can be held against the text file whose path goes to openAccustomed. Column heads,
 * sectors, lists and currencies are pressed one by one under names made from the screen and the
 * button. Then walk goes through dialogs and menus, and at last through clearing the ledger. The
 * steps share one page and run in order, as a later one starts from what the one before left open.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLargeLedger } from './furnishLedger.ts'
import { closeDialog } from './holdingRows.ts'

test('the table of all figures tells what is written down of it', async () => {
  const { page, hear, press, walk } = await openAccustomed('e2e/holdings/toldFigures.txt', furnishLargeLedger)
  const open = async () => {
    await page.getByRole('tab', { name: 'Holdings' }).click()
    await page.getByRole('button', { name: 'Show all figures' }).click()
  }
  await open()
  const panel = page.locator('.holdings-panel')
  // The button's text is read before the press, as the press may change it.
  const pressNamed = async (screen: string, button: Locator) => press(`${screen} > ${await button.innerText()}`, button)
  // Prices arrive one after the other, and those of the finished holdings last.
  await panel.locator('.sector-bar').waitFor()
  // Waits until no text is a mere dash. Without this, the first state would depend on how many
  // prices had arrived.
  await expect.poll(() => panel.getByText(/^(--|—)$/).count()).toBe(0)
  await hear('figures')
  for (const column of await panel.locator('[aria-sort] button').all()) {
    for (const time of ['first', 'again']) await pressNamed(`figures > ${time}`, column)
  }
  const sectors = panel.locator('.sector-bar button')
  // The names count the presses, not the sectors: the third sector is pressed as step 2 and once
  // more as step 3.
  for (const [step, index] of [0, 2, 2].entries()) await pressNamed(`figures > sector ${step + 1}`, sectors.nth(index))
  await pressNamed('figures', panel.getByRole('button', { name: /^Show more/ }))
  const lists = panel.getByLabel('Other holdings').getByRole('button')
  for (const [step, index] of [0, 1, 1].entries()) await pressNamed(`figures > list ${step + 1}`, lists.nth(index))
  await sectors.nth(1).click()
  const currencies = panel.getByLabel('Currency').getByRole('button')
  for (const [step, index] of [0, 1, 2, 0].entries()) {
    await pressNamed(`figures > currency ${step + 1}`, currencies.nth(index))
  }
  await walk('figures', {
    'trades of a holding': () => panel.locator('.holdings-table__name', { hasText: 'Yanhe' }).click(),
    // The dialog of the step before is still open and has to go before the row can be clicked.
    async 'trades of a finished one'() {
      await closeDialog(page)
      await panel.locator('.holdings-table__name', { hasText: 'Chengkun' }).click()
    },
    async 'menu of a row'() {
      await closeDialog(page)
      await panel.getByRole('button', { name: 'Actions for Qiyuan' }).click()
    },
    hidden: () => page.getByRole('menuitem', { name: 'Hide' }).click(),
    'questions for the agent': () => panel.getByRole('button', { name: 'Ask AI' }).click(),
    asked: () => page.getByRole('menuitem').first().click(),
  })
  await page.locator('[data-row="watchlist"]').click()
  await open()
  await walk('figures > clear', {
    'asked before': () => panel.getByRole('button', { name: 'Clear the ledger' }).click(),
    kept: () => page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click(),
    // Cancelling has closed the question, so it has to be asked again before it can be confirmed.
    async cleared() {
      await panel.getByRole('button', { name: 'Clear the ledger' }).click()
      await page.getByRole('dialog').getByRole('button', { name: 'Clear ledger' }).click()
    },
  })
})
