/*
 * Drives the rendered alerts panel in a real browser, from the rows of its lists to the form of
 * its editor. Before each test a user is signed in, AAPL becomes the chart's instrument, and the
 * panel is rendered beside the confirm dialog. A test then feeds data in through spies on
 * alertsApi, or puts it straight into the alert, sync and quote stores. Spies are set before the
 * tab whose rows depend on them is opened. What is expected is mostly the visible text of whole
 * rows, polled because it arrives after loading and rendering.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import '#app/kit/theme/theme.testing.ts'
import { ingestSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { ALERT_EVALUATOR, type CloudAlertRule, type CloudAlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, usStock } from '#state/workspace/workspace.testing.ts'
import { AlertsPanel } from './AlertsPanel.tsx'
import { AlertNotificationsTab } from './delivery/AlertNotificationsTab.tsx'
import { updateAlertSoundSettings } from './delivery/alertSounds.ts'
import { notifyAlert } from './delivery/notifyAlert.ts'
import { alertsApi } from './rules/alertsApi.ts'
import { ingestLedgerEvents, useAlertStore } from './rules/AlertStore.ts'
import { useAlertSyncStore } from './rules/syncStatus.ts'

/**
 * Noon in Beijing is 04:00 UTC. The rows are expected to say 12:00, so times must be shown in
 * Beijing time and not in the zone of the machine that runs the test.
 */
const NOON = '2026-03-02T12:00:00+08:00'

/**
 * The base that the tests spread and override. Email and webhook are the two channels that are on,
 * which is why its details list just these. Its ruleVersion of 2 is what the updates below must
 * send back.
 */
const RULE: CloudAlertRule = {
  id: 'rule',
  clientId: 'alert',
  name: 'AAPL',
  symbol: 'AAPL',
  targetScope: 'symbol',
  type: 'price_below',
  params: { price: 90, operator: 'crossing_down', frequency: 'once' },
  enabled: true,
  status: 'active',
  triggerCount: 3,
  createdAt: '2026-03-01T09:00:00+08:00',
  triggeredAt: NOON,
  expiresAt: '2030-02-01T00:00:00+08:00',
  lastEvaluatedAt: '2026-03-02T12:30:00+08:00',
  lastEvaluationStatus: 'ready_unmatched',
  lastEvaluator: ALERT_EVALUATOR,
  cloudExecution: { classification: 'executable', activationState: 'active' },
  notifyPush: false,
  notifyEmail: true,
  notifySMS: false,
  webhookEnabled: true,
  ruleSchemaVersion: 1,
  ruleVersion: 2,
}
/** What the service says of a rule that it checks. */
const RUNNING: Partial<Alert> = {
  enabled: true,
  cloudExecution: { classification: 'executable', activationState: 'active' },
  lastEvaluator: ALERT_EVALUATOR,
  lastEvaluatedAt: Date.parse(NOON),
  lastEvaluationStatus: 'ready_unmatched',
}
/**
 * Holds one attempt for each outcome that a row words differently: permanent_failed reads as
 * failed, sent as sent, and retryable_failed as retrying.
 */
const HIT: CloudAlertTriggerEvent = {
  id: 'rule_2_1',
  alertId: 'rule',
  symbol: 'AAPL',
  alertType: 'price_below',
  currentValue: 89.5,
  triggeredAt: NOON,
  snapshotVersion: 2,
  deliveryAttempts: [
    { id: 'a', channel: 'email', status: 'permanent_failed', attemptCount: 2 },
    { id: 'b', channel: 'webhook', status: 'sent', attemptCount: 1 },
    { id: 'c', channel: 'wechat', status: 'retryable_failed', attemptCount: 1 },
  ],
}

/**
 * A function and not a snapshot: each call reads the state of that moment, so alerts added in
 * between are seen.
 */
const store = useAlertStore.getState
/**
 * Exact, so that "Details" does not also find "Hide details".
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const openTab = (name: string) => page.getByRole('tab', { name }).click()
/**
 * Takes the word after the last double dash before the size class: "ks-badge--danger ks-badge--sm"
 * gives "danger". The tone must stand directly before the size in the class name, or the result is
 * undefined.
 */
