import type { Page } from 'playwright'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'

/** The panel takes two presses in quick succession for one, and a fast machine plays three days in less. */
const CLICK_GUARD_MS = 350

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** Plays at least three days of a question with one trade, and ends it. */
export async function finishQuestion(page: Page): Promise<void> {
  await pressRow(page, 'training')
  await button(page, 'Start').click()
  await page.getByText(/of 20$/).waitFor()
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  await button(page, 'Buy 50%').click()
  const boughtAtMs = await page.evaluate(() => performance.now())
  await page.getByText(/^Long 50% · /).waitFor()
  const close = button(page, 'Close position')
  // On a day that is locked at its limit, nobody can sell.
  for (let day = 1; day <= 3 || !(await close.isEnabled()); day++) {
    await page.keyboard.press('ArrowRight')
    await page.getByText(`Day ${day} of 20`).waitFor()
  }
  await page.waitForFunction((endMs) => performance.now() > endMs, boughtAtMs + CLICK_GUARD_MS)
  await close.click()
  await page.getByRole('group', { name: 'Last trade' }).waitFor()
  await button(page, 'End question').click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
}
