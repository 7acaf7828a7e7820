// Questions about an instrument's bars: how they stand, their volume, averages and levels.
import { AVERAGE_PERIODS, type BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { countBars } from '#local-services/operations/agent/wording/barNames.ts'
import { changeText, moneyText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { tellExtremeLevels } from '#local-services/operations/agent/wording/tellFacts.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { tellAnalyses } from '#local-services/operations/agent/answerer/analyses/analysesTopic.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { DaySpan } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import {
  averagePeriodsIn,
  withTaiwaneseAverages,
} from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { ASKS_CROSS, indicatorAdded, indicatorTopic, quoteOf, quoteTopic, tellCross } from './instrumentTopics.ts'
import { addReport } from './reportTopics.ts'
import { readersZoneOf } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { takeBars, tellBars, tellMissingBars, type AskedBars } from './tellBars.ts'
import {
  joinSentences,
  subjectOf,
  tellAverages,
  tellAverageValues,
  tellDistances,
  tellExtremes,
  tellLastMove,
  tellMove,
  tellPrices,
  tellRange,
  tellTurnoverOf,
  tellTurnovers,
  tellVolume,
  tellVolumes,
} from './tellSummary.ts'
import { tellRisk } from './riskFigures.ts'
import { structureArguments } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import { toTraded, withBars, withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/**
 * Covers both volume and turnover, which is the traded amount in money. The wording decides which
 * is told, and whether it is set against other days.
 */
export const volume: Topic = {
  suits: toTraded,
  example: {
    'zh-CN': '成交量有什么变化？',
    'zh-TW': '成交量有什麼變化？',
    en: 'How has the volume been?',
    ja: '出来高はどうですか？',
    ko: '거래량은 어때요?',
  },
  async answer(answering, instrumentId) {
    const symbolCode = answering.instrument(instrumentId)?.displaySymbol
    // This comes first because it holds for turnover questions as well.
    if (hasNoCentralizedVolume({ symbolCode })) return answering.say(NO_VOLUME)
    const asksTurnover = TURNOVER.test(answering.question)
    const asksVolume = VOLUME.test(answering.question)
    // Turnover without a comparing word is told here, alone or with the volume if both are named.
    // "成交额比昨天多吗" has 比, so it goes on to the comparison below.
    if (asksTurnover && !COMPARES.test(answering.question)) {
      if (!asksVolume) return tellTurnover(answering, instrumentId)
      await tellBars(answering, takeBars(answering, instrumentId), [tellTurnoverOf, tellVolume])
      return
    }
    const tell = asksTurnover && !asksVolume ? tellTurnovers : tellVolumes
    // True means that the answer is already written, even if it says that bars are missing. The
    // plain volume is for when there was nothing to compare.
    if (await tellCompared(answering, instrumentId, tell, { withUsual: true })) return
    await tellBars(answering, takeBars(answering, instrumentId), [tellVolume])
  },
}

const NO_VOLUME: Texts = {
  'zh-CN': '它在许多地方交易，没有统一的成交量。',
  'zh-TW': '它在許多地方交易，沒有統一的成交量。',
  en: 'It trades in many places, so there is no common volume.',
  ja: '取引の場が分かれているため、全体の出来高はありません。',
  ko: '여러 곳에서 거래되어 통합 거래량이 없습니다.',
}

const COMPARES = /[比平均]|\b(?:than|average)\b/i
/**
 * The whole term has to match, since 成交额 and 成交量 share their first two characters and would
 * otherwise be taken for each other.
 */
const TURNOVER = /成交(?:额|金额)|\bturnover\b|売買代金|거래대금/i
const VOLUME = /成交量|\bvolume\b|出来高|거래량/i
const TURNOVER_OF_DAY: Texts = {
  'zh-CN': '{name} {date} 的成交额为 {amount} {ref}。',
  'zh-TW': '{name} {date} 的成交金額為 {amount} {ref}。',
  en: 'The turnover of {name} on {date} is {amount} {ref}.',
  ja: '{name}の{date}の売買代金は{amount}です {ref}。',
  ko: '{name} 종목의 {date} 거래대금은 {amount}입니다 {ref}.',
}

/**
 * Named bars, days that are over and spans of several days are told from the bars. What remains is
 * the latest day, whose turnover comes from the quote.
 */
async function tellTurnover(answering: Answering, instrumentId: string | undefined): Promise<void> {
  const { language } = answering.reading
  const bars = takeBars(answering, instrumentId)
  if (bars.interval || (bars.days && (bars.days.areOver || bars.days.fromDate < bars.days.toDate))) {
    await tellBars(answering, bars, [tellTurnoverOf])
    return
  }
  const quoted = await quoteOf(answering, instrumentId)
  if (!quoted) return tellMissingBars(answering, instrumentId)
  const { instrument, quote, evidenceId } = quoted
  answering.say(TURNOVER_OF_DAY, {
    name: nameIn(instrument, language),
    date: dateKeyOfDay(instrument.schedule.lastOpenedDay(quote.asOfMs)),
    amount: moneyText(quote.turnover, instrument.currency, language),
    ref: `[${evidenceId}]`,
  })
  answering.writeBlocks()
}

/**
 * Each average outside the summary costs a read of its own, so their number is limited.
 */
const MAX_AVERAGES = 4
/** Those of an alert that waits for a cross. */
const CROSSING_PERIODS = [5, 20]

/**
 * The word boundary after `ma\d*` matters: "MA20" and "EMA" match, but "MACD" doesn't. A question
 * whether the MACD has crossed can therefore still go to the indicator topic.
 */
const NAMES_AVERAGE = /均线|\d日?线|\b(?:averages?|[es]?ma\d*)\b|移動平均|이동평균|이평/i

/** "The 20-day high" */
const EXTREME_OF_DAYS = /\d[- ]?d(?:ays?)? (?:high|low)\b/i

/**
 * Tells where the price stands against its moving averages. Questions that merely look like this,
 * on another indicator's cross or on the high of some days, are passed to the topics that own
 * them.
 */
export const averages: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '价格在均线上方还是下方？',
    'zh-TW': '價格在均線上方還是下方？',
    en: 'Is the price above its averages?',
    ja: '価格は移動平均線より上ですか？',
    ko: '가격이 이동평균선 위에 있나요?',
  },
  async answer(answering, instrumentId) {
    const { language } = answering.reading
    const question = language === 'zh-TW' ? withTaiwaneseAverages(answering.question) : answering.question
    // "Add the MACD. Has it crossed?"
    if (ASKS_CROSS.test(question) && !NAMES_AVERAGE.test(question) && indicatorAdded(answering)) {
      // A cross without a named average belongs to the indicator that the same question has added.
      return indicatorTopic.answer(answering, instrumentId)
    }
    // "The 20-day high" has a period like an average has, but asks for a level. If an average is
    // named too, the question stays here.
    if (EXTREME_OF_DAYS.test(question) && !NAMES_AVERAGE.test(question)) return levels.answer(answering, instrumentId)
    const named = takeBars(answering, instrumentId)
    // If the rewriting changed the question, the interval taken from the original wording no
    // longer counts. It is cleared so that the one found with the averages can take its place.
    const bars = question === answering.question ? named : { ...named, interval: undefined }
    // An interval that the bars name wins over one that comes with a period. If days are named,
    // the period's interval is ignored.
    const periods = averagePeriodsIn(question)
    // "The 20-day average" is one of daily bars on any chart.
    const interval = bars.interval ?? (bars.days ? undefined : periods.find((one) => one.interval)?.interval)
    const asked = periods.map(({ period }) => period)
    // With no period named the list is empty and `every` is true, so the summary's own averages
    // are told. A single period that the summary lacks sends all of them to the separate reads:
    // "20 and 200" becomes two reads.
    if (asked.every((period) => AVERAGE_PERIODS.includes(period))) {
      await tellBars(answering, { ...bars, interval }, [tellMove, tellAverages, tellAverageValues])
      // The cross is written after the summary, as an addition to it.
      if (ASKS_CROSS.test(answering.question)) await tellCrossOf(answering, { ...bars, interval }, asked)
      return
    }
    // The reads run one after another, so the sentences keep the order in which the periods were
    // found.
    for (const period of asked.slice(0, MAX_AVERAGES)) {
      answering.startLine()
      await tellAverage(answering, { ...bars, interval }, period)
    }
    // Averages beyond the limit are noted as left out rather than dropped silently.
    for (const period of asked.slice(MAX_AVERAGES)) answering.details.leaveOut(`MA(${period})`)
    answering.writeBlocks()
  },
}

