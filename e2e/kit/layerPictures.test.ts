/*
 * Opens dialogs, menus and toasts on the showcase page, checks that they lie within the window,
 * and photographs them. The first test varies theme, language and zoom on a desktop page, the
 * second does the same for single layers on a phone.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { button } from './locate.ts'

async function expectInWindow(page: Page, layers: string): Promise<void> {
  // Returns class names, so a failure says which layer sticks out.
  const outside = () =>
    page.locator(layers).evaluateAll((elements) =>
      elements
        .filter((element) => {
          const { left, top, right, bottom } = element.getBoundingClientRect()
          // Half a pixel is allowed at the right and the bottom, where a zoom such as 125 gives
          // fractions.
          return left < 0 || top < 0 || right > innerWidth + 0.5 || bottom > innerHeight + 0.5
        })
        .map((element) => element.className),
    )
  // Without a layer the list would be empty and the check would pass.
  await page.locator(layers).last().waitFor()
  await expect.poll(outside).toEqual([])
}

/**
 * A dispatched event reaches a button even when a dialog covers it, which a real click would not.
 */
async function showToasts(page: Page): Promise<void> {
  for (const name of ['Info', 'Working', 'Warning', 'Success', 'Failure'])
    await button(page, name).dispatchEvent('click')
}

test.each([
  { theme: 'classic-light', lang: 'en', zoom: 100 },
  { theme: 'eye-dark', lang: 'ja', zoom: 100 },
  { theme: 'classic-dark', lang: 'zh-CN', zoom: 125 },
  { theme: 'eye-light', lang: 'ko', zoom: 150 },
])('$theme at zoom $zoom: dialogs, menus and toasts stay in the window', async ({ theme, lang, zoom }) => {
  const page = await openShowcase(`kit?theme=${theme}&lang=${lang}&zoom=${zoom}`, {
    reducedMotion: 'reduce',
    deviceScaleFactor: 2,
  })
  await button(page, 'Dialog').click()
  await button(page.getByRole('dialog'), 'Menu').click()
  await page.locator('[role="menuitem"][aria-haspopup]').click()
  await showToasts(page)
  await expectInWindow(page, '.ks-dialog__content, .ks-menu, .ks-toast')
  await photograph(page, `kit/layers-${theme}`)
  // One Escape each for the submenu, the menu and the dialog.
  for (let layer = 0; layer < 3; layer++) await page.keyboard.press('Escape')
  await button(page, 'Confirmation').press('Enter')
  await expectInWindow(page, '.ks-dialog__confirm-dialog')
  await photograph(page, `kit/confirmation-${theme}`)
})

test.each([
  { opener: 'Sheet', query: 'theme=classic-dark' },
  { opener: 'Compact sheet', query: 'theme=eye-light&lang=zh-TW' },
  { opener: 'Confirmation', query: 'theme=classic-light&lang=ja' },
])('$opener fits a phone', async ({ opener, query }) => {
  const page = await openShowcase(`kit?phone=1&${query}`, { ...PHONE, reducedMotion: 'reduce' })
  await button(page, opener).tap()
  await button(page, 'Failure').dispatchEvent('click')
  await expectInWindow(page, '[role="dialog"], .ks-toast')
  // "Compact sheet" becomes "compact-sheet". Just the first space is replaced.
  await photograph(page, `kit/phone-${opener.toLowerCase().replace(' ', '-')}`)
})
