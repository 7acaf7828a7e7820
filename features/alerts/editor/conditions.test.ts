/*
 * Checks the alert editor from the cards a user picks to the rule that the service runs and the
 * sentence that the list shows. Small builders turn an indicator and a preset id, or a bare price
 * or change, into card contents, and alertOf turns such cards into an alert through the editor's
 * own input builder. The tests then send these alerts through the cloud payload, the draft, the
 * validation and the texts, and compare what comes out.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { ALERT_ROW } from '#features/alerts/chartMenuRow.ts'
import { formatAlertNotificationBody } from '#features/alerts/list/hitTexts.ts'
import { alertSentence } from '#features/alerts/list/ruleTexts.ts'
import { findAlert } from '#features/alerts/rules/AlertStore.ts'
import { mergeCloudRules } from '#features/alerts/rules/mergeCloudRules.ts'
import { newAlert } from '#features/alerts/rules/normalizeAlert.ts'
import { openAlerts } from '#local-services/operations/alerts/alerts.testing.ts'
import { ALERT_INDICATORS, type AlertIndicator } from '#packages/core/alerts/alertIndicators.ts'
import { buildCloudAlertPayload } from '#packages/core/alerts/cloudAlertPayload.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { takeAlertPrefill } from '#state/alerts/alertPrefill.ts'
import { expiryOf, openDraft, saveDraft, type AlertDraft } from './alertDraft.ts'
import { buildAlertInputFromPicks } from './alertInput.ts'
import { buildCatalog, contentsOfAlert, priceEntry, toPick } from './catalog.ts'
import {
  validateAlertPick,
  validateAlertPicks,
  withPeriod,
  type PickContent,
  type ValueConditionForm,
} from './conditionForms.ts'
import {
  ALERT_CONDITION_PRESETS,
  applyConditionPreset,
  CUSTOM_PRESET_ID,
  matchConditionPreset,
  newCrossCondition,
} from './conditionPresets.ts'

/**
 * Starts from a MACD cross, so for an indicator without that pair only the id 'c' carries over and
 * the form shows the preset's own values.
 */
const formOf = (indicator: AlertIndicator, presetId: string) =>
  applyConditionPreset(newCrossCondition('c', 'macd_dif_dea'), indicator, presetId)
/**
 * The fields in `more` are spread last and so replace what the preset set, which lets a test break
 * a single field.
 */
const card = (indicator: AlertIndicator, presetId: string, more = {}): PickContent => ({
  type: 'indicator',
  condition: { ...formOf(indicator, presetId), ...more },
})
const price = (value: string): PickContent => ({ type: 'price', operator: 'crossing_down', value })
const change = (value: string): PickContent => ({ type: 'change', direction: 'below', value })
const alertOf = (cards: PickContent[], code = 'BTC/USDT') =>
  newAlert({ code, ...buildAlertInputFromPicks(cards, '1h', 'every_time') })
/**
 * Pairs the indicator with the id, because an id such as 'golden' occurs under MACD, KDJ and MA
 * alike.
 */
const PRESETS = ALERT_INDICATORS.flatMap((indicator) =>
  ALERT_CONDITION_PRESETS[indicator].map(({ id }) => [indicator, id] as const),
)

// Several tests compare whole English sentences, so the language is set before each one.
beforeEach(() => speak('en'))

