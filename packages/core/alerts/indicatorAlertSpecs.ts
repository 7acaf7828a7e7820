// The compact description of an alert's indicator conditions. Their texts are made from it, and new rules as well.
import {
  directionOf,
  INDICATOR_CONDITION_TYPES,
  VALUE_OPERATORS,
  type Alert,
  type AlertCondition,
  type CrossConfig,
  type IndicatorFields,
  type ValueOperator,
} from './Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  ALERT_TIMEFRAMES,
  alertIndicatorOf,
  CROSS_PAIR_INDICATORS,
  CROSS_PAIRS,
  DIVERGENCE_INDICATORS,
  DIVERGENCE_KINDS,
  isAlertPeriod,
  type AlertIndicator,
  type CrossPair,
  type DivergenceKind,
} from './alertIndicators.ts'
import { isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const DIVERGENCE_CONFIG_VERSION = 2

export interface IndicatorAlertSpec {
  condition: (typeof INDICATOR_CONDITION_TYPES)[number]
  indicator: {
    timeframe: string
    /** The indicator's type, in upper case. */
    indicator: string
    periods?: number[]
    direction?: CrossConfig['direction']
    divergenceTypes?: DivergenceKind[]
    pivotWindow?: number
    line?: string
    operator?: ValueOperator
    threshold?: number
  }
  subject?: 'close'
}

/** The condition of a rule, as far as an indicator's makes it. */
export type IndicatorAlertFields = IndicatorFields &
  Required<Pick<Alert, 'alertSource' | 'value' | 'operator' | 'condition' | 'logicOperator' | 'timeframe'>> &
  Pick<Alert, 'indicatorSubject'>

/** The fields in which a cross stores its periods, in the order in which a description lists them. */
const CROSS_PERIOD_FIELDS = {
  ma_fast_slow: ['fastPeriod', 'slowPeriod'],
  macd_dif_dea: ['macdFast', 'macdSlow', 'macdSignal'],
  kdj_k_d: ['kdjPeriod'],
} as const satisfies Record<CrossPair, (keyof CrossConfig)[]>

const SIGNAL = { value: 0, operator: 'signal', condition: 'cross', logicOperator: 'AND' } as const

/** Makes a condition from its description, which must be sound. `toIndicatorAlertSpec` is the way back. */
export function indicatorAlertFields({ condition, indicator, subject }: IndicatorAlertSpec): IndicatorAlertFields {
  const { timeframe, indicator: name, periods = [], divergenceTypes = [] } = indicator
  if (condition === 'indicator_cross') {
    const pair = CROSS_PAIRS.find((candidate) => CROSS_PAIR_INDICATORS[candidate] === name)!
    const { direction = 'both' } = indicator
    const ownPeriods = CROSS_PERIOD_FIELDS[pair].map((field, index) => [field, periods[index]])
    const crossConfig = withoutUndefined({ pair, direction, ...Object.fromEntries(ownPeriods) })
    return { ...SIGNAL, alertSource: condition, timeframe, crossConfig }
  }
  if (condition === 'indicator_divergence') {
    const types = DIVERGENCE_KINDS.filter((kind) => divergenceTypes.includes(kind))
    const divergenceConfig = { version: DIVERGENCE_CONFIG_VERSION, indicator: name.toLowerCase(), types }
    return { ...SIGNAL, alertSource: condition, timeframe, divergenceConfig }
  }
  const indicatorType = alertIndicatorOf(name)!
  const { lines: linesOf, params, defaultPeriod = 0 } = ALERT_INDICATOR_SPECS[indicatorType]
  const [period = defaultPeriod] = periods
  const lines = linesOf(period)
  const { line = '', operator = 'crossing', threshold = 0 } = indicator
  return {
    alertSource: condition,
    timeframe,
    operator,
    condition: directionOf(operator),
    logicOperator: 'AND',
    indicatorType,
    indicatorKey: lines.includes(line) ? line : lines[0]!,
    indicatorParams: params(period),
    value: subject ? 0 : threshold,
    ...(subject && { indicatorSubject: subject }),
  }
}

/** Returns undefined unless every condition can be described. */
export function indicatorAlertSpecs(alert: Partial<Alert>): IndicatorAlertSpec[] | undefined {
  const listed =
    alert.serverConditions?.filter(({ enabled, type }) => enabled && isOneOf(type, INDICATOR_CONDITION_TYPES)) ?? []
  const specs =
    listed.length > 1
      ? listed.map((condition) => describeIndicatorCondition({ timeframe: alert.timeframe, ...condition }))
      : [toIndicatorAlertSpec(alert)]
  return specs.every((spec) => spec !== undefined) ? specs : undefined
}

export function toIndicatorAlertSpec(fields: Partial<Alert>): IndicatorAlertSpec | undefined {
  return describeIndicatorCondition(toServerCondition(fields, 'own'))
}

export function toServerCondition(fields: Partial<Alert>, id: string): AlertCondition {
  const { alertSource: type = 'price', value = 0, operator, timeframe, indicatorSubject: subject } = fields
  const { indicatorType, indicatorKey, indicatorParams, crossConfig, divergenceConfig } = fields
  const details = { indicatorType, indicatorKey, indicatorParams, subject, crossConfig, divergenceConfig }
  return withoutUndefined({ id, type, value, enabled: true, operator, timeframe, ...details })
}

/** Undefined for a condition that no indicator makes. */
export function describeIndicatorCondition(condition: AlertCondition): IndicatorAlertSpec | undefined {
  const { type, timeframe, subject } = condition
  if (!isOneOf(timeframe, ALERT_TIMEFRAMES) || !isOneOf(type, INDICATOR_CONDITION_TYPES)) return undefined
  const described = DESCRIBERS[type](condition)
  if (!described) return undefined
  const periods = described.periods.filter(isAlertPeriod)
  const indicator = withoutUndefined({ timeframe, ...described, periods: periods.length > 0 ? periods : undefined })
  return { condition: type, indicator, ...(subject && { subject }) }
}

type Described = Omit<IndicatorAlertSpec['indicator'], 'timeframe' | 'periods'> & { periods: unknown[] }

const DESCRIBERS: Record<IndicatorAlertSpec['condition'], (condition: AlertCondition) => Described | undefined> = {
  indicator({ indicatorType, indicatorKey: line, indicatorParams, operator, value, subject }) {
    const indicator = alertIndicatorOf(indicatorType)
    if (!indicator || !isOneOf(operator, VALUE_OPERATORS)) return undefined
    return {
      indicator,
      periods: periodsOf(indicator, indicatorParams),
      line,
      operator,
      threshold: subject ? undefined : value,
    }
  },
  indicator_cross({ crossConfig: config }) {
    if (!config || !isOneOf(config.pair, CROSS_PAIRS)) return undefined
    const periods = CROSS_PERIOD_FIELDS[config.pair].map((field) => config[field])
    return { indicator: CROSS_PAIR_INDICATORS[config.pair], direction: config.direction, periods }
  },
  indicator_divergence({ divergenceConfig: config }) {
    if (config?.version !== DIVERGENCE_CONFIG_VERSION || !DIVERGENCE_INDICATORS.includes(config.indicator))
      return undefined
    const indicator = config.indicator.toUpperCase()
    const divergenceTypes = DIVERGENCE_KINDS.filter((kind) => listOf(config.types).includes(kind))
    return {
      indicator,
      divergenceTypes,
      periods: periodsOf(indicator, config.indicatorParams),
      pivotWindow: config.pivotWindow,
    }
  },
}

/** Whether these are the periods that an alert on the indicator has by itself. */
export function areUsualPeriods(indicator: AlertIndicator, periods: readonly number[]): boolean {
  const { params, defaultPeriod = 0 } = ALERT_INDICATOR_SPECS[indicator]
  const usual = periodsOf(indicator, params(defaultPeriod))
  return periods.every((period, index) => period === usual[index])
}

/** The periods among an indicator's parameters, whether an alert has them or a chart. */
export function periodsOf(
  indicator: string,
  { periods, period, fast, slow, signal }: Readonly<Record<string, unknown>> = {},
): unknown[] {
  if (Array.isArray(periods)) return periods
  return indicator === 'MACD' ? [fast, slow, signal] : [period]
}
