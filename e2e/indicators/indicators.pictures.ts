/*
 * Photographs the indicator picker and the three tabs of an indicator's settings in several
 * languages, themes and devices. Each case opens its own page, stars one indicator, takes the
 * picker's picture, and then reuses the open search field to reach the settings.
 */
import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { addAndEdit, openPicker, rowOf } from './indicatorJourney.ts'

const LOOKS = [
  { language: 'en', theme: 'classic-dark', device: 'desktop', type: 'MACD' },
  { language: 'zh-CN', theme: 'classic-light', device: 'desktop', type: 'MA' },
  { language: 'ja', theme: 'eye-light', device: 'desktop', type: 'ICHIMOKU' },
  { language: 'ko', theme: 'eye-dark', device: 'phone', type: 'MACD' },
  { language: 'zh-TW', theme: 'classic-light', device: 'phone', type: 'MA' },
] as const

test.each(LOOKS)('picker and $type in $language, $theme, on a $device', async ({ language, theme, device, type }) => {
  const page = await openWorkbench('/', { language, ...(device === 'phone' && PHONE) })
  await page.evaluate((id) => workspaceState().setTheme(id), theme)
  const shoot = (name: string) => photograph(page, `indicators/${language}-${name}`, { animations: 'disabled' })
  const search = await openPicker(page)
  // Analyses, which a phone lists first, can't be starred.
  await page.locator(':has(> .indicator-star) > .indicator-row__toggle').nth(4).click()
  await page.locator('.indicator-star').nth(4).click()
  // The card appears on hovering, which a phone doesn't have.
  if (device === 'desktop') {
    await rowOf(page, 7).hover()
    await page.locator('.indicator-card').waitFor()
  }
  await shoot('picker')
  const settings = await addAndEdit(page, type, search)
  // The tabs are pressed by position, because their labels change with the language. The words
  // here only name the pictures.
  for (const [position, tab] of ['input', 'style', 'visibility'].entries()) {
    await settings.getByRole('tab').nth(position).click()
    await shoot(tab)
  }
})
