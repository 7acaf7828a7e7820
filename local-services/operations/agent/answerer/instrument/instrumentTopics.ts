// Questions about the price, the indicators and the peers of an instrument.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { IndicatorReading } from '#local-services/operations/agent/tools/readIndicator.ts'
import type { QuotedInstrument } from '#local-services/operations/agent/tools/readQuotes.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { changeText, listText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { OVERLAY_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'
import { OVER_LEVELS } from '#packages/core/alerts/alertIndicators.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { usesSettlementBasis } from '#packages/core/quotes/quoteChange.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { tellingName } from '#local-services/operations/agent/answerer/question/names/indicatorNames.ts'
import {
  indicatorsIn,
  type AskedIndicator,
} from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { isAtRest, openingAhead, tellState } from './instrumentState.ts'
import { readersZoneOf } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { tellRisk } from './riskFigures.ts'
import { withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import { tellBars } from './tellBars.ts'
import { joinSentences, tellMove, tellPrices } from './tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { IS_HIGH } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * Stands in where a tool gives back nothing. A comparison and tellUnreadable prefer a sentence
 * from tellState, since that names the reason, and come to this one only when there is none.
 */
const UNREADABLE: Texts = {
  'zh-CN': '这里没有这项数据。',
  'zh-TW': '這裡沒有這項資料。',
  en: 'There is no such data here.',
  ja: 'このデータはありません。',
  ko: '해당 데이터가 없습니다.',
}

/**
 * tellQuote fills either one with the same set of values. The sentence at rest has no place for
 * the name or the change: the sentence before it has already named the instrument, and there is no
 * move of today to tell.
 */
const QUOTE = {
  trading: {
    'zh-CN': '{name}现价 {last}，较前一交易日 {change} {ref}。',
    'zh-TW': '{name}現價 {last}，較前一交易日 {change} {ref}。',
    en: '{name} is at {last}, {change} on the day {ref}.',
    ja: '{name}の現在値は{last}、前日比{change}です {ref}。',
    ko: '{name} 종목은 현재 {last}, 전일 대비 {change}입니다 {ref}.',
  },
  /** Behind the sentence that says why. */
  atRest: {
    'zh-CN': '最后价格为 {last} {ref}。',
    'zh-TW': '最後價格為 {last} {ref}。',
    en: 'Its last price was {last} {ref}.',
    ja: '最後の価格は{last}です {ref}。',
    ko: '마지막 가격은 {last}입니다 {ref}.',
  },
} satisfies Record<string, Texts>

/** Before its first trade, a share has only the price at which it was issued. */
const FIRST_DAY: Texts = {
  'zh-CN': '{name}将在 {time} 开始交易，发行价 {price} {ref}。',
  'zh-TW': '{name}將在 {time} 開始交易，發行價 {price} {ref}。',
  en: '{name} begins to trade on {time}. Its issue price is {price} {ref}.',
  ja: '{name}の取引開始は{time}です。公開価格は{price}です {ref}。',
  ko: '{name} 종목은 {time}에 거래를 시작합니다. 공모가는 {price}입니다 {ref}.',
}

/**
 * `{before}` takes the previous close here and the settlement price in the text for futures below.
 * tellDay picks the text and the value by the same test, so the two must stay in step.
 */
const DAY: Texts = {
  'zh-CN': '今开 {open}，最高 {high}，最低 {low}，昨收 {before}。',
  'zh-TW': '今開 {open}，最高 {high}，最低 {low}，昨收 {before}。',
  en: 'Open {open}, high {high}, low {low}, previous close {before}.',
  ja: '始値{open}、高値{high}、安値{low}、前日終値{before}。',
  ko: '시가 {open}, 고가 {high}, 저가 {low}, 전일 종가 {before}.',
}

/** Mainland futures measure the day's change from the settlement price. */
const DAY_OF_FUTURE: Texts = {
  'zh-CN': '今开 {open}，最高 {high}，最低 {low}，昨结算价 {before}。',
  'zh-TW': '今開 {open}，最高 {high}，最低 {low}，昨結算價 {before}。',
  en: 'Open {open}, high {high}, low {low}, previous settlement price {before}.',
  ja: '始値{open}、高値{high}、安値{low}、前日清算値{before}。',
  ko: '시가 {open}, 고가 {high}, 저가 {low}, 전일 정산가 {before}.',
}

/**
 * The lookbehind keeps 开盘前 and 收盘后 from matching: those speak of the time around the open or the
 * close, while a bare 盘前 or 盘后 means the sessions outside regular hours.
 */
const EXTENDED_HOURS =
  /(?<![开收])盘[前后]|\b(?:pre|after|post)[- ]?(?:market|hours)\b|時間外|프리 ?마켓|시간 ?외|애프터/i
/**
 * Written ahead of the regular quote, not in place of it, so the reader still gets a price and
 * knows which one it is.
 */
const NO_EXTENDED_HOURS: Texts = {
  'zh-CN': '这里没有盘前和盘后的价格。',
  'zh-TW': '這裡沒有盤前和盤後的價格。',
  en: 'Prices before and after the regular hours are not known here.',
  ja: '時間外の価格はここではわかりません。',
  ko: '정규장 전후의 가격은 여기서 알 수 없습니다.',
}

/**
 * Answers in one of two ways. Instruments for which the question names past days, or a span of
 * several days, are told from their bars. If there are none of these, one call reads the quotes of
 * all instruments together.
 */
export const quoteTopic = {
  example: {
    'zh-CN': '现价是多少？',
    'zh-TW': '現價是多少？',
    en: 'What is the latest price?',
    ja: '現在値はいくらですか？',
    ko: '현재가는 얼마인가요?',
  },
  async answerTogether(answering: Answering, instrumentIds: string[]) {
    const { details, reading } = answering
    const { language, markets } = reading
    // An instrument drops out if the catalogue doesn't have it, if the question names no days for
    // it, or if the only day is one that isn't over. Such a day from Monday to the same Monday
    // fails both tests, and the present price answers it. Monday to Wednesday passes even while
    // Wednesday still runs.
    const asked = instrumentIds.flatMap((instrumentId) => {
      const instrument = markets.catalogue.find(instrumentId)
      const days = instrument && details.takeDays(instrument)
      return days && (days.areOver || days.fromDate < days.toDate) ? { instrumentId, days } : []
    })
    // The present price would be none of those days.
    for (const bars of asked) {
      answering.startLine()
      await tellBars(answering, bars, [tellMove, tellPrices])
    }
    // One instrument told from its bars is enough to end here, so a single answer doesn't mix past
    // days with present prices.
    if (asked.length > 0) return
    // The regular price would pass for the one that is asked about.
    if (EXTENDED_HOURS.test(answering.question)) answering.write(`${NO_EXTENDED_HOURS[language]}\n`)
    const quoted = await answering.use('read_realtime_quote', { instrumentIds })
    if (!quoted) return answering.say(UNREADABLE)
    answering.write(quoted.map((one) => tellQuote(one, reading)).join('\n'))
    // The day's other prices follow only a single quote. With several, a line of them without a
    // name could not be matched to its instrument. Without an open there is no trading day to
    // describe yet.
    const [only] = quoted
    if (only && quoted.length === 1 && only.quote.open !== null) answering.write(`\n${tellDay(only, language)}`)
    answering.writeBlocks()
  },
} satisfies Topic

/** The latest quote of the instrument, which is the chart's without an id. */
export async function quoteOf(
  answering: Answering,
  instrumentId: string | undefined,
): Promise<QuotedInstrument | undefined> {
  // The id is resolved first, so that a missing one can fall back to the chart's instrument. If
  // that yields nothing, no tool is called and the result is undefined, just as when the quote
  // can't be read.
  const id = answering.instrument(instrumentId)?.instrumentId
  const quoted = id === undefined ? [] : await answering.use('read_realtime_quote', { instrumentIds: [id] })
  return quoted?.[0]
}

/** The day's other prices, which the card beside the text shows as well. */
function tellDay({ instrument, quote }: QuotedInstrument, language: Language) {
  const { open, high, low, previousClose, previousSettlement } = quote
  const isSettled = usesSettlementBasis(instrument)
  // A single unknown price becomes a dash, so the sentence can still tell the others. The test is
  // for null, because zero and negative prices are real values.
  const price = (value: number | null) => (value === null ? '--' : priceText(instrument, value))
  const prices = {
    open: price(open),
    high: price(high),
    low: price(low),
    before: price(isSettled ? previousSettlement : previousClose),
  }
  return fillText((isSettled ? DAY_OF_FUTURE : DAY)[language], prices)
}

/**
 * Picks one of three wordings: a share before its first trade, an instrument at rest, or one that
 * trades. Each carries the evidence id in brackets, which ties the figures to the quote they came
 * from.
 */
function tellQuote({ instrument, quote, changePercent, evidenceId }: QuotedInstrument, reading: Reading): string {
  const { language } = reading
  const openingMs = openingAhead(instrument, reading.markets)
  // All three conditions are needed. Without an open, but with the first session still ahead, the
  // last price of a share is its issue price, and a change on the day would mean nothing.
  if (instrument.type === 'stock' && quote.open === null && openingMs !== undefined) {
    return fillText(FIRST_DAY[language], {
      name: nameIn(instrument, language),
      time: formatDateTimeInZone(openingMs, readersZoneOf(instrument)),
      price: priceText(instrument, quote.last),
      ref: `[${evidenceId}]`,
    })
  }
  // tellState also has a sentence for active instruments that were listed within the last 90 days.
  // Without the check in front, a share listed ten days ago that trades right now would be told as
  // at rest, with a "last price" and no change.
  const state = isAtRest(instrument, reading) ? tellState(instrument, reading) : undefined
  const told = fillText(QUOTE[state ? 'atRest' : 'trading'][language], {
    name: nameIn(instrument, language),
    last: priceText(instrument, quote.last),
    change: changePercent === null ? '—' : changeText(changePercent),
    ref: `[${evidenceId}]`,
  })
  return state ? joinSentences([state, told], language) : told
}

/**
 * For a comparison without a span. `{days}` is the number of labels on the compared line, so it
 * counts the days that were really compared and not those that were asked for.
 */
const COMPARED: Texts = {
  'zh-CN': '最近 {days} 个共同交易日里，{list} {ref}。',
  'zh-TW': '最近 {days} 個共同交易日裡，{list} {ref}。',
  en: 'Over the last {days} trading days that they share: {list} {ref}.',
  ja: '共通する直近{days}取引日の騰落率は、{list}です {ref}。',
  ko: '최근 공통 거래일 {days}일 동안의 등락률은 {list}입니다 {ref}.',
}

const COMPARED_ON: Texts = {
  'zh-CN': '{from}，{list} {ref}。',
  'zh-TW': '{from}，{list} {ref}。',
  en: 'On {from}: {list} {ref}.',
  ja: '{from}の騰落率は、{list}です {ref}。',
  ko: '{from} 등락률은 {list}입니다 {ref}.',
}

const COMPARED_BETWEEN: Texts = {
  'zh-CN': '{from} 至 {to}，{list} {ref}。',
  'zh-TW': '{from} 至 {to}，{list} {ref}。',
  en: 'From {from} to {to}: {list} {ref}.',
  ja: '{from}〜{to}の騰落率は、{list}です {ref}。',
  ko: '{from} ~ {to} 등락률은 {list}입니다 {ref}.',
}

/**
 * Used when the comparison has a span, while LEFT_OUT serves the one over recent days. Both are
 * second choice behind tellState, which can say that the instrument is suspended, expired or
 * delisted.
 */
const NOT_TRADED: Texts = {
  'zh-CN': '{name}在这段时间没有交易。',
  'zh-TW': '{name}在這段時間沒有交易。',
  en: '{name} did not trade in that time.',
  ja: '{name}はこの期間に取引がありません。',
  ko: '{name} 종목은 이 기간에 거래가 없었습니다.',
}

/**
 * Follows the figures of an instrument whose result carries a `listedSince`, so the reader knows
 * that its trading began on that date.
 */
const LISTED_SINCE: Texts = {
  'zh-CN': '{name}从 {date} 起才有交易。',
  'zh-TW': '{name}從 {date} 起才有交易。',
  en: '{name} has only traded since {date}.',
  ja: '{name}の取引開始は{date}です。',
  ko: '{name} 종목은 {date}부터 거래되었습니다.',
}

const LEFT_OUT: Texts = {
  'zh-CN': '{name}近期没有交易，无法对比。',
  'zh-TW': '{name}近期沒有交易，無法比較。',
  en: '{name} has not traded lately, so it cannot be compared.',
  ja: '{name}は最近取引がないため、比較できません。',
  ko: '{name} 종목은 최근 거래가 없어 비교할 수 없습니다.',
}

const NEEDS_TWO: Texts = {
  'zh-CN': '请说出要对比的另一个标的。',
  'zh-TW': '請說出要比較的另一個標的。',
  en: 'Name the other instrument to compare with.',
  ja: '比較する相手の銘柄を指定してください。',
  ko: '비교할 다른 종목을 알려 주세요.',
}

/**
 * Tested before anything is read: the comparison has no such figure, and returns alone would pass
 * for an answer. The reply names what can be compared instead.
 */
const CORRELATION = /相关性|相关系数|相关度|\bcorrelat\w*|相関|상관/i
const NO_CORRELATION: Texts = {
  'zh-CN': '这里算不出相关性。可以对比两者的涨跌幅、波动率和回撤。',
  'zh-TW': '這裡算不出相關性。可以比較兩者的漲跌幅、波動率和回撤。',
  en: 'Correlations cannot be told here. The return, volatility and drawdown of both can be compared.',
  ja: '相関はここではわかりません。騰落率、ボラティリティ、ドローダウンは比較できます。',
  ko: '상관관계는 여기서 알 수 없습니다. 등락률, 변동성, 낙폭은 비교할 수 있습니다.',
}

/** What was spoken of before, or stands on the chart. */
const ITSELF = /\b(?:it|this)\b|它|这[只个张]|这[档个张]|これ|この銘柄|이 종목|이것/i

/**
 * Settles which instruments are meant, has one tool compare them over the time in the question,
 * then writes the returns, followed by a line for each instrument that is left out or was listed
 * late.
 */
export const comparisonTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '和沪深300相比如何？',
    'zh-TW': '和 SPY 相比如何？',
    en: 'How does it compare with SPY?',
    ja: 'SPYと比較するとどうですか？',
    ko: 'SPY와 비교하면 어때요?',
  },
  async answerTogether(answering, instrumentIds, earlierIds) {
    const { language } = answering.reading
    if (CORRELATION.test(answering.question)) return answering.say(NO_CORRELATION)
    // "How does it compare with …" names only the others.
    const isAboutOther = instrumentIds.length === 1 || ITSELF.test(withoutDates(answering.question))
    // The earlier instruments come first. The order matters, because timeCompared reads the days
    // of the question by the first id.
    const compared = isAboutOther ? [...earlierIds, ...instrumentIds] : instrumentIds
    // Counts distinct ids. If the chart shows A and the question names only A, the list is [A, A],
    // its set has one member, and the reader is asked for another instrument.
    if (new Set(compared).size < 2) return answering.say(NEEDS_TWO)
    const found = await answering.use('compare_instruments', {
      instrumentIds: compared,
      ...timeCompared(answering, compared),
    })
    // Without a result, the states of the instruments may explain why. The set keeps one that was
    // both spoken of before and named again from being told twice.
    if (!found) {
      const states = [...new Set(compared)].flatMap(
        (id) => tellState(answering.instrument(id), answering.reading) ?? [],
      )
      return answering.write(states.length > 0 ? joinSentences(states, language) : UNREADABLE[language])
    }
    const nameOf = ({ instrument }: (typeof found.compared)[number]) => nameIn(instrument, language)
    // A return of null is left out of the list, since it has no figure to show. A return of zero
    // stays in.
    const growth = found.compared.flatMap((one) =>
      one.returnPct === null ? [] : `${nameOf(one)} ${changeText(one.returnPct)}`,
    )
    const { from = '', to = '' } = found.span ?? {}
    // A span whose ends are equal is a single day and reads "On …" instead of "From … to …" with
    // the same date twice.
    const template = found.span ? (from === to ? COMPARED_ON : COMPARED_BETWEEN) : COMPARED
    const told = fillText(template[language], {
      days: found.line.labels.length,
      from,
      to,
      list: listText(growth, language),
      ref: `[${found.evidenceId}]`,
    })
    // No closes means that the instrument took no part in the comparison. It gets a line of its
    // own, so that its absence from the list isn't a riddle.
    const leftOut = found.compared
      .filter(({ closes }) => !closes)
      .map((one) => {
        const missing = found.span ? NOT_TRADED : LEFT_OUT
        return tellState(one.instrument, answering.reading) ?? fillText(missing[language], { name: nameOf(one) })
      })
    const listed = found.compared.flatMap((one) =>
      one.listedSince ? fillText(LISTED_SINCE[language], { name: nameOf(one), date: one.listedSince }) : [],
    )
    answering.write([told, ...leftOut, ...listed].join('\n'))
    answering.writeBlocks()
  },
}

