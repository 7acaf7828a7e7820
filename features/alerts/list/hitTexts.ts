// How a hit reads in a toast, a notice and the history. The service sends only facts, since it knows no language.
import { t } from '#app/i18n/i18n.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { instrumentLabel, priceDecimalsOf, stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { findAlert } from '#features/alerts/rules/AlertStore.ts'
import { isInstrumentName } from '#market-data/instruments/instrumentNames.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { cloudAlertType } from '#packages/core/alerts/cloudAlertPayload.ts'
import { instrumentTitle } from '#packages/core/instruments/instrumentTitle.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { ruleVersionOfHit } from '#packages/core/wire/alerts.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'
import { alertSentence, levelText, quoteConditionsOf } from './ruleTexts.ts'

const DIRECTION_TEXTS = {
  above: 'platformUi.alerts.notifier.condAbove',
  below: 'platformUi.alerts.notifier.condBelow',
  cross: 'platformUi.alerts.notifier.condCross',
}
/** The keys that the service sends in place of a text. */
const SERVICE_TEXT_KEY = /^(?:platformUi\.alerts|panelExtras\.alertCloud)\.[\w.]+$/

/** A rule's own message is the body, so then the title has to say which instrument it is about. */
export function notificationTitleOf(alert: Alert): string {
  return alert.message ? instrumentLabel(stockOfCode(alert.code)) : t('platformUi.alerts.notifier.title')
}

export function formatAlertNotificationBody(alert: Alert, currentValue: number): string {
  return trimmedText(alert.message) || describeHit(alert, currentValue)
}

export function alertNoticeText({ metadata }: AppNotification): string {
  const { event, alertId, alertType, symbol, currentValue, triggerEventId } = metadata ?? {}
  if (event === 'alert_delivery_stopped') return t('panelExtras.alertCloud.deliveryFailure.stoppedNotice')
  if (!isFiniteNumber(currentValue)) return ''
  const alert = findAlert(trimmedText(alertId))
  // A rule that was edited since would lend the hit conditions that it never met.
  if (alert && alert.ruleVersion === ruleVersionOfHit(trimmedText(triggerEventId)))
    return describeHit(alert, currentValue)
  const code = trimmedText(symbol)
  return `${code} · ${readingText(trimmedText(alertType), code, currentValue)}`
}

/** What a notice calls the rule that it is about. */
export function alertNoticeName({ metadata }: AppNotification): string {
  const [code, name] = [trimmedText(metadata?.['symbol']), trimmedText(metadata?.['alertName'])]
  return code ? ruleNameOf({ code, name }) : name
}

/** `type` is the rule's type at the service. An indicator's line keeps more digits than a price may have. */
export function readingText(type: string, code: string, value: number): string {
  if (type.startsWith('change_')) return formatChartPercent(value)
  if (type.startsWith('volume_')) return levelText(value)
  const decimals = priceDecimalsOf(stockOfCode(code))
  return value.toFixed(type === 'indicator' ? Math.max(2, decimals) : decimals).replace('-', '−')
}

/** Takes a failure or a note as the service gives it: a key of one of our texts, or somebody else's own words. */
export function serviceText(message: string): string {
  return SERVICE_TEXT_KEY.test(message) ? t(message) : message
}

/** A rule bears its instrument's name, as the record has it, unless whoever made the rule gave it another. */
export function ruleNameOf({ code, name, message }: Pick<Alert, 'code' | 'name' | 'message'>): string {
  const stock = stockOfCode(code)
  const isOfInstrument =
    message || !name || [code, instrumentTitle(stock).title].includes(name) || isInstrumentName(name, stock)
  return isOfInstrument ? instrumentLabel(stock) : name
}

function describeHit(alert: Alert, currentValue: number): string {
  const type = cloudAlertType(alert)
  const value = readingText(type, alert.code, currentValue)
  const name = ruleNameOf(alert)
  if (!type.startsWith('price_') || quoteConditionsOf(alert).length > 1) {
    return t('platformUi.alerts.notifier.bodyOfRule', { name, rule: alertSentence(alert, t), value })
  }
  const condition = t(DIRECTION_TEXTS[alert.condition ?? 'cross'])
  return t('platformUi.alerts.notifier.body', { name, value, condition, threshold: levelText(alert.value) })
}
