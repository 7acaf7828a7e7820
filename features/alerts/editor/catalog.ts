// The ready-made conditions of the picker, and the cards of an alert that is edited.
import type { Translate } from '#app/i18n/i18n.ts'
import { quoteConditionsOf } from '#features/alerts/list/ruleTexts.ts'
import { defaultOperatorOf, type Alert, type AlertCondition } from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  alertIndicatorOf,
  CROSS_PAIR_INDICATORS,
  CROSS_PAIRS,
  DIVERGENCE_INDICATORS,
  type AlertIndicator,
} from '#packages/core/alerts/alertIndicators.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { SIGNAL_SOURCES } from './alertInput.ts'
import {
  conditionIndicator,
  PRICE_OPERATORS,
  STRATEGY_SIGNALS,
  type AlertPick,
  type IndicatorConditionForm,
  type PickContent,
} from './conditionForms.ts'
import { ALERT_CONDITION_PRESETS, applyConditionPreset, newCrossCondition } from './conditionPresets.ts'
import { indicatorAlertSpecs, type IndicatorAlertSpec } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { findStrategyTemplate, STRATEGY_TEMPLATES } from './strategyTemplates.ts'

export const CATALOG_CATEGORIES = ['price', 'indicator', 'divergence', 'strategy'] as const

/**
 * `key` is the `catalogKey` that a card has when the entry creates it, so entries and cards can be
 * matched. An edit of the card's direction may change the card's key.
 */
export interface AlertCatalogItem {
  key: string
  category: (typeof CATALOG_CATEGORIES)[number]
  /**
   * A translation key, set for the indicator entries alone.
   */
  groupKey?: string
  label: string
  create: () => AlertPick
}

const INDICATOR_GROUPS: [groupKey: string, indicators: AlertIndicator[]][] = [
  ['panelExtras.alertCreate.groupCommon', ['MACD', 'KDJ', 'RSI', 'MA', 'BOLL']],
  ['panelExtras.alertCreate.groupMoreIndicators', ['EMA', 'CCI', 'WR', 'BIAS']],
]
/**
 * The keys are those that `describe` puts together, and its `as const` lets TypeScript check that
 * each has a label. A price that may cross either way returns before the lookup.
 */
const QUOTE_LABELS = {
  'price:up': 'panelExtras.alertCreate.itemPriceUp',
  'price:down': 'panelExtras.alertCreate.itemPriceDown',
  'change:up': 'panelExtras.alertCreate.itemChangeUp',
  'change:down': 'panelExtras.alertCreate.itemChangeDown',
}

/** `defaultPrice` is the text that a price card starts with. */
export function buildCatalog(t: Translate, defaultPrice: string): AlertCatalogItem[] {
  // Key and label come from `describe`, as a card's do, so the two can't differ. Each `create`
  // call gives a new uid, so one entry can be picked twice. Those cards share the nested
  // `condition` object, so an edit must replace it and not write into it.
  const item = (category: AlertCatalogItem['category'], content: PickContent, groupKey?: string) => {
    const { catalogKey: key, title: label } = describe(content, t)
    return { key, category, groupKey, label, create: () => toPick(content, t) }
  }
  // Each indicator in `INDICATOR_GROUPS` needs at least one preset, as the first is read without a
  // check.
  const firstPreset = (indicator: AlertIndicator) =>
    applyConditionPreset(
      newCrossCondition(indicator, 'macd_dif_dea'),
      indicator,
      ALERT_CONDITION_PRESETS[indicator][0]!.id,
    )
  // The price entries start with the given text. The change entries start blank, so their cards
  // have the issue `change_required` until a value is typed.
  return [
    item('price', { type: 'price', operator: 'crossing_up', value: defaultPrice }),
    item('price', { type: 'price', operator: 'crossing_down', value: defaultPrice }),
    item('price', { type: 'change', direction: 'above', value: '' }),
    item('price', { type: 'change', direction: 'below', value: '' }),
    ...INDICATOR_GROUPS.flatMap(([groupKey, indicators]) =>
      indicators.map((indicator) =>
        item('indicator', { type: 'indicator', condition: firstPreset(indicator) }, groupKey),
      ),
    ),
    ...DIVERGENCE_INDICATORS.map((indicator) =>
      item('divergence', {
        type: 'indicator',
        condition: { kind: 'indicator_divergence', id: indicator, indicator, types: ['bullish', 'bearish'] },
      }),
    ),
    ...STRATEGY_TEMPLATES.map(({ id }) => item('strategy', { type: 'strategy', strategyId: id, signal: 'both' })),
  ]
}

/** A price at the instrument's decimals, without trailing zeros. Empty for none. */
export function priceEntry(price: unknown, decimals: number): string {
  // The type is `unknown` because a prefill's price is passed in as it came. A blank text then
  // leads to `price_required` and not to a wrong number in the field.
  if (!isFiniteNumber(price) || price <= 0) return ''
  // The first alternative drops a fraction of zeros, the second keeps the fraction up to its last
  // other digit: at three decimals, 12 goes from 12.000 to 12, and 12.05 from 12.050 to 12.05.
  // Without decimals there is no point to match, so 100 keeps its zeros.
  return price.toFixed(decimals).replace(/\.0*$|(\.\d*?[1-9])0+$/, '$1')
}

/**
 * Two cards with the same content still differ by their uid, which the list uses as its key.
 */
export function toPick(content: PickContent, t: Translate): AlertPick {
  return { ...content, ...describe(content, t), uid: crypto.randomUUID() }
}