/** The time that the question is about: the bars of a chart, or days that it names. */
function timeCompared({ details, reading: { markets } }: Answering, instrumentIds: string[]) {
  // Bars of the chart win over days, and the days are then not taken at all. With neither, the
  // result is undefined; spreading that adds nothing to the input of the tool, which is left to
  // choose the time itself.
  const bars = details.takeBarRange()
  if (bars) return bars
  // The first id exists, because the caller has already made sure of at least two distinct ones.
  const instrument = markets.catalogue.find(instrumentIds[0]!)
  const days = instrument && details.takeDays(instrument)
  return days && { fromDate: days.fromDate, toDate: days.toDate }
}

/**
 * `onDay` belongs to days that are over and is the only one to show the date. A question without
 * such days gets the last closed bar.
 */
const INDICATOR = {
  now: {
    'zh-CN': '{name}{timeframe}最近一根已收盘K线的 {indicator}：{list} {ref}。',
    'zh-TW': '{name}{timeframe}最近一根已收盤K棒的 {indicator}：{list} {ref}。',
    en: '{indicator} of {name}, {timeframe}, on its last closed bar: {list} {ref}.',
    ja: '{name}（{timeframe}）の直近の確定足での{indicator}は、{list}です {ref}。',
    ko: '{name} {timeframe}의 마지막 마감 봉 기준 {indicator}: {list} {ref}.',
  },
  onDay: {
    'zh-CN': '{name}{timeframe}在 {date} 收盘时的 {indicator}：{list} {ref}。',
    'zh-TW': '{name}{timeframe}在 {date} 收盤時的 {indicator}：{list} {ref}。',
    en: '{indicator} of {name}, {timeframe}, at the close of {date}: {list} {ref}.',
    ja: '{name}（{timeframe}）の{date}終値時点での{indicator}は、{list}です {ref}。',
    ko: '{name} {timeframe}의 {date} 마감 기준 {indicator}: {list} {ref}.',
  },
} satisfies Record<string, Texts>

