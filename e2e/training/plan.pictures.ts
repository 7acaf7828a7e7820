// A plan, the end of its question, the review and the poster, in every theme and language.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { pointAt } from './chartPrices.ts'

const LAPTOP = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 }

// The language alone tells one row's pictures from another's, since `shoot` puts it into the name
// and leaves the theme out. Classic-dark may therefore stand here twice, but a second row in the
// same language would use the same names again.
test.each([
  { theme: 'classic-light', language: 'en', screen: LAPTOP },
  { theme: 'classic-dark', language: 'zh-CN', screen: LAPTOP },
  { theme: 'eye-light', language: 'ja', screen: LAPTOP },
  { theme: 'eye-dark', language: 'ko', screen: LAPTOP },
  { theme: 'classic-dark', language: 'zh-TW', screen: PHONE },
] as const)('$theme, $language', async ({ theme, language, screen }) => {
  const page = await openChart('/', { ...screen, language })
  const shoot = (name: string) => photograph(page, `plans/${language}-${name}`, { animations: 'disabled' })
  await page.evaluate((chosen) => workspaceState().setTheme(chosen), theme)
  await pressRow(page, 'training')
  await page.locator('.training-setup [type="submit"]').click()
  await page.locator('.training-dock').waitFor()

  await page.locator('.training-dock [role="radio"]').nth(1).click()
  await shoot('empty')
  // The clicks set the entry, the stop and the target in that order. Waiting for line number
  // `count`, from zero, means that the third click goes on only when three lines stand, so no
  // click comes before the one ahead of it has been taken.
  for (const [count, share] of [-0.1, -0.6, 0.5].entries()) {
    const { x, y } = await pointAt(page, share)
    await page.mouse.click(x, y)
    await page.locator('.training-line').nth(count).waitFor()
  }
  await shoot('set')
  await step(page, 6)
  await shoot('playing')

  await page.locator('.training-dock__end').click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).locator('.ks-btn').last().click()
  await page.locator('.drill-reveal').waitFor()
  await shoot('ended')
  await page.locator('.training-dock > section > .training-dock__actions [aria-pressed]').click()
  await page.locator('.training-future').waitFor()
  await shoot('revealed')
  // A locator looks anew at each use, so the same `actions` finds the buttons again after Escape
  // has closed the poster.
  const actions = page.locator('.drill-reveal .ks-btn')
  await actions.nth(2).click()
  await page.locator('.drill-poster > img').waitFor()
  await shoot('poster')
  await page.keyboard.press('Escape')
  await actions.first().click()
  await page.locator('.drill-review__bar').waitFor()
  await shoot('review')
})

async function step(page: Page, bars: number): Promise<void> {
  const button = page.locator('.training-dock > footer .ks-icon-btn').nth(1)
  for (let bar = 0; bar < bars; bar++) {
    // A step that ends the day of a trade adds no bar, so the chart cannot tell.
    const answer = page.waitForResponse(/\/step$/)
    // The wait for the answer has to be set up before this click, or a quick answer could pass
    // unheard.
    await button.click()
    await answer
  }
}
