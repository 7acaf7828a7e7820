// Which indicators a request names, and to which settings.
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/indicatorsInQuestion.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { holdsWord, keysIn, toWords, type Words } from '#local-services/operations/agent/answerer/words.ts'
import type { IndicatorOp, IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Spared } from './ClauseRequest.ts'
import { withoutLooks, type Look } from './looks.ts'
import { changesIn, saysOnly, SET } from './verbs.ts'

/** Between "the 20-day average" and the "30 days" that take its place, or before all periods that there are to be. */
const BECOMES =
  /\b(?:in)?to\b|(?<=\b(?:replace|swap)\b.*)\b(?:with|for|by)\b|\bshould be\b|[-=]>|→|统一[成为]|[改换](?:[成为到]|(?=\s*\d))|设[成为]|设置为|调[成到为]|换成/i
/** In Japanese and Korean, all that there is to be stands before the verb: "20日線を30日に", "이평선 5 20 60으로 바꿔". */
const BECOMES_BEHIND = /\d[^\d]{0,6}(?:に(?:して|変|[\s。]*$)|으?로(?:[\s.]*$| ?(?:바[꿔꾸]|변경|설정|해|맞춰)))/
/** "20日線を30日に", "RSI 14에서 9로" */
const OLD_BEFORE = /(?<=\d\D{0,3})(?:から|에서)|を|[을를](?=\s)/
/** "Keep only the 20 and 60 day averages" sets exactly these, and leaves other indicators alone. */
const ONLY_PERIODS =
  /[只就]要|[只就](?:留|保留|剩|显示|看|用)|留(?=[^，。]*就[行好够可])|\b(?:keep|leave|want|need|show) (?:only|just)\b|\b(?:only|just) (?:keep|leave|want|need|use|show)\b|^\W*(?:only|just) (?:the )?(?=\d)|だけ(?:残|に|表示)|\d日?だけ|\d[^,]{0,20} only\b|만 (?:남기|남겨|보여)|\d일?만$/i
/** "RSI overbought at 70" is no period. */
const OTHER_PARAMETER =
  /超买|超卖|overbought|oversold|買われ|売られ|과매|[上下中]限|[上下中]轨|\d+那[条根]线|\b(?:upper|lower|mid(?:dle)?) (?:level|line|band)\b|\b\d+ (?:level|line)\b(?! average)|\blevel\b|hl2|hlc3|ohlc4|#[\da-f]{6}/i
/** A setting that a text calls by its name, and how the indicators call it. */
const NAMED_PARAMETERS: readonly { words: string; keys: readonly string[] }[] = [
  {
    words:
      '倍?(?:标准|標準)差|(?<=带[^，。]{0,8})宽度(?=[改调设放收拉]?[到成为至])|倍数|σ|シグマ|標準偏差|시그마|표준편차|배수|multipliers?|sigmas?|(?:standard )?deviations?|std ?dev',
    keys: ['multiplier', 'stdDev', 'bbMult', 'stdDevBands'],
  },
  { words: '快线|fast(?: line| length| period)?|短期线|短期線|단기선', keys: ['fast'] },
  { words: '慢线|slow(?: line| length| period)?|长期线|長期線|장기선', keys: ['slow'] },
  { words: '信号线?|signal(?: line| length| period)?|シグナル|시그널', keys: ['signal'] },
]
const COUNTED_AVERAGE =
  /\d+[\s-]*(?:[日天周週]|days?|weeks?|일)?[\s-]*(?:(?:simple |moving )*averages?\b|均[线線]|移[动動]平均|이동평균|이평선)/gi
/** "MACD and averages of 30 and 60 days" */
const AND_AVERAGES =
  /(?:\b(?:and|plus)\b|[,，、和与跟加と]|및|랑|하고)\s*(?:[一二两三几][条根本]|(?:an?|one|two|three|four|[一两三四几]|the|some|moving|simple)\s+)*(?:\d+[\s-]*(?:days?|[日天일])?\s*(?:and\b|[,，、和与と]|과|와)?\s*){0,4}(?:(?:moving|simple)\s+)*(?:averages?\b|均[线線]|移動平均|이동평균|이평)/i
const NUMBERS = /(?<![\d.])\d{1,3}(?:\.\d+)?(?![\d.])/g