const CLOSED_AT: Texts = {
  'zh-CN': '这根K线收于 {close}。',
  'zh-TW': '這根K棒收在 {close}。',
  en: 'The bar closed at {close}.',
  ja: 'この足の終値は{close}です。',
  ko: '이 봉의 종가: {close}.',
}

/**
 * For an indicator without a value on any bar that was read. NONE_NOW is for one that has values
 * on earlier bars but none on the last.
 */
const NO_VALUES: Texts = {
  'zh-CN': 'K线太少，还算不出 {indicator}。',
  'zh-TW': 'K棒太少，還算不出 {indicator}。',
  en: 'There are too few bars for {indicator}.',
  ja: 'ローソク足が少なく、{indicator}はまだ計算できません。',
  ko: '봉이 적어 {indicator} 값을 아직 계산할 수 없습니다.',
}

/** A count may have ended, and a turning point has yet to come. */
const NONE_NOW: Texts = {
  'zh-CN': '最近一根已收盘K线上没有{indicator}的数值。',
  'zh-TW': '最近一根已收盤K棒上沒有{indicator}的數值。',
  en: '{indicator} has no value on the last closed bar.',
  ja: '直近の確定足には{indicator}の値がありません。',
  ko: '마지막 마감 봉에는 {indicator} 값이 없습니다.',
}

