// Questions about what the analyses of the data service find in an instrument's bars.
import type { FoundPattern } from '#local-services/operations/agent/tools/analyses/readPatterns.ts'
import type { TrendLineReading } from '#local-services/operations/agent/tools/analyses/readTrendLine.ts'
import type { WyckoffReading } from '#local-services/operations/agent/tools/analyses/readWyckoff.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/**
 * The {ref} of a text takes the evidence id in square brackets. `found` ends in a colon because
 * tellPatterns appends a list line for each pattern straight after it, while `none` is a closed
 * sentence with nothing below it.
 */
const PATTERNS = {
  found: {
    'zh-CN': '{name}{timeframe}最近的形态{ref}：',
    'zh-TW': '{name}{timeframe}最近的型態{ref}：',
    en: 'Recent patterns of {name}, {timeframe} {ref}:',
    ja: '{name}（{timeframe}）の直近のパターン{ref}：',
    ko: '{name} {timeframe}의 최근 패턴{ref}:',
  },
  none: {
    'zh-CN': '{name}{timeframe}最近没有明显的形态{ref}。',
    'zh-TW': '{name}{timeframe}最近沒有明顯的型態{ref}。',
    en: '{name}, {timeframe}, shows no recent pattern {ref}.',
    ja: '{name}（{timeframe}）に直近のパターンはありません{ref}。',
    ko: '{name} {timeframe}에 최근 패턴이 없습니다{ref}.',
  },
  /** Stands before `found`. */
  noneOfLesson: {
    'zh-CN': '最近没有「{title}」。',
    'zh-TW': '最近沒有「{title}」。',
    en: 'No recent “{title}” here. ',
    ja: '「{title}」は直近にはありません。',
    ko: '최근 ‘{title}’ 패턴은 없습니다. ',
  },
} satisfies Record<string, Texts>

const TARGET: Texts = {
  'zh-CN': '目标 {price}',
  'zh-TW': '目標 {price}',
  en: 'target {price}',
  ja: '目標 {price}',
  ko: '목표 {price}',
}

/**
 * tellTrendLine picks a text by the direction of the line, so the first two keys must match the
 * directions that a reading can have. A rising line is told by its lows and a falling one by its
 * highs. `none` has no {from}, {to} or {now}, which lets one call fill all three texts.
 */
const TREND_LINE = {
  rising: {
    'zh-CN': '{name}{timeframe}的上升趋势线连接 {from} 和 {to} 两个低点，现在位于 {now} {ref}。',
    'zh-TW': '{name}{timeframe}的上升趨勢線連接 {from} 和 {to} 兩個低點，目前位於 {now} {ref}。',
    en: 'A rising trend line of {name}, {timeframe}, joins the lows at {from} and {to}. It now stands at {now} {ref}.',
    ja: '{name}（{timeframe}）の上昇トレンドラインは安値{from}と{to}を結び、現在は{now}にあります{ref}。',
    ko: '{name} {timeframe}의 상승 추세선은 저점 {from}, {to} 구간을 잇고 현재 {now}에 있습니다{ref}.',
  },
  falling: {
    'zh-CN': '{name}{timeframe}的下降趋势线连接 {from} 和 {to} 两个高点，现在位于 {now} {ref}。',
    'zh-TW': '{name}{timeframe}的下降趨勢線連接 {from} 和 {to} 兩個高點，目前位於 {now} {ref}。',
    en: 'A falling trend line of {name}, {timeframe}, joins the highs at {from} and {to}. It now stands at {now} {ref}.',
    ja: '{name}（{timeframe}）の下降トレンドラインは高値{from}と{to}を結び、現在は{now}にあります{ref}。',
    ko: '{name} {timeframe}의 하락 추세선은 고점 {from}, {to} 구간을 잇고 현재 {now}에 있습니다{ref}.',
  },
  none: {
    'zh-CN': '{name}{timeframe}目前没有成立的趋势线{ref}。',
    'zh-TW': '{name}{timeframe}目前沒有成立的趨勢線{ref}。',
    en: '{name}, {timeframe}, has no trend line that holds {ref}.',
    ja: '{name}（{timeframe}）に有効なトレンドラインはありません{ref}。',
    ko: '{name} {timeframe}에 유효한 추세선이 없습니다{ref}.',
  },
} satisfies Record<string, Texts>

/**
 * `event` is appended directly to `found`. The English and Korean texts therefore begin with a
 * space, which Chinese and Japanese don't need after their full stop.
 */
