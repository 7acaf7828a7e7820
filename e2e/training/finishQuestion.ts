import type { Page } from 'playwright'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'

/** The panel takes two presses in quick succession for one, and a fast machine plays three days in less. */
const CLICK_GUARD_MS = 350

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** A question of the service counts days, and one that the page plays counts bars. */
export async function playTo(page: Page, day: number): Promise<void> {
  await page.keyboard.press('ArrowRight')
  await page.getByText(new RegExp(`^(Day|Bar) ${day} of `)).waitFor()
}

/** Buys on the first day from the present one on which that is possible, which it returns: nobody buys at the upper limit. */
export async function buyHalf(page: Page, presentDay = 0): Promise<number> {
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  const buy = button(page, 'Buy 50%')
  let day = presentDay
  while (!(await buy.isVisible())) await playTo(page, ++day)
  await buy.click()
  await page.getByText(/^Long 50% · /).waitFor()
  return day
}

/** Buys half, and sells it after so many days or as soon as that is possible. Returns the day. */
export async function tradeHalf(
  page: Page,
  { days, presentDay }: { days: number; presentDay?: number },
): Promise<number> {
  const firstDay = await buyHalf(page, presentDay)
  const close = button(page, 'Close position')
  let day = firstDay
  // On a day that is locked at its limit, nobody can sell.
  while (day < firstDay + days || !(await close.isEnabled())) await playTo(page, ++day)
  await passClickGuard(page)
  await close.click()
  await page.getByRole('group', { name: 'Last trade' }).waitFor()
  await passClickGuard(page)
  return day
}

export async function passClickGuard(page: Page): Promise<void> {
  const nowMs = await page.evaluate(() => performance.now())
  await page.waitForFunction((endMs) => performance.now() > endMs, nowMs + CLICK_GUARD_MS)
}

/** Plays at least three days of a question with one trade, and ends it. */
export async function finishQuestion(page: Page): Promise<void> {
  await pressRow(page, 'training')
  await button(page, 'Start').click()
  await page.getByText(/of 20$/).waitFor()
  await tradeHalf(page, { days: 3 })
  await endQuestion(page)
}

/** Until the service has ended the question, the page asks before it leaves it. */
export async function endQuestion(page: Page): Promise<void> {
  const end = button(page, 'End question')
  await end.click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
  await end.first().waitFor({ state: 'hidden' })
}
