import { test } from 'vitest'
import { openWorkbench } from './workbench/openWorkbench.ts'
test('look', async () => {
  for (const language of ['en', 'zh-CN']) {
    const page = await openWorkbench('/?symbol=600519.SH', { language, viewport: { width: 1440, height: 900 } })
    await page.locator('[data-row="market"]').click()
    await page.locator('.chip-card').waitFor()
    const tabs = page.locator('.market-tab [role="tab"]')
    for (let i = 0; i < (await tabs.count()); i++) {
      await tabs.nth(i).click()
      await page.waitForTimeout(2500)
      await page.locator('.market-tab').screenshot({ path: `/tmp/shots/market-${language}-${i}.png` })
    }
    await page.screenshot({ path: `/tmp/shots/market-${language}.png` })
  }
})
