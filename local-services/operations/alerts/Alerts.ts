/*
 * Joins the stored alert rules to the evaluator that checks them and to the deliveries that carry
 * their hits out. `start` hands over the living rules and the stored hits, and then a timer drives
 * the checks. A hit comes back through `recordHit`, which stores it with its notice and the
 * changed rule in one transaction and sends it after the commit. The outcome of a webhook returns
 * to `countDelivery`, which may stop the rule.
 */
import { join } from 'node:path'
import { every } from '#local-services/http/turns.ts'
import type { TestWechat } from '#local-services/operations/accounts/identities/TestWechat.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import { DELIVERY_FAILED_REASON } from '#packages/core/alerts/alertDelivery.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { triggerEventIdOf, type AlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { Deliveries, planDeliveries } from './delivery/Deliveries.ts'
import { PUBLIC_NETWORK, type SendOutcome, type WebhookNetwork } from './delivery/postAlertWebhook.ts'
import { SealedSecrets } from './delivery/SealedSecrets.ts'
import { Evaluator, type Markets } from './evaluation/Evaluator.ts'
import type { Hit } from './evaluation/Watch.ts'
import {
  FIRED,
  HIT,
  listLivingRules,
  LIVING_RULES_INDEX,
  RULE,
  type StoredHit,
  type StoredRule,
} from './storedAlerts.ts'

/** Real time, like the next. How late after its instant a tick may be checked. */
const PULSE_MS = 100
/**
 * After a crash, about this much time may be checked again. Hits found twice are recognised by
 * their id in `recordHit`.
 */
const SAVE_PROGRESS_MS = 30_000
const NOT_FOLLOWED = 'panelExtras.alertCreate.wechat.unsubscribed'
/**
 * Counted for each user over all of that user's rules, not for each rule.
 */
const KEPT_HITS = 1000
/**
 * Failures in a row: one success sets the count back to 0.
 */
const MAX_UNDELIVERED = 3
const PROGRESS = ['alertEvaluator', 'checkedUntilMs'] as const

const log = createLogger('Alerts')

export interface AlertsOptions extends Markets {
  dataFolder: string
  webhookNetwork?: WebhookNetwork
}

/** The running side of all users' alerts: it has the stored rules checked, stores their hits and has them delivered. */
export class Alerts extends Owner {
  readonly evaluator: Evaluator
  readonly secrets: SealedSecrets
  private readonly deliveries: Deliveries

  constructor(
    private readonly operations: Operations,
    { dataFolder, webhookNetwork = PUBLIC_NETWORK, ...markets }: AlertsOptions,
  ) {
    super()
    this.secrets = new SealedSecrets(operations.database, join(dataFolder, 'sealing.key'))
    // `countDelivery` and `recordHit` are arrow fields, so they keep `this` when handed over, and
    // they are already set once `super()` has returned.
    this.deliveries = this.own(new Deliveries(operations, this.secrets, webhookNetwork, this.countDelivery))
    this.evaluator = this.own(
      new Evaluator(markets, {
        recordHit: this.recordHit,
        expire: (rule, statusReason) => this.save({ ...rule, status: 'expired', statusReason }),
      }),
    )
  }

  /** Goes on from where the last run stopped. Until then nothing is checked or sent. */
  start(): void {
    const { database, documentsOf } = this.operations
    const savedMs = documentsOf(SERVICE_OWNER).get<number>(...PROGRESS)?.body ?? -Infinity
    database.define(LIVING_RULES_INDEX)
    for (const { owner, id } of listLivingRules(database)) {
      const rule = documentsOf(owner).get<StoredRule>(RULE, id)!.body
      // The latest of the three times wins. With progress saved at 1000, the rule armed at 1500
      // and its own check at 1200, it goes on from 1500. A missing time counts as -Infinity and so
      // never wins over a real one.
      this.evaluator.follow(rule, Math.max(savedMs, rule.armedAtMs, rule.checkedUntilMs ?? -Infinity))
    }
    for (const { owner } of database.all<{ owner: string }>('SELECT DISTINCT owner FROM docs WHERE kind = ?', HIT)) {
      // Every stored hit is handed over, delivered or not, so that a sending cut short by the last
      // stop can go on.
      for (const { body } of documentsOf(owner).list<StoredHit>(HIT)) this.deliveries.send(owner, body)
    }
    this.own(every(PULSE_MS, () => this.evaluator.pulse()))
    this.own(every(SAVE_PROGRESS_MS, () => this.saveProgress()))
    this.own(() => this.saveProgress())
  }