/** Without "standard deviations" and the like, which are names of indicators as well. */
export function withoutParameterNames(text: string): string {
  return NAMED_PARAMETERS.reduce((rest, { words }) => rest.replaceAll(RegExp(words, 'gi'), ' '), text)
}

/** What the text says of an indicator's settings. One of several averages joins those that the chart has. */
export function paramsIn(clause: string, id: string, indicators?: AgentIndicators): IndicatorParams | undefined {
  const hasPeriods = 'periods' in (getIndicatorMeta(id)?.defaultParams ?? {})
  // "Set the RSI to 9 and the averages to 10 and 30"
  const joint = clause.search(AND_AVERAGES)
  const isBehind = joint > 0 && indicatorsNamedIn(clause.slice(0, joint), indicators).some((other) => other !== id)
  const ofAverages = isBehind ? clause.slice(joint) : clause
  // "Add MACD and a 60-day average", "add a 20-day EMA and a 50-day average"
  const others = clause.replace(AND_AVERAGES, hasPeriods ? ' ' : ' MA ').replaceAll(COUNTED_AVERAGE, ' ')
  const called = calledParamsIn(partAbout(id === 'MA' ? ofAverages : others, id), id)
  if (!called) return undefined
  const { text, params } = called
  const numbersIn = (part: string) => (part.match(NUMBERS) ?? []).map(Number)
  const { rest } = takeTimeframe(text)
  const [before = '', after = ''] = ONLY_PERIODS.test(rest)
    ? ['', rest]
    : BECOMES_BEHIND.test(rest)
      ? ['', ...rest.split(OLD_BEFORE)].slice(-2)
      : rest.split(BECOMES, 2)
  const [named, next] = [numbersIn(before), numbersIn(after)]
  const isChange = next.length > 0
  const isNamed = Object.keys(params).length > 0
  if (OTHER_PARAMETER.test(text) || named.length + next.length === 0) return isNamed ? params : undefined
  // "RSI 14改21" names the old one, too.
  if (!hasPeriods) {
    const [asked] = indicatorsIn(`${id} ${(isChange ? next : named).join(' ')}`)
    return asked?.params || isNamed ? { ...asked?.params, ...params } : undefined
  }
  const shown = isChange && named.length === 0 ? [] : (periodsShown(id, indicators) ?? [])
  const left = isChange ? shown.filter((period) => !named.includes(period)) : shown
  return { periods: [...new Set([...left, ...(isChange ? next : named)])].toSorted((a, b) => a - b) }
}

/**
 * "Supertrend multiplier 2", "MACD快线10慢线20", "ボリンジャーバンドを3σに": what is set by its name, and the text without it.
 * Undefined when the indicator has no such setting.
 */
function calledParamsIn(text: string, id: string): { text: string; params: IndicatorParams } | undefined {
  const { defaultParams = {} } = getIndicatorMeta(id) ?? {}
  const number = String.raw`(\d+(?:\.\d+)?)`
  let rest = text
  const params: IndicatorParams = {}
  for (const { words, keys } of NAMED_PARAMETERS) {
    if (!RegExp(words, 'i').test(text)) continue
    // Behind its name if there is one: "快线10慢线20".
    const written = [String.raw`(?:${words})[^\d,，]{0,8}${number}`, String.raw`${number}\s*(?:${words})`]
    const found = written.map((pattern) => RegExp(pattern, 'i').exec(text)).find(Boolean)
    const key = keys.find((one) => one in defaultParams)
    if (!found || !key) return undefined
    params[key] = Number(found[1])
    rest = rest.replace(found[0], ' ')
  }
  return { text: rest, params }
}

/** "… and 3 standard deviations" */
export function setsNamedParameter(text: string): boolean {
  const rest = withoutParameterNames(text)
  return rest !== text && /\d/.test(text) && saysOnly(rest.replaceAll(NUMBERS, ' '), SET)
}

type ShownIndicator = AgentIndicators['active'][number]

/** The one on the chart that goes by this name, or is of this type. */
export function shownIndicator(id: string, indicators?: AgentIndicators): ShownIndicator | undefined {
  return indicators?.active.find((entry) => entry.instanceId === id || entry.id === id)
}

/** Of the averages that share an indicator. Undefined for any other. */
export function periodsShown(id: string, indicators?: AgentIndicators): number[] | undefined {
  const periods = shownIndicator(id, indicators)?.params['periods']
  return Array.isArray(periods) ? periods : undefined
}

