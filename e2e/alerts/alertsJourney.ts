import type { Locator, Page } from 'playwright'

export const BITCOIN = '/?symbol=BTC/USDT'
/** The local service has no WeChat route, and the browser logs that answer. */
export const NO_WECHAT = /404/

export async function openAlertsPanel(page: Page, code = 'BTC/USDT'): Promise<Locator> {
  await page.waitForFunction((shown) => hostedChart.session.symbol?.code === shown, code)
  await page.locator('[data-guide-target="alerts-tab"]').click()
  const panel = page.locator('.alerts-panel')
  await panel.waitFor()
  return panel
}