  /** Every write of a rule comes through here, so that the evaluator follows it once it is on disk. */
  save(changed: StoredRule): StoredRule {
    const { database, documentsOf } = this.operations
    // The evaluator's own evaluation is newer than the one in the caller's copy, which is kept
    // only when the evaluator has none.
    const rule = { ...changed, evaluation: this.evaluator.evaluationOf(changed.id) ?? changed.evaluation }
    documentsOf(rule.owner).put(RULE, rule.id, rule)
    // Inside a larger transaction this waits for the outer commit, so a rollback leaves the
    // evaluator on the rule that is really stored.
    database.afterCommit(() => this.evaluator.follow(rule))
    return rule
  }

  private readonly recordHit = (rule: StoredRule, hit: Hit, isOnce: boolean): StoredRule => {
    const { operations } = this
    const { owner, content, version } = rule
    const docs = operations.documentsOf(owner)
    // A hit is found again after a crash, or when the clock was set back.
    const triggerEventId = triggerEventIdOf(rule.id, version, hit.atMs, hit.ordinal)
    // The rule goes back unchanged, so a repeated hit is neither counted nor sent again.
    if (docs.get(HIT, triggerEventId)) return rule
    const event: AlertTriggerEvent = {
      event: 'alert_triggered',
      alertId: rule.id,
      symbol: content.symbol,
      price: hit.reading,
      alertName: content.name,
      type: content.type,
      timestamp: hit.atMs,
      triggerEventId,
      ...(hit.source && { source: hit.source, direction: hit.direction }),
    }
    return operations.database.transaction(() => {
      const { deliveries, webhook } = planDeliveries(content)
      // WeChat answers at once, so its attempt is stored with its final status.
      if (content.notifyWechat && operations.wechat) deliveries.push(this.sendByWechat(operations.wechat, owner, event))
      const stored: StoredHit = { event, version, deliveries, webhook }
      docs.put(HIT, triggerEventId, stored)
      docs.keepNewest(HIT, KEPT_HITS)
      publishNotice(operations, owner, { ...event, createdAt: new Date(hit.atMs).toISOString() })
      operations.database.afterCommit(() => this.deliveries.send(owner, stored))
      // A rule that fires once goes from 0 to 1 hits and stops in the same write. The others stay
      // active.
      return this.save({
        ...rule,
        triggerCount: rule.triggerCount + 1,
        lastHitMs: hit.atMs,
        checkedUntilMs: hit.checkedUntilMs,
        ...(isOnce && { status: 'stopped', statusReason: FIRED }),
      })
    })
  }

  private sendByWechat(wechat: TestWechat, owner: string, { alertName, symbol, price }: AlertTriggerEvent) {
    const isSent = wechat.send(owner, `${alertName}: ${symbol} ${price}`)
    const attempt = { id: 'wechat', channel: 'wechat', attemptCount: 1 } as const
    return isSent
      ? ({ ...attempt, status: 'sent' } as const)
      : ({ ...attempt, status: 'permanent_failed', lastErrorMessage: NOT_FOLLOWED } as const)
  }

  private readonly countDelivery = (owner: string, { event, webhook }: StoredHit, outcome: SendOutcome): void => {
    // Read afresh, as the rule may have changed since the hit. It is still there after a removal,
    // which only marks it as deleted.
    const rule = this.operations.documentsOf(owner).get<StoredRule>(RULE, event.alertId)!.body
    const { webhookUrl, name: alertName, symbol } = rule.content
    // A late failure at an address that has been replaced meanwhile says nothing about the new one.
    if (webhookUrl !== webhook?.url || (outcome.ok && rule.undeliveredCount === 0)) return
    const undeliveredCount = outcome.ok ? 0 : rule.undeliveredCount + 1
    // At a count of 2, another failure makes 3 and stops an active rule. A rule that is no longer
    // active keeps its status and is only counted.
    if (outcome.ok || undeliveredCount < MAX_UNDELIVERED || rule.status !== 'active') {
      return void this.save({ ...rule, undeliveredCount })
    }
    const deliveryFailure = { channel: 'webhook', message: outcome.error } as const
    this.save({ ...rule, undeliveredCount, status: 'stopped', statusReason: DELIVERY_FAILED_REASON, deliveryFailure })
    const facts = { event: 'alert_delivery_stopped', alertId: rule.id, alertName, symbol }
    const notice = { type: 'alert', title: alertName, relatedType: 'alert', relatedId: rule.id, metadata: facts }
    publishNotice(this.operations, owner, { ...facts, ...notice })
  }

  private saveProgress(): void {
    const { checkedUntilMs } = this.evaluator
    try {
      // A failed write is only logged: the older time stays stored, and the next start checks a
      // longer stretch again.
      if (checkedUntilMs !== undefined) this.operations.documentsOf(SERVICE_OWNER).put(...PROGRESS, checkedUntilMs)
    } catch (error) {
      log.error('The time of the last check could not be stored', error)
    }
  }
}
