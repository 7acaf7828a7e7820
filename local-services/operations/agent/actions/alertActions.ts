/*
 * Carries out what the agent has proposed about a user's alert rules, and takes it back. Both
 * actions open a RuleBook for the owner, look at the stored rule and write through the book. What
 * execute returns is merged into the action by executeServiceAction, and undo reads it from there:
 * the id of a created rule, or the version and earlier state of each changed one. A rule that was
 * changed in the meantime raises a conflict instead of being overwritten.
 */
import { RuleBook } from '#local-services/operations/alerts/RuleBook.ts'
import {
  countLivingRules,
  findVersion,
  hasFired,
  RULE,
  type StoredRule,
} from '#local-services/operations/alerts/storedAlerts.ts'
import { readContent } from '#local-services/operations/alerts/storeUpload.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import type { AlertChangeItem, AlertChannel, AlertProposal } from '#packages/core/agent/actions/memberActions.ts'
import {
  DEFAULT_ALERT_VOLUME,
  DEFAULT_COOLDOWN_MS,
  DEFAULT_NOTIFICATION_SETTINGS,
  directionOf,
  type Alert,
  type AlertNotificationSettings,
} from '#packages/core/alerts/Alert.ts'
import { buildCloudAlertPayload } from '#packages/core/alerts/cloudAlertPayload.ts'
import { indicatorAlertFields } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { MAX_ALERTS_OF_ACCOUNT, type AlertRuleContent } from '#packages/core/wire/alerts.ts'
import { conflict, type ServiceAction } from './ServiceAction.ts'

const FIRST_VERSION = 1

export const createPriceAlert: ServiceAction = {
  execute({ id, alertProposal }, { operations, owner }) {
    const book = new RuleBook(operations, owner)
    // Counted before the new rule is written, so equality already refuses: an account that holds
    // MAX_ALERTS_OF_ACCOUNT living rules has no room for one more.
    if (countLivingRules(operations.database, owner) >= MAX_ALERTS_OF_ACCOUNT) throw conflict('alert_limit')
    // The id of the action makes it the same rule, however often it is asked for.
    const alert = toAlert(id, alertProposal!, deliveryOf(book.docs), operations.now())
    const content = readContent({ ...buildCloudAlertPayload(alert) })
    return { objectIds: [book.create(alert.id, content, 'running').id] }
  },
  // Quiet when the rule is already gone, as nothing is left to take back. A rule revised since its
  // creation has a higher version and is kept, with a conflict, so that the later edit is not
  // lost.
  undo({ objectIds: [ruleId] = [] }, { operations, owner }) {
    const book = new RuleBook(operations, owner)
    const rule = findRule(book.docs, ruleId!)
    if (!rule) return
    if (rule.version !== FIRST_VERSION) throw conflict('target_changed')
    book.remove(rule)
  },
}

/** The same record that the editor of the alerts panel makes, so that the panel can edit it later. */
function toAlert(
  id: string,
  proposal: AlertProposal,
  notificationSettings: AlertNotificationSettings,
  createdAt: number,
): Alert {
  const { symbol, name, frequency } = proposal
  // The defaults for type and conditions stand before the spread so that the proposal's own fields
  // win. repeat and oneShot are opposites drawn from frequency: 'once' gives repeat false and
  // oneShot true.
  return {
    id,
    code: symbol,
    name,
    type: 'price_above',
    conditions: [],
    ...(proposal.indicator ? indicatorAlertFields(proposal) : priceAlertFields(proposal)),
    frequency,
    repeat: frequency !== 'once',
    oneShot: frequency === 'once',
    cooldownMs: DEFAULT_COOLDOWN_MS,
    enabled: true,
    triggered: false,
    triggerCount: 0,
    createdAt,
    soundSettings: { volume: DEFAULT_ALERT_VOLUME },
    notificationSettings,
  }
}

function priceAlertFields({
  condition: type,
  operator,
  price: value,
}: Extract<AlertProposal, { price: number }>): Partial<Alert> & Pick<Alert, 'value' | 'logicOperator'> {
  return {
    type,
    value,
    operator,
    condition: directionOf(operator),
    serverConditions: [{ id: 'primary-price', type, value, operator, enabled: true }],
    logicOperator: 'AND',
    alertSource: 'price',
  }
}

/** Where the user has alerts sent, as the settings of the alerts panel hold it. Email is left out while none is sent. */
function deliveryOf(docs: Documents): AlertNotificationSettings {
  const { state } = fieldsOf(readSyncedValue(docs, 'alert-channel-config-storage'))
  const stored = fieldsOf(state)
  const webhookUrl = trimmedText(stored['webhookUrl'])
  // The defaults come first and are then overridden. The webhook counts as enabled only with a
  // stored true and an address: true beside an empty address gives false.
  return {
    ...DEFAULT_NOTIFICATION_SETTINGS,
    desktopNotification: true,
    emailAddress: trimmedText(stored['emailAddress']),
    webhookEnabled: stored['webhookEnabled'] === true && webhookUrl !== '',
    webhookUrl,
    webhookSecret: trimmedText(stored['webhookSecret']),
  }
}

