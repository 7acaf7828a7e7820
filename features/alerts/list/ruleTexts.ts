// How a rule reads: one plain sentence, whatever it watches.
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { findStrategyTemplate } from '#features/alerts/editor/strategyTemplates.ts'
import {
  areUsualPeriods,
  indicatorAlertSpecs,
  type IndicatorAlertSpec,
} from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { defaultOperatorOf, type Alert, type AlertCondition, type AlertLogic } from '#packages/core/alerts/Alert.ts'
import { alertIndicatorOf, DEFAULT_MA_CROSS } from '#packages/core/alerts/alertIndicators.ts'

/**
 * These lines have translated names. `lineText` puts others in capitals, so `k` becomes `K`.
 */
const LABELLED_LINES = ['upper', 'middle', 'lower', 'histogram']
const DRAWING_ID_LENGTH = 6
/** By the rule's type at the service. The kinds of price rule begin with these. */
const KIND_TEXTS = [
  ['price', 'panelExtras.alertCreate.typePrice'],
  ['volume', 'panelExtras.alertCreate.typeVolume'],
  ['change', 'panelExtras.alertCreate.labelChangePercent'],
  ['indicator_cross', 'panelExtras.alertList.indicatorCross'],
  ['indicator_divergence', 'panelExtras.alertList.divergence'],
  ['indicator', 'panelExtras.alertCreate.category.indicator'],
  ['script', 'panelExtras.alertCreate.category.strategy'],
  ['drawing', 'panelExtras.alertList.drawing'],
] as const
/** A text sets its placeholders apart for the sake of Latin names such as MACD. */
const SPACE_WITHIN_CHINESE = /(?<=\p{Script=Han}) (?=\p{Script=Han})/gu

/**
 * Partial, so each reader below has to bring its own default for a field that is missing.
 */
type RuleFields = Partial<Alert>

/**
 * Leaves out empty and undefined parts, so that no stray spaces remain.
 */
const words = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' ')

/** A number as it was entered: never rounded, never with an exponent. */
export function levelText(value: number): string {
  // For example, 0.00000012 stays as it is, where plain conversion gives 1.2e-7, and -1234.5
  // becomes −1234.5, without a grouping comma.
  return value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 12 }).replace('-', '−')
}

export function operatorText(t: Translate, operator: string): string {
  return t(`panelExtras.alertCreate.operator.${operator}`)
}

export function lineText(t: Translate, line: string): string {
  return LABELLED_LINES.includes(line) ? t(`panelExtras.alertCreate.line.${line}`) : line.toUpperCase()
}

/** The conditions of a price rule as the service checks them. */
export function quoteConditionsOf(alert: RuleFields): AlertCondition[] {
  const { serverConditions, conditions = [], operator, type = 'price_above', value = 0 } = alert
  // Server conditions replace the rule's own list as soon as there are any, even if all of them
  // are disabled. `filter` makes a new array, so the `push` below doesn't touch the rule.
  const listed = (serverConditions?.length ? serverConditions : conditions).filter(({ enabled }) => enabled)
  // With nothing enabled in the list, the rule's own type and value are its single condition, so
  // the result is never empty.
  if (listed.length === 0) listed.push({ id: 'own', type, value, enabled: true })
  // The rule's operator belongs to the first condition only. It is spread first, so an operator
  // that the condition carries itself wins.
  return listed.map((condition, index) => (index === 0 && operator ? { operator, ...condition } : condition))
}

/** `happened` is what a strategy has just done. It takes the place of the signals that the rule waits for. */
export function alertSentence(alert: RuleFields, t: Translate, happened?: string): string {
  const { alertSource = 'price', logicOperator = 'AND', timeframe } = alert
  if (alertSource === 'price') {
    return join(
      t,
      logicOperator,
      quoteConditionsOf(alert).map((condition) => quoteConditionText(t, condition)),
    )
  }
  // The source isn't `price` here, so `alertListDescription` can't come back to this function
  // through its `price` case.
  const text = alertListDescription(alert, alertSource, t, happened)
  return timeframe ? `${translateTimeframeLabel(timeframe, t)} · ${text}` : text
}

/** What a rule was about that can't be read any more. */
export function alertKindText(type: string, t: Translate): string {
  // The first match wins, so in `KIND_TEXTS` the longer starts must stand before `indicator`;
  // otherwise `indicator_cross` would read as a plain indicator. A type that matches none is
  // returned as it is.
  const key = KIND_TEXTS.find(([start]) => type.startsWith(start))?.[1]
  return key ? t(key) : type
}

export function alertListDescription(alert: RuleFields, category: string, t: Translate, happened?: string): string {
  const { timeframe, strategyId, drawingId, triggerSources = [] } = alert
  const specs = indicatorAlertSpecs(alert)
  // Readable indicator conditions go before the category. The indicator cases below serve only
  // rules for which there are none.
  if (specs) return indicatorAlertSpecsText(t, specs, alert.logicOperator ?? 'AND')
  switch (category) {
    case 'price':
      return alertSentence(alert, t)
    case 'script': {
      const name = scriptTitleOf(alert) || strategyId || t('panelExtras.alertList.unnamed')
      const source = strategyId
        ? t('panelExtras.alertCreate.listStrategy', { name })
        : t('panelExtras.alertList.scriptSource', { name })
      // Exactly one source names its signal, as `strategy_exit` gives `exit`. None or several read
      // as both.
      const signal = triggerSources.length === 1 ? triggerSources[0]!.replace('strategy_', '') : 'both'
      return `${source} · ${happened ?? signalText(t, signal)}`
    }
    case 'indicator':
      return [alert.indicatorType, alert.indicatorKey].filter(Boolean).join(' · ')
    case 'pattern':
      return t('panelExtras.alertList.patternSource', { name: alert.patternName ?? '' })
    case 'indicator_divergence':
      return timeframe ? t('panelExtras.alertList.divergenceTf', { timeframe }) : t('panelExtras.alertList.divergence')
    case 'indicator_cross':
      return timeframe
        ? t('panelExtras.alertList.indicatorCrossTf', { timeframe })
        : t('panelExtras.alertList.indicatorCross')
    // Takes drawings and any category not named above. The id is cut to its first six characters,
    // so `a1b2c3d4` shows as `a1b2c3`.
    default:
      return drawingId
        ? t('panelExtras.alertList.drawingSource', { id: drawingId.slice(0, DRAWING_ID_LENGTH) })
        : t('panelExtras.alertList.drawing')
  }
}

