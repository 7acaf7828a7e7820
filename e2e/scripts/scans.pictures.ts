// The settings of both scans, and both rankings with failures.
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { chooseScan, COIN, FUTURE, openStudioWithStrategies, startScan, STOCK } from './scansJourney.ts'

/**
 * Every case opens its page at this size, and the narrow ones shrink only after the theme and the
 * watchlist are set.
 */
const WIDE = { width: 1440, height: 900 }
const NARROW = { width: 420, height: 820 }

test.each([
  { theme: 'classic-dark', language: 'en', viewport: WIDE },
  { theme: 'classic-light', language: 'zh-CN', viewport: WIDE },
  { theme: 'eye-dark', language: 'zh-CN', viewport: NARROW },
  { theme: 'eye-light', language: 'en', viewport: NARROW },
] as const)(
  '$theme, $language',
  async ({ theme, language, viewport }) => {
    // The pattern lets every error message pass, because the failed requests further down are made
    // on purpose.
    const page = await openStudioWithStrategies({ viewport: WIDE, language, expectedErrors: /./ })
    const shoot = (name: string) => photograph(page, `scans/${theme}-${name}`, { animations: 'disabled' })
    // The stocks are added only after the stored watchlist has arrived, so that its loading cannot
    // come after them.
    await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
    await page.evaluate((id) => workspaceState().setTheme(id), theme)
    await page.evaluate(
      (stocks) => stocks.forEach((stock) => workspaceState().addToWatchlist(stock)),
      [STOCK, FUTURE, COIN],
    )
    await page.setViewportSize(viewport)

    await chooseScan(page, 'single')
    await page.locator('.scan-settings__scope').last().click()
    await page.locator('.scan-settings .ks-filter-chips').first().getByRole('button').last().click()
    await shoot('rank-settings')
    // The last scope was opened for the picture only. The ranking itself runs with the first one.
    await page.locator('.scan-settings__scope').first().click()
    await startScan(page)
    await shoot('rank')
    await page.keyboard.press('Escape')

    // Set after the first ranking, so that one is not touched. From here on each request with this
    // code in its address fails, while the future and the coin still get their bars.
    await page.route(/600519/, (route) => route.fulfill({ status: 500 }))
    await chooseScan(page, 'cross')
    await page.locator('.scan-settings').waitFor()
    await shoot('cross-settings')
    await startScan(page)
    await shoot('cross')
  },
  150_000,
)
