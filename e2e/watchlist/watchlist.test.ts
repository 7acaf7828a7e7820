/*
 * Two tests of the watchlist against the running workbench. The first follows instruments with
 * nearly the same code from the picker into a group and out again. The second pastes codes, drags
 * a row, and checks the order on a second page of the same account.
 */
import { expect, test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { chooseFromPanelMenu, pickerOf, resultsOf, rowOf, shareCodes, shownCodes } from './locate.ts'

test('rows tick, and the three Bitcoins are starred, grouped, pinned and removed each by itself', async () => {
  const page = await openWorkbench()
  // The flash passes quickly, so it is enough that the element exists; it need not be visible.
  await rowOf(page, 'BTC/USDT').locator('.m-flash-up, .m-flash-down').waitFor({ state: 'attached' })

  await chooseFromPanelMenu(page, 'New group')
  await enterText(page.getByLabel('Name'), 'Coins')
  await page.getByRole('button', { name: 'Add instruments' }).first().click()
  await pickerOf(page).getByRole('combobox').fill('btc')
  await resultsOf(page).filter({ hasText: 'okx:' }).click()
  // The star lies outside the result it belongs to and names it by id, so the id has to be read
  // first.
  const perpetualId = await resultsOf(page).filter({ hasText: 'PERP' }).getAttribute('id')
  await page.locator(`.picker-star[aria-describedby="${perpetualId}"]`).click()
  await page.getByRole('menuitemcheckbox', { name: 'Coins' }).click()
  // One Escape for the menu of groups, one for the picker below it.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await expect.poll(() => shownCodes(page)).toEqual(['okx:BTCUSDT', 'binance:BTCUSDTPERP'])

  await rowOf(page, 'binance:').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Pin to top' }).click()
  // After a reload the order can only come from what was stored.
  await page.reload()
  await expect.poll(() => shownCodes(page)).toEqual(['binance:BTCUSDTPERP', 'okx:BTCUSDT'])

  await chooseFromPanelMenu(page, 'Clear group')
  await page.getByText('Its 2 instruments leave your watchlist').waitFor()
  await page.getByRole('button', { name: 'Clear group' }).click()
  await page.getByRole('tab', { name: 'All', exact: true }).click()
  await expect.poll(async () => (await shownCodes(page)).filter((code) => code.includes('BTC'))).toEqual(['BTC/USDT'])
})

test('pasted codes are counted truly, can be dragged, and are there on the next device', async () => {
  const account = await registerAccount()
  const page = await openWorkbench('/', { account })
  await chooseFromPanelMenu(page, 'Import codes')
  await page.getByLabel('Codes', { exact: true }).fill([...shareCodes(30), '600520'].join('\n'))
  // 31 codes are pasted: 30 are found and 600520 is not. Of the 30, one was in the watchlist
  // before, which leaves 29 to add.
  await page.getByText('Found 30 to import · 1 not listed').waitFor()
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await page.getByText('29 added, 1 already in the watchlist').waitFor()

  // Listening starts before the drag, as the answer might otherwise come unnoticed. It is awaited
  // before the second page opens, which would else load the old order.
  const saved = page.waitForResponse(
    (response) => response.request().method() === 'PUT' && response.url().endsWith('watchlist') && response.ok(),
  )
  // Dropped 3 pixels below the upper edge, the row lands before its target.
  await rowOf(page, '600533.SH').dragTo(rowOf(page, '600519.SH'), { targetPosition: { x: 40, y: 3 } })
  await saved
  const other = await openWorkbench('/', { account })
  await expect
    .poll(async () => (await shownCodes(other)).slice(0, 5))
    .toEqual(['000001.SH', '600533.SH', '600519.SH', '000001.SZ', '600526.SH'])

  await rowOf(other, '600519.SH').click()
  await expect.poll(() => rowOf(other, '600519.SH').getAttribute('aria-current')).toBe('true')
  await other.keyboard.press('PageDown')
  await expect.poll(() => rowOf(other, '000001.SZ').getAttribute('aria-current')).toBe('true')
  // With the alerts in front, PageDown must still step through the list. The state is asked here
  // instead of the row.
  await other.locator('#right-panel-tab-alerts').click()
  await other.keyboard.press('PageDown')
  await expect.poll(() => other.evaluate(() => workspaceState().currentSymbol?.code)).toBe('600526.SH')
})
