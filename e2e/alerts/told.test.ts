/*
 * Goes through the lists of a well-used account, on a desktop and on a phone, and has each state
 * told under a name and held to a text file. Both tests open with furnishAlerts, so the prices and
 * rule names looked for here come from there. Steps change the rules as they go, so a later text
 * depends on the earlier presses.
 */
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { openAlertsPanel } from './alertsJourney.ts'
import { furnishAlerts } from './furnishAlerts.ts'

test('the lists of alerts tell what is written down of them', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/alerts/told.txt', furnishAlerts, {
    path: '/?symbol=600519.SH',
    tellsLists: true,
  })
  const panel = await openAlertsPanel(page, '600519.SH')
  const list = panel.getByRole('tabpanel')
  const dialog = page.getByRole('dialog')
  // Several rows can have a button of the same name, so the first is taken. Dialogs lie outside
  // the list and must be passed as the second argument.
  const press = (name: string | RegExp, within = list) => within.getByRole('button', { name }).first().click()
  const openTab = (name: string) => panel.getByRole('tab', { name }).click()
  await hear('alerts')

  // Each form comes back as its rule was saved.
  for (const edit of await list.getByRole('button', { name: /^Edit alert/ }).all()) {
    // These locators go by position, so the list must not change during the loop. Each form is
    // left with Escape unchanged, and is gone before the next is opened.
    await edit.click()
    await dialog.waitFor()
    await hear(`alerts > ${await edit.getAttribute('aria-label')}`)
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  }
  await list.getByRole('switch', { name: 'Price rises to 2030' }).click()
  await hear('alerts > off')
  // The rule on four-hour candles was paused while furnishing, so this press switches it on.
  await list.getByRole('switch', { name: /^4 h/ }).click()
  await hear('alerts > on')
  // The last day of this rule has passed, so the switch leads to a dialog, which is cancelled
  // below.
  await list.getByRole('switch', { name: 'Price falls to 1500' }).click()
  await hear('alerts > on after its last day')
  await press('Cancel', dialog)
  await press('Delete Price is above 1900')
  await hear('alerts > delete')
  await press('Delete alert', dialog)
  await hear('alerts > deleted')

  await openTab('All')
  await hear('all')
  await press(/^Delete all.* Jingzhou/)
  await hear('all > delete')
  // Cancelling keeps the rules of this instrument, whose row is pressed next.
  await press('Cancel', dialog)
  await press(/^Jingzhou/)
  await hear('all > another instrument')

  await openTab('Manage')
  // A title matches by substring unless exact is set, which could bring in a rule with a longer
  // name.
  const rule = (name: string) => list.locator('.alert-row').filter({ has: page.getByTitle(name, { exact: true }) })
  for (const name of ['turns', 'hook', 'fall', 'averages']) {
    await rule(name).waitFor()
    await hearChoices(`manage > ${name}`, rule(name))
  }
  await press('Versions', rule('fall'))
  await press('Restore', rule('fall'))
  await hear('manage > restored')
  await press('Edit webhook')
  await hear('manage > webhook')
  // The address is saved as it was, still in a private network, so the refusal is what gets heard.
  await press(/^Save/)
  await hear('manage > refused webhook')

  await openTab('History')
  await hear('history')
  // Reading comes before clearing, which leaves nothing to mark.
  await press('Mark read')
  await hear('history > read')
  await press('Clear')
  await hear('history > cleared')
})

test('on a phone an alert is changed and another one set, and each list tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/alerts/told-phone.txt', furnishAlerts, {
    ...PHONE,
    path: '/?symbol=600519.SH',
  })
  const panel = page.locator('.alerts-panel')
  const editor = page.getByRole('dialog')
  await pressRow(page, 'alerts')
  // Current comes last, because the walk below starts from that list.
  for (const name of ['All', 'Manage', 'History', 'Current']) {
    await panel.getByRole('tab', { name }).tap()
    await hear(name)
  }
  // The steps run in the order written, each on the state that the one before left. The first
  // opens the rule with two conditions, whose second is the change of 4 percent that becomes 5.
  await walk('alerts', {
    'edit a price with a change': () => panel.getByRole('button', { name: /^Edit alert .* and Up 4%/ }).tap(),
    changed: () => editor.getByRole('textbox', { name: 'Condition 2 Change (%)' }).fill('5'),
    saved: () => editor.getByRole('button', { name: 'Save and run' }).tap(),
    new: () => panel.getByRole('button', { name: 'New alert' }).tap(),
    prices: () => editor.getByRole('radio', { name: 'Price' }).tap(),
    'with a condition': () => editor.getByRole('button', { name: 'Add Price falls to' }).tap(),
    created: () => editor.getByRole('button', { name: 'Create alert' }).tap(),
  })
})
