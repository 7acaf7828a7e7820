// Turns a rule's parameters into what the evaluator checks. This is also the door: what passes can be computed.
import { readChoice, readList, readRecord, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import {
  ALERT_FREQUENCIES,
  DEFAULT_COOLDOWN_MS,
  defaultOperatorOf,
  MAX_ALERT_CONDITIONS,
  STRATEGY_TRIGGER_SOURCES,
  VALUE_OPERATORS,
  type AlertIndicatorParams,
  type AlertLogic,
  type ValueOperator,
} from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  ALERT_TIMEFRAMES,
  alertIndicatorOf,
  CROSS_DIRECTIONS,
  CROSS_PAIRS,
  DEFAULT_ALERT_TIMEFRAME,
  DEFAULT_MA_CROSS,
  DIVERGENCE_INDICATORS,
  DIVERGENCE_KINDS,
  isAlertPeriod,
  MAX_ALERT_PERIOD,
  type AlertTimeframe,
  type CrossPair,
} from '#packages/core/alerts/alertIndicators.ts'
import { divergenceIndicatorDefinition } from '#packages/core/analysis/divergence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AlertRuleContent } from '#packages/core/wire/alerts.ts'
import { MAX_SCRIPT_LENGTH } from '#packages/core/wire/scriptSync.ts'
import {
  crossCondition,
  divergenceCondition,
  lineCondition,
  quoteCondition,
  type Condition,
  type QuoteReading,
} from './conditions.ts'
import { lineOf, type Line } from './Feed.ts'

/**
 * The greatest time that a JavaScript `Date` can hold.
 */
const MAX_TIME_MS = 8.64e15

interface Repetition {
  isOnce: boolean
  /**
   * The least distance between two hits. With 60000, a hit 59999 ms after the last one is dropped,
   * and one at 60000 ms counts.
   */
  cooldownMs: number
  /** This is infinite for a rule that never expires. */
  expiresAtMs: number
}

export interface ConditionsPlan extends Repetition {
  kind: 'conditions'
  /**
   * With 'AND' a single unknown verdict keeps the rule warming. With 'OR' it warms only while
   * every verdict is unknown.
   */
  logic: AlertLogic
  /**
   * The order matters: when several hold at once, a hit reports the reading of the first.
   */
  conditions: Condition[]
}

export interface StrategyPlan extends Repetition {
  kind: 'strategy'
  code: string
  timeframe: AlertTimeframe
  /**
   * `StrategyWatch` drops the fills of other sources after the run, so this does not change how
   * the script trades.
   */
  sources: string[]
}

export type RulePlan = ConditionsPlan | StrategyPlan

/** A row for each type of condition. It returns undefined for a form that the evaluator cannot check. */
const CONDITIONS: Record<string, (fields: Fields) => Condition | undefined> = {
  price_above: onQuote('price'),
  price_below: onQuote('price'),
  price_cross: onQuote('price'),
  change_above: onQuote('change', Math.abs),
  change_below: onQuote('change', (percent) => -Math.abs(percent)),
  volume_above: onQuote('volume'),
  volume_below: onQuote('volume'),
  indicator: readLineCondition,
  indicator_cross: readCrossCondition,
  indicator_divergence: readDivergenceCondition,
}

/**
 * The fast line must come first. `crossCondition` subtracts the second from the first, and swapped
 * lines would turn a golden cross into a death cross.
 */
const CROSS_LINES: Record<CrossPair, (config: Fields) => [fast: Line, slow: Line]> = {
  ma_fast_slow: (config) => {
    // Each period falls back by itself, so a lone fast period is still compared with the default
    // slow one.
    const fast = readPeriod(config['fastPeriod'] ?? DEFAULT_MA_CROSS.fast)
    const slow = readPeriod(config['slowPeriod'] ?? DEFAULT_MA_CROSS.slow)
    // Equal periods would leave a gap of zero on every bar and could never cross.
    if (fast >= slow) throw new InvalidField('fastPeriod', 'must be below the slow one')
    return [lineOf('MA', { periods: [fast] }, `ma${fast}`), lineOf('MA', { periods: [slow] }, `ma${slow}`)]
  },
  macd_dif_dea: ({ macdFast: fast, macdSlow: slow, macdSignal: signal }) => {
    // Settings that were not given are dropped by `readParams`, so they cannot overwrite the
    // defaults spread before them.
    const params = { ...ALERT_INDICATOR_SPECS.MACD.params(0), ...readParams({ fast, slow, signal }) }
    return [lineOf('MACD', params, 'dif'), lineOf('MACD', params, 'dea')]
  },
  kdj_k_d: ({ kdjPeriod }) => {
    const params = { period: readPeriod(kdjPeriod ?? ALERT_INDICATOR_SPECS.KDJ.defaultPeriod) }
    return [lineOf('KDJ', params, 'k'), lineOf('KDJ', params, 'd')]
  },
}

