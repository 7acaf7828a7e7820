import {
  readChoice,
  readList,
  readRecord,
  readText,
  readTexts,
  readWhole,
  type Body,
} from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { TARGET_SCOPES } from '#packages/core/alerts/Alert.ts'
import { snapshotOf } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { MAX_WEBHOOK_URL_LENGTH } from '#packages/core/alerts/webhookAddress.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import {
  MAX_ALERT_NAME_LENGTH,
  MAX_ALERTS_OF_ACCOUNT,
  MAX_WEBHOOK_SECRET_LENGTH,
  type AlertRuleContent,
  type AlertRuleVersion,
  type AlertSyncResponse,
  type CloudAlertTriggerEvent,
} from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_SCRIPT_LENGTH } from '#packages/core/wire/scriptSync.ts'
import { RuleBook } from './RuleBook.ts'
import { HIT, versionsOf, type StoredHit, type StoredRule, type StoredVersion } from './storedAlerts.ts'

const MAX_SYNC_BYTES = 8 * 2 ** 20
/** Room for a full account's rules and for those that its device cannot store here. */
const MAX_ITEMS = 4 * MAX_ALERTS_OF_ACCOUNT
const MAX_PARAMS_LENGTH = MAX_SCRIPT_LENGTH + 20_000
const MAX_EVENTS = 500
const CHANNEL_FIELDS = [
  'notifyPush',
  'notifyEmail',
  'notifyEmailAddress',
  'notifyWechat',
  'webhookEnabled',
  'webhookUrl',
  'webhookSecret',
]

export function addAlertRoutes(api: Api, operations: Operations): void {
  const bookOf = ({ session }: SignedInCall) => new RuleBook(operations, session.userId)

  /** Stores a change, has it checked, and only then answers, so that the answer can say "running". */
  const change = (
    method: 'POST' | 'PATCH',
    path: string,
    write: (book: RuleBook, call: SignedInCall) => () => unknown,
    maxBodyBytes?: number,
  ) => {
    const prepare = async (call: SignedInCall) => {
      operations.sessions.requireLive(call.session.id)
      const answer = operations.database.transaction(() => write(bookOf(call), call))
      await operations.alerts.evaluator.check()
      return answer
    }
    api.signedInWithWait(method, path, prepare, { maxBodyBytes })
  }

  api.signedIn('GET', ROUTES.alerts, (call) => listRules(bookOf(call), call.query['deleted'] === '1'))
  api.signedIn('GET', ROUTES.alertEvents, (call) => ({ data: listHits(bookOf(call), call) }))
  api.signedIn('GET', `${ROUTES.alerts}/:id/snapshots`, (call) =>
    versionsOf(call.docs, bookOf(call).require(call.params['id']!).id).map(describeVersion).reverse(),
  )
  api.signedIn('POST', ROUTES.alertSecrets, ({ session, body }) => {
    const secret = readText('secret', body['secret'], MAX_WEBHOOK_SECRET_LENGTH)
    if (!secret) throw new InvalidField('secret', 'must not be empty')
    return { handle: operations.alerts.secrets.seal(session.userId, secret) }
  })
  change('POST', ROUTES.alertsSync, syncRules, MAX_SYNC_BYTES)
  change('PATCH', `${ROUTES.alerts}/:id`, patchRule)
  change('POST', `${ROUTES.alerts}/:id/snapshots/:version/activate`, restoreVersion)
}

function listRules(book: RuleBook, withDeleted = false) {
  return book.all().flatMap((rule) => (withDeleted || rule.status !== 'deleted' ? book.describe(rule) : []))
}

function listHits(book: RuleBook, { query }: SignedInCall): CloudAlertTriggerEvent[] {
  const limit = readWhole('limit', query['limit'], 1, MAX_EVENTS) ?? MAX_EVENTS
  const existing = new Set(book.all().flatMap(({ id, status }) => (status === 'deleted' ? [] : id)))
  return book.docs
    .list<StoredHit>(HIT)
    .map(({ body }) => body)
    .filter(({ event }) => existing.has(event.alertId))
    .reverse()
    .sort((a, b) => b.event.timestamp - a.event.timestamp)
    .slice(0, limit)
    .map(({ event, version, deliveries }) => ({
      id: event.triggerEventId,
      alertId: event.alertId,
      symbol: event.symbol,
      alertType: event.type,
      currentValue: event.price,
      triggeredAt: new Date(event.timestamp).toISOString(),
      deliveryAttempts: deliveries,
      snapshotVersion: version,
    }))
}

