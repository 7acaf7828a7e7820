/*
 * Photographs the alerts panel, the alert editor and the notification bell, twice at desktop size
 * and once at phone size, each time in another language. A run registers its own account and
 * shoots the empty panel and the editor first; only then does furnish fill that account through
 * the sync route. Elements are found by class and position instead of by label, so the same steps
 * work in all three languages.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { chooseFromMenu, openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, NO_WECHAT } from './alertsJourney.ts'

const DESKTOP = { viewport: { width: 1280, height: 800 } }
/**
 * A level of 1 lies far below what either instrument here costs, so greater_than already holds at
 * the first check.
 */
const HITS_AT_ONCE = { price: 1, operator: 'greater_than', frequency: 'every_time', cooldownMs: 0 }

const rule = (clientId: string, type: string, params: object, more = {}) => ({
  clientId,
  name: 'BTC/USDT',
  symbol: 'BTC/USDT',
  type,
  params,
  ...more,
})

/** Rules in every state that the local service can bring about, and more than 99 notices. */
async function furnish(page: Page, token: string): Promise<void> {
  // The route is resolved against the page's own address, so the page must be open already. The
  // token goes along by hand, because page.request does not add headers that the page's scripts
  // would set.
  const sync = (alerts: object[]) =>
    page.request.post(new URL(ROUTES.alertsSync, page.url()).href, {
      data: { alerts },
      headers: { Authorization: `Bearer ${token}` },
    })
  const stock = { symbol: '600519.SH', name: '岚川酒业' }
  // One hundred rules, r0 to r99, that fire once each give 100 notices, one more than 99.
  await sync(
    Array.from({ length: 100 }, (_, index) =>
      rule(`r${index}`, 'price_above', { ...HITS_AT_ONCE, frequency: 'once' }, stock),
    ),
  )
  await sync([
    rule('drawing', 'drawing', { drawingId: 'abcdef123', drawingType: 'trendLine' }),
    rule('broken', 'script', { scriptCode: 'strategy(', scriptName: 'Mine', timeframe: '1h' }),
    rule(
      'paused',
      'change_below',
      { changePercent: 3, conditions: [{ type: 'change_below', value: 3 }] },
      { enabled: false },
    ),
    rule('macd', 'indicator_cross', { timeframe: '1d', crossConfig: { pair: 'macd_dif_dea', direction: 'golden' } }),
  ])
  // The rounds send prices 1, 2 and 3 with ruleVersion 1, 1 and 2. The first creates the rule;
  // each later one names the version that it replaces.
  for (let ruleVersion = 0; ruleVersion < 3; ruleVersion++) {
    const hook = {
      webhookEnabled: true,
      webhookUrl: 'http://10.0.0.1/',
      notifyEmail: true,
      ruleVersion: ruleVersion || 1,
    }
    await sync([rule('hook', 'price_above', { ...HITS_AT_ONCE, price: ruleVersion + 1 }, hook)])
  }
}

test.each([
  { language: 'en', size: DESKTOP },
  { language: 'zh-CN', size: DESKTOP },
  { language: 'ja', size: PHONE },
] as const)('the panel, the editor and the bell in $language', async ({ language, size }) => {
  const account = await registerAccount()
  const page = await openWorkbench(BITCOIN, {
    ...size,
    language,
    account,

    expectedErrors: NO_WECHAT,
  })
  const shoot = (name: string) => photograph(page, `alerts/${language}-${name}`, { animations: 'disabled' })
  // The pattern matches Chinese menu labels, so this step depends on the language.
  if (language === 'zh-CN') await chooseFromMenu(page, 'theme', /浅|亮/)
  await pressRow(page, 'alerts')
  await page.locator('.alerts-panel').waitFor()
  await shoot('empty')

  await page.locator('.alerts-panel .lucide-plus').click()
  for (const index of [0, 2, 3]) await page.locator('.alert-picker__item').nth(index).click()
  await page.locator('.alert-card input').first().fill('0')
  await shoot('editor')
  await page.locator('.alert-editor summary').click()
  await page.locator('.alert-channels label').nth(2).click()
  await page.locator('.alert-channels').scrollIntoViewIfNeeded()
  await shoot('channels')
  await page.keyboard.press('Escape')
  // The editor asks before it drops what was chosen.
  await page.locator('.ks-dialog__confirm-submit').click()

  await furnish(page, account.token)
  // Positions count from zero, so this waits for a fifth row before the picture is taken.
  await page.locator('.alert-row').nth(4).waitFor()
  await shoot('current')
  // Tab 0 is the current list, already photographed, hence the index + 1.
  for (const [index, name] of ['all', 'manage', 'history'].entries()) {
    await page
      .locator('.alerts-panel [role="tab"]')
      .nth(index + 1)
      .click()
    await page.locator('.alert-row').first().waitFor()
    await shoot(name)
  }
  await pressRow(page, 'notifications')
  await page.locator('.notices__pager').waitFor()
  await shoot('bell')
})
