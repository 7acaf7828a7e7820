// How a hit reads in a toast, a notice and the history. The service sends only facts, since it knows no language.
import { t } from '#app/i18n/i18n.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { formatIndicatorValue } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { instrumentLabel, priceDecimalsOf, stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { findAlert } from '#features/alerts/rules/AlertStore.ts'
import { isInstrumentName } from '#market-data/instruments/instrumentNames.ts'
import { STRATEGY_TRIGGER_SOURCES, type Alert } from '#packages/core/alerts/Alert.ts'
import { cloudAlertType } from '#packages/core/alerts/cloudAlertPayload.ts'
import { indicatorAlertSpecs } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { instrumentTitle } from '#packages/core/instruments/instrumentTitle.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf, type Fields } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { ruleVersionOfHit, type AlertFill } from '#packages/core/wire/alerts.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'
import { alertSentence, levelText, quoteConditionsOf } from './ruleTexts.ts'

const DIRECTION_TEXTS = {
  above: 'platformUi.alerts.notifier.condAbove',
  below: 'platformUi.alerts.notifier.condBelow',
  cross: 'platformUi.alerts.notifier.condCross',
}
const TRADE_DIRECTIONS = ['long', 'short'] as const
/** The keys that the service sends in place of a text. */
const SERVICE_TEXT_KEY = /^(?:platformUi\.alerts|panelExtras\.alertCloud)\.[\w.]+$/

/** It ends with the hit's time, since a hit can be told hours later, as when a laptop has slept. */
export function notificationTitleOf(alert: Alert, triggeredAt: number, fill: AlertFill = {}): string {
  // A rule's own message is the body, so then the title has to say what has happened, and to which instrument.
  const parts = alert.message
    ? [instrumentLabel(stockOfCode(alert.code)), fillText(fill)]
    : [t('platformUi.alerts.notifier.title')]
  return [...parts, formatShortDateTime(triggeredAt, { autoDay: true })].filter(Boolean).join(' · ')
}

export function formatAlertNotificationBody(alert: Alert, currentValue: number, fill: AlertFill = {}): string {
  return trimmedText(alert.message) || describeHit(alert, currentValue, fill)
}

/** Undefined unless a strategy has traded, and for its older hits, which do not say what it did. */
export function fillText({ source, direction }: AlertFill): string | undefined {
  return source && direction && t(`platformUi.alerts.notifier.fill.${source}.${direction}`)
}

/** Takes the fields of an event or of a notice. */
export function readFill({ source, direction }: Fields): AlertFill {
  const isFill = isOneOf(source, STRATEGY_TRIGGER_SOURCES) && isOneOf(direction, TRADE_DIRECTIONS)
  return isFill ? { source, direction } : {}
}

export function alertNoticeText({ metadata }: AppNotification): string {
  const { event, alertId, alertType, symbol, currentValue, triggerEventId } = metadata ?? {}
  if (event === 'alert_delivery_stopped') return t('panelExtras.alertCloud.deliveryFailure.stoppedNotice')
  if (!isFiniteNumber(currentValue)) return ''
  const alert = findAlert(trimmedText(alertId))
  // A rule that was edited since would lend the hit conditions that it never met.
  const fill = readFill(metadata ?? {})
  if (alert && alert.ruleVersion === ruleVersionOfHit(trimmedText(triggerEventId)))
    return describeHit(alert, currentValue, fill)
  const code = trimmedText(symbol)
  const reading = readingText(trimmedText(alertType), code, currentValue)
  return [code, fillText(fill), reading].filter(Boolean).join(' · ')
}

/** What a notice calls the rule that it is about. */
export function alertNoticeName({ metadata }: AppNotification): string {
  const [code, name] = [trimmedText(metadata?.['symbol']), trimmedText(metadata?.['alertName'])]
  return code ? ruleNameOf({ code, name }) : name
}

/**
 * `type` is the rule's type at the service. The rule itself, where it is still as it was at the hit, tells which indicator
 * was read: each has the decimals that the chart's legend gives it.
 */
export function readingText(type: string, code: string, value: number, rule?: Alert): string {
  if (type.startsWith('change_')) return formatChartPercent(value)
  if (type.startsWith('volume_')) return levelText(value)
  const priceDecimals = priceDecimalsOf(stockOfCode(code))
  const indicator = type === 'indicator' && rule && readIndicatorOf(rule)
  if (indicator) return formatIndicatorValue(indicator, value, { priceDecimals })
  return value.toFixed(type === 'indicator' ? Math.max(2, priceDecimals) : priceDecimals).replace('-', '−')
}

/** A hit reports the reading of the first condition that held. Undefined when that is a price, or can't be known. */
function readIndicatorOf(rule: Alert): string | undefined {
  const [first, ...others] = indicatorAlertSpecs(rule) ?? []
  const isCertain = others.length === 0 || rule.logicOperator === 'AND'
  return isCertain && !first?.subject ? first?.indicator.indicator : undefined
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

function describeHit(alert: Alert, currentValue: number, fill: AlertFill): string {
  const type = cloudAlertType(alert)
  const value = readingText(type, alert.code, currentValue, alert)
  const name = ruleNameOf(alert)
  if (!type.startsWith('price_') || quoteConditionsOf(alert).length > 1) {
    return t('platformUi.alerts.notifier.bodyOfRule', { name, rule: alertSentence(alert, t, fillText(fill)), value })
  }
  const condition = t(DIRECTION_TEXTS[alert.condition ?? 'cross'])
  return t('platformUi.alerts.notifier.body', { name, value, condition, threshold: levelText(alert.value) })
}
