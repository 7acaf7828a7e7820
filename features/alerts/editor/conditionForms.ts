// The editable records of the alert editor, and their checks. Numbers are held as the texts that the user typed.
import { MAX_ALERT_CONDITIONS, type CrossConfig, type ValueOperator } from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  CROSS_PAIR_INDICATORS,
  DEFAULT_MA_CROSS,
  isAlertPeriod,
  type AlertIndicator,
  type CrossPair,
  type DivergenceKind,
} from '#packages/core/alerts/alertIndicators.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/**
 * Both limits are themselves allowed. This one applies to the size, so -1e9 passes as well.
 */
const MAX_THRESHOLD = 1e9
const MAX_CHANGE_PERCENT = 1e4

interface LineForm {
  id: string
  indicator: AlertIndicator
  /**
   * Blank stands for the indicator's default, so an untouched field is no error.
   */
  period: string
  /**
   * One of the names that the indicator's `lines` gives for the period. Change the period through
   * `withPeriod`, or the name may no longer be among them.
   */
  line: string
  operator: ValueOperator
}

/** A line against a fixed value. */
export interface ValueConditionForm extends LineForm {
  kind: 'indicator'
  /**
   * May be zero or negative, unlike the value of a price or change card.
   */
  threshold: string
}

/** The closing price against a line. */
interface PriceConditionForm extends LineForm {
  kind: 'indicator_price'
}

export interface CrossConditionForm {
  kind: 'indicator_cross'
  id: string
  pair: CrossPair
  direction: CrossConfig['direction']
  /**
   * Both periods count for the pair `ma_fast_slow` alone. Another pair may hold any text here
   * without an issue.
   */
  fastPeriod: string
  slowPeriod: string
}

export interface DivergenceConditionForm {
  kind: 'indicator_divergence'
  id: string
  indicator: string
  types: DivergenceKind[]
}

export type IndicatorConditionForm =
  | ValueConditionForm
  | PriceConditionForm
  | CrossConditionForm
  | DivergenceConditionForm

/**
 * The lists are needed at run time, where `catalog.ts` tests stored operators and looks up
 * signals, and the types are derived from them so that both stay in step.
 */
export const PRICE_OPERATORS = ['crossing_up', 'crossing_down', 'crossing'] as const
export const STRATEGY_SIGNALS = ['entry', 'exit', 'both'] as const
type PriceOperator = (typeof PRICE_OPERATORS)[number]
export type StrategySignal = (typeof STRATEGY_SIGNALS)[number]

/**
 * What a card says, without what the list needs to show it. `quoteConditionOf` picks out the price
 * and change kinds by their `value`, so another kind with a text `value` would be taken for one of
 * them.
 */
export type PickContent =
  | { type: 'price'; operator: PriceOperator; value: string }
  | { type: 'change'; direction: 'above' | 'below'; value: string }
  | { type: 'indicator'; condition: IndicatorConditionForm }
  | { type: 'strategy'; strategyId: string; signal: StrategySignal }

/** One card of the editor. */
export type AlertPick = PickContent & { uid: string; title: string; catalogKey: string }

/** Whether each card becomes an alert of its own, or all become one whose conditions must all hold. */
export type AlertPickerMode = 'independent' | 'combined'

/**
 * The keys are the `AlertIssue` type, so no issue can lack a message. Those of price and change
 * must begin with the card's type, as `validateAlertPick` puts them together.
 */
export const ISSUE_MESSAGES = {
  period_invalid: 'panelExtras.alertCreate.issue.period',
  threshold_required: 'panelExtras.alertCreate.thresholdRequired',
  threshold_invalid: 'alertsPanel.invalidThreshold',
  cross_periods_invalid: 'panelExtras.alertCreate.issue.crossPeriods',
  divergence_types_required: 'panelExtras.alertCreate.issue.divergenceTypes',
  price_required: 'panelExtras.alertCreate.issue.priceRequired',
  price_invalid: 'panelExtras.alertCreate.thresholdPricePositive',
  change_required: 'panelExtras.alertCreate.issue.changeRequired',
  change_invalid: 'panelExtras.alertCreate.issue.change',
  empty: 'panelExtras.alertCreate.pickedEmpty',
  combined_mixed: 'panelExtras.alertCreate.issue.combinedMixed',
  combined_too_many: 'panelExtras.alertCreate.issue.combinedTooMany',
}

type AlertIssue = keyof typeof ISSUE_MESSAGES

export function conditionIndicator(condition: IndicatorConditionForm): AlertIndicator | undefined {
  if (condition.kind === 'indicator_divergence') return undefined
  return condition.kind === 'indicator_cross' ? CROSS_PAIR_INDICATORS[condition.pair] : condition.indicator
}

/** NaN for an entry that is no number. */
export function effectivePeriod({ period, indicator }: Pick<LineForm, 'period' | 'indicator'>): number | undefined {
  // Spaces alone count as blank. Undefined means that the indicator has no default, which is not
  // an error, while NaN is.
  return period.trim() ? typedNumber(period) : ALERT_INDICATOR_SPECS[indicator].defaultPeriod
}

