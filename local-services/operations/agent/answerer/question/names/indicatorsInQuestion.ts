// Which indicators a question asks about, and with which parameters: "RSI(7)", "the 14-day RSI", "MACD 5,35,5".
import { changeIndicatorParams } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { withIndicatorCodes } from './indicatorNames.ts'

export interface AskedIndicator {
  /** A type of the catalogue. */
  id: string
  params?: IndicatorParams
  /** Its parameters as they were written, such as "7". */
  written?: string
  /** Of the bars that its period counts: "14 days" are daily ones on any chart. */
  interval?: BarInterval
}

/** Those that people also write in small letters. Of others, such as "mom", these are words. */
const WELL_KNOWN =
  /^(?:ema|sma|macd|rsi|kdj|boll|cci|atr|obv|dmi|adx|willr|vwap|sar|bias|trix|roc|mfi|supertrend|ichimoku|donchian|keltner|zigzag|aroon)$/

/** An average has a topic of its own. */
const NAMED = [...INDICATOR_META_MAP.keys()]
  .filter((type) => type !== 'MA')
  .toSorted((a, b) => b.length - a.length)
  .join('|')
const NUMBER = String.raw`\d{1,3}(?:\.\d+)?(?!\d)`
const NUMBERS = String.raw`${NUMBER}(?:(?:\s*(?:[,，、/和与]|and\b)\s*|\s+)${NUMBER})*`
/** "RSI 70以上" is about a value, and "KDJ 60分钟" about a timeframe. */
const NO_PARAMETER = String.raw`(?!\s*-?(?:[%％:：]|以[上下]|上方|下方|分|小时|时间|時間|시간|m(?:in|\b)|h(?:our|\b)))`
const INDICATOR = new RegExp(
  String.raw`(?:(?<!\d)(\d{1,3})[\s-]*(日|天|周期|周|週|根|期|일|days?|weeks?|periods?|bars?)[\s-]*的?\s*)?` +
    String.raw`(?<![a-z])(${NAMED})(?![a-z])` +
    String.raw`(?:\s*[（(]\s*(${NUMBERS})\s*[）)]|\s?(${NUMBERS})${NO_PARAMETER})?`,
  'gi',
)

/** "Is RSI 70?" and "RSI 70 了吗" ask about a value, which is no parameter. */
const ASKED_VALUE = new RegExp(
  String.raw`(?<=(?:^|[.,;?!]|\band)\s*(?:is|are|was|were) (?:the |its )?(?:${NAMED}))\s?${NUMBER}(?=\s*(?:$|[?,.]|now|today|yet|already)|[%％])|` +
    String.raw`(?<=${NAMED})\s?${NUMBER}(?=\s*了)`,
  'gi',
)

/** "5, 10 and 30", "20日、60". The month of a date that follows is none. */
const PERIODS = String.raw`\d{1,3}(?:\s*[日天周週일]?\s*(?:[,，、/和与\s]|and\b)\s*\d{1,3}(?![\d月:]))*`
/** An average's periods: "20日均线", "the 200 day", "200dma", "MA60". */
const AVERAGE = new RegExp(
  String.raw`(${PERIODS})\s*([日天周週])(?:均|移)?[线線动動]|(${PERIODS})\s*(일)\s*(?=이동|이평|선)|` +
    String.raw`(${PERIODS})[\s-]*(day|week|bar|period)s?\b|(${PERIODS})[\s-]?(d)[\s-]?s?ma\b|\bMA\s?\(?(${PERIODS})`,
  'gi',
)

/** How traders call the averages over about half a year and a year. */
const NAMED_AVERAGES: [RegExp, number][] = [
  [/半年线/, 120],
  [/(?<![\d半])年线(?!图)/, 250],
]

const UNITS: [RegExp, BarInterval][] = [
  [/^(?:日|天|일|d|days?)$/i, '1d'],
  [/^(?:周|週|weeks?)$/i, '1w'],
]

export function indicatorsIn(question: string): AskedIndicator[] {
  const named = [...withIndicatorCodes(question).replaceAll(ASKED_VALUE, '').matchAll(INDICATOR)]
  const found = named.flatMap(([, count, unit = '', name = '', inBrackets, behind]) => {
    return isCode(name) ? describe(name.toUpperCase(), inBrackets ?? behind ?? count, unit) : []
  })
  return found.filter(({ id, written }, index) => {
    return found.findIndex((other) => other.id === id && other.written === written) === index
  })
}

/** In Taiwan, the lines of a week, a month and a quarter are averages of days. */
const TAIWANESE_AVERAGES: [RegExp, string][] = [
  [/(?<!半)年线/g, '240日均线'],
  [/季线/g, '60日均线'],
  [/月线/g, '20日均线'],
  [/周线/g, '5日均线'],
]

/** "站上月線" in a conversation in Taiwan's Chinese: "站上20日均线". */
export function withTaiwaneseAverages(question: string): string {
  return TAIWANESE_AVERAGES.reduce((text, [words, average]) => text.replaceAll(words, average), question)
}

/** Each period with the bars that it counts, if the question says it. */
export function averagePeriodsIn(question: string): { period: number; interval?: BarInterval }[] {
  const named = NAMED_AVERAGES.filter(([words]) => words.test(question))
  const counted = [...question.matchAll(AVERAGE)].flatMap(([, ...parts]) => {
    const at = parts.findIndex(Boolean)
    return numbersIn(parts[at]!).map((period) => ({ period, ...countedIn(parts[at + 1]) }))
  })
  return [...named.map(([, period]) => ({ period, interval: '1d' as const })), ...counted]
}

/** "What is the mom" asks for no momentum. */
function isCode(name: string): boolean {
  return name === name.toUpperCase() || WELL_KNOWN.test(name.toLowerCase())
}

/** With several numbers, one that has a single period is asked for several times: "RSI 6 12 24". */
function describe(id: string, text: string | undefined, unit: string): AskedIndicator[] {
  if (text === undefined) return [{ id }]
  const numbers = numbersIn(text)
  const { paramsMeta } = getIndicatorMeta(id)!
  const hasOnePeriod = paramsMeta.length === 1 && paramsMeta[0]!.type !== 'multi-period'
  return (hasOnePeriod ? numbers.map((number) => [number]) : [numbers]).map((given) => {
    const params = paramsOf(id, given)
    return { id, written: given.join(','), ...(params && { params }), ...countedIn(unit) }
  })
}

function numbersIn(text: string): number[] {
  return text.match(/\d+(?:\.\d+)?/g)!.map(Number)
}

function countedIn(unit = ''): { interval?: BarInterval } {
  const interval = UNITS.find(([words]) => words.test(unit))?.[1]
  return interval ? { interval } : {}
}

/** The numbers in the order of the indicator's settings. Undefined when it can't have them. */
function paramsOf(id: string, numbers: number[]): IndicatorParams | undefined {
  const meta = getIndicatorMeta(id)!
  const [first] = meta.paramsMeta
  const given =
    first?.type === 'multi-period'
      ? { [first.key]: numbers }
      : Object.fromEntries(numbers.map((value, index) => [meta.paramsMeta[index]?.key ?? '', value]))
  const changed = changeIndicatorParams(meta, {}, given)
  return changed.ok ? changed.params : undefined
}
