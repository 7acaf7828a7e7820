// The documents of a user's alerts: each rule, its versions, and the ledger of hits.
import { randomUUID } from 'node:crypto'
import type { Turns } from '#local-services/http/turns.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { DeliveryFailure } from '#packages/core/alerts/Alert.ts'
import type {
  AlertRuleContent,
  AlertTriggerEvent,
  CloudAlertRule,
  DeliveryAttempt,
  EvaluationStatus,
} from '#packages/core/wire/alerts.ts'

export const RULE = 'alertRule'
export const HIT = 'alertHit'
const VERSION = 'alertVersion'
const KEPT_VERSIONS = 20

export interface Evaluation {
  atMs: number
  status: EvaluationStatus
  /** A script's own error, or the key of one of the page's texts. */
  message?: string
}

/** Times that end in `Ms` are the markets'; the others are the service's own. */
export interface StoredRule {
  id: string
  owner: string
  clientId: string
  version: number
  content: AlertRuleContent
  /** Kept, because an expired contract can no longer be found by its symbol. Empty for a watchlist's rule. */
  instrumentId: string
  status: Extract<CloudAlertRule['status'], 'active' | 'stopped' | 'expired' | 'deleted'>
  statusReason?: string
  deliveryFailure?: DeliveryFailure
  createdAt: number
  deletedAt?: number
  /** When the content was stored. A strategy's first bar is counted back from here. */
  storedAtMs: number
  /** When the rule last began to run, which is the time of its first check. */
  armedAtMs: number
  /** Written with a hit. Everything up to here has been checked. */
  checkedUntilMs?: number
  lastHitMs?: number
  triggerCount: number
  /** Hits in a row whose webhook was not delivered. */
  undeliveredCount: number
  /** The last check before the rule stopped. While it runs, the evaluator knows better. */
  evaluation?: Evaluation
}

export interface StoredVersion {
  id: string
  version: number
  activatedAt: number
  content: AlertRuleContent
}

export interface StoredHit {
  event: AlertTriggerEvent
  version: number
  deliveries: DeliveryAttempt[]
  /** Where the webhook goes, as the rule said at the time of the hit. */
  webhook?: { url: string; handle: string }
}

/** Why a rule that tells something once has stopped. */
export const FIRED = 'triggered'

export function hasFired({ status, statusReason }: StoredRule): boolean {
  return status === 'stopped' && statusReason === FIRED
}

/** Deleted rules stay, and each may hold a whole script. So the living ones are found without reading any. */
const IS_LIVING = `kind = '${RULE}' AND NOT gone AND json_valid(body) AND json_extract(body, '$.status') <> 'deleted'`
export const LIVING_RULES_INDEX = `CREATE INDEX IF NOT EXISTS livingAlerts ON docs (owner) WHERE ${IS_LIVING}`

/** Of all accounts. */
export function listLivingRules(database: Database): { owner: string; id: string }[] {
  return database.all(`SELECT owner, key AS id FROM docs INDEXED BY livingAlerts WHERE ${IS_LIVING}`)
}

export function countLivingRules(database: Database, owner: string): number {
  const sql = `SELECT count(*) AS count FROM docs INDEXED BY livingAlerts WHERE owner = ? AND ${IS_LIVING}`
  return database.get<{ count: number }>(sql, owner)!.count
}

/** The rules of an account that are not deleted, the oldest first. */
export async function readLivingRules(docs: Documents, turns: Turns): Promise<StoredRule[]> {
  const rules = await turns.map(docs.each<StoredRule>(RULE), (rule) => (rule.status === 'deleted' ? [] : [rule]))
  return rules.flat()
}

/** The numbers of the versions that are kept, newest first. */
export function keptVersionsOf({ version }: StoredRule): number[] {
  return Array.from({ length: Math.min(version, KEPT_VERSIONS) }, (_, age) => version - age)
}

/** Each version is a document of its own, since it may hold a whole script. */
export function findVersion(docs: Documents, ruleId: string, version: number): StoredVersion | undefined {
  return docs.get<StoredVersion>(VERSION, `${ruleId}/${version}`)?.body
}

export function addVersion(docs: Documents, { id, version, content }: StoredRule, activatedAt: number): void {
  docs.put<StoredVersion>(VERSION, `${id}/${version}`, { id: randomUUID(), version, activatedAt, content })
  docs.remove(VERSION, `${id}/${version - KEPT_VERSIONS}`)
}
