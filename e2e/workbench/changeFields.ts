import type { Locator } from 'playwright'

/**
 * Gives a form other values than it has: every other switch or box, the last of each group of choices and of each list, and the
 * next number. Switches that were mixed up with their neighbours show.
 */
export async function changeFields(form: Locator): Promise<void> {
  await form.evaluate((element) => {
    const all = (selector: string) => [...element.querySelectorAll<HTMLElement>(selector)]
    for (const [index, control] of all('[type="checkbox"]:enabled').entries()) if (index % 2 === 0) control.click()
    for (const group of all('[role="radiogroup"]'))
      group.querySelector<HTMLElement>(':scope [role="radio"]:last-of-type')?.click()
  })
  for (const list of await form.locator('select:enabled').all())
    await list.selectOption({ index: (await list.locator('option').count()) - 1 })
  for (const field of await form
    .locator('input:is([type="number"], [type="range"], [inputmode="decimal"]):enabled')
    .all())
    await field.press('ArrowUp')
}
