/*
 * Words a timeframe in five languages, either as a count of bars within a sentence or as the label
 * of the timeframe. Both ways look for a day or longer in a table first, and otherwise turn the
 * timeframe into minutes, which are written as hours when they divide evenly. The two sets of
 * tables differ in Chinese and English, while Japanese and Korean use the same words in both.
 */
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'

const MINUTES_PER_HOUR = 60

/** "{bars}" is the name of one kind of bar, below. */
const COUNTED: Texts = {
  'zh-CN': '{count} 根{bars}',
  'zh-TW': '{count} 根{bars}',
  en: '{count} {bars} bars',
  ja: '{bars}{count}本',
  ko: '{bars} {count}개',
}

/**
 * Only English has a singular here: "1 daily bar", but "0 daily bars".
 */
const ONE_ENGLISH_BAR = '{count} {bars} bar'

/**
 * The English names are adjectives, since the template adds "bars". The Chinese, Japanese and
 * Korean names hold the noun already.
 */
const MINUTE_BARS: Texts = { 'zh-CN': '{n}分K线', 'zh-TW': '{n}分K棒', en: '{n}-minute', ja: '{n}分足', ko: '{n}분봉' }
const HOUR_BARS: Texts = {
  'zh-CN': '{n}小时K线',
  'zh-TW': '{n}小時K棒',
  en: '{n}-hour',
  ja: '{n}時間足',
  ko: '{n}시간봉',
}

const LONG_BARS: Record<Extract<BarInterval, '1d' | '1w' | '1mo' | '1q' | '1y'>, Texts> = {
  '1d': { 'zh-CN': '日K线', 'zh-TW': '日K棒', en: 'daily', ja: '日足', ko: '일봉' },
  '1w': { 'zh-CN': '周K线', 'zh-TW': '週K棒', en: 'weekly', ja: '週足', ko: '주봉' },
  '1mo': { 'zh-CN': '月K线', 'zh-TW': '月K棒', en: 'monthly', ja: '月足', ko: '월봉' },
  '1q': { 'zh-CN': '季K线', 'zh-TW': '季K棒', en: 'quarterly', ja: '四半期足', ko: '분기봉' },
  '1y': { 'zh-CN': '年K线', 'zh-TW': '年K棒', en: 'yearly', ja: '年足', ko: '연봉' },
}

/** "120 daily bars", and so on. The intraday view draws one point a minute. */
export function countBars(count: number, timeframe: string, language: Language): string {
  const template = language === 'en' && count === 1 ? ONE_ENGLISH_BAR : COUNTED[language]
  return fillText(template, { count, bars: barName(timeframe, language) })
}

function barName(timeframe: string, language: Language): string {
  // The cast admits that the key may be missing, as it is for intraday timeframes.
  const long = (LONG_BARS as Partial<Record<string, Texts>>)[timeframe]
  if (long) return long[language]
  // A timeframe that has no number of minutes is counted in single minutes.
  const minutes = intradayTimeframeMinutes(timeframe) ?? 1
  // 240 minutes become "4-hour", while 90 stay "90-minute".
  const isHours = minutes % MINUTES_PER_HOUR === 0
  return fillText((isHours ? HOUR_BARS : MINUTE_BARS)[language], { n: isHours ? minutes / MINUTES_PER_HOUR : minutes })
}

const MINUTES: Texts = { 'zh-CN': '{n}分', 'zh-TW': '{n}分', en: '{n} min', ja: '{n}分足', ko: '{n}분봉' }
const HOURS: Texts = { 'zh-CN': '{n}小时', 'zh-TW': '{n}小時', en: '{n} h', ja: '{n}時間足', ko: '{n}시간봉' }
/**
 * Has the same keys as LONG_BARS by its type, so a timeframe added to one must be added to both.
 */
const LONG_TIMEFRAMES: typeof LONG_BARS = {
  '1d': { 'zh-CN': '日线', 'zh-TW': '日線', en: 'Daily', ja: '日足', ko: '일봉' },
  '1w': { 'zh-CN': '周线', 'zh-TW': '週線', en: 'Weekly', ja: '週足', ko: '주봉' },
  '1mo': { 'zh-CN': '月线', 'zh-TW': '月線', en: 'Monthly', ja: '月足', ko: '월봉' },
  '1q': { 'zh-CN': '季线', 'zh-TW': '季線', en: 'Quarterly', ja: '四半期足', ko: '분기봉' },
  '1y': { 'zh-CN': '年线', 'zh-TW': '年線', en: 'Yearly', ja: '年足', ko: '연봉' },
}

/** A timeframe as the chart's toolbar calls it. */
export function timeframeName(timeframe: BarInterval, language: Language): string {
  const long = (LONG_TIMEFRAMES as Partial<Record<string, Texts>>)[timeframe]
  if (long) return long[language]
  const minutes = intradayTimeframeMinutes(timeframe) ?? 1
  const isHours = minutes % MINUTES_PER_HOUR === 0
  return fillText((isHours ? HOURS : MINUTES)[language], { n: isHours ? minutes / MINUTES_PER_HOUR : minutes })
}
