import { notifyAlert } from '#features/alerts/delivery/notifyAlert.ts'
import { readFill } from '#features/alerts/list/hitTexts.ts'
import { prefetchInstrumentLookups } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { cloudRuleToAlert } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, scalarText } from '#packages/core/records/readFields.ts'
import { ruleVersionOfHit, type AlertFill } from '#packages/core/wire/alerts.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { findAlert, useAlertStore } from './AlertStore.ts'
import { cloudAlertSync } from './CloudAlertSync.ts'

interface Trigger {
  alertId: string
  price: number
  triggeredAt?: number
  fill: AlertFill
  triggerEventId?: string
  message?: string
}

const log = createLogger('CloudAlertSync')

/** Takes any payload of the events stream. A hit is recorded and announced, and the rules are read again. */
export function ingestAlertBusinessEvent(payload: unknown): void {
  const { event, price, timestamp, ...fields } = fieldsOf(payload)
  const text = (name: string) => scalarText(fields[name]) || undefined
  const [alertId, symbol] = [text('alertId'), text('symbol')]
  if (event === 'alert_delivery_stopped') return cloudAlertSync.requestRuleRefreshAfterTrigger()
  if (event !== 'alert_triggered' || !alertId || !symbol || !isFiniteNumber(price)) return

  const rule = findAlert(alertId)
  const trigger = {
    alertId,
    price,
    triggeredAt: isFiniteNumber(timestamp) ? timestamp : undefined,
    fill: readFill(fields),
    triggerEventId: text('triggerEventId'),
    message: text('message'),
  }
  useAlertStore.getState().ingestExternalTrigger({
    triggerEventId: trigger.triggerEventId,
    alertId: rule?.id ?? alertId,
    code: symbol,
    name: text('alertName'),
    type: text('type'),
    currentValue: price,
    triggeredAt: trigger.triggeredAt,
  })
  const isNewerVersion = ruleVersionOfHit(trigger.triggerEventId ?? '') > (rule?.ruleVersion ?? 1)
  const told = rule && !isNewerVersion ? announce(rule, trigger) : notifyTriggerAfterRuleLookup(trigger)
  told.catch((error) => log.warn('命中补弹窗失败:', error))
  cloudAlertSync.requestRuleRefreshAfterTrigger()
}

/** The rule was made or edited on another device, or hit before the answer to its upload arrived. */
async function notifyTriggerAfterRuleLookup(trigger: Trigger): Promise<void> {
  const userId = currentUserId()
  // When the lookup fails, an older version of the rule still says more than silence.
  const rules = (await cloudAlertSync.lookupRulesForUnknownTrigger()) ?? []
  if (userId !== currentUserId()) return
  const found = rules.find(({ id, clientId }) => id === trigger.alertId || clientId === trigger.alertId)
  const rule = findAlert(found?.clientId ?? trigger.alertId) ?? (found && cloudRuleToAlert(found))
  if (rule) await announce(rule, trigger)
}

async function announce(alert: Alert, trigger: Trigger): Promise<void> {
  // The text is worded once, and an instrument's name and decimals come from the catalogue.
  await prefetchInstrumentLookups([alert.code])
  const { price: currentValue, message: body, triggeredAt, fill, triggerEventId } = trigger
  await notifyAlert({ alert, currentValue, body, triggeredAt, fill, triggerEventId, notificationSource: 'cloud' })
}