/** Throws `InvalidField` for a malformed rule. Returns undefined for a sound one that cannot be checked here. */
export function planRule({ type, params, targetScope }: AlertRuleContent): RulePlan | undefined {
  // `frequency` wins over `repeat`, and only a literal true repeats: the text 'true' gives 'once'.
  const frequency = params['frequency'] ?? (params['repeat'] === true ? 'every_time' : 'once')
  // This is read before the exits below, so a malformed repetition throws even for a rule that
  // cannot be checked here.
  const repetition = {
    isOnce: readChoice('frequency', frequency, ALERT_FREQUENCIES) === 'once',
    cooldownMs: readWhole('cooldownMs', params['cooldownMs']) ?? DEFAULT_COOLDOWN_MS,
    expiresAtMs: readWhole('expiresAt', params['expiresAt'], 0, MAX_TIME_MS) ?? Infinity,
  }
  if (targetScope !== 'symbol') return undefined
  if (type === 'script') return { kind: 'strategy', ...repetition, ...readStrategy(params) }
  // A plain lookup would also find inherited names such as 'toString'.
  if (!Object.hasOwn(CONDITIONS, type)) return undefined

  const conditions = conditionFields(type, params).map((fields) => {
    // An unknown type in the list throws, while an unknown type of the rule itself has already
    // returned undefined.
    const conditionType = readChoice('type', fields['type'], Object.keys(CONDITIONS))
    // The rule's timeframe is only a fallback: a condition's own field is spread later and
    // replaces it.
    return CONDITIONS[conditionType]!({ timeframe: params['timeframe'], ...fields })
  })
  // One condition that cannot be checked rules out the whole rule. Leaving it out would make an
  // 'AND' rule hit too easily.
  if (!conditions.every((condition) => condition !== undefined)) return undefined
  return { kind: 'conditions', ...repetition, logic: params['logicOperator'] === 'OR' ? 'OR' : 'AND', conditions }
}

/** A rule's own fields say its condition, unless its list holds one of that type. Secondary conditions are only listed. */
function conditionFields(type: string, params: Fields): Fields[] {
  // The limit applies to the list as it was sent, before the disabled entries are dropped.
  const listed = readList('conditions', params['conditions'] ?? [], MAX_ALERT_CONDITIONS)
    .map((entry) => readRecord('Each condition', entry))
    .filter(({ enabled }) => enabled !== false)
  const first = listed.findIndex((fields) => fields['type'] === type)
  // The entry keeps its place in a copy of the list. The rule's operator only fills in for one
  // that the entry lacks.
  if (first >= 0) return listed.with(first, { operator: params['operator'], ...listed[first] })
  // A threshold of 0 is a value and is used. Only a null or missing field passes on to the next.
  const value = params['threshold'] ?? params['price'] ?? params['changePercent'] ?? params['volume']
  return [{ ...params, type, value }, ...listed]
}

/**
 * `toLevel` settles the sign: for `change_below`, both 3 and −3 give the level −3. `CONDITIONS`
 * calls this while the module loads, which works because function declarations are hoisted.
 */
function onQuote(reading: QuoteReading, toLevel = (value: number) => value) {
  return (fields: Fields) =>
    // A change over a number of bars is not the quote's change.
    fields['period'] === undefined
      ? quoteCondition(reading, readOperator(fields), toLevel(readValue(fields)))
      : undefined
}

