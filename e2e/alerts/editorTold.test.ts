/*
 * Takes the alert editor from an empty form to saved alerts and back into one of them, and has
 * hear take down what is told at each named step. The furnishing callback does nothing, so the
 * account begins without alerts made here. All steps share one form, so adding or dropping one
 * changes what the later ones tell.
 */
import { expect, test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { openAlertsPanel } from './alertsJourney.ts'

test('the alert editor tells what is written down of it', async () => {
  const { page, hear } = await openAccustomed('e2e/alerts/editorTold.txt', async () => {}, {
    path: '/?symbol=600519.SH',
    tellsLists: true,
  })
  const panel = await openAlertsPanel(page, '600519.SH')
  const editor = page.locator('.alert-editor')
  const picker = editor.locator('.alert-picker')
  const cards = editor.locator('.alert-card')
  const create = editor.locator('[data-guide-target="alert-create-btn"]')
  await panel.getByRole('button', { name: 'New alert' }).click()
  await editor.waitFor()
  await hear('new')
  await create.click()
  await hear('nothing chosen')

  // Each ready-made condition, with what its alert would say.
  for (const category of await picker.getByRole('radio').all()) {
    await category.click()
    for (const item of await picker.locator('.alert-picker__item').all()) {
      const name = await item.locator('.alert-picker__label').textContent()
      await item.click()
      // The first combobox belongs to the current condition only because its card is the sole one
      // at this point; the removal at the end of each round keeps it so.
      const trigger = cards.getByRole('combobox').first()
      const options = await trigger.locator('option').allTextContents()
      // A condition without a choice of trigger yields an empty list and is heard once, under its
      // name alone.
      if (options.length === 0) await hear(`${name}`)
      for (const option of options) {
        await trigger.selectOption(option)
        await hear(`${name} > ${option}`)
      }
      await cards.getByRole('button', { name: /^Remove/ }).click()
    }
  }

  await picker.getByLabel('Search conditions').fill('rsi')
  await hear('search')
  await picker.getByRole('radio', { name: 'Price' }).click()
  await hear('search left for a category')
  // The order of adding numbers the cards: the change becomes condition 2 and the falling price
  // condition 3, and the fields below are found by those numbers.
  for (const name of ['Price rises to', 'Up on the day by', 'Price falls to']) {
    await picker.getByRole('button', { name: `Add ${name}` }).click()
  }
  await editor.getByRole('textbox', { name: 'Condition 3 Price' }).fill('2500')
  await hear('three conditions')
  // Text that is no number and a huge change come first. The 3 comes last, so that the form is
  // left fit to be saved.
  for (const text of ['x', '20000', '3']) {
    await editor.getByRole('textbox', { name: 'Condition 2 Change (%)' }).fill(text)
    await hear(`change of ${text}`)
  }
  await editor.getByRole('radio', { name: 'All together' }).click()
  await hear('all together')
  // Back to separate alerts, so that the falling price is saved as an alert of its own, which is
  // opened again at the end.
  await editor.getByRole('radio', { name: 'Separate alerts' }).click()

  await editor.getByRole('combobox', { name: 'Frequency' }).selectOption('Every time')
  await editor.getByLabel('Last day').fill('2026-03-01')
  await hear('last day has passed')
  // The last day must lie ahead again, or the form could not go on to be created.
  await editor.getByLabel('Last day').fill('2026-03-20')
  await editor.getByLabel('Message').fill('Take a look')
  await editor.locator('summary').click()
  await hear('delivery')
  await editor.getByText('Keep it until dismissed').click()
  await editor.getByText('Webhook', { exact: true }).click()
  await editor.getByText('Email', { exact: true }).click()
  // Webhook and email are both on without an address, so this press only shows what is missing.
  // Next the webhook gets its address, and a second click on Email turns that off.
  await create.click()
  await hear('delivery > missing')
  await editor.getByLabel('Webhook address').fill('https://hooks.example/in')
  await editor.getByText('Email', { exact: true }).click()
  await create.click()
  await hear('created')

  // The form comes back as it was saved.
  await panel.getByRole('button', { name: /^Edit alert Price falls/ }).click()
  await editor.locator('summary').click()
  await hear('edited')
  // The tick is checked by itself, and the delivery part has to be unfolded first to reach it.
  expect(await editor.getByLabel('Keep it until dismissed').isChecked()).toBe(true)
})