/** The places of all lines that an indicator draws. */
export function linesOf(id: string, indicators?: AgentIndicators): number[] {
  const { id: type = id, colors } = shownIndicator(id, indicators) ?? {}
  const count = periodsShown(id, indicators)?.length ?? colors?.length ?? Math.max(1, styledLineCount(type))
  return Array.from({ length: count }, (_, line) => line)
}

/**
 * The places of the lines that a text picks, averages by their periods: "hide the 20-day line", "the signal line", and without
 * those that are to stay. Undefined when it means the indicator as a whole, and none for an average that the chart doesn't have.
 */
export function linesNamedIn(clause: string, id: string, indicators?: AgentIndicators, spared?: Spared) {
  const { id: type = id } = shownIndicator(id, indicators) ?? {}
  const called = linesCalledIn(clause, type)
  if (called.length > 0) return called
  const periods = periodsShown(id, indicators)
  const named = (withoutLooks(partAbout(clause, id)).match(/\d+/g) ?? []).map(Number)
  const kept = spared?.averages.find(({ indicatorId }) => indicatorId === type)?.params.periods ?? []
  if (!periods || named.length + kept.length === 0) return undefined
  const isMeant = (period: number) => (named.length === 0 || named.includes(period)) && !kept.includes(period)
  const lines = periods.flatMap((period, line) => (isMeant(period) ? line : []))
  return lines.length === periods.length ? undefined : lines
}

/** Of the averages that share an indicator, those that a text picks. Undefined when it means all of them. */
export function periodsNamedIn(text: string, id: string, indicators?: AgentIndicators) {
  const lines = linesNamedIn(text, id, indicators)
  const periods = lines?.length ? periodsShown(id, indicators) : undefined
  return periods?.filter((_, line) => lines!.includes(line))
}

/** How the lines that a text picks are to look. Undefined for one that the chart doesn't have, and without a look. */
export function styleIn(text: string, look: Look, id: string, indicators?: AgentIndicators, spared?: Spared) {
  const { color, lineStyle, lineWidth } = look
  const all = linesOf(id, indicators)
  const lines = linesNamedIn(text, id, indicators, spared) ?? all
  if (lines.length === 0 || Object.keys(look).length === 0) return undefined
  // A width of all lines would also hold for the averages that come later.
  const areAll = lines.length === all.length && (all.length > 1 || !periodsShown(id, indicators))
  return withoutUndefined<IndicatorStyleChange>({
    colors: color && styleOfLines(lines, color),
    lineStyles: lineStyle && styleOfLines(lines, lineStyle),
    ...(areAll ? { lineWidth } : { lineWidths: lineWidth && styleOfLines(lines, lineWidth) }),
  } as IndicatorStyleChange)
}

/** The value for those lines, and null for others, which stay as they are. */
export function styleOfLines<Value>(lines: readonly number[], value: Value): (Value | null)[] {
  return Array.from({ length: Math.max(...lines) + 1 }, (_, line) => (lines.includes(line) ? value : null))
}

/** "The red average", "短期均线", "two averages": some of several lines, which their periods don't tell. */
const SOME_LINES =
  /[红绿蓝黄橙紫][色的]?(?:[那这]?[条根]|均线)|[那这][条根][红绿蓝黄橙紫]|[短中长]期|最[短长長]|[一两二三四几][条根]|[一两二三四几加来画放添][条根个](?=[^，、和与跟]{0,4}均[线線])|[一二三几]本|[한두세네几] ?[개줄]|하나|(?<!\bto )\b(?:an?|one|two|three|four|another)(?= (?:[a-z]+ ){0,3}averages?\b)|[一两三四几](?= [a-z])|重[复複]|(?<!\bin )\b(?:red|green|blue|yellow|orange|purple|white|short(?:est)?|long(?:est)?|fastest|slowest|duplicate|second|first|last|one of)\b|赤い|青い|緑の|短期|长期|長期|빨간|파란|초록|단기|장기/i

/** "All three averages" are some of them unless the chart has three. "Both MACD and the averages" counts no lines. */
const COUNTED = [
  '\\btwo|\\bboth(?!.* and )|[两二][条根本 ]|(?<!と.*)両方|두 ?[개줄]|(?<!(?:[와과랑]|하고) .*)둘 ?다',
  'three|三[条根本 ]|세 ?[개줄]',
  'four|四[条根本 ]|네 ?[개줄]',
].map((words) => RegExp(words, 'i'))

