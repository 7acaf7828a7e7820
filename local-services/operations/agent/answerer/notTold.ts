// What a question asks for that its answer doesn't tell: figures, amounts and currencies.
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import type { Answering } from './Answering.ts'
import { backtestTopic } from '#local-services/operations/agent/answerer/member/backtestTopic.ts'
import { course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { REACHED } from './correctTopic.ts'
import { economyTopic, shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import { withoutDates, withoutTimes } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { extremeBarTopic } from '#local-services/operations/agent/answerer/instrument/extremeBarTopic.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { hoursTopic, profileTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import {
  comparisonTopic,
  indicatorTopic,
  quoteTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import {
  isBesideOtherMarket,
  OTHER_MARKETS,
} from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import {
  idsNamedIn,
  namesInQuestion,
  withoutNames,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { trendLineTopic } from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import { announcementsTopic, newsTopic } from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import type { QuestionPart } from '#local-services/operations/agent/answerer/question/questionParts.ts'
import { screenTopic } from '#local-services/operations/agent/answerer/market/screenTopic.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import type { Topic } from './Topic.ts'
import { isAboutProgram } from './topics.ts'
import { anyWordOf } from '#local-services/operations/agent/answerer/question/words.ts'

/** These tell of words themselves, or have said already what they can't tell. */
const OF_ANY_WORDS: readonly Topic[] = [newsTopic, announcementsTopic, screenTopic, backtestTopic]

/** Their answers may say nothing of a price or a year in the question: "When did it last hit 2200?", "AAPL 2023 vs 2024". */
const OF_PRICES: readonly Topic[] = [quoteTopic, course, comparisonTopic, extremeBarTopic, levels, trendLineTopic]

/** They tell no prices, which every other answer about an instrument does: "市盈率和涨幅". */
const WITHOUT_PRICES: readonly Topic[] = [accountsTopic, shareTablesTopic, indicatorTopic, volume]
const PRICES =
  /[涨跌]幅|[收开]盘价|最[高低]价|\breturn\b(?! on)|\b(?:closing|opening) price\b|\b(?:high|low|close)\b(?=,| and | of )|[上下]昇率|[終始高安]値|[상하][승락]률|[종시고저]가(?=[ 는은를와]|$)/gi
const TELLS_PRICES =
  /[上下][涨跌]|持平|最高|现价|\b(?:rose|fell|unchanged|highest|is at)\b|上昇|下落|高値|現在値|상승|하락|고가|현재/

/** "0.35 btc", "100股": beside a price, numbers that are no date and no name. */
const AMOUNT =
  /(?<![\w.:/])\d+(?:[.,]\d+)*(?![\w.:/]*[.:/]\w)(?: ?(?:[万만]?(?:股|手|美元|元|块|点|株|円|주|원|달러)|(?:shares?|bucks|dollars|euros?|points?|btc|eth|usd|eur)\b))?/giu

/**
 * Figures whose neighbours are told: the growth of the revenue, MACD's histogram, the highest price, the high and the low.
 * Unlike those of `figureWords.ts`, they lead to no topic.
 */
const NEIGHBOURS = anyWordOf({
  'zh-CN':
    '净利润同比|净利同比|净利润增长|净利润增速|净利增长|利润增长|利润增速|相差多少|最高收盘价|最低收盘价|斐波那契|斐波纳契',
  en: 'net income growth|net income grow|net profit growth|profit growth|profit grow|profits grow|earnings growth|earnings grow|difference between|highest close|lowest close|highest closing price|lowest closing price|fib level|fib levels|fibonacci',
  ja: '純利益の伸び|純利益の成長|純利益成長率|差はいくら|終値の最高値|終値の最安値|終値ベースの高値|終値ベースの安値|フィボナッチ',
  ko: '순이익 증가율|순이익 성장률|차이는 얼마|차이가 얼마|최고 종가|최저 종가|피보나치',
})

/** What people call the currencies of prices. */
const CURRENCIES: Record<string, RegExp> = {
  USD: /美元|美金|\b(?:us )?dollars?\b|\busd\b|(?<!香港)ドル|달러/i,
  CNY: /人民币|\b(?:yuan|rmb|cny)\b|人民元|위안/i,
  HKD: /港[币元]|\bhkd\b|香港ドル/i,
  EUR: /欧元|\b(?:euros?|eur)\b|ユーロ|유로/i,
  GBP: /英镑|\bgbp\b|英ポンド/i,
  JPY: /日[元币圆]|\b(?:yen|jpy)\b|何円|円で|엔화/i,
  KRW: /韩元|\b(?:won|krw)\b|ウォン|원화/i,
  TWD: /台币|\btwd\b|台湾ドル/i,
}

/** "美国CPI": the figures of economies are those of China. */
const OTHER_ECONOMIES =
  /美国|欧元区|欧洲|日本|韩国|英国|德国|印度|台湾|\b(?<!\b(?:tell|give|show|let|for|to) )us\b|\bu\.s\.|\b(?:usa|america\w*|euro ?zone|europe\w*|japan\w*|korean?|uk|british|german\w*|indian?|taiwan\w*)\b|米国|アメリカ|ユーロ圏|欧州|韓国|ドイツ|インド|미국|유로존|유럽|일본|한국|영국|독일|인도|대만/gi

export function notTold(answering: Answering, { text, topic }: QuestionPart): string[] {
  if (isAboutProgram(topic) || (topic && OF_ANY_WORDS.includes(topic))) return []
  const hasNoPrices = topic && WITHOUT_PRICES.includes(topic) && !TELLS_PRICES.test(answering.text)
  // The high and the low tell whether a price was reached, but not those of today alone.
  const isTold = REACHED.test(text) && (topic !== quoteTopic || withoutDates(text) !== text)
  return [
    ...figuresMissing(answering, text, topic),
    ...((hasNoPrices && text.match(PRICES)) || []),
    ...(OF_PRICES.includes(topic ?? course) && !isTold ? amountsMissing(answering, text) : []),
    ...(topic === quoteTopic ? currenciesMissing(answering, text) : []),
    ...(topic === economyTopic ? (text.match(OTHER_ECONOMIES) ?? []) : []),
    ...(topic === hoursTopic || topic === course ? otherMarketIn(answering, text) : []),
  ]
}

/** "Is the market open in Japan?" and "日股昨晚怎么样" aren't answered by the hours and the course of a mainland share. */
function otherMarketIn({ reading }: Answering, text: string): string[] {
  if (isBesideOtherMarket(reading)) return []
  return OTHER_MARKETS.exec(withoutNames(text, reading.markets.catalogue))?.slice(0, 1) ?? []
}

/** The figures that a part of the question asks for, and that the answer doesn't tell. */
function figuresMissing(answering: Answering, text: string, topic: Topic | undefined): string[] {
  const { blocks, evidence, text: told, reading } = answering
  const [id] = idsNamedIn(text, reading.markets.catalogue)
  const instrument = answering.instrument(id)
  // Any other answer without a source has said why.
  const needsNone = topic === hoursTopic || (topic === profileTopic && instrument?.industry !== undefined)
  if (!needsNone && !Object.values(evidence).some((list) => list.length > 0)) return []
  // The price of a currency is its exchange rate.
  const rate = instrument?.type === 'forex' ? ['exchange rate'] : []
  // "The last trading day of January" asks for no expiry.
  const unnamed = withoutNames(text, reading.markets.catalogue)
  return [
    ...(unnamed.match(NEIGHBOURS) ?? []),
    ...figuresNotTold(withoutDates(unnamed), [told, ...textsIn(blocks), ...rate].join('\n')),
  ]
}

function amountsMissing({ evidence, reading, text: told }: Answering, text: string): string[] {
  // Without a source, the answer has said already what it lacks.
  if (!Object.values(evidence).some((list) => list.length > 0)) return []
  const { names } = namesInQuestion(text, reading.markets.catalogue)
  const { rest } = takeTimeframe(withoutTimes(text))
  const amounts = rest.match(AMOUNT) ?? []
  const valueOf = (written: string) => parseFloat(written.replaceAll(',', ''))
  const toldValues = new Set(told.match(/\d+(?:[.,]\d+)*/g)?.map(valueOf))
  return amounts.filter((amount) => {
    const value = valueOf(amount)
    // "0050" is a code, whatever else is 50.
    const isTold = toldValues.has(value) && !/^0\d/.test(amount)
    return !isTold && !names.some((name) => name.startsWith(String(value)) || name.includes(amount))
  })
}

/** "btc多少人民币": a price is told in the instrument's own currency alone. */
function currenciesMissing(answering: Answering, text: string): string[] {
  const { catalogue } = answering.reading.markets
  const instrument = answering.instrument(idsNamedIn(text, catalogue)[0])
  if (!instrument || instrument.type === 'forex') return []
  const unnamed = withoutNames(text, catalogue)
  const own = instrument.currency.replace('USDT', 'USD')
  return Object.entries(CURRENCIES).flatMap(([code, words]) => (code === own ? [] : (words.exec(unnamed)?.[0] ?? [])))
}

/** All that a block shows stands in the values of its record. */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}
