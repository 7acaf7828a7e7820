// Questions about how many days an instrument has risen or fallen: "How many days did it rise?", "连涨几天了".
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { takeBars, tellBars } from './tellBars.ts'
import { joinSentences, subjectOf } from './tellSummary.ts'
import type { Topic } from './Topic.ts'

const COUNT: Texts = {
  'zh-CN': '{range}，{name}有 {up} 天上涨，{down} 天下跌{ref}。',
  'zh-TW': '{range}，{name}有 {up} 天上漲，{down} 天下跌{ref}。',
  en: 'Days up for {name} {range}: {up}. Days down: {down} {ref}.',
  ja: '{range}、{name}は{up}日上昇し、{down}日下落しました{ref}。',
  ko: '{range} {name} 종목은 {up}일 상승, {down}일 하락했습니다{ref}.',
}

/**
 * Picked by the sign of the last bar. When that bar is unchanged, neither sentence is told.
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

/** Not "这几天涨了多少", which asks for the change of several days. */
const ASKED = [
  /[涨漲跌][了过過]?(?:多少|几|幾)[个個]?(?:交易)?[天日]/,
  /(?<![这這近去来來前后後])(?:多少|几|幾)[个個]?(?:交易)?[天日](?:是|在|都)?[上下收]?[涨漲跌]/,
  /(?:上[涨漲]|下跌|[连連][涨漲跌])的?天[数數]/,
  /\bhow many (?:trading |straight )?days\b[^,.;?]*\b(?:r[io]se|risen|rising|f[ae]ll|fallen|falling|up|down|gained|lost|dropped|higher|lower|green|red)\b/i,
  /何日(?:間|連続で)?[^、。]*(?:上昇|下落|上が|下が|続伸|続落)/,
  /며칠[^,.]*(?:상승|하락|오르|올랐|내렸|떨어)/,
]
/** These ask about a whole market, about a price limit, or about what is to come. */
const OTHERS = /[涨漲跌]停|哪[些只檔]|股票|\b(?:stocks|shares|limit|will|until|take|ago)\b/i

export const risingDaysTopic: Topic = {
  // OTHERS overrules a match in ASKED: "How many days will it fall" fits the English pattern, but
  // "will" rules it out. None of these patterns may get the g flag, or test would remember its
  // position from one question to the next.
  isAsked: (question) => !OTHERS.test(question) && ASKED.some((words) => words.test(question)),
  words: {
    'zh-CN': '上涨天数|下跌天数|连涨天数|连跌天数',
    'zh-TW': '上漲天數|下跌天數|連漲天數|連跌天數',
    en: 'how many days up|how many days down',
    ja: '何日上昇|何日下落',
    ko: '며칠 상승|며칠 하락',
  },
  example: {
    'zh-CN': '上涨了几天？',
    'zh-TW': '上漲了幾天？',
    en: 'How many days did it rise?',
    ja: '何日上昇しましたか？',
    ko: '며칠 상승했나요?',
  },
  async answer(answering, instrumentId) {
    const { days } = takeBars(answering, instrumentId)
    // The answer counts bars but speaks of days, so daily bars are asked for when takeBars finds
    // no number of days. With one, the interval is left open for tellBars.
    await tellBars(answering, { instrumentId, days, interval: days ? undefined : '1d' }, [tellDays])
  },
}

/**
 * Needs at least one bar, since the last sign is read without a check. Unchanged days are in
 * neither count, so up and down may add up to less than the number of bars.
 */
function tellDays(summary: BarSummary, language: Language): string {
  const signs = summary.bars.map(({ changePercent }) => Math.sign(changePercent))
  const countOf = (sign: number) => signs.filter((one) => one === sign).length
  const last = signs.at(-1)!
  // The streak is what follows the last bar with another sign, and an unchanged day ends it too.
  // Signs 1, -1, 0, 1, 1 have that bar at index 2, which gives 5 - 1 - 2 = 2 days. If all signs
  // are alike, the index is -1 and the streak spans every bar.
  const days = signs.length - 1 - signs.findLastIndex((sign) => sign !== last)
  return joinSentences(
    [
      fillText(COUNT[language], { ...subjectOf(summary, language), up: countOf(1), down: countOf(-1) }),
      last !== 0 ? fillText(STREAK[last > 0 ? 'up' : 'down'][language], { days }) : '',
    ],
    language,
  )
}
