// What a chart is to show, in few words each: "switch to line chart weekly log no volume", "右图15分钟隐藏网格".
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { CHART_TYPES } from './chartTypesInRequest.ts'
import { chartsInRequest } from './chartsInRequest.ts'
import { SCALES, SWITCHES } from './displayRequests.ts'
import { namesNothing } from './instrumentsInRequest.ts'
import { looksIn, withoutLooks } from './looks.ts'
import { forbids } from './requestIn.ts'
import {
  ALL_VERBS,
  ANY_CHANGE,
  changesIn,
  GO,
  HIDES,
  LIST,
  OTHERS,
  saysOnly,
  SET,
  turnsOff,
  visibilityAskedIn,
} from './verbs.ts'

export const AVERAGES =
  /均[线線]|移[动動]平均[线線]?|이평선|이동평균선?|(?<!\d)\d+\s*[日天周週月]|\b(?:(?:simple|exponential|moving|days?|weeks?|\d+-day) ?)*averages?\b/gi
/** "No volume", but not "don't hide it" */
const UNWANTED = /(?<!要)不要|[无無](?=网格|成交量)|\b(?:no|without)\b|いらない|なし|(?:필요 ?)?없(?:이|어)\S*/gi

export interface Setting {
  text: string
  kind: 'chart.timeframe' | 'chart.type' | 'chart.view' | 'indicator'
  /** What its verb does. A timeframe, a type and periods need none. */
  change?: 'show' | 'hide' | 'remove' | undefined
  isComplete: boolean
  /** What the verb beside it does, if it has none of its own: "hide the grid and the RSI". */
  meant?: Setting['change']
}

/** What a text asks of a chart, if it says nothing but one setting, or names indicators alone. */
export function settingIn(text: string, request: TurnRequest): Setting | undefined {
  const said = (chartsInRequest(text, request)?.rest ?? text).replaceAll(UNWANTED, ' ')
  const isUnwanted = text.search(UNWANTED) >= 0
  const changes = changesIn(said)
  // "去掉KDJ就算了", "不要删KDJ", "把RSI | 换成MACD", "删掉KDJ的标记"
  const isOther = isUnwanted ? changes.length > 0 || /[,，把将]/.test(said) : forbids(text)
  if (isOther || (changes.length === 0 && /[把将]/.test(said)) || (changes.length > 1 && changes.includes('mark')))
    return undefined
  const isGone = isUnwanted || turnsOff(said)
  if (isGone && changes.includes('add')) return undefined
  const hasVerb = isGone || changes.length > 0 || SETS.test(said) || visibilityAskedIn(said) !== undefined
  const change = isGone ? (HIDES.test(said) ? 'hide' : 'remove') : hasVerb ? 'show' : undefined
  const says = (...words: RegExp[]) => holdsAny(said, ...words) && saysOnly(said, ...words, AROUND, ...ALL_VERBS)
  // "加季线" adds an average.
  const isOfType = holdsAny(said, CHART_TYPES, ...SCALES)
  if (!isGone && !isOfType && isTimeframeAlone(said, AROUND, OTHERS) && !/加|\badd\b|追加|추가/i.test(said)) {
    const isAsked = hasVerb || holdsAny(said, OTHERS)
    return { text, kind: 'chart.timeframe', change: isAsked ? 'show' : undefined, isComplete: true }
  }
  if (isOfType)
    return !isGone && says(CHART_TYPES, ...SCALES, /\d+/g) ? { text, kind: 'chart.type', isComplete: true } : undefined
  if (says(...SWITCHES)) return { text, kind: 'chart.view', change, isComplete: hasVerb }
  const rest = withoutIndicators(said)
  if (rest === said || holdsAny(said, ...SWITCHES) || !saysOnly(rest, AROUND, ...ALL_VERBS)) return undefined
  return { text, kind: 'indicator', change, isComplete: hasVerb || /\d/.test(said) }
}

