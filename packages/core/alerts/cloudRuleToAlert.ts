// From the service's rule to the page's. A field that the rule lacks is given as undefined, so that laying the result
// over an older copy also removes what a later version no longer has.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isJsonObject, isOneOf, listOf, type Fields } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { CloudAlertRule, CloudAlertRuleSnapshot } from '#packages/core/wire/alerts.ts'
import {
  ALERT_FREQUENCIES,
  ALERT_OPERATORS,
  ALERT_SOURCES,
  CONDITION_TYPES,
  DEFAULT_ALERT_VOLUME,
  DEFAULT_NOTIFICATION_SETTINGS,
  defaultOperatorOf,
  directionOf,
  MAX_ALERT_CONDITIONS,
  QUOTE_CONDITION_TYPES,
  TARGET_SCOPES,
  type Alert,
  type AlertCondition,
  type AlertIndicatorParams,
  type CrossConfig,
  type DivergenceConfig,
  type IndicatorFields,
} from './Alert.ts'
import { normalizeAlertTimeframe } from './cloudAlertPayload.ts'

type RuleFields = Omit<Alert, 'id' | 'code' | 'name' | 'createdAt' | 'soundSettings' | 'notificationSettings'> & {
  code?: string
}

const TYPES_WITHOUT_VALUE = ['indicator_cross', 'indicator_divergence']

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const number = (value: unknown) => (isFiniteNumber(value) ? value : undefined)
const choice = <Choice>(value: unknown, choices: readonly Choice[]) => (isOneOf(value, choices) ? value : undefined)
const record = <Shape>(value: unknown) => (isJsonObject(value) ? (value as Shape) : undefined)
const time = (iso: string | undefined) => number(Date.parse(iso ?? ''))

export function cloudRuleToAlert(rule: CloudAlertRule): Alert | undefined {
  const fields = cloudRuleToAlertFields(rule.ruleSnapshot ?? snapshotOf(rule))
  if (!fields) return undefined
  return {
    ...fields,
    id: rule.clientId,
    cloudAlertId: rule.id,
    cloudNotifyPush: rule.notifyPush,
    code: fields.code ?? rule.symbol,
    name: rule.name,
    message: rule.message,
    createdAt: time(rule.createdAt) ?? Date.now(),
    soundSettings: { volume: DEFAULT_ALERT_VOLUME },
    notificationSettings: {
      ...DEFAULT_NOTIFICATION_SETTINGS,
      emailEnabled: rule.notifyEmail,
      emailAddress: rule.notifyEmailAddress ?? '',
      smsEnabled: rule.notifySMS,
      smsPhone: rule.notifySMSPhone ?? '',
      webhookEnabled: rule.webhookEnabled,
      webhookUrl: rule.webhookUrl ?? '',
      webhookSecret: rule.webhookSecret ?? '',
      ...(typeof rule.notifyWechat === 'boolean' && { wechatEnabled: rule.notifyWechat }),
    },
    enabled: rule.enabled,
    enablementIntent: undefined,
    triggered: rule.triggerCount > 0,
    triggeredAt: time(rule.triggeredAt),
    triggerCount: rule.triggerCount,
    expiresAt: time(rule.expiresAt) ?? fields.expiresAt,
    runtimeStatus: rule.status,
    cloudExecution: rule.cloudExecution,
    lastEvaluatedAt: time(rule.lastEvaluatedAt),
    lastEvaluationStatus: rule.lastEvaluationStatus,
    lastEvaluationMessage: rule.lastEvaluationMessage,
    lastEvaluator: rule.lastEvaluator,
    statusReason: rule.statusReason ?? undefined,
    deliveryFailure: rule.deliveryFailure ?? undefined,
    ruleSchemaVersion: rule.ruleSchemaVersion,
    ruleVersion: rule.ruleVersion,
    ruleHash: rule.ruleHash ?? undefined,
    targetScope: rule.targetScope ?? fields.targetScope,
    targetRef: rule.targetRef ?? fields.targetRef,
  }
}

export function snapshotOf(
  rule: Pick<CloudAlertRule, 'symbol' | 'type' | 'params' | 'targetScope' | 'targetRef'>,
): CloudAlertRuleSnapshot {
  const { symbol, type, params } = rule
  return {
    symbol,
    type,
    operator: text(params?.['operator']),
    frequency: text(params?.['frequency']),
    target: { scope: rule.targetScope, ref: rule.targetRef },
    logic: params?.['logicOperator'] === 'OR' ? 'OR' : 'AND',
    execution: { timeframe: text(params?.['timeframe']) },
    legacy: { type, params },
  }
}