/** A built-in strategy has a title in each language, of which the rule holds the one that it was made in. */
export function scriptTitleOf({ strategyId, scriptName }: RuleFields): string | undefined {
  return findStrategyTemplate(strategyId)?.title ?? scriptName
}

export function signalText(t: Translate, signal: string): string {
  if (signal === 'both') return t('panelExtras.alertCreate.signalBoth')
  // Anything but `both` and `exit` reads as an entry.
  return signal === 'exit' ? t('panelExtras.alertCreate.signalExit') : t('panelExtras.alertCreate.signalEntry')
}

export function indicatorAlertSpecsText(t: Translate, specs: readonly IndicatorAlertSpec[], logic: AlertLogic): string {
  return join(
    t,
    logic,
    specs.map((spec) => indicatorAlertSpecText(t, spec)),
  )
}

/**
 * A cross names its lines and direction, a divergence its indicator and kinds, and any other
 * condition becomes a comparison of a reading with a level.
 */
export function indicatorAlertSpecText(
  t: Translate,
  { condition, indicator: facts, subject }: IndicatorAlertSpec,
): string {
  const {
    indicator: name,
    periods = [],
    direction = 'both',
    divergenceTypes = [],
    line = '',
    operator,
    threshold,
  } = facts
  if (condition === 'indicator_cross') {
    return words(crossedLines(name, periods), t(`panelExtras.alertCreate.direction.${direction}`))
  }
  if (condition === 'indicator_divergence') {
    const kinds = divergenceTypes.map((kind) => t(`panelExtras.alertCreate.divergenceKind.${kind}`))
    return words(name, kinds.join(t('chartAgent.alertCard.divergenceJoiner')))
  }
  // With a `subject` the price is the reading and the indicator's line is the level. Without one
  // the line itself is read: RSI with a threshold of 70 gives "RSI" as the reading and "70" as the
  // level. A missing threshold leaves the level empty, and `comparison` trims the space that may
  // remain.
  const compared = subject ? namedLine(t, name, line) : threshold === undefined ? '' : levelText(threshold)
  const reading = subject ? t('panelExtras.alertCreate.labelPriceTrigger') : namedLine(t, name, line)
  return comparison(t, reading, operator ?? 'crossing', compared)
}

/** The usual periods of MACD and KDJ go without saying. */
function crossedLines(name: string, periods: readonly number[]): string {
  // Each default steps in by itself, so a lone period of 5 gives MA5 with the default slow line.
  // They serve only MA; other indicators show `periods` as given.
  const [fast = DEFAULT_MA_CROSS.fast, slow = DEFAULT_MA_CROSS.slow] = periods
  if (name === 'MA') return `MA${fast}/MA${slow}`
  const indicator = alertIndicatorOf(name)
  // An indicator that isn't known here goes by its bare name, as do usual periods. Unusual ones
  // are added, in the form `MACD(5, 35, 5)`.
  return !indicator || areUsualPeriods(indicator, periods) ? name : `${name}(${periods.join(', ')})`
}

/** Japanese and Korean put the verb last, so the order of the three parts is the text's. */
function comparison(t: Translate, reading: string, operator: string, level: string): string {
  // Only a space between two Chinese characters is removed; one beside a Latin name or a number
  // stays.
  return t('panelExtras.alertCreate.comparison', { reading, operator: operatorText(t, operator), level })
    .trim()
    .replace(SPACE_WITHIN_CHINESE, '')
}

function quoteConditionText(t: Translate, { type, value, operator = defaultOperatorOf(type) }: AlertCondition): string {
  if (type.startsWith('change_')) {
    // The direction comes from the type and the value loses its sign, so `change_below` with -5
    // reads as down by 5, not by −5. Every other `change_` type reads as up.
    const direction =
      type === 'change_below' ? t('panelExtras.alertCreate.changeDown') : t('panelExtras.alertCreate.changeUp')
    return t('panelExtras.alertCreate.listChange', { direction, value: levelText(Math.abs(value)) })
  }
  const reading = type.startsWith('volume_')
    ? t('panelExtras.alertCreate.typeVolume')
    : t('panelExtras.alertCreate.typePrice')
  return comparison(t, reading, operator, levelText(value))
}

function namedLine(t: Translate, name: string, line: string): string {
  // These stand for the indicator's single line, so its name is enough.
  if (['', 'value', 'willr'].includes(line)) return name
  const label = lineText(t, line)
  // The name isn't said twice: MA with `ma5` gives "MA5", while KDJ with `k` gives "KDJ K". The
  // histogram's label stands alone.
  return line === 'histogram' || label.startsWith(name) ? label : words(name, label)
}

function join(t: Translate, logic: AlertLogic, texts: string[]): string {
  // A single text comes back unchanged, since the joiner is only put between texts.
  return texts.join(logic === 'OR' ? t('panelExtras.alertCreate.joinOr') : t('panelExtras.alertCreate.joinAnd'))
}
