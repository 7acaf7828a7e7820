import type { Locator, Page } from 'playwright'

/** A row of the pane. One instrument may stand in two accounts. */
export function holdingRow(page: Page, name: string): Locator {
  return page.locator('.holdings-pane .holding-row', { hasText: name }).first()
}

/** Opens the menu of a row, and presses an item of it. */
export async function act(row: Locator, item: string): Promise<void> {
  await row.hover()
  await row.getByRole('button', { name: 'Actions for' }).click()
  await row.page().getByRole('menuitem', { name: item, exact: true }).click()
}

/** Leaves the uppermost dialog. */
export async function closeDialog(page: Page): Promise<void> {
  const dialogs = page.getByRole('dialog')
  const count = await dialogs.count()
  await page.keyboard.press('Escape')
  await dialogs.nth(count - 1).waitFor({ state: 'detached' })
}
