/*
 * Photographs the showcase of action cards as a full page for each listed pair of theme and
 * language, once the first card is on screen.
 */
import { test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'

test.each([
  ['classic-dark', 'en'],
  ['classic-light', 'zh-CN'],
  ['eye-dark', 'ja'],
  ['eye-light', 'ko'],
  ['classic-dark', 'zh-TW'],
])('the states of an action in %s, %s', async (theme, lang) => {
  const page = await openShowcase(`actions?theme=${theme}&lang=${lang}`, { viewport: { width: 1320, height: 900 } })
  await page.locator('.action-card').first().waitFor()
  await photograph(page, `actions/${theme}-${lang}`, { fullPage: true })
})
