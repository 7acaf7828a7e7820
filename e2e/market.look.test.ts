/*
 * Opens the market tab for five instruments in turn and saves a screenshot of each tab within it.
 * Nothing is asserted, so the test fails only when a step throws or runs out of time.
 */
import { test } from 'vitest'
import { openWorkbench } from './workbench/openWorkbench.ts'
test('look', async () => {
  for (const symbol of ['AAPL', '0700.HK', 'BTC/USDT', 'CU9999.SHF', '600519.SH']) {
    const page = await openWorkbench(`/?symbol=${symbol}`, {
      language: symbol === '0700.HK' ? 'zh-CN' : 'en',
      viewport: { width: 1440, height: 1100 },
    })
    await page.locator('[data-row="market"]').click()
    await page.locator('.market-facts').first().waitFor()
    const tabs = page.locator('.market-tab [role="tab"]')
    // At least one round, so that an instrument without inner tabs is photographed too.
    for (let i = 0; i < Math.max(1, await tabs.count()); i++) {
      if (await tabs.count()) await tabs.nth(i).click()
      await page.waitForTimeout(2500)
      const details = page.getByRole('button', { name: 'Details' })
      if (await details.count()) {
        await details.click()
        await page.waitForTimeout(2500)
      }
      // Three characters keep the slash of 'BTC/USDT' out of the file name.
      await page.locator('.market-tab').screenshot({ path: `/tmp/shots/m-${symbol.slice(0, 3)}-${i}.png` })
    }
  }
})
