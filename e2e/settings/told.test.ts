/*
 * Opens the settings and hears them tab by tab. On the first five tabs each list is set to its
 * last option, heard and set back, so that one change does not show in the next hearing. The
 * shortcuts are then edited, searched and restored in steps that build on one another. The
 * language comes last, because choosing another one changes the texts by which the elements are
 * found.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

test('the settings tell what is written down of them', async () => {
  const { page, hear, hearChoices, walk } = await openAccustomed('e2e/settings/told.txt', async () => {}, {
    path: '/?symbol=600519.SH',
    tellsLists: true,
  })
  await page.getByRole('button', { name: 'Open settings' }).click()
  const dialog = page.locator('.settings-modal')
  const panel = dialog.getByRole('tabpanel')
  // Many shortcuts have a button of the same name; the first one found is meant, so repeated
  // presses reach the same shortcut as long as the list is not filtered.
  const press = (name: string | RegExp) => panel.getByRole('button', { name }).first().click()

  for (const tab of ['Appearance', 'Chart', 'Drawing', 'Alerts', 'Review']) {
    await dialog.getByRole('tab', { name: tab }).click()
    await hear(tab)
    await hearChoices(tab, panel)
    for (const list of await panel.getByRole('combobox').all()) {
      const usual = await list.inputValue()
      // Options count from 0, so in a list of four the last has index 3.
      await list.selectOption({ index: (await list.locator('option').count()) - 1 })
      await hear(`${tab} > ${await list.getAttribute('aria-label')}`)
      await list.selectOption(usual)
    }
  }

  await dialog.getByRole('tab', { name: 'Shortcuts' }).click()
  await hear('Shortcuts')
  const search = panel.getByLabel('Search shortcuts')
  // Begins an edit, presses the keys and confirms them with Enter, which the steps above it do one
  // at a time.
  const enterKeys = async (keys: string) => {
    await press(/^Edit/)
    await page.keyboard.press(keys)
    await page.keyboard.press('Enter')
  }
  await walk('Shortcuts', {
    edit: () => press(/^Edit/),
    'edit ended': () => press(/^Edit/),
    'edit canceled': async () => {
      await press(/^Edit/)
      await press('Cancel')
    },
    'edited again': () => press(/^Edit/),
    taken: () => page.keyboard.press('Control+Z'),
    // The edit is still open after the taken keys, so these replace them and the next step
    // confirms them.
    typed: () => page.keyboard.press('Control+Shift+Y'),
    changed: () => page.keyboard.press('Enter'),
    'changed back': () => enterKeys('Shift+?'),
    disabled: () => press(/^Turn off/),
    found: () => search.fill('zoom'),
    'found by key': () => search.fill('f3'),
    'all for drawing': () => search.fill('draw'),
    'edited before a search': async () => {
      // The search of the step before still filters the list and has to be emptied first. The edit
      // is then begun, and the search changes while it is open.
      await search.fill('')
      await press(/^Edit/)
      await search.fill('zoom')
      await search.fill('')
    },
    restored: () => press(/^Restore/),
  })

  await dialog.getByRole('tab', { name: 'Language' }).click()
  await walk('Language', {
    'Follow the system language': () => panel.getByRole('switch').click(),
    'Simplified Chinese': () => panel.getByText('Simplified Chinese').click(),
  })
})