/**
 * The first two are whole sentences, and their `{when}` is filled with one of the last two. The
 * Chinese texts of `barsAgo` begin with a space, as they stand right behind 在 and start with a
 * number.
 */
const CROSSES = {
  golden: {
    'zh-CN': '{fast} 在 {slow} 上方，最近一次金叉在{when}。',
    'zh-TW': '{fast} 在 {slow} 上方，最近一次黃金交叉在{when}。',
    en: '{fast} is above {slow}. The golden cross came {when}.',
    ja: '{fast}は{slow}の上にあり、直近のゴールデンクロスは{when}です。',
    ko: '{fast} 값이 {slow} 위에 있습니다. 최근 골든크로스: {when}.',
  },
  death: {
    'zh-CN': '{fast} 在 {slow} 下方，最近一次死叉在{when}。',
    'zh-TW': '{fast} 在 {slow} 下方，最近一次死亡交叉在{when}。',
    en: '{fast} is below {slow}. The death cross came {when}.',
    ja: '{fast}は{slow}の下にあり、直近のデッドクロスは{when}です。',
    ko: '{fast} 값이 {slow} 아래에 있습니다. 최근 데드크로스: {when}.',
  },
  onLastBar: {
    'zh-CN': '最近一根已收盘K线',
    'zh-TW': '最近一根已收盤K棒',
    en: 'on the last closed bar',
    ja: '直近の確定足',
    ko: '마지막 마감 봉',
  },
  barsAgo: {
    'zh-CN': ' {count} 根K线前',
    'zh-TW': ' {count} 根K棒前',
    en: '{count} bars before the last closed one',
    ja: '{count}本前',
    ko: '{count}봉 전',
  },
} satisfies Record<string, Texts>
/**
 * The word boundary is only in front of "cross", so "crossed" and "crossover" match, but "across"
 * doesn't.
 */