/**
 * `satisfies` checks the shape but keeps the exact type, in which `answer` is known to exist.
 * Topic leaves it optional, and the averages call it directly.
 */
export const levels = {
  suits: withBars,
  example: {
    'zh-CN': '关键价位在哪里？',
    'zh-TW': '關鍵價位在哪裡？',
    en: 'Where are the key levels?',
    ja: '節目となる価格はどこですか？',
    ko: '주요 가격대는 어디인가요?',
  },
  async answer(answering, instrumentId) {
    const bars = takeBars(answering, instrumentId)
    const summary = await tellBars(answering, bars, [tellExtremes, tellDistances])
    // The levels and the report describe the present, so they are left out for selected bars and
    // for days that are over. Without a summary there is nothing to add them to.
    if (!summary || summary.target.rangeKind === 'selected' || bars.days?.areOver) return
    // They were asked for by name, so they keep it where the report has a level at the same price.
    if (summary.target.source === 'current_chart')
      answering.addLevels(tellExtremeLevels(summary, answering.reading.language))
    // The report gets the same interval as the summary, so that both speak of the same bars.
    await addReport(answering, instrumentId, bars.interval)
  },
} satisfies Topic

/** "Did it close higher than it opened?", "昨天高开了吗" */
const OPENING =
  /开盘|[高低]开|跳空|\b(?:open(?:ed|ing)?|gap(?:ped)?)\b|始値|寄り付き|[高安]く(?:始ま|寄)|시가|갭|[높낮]게 (?:시작|출발)/i

