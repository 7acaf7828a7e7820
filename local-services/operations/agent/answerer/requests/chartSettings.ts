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
import { withoutLooks } from './looks.ts'
import { forbids } from './requestIn.ts'
import { ALL_VERBS, changesIn, GO, HIDES, OTHERS, saysOnly, turnsOff, visibilityAskedIn } from './verbs.ts'

/**
 * A number with a unit of days, weeks or months counts as an average by itself, so "60日" matches
 * without any word for one. The `g` flag has to stay, as `replaceAll` throws without it.
 */
export const AVERAGES =
  /均[线線]|移[动動]平均[线線]?|이평선|이동평균선?|(?<!\d)\d+\s*[日天周週月]|\b(?:(?:simple|exponential|moving|days?|weeks?|\d+-day) ?)*averages?\b/gi
/** "No volume", but not "don't hide it" */
const UNWANTED = /(?<!要)不要|[无無](?=网格|成交量)|\b(?:no|without)\b|いらない|なし|(?:필요 ?)?없(?:이|어)\S*/gi

interface Setting {
  kind: 'chart.timeframe' | 'chart.type' | 'chart.view' | 'indicator'
  /** What its verb does. A timeframe, a type and periods need none. */
  change?: 'show' | 'hide' | 'remove' | undefined
}

/** What a text asks of a chart, if it says nothing but one setting, or names indicators alone. */
export function settingIn(text: string, request: TurnRequest): Setting | undefined {
  // The words for a chart and those of refusal go first, so that the checks below see only the
  // setting and its verb.
  const said = (chartsInRequest(text, request)?.rest ?? text).replaceAll(UNWANTED, ' ')
  // Looks in `text`, since `said` has lost these words. `search` starts at the beginning each
  // time, where `test` on a global pattern would go on from its `lastIndex`.
  const isUnwanted = text.search(UNWANTED) >= 0
  const changes = changesIn(said)
  // "去掉KDJ就算了", "不要删KDJ", "把RSI | 换成MACD", "删掉KDJ的标记"
  const isOther = isUnwanted ? changes.length > 0 || /[,，把将]/.test(said) : forbids(text)
  if (isOther || (changes.length === 0 && /[把将]/.test(said)) || (changes.length > 1 && changes.includes('mark')))
    return undefined
  const isGone = isUnwanted || turnsOff(said)
  // Taking away and adding in one text are two requests, not one setting.
  if (isGone && changes.includes('add')) return undefined
  const hasVerb = isGone || changes.length > 0 || SETS.test(said) || visibilityAskedIn(said) !== undefined
  // A refusal without a word for hiding means removal.
  const change = isGone ? (HIDES.test(said) ? 'hide' : 'remove') : hasVerb ? 'show' : undefined
  // True if one of the words is there and nothing is left over but `AROUND` and verbs.
  const says = (...words: RegExp[]) => holdsAny(said, ...words) && saysOnly(said, ...words, AROUND, ...ALL_VERBS)
  // "加季线" adds an average.
  const isOfType = holdsAny(said, CHART_TYPES, ...SCALES)
  if (!isGone && !isOfType && isTimeframeAlone(said, AROUND, OTHERS) && !/加|\badd\b|追加|추가/i.test(said)) {
    return { kind: 'chart.timeframe', change: hasVerb || holdsAny(said, OTHERS) ? 'show' : undefined }
  }
  // Returns either way: a type or scale that is to go, or one named beside anything unknown, never
  // reaches the checks below.
  if (isOfType) return !isGone && says(CHART_TYPES, ...SCALES, /\d+/g) ? { kind: 'chart.type' } : undefined
  if (says(...SWITCHES)) return { kind: 'chart.view', change }
  const rest = withoutIndicators(said)
  // `rest === said` means that no indicator was named.
  if (rest === said || holdsAny(said, ...SWITCHES) || !saysOnly(rest, AROUND, ...ALL_VERBS)) return undefined
  return { kind: 'indicator', change }
}

/**
 * Returns the text unchanged if it names no indicator, which the caller compares for.
 */
function withoutIndicators(text: string): string {
  const named = withIndicatorCodes(withIndicatorNames(withoutLooks(text))).replaceAll(AVERAGES, ' ')
  const rest = named.replaceAll(/[a-z_]+/gi, (word) => (INDICATOR_META_MAP.has(word.toUpperCase()) ? ' ' : word))
  // Compared without looks, so that a colour alone doesn't pass for an indicator. Numbers go only
  // once a name was found: "RSI 21" leaves blanks, while a bare "21" comes back as it was.
  return rest === withoutLooks(text) ? text : rest.replaceAll(/\d+(?:\.\d+)?일?/g, ' ')
}

/** "RSI to 21", "RSIは21に" */
const SETS = /(?:改|\bto )\s*\d|\d(?:に|으?로)/i
const AROUND =
  /K[线線棒]|이?랑|\b(?:on|off|in|to|of|scale|axis|with|periods?|candles?)\b|改|[坐座][标標]轴?|刻度|周期|目盛り?|スケール|스케일|축/gi

/**
 * `known` are further words that may stand beside the timeframe. Anything else left over makes
 * this false.
 */
export function isTimeframeAlone(text: string, ...known: RegExp[]): boolean {
  const { timeframe, rest } = takeTimeframe(withoutWords(text, GO))
  return timeframe !== undefined && namesNothing(rest, ...known)
}
