// Questions about an instrument's bars: how they stand, their volume, averages and levels.
import { AVERAGE_PERIODS, type BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { countBars } from '#local-services/operations/agent/wording/barNames.ts'
import { moneyText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { tellExtremeLevels } from '#local-services/operations/agent/wording/tellFacts.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { tellAnalyses } from './analysesTopic.ts'
import type { Answering } from './Answering.ts'
import type { DaySpan } from './datesInQuestion.ts'
import { averagePeriodsIn } from './indicatorsInQuestion.ts'
import { ASKS_CROSS, tellCross } from './instrumentTopics.ts'
import { addReport } from './reportTopics.ts'
import { takeBars, tellBars, tellMissingBars, type AskedBars } from './tellBars.ts'
import {
  joinSentences,
  tellAverages,
  tellAverageValues,
  tellDistances,
  tellExtremes,
  tellLastMove,
  tellMove,
  tellRange,
  tellTurnoverOf,
  tellVolume,
  tellVolumes,
} from './tellSummary.ts'
import { tellRisk } from './riskFigures.ts'
import { structureArguments } from './structureTopic.ts'
import { toTraded } from './suits.ts'
import type { Topic } from './Topic.ts'

/**
 * Answers by the first branch that fits: a fixed sentence where no common volume exists, the
 * turnover, a comparison of two spans, then the plain volume of the bars asked about.
 */
export const volume: Topic = {
  suits: toTraded,
  words: {
    'zh-CN': '成交量|均量|量比|量能|放量|缩量|成交',
    'zh-TW': '成交量|均量|量比|量能|爆量|量縮|成交',
    en: 'volume|volumes|traded|turnover',
    ja: '出来高|商い',
    ko: '거래량',
  },
  example: {
    'zh-CN': '成交量有什么变化？',
    'zh-TW': '成交量有什麼變化？',
    en: 'How has the volume been?',
    ja: '出来高はどうですか？',
    ko: '거래량은 어때요?',
  },
  async answer(answering, instrumentId) {
    const { language, markets, request } = answering.reading
    // The instrument of the question goes before the one in the request's context. With neither,
    // the empty id is looked up and symbolCode may stay undefined.
    const symbolCode = markets.catalogue.find(instrumentId ?? request.context?.instrumentId ?? '')?.displaySymbol
    if (hasNoCentralizedVolume({ symbolCode })) return answering.write(NO_VOLUME[language])
    // Turnover is settled before any comparison. "Volume and turnover" matches both patterns and
    // gets both tellers over the same bars, while "turnover" alone goes to tellTurnover. "More
    // turnover than yesterday" fails TURNOVER because of "than" and falls through to tellCompared.
    if (TURNOVER.test(answering.question)) {
      if (!VOLUME.test(answering.question)) return tellTurnover(answering, instrumentId)
      await tellBars(answering, takeBars(answering, instrumentId), [tellTurnoverOf, tellVolume])
      return
    }
    // True means that an answer, or a note that bars are missing, has been written, so going on
    // would answer twice.
    if (await tellCompared(answering, instrumentId, tellVolumes, { withUsual: true })) return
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

/** The sum of money, and no comparison or average. */
const TURNOVER = /^(?!.*[比平均]|.*\b(?:than|average)\b).*(?:成交[额額]|\bturnover\b|売買代金|거래대금)/is
/**
 * Tested only once TURNOVER has matched, to tell whether the volume is wanted beside the sum.
 */
const VOLUME = /成交量|\bvolume\b|出来高|거래량/i
const TURNOVER_OF_DAY: Texts = {
  'zh-CN': '{name} {date} 的成交额为 {amount} {ref}。',
  'zh-TW': '{name} {date} 的成交金額為 {amount} {ref}。',
  en: 'The turnover of {name} on {date} is {amount} {ref}.',
  ja: '{name}の{date}の売買代金は{amount}です {ref}。',
  ko: '{name} 종목의 {date} 거래대금은 {amount}입니다 {ref}.',
}

/**
 * Picks between two sources. Bars serve a named interval, days that are over and spans of several
 * days; a realtime quote serves the rest, such as a question with no days or one about a single
 * day still running.
 */
async function tellTurnover(answering: Answering, instrumentId: string | undefined): Promise<void> {
  const { language, request } = answering.reading
  const bars = takeBars(answering, instrumentId)
  if (bars.interval || (bars.days && (bars.days.areOver || bars.days.fromDate < bars.days.toDate))) {
    await tellBars(answering, bars, [tellTurnoverOf])
    return
  }
  const id = instrumentId ?? request.context?.instrumentId
  // Without an id the tool isn't called, and a null or undefined result becomes an empty list, so
  // both cases leave quoted undefined and end in tellMissingBars.
  const [quoted] = id === undefined ? [] : ((await answering.use('read_realtime_quote', { instrumentIds: [id] })) ?? [])
  if (!quoted) return tellMissingBars(answering, instrumentId)
  const { instrument, quote, evidenceId } = quoted
  // The date is the last day the instrument's schedule had opened by the time of the quote, not
  // the calendar date of the request. The amount is in the instrument's own currency.
  answering.write(
    fillText(TURNOVER_OF_DAY[language], {
      name: nameIn(instrument, language),
      date: dateKeyOfDay(instrument.schedule.lastOpenedDay(quote.asOfMs)),
      amount: moneyText(quote.turnover, instrument.currency, language),
      ref: `[${evidenceId}]`,
    }),
  )
  answering.writeBlocks()
}

/**
 * Each average outside the summary costs a tool call of its own. Of six periods asked, the first
 * four are told and the other two are passed to leaveOut.
 */
const MAX_AVERAGES = 4
/** Those of an alert that waits for a cross. */
const CROSSING_PERIODS = [5, 20]

export const averages: Topic = {
  // "Is it above its 200-day?"
  isAsked: (question) =>
    /(?<![a-z])MA\s?\(?\d|\b(?:above|below|over|under) (?:its|the) \d{1,3}[- ]day\b/i.test(question),
  words: {
    'zh-CN': '[0-9]日线|半年线|年线|均线|移动平均|金叉|死叉|黄金交叉|死亡交叉',
    'zh-TW': '[0-9]日線|半年線|年線|均線|移動平均|金叉|死叉|黃金交叉|死亡交叉',
    en: 'average|averages|moving average|moving averages|ma|golden cross|death cross',
    ja: '移動平均線|移動平均|ゴールデンクロス|デッドクロス',
    ko: '이동평균선|이동평균|이평선|골든크로스|데드크로스',
  },
  example: {
    'zh-CN': '价格在均线上方还是下方？',
    'zh-TW': '價格在均線上方還是下方？',
    en: 'Is the price above its averages?',
    ja: '価格は移動平均線より上ですか？',
    ko: '가격이 이동평균선 위에 있나요?',
  },
  async answer(answering, instrumentId) {
    // An interval found by takeBars wins. Otherwise named days leave it undefined, and only
    // without them does the first period that carries an interval decide for all the averages.
    const bars = takeBars(answering, instrumentId)
    const periods = averagePeriodsIn(answering.question)
    // "The 20-day average" is one of daily bars on any chart.
    const interval = bars.interval ?? (bars.days ? undefined : periods.find((one) => one.interval)?.interval)
    const asked = periods.map(({ period }) => period)
    // This also holds for an empty list, so a question that names no period is answered from the
    // summary. A single period outside AVERAGE_PERIODS sends all of them, even those the summary
    // has, through tellAverage.
    if (asked.every((period) => AVERAGE_PERIODS.includes(period))) {
      await tellBars(answering, { ...bars, interval }, [tellMove, tellAverages, tellAverageValues])
      // The same bars and interval are passed on, so that the cross belongs to the averages just
      // told.
      if (ASKS_CROSS.test(answering.question)) await tellCrossOf(answering, { ...bars, interval }, asked)
      return
    }
    // Awaited one by one, which keeps the lines in the order of the periods in asked.
    for (const period of asked.slice(0, MAX_AVERAGES)) {
      answering.startLine()
      await tellAverage(answering, { ...bars, interval }, period)
    }
    for (const period of asked.slice(MAX_AVERAGES)) answering.details.leaveOut({ id: 'MA', written: String(period) })
    answering.writeBlocks()
  },
}

export const levels = {
  words: {
    'zh-CN': '关键位|关键价位|支撑|阻力|压力位|最高|最低|高点|低点|前高|前低|止损',
    'zh-TW': '關鍵價位|關鍵位|支撐|壓力|最高|最低|高點|低點|前高|前低|停損',
    en: 'level|levels|key level|key levels|support|resistance|high|low|highs|lows|highest|lowest|peak|my stop|a stop|stop loss',
    ja: '支持線|抵抗線|サポート|レジスタンス|高値|安値|値幅|節目',
    ko: '가격대|지지선|저항선|지지|저항|고가|저가|고점|저점',
  },
  example: {
    'zh-CN': '关键价位在哪里？',
    'zh-TW': '關鍵價位在哪裡？',
    en: 'Where are the key levels?',
    ja: '節目となる価格はどこですか？',
    ko: '주요 가격대는 어디인가요?',
  },
  async answer(answering, instrumentId) {
    const bars = takeBars(answering, instrumentId)
    // The summary is needed again below: its target says which bars were really read, which may be
    // a selection on the chart instead of what the question named.
    const summary = await tellBars(answering, bars, [tellExtremes, tellDistances])
    if (!summary || summary.target.rangeKind === 'selected' || bars.days?.areOver) return
    // They were asked for by name, so they keep it where the report has a level at the same price.
    if (summary.target.source === 'current_chart')
      answering.addLevels(tellExtremeLevels(summary, answering.reading.language))
    // The interval is undefined when the question names none, and the levels of the summary have
    // to be added before this call.
    await addReport(answering, instrumentId, bars.interval)
  },
} satisfies Topic

/** How the chart, the selected bars or a named instrument stands. The tool chooses the selection when there is one. */
export const course = {
  words: {
    'zh-CN':
      '涨还是跌|跌还是涨|强不强|强势|弱势|看多|看空|波动|异动|振幅|分析|点评|解读|技术面|信号|涨了吗|跌了吗|收盘价|收盘|怎么样|如何|怎样|走势|行情|表现|涨跌|涨幅|跌幅|涨了多少|跌了多少|趋势|图表说|图上说|说明什么|选中|这段|这几根|概况|总结',
    'zh-TW':
      '漲還是跌|跌還是漲|強不強|強勢|弱勢|看多|看空|波動|異動|振幅|分析|點評|解讀|技術面|訊號|漲了嗎|跌了嗎|收盤價|收盤|怎麼樣|如何|怎樣|走勢|行情|表現|漲跌|漲幅|跌幅|漲了多少|跌了多少|趨勢|圖表說|圖上說|說明什麼|選取|這段|這幾根|概況|總結',
    // "How did AAPL do yesterday?"
    en: 'how did(?= [^?]{1,40} do)|how did(?= [^?]{1,40} perform)|how did(?= [^?]{1,40} close)|did it close|closed at|[a-z]+day.s close|how has(?= [^?]{1,40} done)|signals|analyze|analyse|analysis|think of|opinion|outlook|uptrend|downtrend|range|going|moving|volatile|volatility|bullish|bearish|happened|did it do|did it drop|did it fall|did it rise|the close|closing price|up today|down today|stand|stands|standing|doing|chart look|chart say|chart show|chart tell|it look|this look|trend|summary|summarize|overview|performed|gained|lost|selected|selection|these bars',
    ja: 'どう|何を示し|値動き|推移|トレンド|概要|状況|選択|この区間',
    ko: '어때|어땠|종가|무엇을 말해|어떤가요|추세|흐름|요약|선택한|이 구간',
  },
  example: {
    'zh-CN': '这张图表走势如何？',
    'zh-TW': '這張圖表走勢如何？',
    en: 'How does the chart stand?',
    ja: 'このチャートの推移はどうですか？',
    ko: '이 차트의 흐름은 어때요?',
  },
  // The special questions come first, and each helper returns true once it has dealt with one. A
  // comparison here needs two spans in the question, since withUsual stays off, so "How did it do
  // yesterday?" goes on to tellBars.
  async answer(answering: Answering, instrumentId: string | undefined) {
    if (await tellRisk(answering, instrumentId)) return
    if (await tellCompared(answering, instrumentId, tellMoves)) return
    const bars = takeBars(answering, instrumentId)
    const summary = await tellBars(answering, bars, [tellMove, tellRange, tellLastMove])
    // The present says nothing about days that are over.
    if (!summary || summary.target.rangeKind === 'selected' || bars.days?.areOver) return
    await addReport(answering, instrumentId, bars.interval)
    // The chart itself stands beside the answer. Another instrument is shown here.
    if (instrumentId === undefined) {
      // The lead puts a blank line between the summary already written and the analyses.
      await tellAnalyses(answering, { lead: '\n\n' })
      return
    }
    // The results of this call and the next aren't read here, as the sentences about the
    // instrument were written by tellBars above.
    await answering.use('read_realtime_quote', { instrumentIds: [instrumentId] })
    // Stays undefined without an interval. Otherwise that interval is both the only one selected
    // and the primary one.
    const timeframes = bars.interval && { selected: [bars.interval], primary: bars.interval }
    await answering.use('analyze_structure', structureArguments(instrumentId, timeframes))
    answering.writeBlocks()
  },
} satisfies Topic

const AVERAGE: Texts = {
  'zh-CN': '{name}在 {date} 的 {bars}均线是 {value}，收盘价{side} {ref}。',
  'zh-TW': '{name}在 {date} 的 {bars}均線是 {value}，收盤價{side} {ref}。',
  en: 'The average of {name} over {bars} stood at {value} on {date}, with the close {side} {ref}.',
  ja: '{name}の{date}時点の{bars}移動平均線は{value}、終値はその{side}です{ref}。',
  ko: '{name} 종목의 {date} 기준 {bars} 이동평균선은 {value}이며 종가는 그 {side}입니다{ref}.',
}
/**
 * Made to fit the {side} slot of AVERAGE. Japanese and Korean hold only the bare word, because
 * their templates already contain the word for "its"; the other languages hold the whole phrase.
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
  // Ending the series at the last day asked about makes its last value the one for that day.
  // Without days, toDate is undefined and no end is set here.
  const found = await answering.use('read_indicator', {
    indicatorId: 'SMA',
    instrumentId,
    interval,
    params: { period },
    toDate: days?.toDate,
  })
  // The last value can be null, or undefined when there are no lines or values. The check below
  // names both instead of testing for falsy, so an average of 0 would still be told.
  const value = found?.lines[0]?.values.at(-1)
  if (!found || value === null || value === undefined) return tellMissingBars(answering, instrumentId)
  // The interval comes from the series that was read, since the one asked for may be undefined and
  // countBars has to name the real bars.
  const { instrument, interval: shown } = found.series
  // A close equal to the average counts as above: a close of 100 against an average of 100 gives
  // "above it".
  answering.write(
    fillText(AVERAGE[language], {
      name: nameIn(instrument, language),
      date: found.date,
      bars: countBars(period, shown, language),
      value: priceText(instrument, value),
      side: SIDES[language][found.close >= value ? 'above' : 'below'],
      ref: `[${found.evidenceId}]`,
    }),
  )
}

/** When the averages crossed last. */
async function tellCrossOf(
  answering: Answering,
  { instrumentId, interval, days }: AskedBars,
  periods: number[],
): Promise<void> {
  // Exactly two periods are used as a pair, shorter first: "20 and 5" becomes 5 and 20. One, none
  // or three and more fall back to CROSSING_PERIODS. Since toSorted copies, the caller's list
  // keeps its order.
  const params = { periods: periods.length === 2 ? periods.toSorted((a, b) => a - b) : CROSSING_PERIODS }
  const toDate = days?.toDate
  const found = await answering.use('read_indicator', { indicatorId: 'MA', instrumentId, interval, params, toDate })
  // The newline sets this apart from the averages already written. When nothing is found the
  // answer simply ends with those.
  if (found) answering.write(`\n${tellCross(found, answering.reading.language)} [${found.evidenceId}]`)
}

/**
 * The later span comes first. Swapping the arguments would compile and turn the comparison around.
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
  const { details, reading } = answering
  const { language, markets, request } = reading
  const instrument = markets.catalogue.find(instrumentId ?? request.context?.instrumentId ?? '')
  if (!instrument) return false
  const { schedule } = instrument
  // Steps back by trading days, not calendar days: where weekends are closed, one day before a
  // Monday is the Friday.
  const daysBefore = (day: Day, count: number): Day =>
    count === 0 ? day : daysBefore(schedule.previousTradingDay(day), count - 1)
  // The earlier of the two days, so that an instrument whose own last day lies before the market's
  // last opened day is compared from its own.
  const lastDay = Math.min(schedule.lastOpenedDay(markets.endMs), instrument.lastDay)
  const compared = details.takeComparedDays(lastDay, (last) => daysBefore(last, 1))
  // A pair of spans in the question takes precedence, and the days are taken only if there is
  // none.
  const asked = withUsual && !compared ? details.takeDays(instrument) : undefined
  // A span of several days leaves this undefined, and the caller then tells it without a
  // comparison.
  const day = asked && asked.fromDate === asked.toDate ? dayOfDateKey(asked.toDate) : undefined
  // The day itself stays out of its usual days. With closed weekends and no holidays, Friday the
  // 10th is set against Friday the 3rd to Thursday the 9th, which are five trading days.
  const spans =
    compared ??
    (day && { now: { from: day, to: day }, before: { from: daysBefore(day, USUAL_DAYS), to: daysBefore(day, 1) } })
  if (!spans) return false
  const read = ({ from, to }: DaySpan) =>
    answering.use('calculate_summary', { instrumentId, fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(to) })
  const [now, before] = [await read(spans.now), await read(spans.before)]
  // Both spans are needed. If either can't be read, only the note about missing bars is written,
  // and the result is still true because the question has been dealt with.
  if (now && before) answering.write(tell(now, before, language))
  else tellMissingBars(answering, instrumentId)
  return true
}
