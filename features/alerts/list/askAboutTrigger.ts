// Questions about a hit, from the history of the alerts and from a notice.
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { buildAlertMention, instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { alertObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { findAlert } from '#features/alerts/rules/AlertStore.ts'
import { cloudAlertType } from '#packages/core/alerts/cloudAlertPayload.ts'
import { clipEntryText, normalizeEntryInstrumentId, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AlertFill, CloudAlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'
import { fillText, readFill, readingText, ruleNameOf } from './hitTexts.ts'
import { alertKindText, alertSentence } from './ruleTexts.ts'

/**
 * Limits handed to `clipEntryText` when the entry data is built. The texts of the question itself
 * don't pass through them.
 */
const LENGTHS = { alertId: 100, name: 40, code: 24, type: 24, operator: 16 }

/** What a question about a hit tells of it. */
export interface AlertTriggerAskContext {
  cloudAlertId?: string
  alertName: string
  symbolCode: string
  time: string
  condition: string
  reading: string
  /**
   * The unformatted facts behind the texts above, for the entry data. `threshold` is absent when
   * no rule of the hit's kind is at hand, and `triggerPrice` when the reading isn't a price.
   */
  raw: { alertType: string; operator: string; threshold?: number; triggeredAtMs: number; triggerPrice?: number }
}

type Hit = AlertFill & Pick<CloudAlertTriggerEvent, 'alertId' | 'symbol' | 'alertType' | 'currentValue' | 'triggeredAt'>

/** Undefined for a notice that doesn't tell enough of its hit. */
export function alertTriggerFromNotification(notice: AppNotification): AlertTriggerAskContext | undefined {
  const { alertId, symbol, alertType, currentValue, alertName } = notice.metadata ?? {}
  // A missing `alertId` or `alertType` is let through here, because `alertTriggerFromHit` can take
  // the type from the stored rule. Without an instrument or a finite reading there would be
  // nothing to ask about.
  if (notice.type !== 'alert' || !trimmedText(symbol) || !isFiniteNumber(currentValue)) return undefined
  const texts = { alertId: trimmedText(alertId), symbol: trimmedText(symbol), alertType: trimmedText(alertType) }
  const hit = { ...texts, ...readFill(notice.metadata ?? {}), currentValue, triggeredAt: notice.createdAt }
  return alertTriggerFromHit(hit, trimmedText(alertName))
}

/**
 * `name` counts only while the rule isn't in the store: a stored rule goes by its own present
 * name, even if it has changed its kind.
 */
export function alertTriggerFromHit(hit: Hit, name = ''): AlertTriggerAskContext | undefined {
  const { alertId, symbol, currentValue, triggeredAt } = hit
  const alert = findAlert(alertId)
  // `||` lets an empty type, as a notice may give, fall back to the stored rule's type as well.
  const type = hit.alertType || (alert && cloudAlertType(alert))
  // `Date.parse` gives NaN for a text that is no date. The test below turns away undefined, NaN
  // and 0 alike.
  const triggeredAtMs = normalizeEntryTimeMs(Date.parse(triggeredAt))
  if (!type || !triggeredAtMs) return undefined
  // A rule that has changed its kind since says nothing about this hit.
  const rule = alert && cloudAlertType(alert) === type ? alert : undefined
  // Without a fitting rule the texts rest on the hit alone: a strategy's fill if there is one,
  // else the name of the kind. The operator is then the last part of the type, so `price_above`
  // gives `above`, while `indicator`, having no underscore, stays whole.
  return withoutUndefined({
    cloudAlertId: alertId || undefined,
    alertName: ruleNameOf(alert ?? { code: symbol, name }),
    symbolCode: symbol,
    time: formatShortDateTime(triggeredAt, { autoYear: true }),
    condition: rule ? alertSentence(rule, t, fillText(hit)) : (fillText(hit) ?? alertKindText(type, t)),
    reading: readingText(type, symbol, currentValue, rule),
    raw: withoutUndefined({
      alertType: type,
      operator: rule?.operator ?? rule?.condition ?? type.split('_').at(-1)!,
      threshold: rule?.value,
      triggeredAtMs,
      triggerPrice: type.startsWith('price') ? currentValue : undefined,
    }),
  })
}

/** Returns whether the question was handed on. */
export function askAiAboutAlertTrigger(context: AlertTriggerAskContext, onDone?: () => void): boolean {
  const { cloudAlertId, alertName, symbolCode, time, condition, reading, raw } = context
  const stock = stockOfCode(symbolCode)
  const asked = instrumentMentionFor(stock)
  const symbol = asked?.label ?? plainMentionLabel(symbolCode)
  // Nothing has been opened at this point, so `onDone` isn't called either.
  if (!symbol || !time) return false
  // Two mentions of one name could not be told apart.
  const isNamedLikeSymbol = plainMentionLabel(alertName) === symbol
  // Where the label is "Gold" and the code "XAU", an alert that is also named "Gold" is mentioned
  // as "Gold · XAU".
  const mention = buildAlertMention({
    cloudAlertId,
    name: isNamedLikeSymbol ? `${alertName} · ${symbolCode}` : alertName,
  })
  // The mention's own name goes into both the question and the data, so that they speak of the
  // alert alike.
  const alert = mention?.name || plainMentionLabel(alertName) || symbol
  // `data` can be undefined, when one of its required texts is empty. The question is opened all
  // the same, with its texts and mentions.
  openAskAi({
    scene: 'alert.triggered',
    values: { alert, time, symbol, condition, reading },
    mentions: [...(mention ? [mention] : []), ...(asked?.mentions ?? [])],
    data: alertTriggerEntryData({
      ...raw,
      alertId: cloudAlertId,
      name: alert,
      instrumentId: stock.instrumentId,
      symbolCode,
    }),
    object: alertObjectKey({ cloudAlertId }),
    onDone,
  })
  return true
}

function alertTriggerEntryData(
  facts: AlertTriggerAskContext['raw'] & {
    alertId?: string
    name: string
    instrumentId?: string
    symbolCode: string
  },
): EntryData | undefined {
  const { threshold: value, triggeredAtMs, triggerPrice } = facts
  const [name, code] = [clipEntryText(facts.name, LENGTHS.name), clipEntryText(facts.symbolCode, LENGTHS.code)]
  const type = clipEntryText(facts.alertType, LENGTHS.type)
  const operator = clipEntryText(facts.operator, LENGTHS.operator)
  // These four texts are required. The ids, the threshold and the price may be missing, and their
  // keys are then dropped below.
  if (!name || !code || !type || !operator) return undefined
  return withoutUndefined({
    kind: 'alert_trigger' as const,
    alertId: clipEntryText(facts.alertId, LENGTHS.alertId) || undefined,
    name,
    instrumentId: normalizeEntryInstrumentId(facts.instrumentId),
    symbol: { code },
    condition: withoutUndefined({ type, operator, value }),
    triggeredAtMs,
    triggerPrice,
  })
}