function withoutIndicators(text: string): string {
  const named = withIndicatorCodes(withIndicatorNames(withoutLooks(text))).replaceAll(AVERAGES, ' ')
  const rest = named.replaceAll(/[a-z_]+/gi, (word) => (INDICATOR_META_MAP.has(word.toUpperCase()) ? ' ' : word))
  return rest === withoutLooks(text) ? text : rest.replaceAll(/\d+(?:\.\d+)?일?/g, ' ')
}

/** "RSI to 21", "RSIは21に" */
const SETS = /(?:改|\bto )\s*\d|\d(?:に|으?로)/i
const AROUND =
  /K[线線棒]|이?랑|\b(?:on|off|in|to|of|scale|axis|with|periods?|candles?)\b|改|[坐座][标標]轴?|刻度|周期|目盛り?|スケール|스케일|축/gi

/** The settings that a text asks for, if it says nothing else. Each has a verb of its own, or needs none. */
export function settingsIn(text: string, request: TurnRequest): Setting[] {
  if (text.length > LONGEST) return []
  const isBehind = /[\p{Script=Hiragana}\p{Script=Hangul}]/u.test(text)
  for (const { index, 0: sign } of text.matchAll(BOUNDARY)) {
    const right = text.slice(index + sign.length)
    // "21日EMAを | 赤で追加", "MA20 | 加粗，删掉RSI", but not "加MACD | 红色的EMA"
    const [look] = looksIn(right)
    const left = text.slice(0, index)
    const isEnd = /^(?:\s*(?:$|[,，、]|and\b)|[でにく]|으?로)/.test(right.slice(look?.word.length))
    // "20日均线改成 | 红色加EMA", "make the average | red add OBV"
    const isLook = look?.index === 0 && (isEnd || (holdsAny(left, SET) && looksIn(left).length === 0))
    if (isLook || (isBehind && BEGINS_WITH_VERB.test(right)) || GOES_ON.test(`${left}|${right}`)) continue
    const first = settingIn(left, request)
    const [next, ...others] = first ? settingsIn(right, request) : []
    if (!first || !next) continue
    // "Hide the grid and the RSI", "グリッドとKDJを消して"
    const [said, sharing] = isBehind ? [next, first] : [first, next]
    if (!said.isComplete) continue
    const areListed = LIST.test(text.slice(index - 2, index + sign.length + 1))
    if (first.kind === next.kind ? !sharing.change : !sharing.isComplete && !(areListed && said.change)) continue
    const shared = sharing.isComplete ? sharing : { ...sharing, meant: said.change, change: said.change }
    return isBehind ? [shared, next, ...others] : [first, shared, ...others]
  }
  return [settingIn(text, request) ?? []].flat()
}
const LONGEST = 100
const BOUNDARY =
  /\s*(?:[,，、;&+＋]|\b(?:and|then|plus)\b|然后|并且?|再|그리고|それから)\s*|\s+|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])(?=[\p{Script=Han}\p{Script=Katakana}a-z\d])|(?<=[a-z\d])(?=\p{Script=Han})(?!(?<=\d)[日天周週月分小时時倍条個个])|(?<=[a-z])(?=\d+(?:分|小[时時]))/giu
/** "Bollinger 50 | 3", "log | scale", "21日 | EMA", "remove it from | the weekly chart", "从日线 | 换到周线" */
const GOES_ON = RegExp(
  [
    String.raw`\|(?:${AROUND.source}|[就算了的]|[换換改变變调調][成到为為]|only\b|averages?\b|\d+(?:\.\d+)?(?![\d.]|[\s-]*(?:[日天周週分小일시주]|[dhmw]\b|時間)))`,
    String.raw`\d[\s-]*(?:[日天周週일]|days?)[的の]?\||\b(?:on|from|in|of|to)(?: (?:the|my)\||\|(?:the|my)\b)|(?:从|\bfrom\b)[^|]*\|`,
  ].join('|'),
  'i',
)
export const BEGINS_WITH_VERB = RegExp(`^(?:${ANY_CHANGE}|줘|주세요)`, 'iu')

export function isTimeframeAlone(text: string, ...known: RegExp[]): boolean {
  const { timeframe, rest } = takeTimeframe(withoutWords(text, GO))
  return timeframe !== undefined && namesNothing(rest, ...known)
}
