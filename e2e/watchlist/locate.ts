import type { Locator, Page } from 'playwright'

export const pickerOf = (page: Page) => page.locator('.picker')
export const resultsOf = (page: Page) =>
  page.locator('.picker__layer:not([inert]) [aria-busy="false"]').getByRole('option')

export function rowOf(page: Page, code: string): Locator {
  return page.locator('.watchlist-row').filter({ has: page.locator(`[title*=" · ${code}"]`) })
}

export function shownCodes(page: Page): Promise<string[]> {
  return page.locator('.watchlist-row small:last-child:not(.watchlist-row__change *)').allTextContents()
}

export async function openPicker(page: Page): Promise<void> {
  await page.locator('.instrument-button, .instrument-headline').click()
  await pickerOf(page).waitFor()
}

/** Takes the name of an item, or its place, which is the same in every language. */
export async function chooseFromPanelMenu(page: Page, item: string | number): Promise<void> {
  await page.locator('.watchlist .ks-panel-header [aria-haspopup="menu"]').click()
  await (
    typeof item === 'number' ? page.getByRole('menuitem').nth(item) : page.getByRole('menuitem', { name: item })
  ).click()
}

/** Codes of A-shares that the catalogue lists. */
export function shareCodes(count: number): string[] {
  const board = (first: number, size: number) =>
    Array.from({ length: size }, (_, i) => String(first + 7 * i).padStart(6, '0'))
  return [...board(600519, 100), ...board(300001, 50), ...board(688001, 30), ...board(1, 80)].slice(0, count)
}