export const ASKS_CROSS = /金叉|死叉|交叉|[上下]穿|\bcross|クロス|크로스/i
/** Those whose first two lines cross. */
const CROSSING = ['MACD', 'KDJ', 'MA']

/** The lines of the Bollinger bands. */
export const BANDS =
  /[上中下]轨|\b(?:upper|lower|middle) band\b|(?:アッパー|ロワー|ミドル)バンド|[상하]단 ?밴드|밴드 ?[상하]단/i

/** "Is it above the upper band?" takes the price as well. */
const ASKS_SIDE = new RegExp(
  `${BANDS.source}|[上下]方|[之以][上下]|[上下]面|\\b(?:above|below|over|under|near)\\b|[のより][上下]|위에|아래`,
  'i',
)

/** RSI is what tells of them. */
const EXTREMES = new RegExp(`overbought|oversold|超[买卖]|買われすぎ|売られすぎ|과매[수도]|${IS_HIGH}`, 'i')

/**
 * Gives the reader the levels to judge the value by, taken from OVER_LEVELS, and leaves the
 * verdict to them.
 */
const COUNTS_AS: Texts = {
  'zh-CN': '{low} 以下算超卖，{high} 以上算超买。',
  'zh-TW': '{low} 以下算超賣，{high} 以上算超買。',
  en: 'It counts as oversold below {low} and as overbought above {high}.',
  ja: '{low}以下で売られすぎ、{high}以上で買われすぎとみなします。',
  ko: '{low} 아래는 과매도, {high} 위는 과매수로 봅니다.',
}

