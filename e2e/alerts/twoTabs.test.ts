/*
 * Edits one alert by turns in two tabs of the same account and checks that no save undoes what the
 * other tab saved. Two rules are stored through the operations client before the first page opens:
 * Peak gets edited, and Penny is switched on later so that it goes off. The small helpers work the
 * editor dialog of whichever tab they are given, and an edit is made only once the tab has shown
 * the other's last change. The final steps sign out and in again in the first tab, where the same
 * settings must return.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openPicker, scriptRow, writeCode } from '#e2e/scripts/scriptJourney.ts'
import { expectUser, openAccountDialog, openTabBeside, signIn } from '#e2e/start/visitor.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, NO_WECHAT, openAlertsPanel } from './alertsJourney.ts'

/**
 * A click needs a locator with exactly one match. Penny reads "Price is above 1", so this wording
 * singles out Peak, and the pattern stops before the price because the test changes it.
 */
const ALERT = /^Edit alert Price rises to/

async function openEditor(page: Page): Promise<void> {
  await page.getByRole('button', { name: ALERT }).click()
  await page.getByRole('dialog').waitFor()
}

async function save(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Save and run' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // This wait is strict too, so it holds only while a single row says Running, which is why Penny
  // is still disabled during the edits.
  await page.locator('.alert-row').getByText('Running').waitFor()
}

/**
 * Reads the alert through its editor and leaves with Escape, so nothing is saved and a poll can
 * call it again. The delivery comes from the summary's own text, which names the choice without
 * the section being opened.
 */
async function settingsIn(page: Page) {
  await openEditor(page)
  const settings = {
    price: await page.getByRole('textbox', { name: 'Condition 1 Price' }).inputValue(),
    message: await page.getByRole('textbox', { name: 'Message' }).inputValue(),
    delivery: await page.locator('summary', { hasText: 'Delivery' }).innerText(),
  }
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  return settings
}

test('an alert edited in two tabs by turns keeps every setting, over a hit and a sign-out', async () => {
  const account = await registerAccount()
  const { token } = account
  const ruleOf = (name: string, params: object, more = {}) => {
    return { clientId: name, name, symbol: 'BTC/USDT', type: 'price_above', params, ...more }
  }
  // Nine million is out of reach, so Peak stays quiet, while a price above 1 is met at once. Penny
  // starts disabled to keep its hit for later.
  const alerts = [
    ruleOf('Peak', { price: 9_000_000 }),
    ruleOf('Penny', { price: 1, operator: 'greater_than', frequency: 'once' }, { enabled: false }),
  ]
  await operationsClient().call(OPERATIONS_ROUTES.alertsSync, { token, body: { alerts } })
  const first = await openWorkbench(BITCOIN, { account, expectedErrors: NO_WECHAT })
  await openAlertsPanel(first)
  // It opens with the same panel.
  const second = await openTabBeside(first, BITCOIN)

  // Both editors open before either saves. The second one therefore started from the old price and
  // delivery, and its save of the message must not bring those back.
  for (const tab of [first, second]) await openEditor(tab)
  await first.locator('summary', { hasText: 'Delivery' }).click()
  await first.getByRole('checkbox', { name: 'System notification' }).uncheck()
  await first.getByRole('textbox', { name: 'Condition 1 Price' }).fill('8500000')
  await save(first)
  // Tabs learn of each other's changes a moment late, which is less than anybody needs to go from one to the other.
  await second.locator('.alert-row', { hasText: '8500000' }).waitFor()
  await second.getByRole('textbox', { name: 'Message' }).fill('Sell half now')
  await save(second)
  await first.getByText('Sell half now').waitFor()
  await openEditor(first)
  await first.getByRole('textbox', { name: 'Condition 1 Price' }).fill('8000000')
  await save(first)

  const hits = async () => {
    const rules = await operationsClient().call<CloudAlertRule[]>(OPERATIONS_ROUTES.alerts, { token })
    return rules.map(({ triggerCount }) => triggerCount)
  }
  // Its condition is met, so it goes off at once. A tab in the background sends only then what it has heard of the start.
  await second.route(`**${OPERATIONS_ROUTES.alertsSync}`, async (route) => {
    // Holding the request until the service has counted the hit makes the second tab's older state
    // arrive after it, where it could overwrite the result.
    await expect.poll(hits).toContain(1)
    await route.continue()
  })
  await first.getByRole('switch', { name: 'Price is above 1' }).click()
  const tabs = [first, second]
  await Promise.all(tabs.map((tab) => tab.getByRole('status').getByText('Penny').waitFor()))
  // One value from each of the three saves: the price from the last, the message from the second
  // tab, the delivery from the very first.
  const expected = { price: '8000000', message: 'Sell half now', delivery: 'Delivery\nIn the app only' }
  await expect.poll(() => Promise.all(tabs.map(settingsIn))).toEqual([expected, expected])
  const statuses = () => Promise.all(tabs.map((tab) => tab.locator('.alert-row__chip').allInnerTexts()))
  await expect.poll(statuses).toEqual(tabs.map(() => ['Triggered', 'Running']))
  // Read once, without polling: a lost count or a second hit would fail here.
  expect(await hits()).toEqual([0, 1])

  await openPicker(first)
  await first.getByRole('button', { name: 'New script' }).click()
  // This script is not saved yet, so signing out asks about it, and "Save and continue" has to
  // store it before the account is left.
  await writeCode(first, 'indicator("Night")\nplot(open)')
  const dialog = await openAccountDialog(first)
  await dialog.getByRole('button', { name: 'Sign out' }).click()
  await first.getByRole('dialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click()
  await first.getByRole('button', { name: 'Save and continue' }).click()
  await expectUser(first, null)
  await signIn(first, account)
  await openAlertsPanel(first)
  expect(await settingsIn(first)).toEqual(expected)
  await openPicker(first)
  // The name's field was left as it opened.
  await scriptRow(first, 'Night').waitFor()
})
