import { randomUUID } from 'node:crypto'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { snapshotOf } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { parseWebhookUrl } from '#packages/core/alerts/webhookAddress.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { ALERT_EVALUATOR, type AlertRuleContent, type CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { planRule } from './evaluation/planRule.ts'
import { addVersion, FIRED, hasFired, RULE, type StoredRule } from './storedAlerts.ts'

const RULE_SCHEMA_VERSION = 1

const isoOf = (timeMs: number | undefined) => (Number.isFinite(timeMs) ? new Date(timeMs!).toISOString() : undefined)

/**
 * Whether a rule runs after a change. Whoever gives a rule something else to wait for wants one that has fired to run
 * again, while a paused one stays as it is: "runningIfFired". "fired" takes such a start back.
 */
export type Run = 'running' | 'runningIfFired' | 'paused' | 'fired'

/** One user's rules, and every way in which a request changes one. A change throws `InvalidField` before it writes. */
export class RuleBook {
  readonly docs: Documents

  constructor(
    private readonly operations: Operations,
    private readonly owner: string,
  ) {
    this.docs = operations.documentsOf(owner)
  }

  /** Also visits the deleted ones. Rules may hold whole scripts, so they are read in turns. */
  map<Result>(turns: Turns, step: (rule: StoredRule) => Result): Promise<Result[]> {
    return turns.map(this.docs.keys(RULE), (id) => step(this.require(id)))
  }

  require(id: string): StoredRule {
    const rule = this.docs.get<StoredRule>(RULE, id)?.body
    if (!rule) throw new Failure('NOT_FOUND')
    return rule
  }

  /** The rule that a request may change, having named the version that it saw. */
  requireAt(id: string, version: number): StoredRule {
    const rule = this.require(id)
    if (rule.status === 'deleted') throw new Failure('NOT_FOUND')
    if (rule.version !== version) throw new Failure('ALERT_CONFLICT')
    return rule
  }

  create(clientId: string, content: AlertRuleContent, run: Exclude<Run, 'runningIfFired'>): StoredRule {
    const { nowMs } = this.operations.alerts.evaluator
    return this.saveVersion({
      id: randomUUID(),
      owner: this.owner,
      clientId,
      version: 1,
      content,
      instrumentId: this.check(content),
      ...(run === 'running' ? { status: 'active' } : stoppedAs(run)),
      createdAt: this.operations.now(),
      storedAtMs: nowMs,
      armedAtMs: nowMs,
      triggerCount: 0,
      undeliveredCount: 0,
    })
  }

  /**
   * Makes a new version, and settles in the same write whether the rule runs from now on. A change of name or channels
   * leaves the running check as it is.
   */
  revise(rule: StoredRule, content: AlertRuleContent, run?: Run): StoredRule {
    const { nowMs } = this.operations.alerts.evaluator
    const watched = ({ symbol, type, params, targetScope }: AlertRuleContent) => [symbol, type, params, targetScope]
    const watchesOther = !isSameJson(watched(rule.content), watched(content))
    return this.saveVersion({
      ...rule,
      version: rule.version + 1,
      content,
      instrumentId: this.check(content, rule),
      ...(content.webhookUrl !== rule.content.webhookUrl && { undeliveredCount: 0 }),
      ...(watchesOther && { storedAtMs: nowMs, armedAtMs: nowMs, checkedUntilMs: undefined }),
      ...this.changeOfRun(rule, run),
    })
  }

  /** Starts or stops a rule without a new version. */
  setRun(rule: StoredRule, run: Run): StoredRule {
    const change = this.changeOfRun(rule, run)
    return change ? this.operations.alerts.save({ ...rule, ...change }) : rule
  }

  private changeOfRun(rule: StoredRule, run: Run | undefined): Partial<StoredRule> | undefined {
    const isRunning = rule.status === 'active'
    const starts = run === 'running' || (run === 'runningIfFired' && hasFired(rule))
    if (starts && !isRunning) {
      return {
        status: 'active',
        statusReason: undefined,
        deliveryFailure: undefined,
        checkedUntilMs: undefined,
        undeliveredCount: 0,
        armedAtMs: this.startOf(rule),
      }
    }
    return isRunning && (run === 'paused' || run === 'fired') ? stoppedAs(run) : undefined
  }