export function areSomeAverages(text: string, indicators?: AgentIndicators): boolean {
  const count = COUNTED.findIndex((words) => words.test(text)) + 2
  if (/\d/.test(text) || (count < 2 && !SOME_LINES.test(text))) return false
  const shown = indicators?.active.flatMap(({ params }) => (Array.isArray(params['periods']) ? params['periods'] : []))
  return indicatorsNamedIn(text, indicators).some((id) => {
    const periods = periodsShown(id, indicators) ?? getIndicatorMeta(id)?.defaultParams['periods']
    if (!Array.isArray(periods)) return false
    // Beside an EMA, nobody knows which ones "both averages" are.
    const areAll = count === shown?.length && !changesIn(text).includes('add')
    return count < 2 ? periods.length > 1 : !areAll
  })
}

const LINES: readonly { words: RegExp; names: readonly string[] }[] = [
  { words: /\bDIF\b|快线|\bmacd line\b/i, names: ['DIF'] },
  { words: /\bDEA\b|慢线|信号线|\bsignal(?: line)?\b|シグナル|시그널/i, names: ['DEA', '信号线'] },
  { words: /柱|\bhistogram\b|ヒストグラム|히스토그램/i, names: ['柱状'] },
  { words: /中[轨线]|\bmid(?:dle)? (?:band|line)\b|真ん中|중심선/i, names: ['中轨', '中线'] },
  { words: /上下?轨|\bupper (?:band|line)\b/i, names: ['上轨'] },
  { words: /上?下轨|\blower (?:band|line)\b/i, names: ['下轨'] },
  // "K线" are the candles.
  { words: /\bK line\b/i, names: ['K'] },
  { words: /(?<![a-z])D线|\bD line\b/i, names: ['D'] },
  { words: /(?<![a-z])J(?![a-z])/i, names: ['J'] },
]

/** The places of the lines that a text calls by their names: "the signal line of the MACD", "BOLL的中轨". */
export function linesCalledIn(text: string, type: string): number[] {
  const named = LINES.filter(({ words }) => words.test(text)).flatMap(({ names }) => names)
  const known = INDICATOR_OUTPUT_LINE_NAMES.get(type) ?? []
  return known.flatMap((name, line) => (named.includes(name) && line < styledLineCount(type) ? line : []))
}

const READS = /[算源]|\bsource\b|\bcalculat\w*|\bcompute\w*|计算|計算|계산|기준/i
/** What a line can be drawn at, or an average be calculated from. */
export const PRICES_OF_BARS = {
  high: /high|高|고[가점]|최고/i,
  low: /\blow|低|安値|저[가점]|최저/i,
  close: /\bclos|收盘|昨收|終値|종가/i,
  open: /\bopen|开盘|始値|시가/i,
}
/** Averages of several of them. */
const MIDDLE_PRICE = /\b(?:ohlc4|hlc3|hl2)\b/i
export const ONLY = /只|\b(?:only|just)\b|だけ|만(?=\s)/i
const SEEN = /显示|出现|\b(?:show\w*|display\w*|visible)\b|表示|보이|표시/i
const DEFAULTS = /默认|预设|\bdefaults?\b(?! colou?rs?)|初期値|기본값/i
const COLORS = /颜色|配色|\bcolou?rs?\b|色/i

/** "Calculate the average from the highs", "均线只在日线上显示", "恢复MACD默认参数". Undefined when a text asks for none of it. */
export function detailsIn(text: string, type: string): Partial<IndicatorOp> | undefined {
  const meta = getIndicatorMeta(type)
  const [source] = READS.test(text) ? (MIDDLE_PRICE.exec(text) ?? keysIn(text, PRICES_OF_BARS)) : []
  if (source) return meta?.supportsSource === false ? undefined : { source: source.toLowerCase() }
  const visibleTimeframes = ONLY.test(text) && SEEN.test(text) ? timeframesIn(text) : []
  if (visibleTimeframes.length > 0) return { visibleTimeframes }
  return meta && DEFAULTS.test(text) && !COLORS.test(text) ? { params: { ...meta.defaultParams } } : undefined
}

