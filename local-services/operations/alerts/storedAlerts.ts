// The documents of a user's alerts: each rule, its versions, and the ledger of hits.
import { randomUUID } from 'node:crypto'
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

export function rulesOf(docs: Documents): StoredRule[] {
  return docs.list<StoredRule>(RULE).map(({ body }) => body)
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
