// What an alert waits for, in the words of the alerts panel.
import { changeText } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import {
  defaultOperatorOf,
  VALUE_OPERATORS,
  type AlertCondition,
  type ValueOperator,
} from '#packages/core/alerts/Alert.ts'
import { normalizeCloudAlertConditions } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { describeIndicatorCondition, type IndicatorAlertSpec } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { isOneOf, type Fields } from '#packages/core/records/readFields.ts'

/** The least price of a coin has so many. */
const MAX_DECIMALS = 12

/**
 * The record type demands a text for each operator, so a new operator fails the type check until
 * it is worded here. Values and indicators share these texts, and `{level}` may be a number or the
 * name of a line.
 */
const REACHES: Record<ValueOperator, Texts> = {
  crossing_up: {
    'zh-CN': '升至 {level}',
    'zh-TW': '升至 {level}',
    en: 'rises to {level}',
    ja: '{level}を上抜け',
    ko: '{level} 돌파',
  },
  crossing_down: {
    'zh-CN': '跌至 {level}',
    'zh-TW': '跌至 {level}',
    en: 'falls to {level}',
    ja: '{level}を下抜け',
    ko: '{level} 이탈',
  },
  crossing: {
    'zh-CN': '穿越 {level}',
    'zh-TW': '穿越 {level}',
    en: 'crosses {level}',
    ja: '{level}をクロス',
    ko: '{level} 교차',
  },
  greater_than: {
    'zh-CN': '高于 {level}',
    'zh-TW': '高於 {level}',
    en: 'is above {level}',
    ja: '{level}より上',
    ko: '{level} 초과',
  },
  less_than: {
    'zh-CN': '低于 {level}',
    'zh-TW': '低於 {level}',
    en: 'is below {level}',
    ja: '{level}より下',
    ko: '{level} 미만',
  },
}
/** The close of a bar, beside a line such as an average. */
const CLOSES: Texts = {
  'zh-CN': '收盘{reaches}',
  'zh-TW': '收盤{reaches}',
  en: 'the close {reaches}',
  ja: '終値が{reaches}',
  ko: '종가 {reaches}',
}
/**
 * `satisfies` keeps the exact keys, which lets indicatorText look up a direction or a divergence
 * type directly and has the compiler notice one without a text.
 */
const SIGNS = {
  golden: { 'zh-CN': '金叉', 'zh-TW': '黃金交叉', en: 'golden cross', ja: 'ゴールデンクロス', ko: '골든크로스' },
  death: { 'zh-CN': '死叉', 'zh-TW': '死亡交叉', en: 'death cross', ja: 'デッドクロス', ko: '데드크로스' },
  both: { 'zh-CN': '交叉', 'zh-TW': '交叉', en: 'cross', ja: 'クロス', ko: '교차' },
  bullish: {
    'zh-CN': '底背离',
    'zh-TW': '底背離',
    en: 'bullish divergence',
    ja: '強気ダイバージェンス',
    ko: '상승 다이버전스',
  },
  bearish: {
    'zh-CN': '顶背离',
    'zh-TW': '頂背離',
    en: 'bearish divergence',
    ja: '弱気ダイバージェンス',
    ko: '하락 다이버전스',
  },
  hidden_bullish: {
    'zh-CN': '隐藏底背离',
    'zh-TW': '隱藏底背離',
    en: 'hidden bullish divergence',
    ja: '強気のヒドゥンダイバージェンス',
    ko: '상승 히든 다이버전스',
  },
  hidden_bearish: {
    'zh-CN': '隐藏顶背离',
    'zh-TW': '隱藏頂背離',
    en: 'hidden bearish divergence',
    ja: '弱気のヒドゥンダイバージェンス',
    ko: '하락 히든 다이버전스',
  },
} satisfies Record<string, Texts>
/**
 * Spaces and commas belong to the joints, since join adds nothing of its own.
 */
