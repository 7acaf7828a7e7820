/*
 * Goes through second changes to things that exist already: a script that is edited, renamed and
 * deleted, an indicator whose source is another one, and a template name given twice. Both tests
 * record named steps through walk, on a desktop page and on a phone. The steps share one page, so
 * each finds what the former left behind.
 */
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { addAndEdit, openPicker, rowOf } from './indicatorJourney.ts'

test('what is changed a second time in the indicators tells what is written down of it', async () => {
  const { page, walk } = await openAccustomed('e2e/indicators/toldChanges.txt', async () => {}, { tellsLists: true })
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  const settings = page.locator('.indicator-settings')
  const editor = page.locator('.script-editor-modal')
  // Expects the editor to be open already. It waits for the editor to go, so that the next "Edit
  // Mine" does not meet the old one.
  const saveWith = async (change: () => Promise<void>) => {
    await change()
    await editor.getByRole('button', { name: 'Save' }).click()
    await editor.waitFor({ state: 'detached' })
  }
  await openPicker(page)
  await walk('own script', {
    new: () => press('New script'),
    'without a star': async () => {
      await editor.getByRole('textbox', { name: 'Name' }).fill('Mine')
      await editor.getByText('Favorite').click()
    },
    // The change is empty here: the step before has filled in the name and clicked the star.
    saved: () => saveWith(async () => {}),
    'edited again': () => press('Edit Mine'),
    'with a star': () => saveWith(() => editor.getByText('Favorite').click()),
    async 'saved again'() {
      await press('Edit Mine')
      await saveWith(async () => {})
    },
    renaming: () => press('Rename Mine'),
    async renamed() {
      // The next step looks for "Delete Ours", so the typing has to replace the old name.
      // "MineOurs" would not be found.
      await page.keyboard.type('Ours')
      await page.keyboard.press('Enter')
    },
    'before deleting': () => press('Delete Ours'),
    deleted: () => page.locator('.ks-btn--danger').last().click(),
  })
  await page.keyboard.press('Escape')

  for (const kind of ['rsi', 'stochrsi']) {
    await addAndEdit(page, kind)
    // The first settings are closed and the second stay open, because the walk below starts in
    // them. RSI comes first, since it has to be on the chart to be offered as a source.
    if (kind === 'rsi') await page.keyboard.press('Escape')
  }
  await walk('source', {
    'another indicator': () => settings.getByRole('combobox').selectOption('RSI'),
    'a dashed line': () => settings.getByRole('tab', { name: 'Style' }).click(),
    async 'of that indicator'() {
      await page.keyboard.press('Escape')
      await press('Open the settings of Relative strength index')
    },
  })
})

test('what is changed a second time in the indicators of a phone tells what is written down of it', async () => {
  const { page, walk } = await openAccustomed('e2e/indicators/toldChanges-phone.txt', async () => {}, PHONE)
  const open = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  const sheet = page.getByRole('dialog').last()
  const name = async (text: string) => {
    await sheet.getByRole('textbox').fill(text)
    await page.keyboard.press('Enter')
  }
  await openPicker(page)
  await page.locator('.indicator-list__bar button').last().tap()
  await sheet.getByText('Momentum').tap()
  await walk('list', {
    async settings() {
      await rowOf(page).tap()
      await rowOf(page).locator('button:has(.lucide-settings-2)').tap()
    },
    async 'after the settings'() {
      // Goes back through the browser's history, not through a button of the page.
      await page.goBack()
      await page.locator('.indicator-settings').waitFor({ state: 'detached' })
    },
  })
  await walk('scripts', {
    'nothing found': async () => {
      await open('Scripts')
      await sheet.getByRole('textbox').fill('zzz')
    },
    'no favourite': async () => {
      // The search is emptied first, or the missing rows could be due to "zzz" and not to the lack
      // of favourites.
      await sheet.getByRole('textbox').fill('')
      await sheet.getByRole('tab', { name: 'Favorites' }).tap()
    },
  })
  await page.keyboard.press('Escape')
  await open('Templates')
  await walk('templates', {
    async 'a name twice'() {
      // The second "Mine" is expected to leave its field open, as the next step types another name
      // into it.
      for (const each of ['Mine', 'Mine']) {
        await open('Save as template')
        await name(each)
      }
    },
    'another name': () => sheet.getByRole('textbox').fill('Ours'),
    saved: () => page.keyboard.press('Enter'),
  })
})
