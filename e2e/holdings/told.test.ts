import type { Locator, Page } from 'playwright'
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLedger } from './furnishLedger.ts'

/** Opens the menu of a row, and presses an item of it. */
async function act(row: Locator, item: string): Promise<void> {
  await row.hover()
  await row.getByRole('button', { name: 'Actions for' }).click()
  await row.page().getByRole('menuitem', { name: item, exact: true }).click()
}

/** Leaves the uppermost dialog. */
async function close(page: Page): Promise<void> {
  const dialogs = page.getByRole('dialog')
  const count = await dialogs.count()
  await page.keyboard.press('Escape')
  await dialogs.nth(count - 1).waitFor({ state: 'detached' })
}

test('the pane of holdings and its dialogs tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/holdings/told.txt', furnishLedger)
  const pane = page.locator('.holdings-pane')
  const dialog = page.getByRole('dialog').last()
  const rowOf = (name: string) => pane.locator('.holding-row', { hasText: name }).first()
  const pressIn = (screen: string, name: string) =>
    press(`${screen} > ${name}`, dialog.getByRole('button', { name, exact: true }).first())

  await page.getByRole('tab', { name: 'Holdings' }).click()
  await hear('pane')
  await press('pane > Sold', pane.locator('.holdings-pane__section'))
  await rowOf('Yisong').hover()
  await press('pane > menu', rowOf('Yisong').getByRole('button', { name: 'Actions for' }))
  await page.keyboard.press('Escape')
  for (const item of ['Record buy', 'Record sale', 'Record dividend', 'Decision and thesis']) {
    await act(rowOf('Chengyue'), item)
    await hear(`pane > ${item}`)
    await close(page)
  }

  await act(rowOf('Lanchuan'), 'Trade history')
  await hear('trades')
  for (const entry of await dialog.getByRole('button', { name: /^Edit / }).all()) {
    await press(`trades > ${await entry.getAttribute('aria-label')}`, entry)
  }
  await pressIn('trades', 'Show earlier versions')
  await press('trades > restore', dialog.getByRole('button', { name: 'Restore' }).last())
  await pressIn('trades > restore', 'Restore')
  await press('trades > remove', dialog.getByRole('button', { name: /^Remove / }).first())
  await pressIn('trades > remove', 'Remove')
  await pressIn('trades > remove', 'Undo')
  await close(page)
  await act(rowOf('Jingheng'), 'Delete holding')
  await hear('pane > deleted')
  await press('pane > deleted > Undo', page.locator('.ks-toast').getByRole('button', { name: 'Undo' }))
  for (const name of ['Hengchen', 'Yanhe']) {
    await act(rowOf(name), 'Hide')
    await rowOf(name).waitFor({ state: 'detached' })
  }
  await hear('pane > hidden')

  await press('add', pane.getByRole('button', { name: 'Add holding' }))
  await dialog.getByLabel('Search stocks and funds').fill('6005')
  await hear('add > 6005')
  await press('add > held', dialog.locator('.add-holding__row', { hasText: 'Chengyue' }))
  for (const account of ['Pension', 'Another account']) {
    await dialog.getByLabel('Account').first().selectOption(account)
    await hear(`add > held > ${account}`)
  }
  await pressIn('add > held', 'Cancel')
  await pressIn('add > held', 'Record a purchase instead')
  await pressIn('add > held > purchase', 'Cancel')
  await dialog.getByLabel('Quantity held').fill('100')
  await dialog.getByLabel('Cost per unit').fill('7')
  await pressIn('add > held', 'Update holding')

  await press('capital', pane.getByRole('button', { name: 'Capital and cash' }))
  for (const index of [0, 1]) {
    await press(`capital > delete ${index}`, dialog.getByRole('button', { name: 'Delete entry' }).nth(index))
    await pressIn(`capital > delete ${index}`, 'Cancel')
  }
  for (const amount of ['much', '9000000', '1250.5']) {
    for (const way of ['Withdraw', 'Deposit']) {
      await dialog.getByLabel('Amount').fill(amount)
      await pressIn(`capital > ${amount}`, way)
    }
  }
  await close(page)
})