/** Only the names of the channels. Their addresses are nobody else's business, and a language model may read this. */
export function alertChannelsOf(docs: Documents): AlertChannel[] {
  return deliveryOf(docs).webhookEnabled ? ['webhook'] : []
}

export const alertChange: ServiceAction = {
  execute({ alertChange: change }, { operations, owner }) {
    const book = new RuleBook(operations, owner)
    const { op, items } = change!
    // All rules are looked up and compared by version before the first write, so that one stale
    // item stops the change while the other rules are still untouched.
    const rules = items.map(({ alertId, version }) => {
      const rule = findRule(book.docs, alertId)
      if (!rule || rule.version !== version) throw conflict('target_changed')
      return rule
    })
    for (const [index, rule] of rules.entries()) {
      if (op === 'pause' || op === 'resume') book.setRun(rule, op === 'resume' ? 'running' : 'paused')
      else if (op === 'delete' || op === 'delete_by_symbol') book.remove(rule)
      else
        book.revise(
          rule,
          revisedContent(book.docs, rule, items[index]!),
          op === 'rename' ? undefined : 'runningIfFired',
        )
    }
    // Tells an undo which of them were running, and which had fired.
    const before = (rule: StoredRule) => ({ wasActive: isActive(rule), wasFired: hasFired(rule) })
    return { alertChange: { op, items: items.map((item, index) => ({ ...item, ...before(rules[index]!) })) } }
  },
  undo({ alertChange: change }, { operations, owner }) {
    const book = new RuleBook(operations, owner)
    const { op, items } = change!
    for (const item of items) {
      const { alertId, version, wasActive = false, wasFired = false } = item
      // wasActive is asked first, so a rule that was active and had also fired goes back to
      // running. With neither flag it goes back to paused.
      const runBefore = wasActive ? 'running' : wasFired ? 'fired' : 'paused'
      // Read straight from the store, because findRule hides deleted rules and a deletion could
      // then not be undone.
      const rule = book.docs.get<StoredRule>(RULE, alertId)?.body
      if (!rule) throw conflict('target_changed')
      const demand = (isAsLeft: boolean) => {
        if (!isAsLeft) throw conflict('target_changed')
      }
      if (op === 'delete' || op === 'delete_by_symbol') {
        demand(rule.status === 'deleted')
        book.revive(rule, runBefore)
      } else if (op === 'pause' || op === 'resume') {
        // The version has to be the same as before, since a pause or a resume does not raise it.
        // What this action paused must still be inactive, and what it resumed still active.
        demand(rule.version === version && rule.status !== 'deleted' && isActive(rule) === (op === 'resume'))
        book.setRun(rule, runBefore)
      } else {
        // A revision raises the version by one: a rule changed at version 3 has to stand at 4 now.
        // The content of version 3 is then written as a further revision.
        demand(rule.version === version + 1 && rule.status !== 'deleted')
        book.revise(rule, contentOfVersion(book.docs, alertId, version), runBefore)
      }
    }
  },
}

function revisedContent(docs: Documents, rule: StoredRule, item: AlertChangeItem): AlertRuleContent {
  const { toName, toFrequency, toCondition, snapshotVersion } = item
  const { content } = rule
  if (snapshotVersion !== undefined) return contentOfVersion(docs, rule.id, snapshotVersion)
  // A rule with a message is known by it.
  if (toName !== undefined) return { ...content, name: toName, ...(content.message && { message: toName }) }
  const { params } = content
  if (toFrequency !== undefined) {
    const [repeat, oneShot] = [toFrequency !== 'once', toFrequency === 'once']
    // oneShot is written only where the params already have it, so that a rule without this field
    // doesn't gain it.
    return {
      ...content,
      params: { ...params, frequency: toFrequency, repeat, ...('oneShot' in params && { oneShot }) },
    }
  }
  return { ...content, ...toCondition }
}

/**
 * A version that can't be found raises the same conflict as a changed rule, since there is no
 * content to go back to.
 */
function contentOfVersion(docs: Documents, alertId: string, version: number): AlertRuleContent {
  const old = findVersion(docs, alertId, version)
  if (!old) throw conflict('target_changed')
  return old.content
}

function findRule(docs: Documents, id: string): StoredRule | undefined {
  const rule = docs.get<StoredRule>(RULE, id)?.body
  return rule?.status === 'deleted' ? undefined : rule
}

function isActive({ status }: StoredRule): boolean {
  return status === 'active'
}