/** How the chart, the selected bars or a named instrument stands. The tool chooses the selection when there is one. */
export const course = {
  suits: withBars,
  example: {
    'zh-CN': '这张图表走势如何？',
    'zh-TW': '這張圖表走勢如何？',
    en: 'How does the chart stand?',
    ja: 'このチャートの推移はどうですか？',
    ko: '이 차트의 흐름은 어때요?',
  },
  // Tries the special readings of the question first: risk, then a comparison of two spans. Each
  // returns true once it has answered. After that come the opening, the time since a moment, and
  // last the general course of the bars.
  async answer(answering: Answering, instrumentId: string | undefined) {
    if (await tellRisk(answering, instrumentId)) return
    if (await tellCompared(answering, instrumentId, tellMoves)) return
    const sinceMs = answering.details.takeMoment()
    const bars = takeBars(answering, instrumentId)
    const asksOpening = OPENING.test(answering.question)
    const instrument = answering.instrument(instrumentId)
    // Any one of these ties the question to certain bars, and then the opening is told from those
    // rather than from the latest quote.
    const namesBars = sinceMs ?? bars.days ?? bars.interval ?? answering.reading.request.context?.selectedRange
    // "Did it close higher than it opened?" means the latest day, however many the chart shows.
    if (asksOpening && instrument && !namesBars) {
      return quoteTopic.answerTogether(answering, [instrument.instrumentId])
    }
    // A moment takes precedence over the bars. For a question about the opening, tellPrices takes
    // the place of the range.
    const summary =
      sinceMs === undefined
        ? await tellBars(answering, bars, [tellMove, asksOpening ? tellPrices : tellRange, tellLastMove])
        : await tellSince(answering, instrumentId, sinceMs)
    // The present says nothing about days that are over.
    if (!summary || summary.target.rangeKind === 'selected' || bars.days?.areOver) return
    // The report goes with both kinds of summary, the general one and the one since a moment.
    await addReport(answering, instrumentId, bars.interval)
    // The chart itself stands beside the answer. Another instrument is shown here.
    if (instrumentId === undefined) {
      // With no instrument id the question is about the chart itself, so the answer ends with its
      // analyses.
      await tellAnalyses(answering, { lead: '\n\n' })
      return
    }
    // The results of this call and of the structure analysis aren't read here. Both have to be
    // made before writeBlocks, which ends the answer.
    await answering.use('read_realtime_quote', { instrumentIds: [instrumentId] })
    // Without a named interval this stays undefined, and structureArguments gets no timeframes.
    const timeframes = bars.interval && { selected: [bars.interval], primary: bars.interval }
    await answering.use('analyze_structure', structureArguments(instrumentId, timeframes))
    answering.writeBlocks()
  },
} satisfies Topic