test('every preset and card runs at the service, comes back as it went, and opens again in the editor', async () => {
  const catalog = buildCatalog(t, '1000').map(({ create }) => create())
  // One alert for each preset and each catalog card, then combinations of two and three. The
  // change card is given a 3 in place of the value it was created with.
  const alerts = [
    ...PRESETS.map(([indicator, id]) => [card(indicator, id)]),
    ...catalog.map((pick) => [pick.type === 'change' ? { ...pick, value: '3' } : pick]),
    [price('1'), price('2')],
    [price('1'), change('3')],
    [card('MA', 'golden'), card('RSI', 'rsiAbove50'), card('BOLL', 'priceAboveUpper')],
  ].map((cards) => alertOf(cards))
  const service = await openAlerts()
  const payloads = alerts.map(buildCloudAlertPayload)
  // The rules go to the service first and are read back last, because the check that follows looks
  // at the evaluation status they carry by then.
  await service.sync(payloads)
  await service.jumpTo(service.services.clock.now())
  const rules = await service.rules()
  // Keeping the failing rules, not just counting them, makes a failed run print the strategy and
  // the service's message.
  const notRunning = rules.filter(
    ({ lastEvaluationStatus: status }) => status !== 'matched' && status !== 'ready_unmatched',
  )
  expect(
    notRunning.map((rule) => [rule.ruleSnapshot?.legacy?.params?.['strategyId'], rule.lastEvaluationMessage]),
  ).toEqual([])

  // Nothing is held locally and no edit or deletion is pending, so whatever is in `back` was
  // rebuilt from the service's rules alone.
  const back = mergeCloudRules([], rules, { editedIds: new Set(), deletedIds: new Set() })
  expect(back.map(buildCloudAlertPayload)).toEqual(payloads.map((payload) => ({ ...payload, ruleVersion: 1 })))
  // Takes each alert apart into cards and builds it anew as the editor would. Only the params are
  // compared, since newAlert makes another alert of them.
  const reopened = back.map((alert) => buildCloudAlertPayload(alertOf(contentsOfAlert(alert)!))!.params)
  expect(reopened).toEqual(payloads.map((payload) => payload!.params))
})

test('the last day of an alert is the same when it is edited again, and belongs to it whole', () => {
  const expiresAt = expiryOf({ lastDay: '2030-01-31' })
  // 16:00 UTC is midnight at UTC+8, so the alert lasts to the very end of 31 January there.
  expect(new Date(expiresAt!).toISOString()).toBe('2030-01-31T16:00:00.000Z')
  expect(openDraft({ alert: { ...alertOf([price('1')]), expiresAt } })!.lastDay).toBe('2030-01-31')
})

test('each card becomes an alert of its own, and a new level leaves everything else of one as it was', () => {
  const notificationSettings = alertOf([price('1')]).notificationSettings
  const save = (draft: AlertDraft, opened: AlertDraft) =>
    saveDraft({ draft, opened, notificationSettings, hasNewChannels: false })
  const begun = openDraft({ prefill: { code: 'BTC/USDT' } })!
  const choices = { frequency: 'every_time', cooldownMs: 300_000, lastDay: '2030-01-31', message: 'Sell half' } as const
  const ids = save({ ...begun, ...choices, picks: [price('1'), change('3')].map((card) => toPick(card, t)) }, begun)
  // Reads the store again at each call, so the final comparison sees what was saved and not the
  // drafts held here.
  const open = () => ids.map((id) => openDraft({ alert: findAlert(id)! })!)
  const [first] = open()
  // Only the first of the two alerts is saved again, with its price going from 1 to 2. The second
  // must still hold its change of 3.
  save({ ...first!, picks: [toPick(price('2'), t)] }, first!)
  expect(open()).toMatchObject([
    { ...choices, picks: [price('2')] },
    { ...choices, picks: [change('3')] },
  ])
})

test('an alert that is begun on the chart opens with the instrument and the price under the pointer', () => {
  const symbol = { code: 'BTC/USDT', name: 'Bitcoin', market: 'CRYPTO', type: 'crypto' }
  const chart = { session: { symbol, marketAuthority: null } } as HostedChart
  adoptCredentials('ada', 'token')
  // Credentials live in memory beyond this test, so they are cleared for the tests that follow.
  onTestFinished(clearInMemoryCredentials)
  // The menu row hands over nothing directly: it leaves a prefill in shared state, which
  // takeAlertPrefill picks up next. The pointer's 65432.10987 arrives as '65432.11'.
  ALERT_ROW.run!({ chart, manager: undefined, barTime: undefined, price: 65_432.10987 })
  const { stock, picks } = openDraft({ prefill: takeAlertPrefill()! })!
  expect({ code: stock.code, picks }).toMatchObject({ code: 'BTC/USDT', picks: [{ type: 'price', value: '65432.11' }] })
})