/**
 * Caps how many indicators one answer reads. The others go to `details.leaveOut` by name, such as
 * MA(5,10) for the id MA written with 5,10.
 */
const MAX_INDICATORS = 4

export const indicatorTopic = {
  suits: withHistory,
  example: {
    'zh-CN': 'MACD 是多少？',
    'zh-TW': 'MACD 是多少？',
    en: 'What does MACD say?',
    ja: 'MACDはどうですか？',
    ko: 'MACD는 어때요?',
  },
  async answer(answering: Answering, instrumentId: string | undefined) {
    const { details } = answering
    // Risk figures get their turn only if no indicator is named, and before indicatorMeant. That
    // one finds an indicator for any question, so in the reverse order they would never be
    // reached.
    if (details.indicators.length === 0 && (await tellRisk(answering, instrumentId))) return
    const asked = details.indicators.length > 0 ? details.indicators : [indicatorMeant(answering)]
    for (const indicator of asked.slice(0, MAX_INDICATORS)) {
      answering.startLine()
      await tellIndicator(answering, indicator, instrumentId)
    }
    for (const { id, written } of asked.slice(MAX_INDICATORS)) details.leaveOut(written ? `${id}(${written})` : id)
    answering.writeBlocks()
  },
} satisfies Topic

/** Where none is named. "Add the KDJ. Is it overbought?" asks about the one that is added. */
function indicatorMeant(answering: Answering): AskedIndicator {
  // The tests run from the most specific to the least. Words for the bands settle on BOLL even if
  // the question also says "overbought". An added indicator comes next, but for such a question
  // only if OVER_LEVELS has levels for it. What remains is RSI for extremes and MACD for the rest.
  const { question } = answering
  if (BANDS.test(question)) return { id: 'BOLL' }
  const tellsExtremes = EXTREMES.test(question)
  const added = indicatorAdded(answering)
  if (added && (!tellsExtremes || OVER_LEVELS[added.id])) return added
  return { id: tellsExtremes ? 'RSI' : 'MACD' }
}