const tones = (selector: string) =>
  Array.from(document.querySelectorAll(selector), ({ className }) => /--(\w+) ks-badge--sm/.exec(className)?.[1])
/** Each row of the open list, line by line. */
const rows = () =>
  [...document.querySelectorAll<HTMLElement>('.alert-row')].map(({ innerText }) => innerText.replaceAll(/\n+/g, ' | '))

beforeEach(async () => {
  // Both are awaited before the panel renders, since the expectations are written against English
  // text and an open workspace.
  await Promise.all([speak('en'), openWorkspace()])
  // The session is set in two places because the panel asks both: its key and its signed-in lists
  // follow the auth store, while opening the editor asks the credentials.
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ada', username: 'ada' } as never })
  // Registered before the render, so the cleanup also runs when the render or the test fails, and
  // no session leaks into the next test.
  onTestFinished(clearInMemoryCredentials)
  onTestFinished(() => void vi.restoreAllMocks())
  useAppStore.setState({ currentSymbol: usStock('AAPL') })
  // The confirm dialog is mounted too, so a question asked by the editor would really appear on
  // the page.
  await render(
    <>
      <AlertsPanel />
      <ConfirmDialog />
    </>,
  )
})

test('the lists tell how many alerts are on, what the service knows of a rule, and where a hit was delivered', async () => {
  vi.spyOn(alertsApi, 'getAll').mockResolvedValue([RULE])
  vi.spyOn(alertsApi, 'fetchTriggerEvents').mockResolvedValue({ data: [HIT] })
  // Versions differ only in their price, so the sentence in each line proves which snapshot it was
  // built from: 90 for version 2, 80 for version 1.
  const versionAt = (version: number, activatedAt: string, price: number) => {
    const snapshot = { type: RULE.type, legacy: { type: RULE.type, params: { ...RULE.params, price } } }
    return { id: `v${version}`, version, activatedAt, name: RULE.name, snapshot }
  }
  vi.spyOn(alertsApi, 'fetchRuleSnapshots').mockResolvedValue([
    versionAt(2, NOON, 90),
    versionAt(1, RULE.createdAt, 80),
  ])
  // Three alerts for AAPL with only the first one on. The next line marks the second and third as
  // triggered, which gives the expected "1 on · 2 triggered".
  for (const value of [1, 2, 3]) store().addAlert({ code: 'AAPL', value, enabled: value === 1 })
  useAlertStore.setState({ alerts: store().alerts.map((alert, i) => ({ ...alert, triggered: i > 0 })) })
  await openTab('All')
  await expect.poll(rows).toEqual(['AAPL | 3 alerts · 1 on · 2 triggered'])
  await openTab('Manage')
  await button('Details').click()
  // The parts follow the order on screen and are joined with the same bar that rows() puts in
  // place of line breaks. The version and the three triggers come from ruleVersion and
  // triggerCount of the rule.
  const facts = [
    'AAPL | Running | Price falls to 90 | Version 2 · 3 triggers · Last 03-02 12:00',
    'Hide details | Pause | Versions',
    'Created | Beijing time 03/01/2026, 09:00',
    'Ends | Beijing time 02/01/2030, 00:00',
    'Source | Alerts panel',
    'Last check | 03-02 12:30 · Condition not met',
    'At the service | Being checked',
    'Delivery | Email, Webhook',
  ]
  await expect.poll(rows).toEqual([facts.join(' | ')])
  await button('Versions').click()
  // textContent puts no gap between elements, hence "12:00Price" in the expected text. Only the
  // older version offers Restore.
  const versions = () => [...document.querySelectorAll('.alert-row__version')].map(({ textContent }) => textContent)
  await expect
    .poll(versions)
    .toEqual(['Version 2 (current) · 03-02 12:00Price falls to 90', 'Version 1 · 03-01 09:00Price falls to 80Restore'])
  // The ledger gets a second hit that the service's reply does not hold. The history still shows
  // one row, and marking that row as read must leave the other hit unread.
  ingestLedgerEvents([HIT, { ...HIT, id: 'rule_2_2', triggeredAt: RULE.createdAt }])
  await openTab('History')
  await button('Mark read').click()
  expect(store().notifications.map(({ id, read }) => [id, read])).toEqual([
    [HIT.id, true],
    ['rule_2_2', false],
  ])
  // The number of attempts is told for the channel that has failed for good, and not for the one
  // that is still being retried.
  const deliveries = 'Email: failed (2 attempts) | Webhook: sent | WeChat: retrying'
  await expect.poll(rows).toEqual([`AAPL | AI | 03-02 12:00 | 89.50 · Version 2 | ${deliveries}`])
  // The tones follow the order of the attempts in the hit: email, webhook, WeChat.
  expect(tones('.alert-row__deliveries > *')).toEqual(['danger', 'success', 'warning'])
})