/** Of "set RSI to 9, MACD to 5 35 5", the part that begins with the indicator's name and ends at another one's. */
function partAbout(clause: string, id: string): string {
  // "Add MACD on February 13", but not "averages 5/10/20"
  const text = /\d\/\d/.test(clause) ? clause : withoutDates(clause)
  const coded = withIndicatorCodes(text)
  const named = [...coded.matchAll(NAME_WITH_DAYS)]
    .map(({ index, 1: name = '' }) => ({ type: name.toUpperCase(), index }))
    // "2.5 standard deviations on the Bollinger bands" names a setting.
    .filter(({ type }) => getIndicatorMeta(type) && (type === id || type !== 'STDDEV'))
  const own = named.findIndex(({ type }) => type === id)
  if (own < 0 || named.every(({ type }) => type === id)) return text
  const next = named.find(({ type }, place) => place > own && type !== id)
  return coded.slice(own === 0 ? 0 : named[own]!.index, next?.index)
}
/** "A 21-day EMA" */
const NAME_WITH_DAYS = /(?:\d+[\s-]*(?:[日天周일]|days?|periods?)[的の]?[\s-]*)?([a-z]{2,})/gi

/** The names of those on the chart that the text means, by which they can be changed. */
export function shownIndicatorsIn(text: string, indicators?: AgentIndicators): string[] {
  return indicatorsNamedIn(text, indicators).flatMap((type) => shownNames(indicators, ({ id }) => id === type))
}

/** The names by which the page knows those on the chart: their types, and of several of one type their own. */
export function shownNames(indicators: AgentIndicators | undefined, isMeant: (shown: ShownIndicator) => boolean) {
  const { active = [] } = indicators ?? {}
  const isAlone = (type: string) => active.filter(({ id }) => id === type).length === 1
  return active.filter(isMeant).map(({ id, instanceId }) => (id && isAlone(id) ? id : instanceId))
}

/** Also by other names than those that the page has sent: "布林", "MA20", "the 20-day line". */
export function indicatorsNamedIn(text: string, indicators?: AgentIndicators): string[] {
  const spelt = withIndicatorCodes(text)
    .replaceAll(/(?<=[a-z])(?=\d)|(?<=\d)(?=[ew]?ma\b)/gi, ' ')
    .replaceAll(/\b([A-Z]{2,6}|[ew]?ma)s\b/g, '$1')
    // "Remove the 5-day one", "把5日的去掉"
    .replaceAll(/(\d)[\s-]*(?:days? ones?|[日天]的(?=[^，。]{1,3}$)|일 ?짜리)/gi, '$1 MA ')
    .replaceAll(/(\d\s*[日天周週])[线線]/g, '$1均线')
    .replaceAll(/(\d\s*[일주])선/g, '$1 이평선')
  return findIndicators(spelt, indicators)
}

/** Many names end in these, and alone they mean the plain one. */
const PLAIN_AVERAGE =
  '均线|均線|移动平均|移動平均|moving average|moving averages|average|averages|이평선|이동평균'.split('|')

/** What the indicators are called, for each list that the page has sent. */
const spellingsOf = new WeakMap<AgentIndicators['available'], Words<string>>()

/** Each word belongs to the indicator with the longest name that has it, and among equals to the first. */
function findIndicators(question: string, { available = [] }: Partial<AgentIndicators> = {}): string[] {
  let spellings = spellingsOf.get(available)
  if (!spellings) {
    const rows = available.map(({ id, name, aliases = [] }) => {
      const names = [id, name, ...aliases, ...(id === 'MA' ? PLAIN_AVERAGE : [])]
      // "BOLL 布林带" is called by either part.
      const parts = names.flatMap((one) => [one, ...(one.match(CHINESE) ?? [])])
      return [id, [...parts, ...parts.map(simplifiedText)].join('|')] as const
    })
    // Alone, what many names end in means the plain average.
    const plainFirst = rows.toSorted(([one], [other]) => Number(other === 'MA') - Number(one === 'MA'))
    spellingsOf.set(available, (spellings = toWords(Object.fromEntries(plainFirst))))
  }
  let text = question.toLowerCase()
  const found = new Set<string>()
  for (const { key, word } of spellings) {
    if (!holdsWord(text, word)) continue
    found.add(key)
    text = text.replaceAll(word, ' ')
  }
  return [...found]
}
const CHINESE = /\p{Script=Han}{2,}/gu