const SINCE: Texts = {
  'zh-CN': '{time} 以来，{name}变动 {change}，最新价 {close} {ref}。',
  'zh-TW': '{time} 以來，{name}變動 {change}，最新價 {close} {ref}。',
  en: 'Since {time}, {name} has moved {change} to {close} {ref}.',
  ja: '{time}以降、{name}は{change}動き、現在値は{close}です {ref}。',
  ko: '{time} 이후 {name} 종목은 {change} 움직여 현재 {close}입니다 {ref}.',
}
const NOT_TRADED_SINCE: Texts = {
  'zh-CN': '{time} 以来，{name}还没有交易。',
  'zh-TW': '{time} 以來，{name}還沒有交易。',
  en: '{name} has not traded since {time}.',
  ja: '{time}以降、{name}の取引はまだありません。',
  ko: '{time} 이후 {name} 종목은 아직 거래되지 않았습니다.',
}

/** What happened before the news or the alert says nothing of what has followed. */
async function tellSince(
  answering: Answering,
  instrumentId: string | undefined,
  sinceMs: number,
): Promise<BarSummary | undefined> {
  // Returns undefined whenever it has already said that there is nothing to tell, which also keeps
  // the caller from adding a report.
  const { question, reading } = answering
  const { language, markets } = reading
  const instrument = answering.instrument(instrumentId)
  if (!instrument) {
    tellMissingBars(answering, instrumentId)
    return undefined
  }
  // The question writes the moment by its reader's clock, unless the user has deleted it.
  const written = /\d{4}-\d\d-\d\d \d\d:\d\d/.exec(question)?.[0]
  // The time is repeated just as the question has it, so the two can't differ. The formatted one,
  // in the zone that readersZoneOf gives for the instrument, stands in if the question has none.
  const time = written ?? formatDateTimeInZone(sinceMs, readersZoneOf(instrument))
  // A quote older than the moment means that no trade has followed. One from exactly that moment
  // passes.
  if (markets.read((market, nowMs) => market.quote(instrument, nowMs)).asOfMs < sinceMs) {
    answering.say(NOT_TRADED_SINCE, { time, name: nameIn(instrument, language) })
    return undefined
  }
  // A closure, because the sentence needs `time`, which a summary doesn't carry. The name and the
  // reference of the template have to come from subjectOf, as they aren't set here.
  const tellChange = (summary: BarSummary) =>
    fillText(SINCE[language], {
      ...subjectOf(summary, language),
      time,
      change: changeText(summary.changePercent),
      close: priceText(summary.instrument, summary.close),
    })
  return tellBars(answering, { instrumentId, sinceMs }, [tellChange, tellRange])
}

const AVERAGE: Texts = {
  'zh-CN': '{name}在 {date} 的 {bars}均线是 {value}，收盘价{side} {ref}。',
  'zh-TW': '{name}在 {date} 的 {bars}均線是 {value}，收盤價{side} {ref}。',
  en: 'The average of {name} over {bars} stood at {value} on {date}, with the close {side} {ref}.',
  ja: '{name}の{date}時点の{bars}移動平均線は{value}、終値はその{side}です{ref}。',
  ko: '{name} 종목의 {date} 기준 {bars} 이동평균선은 {value}이며 종가는 그 {side}입니다{ref}.',
}
/**
 * These are fragments for {side} in AVERAGE. Japanese and Korean have just the noun, since their
 * templates supply the words around it, so the two tables have to be changed together.
 */
const SIDES: Texts<{ above: string; below: string }> = {
  'zh-CN': { above: '在它上方', below: '在它下方' },
  'zh-TW': { above: '在它上方', below: '在它下方' },
  en: { above: 'above it', below: 'below it' },
  ja: { above: '上', below: '下' },
  ko: { above: '위', below: '아래' },
}

/** One that the summary doesn't have, such as that of 200 days. */
async function tellAverage(
  answering: Answering,
  { instrumentId, interval, days }: AskedBars,
  period: number,
): Promise<void> {
  const { language } = answering.reading
  // toDate ends the series at the last day asked about, and without days it is left open.
  const found = await answering.use('read_indicator', {
    indicatorId: 'SMA',
    instrumentId,
    interval,
    params: { period },
    toDate: days?.toDate,
  })
  // The last value is the newest. It is tested against null and undefined by name, so an average
  // of 0 would still be told.
  const value = found?.lines[0]?.values.at(-1)
  if (!found || value === null || value === undefined) return tellMissingBars(answering, instrumentId)
  // The interval is read back from the series, because the one asked for may be undefined and the
  // sentence has to name the bars that were used.
  const { instrument, interval: shown } = found.series
  answering.say(AVERAGE, {
    name: nameIn(instrument, language),
    date: found.date,
    bars: countBars(period, shown, language),
    value: priceText(instrument, value),
    side: SIDES[language][found.close >= value ? 'above' : 'below'],
    ref: `[${found.evidenceId}]`,
  })
}

