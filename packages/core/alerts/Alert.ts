import type { Fields } from '#packages/core/records/readFields.ts'

/** The conditions that are read from a quote. */
export const QUOTE_CONDITION_TYPES = [
  'price_above',
  'price_below',
  'price_cross',
  'change_above',
  'change_below',
  'volume_above',
  'volume_below',
] as const
/** The conditions that are read from closed bars. */
export const INDICATOR_CONDITION_TYPES = ['indicator', 'indicator_cross', 'indicator_divergence'] as const
export const CONDITION_TYPES = [...QUOTE_CONDITION_TYPES, ...INDICATOR_CONDITION_TYPES] as const
/** Every source but "price" is also the type of its rule at the service. */
export const ALERT_SOURCES = ['price', ...INDICATOR_CONDITION_TYPES, 'drawing', 'script'] as const
export const VALUE_OPERATORS = ['crossing_up', 'crossing_down', 'crossing', 'greater_than', 'less_than'] as const
export const ALERT_OPERATORS = [...VALUE_OPERATORS, 'signal'] as const
export const ALERT_FREQUENCIES = ['once', 'every_time'] as const
export const TARGET_SCOPES = ['symbol', 'watchlist', 'watchlist_group'] as const
export const STRATEGY_TRIGGER_SOURCES = ['strategy_entry', 'strategy_exit'] as const
export type StrategyTriggerSource = (typeof STRATEGY_TRIGGER_SOURCES)[number]

export const MAX_ALERT_CONDITIONS = 5
export const DEFAULT_COOLDOWN_MS = 60_000
export const DEFAULT_ALERT_VOLUME = 0.65

type AlertSource = (typeof ALERT_SOURCES)[number]
export type ValueOperator = (typeof VALUE_OPERATORS)[number]
export type AlertOperator = (typeof ALERT_OPERATORS)[number]
export type AlertFrequency = (typeof ALERT_FREQUENCIES)[number]
export type TargetScope = (typeof TARGET_SCOPES)[number]
type AlertDirection = 'above' | 'below' | 'cross'
export type AlertLogic = 'AND' | 'OR'
export type EnablementIntent = 'user_pause' | 'user_resume'
export type AlertIndicatorParams = Record<string, number | number[]>

export interface CrossConfig {
  pair: string
  direction: 'golden' | 'death' | 'both'
  fastPeriod?: number
  slowPeriod?: number
  macdFast?: number
  macdSlow?: number
  macdSignal?: number
  kdjPeriod?: number
}

export interface DivergenceConfig {
  version: number
  indicator: string
  types: string[]
  indicatorParams?: AlertIndicatorParams
  pivotWindow?: number
}

/** What an indicator condition says, whether it stands in a rule's own fields or in one of its conditions. */
export interface IndicatorFields {
  indicatorType?: string
  indicatorKey?: string
  indicatorParams?: AlertIndicatorParams
  crossConfig?: CrossConfig
  divergenceConfig?: DivergenceConfig
}

export interface AlertCondition extends IndicatorFields {
  id: string
  type: string
  value: number
  enabled: boolean
  operator?: AlertOperator
  timeframe?: string
  period?: number
  /** The closing price is compared with the line, in place of the line with `value`. */
  subject?: 'close'
}

export interface AlertNotificationSettings {
  desktopNotification: boolean
  /** The system notification stays until it is dismissed. */
  persistent: boolean
  emailEnabled: boolean
  emailAddress: string
  smsEnabled: boolean
  smsPhone: string
  webhookEnabled: boolean
  webhookUrl: string
  /** The handle that the service gave for the secret, never the secret itself. */
  webhookSecret: string
  wechatEnabled?: boolean
}

type DeliveryChannel = 'email' | 'sms' | 'webhook' | 'wechat'

export interface DeliveryFailure {
  channel: DeliveryChannel
  message: string
}

/** A rule as the page keeps it. Its `id` is the `clientId` of the service's copy. */
export interface Alert extends IndicatorFields {
  id: string
  code: string
  name: string
  message?: string
  enabled: boolean
  /** Without it the service keeps its own `enabled`, so that a device with an old copy cannot re-arm a rule. */
  enablementIntent?: EnablementIntent

  /** `type` and `value` are copies from the first of `conditions`. */
  type: string
  value: number
  conditions: AlertCondition[]
  /** When there are any, these are uploaded in place of `conditions`. */
  serverConditions?: AlertCondition[]
  logicOperator: AlertLogic
  condition?: AlertDirection
  operator?: AlertOperator
  alertSource?: AlertSource
  timeframe?: string
  volumeCondition?: { condition: 'above' | 'below'; value: number } | null
  percentChange?: { condition: 'above' | 'below'; value: number; period?: number } | null
  indicatorSubject?: 'close'
  drawingId?: string
  drawingSnapshot?: { type: string; points: unknown[] }
  scriptName?: string
  strategyId?: string
  scriptCode?: string
  triggerSources?: string[]
  patternName?: string
  patternId?: string
  direction?: string
  strength?: number
  importance?: number
  description?: string
  aiThesisContext?: Fields

  frequency?: AlertFrequency
  repeat?: boolean
  oneShot?: boolean
  cooldownMs?: number
  expiresAt?: number
  triggered: boolean
  triggeredAt?: number
  lastTriggeredAt?: number
  triggerCount: number
  createdAt: number
  /** Stored rules have it, but nothing plays it: sound is a matter of the device (`features/alerts/delivery/`). */
  soundSettings: { volume: number }
  notificationSettings: AlertNotificationSettings
  /** When the user last chose `desktopNotification` and `persistent`, which only the stored record holds. */
  noticeChosenAt?: number

  cloudAlertId?: string
  cloudNotifyPush?: boolean
  cloudExecution?: CloudExecution
  targetScope?: TargetScope
  targetRef?: string
  runtimeStatus?: string
  lastEvaluatedAt?: number
  lastEvaluationStatus?: string
  lastEvaluationMessage?: string
  lastEvaluator?: string
  statusReason?: string
  deliveryFailure?: DeliveryFailure
  ruleSchemaVersion?: number
  ruleVersion?: number
  ruleHash?: string
}

export interface CloudExecution {
  classification: 'executable' | 'rejected' | 'pending_capability' | 'pending_target_expansion'
  activationState: 'active' | 'pending_capability' | 'disabled'
}

export const DEFAULT_NOTIFICATION_SETTINGS: AlertNotificationSettings = {
  desktopNotification: true,
  persistent: false,
  emailEnabled: false,
  emailAddress: '',
  smsEnabled: false,
  smsPhone: '',
  webhookEnabled: false,
  webhookUrl: '',
  webhookSecret: '',
}

/** The operator of a rule or a condition that names none. */
export function defaultOperatorOf(type: string): AlertOperator {
  if (type === 'price_below' || type === 'change_below' || type === 'volume_below') return 'crossing_down'
  if (type === 'price_cross') return 'crossing'
  return ['script', 'indicator_divergence', 'indicator_cross'].includes(type) ? 'signal' : 'crossing_up'
}

export function directionOf(operator: AlertOperator): AlertDirection {
  if (operator === 'crossing_down' || operator === 'less_than') return 'below'
  return operator === 'crossing' || operator === 'signal' ? 'cross' : 'above'
}
