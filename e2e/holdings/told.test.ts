/*
 * Walks through the pane of holdings and its dialogs on a furnished ledger, and has each state
 * heard under a name of its own. It goes from the sold section and the row menus to the trade
 * history, the note on a holding, and deleting, undoing and hiding. The steps build on one
 * another, so their order matters: undoing needs the deletion before it, and the last part shows
 * what a reload has kept.
 */
import { expect, test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLedger } from './furnishLedger.ts'
import { act, closeDialog, holdingRow } from './holdingRows.ts'

test('the pane of holdings and its dialogs tell what is written down of them', async () => {
  const { page, hear, press, walk } = await openAccustomed('e2e/holdings/told.txt', furnishLedger)
  const pane = page.locator('.holdings-pane')
  // A locator is looked up anew at each use, so this follows whichever dialog is last at that
  // moment.
  const dialog = page.getByRole('dialog').last()
  const rowOf = (name: string) => holdingRow(page, name)
  const pressIn = (screen: string, name: string) =>
    press(`${screen} > ${name}`, dialog.getByRole('button', { name, exact: true }).first())

  await page.getByRole('tab', { name: 'Holdings' }).click()
  await hear('pane')
  await press('pane > Sold', pane.locator('.holdings-pane__section'))
  await rowOf('Yisong').hover()
  await press('pane > menu', rowOf('Yisong').getByRole('button', { name: 'Actions for' }))
  await page.keyboard.press('Escape')
  // Each dialog is closed again without an entry, so the ledger stays as furnished.
  for (const item of ['Record buy', 'Record sale', 'Record dividend']) {
    await act(rowOf('Chengyue'), item)
    await hear(`pane > ${item}`)
    await closeDialog(page)
  }

  await act(rowOf('Lanchuan'), 'Trade history')
  await hear('trades')
  // The list is taken once and without waiting, so the dialog must already show its trades.
  // Hearing it first sees to that.
  for (const entry of await dialog.getByRole('button', { name: /^Edit / }).all()) {
    await press(`trades > ${await entry.getAttribute('aria-label')}`, entry)
  }
  // There are earlier versions because the furnishing writes this holding twice, first with two of
  // its five trades.
  await pressIn('trades', 'Show earlier versions')
  await press('trades > restore', dialog.getByRole('button', { name: 'Restore' }).last())
  await pressIn('trades > restore', 'Restore')
  await press('trades > remove', dialog.getByRole('button', { name: /^Remove / }).first())
  await pressIn('trades > remove', 'Remove')
  // Brings the removed trade back before the dialog is left.
  await pressIn('trades > remove', 'Undo')
  await closeDialog(page)

  const openNote = () => act(rowOf('Chengyue'), 'Decision and thesis')
  const decide = (decision: string) => dialog.getByLabel('Decision').selectOption(decision)
  await walk('note', {
    opened: openNote,
    async decided() {
      await decide('Reduce')
      await dialog.getByLabel('Why you hold it').fill('Pays every year')
    },
    // Closing and opening again shows whether the decision and the thesis were kept, not merely
    // typed.
    async 'opened again'() {
      await closeDialog(page)
      await openNote()
    },
    'decision withdrawn': () => decide('Undecided'),
    'thesis deleted': () => dialog.getByLabel('Why you hold it').fill(''),
  })
  await closeDialog(page)

  // Several deletions can leave several toasts, so the right one is picked by the name in it.
  const undo = (name: string) =>
    page.locator('.ks-toast', { hasText: name }).getByRole('button', { name: 'Undo' }).click()
  await walk('pane', {
    // Found by its account, because the same instrument also stands in a second one. The toast is
    // then found by the instrument's name.
    deleted: () => act(rowOf('Savings'), 'Delete holding'),
    'deletion undone': () => undo('Chengyue'),
    // Only the first of the two is taken back in the next step, and the second stays deleted.
    async 'two deleted'() {
      await act(rowOf('Jingheng'), 'Delete holding')
      await act(rowOf('Tangsong'), 'Delete holding')
    },
    'first of them undone': () => undo('Jingheng'),
    async hidden() {
      for (const name of ['Hengchen', 'Yanhe']) {
        await act(rowOf(name), 'Hide')
        // The row has to be gone before the next one is looked for, as the list moves up.
        await rowOf(name).waitFor({ state: 'detached' })
      }
    },
    async 'chart shown'() {
      await rowOf('Qiyuan').getByRole('button', { name: 'Qiyuan' }).first().click()
      const current = pane.locator('[aria-current="true"]')
      // Polls until exactly one row is marked as current and it is the one that was pressed.
      await expect.poll(() => current.allInnerTexts()).toEqual([expect.stringContaining('Qiyuan')])
    },
    async 'after a reload'() {
      await page.reload()
      await page.getByRole('tab', { name: 'Holdings' }).click()
    },
  })
  // The note was emptied before the reload, so it is opened once more to hear what has remained of
  // it.
  await openNote()
  await hear('note > after a reload')
})
