import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { AVERAGE_PERIODS, type BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { moneyText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { tellExtremeLevels, tellLevels } from '#local-services/operations/agent/wording/tellFacts.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { accountsTopic } from './accountsTopic.ts'
import { alertsTopic } from './alertsTopic.ts'
import { analysesTopic, tellAnalyses } from './analysesTopic.ts'
import type { Answering } from './Answering.ts'
import { datesInQuestion, lastDaysIn, spansCompared, type DaySpan } from './datesInQuestion.ts'
import { backtestTopic } from './backtestTopic.ts'
import { economyTopic, shareTablesTopic } from './datasetTopics.ts'
import { checkupTopic } from './checkupTopic.ts'
import { helpTopic } from './helpTopic.ts'
import { hoursTopic, priceLimitTopic, profileTopic } from './instrumentFacts.ts'
import { comparisonTopic, indicatorTopic, quoteTopic } from './instrumentTopics.ts'
import { briefTopic, limitTopic, overviewTopic, sectorTopic } from './marketTopics.ts'
import {
  joinSentences,
  tellAverages,
  tellAverageValues,
  tellDistances,
  tellExtremes,
  tellLastMove,
  tellMove,
  tellRange,
  tellVolume,
  tellVolumes,
} from './tellSummary.ts'
import { announcementsTopic, bookTopic, chipsTopic, dragonTopic, newsTopic } from './publishedTopics.ts'
import { greetingTopic, holdingsTopic, reviewTopic, scriptsTopic, trainingTopic } from './memberTopics.ts'
import { patternsTopic, trendLineTopic, wyckoffTopic } from './patternTopics.ts'
import { addReport } from './reportTopics.ts'
import { screenTopic } from './screenTopic.ts'
import { structureTopic, timeframesTopic } from './structureTopic.ts'
import type { Topic } from './Topic.ts'
import { anyWordOf, holdsAny } from './words.ts'

const UNREADABLE: Texts = {
  'zh-CN': '读取不到这些K线，所以没有可以说明的数字。',
  'zh-TW': '讀取不到這些K棒，所以沒有可以說明的數字。',
  en: 'These bars could not be read, so there are no figures to tell.',
  ja: 'このローソク足を読み取れないため、お伝えできる数字がありません。',
  ko: '이 봉을 읽을 수 없어 알려 드릴 수치가 없습니다.',
}

const volume: Topic = {
  words: {
    'zh-CN': '成交量|量比|量能|放量|缩量|成交',
    'zh-TW': '成交量|量比|量能|爆量|量縮|成交',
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
    if (TURNOVER.test(answering.question) && (await tellTurnover(answering, instrumentId))) return
    if (await tellCompared(answering, instrumentId, tellVolumes, { withUsual: true })) return
    await tellOf(answering, instrumentId, [tellVolume])
  },
}

/** The sum of money, of the present day alone. */
const TURNOVER =
  /^(?!.*(?:昨|上[周週月个個]|[比平均]|\d{4}|yesterday|last|week|month|than)).*(?:成交[额額]|\bturnover\b|売買代金|거래대금)/is
const TURNOVER_OF_DAY: Texts = {
  'zh-CN': '{name} {date} 的成交额为 {amount} {ref}。',
  'zh-TW': '{name} {date} 的成交金額為 {amount} {ref}。',
  en: 'The turnover of {name} on {date} is {amount} {ref}.',
  ja: '{name}の{date}の売買代金は{amount}です {ref}。',
  ko: '{name} 종목의 {date} 거래대금은 {amount}입니다 {ref}.',
}

async function tellTurnover(answering: Answering, instrumentId: string | undefined): Promise<boolean> {
  const { language, request } = answering.reading
  const id = instrumentId ?? request.context?.instrumentId
  const [quoted] = id === undefined ? [] : ((await answering.use('read_realtime_quote', { instrumentIds: [id] })) ?? [])
  if (!quoted) return false
  const { instrument, quote, evidenceId } = quoted
  answering.write(
    fillText(TURNOVER_OF_DAY[language], {
      name: nameIn(instrument, language),
      date: dateKeyOfDay(instrument.schedule.lastOpenedDay(quote.asOfMs)),
      amount: moneyText(quote.turnover, instrument.currency, language),
      ref: `[${evidenceId}]`,
    }),
  )
  answering.writeBlocks()
  return true
}

const AVERAGE_PERIOD =
  /(\d{1,3})\s*[日天](?:均|移)?[线線動动]|(\d{1,3})[\s-]*(?:day|bar|period)s?\b|\bMA\s?\(?(\d{1,3})/i

const averages: Topic = {
  words: {
    'zh-CN': '[0-9]日线|均线|移动平均|金叉|死叉|黄金交叉|死亡交叉',
    'zh-TW': '[0-9]日線|均線|移動平均|金叉|死叉|黃金交叉|死亡交叉',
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
    const period = Number(AVERAGE_PERIOD.exec(answering.question)?.slice(1).find(Boolean))
    if (period && !AVERAGE_PERIODS.includes(period)) return tellAverage(answering, instrumentId, period)
    await tellOf(answering, instrumentId, [tellMove, tellAverages, tellAverageValues])
  },
}

const levels: Topic = {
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
    const summary = await tellOf(answering, instrumentId, [tellExtremes, tellDistances])
    if (!summary || summary.target.rangeKind === 'selected') return
    // They were asked for by name, so they keep it where the report has a level at the same price.
    if (summary.target.source === 'current_chart')
      answering.addLevels(tellExtremeLevels(summary, answering.reading.language))
    await addReport(answering, instrumentId)
  },
}

/** How the chart, the selected bars or a named instrument stands. The tool chooses the selection when there is one. */
export const course = {
  words: {
    'zh-CN':
      '涨还是跌|跌还是涨|强不强|强势|弱势|看多|看空|波动|异动|振幅|分析|点评|解读|技术面|信号|涨了吗|跌了吗|收盘价|收盘|怎么样|如何|怎样|走势|行情|表现|涨跌|涨幅|跌幅|涨了多少|跌了多少|趋势|图表说|图上说|说明什么|选中|这段|这几根|概况|总结',
    'zh-TW':
      '漲還是跌|跌還是漲|強不強|強勢|弱勢|看多|看空|波動|異動|振幅|分析|點評|解讀|技術面|訊號|漲了嗎|跌了嗎|收盤價|收盤|怎麼樣|如何|怎樣|走勢|行情|表現|漲跌|漲幅|跌幅|漲了多少|跌了多少|趨勢|圖表說|圖上說|說明什麼|選取|這段|這幾根|概況|總結',
    en: 'signals|analyze|analyse|analysis|think of|opinion|outlook|uptrend|downtrend|range|going|moving|volatile|volatility|bullish|bearish|happened|did it do|did it drop|did it fall|did it rise|the close|closing price|up today|down today|stand|stands|standing|doing|chart look|chart say|chart show|chart tell|it look|this look|trend|summary|summarize|overview|performed|gained|lost|selected|selection|these bars',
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
  async answer(answering: Answering, instrumentId: string | undefined) {
    if (await tellCompared(answering, instrumentId, tellMoves)) return
    const summary = await tellOf(answering, instrumentId, [tellMove, tellRange, tellLastMove])
    if (!summary || summary.target.rangeKind === 'selected') return
    await addReport(answering, instrumentId)
    // The chart itself stands beside the answer. Another instrument is shown here.
    if (instrumentId === undefined) {
      await tellAnalyses(answering, { lead: '\n\n' })
      return
    }
    await answering.use('read_realtime_quote', { instrumentIds: [instrumentId] })
    await answering.use('analyze_structure', { instrumentId })
    answering.writeBlocks()
  },
} satisfies Topic

/** From special words to general ones. */
export const TOPICS: readonly Topic[] = [
  trainingTopic,
  helpTopic,
  backtestTopic,
  scriptsTopic,
  checkupTopic,
  holdingsTopic,
  briefTopic,
  comparisonTopic,
  announcementsTopic,
  newsTopic,
  dragonTopic,
  chipsTopic,
  accountsTopic,
  bookTopic,
  screenTopic,
  priceLimitTopic,
  limitTopic,
  sectorTopic,
  hoursTopic,
  profileTopic,
  overviewTopic,
  economyTopic,
  shareTablesTopic,
  reviewTopic,
  alertsTopic,
  analysesTopic,
  patternsTopic,
  trendLineTopic,
  wyckoffTopic,
  timeframesTopic,
  structureTopic,
  indicatorTopic,
  volume,
  averages,
  levels,
  quoteTopic,
  course,
  greetingTopic,
]

const patterns = new Map(TOPICS.map((topic) => [topic, anyWordOf(topic.words)]))

/** The first that the question is about. With `after`, the rows up to that topic don't count. */
export function findTopic(question: string, { after }: { after?: Topic } = {}): Topic | undefined {
  const rows = after ? TOPICS.slice(TOPICS.indexOf(after) + 1) : TOPICS
  return rows.find((topic) => holdsAny(question, patterns.get(topic)!) || topic.isAsked?.(question))
}

/** Of the days that the question names. */
export function tellExtremesOf(answering: Answering): Promise<BarSummary | undefined> {
  return tellOf(answering, undefined, [tellExtremes])
}

/**
 * Sums the bars up, and tells what the topic is about. With bars that the user has selected go their high, low and
 * averages, as a list that can be marked on the chart.
 */
async function tellOf(
  answering: Answering,
  instrumentId: string | undefined,
  sentences: ((summary: BarSummary, language: Language) => string)[],
): Promise<BarSummary | undefined> {
  const { language, markets, request } = answering.reading
  const id = instrumentId ?? request.context?.instrumentId
  const schedule = id === undefined ? undefined : markets.catalogue.find(id)?.schedule
  const dates = schedule && datesAsked(answering.question, schedule, markets.endMs)
  const summary = await answering.use('calculate_summary', { instrumentId, ...dates })
  if (!summary) {
    answering.write(UNREADABLE[language])
    return undefined
  }
  answering.write(
    joinSentences(
      sentences.map((tell) => tell(summary, language)),
      language,
    ),
  )
  if (summary.target.rangeKind === 'selected') answering.addLevels(tellLevels(summary, language))
  return summary
}

const AVERAGE: Texts = {
  'zh-CN': '{name}最近一根已收盘K线的 {period} 周期均线在 {value}，收盘价{side} {ref}。',
  'zh-TW': '{name}最近一根已收盤K棒的 {period} 週期均線在 {value}，收盤價{side} {ref}。',
  en: 'The average of {name} over {period} bars stood at {value} on the last closed one, with the price {side} {ref}.',
  ja: '{name}の直近の確定足で、{period}本移動平均線は{value}、終値はその{side}です{ref}。',
  ko: '{name} 종목의 마지막 마감 봉 기준 {period}봉 이동평균선은 {value}이며 종가는 그 {side}입니다{ref}.',
}
const SIDES: Texts<{ above: string; below: string }> = {
  'zh-CN': { above: '在它上方', below: '在它下方' },
  'zh-TW': { above: '在它上方', below: '在它下方' },
  en: { above: 'above it', below: 'below it' },
  ja: { above: '上', below: '下' },
  ko: { above: '위', below: '아래' },
}

/** One that the summary doesn't have, such as that of 200 days. */
async function tellAverage(answering: Answering, instrumentId: string | undefined, period: number): Promise<void> {
  const { language, markets } = answering.reading
  const found = await answering.use('read_indicator', { indicatorId: 'SMA', instrumentId, params: { period } })
  const value = found?.lines[0]?.values.at(-1)
  if (!found || value === null || value === undefined) return answering.write(UNREADABLE[language])
  const { instrument, interval, adjustment } = found.series
  const close =
    markets.newestBars(instrument, interval, 2, adjustment).findLast((bar) => markets.isClosed(bar))?.close ?? 0
  answering.write(
    fillText(AVERAGE[language], {
      name: nameIn(instrument, language),
      period,
      value: priceText(instrument, value),
      side: SIDES[language][close >= value ? 'above' : 'below'],
      ref: `[${found.evidenceId}]`,
    }),
  )
  answering.writeBlocks()
}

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
  const { language, markets, request } = answering.reading
  const schedule = markets.catalogue.find(instrumentId ?? request.context?.instrumentId ?? '')?.schedule
  if (!schedule) return false
  const today = schedule.lastOpenedDay(markets.endMs)
  const daysBefore = (day: Day, count: number): Day =>
    count === 0 ? day : daysBefore(schedule.previousTradingDay(day), count - 1)
  const asked = withUsual ? datesAsked(answering.question, schedule, markets.endMs) : undefined
  const day = asked && asked.fromDate === asked.toDate ? dayOfDateKey(asked.toDate) : undefined
  const spans =
    spansCompared(answering.question, today, (last) => daysBefore(last, 1)) ??
    (day && { now: { from: day, to: day }, before: { from: daysBefore(day, USUAL_DAYS), to: daysBefore(day, 1) } })
  if (!spans) return false
  const read = ({ from, to }: DaySpan) =>
    answering.use('calculate_summary', { instrumentId, fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(to) })
  const [now, before] = [await read(spans.now), await read(spans.before)]
  answering.write(now && before ? tell(now, before, language) : UNREADABLE[language])
  return true
}

/** Those of the question, for the summary. Before a day's first trade, and on a holiday, the last day tells the price. */
function datesAsked(question: string, schedule: Instrument['schedule'], endMs: number) {
  const lastDays = lastDaysIn(question)
  if (lastDays) {
    const to = schedule.lastOpenedDay(endMs)
    let from = to
    for (let left = lastDays; left > 1; left--) from = schedule.previousTradingDay(from)
    return { fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(to) }
  }
  const today = zonedDay(endMs, schedule.profile.timezone)
  const days = datesInQuestion(question, today)
  if (!days) return undefined
  const opened = schedule.lastOpenedDay(endMs)
  if (days.from < days.to) return { fromDate: dateKeyOfDay(Math.min(days.from, opened)), toDate: dateKeyOfDay(days.to) }
  // An evening session may belong to the next date already.
  const day = dateKeyOfDay(days.to === today ? opened : Math.min(schedule.previousTradingDay(days.to + 1), opened))
  return { fromDate: day, toDate: day }
}