const JOINTS: Record<'AND' | 'OR', Texts> = {
  AND: { 'zh-CN': '，且', 'zh-TW': '，且', en: ' and ', ja: '、かつ', ko: ', 그리고 ' },
  OR: { 'zh-CN': '，或', 'zh-TW': '，或', en: ' or ', ja: '、または', ko: ', 또는 ' },
}

/** All conditions of a rule. Nothing for one that waits for a signal of a script or a drawing: its name says it. */
export function alertConditionText({ type, params }: { type: string; params: Fields }, language: Language): string {
  const listed = normalizeCloudAlertConditions(params).filter(({ enabled }) => enabled)
  // The first of these that is present becomes the value, and `??` lets a 0 count as present. With
  // a price of 100 and a volume of 5, the value is 100.
  const value = params['threshold'] ?? params['price'] ?? params['changePercent'] ?? params['volume'] ?? 0
  // The rule's own fields are read as if they were a single listed condition, so both forms of a
  // rule pass through the same normalizing.
  const own = normalizeCloudAlertConditions({ conditions: [{ ...params, type, value }] })
  // Normalizing may give an empty list, hence the fallback to an empty object.
  const { timeframe } = own[0] ?? {}
  // The rule's own condition counts just where no listed one is enabled. The rule's timeframe is
  // spread first, so that a condition's own timeframe overrides it.
  const texts = (listed.length > 0 ? listed : own).map((condition) => {
    return textOf({ ...(timeframe && { timeframe }), ...condition }, language)
  })
  // Whatever isn't exactly "OR", a missing operator included, joins with "and".
  const logic = params['logicOperator'] === 'OR' ? 'OR' : 'AND'
  // Conditions without words are dropped before joining, so no joint is left dangling. If none has
  // words, the result is empty and callers can leave it out.
  return texts.filter(Boolean).join(JOINTS[logic][language])
}

function textOf(condition: AlertCondition, language: Language): string {
  const { type, value, operator = defaultOperatorOf(type) } = condition
  // Indicators have to be tried first, because the check on the type's prefix below would turn
  // them into an empty text.
  const spec = describeIndicatorCondition(condition)
  if (spec) return indicatorText(spec, language)
  if (!isOneOf(operator, VALUE_OPERATORS) || !isFiniteNumber(value) || !/^(?:price|change|volume)_/.test(type))
    return ''
  // The sign comes from the type and not from the stored number: for change_below, both 5 and -5
  // are told as -5. The result is used for change_ types alone.
  const percent = changeText(type === 'change_below' ? -Math.abs(value) : Math.abs(value))
  const text = fillText(REACHES[operator][language], {
    level: type.startsWith('change_') ? percent : withRealMinus(formatPlainNumber(value, MAX_DECIMALS)),
  })
  // Without this word, a volume level would read like a price.
  return type.startsWith('volume_') ? `${term('volume', language)} ${text}` : text
}

function indicatorText({ indicator: spec, subject }: IndicatorAlertSpec, language: Language): string {
  const { indicator, periods = [], direction, divergenceTypes = [], operator, threshold } = spec
  // A single period is appended, so an indicator "RSI" with the period 14 is told as "RSI14". With
  // no period or with several, the bare name stands.
  const name = periods.length === 1 ? indicator + periods[0] : indicator
  const signs = [...(direction ? [direction] : []), ...divergenceTypes]
  // A cross or divergence is an event without a level, so the operator and the threshold are
  // ignored once there is a sign.
  if (signs.length > 0) return `${name} ${signs.map((sign) => SIGNS[sign][language]).join(' / ')}`
  // With a subject, the indicator is the line that gets crossed and its name becomes the level, as
  // in "the close crosses EMA20". Without one, the indicator itself moves against a number, as in
  // "RSI14 crosses 70". A missing operator means crossing, and a missing threshold means 0.
  const reaches = fillText(REACHES[operator ?? 'crossing'][language], {
    level: subject ? name : withRealMinus(formatPlainNumber(threshold ?? 0, MAX_DECIMALS)),
  })
  return subject ? fillText(CLOSES[language], { reaches }) : `${name} ${reaches}`
}