export function cloudRuleToAlertFields(snapshot: CloudAlertRuleSnapshot): RuleFields | undefined {
  const params = snapshot.legacy?.params
  const type = snapshot.type ?? snapshot.legacy?.type
  if (!params || !type) return undefined
  const operator = choice(snapshot.operator, ALERT_OPERATORS)
  const frequency = choice(snapshot.frequency, ALERT_FREQUENCIES)
  const targetScope = choice(snapshot.target?.scope, TARGET_SCOPES) ?? 'symbol'
  const alertSource = choice(type, ALERT_SOURCES) ?? 'price'
  const conditions = normalizeCloudAlertConditions(params)
  const drawingType = text(params['drawingType'])
  return {
    code: snapshot.symbol,
    type: choice(type, QUOTE_CONDITION_TYPES) ?? 'price_above',
    value: number(params['threshold'] ?? params['price'] ?? params['changePercent'] ?? params['volume']) ?? 0,
    enabled: true,
    triggered: false,
    triggeredAt: undefined,
    lastTriggeredAt: undefined,
    triggerCount: 0,
    alertSource,
    condition:
      choice(params['condition'], ['above', 'below', 'cross'] as const) ??
      directionOf(operator ?? defaultOperatorOf(type)),
    operator,
    frequency,
    repeat: frequency ? frequency !== 'once' : params['repeat'] === true,
    oneShot: frequency ? frequency === 'once' : params['oneShot'] === true,
    logicOperator: snapshot.logic === 'OR' || params['logicOperator'] === 'OR' ? 'OR' : 'AND',
    targetScope,
    targetRef: targetScope === 'watchlist_group' ? snapshot.target?.ref : undefined,
    serverConditions: conditions.length > 0 ? conditions : undefined,
    conditions: alertSource === 'price' ? conditions : [],
    timeframe: normalizeAlertTimeframe(params['timeframe']) ?? normalizeAlertTimeframe(snapshot.execution?.timeframe),
    expiresAt: number(params['expiresAt']),
    cooldownMs: number(params['cooldownMs']),
    ...indicatorFieldsOf(params),
    indicatorSubject: choice(params['subject'], ['close'] as const),
    drawingId: text(params['drawingId']),
    drawingSnapshot: drawingType ? { type: drawingType, points: listOf(params['drawingPoints']) } : undefined,
    scriptName: text(params['scriptName']),
    strategyId: text(params['strategyId']),
    scriptCode: text(params['scriptCode']),
    triggerSources: listOf(params['triggerSources']).filter((source) => typeof source === 'string'),
    aiThesisContext: record<Fields>(params['aiThesisContext']),
  }
}

export function normalizeCloudAlertConditions(params: Fields): AlertCondition[] {
  return listOf(params['conditions'])
    .flatMap((entry, index) => readCondition(fieldsOf(entry), index) ?? [])
    .slice(0, MAX_ALERT_CONDITIONS)
}

function readCondition(entry: Fields, index: number): AlertCondition | undefined {
  const type = choice(entry['type'], CONDITION_TYPES)
  const value = number(entry['value']) ?? (isOneOf(type, TYPES_WITHOUT_VALUE) ? 0 : undefined)
  if (!type || value === undefined) return undefined
  return withoutUndefined({
    id: text(entry['id']) || `condition-${index + 1}`,
    type,
    value,
    enabled: entry['enabled'] !== false,
    operator: choice(entry['operator'], ALERT_OPERATORS),
    timeframe: normalizeAlertTimeframe(entry['timeframe']),
    period: number(entry['period']),
    subject: choice(entry['subject'], ['close'] as const),
    ...indicatorFieldsOf(entry),
  })
}

function indicatorFieldsOf(fields: Fields): IndicatorFields {
  const params = record<Fields>(fields['indicatorParams'])
  const isUsable = ([, value]: [string, unknown]) => [value].flat().every(isFiniteNumber)
  return {
    indicatorType: text(fields['indicatorType']),
    indicatorKey: text(fields['indicatorKey']),
    indicatorParams: params && (Object.fromEntries(Object.entries(params).filter(isUsable)) as AlertIndicatorParams),
    crossConfig: record<CrossConfig>(fields['crossConfig']),
    divergenceConfig: record<DivergenceConfig>(fields['divergenceConfig']),
  }
}
