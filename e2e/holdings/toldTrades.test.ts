/*
 * Records, refuses, edits, removes and restores entries in the trade history of one holding, then
 * does a shorter round with a holding that has been sold. The helpers work on whichever dialog is
 * last, and walk names the state after each step. Steps build on each other: a refused entry stays
 * in the form, and the next step corrects only the wrong field. The history is opened once more
 * after a reload, to tell what has lasted.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishLedger } from './furnishLedger.ts'
import { act, closeDialog, holdingRow } from './holdingRows.ts'

test('what is recorded, refused, corrected and taken back in a ledger is told as it is written down', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/holdings/toldTrades.txt', furnishLedger, { tellsLists: true })
  const dialog = page.getByRole('dialog').last()
  // A string has to match the whole name, so "Record" doesn't find "Record sale". For a pattern,
  // exact has no effect, which lets the long names of entries be found by their beginning.
  const press = (name: string | RegExp, index = 0) =>
    dialog.getByRole('button', { name, exact: true }).nth(index).click()
  const fill = async (fields: Record<string, string>) => {
    for (const [name, text] of Object.entries(fields)) await dialog.getByLabel(name).first().fill(text)
  }
  const select = (name: string, option: string) => dialog.getByLabel(name).first().selectOption(option)
  // The first press is on the entry's own button, the second on the one named just "Remove".
  const remove = async (name: RegExp) => {
    await press(name)
    await press('Remove')
  }
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await hear('pane')
  await act(holdingRow(page, 'Lanchuan'), 'Trade history')
  await walk('trades', {
    opened: () => dialog.getByRole('region', { name: 'Trade history' }).waitFor(),
    'sale without a price': async () => {
      await press('Record sale')
      await press('Record')
    },
    'price corrected': () => fill({ Price: '1900' }),
    'no number': async () => {
      // These are the letter o, not zeros, so the text looks like a price but is no number.
      await fill({ Price: '19oo' })
      await press('Record')
    },
    'too much': async () => {
      await fill({ Price: '1900', Quantity: '900' })
      await press('Record')
    },
    all: () => press('All'),
    'all of an earlier day': async () => {
      // The date has to change before the press, so that "All" is asked for the earlier day.
      await fill({ Date: '2026-02-10' })
      await press('All')
    },
    'sold on an earlier day': () => press('Record'),
    recorded: async () => {
      await fill({ Date: '2026-03-05', Quantity: '20' })
      // Fees, time and note are filled in only after these options have been opened.
      await dialog.getByText('More options').click()
      await fill({ Fees: '5.5', Time: '10:31', Note: 'Too dear' })
      await press('Record')
    },
    'edited again': () => press('Edit Sell of 2026-03-05'),
    saved: async () => {
      await fill({ Price: '1950' })
      await press('Save changes')
    },
    'edited note': () => press('Edit Sell of 2026-03-05'),
    'without a note': async () => {
      // Takes away the fees and the time, so the note is all that is left of the further options.
      await fill({ Fees: '0', Time: '', Note: 'Only a note' })
      await press('Save changes')
    },
    'only a note': () => press('Edit Sell of 2026-03-05'),
    'removed while it is edited': () => remove(/^Remove Sell of 2026-03-05/),
    'second removed': () => remove(/^Remove Cash dividend/),
    'can not be removed': () => press(/^Remove Opening position/),
    'first undone': () => press('Undo'),
    'second undone': () => press('Undo'),
    dividend: () => press('Record dividend'),
    'without a payout': () => press('Record'),
    'paid out': async () => {
      await fill({ 'Dividend received': '120' })
      await press('Record')
    },
    purchase: () => press('Record buy'),
    'units removed': async () => {
      // The type is chosen first, and the direction after it, as it belongs to this type.
      await select('Type', 'Split or bonus shares')
      await select('Direction', 'Units removed')
      await fill({ Quantity: '10', Date: '2026-03-06' })
    },
    'units recorded': () => press('Record'),
    cancelled: async () => {
      await press('Record buy')
      await press('Cancel')
    },
  })
  await closeDialog(page)
  await hear('pane > afterwards')
  await page.locator('.holdings-pane__section').click()
  await holdingRow(page, 'Yisong').getByRole('button', { name: 'Yisong' }).first().click()
  await hear('sold')
  await walk('sold', {
    'sale removed': () => remove(/^Remove Sell/),
    'sale undone': () => press('Undo'),
  })
  await closeDialog(page)
  // The new page has to read the ledger again, so changes that lived only in the old one would be
  // missing.
  await page.reload()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await act(holdingRow(page, 'Lanchuan'), 'Trade history')
  await hear('trades > after a reload')
})