/** When the averages crossed last. */
async function tellCrossOf(
  answering: Answering,
  { instrumentId, interval, days }: AskedBars,
  periods: number[],
): Promise<void> {
  // Exactly two named periods are used, the shorter first: 60 and 5 become [5, 60]. With one, none
  // or more than two it is CROSSING_PERIODS. The comparator is needed because a plain sort
  // compares as text and puts 10 before 5.
  const params = { periods: periods.length === 2 ? periods.toSorted((a, b) => a - b) : CROSSING_PERIODS }
  const toDate = days?.toDate
  const found = await answering.use('read_indicator', { indicatorId: 'MA', instrumentId, interval, params, toDate })
  // The line break sets this apart from the summary before it. If the read gives nothing, the
  // summary stands alone.
  if (found) answering.write(`\n${tellCross(found, answering.reading.language)} [${found.evidenceId}]`)
}

/**
 * The later span comes first in the arguments, and tellCompared passes them in that order.
 */
type TellTwo = (now: BarSummary, before: BarSummary, language: Language) => string

const tellMoves: TellTwo = (now, before, language) =>
  joinSentences([tellMove(now, language), tellMove(before, language)], language)

/** A day's volume says little without that of those before it. */
const USUAL_DAYS = 5

/**
 * For a question such as "more than yesterday?". `withUsual` compares a single day with those before it, too. Returns
 * false when there is nothing to compare.
 */
async function tellCompared(
  answering: Answering,
  instrumentId: string | undefined,
  tell: TellTwo,
  { withUsual = false } = {},
): Promise<boolean> {
  // Finds two spans, reads a summary for each and lets `tell` put both into words. The callers
  // differ in `tell` and in whether a single day gets the usual days beside it.
  const { details, reading } = answering
  const { language, markets } = reading
  const instrument = answering.instrument(instrumentId)
  // False leaves the answer to the caller, which goes on with its plain telling.
  if (!instrument) return false
  const { schedule } = instrument
  // Counts in trading days, not calendar days: where weekends are closed, one day before Monday is
  // Friday.
  const daysBefore = (day: Day, count: number): Day =>
    count === 0 ? day : daysBefore(schedule.previousTradingDay(day), count - 1)
  // For an instrument that has stopped trading, its own last day is the earlier one, so the
  // comparison starts from there and not from a day without bars.
  const lastDay = Math.min(schedule.lastOpenedDay(markets.endMs), instrument.lastDay)
  const compared = details.takeComparedDays(lastDay, (last) => daysBefore(last, 1))
  // The days are taken only if no comparison was found and `withUsual` is set, so a question about
  // moves doesn't touch them here.
  const asked = withUsual && !compared ? details.takeDays(instrument) : undefined
  // A span of several days gives no `day`, and then there is nothing to set it against.
  const day = asked && asked.fromDate === asked.toDate ? dayOfDateKey(asked.toDate) : undefined
  // The day is kept out of its own yardstick. For a Friday in a full week, the span before runs
  // from the previous Friday to Thursday, which is five trading days.
  const spans =
    compared ??
    (day && { now: { from: day, to: day }, before: { from: daysBefore(day, USUAL_DAYS), to: daysBefore(day, 1) } })
  if (!spans) return false
  const read = ({ from, to }: DaySpan) =>
    answering.use('calculate_summary', { instrumentId, fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(to) })
  // The reads are awaited one by one, so the later span is used first and the earlier one second.
  const [now, before] = [await read(spans.now), await read(spans.before)]
  // Both summaries are needed, since one alone would leave the comparison half told.
  if (now && before) answering.write(tell(now, before, language))
  else tellMissingBars(answering, instrumentId)
  // Missing bars have been reported by now, so this is true as well. Otherwise the caller would
  // answer a second time.
  return true
}