/** A card's title says its direction, so it follows an edit of that. */
export function describe(content: PickContent, t: Translate): Pick<AlertPick, 'catalogKey' | 'title'> {
  if (content.type === 'strategy') {
    const { strategyId } = content
    // If the template is not found, the id stands in as the title.
    return { catalogKey: `strategy:${strategyId}`, title: findStrategyTemplate(strategyId)?.title ?? strategyId }
  }
  if (content.type !== 'indicator') {
    // Operators and directions are read as one value, so `above` and `crossing_up` both end in
    // `up`: a change below becomes `change:down`.
    const way = content.type === 'price' ? content.operator : content.direction
    if (way === 'crossing') return { catalogKey: 'price:cross', title: t('panelExtras.alertCreate.typePrice') }
    const catalogKey = `${content.type}:${way === 'above' || way === 'crossing_up' ? 'up' : 'down'}` as const
    return { catalogKey, title: t(QUOTE_LABELS[catalogKey]) }
  }
  const { condition } = content
  if (condition.kind === 'indicator_divergence') {
    const title = t('panelExtras.alertCreate.itemDivergence', { indicator: condition.indicator.toUpperCase() })
    return { catalogKey: `divergence:${condition.indicator}`, title }
  }
  // Divergence, the one kind without a result here, has returned above.
  const indicator = conditionIndicator(condition)!
  return { catalogKey: `indicator:${indicator}`, title: t(`panelExtras.alertCreate.indicator.${indicator}`) }
}

/** Returns undefined for an alert that says more than the editor can, such as one that the agent has made. */
export function contentsOfAlert(alert: Alert): PickContent[] | undefined {
  // The cards have no place for these parts. Undefined makes `openDraft` return undefined too, so
  // the alert is not shown as less than it is.
  if (alert.logicOperator !== 'AND' || alert.volumeCondition || alert.percentChange) return undefined
  const { alertSource = 'price', strategyId = '', triggerSources } = alert
  if (alertSource === 'script') {
    const signal = STRATEGY_SIGNALS.find((candidate) => isSameJson(SIGNAL_SOURCES[candidate], triggerSources))
    // Both the signal and the template must be known. An alert with another list of triggers is
    // not opened.
    return signal && findStrategyTemplate(strategyId) && [{ type: 'strategy', strategyId, signal }]
  }
  const contents =
    alertSource === 'price'
      ? quoteConditionsOf(alert).map(quoteContent)
      : indicatorAlertSpecs(alert)?.map((spec) => indicatorContent(spec, alert))
  // One condition that can't be shown rejects the whole alert. With two cards for three
  // conditions, saving a change to the cards would drop the third.
  return contents?.every((content) => content !== undefined) ? contents : undefined
}

/**
 * A stored condition may lack its operator, which then follows from its type.
 */
function quoteContent({ type, value, operator = defaultOperatorOf(type) }: AlertCondition): PickContent | undefined {
  if (!isOneOf(operator, PRICE_OPERATORS)) return undefined
  // A card holds the size and its direction holds the side, so a stored -3 of type `change_below`
  // shows as 3, below.
  const text = plainText(Math.abs(value))
  if (type.startsWith('price_')) return { type: 'price', operator, value: text }
  if (type.startsWith('change_'))
    return { type: 'change', direction: type === 'change_above' ? 'above' : 'below', value: text }
  return undefined
}

/** A stored number as somebody would type it, so without an exponent. */
function plainText(value: number): string {
  // 0.0000001 stays as it is, where `String` would give 1e-7, and 12000 gets no comma. Digits
  // after the twelfth decimal are rounded away.
  return value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 12 })
}

function indicatorContent(spec: IndicatorAlertSpec, alert: Alert): PickContent | undefined {
  // A draft has one timeframe for all its cards, so a condition with another one can't be shown.
  const condition = spec.indicator.timeframe === alert.timeframe ? conditionForm(spec) : undefined
  return condition && { type: 'indicator', condition }
}

/**
 * The way back from `specOf` in `alertInput.ts`. What the form has no field for must give
 * undefined, or it would be lost without notice when the cards are saved.
 */
function conditionForm({
  condition: kind,
  indicator: facts,
  subject,
}: IndicatorAlertSpec): IndicatorConditionForm | undefined {
  const { indicator: name, periods = [], direction = 'both', divergenceTypes = [], operator = 'crossing_up' } = facts
  // Periods become texts, [5, 10] giving 5 and 10. A missing one becomes a blank, which
  // `effectivePeriod` and `crossPeriods` read as the default.
  const [first = '', second = ''] = periods.map(String)
  const id = crypto.randomUUID()
  if (kind === 'indicator_divergence') {
    // A divergence card has fields for neither periods nor a pivot window.
    return periods.length > 0 || facts.pivotWindow
      ? undefined
      : { kind, id, indicator: name.toLowerCase(), types: divergenceTypes }
  }
  if (kind === 'indicator_cross') {
    const pair = CROSS_PAIRS.find((candidate) => CROSS_PAIR_INDICATORS[candidate] === name)!
    return name !== 'MA' && periods.length > 0
      ? undefined
      : { kind, id, pair, direction, fastPeriod: first, slowPeriod: second }
  }
  const indicator = alertIndicatorOf(name)!
  // For an indicator without a default period, a stored period is not taken over into the form.
  const period = ALERT_INDICATOR_SPECS[indicator].defaultPeriod ? first : ''
  const shared = { id, indicator, period, line: facts.line ?? '', operator }
  // Without a subject the spec is a line against a value, so the threshold is expected to be
  // there.
  return subject ? { kind: 'indicator_price', ...shared } : { kind, ...shared, threshold: plainText(facts.threshold!) }
}
