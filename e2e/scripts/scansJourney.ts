/*
 * Gives the scan tests a studio with four saved strategies, three instruments and the steps to
 * start a scan. `openStudioWithStrategies` comes first; then `chooseScan` opens a dialog,
 * `startScan` submits it and `rowsOf` finds the ranked rows. The steps go by position and class
 * instead of by text, so they also work in other languages.
 */
import type { Locator, Page } from 'playwright'
import { registerAccount } from '#e2e/harness/accounts.ts'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { openStudio } from './studioJourney.ts'

/**
 * Ends with a line break, so the body that follows starts on the third line of the script.
 */
const HEAD = (title: string) =>
  `//@version=5\nstrategy("${title}", initial_capital=10000000, default_qty_type=strategy.percent_of_equity, default_qty_value=50, commission_value=0.05)\n`
/**
 * Holds a position for as long as the signal is true and closes it on the first bar where it is
 * not. With `close < 0` it never enters, which gives the strategy without trades.
 */
const trading = (title: string, signal: string) =>
  `${HEAD(title)}if ${signal}\n    strategy.entry("L", strategy.long)\nelse\n    strategy.close("L")\n`

/** One of each way in which a strategy can fare. */
export const STRATEGIES = {
  Follower: trading('Follower', 'close > ta.ema(close, 40)'),
  Peeker: trading('Peeker', 'request.security(syminfo.tickerid, "W", close, lookahead=barmerge.lookahead_on) > close'),
  Sleeper: trading('Sleeper', 'close < 0'),
  Broken: `${HEAD('Broken')}plot(1 +* 2)`,
}

/**
 * The tests match on parts of these codes and names, such as 600519, to tick a checkbox or to make
 * requests fail, so a change here has to be followed there.
 */
export const STOCK: StockInfo = { code: '600519', name: '岚川酒业', market: 'SH', type: 'stock' }
export const FUTURE: StockInfo = { code: 'RB9999.SHF', name: '螺纹钢主连', market: 'FUTURES', type: 'futures' }
export const COIN: StockInfo = { code: 'BTC/USDT', name: 'Bitcoin', market: 'FX', type: 'crypto' }

/** The studio, open, for a user who has saved the strategies above. */
export async function openStudioWithStrategies(options: PageOptions = {}): Promise<Page> {
  const account = await registerAccount()
  const scripts = Object.entries(STRATEGIES).map(([title, code]) => ({ id: title, title, code, kind: 'strategy' }))
  // An init script runs before the page's own code on every load, a reload included. `??=` writes
  // only when nothing is stored, so a reload keeps what the user changed since.
  const prepare = (page: Page) =>
    page.addInitScript(
      ([key, json]) => void (localStorage[key!] ??= json),
      [`kestrune_${account.user.id}:scripts`, JSON.stringify(scripts)],
    )
  // The account and the preparation come after the options, so values a caller passes for these
  // two are ignored. The storage key holds this account's id, and with another account the scripts
  // would not be found.
  const page = await openWorkbench('/', { ...options, account, prepare })
  await openStudio(page)
  return page
}

export async function chooseScan(page: Page, scan: 'single' | 'cross'): Promise<void> {
  await page.locator('[data-guide-target="reverse-btn"]').click()
  await page
    .getByRole('menuitem')
    .nth(scan === 'single' ? 0 : 1)
    .click()
}

/**
 * Needs the dialog that `chooseScan` opened. The table may still be filling when this returns, so
 * a caller that needs certain rows has to poll for them.
 */
export async function startScan(page: Page): Promise<void> {
  await page.getByRole('dialog').locator('.ks-btn--primary').click()
  await page.locator('.scan-result__table').waitFor()
}

export function rowsOf(page: Page): Locator {
  return page.locator('.scan-result .ranking-table__row')
}