test('a list that could not be read is tried again, and a stopped rule goes on without the channel that failed', async () => {
  // The same failure supplies both the message in the row and the channel named on the button that
  // resumes without it.
  const failure = { channel: 'email', message: 'Mailbox full' } as const
  const stopped = {
    enabled: false,
    status: 'stopped',
    statusReason: 'delivery_failed',
    deliveryFailure: failure,
  } as const
  // Only the first read fails. The one that "Try again" starts gets the stopped rule, as does
  // every later one.
  vi.spyOn(alertsApi, 'getAll')
    .mockRejectedValueOnce(new Error('No answer'))
    .mockResolvedValue([{ ...RULE, ...stopped }])
  const update = vi.spyOn(alertsApi, 'update').mockResolvedValue(RULE)
  await openTab('Manage')
  await button('Try again').click()
  await expect.element(page.getByText('Mailbox full')).toBeVisible()
  await button('Resume without Email').click()
  // One call both drops the channel and turns the rule on again. Two calls could leave the rule
  // running with the channel that failed, or stopped without it. The version sent is the one that
  // was read.
  await expect.poll(() => update.mock.calls).toEqual([['rule', { notifyEmail: false, enabled: true, ruleVersion: 2 }]])
})

// Only the address is filled in. The secret that was read goes back unchanged, so saving a new
// address must not blank it.
test('a repaired webhook keeps its secret unless another one is typed', async () => {
  const stopped = {
    ...RULE,
    enabled: false,
    status: 'stopped',
    statusReason: 'delivery_failed',
    webhookUrl: 'https://hooks.example/old',
    webhookSecret: 'sealed',
    deliveryFailure: { channel: 'webhook', message: 'Refused' },
  } as const
  vi.spyOn(alertsApi, 'getAll').mockResolvedValue([stopped])
  const update = vi.spyOn(alertsApi, 'update').mockResolvedValue(RULE)
  await openTab('Manage')
  await button('Edit webhook').click()
  await page.getByRole('textbox', { name: 'Webhook address' }).fill('https://hooks.example/new')
  await button('Save and resume').click()
  // The address is the new one, while "sealed" is the very value that came with the rule.
  const repaired = { webhookEnabled: true, webhookUrl: 'https://hooks.example/new', webhookSecret: 'sealed' }
  await expect.poll(() => update.mock.calls).toEqual([['rule', { ...repaired, enabled: true, ruleVersion: 2 }]])
})

