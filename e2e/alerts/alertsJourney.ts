import type { Locator, Page } from 'playwright'

export const BITCOIN = '/?symbol=BTC/USDT'
/** The local service has no WeChat route, and the browser logs that answer. */
export const NO_WECHAT = /404/

export async function openAlertsPanel(page: Page, code = 'BTC/USDT'): Promise<Locator> {
  // The workspace's own record of an instrument may spell its code without the exchange.
  await page.waitForFunction(
    ([bareCode]) => hostedChart.session.symbol?.code.split('.')[0] === bareCode,
    code.split('.'),
  )
  await page.locator('[data-guide-target="alerts-tab"]').click()
  const panel = page.locator('.alerts-panel')
  await panel.waitFor()
  return panel
}
