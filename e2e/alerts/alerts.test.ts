/*
 * Drives alerts through the workbench as a person would, from a price on the chart through
 * creating, firing, editing and deleting to webhook repair and email verification. The outage test
 * opens a stage of its own, because it stops the services and moves their clock. Steps wait for
 * visible text, and each builds on what the earlier steps of its test left behind. Where a change
 * has to come from elsewhere, rules are uploaded directly with the account's token, past the open
 * page.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, printedCode, registerAccount } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { announceVersion, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { BITCOIN, NO_WECHAT, openAlertsPanel } from './alertsJourney.ts'

/**
 * The outage test expects a toast that says 10 and some minutes, so this hour and that pattern
 * must change together.
 */
const START_MS = Date.parse('2026-03-02T10:00:00+08:00')

/** Runs in the page, and notes there each tone and each system notification. */
function recordSignals(): void {
  // Signals are appended to one attribute of the body, each followed by a space. A reload wipes
  // them, so they must be read before it.
  const note = (signal: string) =>
    (document.body.dataset['signals'] = `${document.body.dataset['signals'] ?? ''}${signal} `)
  // The real start is never called, so nothing sounds. That is also why stop is emptied: a real
  // stop on an oscillator that never started throws.
  OscillatorNode.prototype.start = () => void note('tone')
  OscillatorNode.prototype.stop = () => {}
  // This has to be a plain function, since an arrow function cannot be called with new. The
  // permission is on the replacement because code that looks for it there would otherwise find
  // undefined.
  Object.assign(window, {
    Notification: Object.assign(
      function () {
        note('notification')
      },
      { permission: 'granted' },
    ),
  })
}

test('a visitor who wants an alert at a price signs in, and finds it prepared', async () => {
  const { username, password } = await registerAccount()
  // The account exists but is not handed to the page, so the visitor has to sign in through the
  // form.
  const page = await openWorkbench('/', { account: undefined })
  const alertAtPrice = page.getByRole('menuitem', { name: 'Alert at this price' })
  // The count comes back at once, without waiting for the menu. Each poll therefore presses the
  // chart again, until it is ready to offer the entry.
  const askForIt = async () => {
    await page.locator('.chart-container').click({ button: 'right', position: { x: 400, y: 200 } })
    return alertAtPrice.count()
  }
  await expect.poll(askForIt).toBe(1)
  await alertAtPrice.click()
  await page.locator('[name=account]').fill(username)
  await enterText(page.locator('[name=password]'), password)
  await page
    .getByRole('dialog')
    .getByText(/^Price rises to \d/)
    .waitFor()
})

test('an alert runs, fires once during an outage with a toast in every tab and a sound in one, and is there after a reload', async () => {
  const stage = await OwnStage.open({ timeMs: START_MS })
  // The page is opened through the stage, so that stopping the stage is an outage for this page.
  const page = await openWorkbench(BITCOIN, {}, (path, options) => stage.openProduct(path, options))
  const panel = await openAlertsPanel(page)
  await panel.getByRole('button', { name: 'New alert' }).click()
  await page.getByRole('button', { name: 'Add MACD' }).click()
  // One-minute candles put about 120 of them into the two hours that the clock skips, plenty of
  // room for a MACD cross.
  await page.getByRole('combobox', { name: 'Timeframe' }).selectOption('1m')
  await page.getByRole('button', { name: 'Create alert' }).click()
  await panel.getByText('Running').waitFor()

  // A second page of the same context shares storage and cookies with the first, as two tabs of
  // one browser do.
  const tabs = [page, await page.context().newPage()]
  await tabs[1]!.goto(page.url())
  // The click also gives this tab a user gesture, which browsers may demand before a page plays
  // sound. Either tab can then be the one that sounds.
  await tabs[1]!.locator('.alerts-panel').getByText('Running').click()
  // The recorders go in after both tabs have loaded, since a navigation would discard them.
  await Promise.all(tabs.map((tab) => tab.evaluate(recordSignals)))

  // The hit comes while the services are away, so it is told with its own time.
  await stage.stop()
  // The clock moves from 10:00 to 12:00 while nothing is running, so the services have two hours
  // to catch up on when they start.
  await stage.setTime(START_MS + 2 * HOUR_MS)
  await stage.start()
  // The services return at 12:00, so a toast that gave the time of telling instead of the time of
  // the hit would not match.
  const toast = /^Alert · 10:\d\d · BTC.* MACD golden cross/
  await Promise.all(tabs.map((tab) => tab.getByRole('status').getByText(toast).waitFor()))
  await Promise.all(tabs.map((tab) => tab.locator('.alerts-panel').getByText('Triggered').waitFor()))
  const signalsIn = async (tab: Page) => {
    const signals = await tab.evaluate(() => document.body.dataset['signals'] ?? '')
    // Sorting the words makes their order irrelevant: "tone tone notification tone" reads as
    // "notification tone tone tone".
    return signals.trim().split(' ').sort().join(' ')
  }
  const signals = () => Promise.all(tabs.map(signalsIn))
  // The results are sorted as well, because either tab may be the one that signals. The silent one
  // gives an empty string and comes first.
  await expect.poll(async () => (await signals()).sort()).toEqual(['', 'notification tone tone tone'])
  const heights = await page.evaluate(() => [document.documentElement.scrollHeight, window.innerHeight])
  // Text for a screen reader that is hidden by position can still stretch the document. Equal
  // heights show that it does not.
  expect(heights[0], 'what a screen reader is told gives the page no scroll bar').toBe(heights[1])

  await page.reload()
  await page.getByRole('button', { name: 'Notifications, 1 unread' }).click()
  await page.getByRole('button', { name: /^Alert triggered: BTC/ }).click()
  // Opening the notice marks it read, and the count leaves the button's name. Without exact, the
  // name with "1 unread" would match too.
  await page.getByRole('button', { name: 'Notifications', exact: true }).waitFor()
  await panel.getByText('1 trigger').waitFor()

  // A press anywhere else on the notice would open it.
  await page.getByRole('button', { name: 'Notifications', exact: true }).click()
  await page.locator('.notice').hover()
  await page.locator('.notice').getByRole('button', { name: 'Ask AI about this alert' }).click()
  await page.locator('.ask-menu__subject').waitFor()
})