test('a strategy is told by its name, its signals and what it has done', async () => {
  const params = {
    scriptName: 'My turtle',
    timeframe: '1h',
    triggerSources: ['strategy_exit'],
    frequency: 'every_time',
  }
  // Without an end date the details have no "Ends" line, and with the webhook off only Email is
  // left under "Delivery". The rule is at version 1, which the row does not mention, while the
  // first test's version 2 is shown.
  const strategy: CloudAlertRule = {
    ...RULE,
    type: 'script',
    params,
    ruleVersion: 1,
    webhookEnabled: false,
    expiresAt: undefined,
  }
  // Comes first in the reply but is expected last in the list, so the order on screen does not
  // simply follow the service.
  const deleted: CloudAlertRule = { ...strategy, id: 'old', clientId: 'old', deletedAt: NOON, status: 'deleted' }
  vi.spyOn(alertsApi, 'getAll').mockResolvedValue([deleted, strategy])
  // An exit whose direction is long is a purchase that closes a position, so the history words it
  // as "buy back".
  const hit: CloudAlertTriggerEvent = {
    ...HIT,
    alertType: 'script',
    snapshotVersion: 1,
    source: 'strategy_exit',
    direction: 'long',
  }
  // With no delivery attempts the history row ends after the price.
  vi.spyOn(alertsApi, 'fetchTriggerEvents').mockResolvedValue({ data: [{ ...hit, deliveryAttempts: [] }] })
  await openTab('Manage')
  // Both rows have a "Details" button. The first belongs to the rule that still runs, because the
  // deleted one is listed after it.
  await button('Details').first().click()
  // Shared by the running and the deleted row: deletion changes the state and the date beside this
  // sentence, and not the sentence itself.
  const sentence = '1 h · Script My turtle · Exits | 3 triggers'
  const facts = [
    `AAPL | Running | ${sentence} · Last 03-02 12:00 | Hide details | Pause | Versions`,
    'Created | Beijing time 03/01/2026, 09:00',
    'Source | Strategy',
    'Strategy | My turtle',
    'Last check | 03-02 12:30 · Condition not met',
    'At the service | Being checked',
    'Delivery | Email',
  ]
  const gone = `AAPL | Deleted | ${sentence} · Deleted 03-02 12:00 | Details | Versions`
  await expect.poll(rows).toEqual([facts.join(' | '), gone])
  await openTab('History')
  await expect.poll(rows).toEqual(['AAPL | AI | 03-02 12:00 | Exit: buy back · 89.50'])
})

test('each alert says in its row how it stands, and its instrument in the list of all', async () => {
  // Laid over the alerts by position: the state at index 0 goes to the alert with price 1, the
  // next to price 2, and so on. The last two are identical here and are told apart only by their
  // sync status below.
  const states: Partial<Alert>[] = [
    { ...RUNNING, triggeredAt: Date.parse(NOON), frequency: 'every_time' },
    { ...RUNNING, lastEvaluationStatus: 'stale', frequency: 'every_time', message: 'Sell half' },
    { ...RUNNING, enabled: false, statusReason: 'triggered', triggeredAt: Date.parse(NOON) },
    { ...RUNNING, enabled: false, statusReason: 'instrument_expired', runtimeStatus: 'expired', code: 'MSFT' },
    { ...RUNNING, lastEvaluationStatus: 'stale', code: 'NVDA' },
    { ...RUNNING },
    { ...RUNNING },
  ]
  // The price doubles as a label, so an expected row such as "Price rises to 3" points to the
  // third state.
  states.forEach((_, value) => store().addAlert({ code: 'AAPL', value: value + 1 }))
  const alerts = store().alerts.map((alert, index) => ({ ...alert, ...states[index] }))
  useAlertStore.setState({ alerts })
  // The sixth alert is the refused one and the seventh the waiting one, so these are prices 6 and
  // 7.
  const [refused, waiting] = alerts.slice(-2).map(({ id }) => id)
  // The service's fields say that both alerts run. Their rows must still tell the sync trouble,
  // since it outranks what the service last said.
  useAlertSyncStore.setState({
    statusByClientId: new Map([
      [refused!, { clientId: refused!, phase: 'rejected', message: 'Too many alerts' }],
      [waiting!, { clientId: waiting!, phase: 'retry', message: 'No answer' }],
    ]),
  })
  // The open tab lists AAPL alone, newest first, so prices 4 and 5 are missing: they belong to
  // MSFT and NVDA. An alert that has triggered tells when, in place of its frequency, as price 1
  // does although it is set to every time.
  await expect
    .poll(rows)
    .toEqual([
      'Price rises to 7 | Not synced yet | Once | No answer | Try again',
      'Price rises to 6 | Not saved | Once | Too many alerts | Try again',
      'Price rises to 3 | Triggered | Last 03-02 12:00',
      'Price rises to 2 | Sell half | No new prices | Every time',
      'Price rises to 1 | Running | Last 03-02 12:00',
    ])
  // In the order of the rows above, from price 7 down to price 1.
  expect(tones('.alert-row__chip')).toEqual(['warning', 'danger', 'neutral', 'warning', 'success'])
  await expect
    .element(page.getByText('Last 03-02 12:00').first())
    .toHaveAttribute('title', 'Beijing time 03/02/2026, 12:00')
  // AAPL counts five alerts with four on, as only price 3 is disabled. It reads "Suspended"
  // although price 1 still runs: a symbol shows trouble among its alerts before it shows that one
  // is well.
  await openTab('All')
  await expect
    .poll(rows)
    .toEqual([
      'AAPL | Suspended | 5 alerts · 4 on',
      'MSFT | Expired | 1 alert · 0 on',
      'NVDA | Suspended | 1 alert · 1 on',
    ])
})

