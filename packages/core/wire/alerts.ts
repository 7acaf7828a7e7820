// The records of the alert routes. Times are ISO texts, but for an event's `timestamp`.
import type {
  CloudExecution,
  DeliveryFailure,
  EnablementIntent,
  StrategyTriggerSource,
  TargetScope,
} from '#packages/core/alerts/Alert.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'

export const ALERT_EVALUATOR = 'data-market-rule-v1'
export const MAX_ALERTS_OF_ACCOUNT = 500
export const MAX_ALERT_NAME_LENGTH = 200
export const MAX_WEBHOOK_SECRET_LENGTH = 256

export const WEBHOOK_HEADERS = {
  eventId: 'X-Kestrune-Event-Id',
  /** When the attempt was made, in milliseconds. */
  timestamp: 'X-Kestrune-Timestamp',
  /** The HMAC-SHA-256 of "timestamp.body", in lower-case hexadecimal. */
  signature: 'X-Kestrune-Signature',
} as const

export interface AlertChannels {
  notifyPush: boolean
  notifyEmail: boolean
  notifySMS: boolean
  notifyWechat?: boolean
  notifyEmailAddress?: string
  notifySMSPhone?: string
  webhookEnabled: boolean
  webhookUrl?: string
  /** A handle from the secrets route. */
  webhookSecret?: string
}

/** All that a version of a rule consists of. */
export interface AlertRuleContent extends AlertChannels {
  /** The user's message where there is one: deliveries are titled with it. */
  name: string
  /** Rules that were stored before there was this field have their message in `name` alone. */
  message?: string
  symbol: string
  targetScope: TargetScope
  targetRef?: string
  type: string
  params: Fields
}

export interface CloudAlertPayload extends AlertRuleContent {
  clientId: string
  /** The version that the content builds on. None counts as 1. */
  ruleVersion?: number
  enabled: boolean
  enablementIntent?: EnablementIntent
  /** How often the rule had hit when the user started it, so that a start which is sent again counts once. */
  seenHits?: number
}

export interface CloudAlertRuleSnapshot {
  symbol?: string
  type?: string
  operator?: string
  frequency?: string
  target?: { scope?: string; ref?: string }
  logic?: 'AND' | 'OR'
  execution?: { timeframe?: string }
  legacy?: { type?: string; params?: Fields }
}

export type EvaluationStatus =
  | 'ready_unmatched'
  | 'matched'
  | 'pending_capability'
  | 'warming'
  | 'stale'
  | 'unsupported'
  | 'error'
  | 'lease_expired'
  | 'recovery_gap'

export interface CloudAlertRule extends Omit<AlertRuleContent, 'params'> {
  id: string
  clientId: string
  params?: Fields
  enabled: boolean
  status: 'active' | 'stopped' | 'expired' | 'suspended' | 'error' | 'deleted'
  statusReason?: string | null
  triggerCount: number
  createdAt: string
  deletedAt?: string
  triggeredAt?: string
  expiresAt?: string
  lastEvaluatedAt?: string
  lastEvaluationStatus?: EvaluationStatus
  lastEvaluationMessage?: string
  lastEvaluator?: string
  cloudExecution?: CloudExecution
  deliveryFailure?: DeliveryFailure | null
  ruleSnapshot?: CloudAlertRuleSnapshot
  ruleSchemaVersion: number
  ruleVersion: number
  ruleHash?: string | null
}

export interface AlertSyncRequest {
  alerts: CloudAlertPayload[]
  deletedClientIds: string[]
}

export interface AlertSyncResponse {
  /** False when the service declines the whole upload. */
  synced: boolean
  reason?: string
  count: number
  data: CloudAlertRule[]
  deletedClientIds?: string[]
  conflictClientIds?: string[]
  rejected?: { clientId: string; reason?: string }[]
}

export interface AlertRulePatch extends Partial<AlertChannels> {
  ruleVersion: number
  enabled?: boolean
}

export interface AlertRuleVersion {
  id: string
  version: number
  activatedAt: string
  /** Like that of the rule's content. */
  name: string
  snapshot: CloudAlertRuleSnapshot
}

export interface DeliveryAttempt {
  id: string
  channel: string
  status: 'pending' | 'sent' | 'retryable_failed' | 'permanent_failed'
  attemptCount: number
  /** The receiver's own words, or the key of one of the page's texts. */
  lastErrorMessage?: string
}

/** What a strategy has done. Other hits tell nothing of this, nor do those that were stored before there was it. */
export interface AlertFill {
  source?: StrategyTriggerSource
  /** "long" buys and "short" sells, also to close a position. */
  direction?: TradeDirection
}

/** An entry of the ledger of hits. */
export interface CloudAlertTriggerEvent extends AlertFill {
  id: string
  alertId: string
  symbol: string
  alertType: string
  currentValue: number
  triggeredAt: string
  deliveryAttempts: DeliveryAttempt[]
  snapshotVersion: number
  thesisFeedback?: { outcome: string }
}

/** The payload of the business event, and the body of a webhook call. */
export interface AlertTriggerEvent extends AlertFill {
  event: 'alert_triggered' | 'alert_delivery_stopped'
  alertId: string
  symbol: string
  /** The reading that hit: a price, a percentage or a line's value. */
  price: number
  alertName: string
  type: string
  timestamp: number
  triggerEventId: string
  message?: string
}

/** The same hit always has the same id. `ordinal` tells the hits of one moment apart. */
export function triggerEventIdOf(ruleId: string, ruleVersion: number, atMs: number, ordinal = 0): string {
  return [ruleId, ruleVersion, atMs, ordinal].join('_')
}

/** NaN for an id of another form. */
export function ruleVersionOfHit(triggerEventId: string): number {
  return Number(triggerEventId.split('_')[1])
}
