/*
 * Serves the signed-in calls on alert rules, their versions, their hits and their webhook secrets.
 * Each call gets a `RuleBook` for the session's user, so an id is looked up among that user's
 * rules. A change is stored first, the evaluator then checks the rules, and the answer goes out
 * last. Uploads also wait in a queue per user, which they share through one map. Lists are turned
 * into JSON item by item and sent in pieces.
 */
import { readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { replyInPieces } from '#local-services/http/replyInPieces.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { snapshotOf } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import {
  MAX_WEBHOOK_SECRET_LENGTH,
  type AlertRuleVersion,
  type CloudAlertTriggerEvent,
} from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { RuleBook } from './RuleBook.ts'
import { findVersion, HIT, keptVersionsOf, type StoredHit, type StoredVersion } from './storedAlerts.ts'
import { readContent, storeUpload } from './storeUpload.ts'

/** Room for a full account: a rule of a built-in strategy has about 4 kB, and one of five conditions 90 values. */
const SYNC_LIMITS = { maxBodyBytes: 3 * 2 ** 20, maxBodyValues: 100_000 }
/**
 * Both the highest `limit` a caller may ask for and the one used when none is given.
 */
const MAX_EVENTS = 500
/**
 * The content fields that a PATCH may change. Others in its body are left out without an error, so
 * a new price has to come by upload.
 */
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
  /** An upload takes turns. Two of one user at once could each create the same rule. */
  const uploadQueues = new Map<string, SerialQueue>()

  /** Stores a change, has it checked, and only then answers, so that the answer can say "running". */
  const change = (
    method: 'POST' | 'PATCH',
    path: string,
    write: (book: RuleBook, call: SignedInCall) => () => unknown,
  ) =>
    api.signedInWithWait(method, path, async (call) => {
      // Comes before the transaction, so a call that is refused here has written nothing.
      operations.sessions.requireLive(call.session.id)
      // `write` makes its changes at once and returns a function that builds the answer. That
      // function is handed on uncalled, so it can read what the check below has changed.
      const answer = operations.database.transaction(() => call.docs.withinBudget(() => write(bookOf(call), call)))
      await operations.alerts.evaluator.check()
      return answer
    })

  async function sync(call: SignedInCall) {
    const { userId } = call.session
    // Nothing is awaited between the look-up and the `set`, so two calls that arrive together
    // still share one queue.
    if (!uploadQueues.has(userId)) uploadQueues.set(userId, new SerialQueue())
    // Only the storing is queued. The check and the list come after the turn, so the list may
    // already hold rules of the next upload.
    const outcome = await uploadQueues.get(userId)!.run(() => storeUpload(operations, call))
    await operations.alerts.evaluator.check()
    const rules = await listRules(bookOf(call), call, { withDeleted: false })
    // Cuts the closing brace off the outcome and goes on with the list: `{"count":2}` becomes
    // `{"count":2,"data":[...]}`. The outcome must have at least one field, or the comma would
    // follow the opening brace.
    return () => replyInPieces(call, [`${JSON.stringify(outcome).slice(0, -1)},"data":`, ...rules, '}'])
  }

  api.signedInWithWait('GET', ROUTES.alerts, async (call) => {
    const rules = await listRules(bookOf(call), call, { withDeleted: call.query['deleted'] === '1' })
    return () => replyInPieces(call, rules)
  })
  api.signedInWithWait('GET', ROUTES.alertEvents, async (call) => {
    const data = await listHits(bookOf(call), call)
    return () => ({ data })
  })
  api.signedInWithWait('GET', `${ROUTES.alerts}/:id/snapshots`, async (call) => {
    const rule = bookOf(call).require(call.params['id']!)
    const texts = await Turns.of(call.context).map(keptVersionsOf(rule), (version) => {
      // A version whose record isn't found gives undefined, which `listPieces` drops.
      const stored = findVersion(call.docs, rule.id, version)
      return stored && JSON.stringify(describeVersion(stored))
    })
    return () => replyInPieces(call, listPieces(texts))
  })
  api.signedIn('POST', ROUTES.alertSecrets, ({ session, body }) => {
    const secret = readText('secret', body['secret'], MAX_WEBHOOK_SECRET_LENGTH)
    // An empty secret means an unsigned call when a webhook is sent, so it gets no handle.
    if (!secret) throw new InvalidField('secret', 'must not be empty')
    return { handle: operations.alerts.secrets.seal(session.userId, secret) }
  })
  api.signedInWithWait('POST', ROUTES.alertsSync, sync, SYNC_LIMITS)
  change('PATCH', `${ROUTES.alerts}/:id`, patchRule)
  change('POST', `${ROUTES.alerts}/:id/snapshots/:version/activate`, restoreVersion)
}

