// "Which day rose the most?": the day, week or month on which an instrument had its greatest move, volume or price.
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { closingDateOf } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { changeText, moneyText, priceText, volumeText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { course } from './barTopics.ts'
import { extremeBarIn } from './extremeBarInQuestion.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { withBars } from '#local-services/operations/agent/answerer/suits.ts'
import { takeBars, tellBars } from './tellBars.ts'
import { subjectOf } from './tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

type Bar = BarSummary['bars'][number]

interface Extreme {
  /** What the question says of it. */
  words: RegExp
  name: Texts
  /** The greatest is told. */
  rank(bar: Bar): number
  tell(bar: Bar, summary: BarSummary, language: Language): string
}

/** The first whose words stand in the question is asked for. */
const EXTREMES: readonly Extreme[] = [
  {
    words: /成交额|成交金额|turnover|売買代金|거래대금/i,
    name: {
      'zh-CN': '成交额最大',
      'zh-TW': '成交金額最大',
      en: 'highest turnover',
      ja: '最大の売買代金',
      ko: '최대 거래대금',
    },
    // Stands ahead of volume, whose 成交 is also part of 成交额. With the two swapped, a question about
    // turnover would be answered with volume.
    rank: ({ turnover }) => turnover,
    tell: ({ turnover }, { instrument }, language) => moneyText(turnover, instrument.currency, language),
  },
  {
    words: /成交|放量|爆量|volume|traded|busiest|most active|出来高|거래량/i,
    name: { 'zh-CN': '成交量最大', 'zh-TW': '成交量最大', en: 'highest volume', ja: '最大の出来高', ko: '최대 거래량' },
    // Stands ahead of the prices, so that "highest volume", which also holds the word highest, is
    // told as volume.
    rank: ({ volume }) => volume,
    tell: ({ volume }, { instrument }, language) => volumeText(instrument, volume, language),
  },
  {
    words:
      /跌|最[差弱惨]|\b(?:fell|fall|falls|drop|dropped|drops|lost|loss|down|worst|weakest|decline|declined)\b|下落|下[げが]|하락|내린|떨어/i,
    name: { 'zh-CN': '跌幅最大', 'zh-TW': '跌幅最大', en: 'biggest fall', ja: '最大の下落', ko: '최대 하락' },
    // Negated, so that the greatest rank is the lowest change: -4% ranks 4 and +2% ranks -2. The
    // text still shows the change with its own sign.
    rank: ({ changePercent }) => -changePercent,
    tell: ({ changePercent }) => changeText(changePercent),
  },
  {
    words:
      /涨|最[好强強]|\b(?:rose|rise|rises|gain|gained|gains|up|best|strongest|climbed|jump|jumped)\b|上昇|上[げが]|상승|오른/i,
    name: { 'zh-CN': '涨幅最大', 'zh-TW': '漲幅最大', en: 'biggest rise', ja: '最大の上昇', ko: '최대 상승' },
    // Words for a fall are tried before these, so a clause with both is told as a fall.
    rank: ({ changePercent }) => changePercent,
    tell: ({ changePercent }) => changeText(changePercent),
  },
  {
    words: /最低|新低|见底|\b(?:low|lowest|bottom|bottomed)\b|底値|安値|최저|저가|저점/i,
    name: { 'zh-CN': '价格最低', 'zh-TW': '價格最低', en: 'lowest price', ja: '最安値', ko: '최저가' },
    rank: ({ low }) => -low,
    tell: ({ low }, { instrument }) => priceText(instrument, low),
  },
  {
    words: /最高|新高|见顶|\b(?:high|highest|peak|peaked|top|topped)\b|天井|高値|최고|고가|고점/i,
    name: { 'zh-CN': '价格最高', 'zh-TW': '價格最高', en: 'highest price', ja: '最高値', ko: '최고가' },
    rank: ({ high }) => high,
    tell: ({ high }, { instrument }) => priceText(instrument, high),
  },
]

/**
 * tellExtreme fills {extreme}, {when} and {value} itself, while {name}, {range} and {ref} come
 * from subjectOf.
 */
const TOLD: Texts = {
  'zh-CN': '{range}，{name}{extreme}的是 {when}：{value} {ref}。',
  'zh-TW': '{range}，{name}{extreme}的是 {when}：{value} {ref}。',
  en: 'The {extreme} of {name} {range}: {value} ({when}) {ref}.',
  ja: '{range}、{name}の{extreme}は{when}の{value}です{ref}。',
  ko: '{range} {name} 종목의 {extreme}: {value}({when}) {ref}.',
}

/** These ask about a whole market, about the smallest figure, or about closes. */
const OTHERS =
  /[涨跌]停|哪[些只档]|板块|最[小少]|成交.最低|收盘|\b(?:stocks|shares|companies|industr\w+|sectors?|limit|least|smallest|lowest (?:volume|turnover)|close|closed)\b|どの銘柄|어느 종목|업종/i

export const extremeBarTopic: Topic = {
  suits: withBars,
  example: {
    'zh-CN': '涨幅最大的一天是哪天？',
    'zh-TW': '漲幅最大的一天是哪天？',
    en: 'Which day rose the most?',
    ja: '最も上昇した日は？',
    ko: '가장 많이 오른 날은?',
  },
  async answer(answering, instrumentId) {
    // The first reading needs a known way of asking and looks at one clause. The second takes the
    // whole question and assumes a day. When neither finds anything, the question goes on to
    // course.
    const asked = extremeIn(answering.question) ?? extremeAnyhow(answering.question)
    // "Which day rose the most by the close?" The answer names what it leaves out.
    if (!asked) return course.answer(answering, instrumentId)
    const { extreme, interval } = asked
    answering.details.take('extreme')
    // Days have daily bars, so that a week within them is told from the recent ones, and they are left out.
    const { days } = interval === '1d' ? takeBars(answering, instrumentId) : {}
    // Either days or an interval goes in, never both. Weeks and months keep their interval, as
    // does a day when takeBars gives no days.
    await tellBars(answering, { instrumentId, days, interval: days ? undefined : interval }, [
      (summary, language) => tellExtreme(extreme, summary, language),
    ])
  },
}

/** "成交额创纪录是哪一天": what it is about is known, and the words for it can be any. */
function extremeAnyhow(question: string): ReturnType<typeof extremeIn> {
  // The whole question is checked here, since no clause was singled out.
  if (OTHERS.test(question) || indicatorsIn(question).length > 0) return undefined
  const extreme = EXTREMES.find(({ words }) => words.test(question))
  return extreme && { extreme, interval: '1d' }
}

function extremeIn(question: string): { extreme: Extreme; interval: BarInterval } | undefined {
  const asked = extremeBarIn(question)
  // The refusing words count only in the clause that asks. In "Which day rose the most, and where
  // did it close?" the clause ends at the comma, so "close" doesn't refuse it.
  if (!asked || OTHERS.test(asked.clause) || indicatorsIn(asked.clause).length > 0) return undefined
  const extreme = EXTREMES.find(({ words }) => words.test(asked.clause))
  return extreme && { extreme, interval: asked.interval }
}

function tellExtreme(extreme: Extreme, summary: BarSummary, language: Language): string {
  const { bars, instrument, target } = summary
  // No starting value is given, so there must be at least one bar: reduce throws on an empty list.
  // The strict comparison keeps the first of two equal bars.
  const bar = bars.reduce((best, one) => (extreme.rank(one) > extreme.rank(best) ? one : best))
  const first = dateKeyOfDay(instrument.schedule.dayOfDailyBar(bar.startMs))
  // For a daily bar this equals the first day, and one date is told. A week or a month gives two,
  // its first day and the day of its close.
  const last = closingDateOf({ ...target, instrument }, bar)
  return fillText(TOLD[language], {
    ...subjectOf(summary, language),
    extreme: extreme.name[language],
    when: first === last ? first : `${first} – ${last}`,
    value: extreme.tell(bar, summary, language),
  })
}
