/*
 * Goes through the form for a new holding and the dialog for capital and cash, with entries that
 * are accepted, refused, cancelled and corrected. The small helpers find fields and buttons by
 * their labels in the dialog that is open, and walk runs named steps with them in the order
 * written. Forms keep their entries between steps, so many steps fill in just what changes. A
 * reload at the end shows what is left of it all once the page starts anew.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLedger } from './furnishLedger.ts'
import { act, closeDialog } from './holdingRows.ts'

test('the forms for a new holding and for the capital tell what is written down of them', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/holdings/toldForms.txt', furnishLedger, { tellsLists: true })
  const pane = page.locator('.holdings-pane')
  // A locator is looked up again at each use. So this means the last dialog at that moment, which
  // is the question on top once a form has opened one.
  const dialog = page.getByRole('dialog').last()
  // The name has to match as a whole, or "Delete" would also find the buttons called "Delete
  // entry".
  const press = (name: string, index = 0) => dialog.getByRole('button', { name, exact: true }).nth(index).click()
  const fill = async (fields: Record<string, string>) => {
    for (const [name, text] of Object.entries(fields)) await dialog.getByLabel(name).first().fill(text)
  }
  const search = (text: string) => dialog.getByLabel('Search stocks and funds').fill(text)
  const find = async (code: string) => {
    await search(code)
    await dialog.locator('.add-holding__row', { hasText: code }).first().click()
  }
  const selectAccount = (option: string) => dialog.getByLabel('Account').first().selectOption(option)
  const add = () => pane.getByRole('button', { name: 'Add holding' }).click()

  await page.getByRole('tab', { name: 'Holdings' }).click()
  await hear('pane')
  await walk('add', {
    opened: add,
    'not found': () => search('zzzz'),
    funds: () => search('ETF'),
    found: () => search('6005'),
    'first one taken': () => page.keyboard.press('Enter'),
    'back to the search': () => press('Change'),
    held: () => find('600526'),
    savings: () => selectAccount('Savings'),
    'another account': () => selectAccount('Another account'),
    'as a trade': () => dialog.getByLabel('Type').selectOption('Trade'),
    // This leaves a dialog with the account still open, as the next step goes on in it without
    // opening the form again.
    cancelled: () => press('Cancel'),
    'same account': async () => {
      await selectAccount('Another account')
      await fill({ 'Cost per unit': '6', 'Quantity held': '300' })
      // The choice and the field for a new name are both labelled "Account". The role tells the
      // text field from the select.
      await dialog.getByRole('textbox', { name: 'Account' }).fill('Pension')
      await press('Save position')
    },
    'third account': () => dialog.getByRole('textbox', { name: 'Account' }).fill('Third'),
    'with a thesis': async () => {
      await fill({ Thesis: 'Cheap', Note: 'From a letter' })
      await press('Save position')
    },
    'note of the third': async () => {
      await act(pane.locator('.holding-row', { hasText: 'Third' }), 'Decision and thesis')
    },
  })
  await closeDialog(page)
  await walk('add again', {
    opened: add,
    'another account': async () => {
      await find('600526')
      await selectAccount('Another account')
    },
    changed: () => press('Change'),
    'other instrument': () => find('600540'),
    'nothing entered': () => press('Update holding'),
    'quantity corrected': () => fill({ 'Quantity held': '10.5' }),
    'part of a share': async () => {
      await fill({ 'Cost per unit': '7' })
      await press('Update holding')
    },
    'replaces trades': async () => {
      await fill({ 'Quantity held': '100' })
      await press('Update holding')
    },
    kept: () => press('Cancel'),
    // The form has kept its entries after the cancelled question, so the same button asks again
    // and the replacement can be confirmed.
    replaced: async () => {
      await press('Update holding')
      await press('Replace trades')
    },
    'of another market': async () => {
      await add()
      await find('SPY')
    },
    'on an earlier day': async () => {
      await fill({ 'Quantity held': '3', 'Cost per unit': '400.5', 'As of': '2026-03-04' })
      await press('Add holding')
    },
  })

  const setCapital = async (text: string) => {
    await fill({ 'Initial capital': text })
    await page.keyboard.press('Enter')
  }
  const pay = async (amount: string, way: string, note = '') => {
    // The note's field is touched only if the caller gives a text for it.
    await fill({ Amount: amount, ...(note && { Note: note }) })
    await press(way)
  }
  const openCapital = () => pane.getByRole('button', { name: 'Capital and cash' }).click()
  await walk('capital', {
    opened: openCapital,
    'no number': () => pay('much', 'Withdraw'),
    'too much': () => pay('9000000', 'Withdraw'),
    'with a note': () => pay('1250.5', 'Deposit', 'Gift'),
    'without a note': () => pay('250', 'Deposit'),
    withdrawn: () => pay('300', 'Withdraw'),
    'asked before the deletion': () => press('Delete entry', 1),
    'not deleted': () => press('Cancel'),
    'middle one deleted': async () => {
      // Index 1 is the second entry's button. The question was cancelled in the step before, so it
      // has to be opened again here.
      await press('Delete entry', 1)
      await press('Delete')
    },
    'initial capital too low': () => setCapital('12'),
    'initial capital not a number': () => setCapital('some'),
    'initial capital raised': () => setCapital('950,000'),
    'initial capital lowered': () => setCapital('800000'),
    'too low while closing': async () => {
      // Unlike setCapital, this doesn't press Enter: the low amount is still uncommitted when
      // Escape closes the dialog.
      await fill({ 'Initial capital': '1' })
      await page.keyboard.press('Escape')
    },
  })
  await closeDialog(page)
  // What is heard after this can't come from the state of the old page.
  await page.reload()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await walk('after a reload', {
    pane: () => pane.locator('.holdings-pane__section').waitFor(),
    capital: openCapital,
  })
})