function syncRules(book: RuleBook, { body }: SignedInCall): () => AlertSyncResponse {
  const items = readList('alerts', body['alerts'], MAX_ITEMS)
  const rules = new Map(book.all().map((rule) => [rule.clientId, rule]))
  const deleted = new Set(readTexts('deletedClientIds', body['deletedClientIds'] ?? [], MAX_ITEMS))
  const conflictClientIds: string[] = []
  const rejected: NonNullable<AlertSyncResponse['rejected']> = []

  // Deletions come first, because they make room.
  for (const rule of rules.values()) if (deleted.has(rule.clientId)) rules.set(rule.clientId, book.remove(rule))
  let count = [...rules.values()].filter(({ status }) => status !== 'deleted').length

  for (const fields of items.map(fieldsOf)) {
    const clientId = typeof fields['clientId'] === 'string' ? fields['clientId'] : ''
    const stored = rules.get(clientId)
    // One bad rule must not keep a user's other rules from being saved, so it is named and not thrown.
    try {
      if (stored?.status === 'deleted' || deleted.has(clientId)) deleted.add(clientId)
      else if (stored) {
        const updated = updateRule(book, stored, fields)
        if (updated) rules.set(clientId, updated)
        else conflictClientIds.push(clientId)
      } else {
        if (!readText('clientId', clientId)) throw new InvalidField('clientId', 'must not be empty')
        if (count >= MAX_ALERTS_OF_ACCOUNT) throw new InvalidField('alerts', 'holds more than an account may have')
        rules.set(clientId, book.create(clientId, readContent(fields), fields['enabled'] !== false))
        count++
      }
    } catch (error) {
      if (!(error instanceof InvalidField)) throw error
      rejected.push({ clientId, reason: error.field })
    }
  }
  return () => ({
    synced: true,
    count,
    data: listRules(book),
    deletedClientIds: [...deleted],
    conflictClientIds,
    rejected,
  })
}

/** Returns undefined for a conflict. Every start of a page uploads all its rules, most of them unchanged or outdated. */
function updateRule(book: RuleBook, stored: StoredRule, fields: Body): StoredRule | undefined {
  const content = readContent(fields)
  const version = readWhole('ruleVersion', fields['ruleVersion'], 1) ?? 1
  const { enablementIntent: intent } = fields
  let rule = stored
  if (!isSameJson(content, stored.content)) {
    if (version === stored.version) rule = book.revise(stored, content)
    else if (!isSameJson(content, versionsOf(book.docs, stored.id).find((old) => old.version === version)?.content)) {
      return undefined
    }
  }
  return intent === 'user_pause' || intent === 'user_resume' ? book.setEnabled(rule, intent === 'user_resume') : rule
}

function patchRule(book: RuleBook, { params, body }: SignedInCall) {
  let rule = book.requireAt(params['id']!, readWhole('ruleVersion', body['ruleVersion'], 1) ?? 1)
  const channels = Object.entries(body).filter(([name]) => CHANNEL_FIELDS.includes(name))
  const content = readContent({ ...rule.content, ...Object.fromEntries(channels) })
  if (!isSameJson(content, rule.content)) rule = book.revise(rule, content)
  if (typeof body['enabled'] === 'boolean') book.setEnabled(rule, body['enabled'])
  return () => book.describe(book.require(rule.id))
}

function restoreVersion(book: RuleBook, { params, body }: SignedInCall) {
  const rule = book.requireAt(params['id']!, readWhole('ruleVersion', body['ruleVersion'], 1) ?? 1)
  const old = versionsOf(book.docs, rule.id).find(({ version }) => String(version) === params['version'])
  if (!old) throw new Failure('NOT_FOUND')
  book.revise(rule, old.content)
  const restored = describeVersion(versionsOf(book.docs, rule.id).at(-1)!)
  return () => restored
}

function describeVersion({ id, version, activatedAt, content }: StoredVersion): AlertRuleVersion {
  return { id, version, activatedAt: new Date(activatedAt).toISOString(), snapshot: snapshotOf(content) }
}

/** Gives equal rules equal content: a channel that is off keeps no address, as in a page's upload. */
function readContent(fields: Body): AlertRuleContent {
  const optional = (name: string, maxLength?: number) => readText(name, fields[name] ?? '', maxLength).trim()
  const params = readRecord('params', fields['params'])
  if (JSON.stringify(params).length > MAX_PARAMS_LENGTH) throw new InvalidField('params', 'is too large')
  const targetScope = readChoice('targetScope', fields['targetScope'] ?? 'symbol', TARGET_SCOPES)
  const webhookEnabled = fields['webhookEnabled'] === true
  return {
    name: readText('name', fields['name'], MAX_ALERT_NAME_LENGTH),
    symbol: readText('symbol', fields['symbol']),
    targetScope,
    targetRef: (targetScope === 'watchlist_group' && optional('targetRef')) || undefined,
    type: readText('type', fields['type']),
    params,
    notifyPush: fields['notifyPush'] === true,
    notifyEmail: fields['notifyEmail'] === true,
    notifyEmailAddress: optional('notifyEmailAddress'),
    notifySMS: false,
    notifyWechat: typeof fields['notifyWechat'] === 'boolean' ? fields['notifyWechat'] : undefined,
    webhookEnabled,
    ...(webhookEnabled && {
      webhookUrl: optional('webhookUrl', MAX_WEBHOOK_URL_LENGTH),
      webhookSecret: optional('webhookSecret'),
    }),
  }
}