test('a price alert is edited, restored and deleted, and its webhook secret never rests in the page', async () => {
  const secret = 'a-secret-of-the-receiver'
  const page = await openWorkbench(BITCOIN, { expectedErrors: NO_WECHAT })
  const panel = await openAlertsPanel(page)
  // A locator is looked up anew at each use, so this one serves the new form and later the edit
  // form.
  const price = page.getByRole('textbox', { name: 'Condition 1 Price' })
  await panel.getByRole('button', { name: 'Add price alert' }).click()
  // A level of 1 has long been passed and brings the warning. 9000000 is far out of reach, so the
  // alert stays running instead of firing midway.
  await price.fill('1')
  await page.getByText('already at or past this level').waitFor()
  await price.fill('9000000')
  // Neither a new version nor a stray press on the rail takes the alert away.
  await announceVersion(page, 'This alert is not saved yet')
  await page.getByRole('button', { name: 'In an hour' }).click()
  // The press goes to raw coordinates, since a locator's click would wait until nothing covers the
  // rail.
  const rail = await page.locator('[data-guide-target="alerts-tab"]').boundingBox()
  await page.mouse.click(rail!.x + 5, rail!.y + 5)
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await price.focus()
  // The way leads through the parts of a date field.
  const delivery = page.locator('summary:focus', { hasText: 'Delivery' })
  // Each poll presses Tab once and then looks where the focus is, so the test need not know how
  // many stops the date field has.
  await expect.poll(() => page.keyboard.press('Tab').then(() => delivery.count())).toBe(1)
  await page.keyboard.press('Enter')
  await page.getByText('no connection to WeChat').waitFor()
  await page.getByText('Webhook', { exact: true }).click()
  // A local address is refused when the alert is created, and the dialog stays open so that the
  // address can be corrected.
  await page.getByLabel('Webhook address').fill('http://localhost/in')
  await page.getByLabel('Signing secret').fill(secret)
  await page.getByRole('button', { name: 'Create alert' }).click()
  await page.getByRole('dialog').getByText('needs a public address').waitFor()
  await page.getByLabel('Webhook address').fill('https://hooks.example/in')
  await page.getByRole('button', { name: 'Create alert' }).click()
  await panel.getByText('Running').waitFor()

  await panel.getByRole('button', { name: /^Edit alert/ }).click()
  await price.fill('8000000')
  await price.press('Enter')
  await panel.getByRole('tab', { name: 'Manage' }).click()
  // Creating made version 1 and this edit made version 2. Restoring the first does not go back but
  // adds version 3, which has the price 9000000 again.
  await panel.getByText('Version 2').waitFor()
  await panel.getByRole('button', { name: 'Versions' }).click()
  await panel.getByRole('button', { name: 'Restore' }).click()
  await panel.getByText('Version 3 (current)').waitFor()
  await panel.getByRole('button', { name: 'Pause' }).click()
  await panel.getByText('Paused').waitFor()
  await panel.getByRole('tab', { name: 'Current' }).click()
  await panel.getByText('Price rises to 9000000').waitFor()
  await panel.getByText('Paused').waitFor()
  await panel.getByRole('switch', { name: 'Price rises to 9000000' }).click()
  await panel.getByText('Running').waitFor()
  const stored = () => page.evaluate(() => JSON.stringify(localStorage))
  // Waiting for the webhook's host comes first. Otherwise the check for the secret could pass
  // merely because nothing had been stored yet.
  await expect.poll(stored).toContain('hooks.example')
  expect(await stored()).not.toContain(secret)

  await panel.getByRole('button', { name: /^Delete/ }).click()
  await page.getByRole('button', { name: 'Delete alert' }).click()
  // The row that held the focus is gone, so the focus has to land on the button for a new alert.
  await panel.locator('[aria-label="New alert"]:focus').waitFor()
  await panel.getByRole('tab', { name: 'Manage' }).click()
  await panel.getByText('Deleted', { exact: true }).waitFor()
})