/** The last one that the request beside the question adds, or would if the chart didn't have it. */
export function indicatorAdded({ reading, proposals }: Answering): AskedIndicator | undefined {
  // Searches the whole request, since the indicator may be named outside the part that is being
  // answered. Indicators that the proposals close are skipped: in "remove the MACD and add the
  // KDJ" the first is named as well, but isn't one to tell of.
  const removed = proposals
    .flatMap(({ payload }) => payload.chartOps ?? [])
    .flatMap((op) => (op.kind === 'indicator' && op.indicator.op === 'close' ? op.indicator.indicatorId : []))
  return indicatorsIn(readableQuestion(reading.request.question, reading.language)).findLast(
    ({ id }) => !removed.includes(id),
  )
}

/**
 * Reads one indicator and writes its last values, then adds up to three lines, each only if the
 * question asks for it: the close, the levels for overbought and oversold, and the latest cross.
 */
async function tellIndicator(
  answering: Answering,
  indicator: AskedIndicator,
  instrumentId: string | undefined,
): Promise<void> {
  const { details, question, reading } = answering
  const { language } = reading
  const { id: indicatorId, params, written } = indicator
  const instrument = answering.instrument(instrumentId)
  // daysOf looks without taking. The days are taken if they are over or are a single day, as one
  // bar can answer for those. Without any days both sides are undefined and so equal, and takeDays
  // is called as well.
  const days = instrument && details.daysOf(instrument)
  // The last bar alone says nothing of "the past three months".
  if (instrument && (days?.areOver || days?.fromDate === days?.toDate)) details.takeDays(instrument)
  // A timeframe in the question goes before the one that came with the indicator. If both are
  // missing, the tool gets undefined and decides.
  const interval = details.takeTimeframe() ?? indicator.interval
  if (params) details.take(indicator)
  // Set only for days that are over, and it decides the wording further down too: with it the
  // answer speaks of that date, without it of the last closed bar.
  const toDate = days?.areOver ? days.toDate : undefined
  const found = await answering.use('read_indicator', { indicatorId, instrumentId, interval, params, toDate })
  if (!found) return tellUnreadable(answering, instrument)
  const code = tellingName(found.indicatorId, language)
  const name = params ? `${code}(${written})` : code
  // Takes the newest value of each line. Lines without one on that bar are skipped, while a value
  // of 0 is kept, which is why null and undefined are tested by name.
  const last = found.lines.flatMap((line) => {
    const value = line.values.at(-1)
    return value === null || value === undefined
      ? []
      : `${line.name} ${withRealMinus(formatPlainNumber(value, found.decimals))}`
  })
  // Values of [null, 3, null] mean that the indicator works but is silent now. Nothing but nulls
  // means that it hasn't got enough bars yet.
  if (last.length === 0) {
    const hasAny = found.lines.some(({ values }) => values.some((value) => value !== null))
    return answering.say(hasAny ? NONE_NOW : NO_VALUES, { indicator: name })
  }
  const { series, date, evidenceId } = found
  answering.say(INDICATOR[toDate ? 'onDay' : 'now'], {
    name: nameIn(series.instrument, language),
    timeframe: timeframeName(series.interval, language),
    date,
    indicator: name,
    list: listText(last, language),
    ref: `[${evidenceId}]`,
  })
  // Only an overlay shares the scale of the price. Beside an indicator with a scale of its own,
  // the close would say nothing about above or below.
  if (ASKS_SIDE.test(question) && OVERLAY_INDICATOR_TYPE_SET.has(found.indicatorId)) {
    answering.write(`\n${fillText(CLOSED_AT[language], { close: priceText(series.instrument, found.close) })}`)
  }
  // Looked up by the id that the tool returned. An indicator without levels gets no such line,
  // whatever the question says.
  const extremes = EXTREMES.test(question) ? OVER_LEVELS[found.indicatorId] : undefined
  if (extremes) {
    const [low, high] = [extremes.falls_to, extremes.rises_to].map((level) => withRealMinus(String(level)))
    answering.write(`\n${fillText(COUNTS_AS[language], { low: low!, high: high! })}`)
  }
  const cross = ASKS_CROSS.test(question) ? tellCross(found, language) : ''
  if (cross) answering.write(`\n${cross}`)
}