test('a hit is shown by the system as the alert wants it, and sounds as this device does', async () => {
  const showNotification = vi.fn(() => Promise.resolve(true))
  // Stands in for the desktop host, so the notification goes to this spy and not to the browser.
  // Restoring mocks does not undo a stubbed global, hence the separate cleanup on the next line.
  vi.stubGlobal('desktopBridge', { showNotification })
  onTestFinished(() => void vi.unstubAllGlobals())
  // These spies still call through, so the tones are really scheduled while their numbers are
  // recorded.
  const pitches = vi.spyOn(AudioParam.prototype, 'setValueAtTime')
  const gains = vi.spyOn(AudioParam.prototype, 'linearRampToValueAtTime')
  // Reads the first call of each spy only. It gives undefined until a tone is scheduled, which is
  // why it is polled.
  const firstTone = () => ({ pitch: pitches.mock.calls[0]?.[0], gain: gains.mock.calls[0]?.[0] })
  // Set for the device and not on the alert. The alert added below carries no sound of its own, so
  // hearing the same tone again proves where the sound comes from.
  updateAlertSoundSettings({ soundType: 'alarm', soundVolume: 0.5 })
  await render(<AlertNotificationsTab />)
  await button('Preview').click()
  await expect.poll(firstTone).toEqual({ pitch: 988, gain: 0.2 })
  // Without clearing, the calls of the preview would still be the first ones, and the last check
  // would pass even if the alert made no sound.
  pitches.mockClear()
  gains.mockClear()
  store().addAlert({ code: 'AAPL', value: 90, notificationSettings: { desktopNotification: true, persistent: true } })
  await notifyAlert({ alert: store().alerts[0]!, currentValue: 90.5, triggeredAt: Date.parse(NOON) })
  // The alert's price of 90 stays as it is, while the current value of 90.5 gets two decimals. The
  // persistent flag comes from the alert's own notification settings.
  const notice = { title: 'Alert · 03-02 12:00', body: 'AAPL crossed 90, at 90.50', persistent: true }
  expect(showNotification.mock.calls).toEqual([[notice]])
  await expect.poll(firstTone).toEqual({ pitch: 988, gain: 0.2 })
})

