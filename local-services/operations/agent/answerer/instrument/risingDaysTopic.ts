// Questions about how many days an instrument has risen or fallen: "How many days did it rise?", "连涨几天了".
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import { numberOf } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import { tellLeftOut } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { withBars } from '#local-services/operations/agent/answerer/suits.ts'
import { takeBars, tellBars } from './tellBars.ts'
import { joinSentences, subjectOf } from './tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/**
 * The name, range and ref come from subjectOf, the two counts from tellDays. A day that closed
 * unchanged is in neither count, so up and down together can be fewer than the bars.
 */
const COUNT: Texts = {
  'zh-CN': '{range}，{name}有 {up} 天上涨，{down} 天下跌{ref}。',
  'zh-TW': '{range}，{name}有 {up} 天上漲，{down} 天下跌{ref}。',
  en: 'Days up for {name} {range}: {up}. Days down: {down} {ref}.',
  ja: '{range}、{name}は{up}日上昇し、{down}日下落しました{ref}。',
  ko: '{range} {name} 종목은 {up}일 상승, {down}일 하락했습니다{ref}.',
}

/**
 * Filled by bigDaysTeller. The percentage stands in the sentence twice, because the same threshold
 * holds for rises and falls.
 */
const COUNT_BIG: Texts = {
  'zh-CN': '{range}，{name}有 {up} 天上涨 {percent}% 以上，{down} 天下跌 {percent}% 以上{ref}。',
  'zh-TW': '{range}，{name}有 {up} 天上漲 {percent}% 以上，{down} 天下跌 {percent}% 以上{ref}。',
  en: 'Days up {percent}% or more for {name} {range}: {up}. Days down {percent}% or more: {down} {ref}.',
  ja: '{range}、{name}は{up}日が{percent}%以上の上昇、{down}日が{percent}%以上の下落でした{ref}。',
  ko: '{range} {name} 종목은 {up}일 {percent}% 이상 상승, {down}일 {percent}% 이상 하락했습니다{ref}.',
}

/**
 * There is no wording for an unchanged last day: tellDays leaves the sentence out then.
 */
const STREAK = {
  up: {
    'zh-CN': '最后连涨 {days} 天。',
    'zh-TW': '最後連漲 {days} 天。',
    en: 'Days up in a row at the end: {days}.',
    ja: '直近は{days}日続伸です。',
    ko: '마지막에는 {days}일 연속 상승했습니다.',
  },
  down: {
    'zh-CN': '最后连跌 {days} 天。',
    'zh-TW': '最後連跌 {days} 天。',
    en: 'Days down in a row at the end: {days}.',
    ja: '直近は{days}日続落です。',
    ko: '마지막에는 {days}일 연속 하락했습니다.',
  },
} satisfies Record<string, Texts>

/** "5%", "百分之五", "五个点". */
const PERCENT =
  /百分之([\d.]+|[一二三四五六七八九十]+)|([\d.]+|[一二两三四五六七八九十]+)\s*(?:[%％]|个?百分点|个点|percent\b|パーセント|퍼센트)/gi
/** Days below a percentage, or between two, are not counted. */
const SMALL =
  /不到|不足|不超|低于|小于|少于|以[内下]|\b(?:less than|under|below|within|at most|no more than|up to)\b|未満|以下|以内|미만|이하|이내/i

export const risingDaysTopic: Topic = {
  suits: withBars,
  example: {
    'zh-CN': '上涨了几天？',
    'zh-TW': '上漲了幾天？',
    en: 'How many days did it rise?',
    ja: '何日上昇しましたか？',
    ko: '며칠 상승했나요?',
  },
  // Reads daily bars and tells one of two counts: the days that moved at least the asked
  // percentage, or all rising and falling days. Percentages that the count could not honour are
  // named afterwards in a paragraph of their own.
  async answer(answering, instrumentId) {
    const { days } = takeBars(answering, instrumentId)
    // matchAll works on a copy of the expression, so the shared global PERCENT keeps no position
    // between questions.
    const percents = [...answering.question.matchAll(PERCENT)]
    // The expression has two places for a number. "百分之五" fills the first and leaves the second
    // undefined, "5%" does the reverse.
    const [, behind, before] = percents[0] ?? []
    // Only a single lower bound can be counted. "Up 5% or more" passes; "between 3% and 5%" has
    // two percentages and "less than 5%" matches SMALL, so both get the plain count.
    const isCounted = percents.length === 1 && !SMALL.test(answering.question)
    const tell = isCounted ? bigDaysTeller(numberOf(behind ?? before)) : tellDays
    // Without days the interval is fixed to daily, whatever timeframe the question names, since
    // the sentences count each bar as a day.
    await tellBars(answering, { instrumentId, days, interval: days ? undefined : '1d' }, [tell])
    if (percents.length === 0 || isCounted) return
    answering.startParagraph()
    answering.write(
      tellLeftOut(
        percents.map(([written]) => written),
        answering.reading.language,
      ),
    )
  },
}

/**
 * The threshold is bound here, so that the returned function has the shape tellBars expects of a
 * sentence.
 */
function bigDaysTeller(percent: number) {
  const rounded = roundedPercentFor([percent])
  return (summary: BarSummary, language: Language): string => {
    // Multiplying by the sign lets one comparison serve both directions: with a threshold of 5, a
    // change of -6 becomes 6 for the falling count and stays -6 for the rising one. A rounded
    // change of exactly 5 counts.
    const countOf = (sign: number) => summary.bars.filter((bar) => rounded(bar.changePercent) * sign >= percent).length
    return fillText(COUNT_BIG[language], {
      ...subjectOf(summary, language),
      percent,
      up: countOf(1),
      down: countOf(-1),
    })
  }
}

/**
 * Reduces each bar to 1, 0 or -1, then counts the signs and measures the run at the end. It needs
 * at least one bar.
 */
function tellDays(summary: BarSummary, language: Language): string {
  const signs = summary.bars.map(({ changePercent }) => Math.sign(changePercent))
  const countOf = (sign: number) => signs.filter((one) => one === sign).length
  const last = signs.at(-1)!
  // The run starts after the last day with another sign. For 1, -1, 1, 1 that day has index 1,
  // which gives 4 - 1 - 1 = 2. If all signs are equal the index is -1, and the run is the whole
  // length. An unchanged day ends a run.
  const days = signs.length - 1 - signs.findLastIndex((sign) => sign !== last)
  return joinSentences(
    [
      fillText(COUNT[language], { ...subjectOf(summary, language), up: countOf(1), down: countOf(-1) }),
      last !== 0 ? fillText(STREAK[last > 0 ? 'up' : 'down'][language], { days }) : '',
    ],
    language,
  )
}