test('a failed webhook is repaired, an address is verified, and an edit outlasts a deletion elsewhere', async () => {
  const account = await registerAccount()
  const page = await openWorkbench(BITCOIN, { account, expectedErrors: NO_WECHAT })
  const upload = (body: object) => operationsClient().call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body })
  const hook = { clientId: 'hook', name: 'BTC/USDT', symbol: 'BTC/USDT', type: 'price_above', webhookEnabled: true }
  for (const price of [1, 2, 3]) {
    const params = { price, operator: 'greater_than', frequency: 'every_time', cooldownMs: 0 }
    // Prices 1, 2 and 3 send ruleVersion 1, 1 and 2, which leaves the rule at version 3. The
    // repaired address then makes version 4. The address used here is in a private network.
    await upload({ alerts: [{ ...hook, params, webhookUrl: 'http://10.0.0.1/', ruleVersion: Math.max(1, price - 1) }] })
  }
  const panel = await openAlertsPanel(page)
  await panel.getByRole('tab', { name: 'Manage' }).click()
  await panel.getByRole('button', { name: 'Edit webhook' }).click()
  await enterText(panel.getByLabel('Webhook address'), 'https://hooks.example/in')
  await panel.getByText('Version 4').waitFor()
  await panel.getByText('Running').waitFor()

  // The level is out of reach and the webhook is off, so this rule just runs and can be edited in
  // peace.
  await upload({ alerts: [{ ...hook, clientId: 'far', webhookEnabled: false, params: { price: 9_000_000 } }] })
  // The event stands for the tab coming back to the front, which has the page pick up what was
  // uploaded elsewhere.
  const showAgain = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await showAgain()
  await panel.getByRole('tab', { name: 'Current' }).click()
  await panel.getByRole('button', { name: 'Edit alert Price rises to 9000000' }).click()
  await page.getByRole('textbox', { name: 'Condition 1 Price' }).fill('8000000')
  await page.locator('summary', { hasText: 'Delivery' }).click()
  await page.getByText('Email', { exact: true }).click()
  const address = `${account.username}@mail.test`
  await page.getByLabel('Email address').fill(address)
  // Two quick presses must still end in the countdown to the next code.
  await page.getByRole('button', { name: 'Get code' }).dblclick()
  await page.getByRole('button', { name: /^Resend in/ }).waitFor()
  // Saving is refused while the address is unverified, and the editor keeps what was entered.
  await page.locator('[data-guide-target="alert-create-btn"]').click()
  await page.getByText('Verify the email address, or turn email off').waitFor()
  await page.getByLabel('Verification code').focus()
  // The code is inserted in one go, as a paste would be, with a space after its first three
  // digits: 123456 becomes 123 456. The field has to cope with that space.
  await page.keyboard.insertText(printedCode(address).replace(/\d{3}/, '$& '))
  await page.getByRole('button', { name: 'Verify' }).click()
  await page.getByLabel('Verification code').waitFor({ state: 'detached' })

  // The rule is deleted while its editor is still open. Saving afterwards must bring it back with
  // the edited price, 8000000.
  await upload({ alerts: [], deletedClientIds: ['far'] })
  await showAgain()
  await panel.getByText('Price rises to 9000000').waitFor({ state: 'detached' })
  await page.locator('[data-guide-target="alert-create-btn"]').click()
  await panel.locator('.alert-row', { hasText: 'Price rises to 8000000' }).getByText('Running').waitFor()
})