test('two conditions of another kind become one alert, with the wait that was chosen', async () => {
  // At a price of 100, "falls to 120" is already past and must warn, while "falls to 90" is still
  // ahead and must not.
  ingestSnapshotQuote(usStock('AAPL'), { price: 100, changePercent: 1 })
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: 'Price' }).click()
  await dialog.getByRole('button', { name: 'Add Price falls to' }).click()
  await dialog.getByRole('textbox', { name: 'Condition 1 Price' }).fill('120')
  await expect.element(dialog.getByText(/already at or past/)).toBeVisible()
  await dialog.getByRole('textbox', { name: 'Condition 1 Price' }).fill('90')
  await expect.element(dialog.getByText(/already at or past/)).not.toBeInTheDocument()
  await dialog.getByLabelText('Search conditions').fill('rises')
  await dialog.getByRole('button', { name: 'Add Price rises to' }).click()
  // "Rises to 80" is also past already at 100, yet the alert is created below: the hint warns and
  // does not block.
  await dialog.getByRole('textbox', { name: 'Condition 2 Price' }).fill('80')
  // Joins both conditions into one alert with the operator AND. Left apart, each condition would
  // become an alert of its own.
  await dialog.getByRole('radio', { name: 'All together' }).click()
  await dialog.getByRole('combobox', { name: 'Frequency' }).selectOptions('Every time')
  await dialog.getByRole('combobox', { name: 'Wait between triggers' }).selectOptions('4 h')
  await dialog.getByRole('button', { name: 'Create alert' }).click()
  await expect.poll(() => store().alerts.length).toBe(1)
  // The four hours are stored in milliseconds: 4 × 3,600,000 = 14,400,000.
  expect(store().alerts[0]).toMatchObject({
    serverConditions: [
      { type: 'price_below', value: 90 },
      { type: 'price_above', value: 80 },
    ],
    logicOperator: 'AND',
    frequency: 'every_time',
    cooldownMs: 4 * HOUR_MS,
  })
})

test('a card for the change of the day says that it is reached, and one for the other direction does not', async () => {
  const bitcoin: StockInfo = { code: 'BTC/USDT', name: 'Bitcoin', market: 'FX', type: 'crypto' }
  useAppStore.setState({ currentSymbol: bitcoin })
  // No percentage is given, so the change must be worked out from the two prices: 103 against 100
  // is up 3%. That is past "Up 2%" and nowhere near "Down 2%".
  ingestSnapshotQuote(bitcoin, { price: 103, preClose: 100 })
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: 'Price' }).click()
  // Down is added first, so it is condition 1 and the first entry of the expected pair.
  for (const [index, direction] of ['Down', 'Up'].entries()) {
    await dialog.getByRole('button', { name: `Add ${direction} on the day by` }).click()
    await dialog.getByRole('textbox', { name: `Condition ${index + 1} Change (%)` }).fill('2')
  }
  // One entry for each card in the order of the page, so a hint on the wrong card fails the test
  // as well as a missing one.
  const areReached = () =>
    [...document.querySelectorAll('.alert-card')].map(({ textContent }) => /already at or past/.test(textContent))
  await expect.poll(areReached).toEqual([false, true])
})

test('a refused form leads to its mistake before anything else can be typed', async () => {
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: 'Price' }).click()
  await dialog.getByRole('button', { name: 'Add Price falls to' }).click()
  const price = dialog.getByRole('textbox', { name: 'Condition 1 Price' })
  // An emptied price is the mistake that makes the form refuse.
  await price.fill('')
  // Moves the focus off the price, so that finding it there afterwards can only be the work of the
  // refused form.
  await dialog.getByLabelText('Search conditions').click()
  ;(dialog.getByRole('button', { name: 'Create alert' }).element() as HTMLElement).click()
  // Checked without polling. The click above is a plain DOM call, so the focus must have moved
  // before it returned, and no key can land in the wrong field in between.
  expect(document.activeElement).toBe(price.element())
})

test('an alert whose last day is half typed is not saved as one that never ends', async () => {
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: 'Price' }).click()
  await dialog.getByRole('button', { name: 'Add Price falls to' }).click()
  await dialog.getByRole('textbox', { name: 'Condition 1 Price' }).fill('10')
  const day = dialog.getByLabelText('Last day (optional)')
  // Starts from a complete date, so that removing one part leaves it half typed and not empty.
  await day.fill('2030-01-31')
  // A click near the left edge lands on the first part of the date, and the Backspace clears that
  // part alone. A browser then reports the value of the whole field as empty, just as if no last
  // day had been chosen.
  await day.click({ position: { x: 12, y: 10 } })
  await userEvent.keyboard('{Backspace}')
  // While the date is still being typed it is not marked as wrong. Only the attempt to create the
  // alert does that.
  await expect.element(day).not.toHaveAttribute('aria-invalid', 'true')
  await dialog.getByRole('button', { name: 'Create alert' }).click()
  await expect.element(day).toHaveAccessibleDescription('The date is not complete')
  expect(document.activeElement).toBe(day.element())
})

