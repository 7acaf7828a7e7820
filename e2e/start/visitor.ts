// What a visitor does and sees around the surface, whichever surface the page shows. The page must speak English.
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'

export const ENGLISH = { language: 'en' }

export async function untilOpen(page: Page): Promise<void> {
  await page.locator('.app-shell-frame').waitFor()
  await page.locator('#app-skeleton').waitFor({ state: 'detached' })
}

export async function openAccountDialog(page: Page): Promise<Locator> {
  await untilOpen(page)
  await page.evaluate(() => window.dispatchEvent(new Event('open-auth-modal')))
  const dialog = page.locator('.account-modal')
  await dialog.waitFor()
  return dialog
}

/** Waits until the account dialog names this user, or offers the sign-in for null, and closes it again. */
export async function expectUser(page: Page, username: string | null): Promise<void> {
  const dialog = page.locator('.account-modal')
  // A change of user closes the dialog, so it is asked for anew each time.
  const look = async () => {
    await page.evaluate(() => window.dispatchEvent(new Event('open-auth-modal')))
    return (await dialog.allTextContents()).join()
  }
  await expect.poll(look).toContain(username ?? 'Create an account')
  // The page may close it by itself at the same time, when a sign-in ends.
  const close = () =>
    dialog.locator('.ks-dialog__close').evaluateAll((buttons) => {
      for (const button of buttons) (button as HTMLElement).click()
      return buttons.length
    })
  await expect.poll(close).toBe(0)
}

/**
 * For a sign-in through the dialog, which shows the account once all is done. `expectUser` would open it earlier, and the
 * page would then open it again, over whatever the journey does next.
 */
export async function untilSignedIn(page: Page, username: string): Promise<void> {
  const account = page.locator('.account-modal', { has: page.getByRole('button', { name: 'Sign out' }) })
  await account.filter({ hasText: username }).locator('.ks-dialog__close').click()
  await account.waitFor({ state: 'detached' })
}

export async function signIn(page: Page, { username, password }: { username: string; password: string }) {
  const dialog = await openAccountDialog(page)
  await dialog.locator('[name=account]').fill(username)
  await enterText(dialog.locator('[name=password]'), password)
  await untilSignedIn(page, username)
}

export async function signOut(page: Page): Promise<void> {
  const dialog = await openAccountDialog(page)
  await dialog.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('dialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click()
  await expectUser(page, null)
}

/** The second tab of the same browser. */
export async function openTabBeside(page: Page, path = '/'): Promise<Page> {
  const tab = await page.context().newPage()
  await tab.goto(new URL(path, page.url()).href)
  return tab
}