function readLineCondition(fields: Fields): Condition | undefined {
  const indicator = alertIndicatorOf(readText('indicatorType', fields['indicatorType']))
  if (!indicator) return undefined
  const {
    lines,
    params: paramsOf,
    defaultPeriod = 0,
    engineType = indicator,
    engineLine,
  } = ALERT_INDICATOR_SPECS[indicator]
  const given = readParams(fields['indicatorParams'] ?? {})
  // Takes `period`, or else the first of `periods`: [10, 20] gives 10, and an empty list gives the
  // default.
  const [period = defaultPeriod] = [given['period'] ?? given['periods'] ?? []].flat()
  // The allowed keys depend on the period just chosen, and the first of them is the default.
  const key = readChoice('indicatorKey', fields['indicatorKey'] ?? lines(period)[0], lines(period))
  const line = lineOf(engineType, { ...paramsOf(period), ...given }, engineLine ?? key)
  // For 'close' no value is read, and the comparison turns round: 'greater_than' then means that
  // the close is above the line.
  const level = fields['subject'] === 'close' ? 'close' : readValue(fields)
  return lineCondition(readTimeframe(fields), line, readOperator(fields), level)
}

function readCrossCondition(fields: Fields): Condition {
  const config = readRecord('crossConfig', fields['crossConfig'])
  const lines = CROSS_LINES[readChoice('pair', config['pair'], CROSS_PAIRS)](config)
  return crossCondition(readTimeframe(fields), lines, readChoice('direction', config['direction'], CROSS_DIRECTIONS))
}

function readDivergenceCondition(fields: Fields): Condition {
  const config = readRecord('divergenceConfig', fields['divergenceConfig'])
  // The choice is checked before it is put in capitals, so it must be sent as
  // `DIVERGENCE_INDICATORS` spells it.
  const type = readChoice('indicator', config['indicator'], DIVERGENCE_INDICATORS).toUpperCase()
  const line = lineOf(type, readParams(config['indicatorParams'] ?? {}), divergenceIndicatorDefinition(type)!.sourceKey)
  const kinds = readSome('types', config['types'], DIVERGENCE_KINDS)
  // A wider window also allows later hits, up to twice the window plus one bar after the
  // divergence ends: 21 bars for a window of 10.
  return divergenceCondition(readTimeframe(fields), line, kinds, readWhole('pivotWindow', config['pivotWindow'], 2, 10))
}

/**
 * The script is not run here. Its errors appear later, as the status 'error' of its
 * `StrategyWatch`.
 */
function readStrategy(params: Fields) {
  // A missing or empty list means all sources. It is replaced before `readSome`, which would
  // refuse an empty one.
  const sources = readList('triggerSources', params['triggerSources'] ?? [])
  return {
    code: readText('scriptCode', params['scriptCode'], MAX_SCRIPT_LENGTH),
    timeframe: readTimeframe(params),
    sources: readSome(
      'triggerSources',
      sources.length > 0 ? sources : STRATEGY_TRIGGER_SOURCES,
      STRATEGY_TRIGGER_SOURCES,
    ),
  }
}

/**
 * The list may be no longer than the choices. Repeated items stay in the result.
 */
function readSome<Choice extends string>(name: string, value: unknown, choices: readonly Choice[]): Choice[] {
  const chosen = readList(name, value, choices.length).map((item) => readChoice(name, item, choices))
  if (chosen.length === 0) throw new InvalidField(name, 'must not be empty')
  return chosen
}

/**
 * Without an operator, the condition's type decides.
 */
function readOperator({ operator, type }: Fields): ValueOperator {
  return readChoice('operator', operator ?? defaultOperatorOf(String(type)), VALUE_OPERATORS)
}

function readValue({ value }: Fields): number {
  if (!isFiniteNumber(value)) throw new InvalidField('value', 'must be a number')
  return value
}

/**
 * The default stands in for undefined only. A null goes on to `readChoice`.
 */
function readTimeframe({ timeframe = DEFAULT_ALERT_TIMEFRAME }: Fields): AlertTimeframe {
  return readChoice('timeframe', timeframe, ALERT_TIMEFRAMES)
}

function readPeriod(value: unknown): number {
  if (!isAlertPeriod(value)) throw new InvalidField('period', `must be a whole number from 1 to ${MAX_ALERT_PERIOD}`)
  return value
}

/**
 * Every setting but `periods` and `stdDev` is checked as a period, whatever its name, so a new
 * setting of another kind needs its own branch.
 */
function readParams(value: unknown): AlertIndicatorParams {
  const params = withoutUndefined(readRecord('indicatorParams', value))
  for (const [name, given] of Object.entries(params)) {
    if (name === 'periods') readList(name, given, MAX_ALERT_CONDITIONS).forEach(readPeriod)
    else if (name === 'stdDev') readValue({ value: given })
    else readPeriod(given)
  }
  return params as AlertIndicatorParams
}