  remove(rule: StoredRule): StoredRule {
    return this.operations.alerts.save({ ...rule, status: 'deleted', deletedAt: this.operations.now() })
  }

  /**
   * Brings a deleted rule back with its hits and versions. A page has forgotten the client id of a deleted rule for good,
   * so it gets a new one.
   */
  revive({ deletedAt: _deletedAt, ...rule }: StoredRule, run: Exclude<Run, 'runningIfFired'>): StoredRule {
    const stopped: StoredRule = { ...rule, clientId: randomUUID(), ...stoppedAs(run === 'fired' ? 'fired' : 'paused') }
    return this.operations.alerts.save({ ...stopped, ...this.changeOfRun(stopped, run) })
  }

  describe(rule: StoredRule): CloudAlertRule {
    const { params, ...content } = rule.content
    const enabled = rule.status === 'active'
    const plan = planRule(rule.content)
    // Only the evaluator itself can say that a rule is running.
    const evaluation = enabled ? this.operations.alerts.evaluator.evaluationOf(rule.id) : rule.evaluation

    return {
      ...content,
      id: rule.id,
      clientId: rule.clientId,
      enabled,
      status: rule.status,
      statusReason: rule.statusReason ?? null,
      deliveryFailure: rule.deliveryFailure ?? null,
      triggerCount: rule.triggerCount,
      createdAt: isoOf(rule.createdAt)!,
      deletedAt: isoOf(rule.deletedAt),
      triggeredAt: isoOf(rule.lastHitMs),
      expiresAt: isoOf(plan?.expiresAtMs),
      cloudExecution: {
        classification: plan ? 'executable' : 'pending_capability',
        activationState: !enabled ? 'disabled' : plan ? 'active' : 'pending_capability',
      },
      lastEvaluator: evaluation && ALERT_EVALUATOR,
      lastEvaluatedAt: isoOf(evaluation?.atMs),
      lastEvaluationStatus: plan ? evaluation?.status : 'pending_capability',
      lastEvaluationMessage: evaluation?.message,
      ruleSnapshot: snapshotOf({ ...content, params }),
      ruleSchemaVersion: RULE_SCHEMA_VERSION,
      ruleVersion: rule.version,
    }
  }

  /** A hit of the present tick belongs to the run that ends. The next run would take it for its own, and wait after it. */
  private startOf({ lastHitMs }: StoredRule): number {
    const { nowMs } = this.operations.alerts.evaluator
    return lastHitMs === nowMs ? nowMs + TICK_MS : nowMs
  }

  private saveVersion(rule: StoredRule): StoredRule {
    addVersion(this.docs, rule, this.operations.now())
    return this.operations.alerts.save(rule)
  }

  /** Returns the identifier of the rule's instrument. */
  private check(content: AlertRuleContent, before?: StoredRule): string {
    const { alerts, catalogue } = this.operations
    const { webhookEnabled, webhookUrl = '', webhookSecret, symbol } = content
    planRule(content)
    if (webhookEnabled && !parseWebhookUrl(webhookUrl)) throw new InvalidField('webhookUrl', 'must be a web address')
    if (webhookSecret && !alerts.secrets.has(this.owner, webhookSecret)) {
      throw new InvalidField('webhookSecret', 'must be a handle of this account')
    }
    if (content.targetScope !== 'symbol') return ''
    if (before?.instrumentId && before.content.symbol === symbol) return before.instrumentId
    const instrument = catalogue().findBySymbol(symbol)
    if (!instrument) throw new InvalidField('symbol', 'must name a listed instrument')
    return instrument.instrumentId
  }
}

function stoppedAs(run: 'paused' | 'fired') {
  return { status: 'stopped', statusReason: run === 'fired' ? FIRED : 'manual' } as const
}
