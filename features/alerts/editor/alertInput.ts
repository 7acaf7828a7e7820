// From the editor's cards to the fields of an alert. `contentsOfAlert` in `catalog.ts` is the way back.
import { directionOf, type Alert, type AlertFrequency, type IndicatorFields } from '#packages/core/alerts/Alert.ts'
import { CROSS_PAIR_INDICATORS } from '#packages/core/alerts/alertIndicators.ts'
import {
  indicatorAlertFields,
  toServerCondition,
  type IndicatorAlertSpec,
} from '#packages/core/alerts/indicatorAlertSpecs.ts'
import {
  crossPeriods,
  effectivePeriod,
  type IndicatorConditionForm,
  type PickContent,
  type StrategySignal,
} from './conditionForms.ts'
import { findStrategyTemplate } from './strategyTemplates.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/**
 * The type follows from the operator, so the two agree in what is stored: `crossing_down` goes
 * with `price_below`.
 */
const PRICE_TYPES = {
  crossing_up: 'price_above',
  crossing_down: 'price_below',
  crossing: 'price_cross',
} as const
/**
 * Used in both directions: `contentsOfAlert` looks for the signal whose list equals the stored
 * one. If a list changes here, alerts saved with the former one no longer match and can't be
 * opened in the editor.
 */
export const SIGNAL_SOURCES: Record<StrategySignal, string[]> = {
  entry: ['strategy_entry'],
  exit: ['strategy_exit'],
  both: ['strategy_entry', 'strategy_exit'],
}

type AlertConditionFields = IndicatorFields &
  Required<Pick<Alert, 'alertSource' | 'value' | 'operator' | 'condition' | 'logicOperator'>> &
  Partial<Pick<Alert, 'type' | 'timeframe' | 'indicatorSubject' | 'serverConditions'>> &
  Pick<Alert, 'frequency' | 'repeat' | 'oneShot' | 'strategyId' | 'scriptName' | 'scriptCode' | 'triggerSources'>

/** Lay an edit over this, so that nothing of the rule's former kind is left. */
export const NO_CONDITION_FIELDS = {
  type: 'price_above',
  conditions: [],
  serverConditions: undefined,
  timeframe: undefined,
  indicatorType: undefined,
  indicatorKey: undefined,
  indicatorParams: undefined,
  indicatorSubject: undefined,
  crossConfig: undefined,
  divergenceConfig: undefined,
  strategyId: undefined,
  scriptName: undefined,
  scriptCode: undefined,
  triggerSources: undefined,
} satisfies Partial<Alert>

/**
 * A script alert compares no level, but these fields are required, so it gets fixed ones. `AND` is
 * also what `contentsOfAlert` demands before it opens an alert again.
 */
const SIGNAL = { value: 0, operator: 'signal', condition: 'cross', logicOperator: 'AND' } as const

/** The cards must have passed `validateAlertPicks`. The first one decides the kind of alert. */
export function buildAlertInputFromPicks(
  picks: readonly PickContent[],
  timeframe: string,
  frequency: AlertFrequency,
): AlertConditionFields {
  // With no cards this is undefined and the next line throws, which is why `summarizePicks` looks
  // at the length first.
  const first = picks[0]!
  // Three fields say the same thing and must agree: `once` gives `repeat: false` and `oneShot:
  // true`, any other frequency the reverse.
  const repetition = { frequency, repeat: frequency !== 'once', oneShot: frequency === 'once' }
  if (first.type === 'strategy') {
    const { strategyId, signal } = first
    // An id without a template still makes an alert, which then bears the id as its script name.
    const { title: scriptName = strategyId, code: scriptCode = '' } = findStrategyTemplate(strategyId) ?? {}
    const script = { strategyId, scriptName, scriptCode, triggerSources: SIGNAL_SOURCES[signal], timeframe }
    return { ...SIGNAL, ...repetition, ...script, type: 'price_above', alertSource: 'script' }
  }
  if (first.type === 'indicator') {
    const all = picks.flatMap((pick) =>
      pick.type === 'indicator' ? indicatorAlertFields(specOf(pick.condition, timeframe)) : [],
    )
    const serverConditions = all.map((fields, index) => toServerCondition(fields, `c${index + 1}`))
    // The first condition's fields are the alert's own. The list is added from two cards on and
    // repeats the first: two cards give `c1` and `c2`, one card gives no list.
    return { ...all[0]!, ...repetition, ...(all.length > 1 && { serverConditions }) }
  }
  const serverConditions = picks.flatMap((pick, index) => {
    // The number is the card's place, so three cards get `primary-price`, `c2` and `c3`. Unlike
    // for indicators, the list is written for a single card too.
    const id = index === 0 ? 'primary-price' : `c${index + 1}`
    return pick.type === 'price' || pick.type === 'change' ? { id, ...quoteConditionOf(pick), enabled: true } : []
  })
  // The first card is a price or a change by now, so the list has a first entry. Its values are
  // repeated as the alert's own.
  const { type, value, operator } = serverConditions[0]!
  const condition = directionOf(operator)
  return {
    ...repetition,
    type,
    value,
    operator,
    condition,
    alertSource: 'price',
    serverConditions,
    logicOperator: 'AND',
  }
}

function specOf(condition: IndicatorConditionForm, timeframe: string): IndicatorAlertSpec {
  if (condition.kind === 'indicator_cross') {
    const { kind, pair, direction } = condition
    const { fastPeriod, slowPeriod } = crossPeriods(condition)
    // Other pairs send no periods, whatever texts their form holds. `conditionForm` refuses
    // periods for an indicator other than MA, so sending them would keep the alert from being
    // opened again.
    const periods = pair === 'ma_fast_slow' ? [fastPeriod, slowPeriod] : []
    return { condition: kind, indicator: { timeframe, indicator: CROSS_PAIR_INDICATORS[pair], direction, periods } }
  }
  if (condition.kind === 'indicator_divergence') {
    const { kind, indicator, types: divergenceTypes } = condition
    return { condition: kind, indicator: { timeframe, indicator, divergenceTypes } }
  }
  const { indicator, line, operator } = condition
  const period = effectivePeriod(condition)
  // `periods` is left out when the field is blank and the indicator has no default, so that the
  // list does not hold an undefined.
  const facts = { timeframe, indicator, line, operator, ...(period !== undefined && { periods: [period] }) }
  // `subject` tells the closing price against a line from a line against a threshold.
  // `conditionForm` separates the two by it on the way back.
  return condition.kind === 'indicator'
    ? { condition: 'indicator', indicator: { ...facts, threshold: typedNumber(condition.threshold) } }
    : { condition: 'indicator', indicator: facts, subject: 'close' }
}

/**
 * The side of a change is in the type and the operator, not in the sign: 3 below becomes
 * `change_below`, value 3, `crossing_down`.
 */
function quoteConditionOf(pick: Extract<PickContent, { value: string }>) {
  const value = typedNumber(pick.value)
  if (pick.type === 'price') return { type: PRICE_TYPES[pick.operator], value, operator: pick.operator }
  return {
    type: `change_${pick.direction}`,
    value,
    operator: pick.direction === 'above' ? 'crossing_up' : 'crossing_down',
  } as const
}
