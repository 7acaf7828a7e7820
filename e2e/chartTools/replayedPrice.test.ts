/*
 * Checks that the workbench keeps the current price of a share to itself while the share is
 * replayed. The page samples the last close of its chart into a global set, and `pricesTold`
 * searches the page's text and input fields for those prices. The journey first shows that the
 * search finds one on the live chart, then cuts a replay and looks through the panes of the rail,
 * a narrow window and a new alert.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { typeSymbol } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

declare global {
  /** In the page: what the replayed instrument has cost since the journey began, as the screens write it. */
  var presentPrices: Set<string>
}

/**
 * Returns the sampled prices that are on the screen. For 1432.50 the pattern finds "1432.50" but
 * not the end of "21432.50"; what follows the price doesn't matter.
 */
async function pricesTold(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    // `innerText` leaves out what stands in input fields, so their values are added.
    const fields = [...document.querySelectorAll('input')].map(({ value }) => value)
    const text = [document.body.innerText, ...fields].join(' ').replaceAll(',', '')
    // The end of a longer number, such as another instrument's price, tells nothing.
    return [...presentPrices].filter((price) => new RegExp(`(?<![\\d.])${price.replace('.', '\\.')}`).test(text))
  })
}

test('while a share is replayed, no pane and no new alert tells its present price', async () => {
  const page = await openWorkbench()
  await typeSymbol(page, '600519', '600519')
  await page.evaluate(() => {
    globalThis.presentPrices = new Set()
    // Two decimals, as the screens write prices. The set drops repeats.
    const note = () => presentPrices.add(workspaceState().getChartSession('chart-0').candles.at(-1)!.close.toFixed(2))
    note()
    // The price may change during the journey, and a pane could still show one from a moment ago,
    // so earlier closes stay in the set.
    setInterval(note, 20)
  })
  await page.locator('.rail [data-row="market"]').click()
  // Without this, a search that never finds anything would pass all the checks below.
  await expect.poll(() => pricesTold(page), { message: 'it is told before' }).not.toEqual([])

  await page.locator('[data-row="replay"]').click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.locator('.chart-container').click({ position: { x: 200, y: 300 } })
  await page.locator('.replay-controls').waitFor()
  for (const button of await page.locator('.rail [data-row]').all()) {
    const row = await button.getAttribute('data-row')
    await button.click()
    // The review opens in a window, which Escape can close only once it is there.
    if (row === 'review') await page.locator('#review-floating-window').waitFor()
    // A pane that is still loading has no price to show, and the check would pass too early.
    await page.locator('.ks-loading-fallback').first().waitFor({ state: 'detached' })
    expect(await pricesTold(page), row!).toEqual([])
    await page.keyboard.press('Escape')
  }
  await page.setViewportSize({ width: 700, height: 800 })
  await page.locator('.bottom-bar').getByRole('button').first().click()
  await page.locator('.headline-price').waitFor()
  expect(await pricesTold(page), 'the headline of a narrow window').toEqual([])
  // The rail is used again next, so the window gets its width back first.
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.locator('.rail [data-row="alerts"]').click()
  await page.getByRole('button', { name: 'New alert' }).first().click()
  await page.locator('.alert-editor').waitFor()
  expect(await pricesTold(page), 'a new alert').toEqual([])
})