test("the alert that a visitor asks for is about the instrument that they see, and not about the account's", async () => {
  // Both places that hold the session are cleared, so the click that follows is that of a visitor
  // and asks for a login first.
  clearInMemoryCredentials()
  useAuthStore.setState({ isLoggedIn: false, user: null })
  await button('New alert').click()
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ada', username: 'ada' } as never })
  // The account's chart shows another instrument by the time the login is complete. The editor
  // must keep the AAPL that was on screen at the click.
  useAppStore.setState({ currentSymbol: usStock('MSFT') })
  eventBus.emit('auth:login')
  eventBus.emit('auth:user-stores-ready', { namespace: 'ada', timestamp: 0 })
  await expect.element(page.getByRole('dialog')).toHaveTextContent('AAPL')
})

test('a form whose changes have been taken back closes without a question', async () => {
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  const frequency = dialog.getByRole('combobox', { name: 'Frequency' })
  // Changed and set back, as the webhook is below. A form that merely noted that something was
  // touched would ask before closing.
  await frequency.selectOptions('Every time')
  await frequency.selectOptions('Once')
  await dialog.getByText('Delivery').click()
  await dialog.getByRole('checkbox', { name: 'Webhook' }).click()
  await dialog.getByRole('checkbox', { name: 'Webhook' }).click()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  // A question would be a dialog as well, so this fails both when the editor stays open and when
  // something is asked.
  await expect.element(dialog).not.toBeInTheDocument()
})

test('each field of a card changes what its alert says', async () => {
  await button('New alert').click()
  const dialog = page.getByRole('dialog')
  const add = async (category: string, name: string) => {
    await dialog.getByRole('radio', { name: category }).click()
    await dialog.getByRole('button', { name: `Add ${name}` }).click()
  }
  // Exact names keep each call to one field, as several cards are open at once and their labels
  // differ only in part.
  const fill = (name: string, text: string) => dialog.getByRole('textbox', { name, exact: true }).fill(text)
  const choose = (name: string, option: string) =>
    dialog.getByRole('combobox', { name, exact: true }).selectOptions(option)
  await add('Indicator', 'Moving average (MA)')
  await choose('Condition 1 Trigger', 'Golden cross (fast above slow)')
  await fill('Condition 1 Fast period', '8')
  await fill('Condition 1 Slow period', '34')
  await add('Indicator', 'KDJ')
  await choose('Condition 2 Trigger', 'Custom')
  await fill('Condition 2 Period', '5')
  await choose('Condition 2 Line', 'J')
  await choose('Condition 2 Comparison', 'is below')
  await fill('Condition 2 Level', '-5')
  await add('Divergence', 'MACD divergence')
  // Exact, because "Hidden bullish" contains the same word. The click turns Bullish off and the
  // next one turns Hidden bearish on, which leaves the two bearish kinds in the expected sentence.
  await dialog.getByRole('checkbox', { name: 'Bullish', exact: true }).click()
  await dialog.getByRole('checkbox', { name: 'Hidden bearish' }).click()
  await add('Price', 'Down on the day by')
  await fill('Condition 4 Change (%)', '3')
  // Chosen once for the whole form, yet all three indicator alerts are expected to carry it.
  await choose('Timeframe', '4 h')
  await dialog.getByRole('button', { name: 'Create 4 alerts' }).click()
  // Newest first, so the order is the reverse of the one in which the cards were added. The typed
  // hyphen of "-5" comes back as a true minus sign.
  await expect
    .poll(rows)
    .toEqual([
      expect.stringContaining('Down 3% on the day'),
      expect.stringContaining('4 h · MACD bearish divergence or hidden bearish divergence'),
      expect.stringContaining('4 h · KDJ J is below −5'),
      expect.stringContaining('4 h · MA8/MA34 golden cross'),
    ])
})