test('a preset is recognised again, keeps the period, and gives way to a custom level', () => {
  expect(PRESETS.map(([indicator, id]) => matchConditionPreset(formOf(indicator, id)))).toEqual(
    PRESETS.map(([, id]) => id),
  )
  // withPeriod moves the line along with the period, here to 'rsi30', which is what the next check
  // expects to find kept.
  const rsi = withPeriod(formOf('RSI', 'rsiOverbought') as ValueConditionForm, '30')
  expect(applyConditionPreset(rsi, 'RSI', 'rsiBelow50')).toMatchObject({ period: '30', line: 'rsi30', threshold: '50' })
  // Full-width digits are read as 80, so the threshold still counts as the preset's.
  expect(matchConditionPreset({ ...rsi, threshold: '８０' })).toBe('rsiOverbought')
  expect(applyConditionPreset(rsi, 'RSI', CUSTOM_PRESET_ID)).toEqual({ ...rsi, threshold: '' })
})

// Some rows mark a limit: a change of 10,000 passes and 10000.5 doesn't. In the last row a fast
// period of 20 meets the slow one left blank, which stands for 20 as well, so the pair is refused.
test.each<[PickContent, string | undefined]>([
  [price(' '), 'price_required'],
  [price('0'), 'price_invalid'],
  [price('Infinity'), 'price_invalid'],
  [change('10,000'), undefined],
  [price('１２００'), undefined],
  [card('RSI', 'rsiAbove50', { threshold: '−1,5' }), 'threshold_invalid'],
  [change('10000.5'), 'change_invalid'],
  [card('RSI', 'rsiAbove50', { period: '1e9' }), 'period_invalid'],
  [card('RSI', 'rsiAbove50', { threshold: 'x' }), 'threshold_invalid'],
  [card('MA', 'golden', { fastPeriod: '20' }), 'cross_periods_invalid'],
])('%j has the issue %s', (pick, issue) => {
  expect(validateAlertPick(pick)).toBe(issue)
})

test('only up to five sound cards of one kind combine, or of those that the alert had', () => {
  const picksOf = (cards: PickContent[]) => cards.map((content) => toPick(content, t))
  const check = (...cards: PickContent[]) => validateAlertPicks('combined', picksOf(cards))
  expect(check(price('1'), change('1'))).toEqual({ issue: 'combined_mixed' })
  const saved = picksOf([price('1'), change('1')])
  // The third argument holds the picks that the alert had when it was opened. A mix that is there
  // already may stay, but the price and RSI below are a new mix and are refused.
  expect(validateAlertPicks('combined', saved, saved)).toBeUndefined()
  const added = picksOf([price('1'), card('RSI', 'rsiAbove50')])
  expect(validateAlertPicks('combined', added, saved)).toEqual({ issue: 'combined_mixed' })
  expect(check(...Array<PickContent>(6).fill(price('1')))).toEqual({ issue: 'combined_too_many' })
  // The index counts from 0, so 1 points at the second card, whose change is blank.
  expect(check(price('1'), change(''))).toMatchObject({ issue: 'change_required', index: 1 })
})

// The first row guards against exponents, since plain String(0.00000002) gives '2e-8'. Only the
// indicator rows begin with the period of the bars.
test.each<[PickContent[], string]>([
  [[price('0.00000002'), price('5')], 'Price falls to 0.00000002 and Price falls to 5'],
  [[change('3')], 'Down 3% on the day'],
  [[card('MA', 'golden')], '1 h · MA5/MA20 golden cross'],
  [[card('WR', 'wrOversold'), card('MACD', 'redBars')], '1 h · WR falls to −80 and MACD histogram rises to 0'],
  [[card('BOLL', 'priceAboveUpper')], '1 h · Close rises to BOLL upper band'],
])('a rule reads as one sentence: %#', (cards, sentence) => {
  expect(alertSentence(alertOf(cards), t)).toBe(sentence)
})

test("prices keep their instrument's decimals", () => {
  // Trailing zeros are dropped, so 1200 at two decimals stays '1200', and a price of 0 leaves the
  // field blank.
  expect([priceEntry(0.00002, 8), priceEntry(1200, 2), priceEntry(1200, 0), priceEntry(0, 2)]).toEqual([
    '0.00002',
    '1200',
    '1200',
    '',
  ])
  // At two decimals the level and the price reached would both read 1.07; five keep them apart.
  expect(formatAlertNotificationBody(alertOf([price('1.07425')], 'EUR/USD'), 1.07421)).toBe(
    'EUR/USD fell to 1.07425, at 1.07421',
  )
})
