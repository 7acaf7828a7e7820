// Requests for alerts: at a price, at a level that an analysis has found, or when an indicator gives a sign.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { addReport } from '#local-services/operations/agent/answerer/reportTopics.ts'
import { isFarFrom } from '#local-services/operations/agent/answerer/followUps.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { ABOVE, BELOW, PRICE, pricesIn, withoutCounts } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, holdsAny, keysIn, onlyKeyIn, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import { changeText, priceText, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import type { IndicatorSign } from '#local-services/operations/agent/tools/actions/alertTools.ts'
import { ABOUT_ALERT } from '#local-services/operations/agent/wording/refusals.ts'
import * as alertWords from './alertConditions.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { withNamesOfAlerts } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import {
  findNamed,
  instrumentsMeantIn,
  listedInstrumentsIn,
  namesMeantIn,
  namesNothing,
  namesUnlisted,
} from './instrumentsInRequest.ts'
import { withoutLooks } from './looks.ts'
import { withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'
import { isOrder } from './requestIn.ts'
import { saysOnly, SET } from './verbs.ts'

/** "Its support" is a price as well, which the report knows. */
export const AT_LEVEL = {
  support: anyWord('支撑位|支撑|support|supports|支持線|サポート|지지선|지지'),
  resistance: anyWord('阻力位|阻力|压力位|压力|resistance|resistances|抵抗線|レジスタンス|저항선|저항'),
}

const PERCENT = /(\d+(?:\.\d+)?)\s*[%％]/
const RISES = anyWord(
  '涨幅|上涨|涨|升|高于现价|比现价高|up|rises|rise|gains|gain|climbs|jumps|higher|above the current price|over the current price|上がっ|上が|上昇|現在値より\\s*高くなっ|高く|오르|상승|현재가보다\\s*높아지|높',
)
const FALLS = anyWord(
  '跌幅|下跌|跌|降|回撤|回档|低于现价|比现价低|down|falls|fall|drops|drop|loses|dips|lower|below the current price|under the current price|下がっ|下が|下落|現在値より\\s*安くなっ|安く|내리|떨어|빠지|하락|현재가보다\\s*낮아지|낮',
)

/** Times, counts, distances ("if it drops 50 yuan"), coins priced in another one and figures of the market, none of which an alert waits for. */
const WAITS_FOR_OTHER =
  /\bby [$¥]?\d[\d.,]*k?(?![\d.,%k]| ?(?:%|percent))|\b(?:drops?|falls?|rises?|gains?|loses?|climbs?|jumps?) (?:[$¥]\d|\d[\d.,]*k? ?(?:yuan|dollars?|bucks|points?|rmb|usdt?)\b)|[涨跌]了?\d[\d.]*万?(?:元|块(?!\d)|点)|再[涨跌]\d[\d.]*(?![\d.]|\s*[%％])|\d(?:円|ドル|ポイント)(?:上が|下が|上昇|下落)|\d ?(?:원|달러|포인트) ?(?:오르|올라|내리|떨어|하락|상승)|\d{1,2} ?(?:時(?!間)|시(?!간))|\d[:：]\d\d|20\d\d(?:年\d|[-/]\d{1,2}(?!\d)|\.\d+\.\d)|\b\d{1,2} ?(?:am|pm)\b|\bevery [$¥]?\d|每隔?\d|[%％] (?:below|above|under|over|off|from) (?:[\w'’]+ ){0,2}(?:highs?|lows?|close|open|average|peak|top|bottom)\b|(?:高点|低点|最[高低]价?|[开收]盘价?|成本价?|高値|安値|終値|고점|저점|[고저종]가)(?:[^，。\d]{0,6}|에서 ?| ?대비 ?)\d[\d.]*\s*[%％]|\b(?:tomorrow|in \d+ (?:min|hour|day|week)\w*|days in a row|volume|turnover|p\/e|market cap|[a-z]{3,5}\/(?:btc|eth|bnb|sol)|(?<!take[- ])profit|(?<!stop[- ])loss|worth)\b|(?<!\d)[012]?\d点(?!\d)|\d+\s*(?:分钟|小时|天|周)后|\d月\d+[日号]|\d ?[a-z]* (?:above|over|below|under) (?:the )?(?:current|present|today['’]?s) price|现价[^，。%％]{1,4}\d+ ?[元块]|明天|成交[量额]|[放缩]量|[换周]手?率|市盈率|本益比|市[值净]|[赚亏]|(?<!止)盈|连[涨跌]|出来高|時価総額|거래량|시가총액/i

/** "告诉我RSI" asks for the value now. An alert has a condition as well: "RSI超过70时告诉我". */
const ASKS_VALUE =
  /^(?!.*(?:[时時就到过破穿叉]|\d(?:円|ドル)?[でに]|\d ?(?:원|달러|시)?에|如果|一旦|[高低]于|\b(?:when|if|once|as soon as)\b|たら|ても|면|때|[가져라]도 )).*(?:告诉我|\btell me\b|教えて|알려 ?(?:줘|주세요))/is

/** An alert goes by the last price, and says so in the program. */
const IN_OTHER_WAYS =
  /\b(?:by|via|on|with) (?:an? |my )?(?:e-?mail|phone|sms|text|telegram|whatsapp|(?:\w+ )?sound)\b|\bsilently\b|\b(?:it )?(?:close|open)s?(?= (?:above|below|over|under) \d)|收盘价?(?=[跌突站高低][破上于].{0,3}\d(?!\d*日))/gi

const EVERY_TIME = /每次|每回|\b(?:every|each) time\b|毎回|매번|때마다/i

/** "3月20日前有效", "valid until March 20" */
const ENDS_ON =
  /[，,、]?\s*(?:\b(?:valid|good) (?:until|till|to|through)\b[^,.]*|\b(?:until|till) (?:tomorrow|(?:the )?end of \w+(?: \w+)?|\w+day|next \w+|[a-z]+ \d{1,2}(?:st|nd|rd|th)?)\b|\b(?:it )?expires?\b[^,.]*|(?:[今明后][天日]|[这本下][周月]|周[一二三四五六日天]|收盘|[月年]底|\d+[号日])+(?:之?前|以?内)(?:有效)?|有效期[^，。,]*|[^，。,]{0,12}(?:前|内)?(?:有效|[过到]期|失效)|[^、。]{0,12}(?:まで有効|[日曜]まで)|(?:다음 주 )?\S{0,6} ?\S{0,6}(?:까지(?: 유효|만)|일까지(?=\W*$| )))/i

/** "Alert me below 1900, | valid until next Friday" */
export function saysOnlyEnd(text: string): boolean {
  return ENDS_ON.test(text) && !/[\p{L}\d]/u.test(text.replace(ENDS_ON, ' '))
}

/** "Set an alert | and tell me when it drops 5%" */
export function saysOnlyAlert(text: string): boolean {
  return namesNothing(text, alertWords.ALERT, /\balerts?\b/gi) && !holdsAny(text, RISES, FALLS)
}

export const addAlert: RequestHandler = async (answering, asked) => {
  // "比特币到十万叫醒我"
  // "I want to buy 100 shares at 1900, alert me" tells the price with the reason.
  const reason = isOrder(asked.before) ? `to ${asked.before}, ` : ''
  const isListed = (name: string) => listedInstrumentsIn(answering, name).length > 0
  const apart = asked.text.replaceAll(NAME_WITH_PRICE, (written, name) => {
    return isListed(name) && !isListed(written) ? written.replace(name, `${name} `) : written
  })
  const said = withNamesOfAlerts(withPricesInDigits(reason + apart))
  const written = alertWords.withoutReasonToTrade(said)
  asked.details.passOver(alertWords.TO_TRADE)
  // "加个RSI，跌破30提醒我", "Add a 50-day average and alert me below it": neither is about a price of the chart.
  const { name, period = '' } = alertWords.takeIndicator(asked.before)
  const isPrice = (price: number) => price > alertWords.HIGHEST_LEVEL || !isFarFrom(answering, price)
  const namesOther = alertWords.namesIndicator(written) || listedInstrumentsIn(answering, written).length > 0
  const isOfOther = namesOther || !name || PERCENT.test(written) || pricesIn(written).some(isPrice)
  const ofIndicator = `${name}${period} ${written}`
  const text = isOfOther || !alertWords.indicatorSignsIn(alertWords.conditionsOf(ofIndicator)) ? written : ofIndicator
  // "1950円で買いたいから教えて" names the condition as a reason.
  if (ASKS_VALUE.test(text) && written === said) return false
  const before = answering.proposals.length
  for (const [way] of text.matchAll(IN_OTHER_WAYS)) asked.details.leaveOut(way)
  // "Alert me at 250 in red"
  const plain = withoutLooks(text).replace(ENDS_ON, ' ').replaceAll(IN_OTHER_WAYS, ' ')
  await setAlert(answering, { ...asked, text: plain })
  if (ENDS_ON.test(text) && answering.proposals.length > before) {
    asked.details.take('days', 'time')
    answering.startParagraph()
    answering.say(ABOUT_ALERT.lastDay)
  }
}

/** "AAPL180提醒我", but not "RSI70" or a contract such as "AU2606" */
const NAME_WITH_PRICE = /(?<![\w.])([a-z]{2,5})(?=\d)[\d.]+(?![\w.])/gi

/** What the tool is told beside the instrument. Undefined when the answer has said why it can't wait for that. */
type Condition = (instrument: Instrument) => Promise<AtPrice | { indicator: IndicatorSign } | undefined>
type AtPrice = { price: number; direction?: ReturnType<typeof wayIn> }

const setAlert = async (answering: Answering, request: ClauseRequest): Promise<void> => {
  const { text } = request
  const parts = alertWords.namesIndicator(text) ? [] : partsOfEach(answering, text)
  for (const part of parts) await setAlert(answering, { ...request, text: part, before: '' })
  if (parts.length > 0) return
  const found = conditionsIn(answering, text)
  if (!found) return answering.say(ABOUT_ALERT.canWaitFor)
  const { conditions, about, prices, ofIndicator } = found
  if (ofIndicator?.isTimeframeUnsupported) return answering.say(ABOUT_ALERT.unknownTimeframe)
  const unclearBefore = answering.clarifications.length
  const instrumentIds = await instrumentOf(answering, request, about, prices?.[0])
  if (instrumentIds.length === 0) return
  // Which of several prices belongs to which of several instruments, nobody can tell.
  const isOfOther = instrumentIds[0] !== answering.reading.request.context?.instrumentId
  const isMixed =
    instrumentIds.length > 1 || answering.clarifications.length > unclearBefore || (isOfOther && THIS_ONE.test(text))
  if (conditions.length > 1 && isMixed && !ofIndicator) return answering.say(ABOUT_ALERT.canWaitFor)
  for (const instrumentId of instrumentIds) {
    const instrument = answering.instrument(instrumentId)!
    for (const condition of conditions) {
      const wanted = await condition(instrument)
      if (!wanted) continue
      await answering.use('create_price_alert', { instrumentId, repeat: EVERY_TIME.test(text), ...wanted })
      if ('price' in wanted && answering.steps.at(-1)?.errorCode === 'already_reached') {
        answering.startLine()
        answering.say(ABOUT_ALERT.isThere, { price: priceText(instrument, wanted.price) })
      }
    }
  }
}

/** "BTC at 100k and ETH at 3k", "at 2100 or when AAPL is under 200": the parts, where each is about an instrument of its own. */
function partsOfEach(answering: Answering, text: string): string[] {
  const parts = text.split(PARTS).filter((part) => /\d/.test(part))
  const [listed] = listedInstrumentsIn(answering, text)
  const isOfChart = (price: number) => isFarFrom(answering, price, listed) && !isFarFrom(answering, price)
  const isOfOne = (part: string, place: number) => {
    const names = namesMeantIn(answering, part.replaceAll(PRICE, ' '), ...AROUND_NAMES)
    // "When it's over 2100 or ETH is under 1000": nothing was named before "it".
    const isIt = place === 0 && /\bit\b/i.test(part)
    return names.length === 1 || isIt || THIS_ONE.test(part) || pricesIn(part).some(isOfChart)
  }
  return parts.length > 1 && parts.every(isOfOne) ? parts : []
}

/** "AAPL跌破了200" tells of what has happened. */
const HAS_REACHED = /[到过過破穿]了|[えっ]た(?!ら)|[었았했](?!을)/

/**
 * "AAPL hits 300 and Bitcoin at 50000", which asks for alerts without a word for them. "AAPL above 300 last month" asks
 * about the past.
 */
export function tellsWhereTo({ reading }: Answering, text: string): boolean {
  return text.split(PARTS).every((part) => {
    const { names, rest } = namesInQuestion(part, reading.markets.catalogue)
    const isReached = holdsAny(part, ABOVE, BELOW, alertWords.REACHES) && pricesIn(rest).length === 1
    const isPast = HAS_REACHED.test(part) || withoutDates(part) !== part
    return names.length === 1 && isReached && !isPast && saysOnly(rest, ABOVE, BELOW, alertWords.REACHES, PRICE)
  })
}

/** What the alerts are to wait for, and the text without it. Undefined for what none can wait for. */
function conditionsIn(answering: Answering, text: string) {
  if (alertWords.waitsForSeveral(text) && !excludeEachOther(text)) return undefined
  const found = alertWords.indicatorSignsIn(alertWords.conditionsOf(text))
  // "When it touches the 20-day average" is no sign, and its number is no price.
  if (WAITS_FOR_OTHER.test(text) || (alertWords.namesIndicator(text) && !found)) return undefined
  if (found) {
    const conditions = found.signs.map((indicator): Condition => async () => ({ indicator }))
    return { conditions, about: found.rest, ofIndicator: found }
  }
  // The number of an index is no price.
  const { names } = namesInQuestion(text, answering.reading.markets.catalogue)
  const named = pricesIn(withoutCounts(names.reduce((rest, name) => rest.replaceAll(name, ' '), text)))
  const prices = [...new Set(named.length > 0 ? named : pricesJustDrawn(answering, text))]
  if (prices.length > 0) {
    const directions = directionsIn(text)
    // "Draw a line at 1950, then alert me when it breaks above"
    const wayTo = (price: number) => (prices.length > 1 && directions.has(price) ? directions.get(price) : wayIn(text))
    const conditions = prices.map((price): Condition => async () => ({ price, direction: wayTo(price) }))
    return { conditions, about: withoutPrices(answering, text, prices), prices }
  }
  // "If it drops 5% or rises 5%", "one 3% above the price and one 3% below"
  const parts = text.split(PARTS).filter((part) => PERCENT.test(part))
  const percents = (parts.length > 1 ? parts : [text]).flatMap((part) => percentIn(part) ?? [])
  if (percents.length > 0 && percents.length >= parts.length) {
    const about = withoutWords(text, RegExp(PERCENT, 'gi'), RISES, FALLS, ABOVE, BELOW)
    return { conditions: percents.map((percent) => atPercent(answering, percent)), about }
  }
  const sides = keysIn(text, AT_LEVEL)
  return sides.length > 0 ? { conditions: sides.map((side) => atNearest(answering, side)), about: text } : undefined
}

/** "Draw a line at 1950 and alert me there." */
function pricesJustDrawn(answering: Answering, text: string): number[] {
  const { proposals, reading } = answering
  const instrument = answering.instrument()
  if (!instrument || !namesNothing(text, alertWords.ALERT, ABOVE, BELOW, alertWords.REACHES)) return []
  const { adjustment } = reading.request.context!
  return proposals
    .flatMap(({ payload }) => payload.chartOps ?? [])
    .flatMap((op) => (op.kind === 'draw' ? op.shapes : []))
    .flatMap(({ type, points }) => {
      return type === 'horizontalLine' ? reading.markets.tradedPrice(instrument, points[0]!.price, adjustment) : []
    })
}

/** "The next resistance level": of several, an alert waits at the nearest one. */
const NEAREST = anyWord(
  'nearest|closest|next|level|levels|最近的|最近|下一个|下个|一番近い|直近の|次の|가장 가까운|가까운|다음',
)
const AROUND_NAMES = [alertWords.ALERT, ABOVE, BELOW, alertWords.REACHES, SET, NEAREST, ...Object.values(AT_LEVEL)]

/** `about` is the request without what names no instrument. */
async function instrumentOf(answering: Answering, request: ClauseRequest, about: string, price?: number) {
  const { before, namesChart } = request
  // "How's AAPL doing, alert me at 200", "delete the AAPL alert and set a new one at 250"
  const spokenOf = listedInstrumentsIn(answering, before)
  // After "How's BTC?", an alert at 2100 is for the share of the chart that trades there.
  const isOfChart = namesChart || (isFarFrom(answering, price, spokenOf[0]) && !isFarFrom(answering, price))
  const isUnnamed =
    !isOfChart && !namesUnlisted(answering, about) && namesMeantIn(answering, about, ...AROUND_NAMES).length === 0
  if (isUnnamed && spokenOf.length === 1) return spokenOf
  // "How's Tesla?", which isn't listed, or "compare BTC with ETH"
  if (isUnnamed && (spokenOf.length > 1 || namesUnlisted(answering, before))) return findNamed(answering, [])
  return instrumentsMeantIn(answering, about, ...AROUND_NAMES)
}

/** These are no names, whatever they say: "if it dips to 1900", "give me a nudge round 2200", "2200喊我一嗓子". */
const NO_NAME =
  /(?<=\bit\s+)[a-z]+\b|(?<=\b(?:this|an?|we|you|me)\s+)[a-z]+\b(?! alert| \d)|\b(?:pretty|a?round|about|near|roughly|somewhere|give|up|with|so|then|there)\b|到时候?(?=[提叫喊通告])|なったら|(?<!る)か(?=\d)|(?<=[醒叫喊知]我)[^，。\d]{1,4}$/g

const CURRENCY = /(?<=\d ?)(?:dollars?|bucks|euros?|usdt?|yuan|rmb)\b/gi
const THIS_ONE = /\bthis (?:one|stock|chart)\b|(?<!from )\bhere\b|这[个只支]|この銘柄|이 종목/i

/** An instrument may be named by a number, too, and "alert me at 200 nvda" is about one that isn't listed. */
function withoutPrices(answering: Answering, text: string, prices: readonly number[]): string {
  const isOfChart = !prices.some((price) => isFarFrom(answering, price)) && !namesUnlisted(answering, text)
  const isPlain =
    isOfChart && listedInstrumentsIn(answering, text).length === 0 && !namesNothing(text, alertWords.ALERT, PRICE)
  const plain = (isPlain ? text.replaceAll(NO_NAME, ' ') : text).replaceAll(CURRENCY, ' ')
  return plain.replaceAll(PRICE, (written) => (prices.includes(pricesIn(written)[0]!) ? ' ' : written))
}

/**
 * Each price goes the way of its own part of the sentence. A price alone goes that of the part before: "above 2100 or 2200, or
 * below 1900". In "tops 2200 or falls to 1900", the first one goes no way that is known here, and surely not that of the other.
 */
function directionsIn(text: string) {
  let direction = wayIn(text)
  const directions = text.split(PARTS).flatMap((part) => {
    const isAlone = saysOnly(part.replaceAll(PRICE, ' '), alertWords.ALERT)
    direction = wayIn(part) ?? (isAlone ? direction : undefined)
    return pricesIn(part).map((price) => [price, direction] as const)
  })
  return new Map(directions)
}

function wayIn(text: string) {
  return onlyKeyIn(text, { above: ABOVE, below: BELOW })
}
const PARTS =
  /[，、；;]|,(?!\d)|\b(?:or|and|then|also)\b|[或和并再]|然后|同[时時]|または|また|(?<!る)か(?=\d)|그리고|(?<=거나|주고|줘요?|주세요)[.,]?\s/i

/** "Above 2100 and below 1900" can't be true at once, so each of them is an alert of its own. */
function excludeEachOther(text: string): boolean {
  const directions = [...directionsIn(text)]
  const isBelow = (level: number) => directions.some(([price, way]) => way === 'below' && price < level)
  return !alertWords.namesIndicator(text) && directions.some(([price, way]) => way === 'above' && isBelow(price))
}

function atPercent(answering: Answering, percent: number): Condition {
  return async (instrument) => {
    // A replay may lie before a payout, and an alert waits for prices as they are traded today.
    const { last } = answering.reading.markets.quoteIn(instrument, 'qfq')
    const price = quotedPrice(instrument, last * (1 + percent / 100))
    answering.startLine()
    answering.say(ABOUT_ALERT.isAtPercent, { change: changeText(percent), price: priceText(instrument, price) })
    return { price }
  }
}

/** With its sign. */
function percentIn(text: string): number | undefined {
  const percent = Number(PERCENT.exec(text)?.[1])
  // "If it drops over 5%"
  const way = holdsAny(text, RISES, FALLS) ? onlyKeyIn(text, { above: RISES, below: FALLS }) : wayIn(text)
  return percent > 0 && way ? (way === 'above' ? percent : -percent) : undefined
}

/** For whoever names no price. The report that knows the level is told with it. */
function atNearest(answering: Answering, side: keyof typeof AT_LEVEL): Condition {
  return async (instrument) => {
    const found = await addReport(answering, instrument.instrumentId)
    if (!found) tellUnreadable(answering, instrument)
    const price = found?.report[side]
    if (!found || price === undefined) return undefined
    return { price: answering.reading.markets.tradedPrice(instrument, price, found.series.adjustment) }
  }
}
