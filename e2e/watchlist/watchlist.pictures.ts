/*
 * Photographs the picker, the import dialog, the panel and the menu of groups in three settings of
 * language, colours and screen size. All scenes come from one page in a row, and the later ones
 * need the earlier: the import fills the panel, and the added groups fill the menu. Because the
 * language changes, controls are found by class, role and position rather than by their words.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { chooseFromPanelMenu, openPicker, pickerOf, resultsOf, rowOf, shareCodes } from './locate.ts'

const DESKTOP = { viewport: { width: 1280, height: 800 } }
const LONG_NAMES = ['Macro', 'Earnings next week and the one after', '半导体设备与材料国产替代', '長期保有の高配当銘柄']

test.each([
  { name: 'en-dark', language: 'en', colorScheme: 'dark', ...DESKTOP },
  { name: 'zh-light', language: 'zh-CN', colorScheme: 'light', ...DESKTOP },
  { name: 'ja-phone', language: 'ja', colorScheme: 'dark', ...PHONE },
] as const)('picker and watchlist: $name', async ({ name, ...options }) => {
  const page = await openWorkbench('/', options)
  const shoot = (scene: string) => photograph(page, `watchlist/${name}-${scene}`, { animations: 'disabled' })
  const isPhone = name.endsWith('phone')
  // The light colours are also chosen by hand, as the second item of the theme's menu.
  if (options.colorScheme === 'light') {
    await page.locator('[data-row="theme"]').click()
    await page.locator('[role^="menuitem"]').nth(1).click()
  }

  await openPicker(page)
  await resultsOf(page).first().waitFor()
  await shoot('category')
  await pickerOf(page).getByRole('combobox').fill('btc')
  await resultsOf(page).first().waitFor()
  await shoot('search')
  await pickerOf(page).getByRole('combobox').fill('')
  await page.locator('.picker__tabs button').nth(6).click()
  await resultsOf(page).first().waitFor()
  await shoot('global')
  await page.locator('.picker__tabs button').nth(5).click()
  await page.locator('.board-item').first().click()
  await page.locator('.board-member [data-sign="1"]').first().waitFor()
  await shoot('boards')
  await page.keyboard.press('Escape')

  if (isPhone) await page.locator('[data-row="watchlist"]').click()
  await chooseFromPanelMenu(page, 0)
  await page
    .locator('.watchlist-import textarea')
    .fill(`${shareCodes(5).join(' ')} FX:SHIB/USDT 005930.KR 600666 600520 代码`)
  // Waits for two enabled buttons in the footer, since the second is the one pressed below.
  await page.locator('.ks-dialog__footer button:enabled').nth(1).waitFor()
  await shoot('import')
  await page.locator('.ks-dialog__footer button').nth(1).click()
  await page.locator('.watchlist-import').waitFor({ state: 'detached' })
  await addGroups(page)
  // A sign other than 0 shows that a price change has arrived, so the panel is not photographed
  // without figures.
  await rowOf(page, '600526.SH').locator('[data-sign]:not([data-sign="0"])').waitFor()
  await shoot('panel')
  await rowOf(page, '600526.SH').click({ button: 'right' })
  await page.getByRole('menuitem').nth(1).click()
  await page.getByRole('menuitemcheckbox').first().click()
  await shoot('groups')
})

async function addGroups(page: Page): Promise<void> {
  await page.evaluate((names) => {
    // Twelve groups: the four long names, then "Group 4" to "Group 11".
    for (let i = 0; i < 12; i++) workspaceState().addWatchlistGroup(i < names.length ? names[i]! : `Group ${i}`)
  }, LONG_NAMES)
}
