// The lobby and the dock in every theme and language.
import { test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'

const LAPTOP = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 }

// Pictures are named by language and not by theme, so a language may stand in one row only, or its
// pictures would share their names. A theme may come back, as classic-light does on the phone.
test.each([
  { theme: 'classic-dark', language: 'en', screen: LAPTOP },
  { theme: 'classic-light', language: 'zh-CN', screen: LAPTOP },
  { theme: 'eye-dark', language: 'ja', screen: LAPTOP },
  { theme: 'eye-light', language: 'ko', screen: LAPTOP },
  { theme: 'classic-light', language: 'zh-TW', screen: PHONE },
] as const)('$theme, $language', async ({ theme, language, screen }) => {
  const page = await openChart('/', { ...screen, language })
  const shoot = (name: string) => photograph(page, `training/${language}-${name}`, { animations: 'disabled' })
  const indicator = createIndicatorInstance('EMA', { params: { periods: [20, 60] } })
  // The function runs in the page and can't see this file's variables, so the indicator and the
  // theme are handed over as its argument.
  await page.evaluate(
    ([added, chosen]) => {
      workspaceState().setTheme(chosen)
      workspaceState().updateChartSettings({ showVolume: true })
      workspaceState().addIndicator(added)
    },
    [indicator, theme] as const,
  )
  await pressRow(page, 'training')
  await page.locator('.training-lobby__body').waitFor()
  await shoot('lobby')
  // Buttons are found by class, type or position throughout, because their names change with the
  // language.
  await page.locator('.training-setup [type="submit"]').click()
  // Dealing is a passing state, so its picture has to be taken before the dock is waited for.
  await page.locator('.training-dealing').waitFor()
  await shoot('dealing')

  await page.locator('.training-dock').waitFor()
  await page.locator('.training-slider__ticks > :nth-child(4)').click()
  await shoot('chosen')
  await page.locator('.training-quick__buttons .ks-btn--primary').click()
  const step = page.locator('.training-dock > footer .ks-icon-btn').nth(1)
  for (let bar = 0; bar < 5; bar++) {
    // The time is read before the click. Read afterwards, it might already be the new one, and the
    // wait for a change would not end.
    const before = await page.evaluate(() => workspaceState().replayCursorTime)
    await step.click()
    await page.waitForFunction((time) => workspaceState().replayCursorTime !== time, before)
  }
  await page.locator('.training-slider__ticks > :nth-child(2)').click()
  await shoot('reverse')
  await page.locator('.training-dock .ks-panel-header__actions .ks-icon-btn').nth(1).click()
  await page.locator('.training-capsule').waitFor()
  await shoot('folded')
})
