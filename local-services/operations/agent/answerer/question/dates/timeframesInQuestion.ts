import type { Texts } from '#local-services/operations/api/languages.ts'
import { TF_MINUTES } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { holdsWord, toWords } from '#local-services/operations/agent/answerer/question/words.ts'

const AVERAGE_DAYS = /(?<!\d)\d+\s*[日周週天](?:均?[线線]|(?=KD|MACD|RSI))/gi

/** By the ids of the workspace. A longer word wins over one that it contains. */
const TIMEFRAMES: Record<string, Texts> = {
  intraday: { 'zh-CN': '分时', 'zh-TW': '分時', en: 'intraday', ja: '日中足', ko: '당일' },
  '1m': {
    'zh-CN': '1分钟|1分|一分钟',
    'zh-TW': '',
    en: '1m|1min|1 min|1 minute|1-minute',
    ja: '1分足|1分',
    ko: '1분봉|1분',
  },
  '5m': {
    'zh-CN': '5分钟|5分|五分钟',
    'zh-TW': '',
    en: '5m|m5|5min|5 min|5 minute|5 minutes|5-minute',
    ja: '5分足|5分',
    ko: '5분봉|5분',
  },
  '15m': {
    'zh-CN': '15分钟|15分|十五分钟',
    'zh-TW': '',
    en: '15m|m15|15min|15 min|15 minute|15 minutes|15-minute',
    ja: '15分足|15分',
    ko: '15분봉|15분',
  },
  '30m': {
    'zh-CN': '30分钟|30分|三十分钟|半小时线|半小时图|半小时',
    'zh-TW': '',
    en: '30m|m30|half hour|half hourly|half-hour|30min|30 min|30 minute|30 minutes|30-minute',
    ja: '30分足|30分',
    ko: '30분봉|30분',
  },
  '1h': {
    'zh-CN': '1小时|一小时|小时线|小时图|60分钟',
    'zh-TW': '',
    en: '1h|1hr|1 h|1 hour|1-hour|hourly|one hour',
    ja: '1時間足|1時間',
    ko: '1시간봉|1시간|시간봉',
  },
  '2h': {
    'zh-CN': '2小时|两小时',
    'zh-TW': '',
    en: '2h|2hr|2 h|2 hours|2 hour|2-hour',
    ja: '2時間足|2時間',
    ko: '2시간봉|2시간',
  },
  '4h': {
    'zh-CN': '4小时|四小时',
    'zh-TW': '',
    en: '4h|h4|4 hourly|4hr|4 h|4 hours|4 hour|4-hour|four hour',
    ja: '4時間足|4時間',
    ko: '4시간봉|4시간',
  },
  '1d': {
    'zh-CN': '日线|日K|日图|日KD|日KDJ|日MACD|日RSI',
    'zh-TW': '',
    en: '1d|d1|daily|day chart',
    ja: '日足|日線',
    ko: '일봉',
  },
  '1w': {
    'zh-CN': '周线|周K|周图|周KD|周KDJ|周MACD|周RSI',
    'zh-TW': '',
    en: '1w|w1|weekly|week chart',
    ja: '週足|週線',
    ko: '주봉',
  },
  '1mo': {
    'zh-CN': '月线|月K|月图|月KD|月KDJ|月MACD|月RSI',
    'zh-TW': '',
    en: '1mo|monthly|month chart',
    ja: '月足',
    ko: '월봉',
  },
  '1q': { 'zh-CN': '季线|季K', 'zh-TW': '', en: 'quarterly', ja: '四半期足', ko: '분기봉' },
  '1y': { 'zh-CN': '年线图|年K', 'zh-TW': '', en: 'yearly|annual chart', ja: '年足', ko: '연봉' },
}
const TIMEFRAME_WORDS = toWords(TIMEFRAMES)

/** The timeframe that a text names, and the text without it. */
export function takeTimeframe(text: string): { timeframe?: string; rest: string } {
  const found = findTimeframe(text)
  if (!found) return { rest: text }
  const start = withoutAverages(text).indexOf(found.word)
  return { timeframe: found.timeframe, rest: `${text.slice(0, start)} ${text.slice(start + found.word.length)}` }
}

/** The timeframe with the word for it. */
export function findTimeframe(text: string): { timeframe: string; word: string } | undefined {
  const found = wordIn(withoutAverages(text))
  return found && { timeframe: found.key, word: found.word }
}

/** In lower case, with all else in its place. The days of an average are no timeframe: "20日线". */
function withoutAverages(text: string): string {
  return text.toLowerCase().replaceAll(AVERAGE_DAYS, (days) => ' '.repeat(days.length))
}

/** "7分钟", "a 90-minute chart", "3시간봉". */
const COUNTED =
  /(?<![\d.])(\d{1,3})[\s-]*(?:(分[钟足]?|min(?:ute)?s?|m|분봉?)|小时(?!制)|hours?(?! (?:clock|format|time))|h|[时時][间間](?!制|表示)足?|시간(?!제)봉?)(?![a-z])/i

/** "3天K线", "a 2-week chart". */
const COUNTED_DAYS =
  /(?<![\d.月])([2-9]|[1-5]\d)[\s-]*(?:([天日](?=的?[k图])|日足|일봉|days?(?= (?:chart|candle|bar)))|(?:周(?=的?[k图])|週足|주봉|weeks?(?= (?:chart|candle|bar))))/i

/** Also finds those that only a chart can show, such as bars of 7 minutes. */
export function findChartTimeframe(text: string): { timeframe: string; word: string } | undefined {
  const [days = '', dayCount, isInDays] = COUNTED_DAYS.exec(text) ?? []
  if (days) return { timeframe: `custom_${dayCount}${isInDays ? 'D' : 'W'}`, word: days.toLowerCase() }
  const [word = '', count, minutes] = COUNTED.exec(text) ?? []
  // "60分" and "5min" mean bars that the charts have.
  const builtIn = BAR_INTERVALS.find((interval) => TF_MINUTES.get(interval) === Number(count) * (minutes ? 1 : 60))
  const custom = { timeframe: builtIn ?? `custom_${count}${minutes ? 'm' : 'H'}`, word: word.toLowerCase() }
  return findTimeframe(text) ?? (word ? custom : undefined)
}

/** All that a text names, in their order. */
export function timeframesIn(text: string): string[] {
  const { timeframe, word = '' } = findChartTimeframe(text) ?? {}
  const start = withoutAverages(text).indexOf(word)
  if (!timeframe || start < 0) return []
  return [...timeframesIn(text.slice(0, start)), timeframe, ...timeframesIn(text.slice(start + word.length))]
}

/** The longest word, and of two as long the first one: "4小时图" is no "小时图". */
function wordIn(text: string): (typeof TIMEFRAME_WORDS)[number] | undefined {
  const [longest, ...others] = TIMEFRAME_WORDS.filter(({ word }) => holdsWord(text, word))
  if (!longest) return undefined
  const asLong = others.filter(({ word }) => word.length === longest.word.length)
  return asLong.reduce((first, one) => (text.indexOf(one.word) < text.indexOf(first.word) ? one : first), longest)
}