/** On which side the fast line is, and since when. The last closed bar is 0 bars ago. */
export function tellCross({ indicatorId, lines: [fast, slow] }: IndicatorReading, language: Language): string {
  // Further lines of the indicator are ignored. An empty text means that there is nothing to tell,
  // and tellIndicator then writes no line for it.
  if (!CROSSING.includes(indicatorId) || !fast || !slow) return ''
  // Pairs the values by index, so both lines must cover the same bars in the same order.
  const pairs = fast.values.map((value, index) => [value, slow.values[index]] as const)
  // The first bars have no averages yet.
  const isAbove = pairs.flatMap(([value, other]) => (value != null && other != null ? [value > other] : []))
  const last = isAbove.at(-1)
  // Finds the last bar on the other side; the cross came on the bar after it. Equal values count
  // as below, so a fast line that falls onto the slow one has already crossed down. If the side
  // never changed in these bars, the index is -1 and no cross is told.
  const before = isAbove.lastIndexOf(!last)
  if (last === undefined || before < 0) return ''
  // With [false, false, true, true, true] the other side ends at index 1, the cross is at 2 and
  // the last bar at 4, so 5 - 2 - 1 gives 2 bars ago. With [false, true] it gives 0, the last bar
  // itself.
  const count = isAbove.length - 2 - before
  const when = fillText(CROSSES[count === 0 ? 'onLastBar' : 'barsAgo'][language], { count })
  return fillText(CROSSES[last ? 'golden' : 'death'][language], { fast: fast.name, slow: slow.name, when })
}

/** `instrument` is what the question is about, if that is why something can be missing. */
export function tellUnreadable(answering: Answering, instrument?: Instrument): void {
  // Without an instrument tellState returns undefined, so the general sentence is used. The same
  // happens for one that has traded normally for long.
  const { reading } = answering
  const told = tellState(instrument, reading) ?? UNREADABLE[reading.language]
  // Several instruments may lack the same.
  if (!answering.text.endsWith(`${told}\n\n`)) answering.write(told)
}