export function crossPeriods({ fastPeriod, slowPeriod }: CrossConditionForm): {
  fastPeriod: number
  slowPeriod: number
} {
  // Each side falls back by itself, so a typed slow period is compared with the default fast one
  // if that field is blank.
  return {
    fastPeriod: fastPeriod.trim() ? typedNumber(fastPeriod) : DEFAULT_MA_CROSS.fast,
    slowPeriod: slowPeriod.trim() ? typedNumber(slowPeriod) : DEFAULT_MA_CROSS.slow,
  }
}

/** The period that names a line while the entry is being typed: the default stands in for one that is not usable. */
export function linePeriod(condition: Pick<LineForm, 'period' | 'indicator'>): number {
  const period = effectivePeriod(condition)
  // For an indicator without a default the result is 0, so callers get a number in any case.
  return isAlertPeriod(period) ? period : (ALERT_INDICATOR_SPECS[condition.indicator].defaultPeriod ?? 0)
}

/** A line whose name holds the period, such as ma20, follows it. */
export function withPeriod<Form extends LineForm>(condition: Form, period: string): Form {
  const lines = ALERT_INDICATOR_SPECS[condition.indicator].lines(linePeriod({ ...condition, period }))
  // A name without the period is found again and stays. If ma20 is chosen and the new period's
  // lines no longer hold it, the first of them is taken, whatever place the former one had.
  return { ...condition, period, line: lines.includes(condition.line) ? condition.line : lines[0]! }
}

export function validateIndicatorCondition(condition: IndicatorConditionForm): AlertIssue | undefined {
  if (condition.kind === 'indicator_divergence')
    return condition.types.length > 0 ? undefined : 'divergence_types_required'
  if (condition.kind === 'indicator_cross') {
    const { fastPeriod, slowPeriod } = crossPeriods(condition)
    // The fast period must be strictly smaller, so 10 and 10 fail.
    const areSound = isAlertPeriod(fastPeriod) && isAlertPeriod(slowPeriod) && fastPeriod < slowPeriod
    return areSound || condition.pair !== 'ma_fast_slow' ? undefined : 'cross_periods_invalid'
  }
  // An indicator without a period gives undefined, and the 1 stands in so that it is not refused
  // for that.
  if (!isAlertPeriod(effectivePeriod(condition) ?? 1)) return 'period_invalid'
  if (condition.kind === 'indicator_price') return undefined
  if (!condition.threshold.trim()) return 'threshold_required'
  // NaN is not `<=` anything, so a text that is no number ends in `threshold_invalid` without a
  // test of its own.
  return Math.abs(typedNumber(condition.threshold)) <= MAX_THRESHOLD ? undefined : 'threshold_invalid'
}

export function validateAlertPick(pick: PickContent): AlertIssue | undefined {
  if (pick.type === 'strategy') return undefined
  if (pick.type === 'indicator') return validateIndicatorCondition(pick.condition)
  if (!pick.value.trim()) return `${pick.type}_required`
  const value = typedNumber(pick.value)
  // NaN fails the first comparison and infinity the second. A change of 10000 passes, 10001 does
  // not, and a price has no other upper limit.
  return value > 0 && value <= (pick.type === 'change' ? MAX_CHANGE_PERCENT : Number.MAX_VALUE)
    ? undefined
    : `${pick.type}_invalid`
}

/** A saved alert may combine a price with the day's change. `opened` holds its cards, whose kinds stay together. */
export function validateAlertPicks(
  mode: AlertPickerMode,
  picks: readonly AlertPick[],
  opened: readonly AlertPick[] = [],
): { issue: AlertIssue; uid?: string; index?: number } | undefined {
  if (picks.length === 0) return { issue: 'empty' }
  // The first card with an issue ends the search, and its uid and index let the caller point to
  // it.
  for (const [index, pick] of picks.entries()) {
    const issue = validateAlertPick(pick)
    if (issue) return { issue, uid: pick.uid, index }
  }
  // The rules below concern cards that share one alert. Independent cards may be of mixed kinds
  // and of any number.
  if (mode === 'independent' || picks.length === 1) return undefined
  const isOneKind = picks.every(({ type }) => type === picks[0]!.type)
  // If a price and a change were opened together, price, price, change passes. If only prices were
  // opened, adding a change does not.
  const isAsSaved = picks.every(({ type }) => opened.some((card) => card.type === type))
  // Two strategies are of one kind and still refused, since `buildAlertInputFromPicks` reads the
  // first one alone.
  if (picks[0]!.type === 'strategy' || !(isOneKind || isAsSaved)) return { issue: 'combined_mixed' }
  return picks.length > MAX_ALERT_CONDITIONS ? { issue: 'combined_too_many' } : undefined
}
