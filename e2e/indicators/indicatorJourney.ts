import type { Locator, Page } from 'playwright'

/** Opens the picker, and returns its search field. */
export async function openPicker(page: Page): Promise<Locator> {
  await page.locator('[data-row="indicators"]').click()
  const search = page.locator('.indicator-modal, .indicator-list').getByRole('textbox')
  await search.waitFor()
  return search
}

export function rowOf(page: Page, position = 0): Locator {
  return page.locator('.indicator-row, .indicator-tab-row').nth(position)
}

/** Adds the best match through the picker, opens its settings there, and returns them. */
export async function addAndEdit(page: Page, text: string, search?: Locator): Promise<Locator> {
  await (search ?? (await openPicker(page))).fill(text)
  await rowOf(page).locator('.indicator-row__toggle').click()
  await rowOf(page).locator('button:has(.lucide-settings-2)').click()
  const settings = page.locator('.indicator-settings')
  await settings.waitFor()
  return settings
}

export function indicatorsOf(page: Page) {
  return page.evaluate(() => workspaceState().indicators)
}