/** Returns the JSON of the list in pieces. */
async function listRules(book: RuleBook, { context }: SignedInCall, { withDeleted }: { withDeleted: boolean }) {
  const texts = await book.map(Turns.of(context), (rule) =>
    withDeleted || rule.status !== 'deleted' ? JSON.stringify(book.describe(rule)) : undefined,
  )
  return listPieces(texts)
}

function listPieces(texts: (string | undefined)[]): string[] {
  // Filters before it numbers, so that no comma comes before the first item kept: undefined,
  // `{a}`, `{b}` give `[`, `{a}`, `,{b}`, `]`. An empty list gives just the brackets.
  return ['[', ...texts.filter(Boolean).map((text, index) => `${index > 0 ? ',' : ''}${text}`), ']']
}

async function listHits(book: RuleBook, { query, context }: SignedInCall): Promise<CloudAlertTriggerEvent[]> {
  const limit = readWhole('limit', query['limit'], 1, MAX_EVENTS) ?? MAX_EVENTS
  // A deleted rule adds `false` to the set, which equals no `alertId`, so its hits drop out of the
  // list.
  const existing = new Set(await book.map(Turns.of(context), ({ id, status }) => status !== 'deleted' && id))
  // The sort is stable, so the reversal decides between hits of the same moment: the one stored
  // later comes first. The limit is applied last and thus keeps the newest.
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
      source: event.source,
      direction: event.direction,
    }))
}

function patchRule(book: RuleBook, { params, body }: SignedInCall) {
  // A body without `ruleVersion` counts as version 1, which is refused once the rule has moved on.
  const rule = book.requireAt(params['id']!, readWhole('ruleVersion', body['ruleVersion'], 1) ?? 1)
  const channels = Object.entries(body).filter(([name]) => CHANNEL_FIELDS.includes(name))
  // The merged content is checked as a whole, since a channel field may be valid only together
  // with the others.
  const content = readContent({ ...rule.content, ...Object.fromEntries(channels) })
  const { enabled } = body
  // Anything but a boolean leaves the rule running or paused as it was.
  const run = typeof enabled === 'boolean' ? (enabled ? 'running' : 'paused') : undefined
  // Changed content makes a new version and sets the run state in the same step. A pause or resume
  // alone keeps the version, and a body that changes neither writes nothing.
  if (!isSameJson(content, rule.content)) book.revise(rule, content, run)
  else if (run) book.setRun(rule, run)
  // Reads the rule again when called, after the check, which may have changed its status.
  return () => book.describe(book.require(rule.id))
}

function restoreVersion(book: RuleBook, { params, body }: SignedInCall) {
  const rule = book.requireAt(params['id']!, readWhole('ruleVersion', body['ruleVersion'], 1) ?? 1)
  const old = findVersion(book.docs, rule.id, Number(params['version']))
  if (!old) throw new Failure('NOT_FOUND')
  // The old content is stored as a new version, so restoring 1 while at 2 gives 3, and nothing is
  // taken from the history.
  const { version } = book.revise(rule, old.content, 'runningIfFired')
  // Can be built before the check, because it holds the version's own fields and nothing about how
  // the rule is running.
  const restored = describeVersion(findVersion(book.docs, rule.id, version)!)
  return () => restored
}

function describeVersion({ id, version, activatedAt, content }: StoredVersion): AlertRuleVersion {
  const { name } = content
  return { id, version, activatedAt: new Date(activatedAt).toISOString(), name, snapshot: snapshotOf(content) }
}