const WYCKOFF = {
  found: {
    'zh-CN': '{name}{timeframe}：{kind}，{phase}，{state}；区间 {support} 至 {resistance}{ref}。',
    'zh-TW': '{name}{timeframe}：{kind}，{phase}，{state}；區間 {support} 至 {resistance}{ref}。',
    en: '{name}, {timeframe}: {kind}, {phase}, {state}. The range runs from {support} to {resistance} {ref}.',
    ja: '{name}（{timeframe}）：{kind}、{phase}、{state}。レンジは{support}〜{resistance}です{ref}。',
    ko: '{name} {timeframe}: {kind}, {phase}, {state}. 범위는 {support}~{resistance}입니다{ref}.',
  },
  event: {
    'zh-CN': '最近的事件：{event}（{date}）。',
    'zh-TW': '最近的事件：{event}（{date}）。',
    en: ' Latest event: {event}, {date}.',
    ja: '直近のイベント：{event}（{date}）。',
    ko: ' 최근 이벤트: {event}({date}).',
  },
  none: {
    'zh-CN': '{name}{timeframe}没有威科夫区间{ref}。',
    'zh-TW': '{name}{timeframe}沒有威科夫區間{ref}。',
    en: '{name}, {timeframe}, shows no Wyckoff range {ref}.',
    ja: '{name}（{timeframe}）にワイコフのレンジはありません{ref}。',
    ko: '{name} {timeframe}에 와이코프 범위가 없습니다{ref}.',
  },
} satisfies Record<string, Texts>

const RESONANCE: Texts = {
  'zh-CN': '{name}各周期的指标投票：{list}{ref}。',
  'zh-TW': '{name}各週期的指標投票：{list}{ref}。',
  en: 'How the indicators of {name} vote: {list} {ref}.',
  ja: '{name}の時間足ごとの指標の投票は、{list}です{ref}。',
  ko: '{name} 종목의 주기별 지표 투표: {list}{ref}.',
}

/**
 * One entry for each timeframe. The entries are joined with SEMICOLONS and then fill the {list} of
 * RESONANCE.
 */
const VOTES: Texts = {
  'zh-CN': '{timeframe} {bullish} 多 {bearish} 空',
  'zh-TW': '{timeframe} {bullish} 多 {bearish} 空',
  en: '{timeframe} {bullish} up, {bearish} down',
  ja: '{timeframe}は強気{bullish}・弱気{bearish}',
  ko: '{timeframe} 강세 {bullish}·약세 {bearish}',
}

/**
 * An entry can hold a comma of its own, as in "5 up, 3 down", so in English a semicolon has to
 * mark where the next timeframe begins: "5 up, 3 down; … 2 up, 4 down".
 */
const SEMICOLONS: Texts = { 'zh-CN': '；', 'zh-TW': '；', en: '; ', ja: '、', ko: ', ' }

/** Some of those that the data service finds. Nothing else is called so. */
export const PATTERN_NAMES =
  /头肩[顶底]|[双三]重?[顶底]|楔形|旗形|杯柄|圆弧[顶底]|吞没|十字星|\b(?:head and shoulders|(?:double|triple) (?:top|bottom)s?|wedges?|cup and handle|engulfing|doji)\b|三尊|(?:ダブル|トリプル)(?:トップ|ボトム)|ウェッジ|三角持ち合い|十字線|헤드앤숄더|(?:이중|삼중) ?(?:바닥|천장)|쐐기형|깃발형|도지/i

export const patternsTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '图上有哪些形态？',
    'zh-TW': '圖上有哪些型態？',
    en: 'Which patterns does the chart show?',
    ja: 'どんなパターンが出ていますか？',
    ko: '어떤 패턴이 있나요?',
  },
  // No lesson is passed here, so no pattern is put first and none is said to be missing.
  answer: (answering, instrumentId) => tellPatterns(answering, instrumentId),
}

/** The patterns of a lesson come before the others, or are said to be missing. */
export async function tellPatterns(
  answering: Answering,
  instrumentId: string | undefined,
  lesson?: { title: string; ids: readonly FoundPattern['id'][] },
): Promise<void> {
  const { language } = answering.reading
  const found = await answering.use('read_chart_patterns', {
    instrumentId,
    interval: answering.details.takeTimeframe(),
  })
  // Without a reading there is neither an evidence id to cite nor a resolved timeframe, so the
  // answer ends with the reason and no heading is written.
  if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
  const { series, patterns, evidenceId } = found
  const { instrument, interval } = series
  // Without a lesson the optional chain gives undefined, which `=== true` turns into false. Every
  // pattern then ranks the same.
  const isOfLesson = ({ id }: FoundPattern) => lesson?.ids.includes(id) === true
  // Said only when other patterns were found. With an empty list the text `none` already covers
  // the lesson's pattern, and both together would say the same thing twice.
  if (lesson && patterns.length > 0 && !patterns.some(isOfLesson)) {
    answering.say(PATTERNS.noneOfLesson, { title: lesson.title })
  }
  answering.say(PATTERNS[patterns.length > 0 ? 'found' : 'none'], {
    name: nameIn(instrument, language),
    timeframe: timeframeName(interval, language),
    ref: `[${evidenceId}]`,
  })
  const tell = ({ date, name, state, levels }: FoundPattern) => {
    // Of a tall pattern on a cheap share it can lie below zero.
    const target =
      levels && levels.target > 0 && fillText(TARGET[language], { price: priceText(instrument, levels.target) })
    // The target is undefined without levels and false when it isn't above zero. The filter drops
    // both, so such a line ends after the state, with no separator left hanging. The leading line
    // break sets the first item below the heading.
    return `\n- ${[date, name, state, target].filter(Boolean).join(' · ')}`
  }
  // The flags count as 1 and 0 and sort in descending order, so patterns of the lesson lead. The
  // sort is stable and works on a copy: flags 0, 1, 0, 1 give the second, fourth, first and third
  // pattern, and the reading itself keeps its order.
  const ordered = patterns.toSorted((a, b) => Number(isOfLesson(b)) - Number(isOfLesson(a)))
  // An empty list joins to an empty string, so after `none` nothing is added.
  answering.write(ordered.map(tell).join(''))
  answering.writeBlocks()
}

export const trendLineTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '趋势线在哪里？',
    'zh-TW': '趨勢線在哪裡？',
    en: 'Where is the trend line?',
    ja: 'トレンドラインはどこですか？',
    ko: '추세선은 어디에 있나요?',
  },
  async answer(answering, instrumentId) {
    await tellTrendLine(answering, instrumentId)
  },
}

/** Returns what was read, for whoever goes on to draw it. */
export async function tellTrendLine(
  answering: Answering,
  instrumentId?: string,
): Promise<TrendLineReading | undefined> {
  const { language } = answering.reading
  const found = await answering.use('read_trend_line', { instrumentId, interval: answering.details.takeTimeframe() })
  if (!found) {
    tellUnreadable(answering, answering.instrument(instrumentId))
    return undefined
  }
  const { series, line, evidenceId } = found
  // Without a line the optional chains below pass undefined, and the default turns that into 0 so
  // that priceText still gets a number. That zero never shows, because the text `none` has no
  // place for a price.
  const price = (value = 0) => priceText(series.instrument, value)
  // A reading without a line is still an answer: it is told with `none` and cites its evidence,
  // unlike a failed reading, which has returned above.
  answering.say(TREND_LINE[line?.direction ?? 'none'], {
    name: nameIn(series.instrument, language),
    timeframe: timeframeName(series.interval, language),
    from: price(line?.from.price),
    to: price(line?.to.price),
    now: price(line?.now),
    ref: `[${evidenceId}]`,
  })
  answering.writeBlocks()
  // Undefined means only that the reading failed. A reading in which no line was found is returned
  // too, so whoever draws it must check `line` first.
  return found
}

export const wyckoffTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '威科夫结构怎么看？',
    'zh-TW': '威科夫結構怎麼看？',
    en: 'What does Wyckoff say?',
    ja: 'ワイコフではどう見えますか？',
    ko: '와이코프로는 어떻게 보이나요?',
  },
  async answer(answering, instrumentId) {
    const found = await answering.use('read_wyckoff_structure', {
      instrumentId,
      interval: answering.details.takeTimeframe(),
    })
    if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
    // The text comes back already filled in the language of the answer, so it is written as it is,
    // where the other topics here hand a template to `say`.
    answering.write(tellWyckoff(found, answering.reading.language))
    answering.writeBlocks()
  },
}

/** For a chart that doesn't show its own vote, and for an instrument beside the chart. */
export async function tellResonance(answering: Answering, instrumentId: string | undefined): Promise<void> {
  const { language } = answering.reading
  const timeframe = answering.details.takeTimeframe()
  // A named timeframe goes along as a list of one. Without one, `timeframes` is undefined and the
  // choice is left to the tool, so `votes` may cover several timeframes.
  const found = await answering.use('read_resonance_score', { instrumentId, timeframes: timeframe && [timeframe] })
  if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
  const { series, votes, evidenceId } = found
  const texts = votes.map(({ interval, indicatorCounts: { bullish, bearish } }) => {
    return fillText(VOTES[language], { timeframe: timeframeName(interval, language), bullish, bearish })
  })
  const name = nameIn(series.instrument, language)
  answering.say(RESONANCE, { name, list: texts.join(SEMICOLONS[language]), ref: `[${evidenceId}]` })
  answering.writeBlocks()
}

/**
 * Only builds the text and leaves the writing to the topic. The language is passed in because
 * nothing else of the answer is needed.
 */
function tellWyckoff({ series, structure, evidenceId }: WyckoffReading, language: Language): string {
  const { instrument, interval } = series
  // Shared by `none` and `found`, so that both name the instrument, its timeframe and the evidence
  // in the same way.
  const subject = {
    name: nameIn(instrument, language),
    timeframe: timeframeName(interval, language),
    ref: `[${evidenceId}]`,
  }
  if (!structure) return fillText(WYCKOFF.none[language], subject)
  const { support, resistance, lastEvent, kind, phase, state } = structure
  const range = { support: priceText(instrument, support), resistance: priceText(instrument, resistance) }
  // A range may have no event yet. The empty string then leaves the sentence of `found` standing
  // alone.
  const event = lastEvent ? fillText(WYCKOFF.event[language], { event: lastEvent.name, date: lastEvent.date }) : ''
  // The evidence is cited in the first sentence. The event comes from the same reading and follows
  // without a reference of its own.
  return fillText(WYCKOFF.found[language], { ...subject, kind, phase, state, ...range }) + event
}
