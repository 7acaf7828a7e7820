// Requests for alerts: at a price, at a level that an analysis has found, or when an indicator gives a sign.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { addReport, nearestLevel } from '#local-services/operations/agent/answerer/reportTopics.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import {
  ABOVE,
  anyWord,
  anyWordOf,
  BELOW,
  holdsAny,
  PRICE,
  priceIn,
  pricesIn,
  withoutCounts,
  withoutWords,
} from '#local-services/operations/agent/answerer/words.ts'
import { changeText, priceText, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import {
  ALERT,
  alertAtSigns,
  ANY_OF,
  conditionsOf,
  ENDS_ON,
  indicatorSignsIn,
  namesIndicator,
  REACHES,
  waitsForSeveral,
} from './alertConditions.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { withNamesOfAlerts } from './indicatorsInRequest.ts'
import { instrumentsMeantIn, listedInstrumentsIn, namesNothing } from './instrumentsInRequest.ts'
import { withPricesInDigits } from './spokenPrices.ts'

/** "Its support" is a price as well, which the report knows. */
const AT_LEVEL = {
  support: anyWordOf({ 'zh-CN': '支撑位|支撑', en: 'support', ja: '支持線|サポート', ko: '지지선|지지' }),
  resistance: anyWord('阻力位|阻力|压力位|压力|resistance|抵抗線|レジスタンス|저항선|저항'),
}
const SIDES = ['support', 'resistance'] as const

const PERCENT = /(\d+(?:\.\d+)?)\s*(?:[%％]|percent|个点)/i
const RISES = anyWord(
  '涨幅|上涨|涨|升|高于现价|比现价高|up|rises|rise|gains|gain|climbs|jumps|higher|above the current price|over the current price|上がっ|上が|上昇|現在値より\\s*高くなっ|高く|오르|상승|현재가보다\\s*높아지|높',
)
const FALLS = anyWord(
  '跌幅|下跌|跌|降|回撤|回档|低于现价|比现价低|down|falls|fall|drops|drop|loses|dips|lower|below the current price|under the current price|下がっ|下が|下落|現在値より\\s*安くなっ|安く|내리|떨어|빠지|하락|현재가보다\\s*낮아지|낮',
)
const IS_AT_PERCENT: Texts = {
  'zh-CN': '较现价 {change} 就是 {price}。',
  'zh-TW': '較現價 {change} 就是 {price}。',
  en: '{change} from the present price is {price}.',
  ja: '現在値から{change}の価格は{price}です。',
  ko: '현재가 대비 {change} 가격은 {price}입니다.',
}
const CAN_WAIT_FOR: Texts = {
  'zh-CN': '预警可以等一个价位、一个涨跌幅或一个指标信号，例如「跌破1900提醒我」或「MACD金叉时提醒我」。',
  'zh-TW': '警示可以等一個價位、一個漲跌幅或一個指標訊號，例如「跌破1900提醒我」或「MACD黃金交叉時提醒我」。',
  en: 'An alert can wait for a price, for a change in percent or for an indicator, as in "Alert me below 1900" or "Alert me when MACD makes a golden cross".',
  ja: 'アラートは、価格、騰落率、インジケーターのサインを待つことができます。例：「1900を下回ったら知らせて」「MACDがゴールデンクロスしたら知らせて」',
  ko: "알림은 가격, 등락률, 지표 신호를 기다릴 수 있습니다. 예: '1900 아래로 내려가면 알려 줘', 'MACD 골든크로스가 나오면 알려 줘'",
}

const LAST_DAY: Texts = {
  'zh-CN': '预警的最后有效日在它的编辑窗口里设置。',
  'zh-TW': '警示的最後有效日在它的編輯視窗裡設定。',
  en: 'The last day of an alert is set in its editor.',
  ja: 'アラートの有効期限は、編集画面で設定します。',
  ko: '알림의 마지막 날은 편집 창에서 설정합니다.',
}
const IS_THERE: Texts = {
  'zh-CN': '价格已经到了 {price}，所以没有为它设预警。',
  'zh-TW': '價格已經到了 {price}，所以沒有為它設警示。',
  en: 'The price is at {price} already, so no alert is set for it.',
  ja: '価格はすでに{price}に達しているため、そのアラートは設定していません。',
  ko: '이미 {price}에 도달해 해당 알림은 설정하지 않았습니다.',
}

/** Times, counts and figures of the market, none of which an alert waits for. */
const WAITS_FOR_OTHER =
  /\d[:：]\d\d|20\d\d[-/.年]\d|\b\d{1,2} ?(?:am|pm)\b|\b(?:tomorrow|in \d+ (?:min|hour|day|week)\w*|days in a row|volume|turnover|p\/e|market cap|(?<!take[- ])profit|(?<!stop[- ])loss|worth)\b|(?<!\d)[012]?\d点(?!\d)|\d+\s*(?:分[钟鐘]|小[时時]|天|[周週])[后後]|\d月\d+[日号]|明天|成交[量额額]|[换換周週]手?率|市盈率|本益比|市[值净]|[赚亏]|(?<!止)盈|[连連][涨跌]|出来高|時価総額|거래량|시가총액/i

/** "告诉我RSI" asks for the value now. An alert has a condition as well: "RSI超过70时告诉我". */
const ASKS_VALUE =
  /^(?!.*(?:[时時就到过過破穿叉]|如果|一旦|[高低]于|\b(?:when|if|once|as soon as)\b|たら|면|때|[가져라]도 )).*(?:告[诉訴]我|\btell me\b|教えて|알려 ?(?:줘|주세요))/is

const EVERY_TIME = /每次|每回|\b(?:every|each) time\b|毎回|매번|때마다/i

const ONE_MORE = /\b(?:another|new one|one more)\b|再[来设加建]|新的|もう(?:一つ|1つ|ひとつ)|新しく|하나 더|새로/i

/** What goes on the watchlist is what the next words are about. */
const PUT_ON_LIST =
  /\b(?:add|put)\b.*\bwatch ?list\b|\b(?:follow|track|watch(?! ?list))\b|关注|盯|看[着著]|(?:加|添|放|收).*自[选選]|自[选選].*(?:加|添|放)|ウォッチ.*(?:追加|入れ)|관심.*(?:추가|넣)/iu

export const addAlert: RequestHandler = async (answering, asked) => {
  // "比特币到十万叫醒我"
  const text = withNamesOfAlerts(withPricesInDigits(asked.text))
  const before = answering.proposals.length
  const isUnderstood = await setAlert(answering, { ...asked, text: text.replace(ENDS_ON, ' ') })
  if (ENDS_ON.test(text) && answering.proposals.length > before) {
    asked.details.take('days', 'time')
    answering.startParagraph()
    answering.say(LAST_DAY)
  }
  return isUnderstood
}

const setAlert: RequestHandler = async (answering, request) => {
  const { text, quote } = request
  if (ASKS_VALUE.test(text)) return false
  if (waitsForSeveral(text)) return answering.say(CAN_WAIT_FOR)
  const found = indicatorSignsIn(conditionsOf(text))
  // "When it crosses the 20-day average" doesn't say which way, and its number is no price.
  if (WAITS_FOR_OTHER.test(text) || (namesIndicator(text) && !found)) return answering.say(CAN_WAIT_FOR)
  if (found) {
    const [instrumentId] = await instrumentOf(answering, request, found.rest)
    return instrumentId
      ? alertAtSigns(answering, found, { quote, instrumentId, repeat: EVERY_TIME.test(text) })
      : undefined
  }
  const named = pricesIn(withoutCounts(withoutNames(answering, text)))
  const prices = named.length > 0 ? named : pricesJustDrawn(answering, text)
  const sides = SIDES.filter((one) => holdsAny(text, AT_LEVEL[one]))
  if (prices.length > 0) return alertAtPrices(answering, request, prices)
  // "If it drops 5% or rises 5%"
  const percents = text.split(ANY_OF).map(percentIn)
  if (percents.every((percent) => percent !== undefined)) return alertAtPercents(answering, request, percents)
  if (sides.length === 0) return answering.say(CAN_WAIT_FOR)
  const [instrumentId] = await instrumentOf(answering, request)
  for (const side of instrumentId ? sides : [])
    await alertAtNearest(answering, { quote, instrumentId: instrumentId!, side })
}

/** "Draw a line at 1950 and alert me there." */
function pricesJustDrawn({ proposals }: Answering, text: string): number[] {
  if (!namesNothing(text, ALERT, ABOVE, BELOW, REACHES)) return []
  const shapes = proposals
    .flatMap(({ payload }) => payload.chartOps ?? [])
    .flatMap((op) => (op.kind === 'draw' ? op.shapes : []))
  return shapes.flatMap(({ type, points }) => (type === 'horizontalLine' ? points[0]!.price : []))
}

/** `about` is the request without what names no instrument. */
async function instrumentOf(answering: Answering, request: ClauseRequest, about = request.text): Promise<string[]> {
  const { text, before, namesChart } = request
  // "Delete the AAPL alert and set a new one at 250"
  const goesOn = PUT_ON_LIST.test(before) || (holdsAny(before, ALERT) && ONE_MORE.test(text))
  const spokenOf = goesOn && !namesChart ? listedInstrumentsIn(answering, before) : []
  // "Add AAPL to my watchlist and alert me when it falls below 40" is not about the chart.
  if (listedInstrumentsIn(answering, text).length === 0) {
    if (spokenOf.length === 1) return spokenOf
    // Nor is it when nobody knows what was to be added.
    const { language } = answering.reading
    const isUnclear = answering.text.trimEnd().endsWith(UNCLEAR[language])
    if (isUnclear && PUT_ON_LIST.test(before)) return []
    // "Tell me when Tesla is at 60, and at 55 too"
    if (isUnclear && holdsAny(before, ALERT)) {
      answering.say(UNCLEAR)
      return []
    }
  }
  return instrumentsMeantIn(answering, about, ALERT, ABOVE, BELOW, REACHES, AT_LEVEL.support, AT_LEVEL.resistance)
}

async function alertAtPrices(answering: Answering, request: ClauseRequest, prices: number[]): Promise<void> {
  const { text, quote } = request
  const unclearBefore = answering.clarifications.length
  // An instrument may be named by a number, too.
  const about = text.replaceAll(PRICE, (written) => (prices.includes(priceIn(written)!) ? ' ' : written))
  const instrumentIds = await instrumentOf(answering, request, about)
  if (instrumentIds.length === 0) return
  // Which of several prices belongs to which of several instruments, nobody can tell.
  const isMixed = instrumentIds.length > 1 || answering.clarifications.length > unclearBefore
  if (prices.length > 1 && isMixed) {
    // "BTC at 100k and ETH at 3k"
    const parts = text.split(PARTS).filter((part) => pricesIn(part).length > 0)
    if (!parts.every((part) => listedInstrumentsIn(answering, part).length === 1)) return answering.say(CAN_WAIT_FOR)
    for (const part of parts) await alertAtPrices(answering, { ...request, text: part }, pricesIn(part))
    return
  }
  const directions = directionsIn(text)
  for (const instrumentId of instrumentIds) {
    for (const price of prices) {
      const [repeat, direction] = [EVERY_TIME.test(text), directions.get(price)]
      await answering.use('create_price_alert', { quote, instrumentId, price, direction, repeat })
      const instrument = answering.instrument(instrumentId)
      if (instrument && answering.steps.at(-1)?.errorCode === 'already_reached') {
        answering.startLine()
        answering.say(IS_THERE, { price: priceText(instrument, price) })
      }
    }
  }
}

/** Each price goes the way of its own part of the sentence, or else of the part before: "above 2100 or 2200, or below 1900". */
function directionsIn(text: string): Map<number, 'above' | 'below' | undefined> {
  const directions = new Map<number, 'above' | 'below' | undefined>()
  let direction: 'above' | 'below' | undefined
  for (const part of text.split(PARTS)) {
    const [isAbove, isBelow] = [holdsAny(part, ABOVE), holdsAny(part, BELOW)]
    if (isAbove !== isBelow) direction = isAbove ? 'above' : 'below'
    for (const price of pricesIn(part)) directions.set(price, isAbove && isBelow ? undefined : direction)
  }
  return directions
}
const PARTS = /[，、；;]|,(?!\d)|\b(?:or|and)\b|[或和]|または|また|그리고|거나/i

async function alertAtPercents(
  answering: Answering,
  request: ClauseRequest,
  percents: readonly number[],
): Promise<void> {
  const { text, quote } = request
  const about = withoutWords(text, RegExp(PERCENT, 'gi'), RISES, FALLS, ABOVE, BELOW)
  const [instrumentId] = await instrumentOf(answering, request, about)
  if (!instrumentId) return
  const instrument = answering.instrument(instrumentId)!
  // A replay may lie before a payout, and an alert waits for prices as they are traded today.
  const { last } = answering.reading.markets.quoteIn(instrument, 'qfq')
  for (const percent of percents) {
    const price = quotedPrice(instrument, last * (1 + percent / 100))
    const told = { change: changeText(percent), price: priceText(instrument, price) }
    answering.startLine()
    answering.say(IS_AT_PERCENT, told)
    await answering.use('create_price_alert', { quote, instrumentId, price })
  }
}

/** With its sign. */
function percentIn(text: string): number | undefined {
  const percent = Number(PERCENT.exec(text)?.[1])
  const ways = [RISES, FALLS].some((words) => holdsAny(text, words)) ? [RISES, FALLS] : [ABOVE, BELOW]
  const [rises, falls] = ways.map((words) => holdsAny(text, words))
  return percent > 0 && rises !== falls ? (rises ? percent : -percent) : undefined
}

/** The number of an index is no price. */
function withoutNames({ reading }: Answering, text: string): string {
  const { request, markets } = reading
  const mentioned = (request.mentions ?? []).map(({ name }) => `@${name}`)
  const { names } = namesInQuestion(text, markets.catalogue)
  return [...mentioned, ...names].reduce((rest, name) => rest.replaceAll(name, ' '), text)
}

/** For whoever names no price. The report that knows the level is told with it. */
async function alertAtNearest(
  answering: Answering,
  { quote, instrumentId, side }: { quote: string; instrumentId: string; side: 'support' | 'resistance' },
): Promise<void> {
  const found = await addReport(answering, instrumentId)
  if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
  const { levels, series } = found
  const level = nearestLevel(side === 'support' ? levels.supports : levels.resistances)
  if (!level) return
  const isBackAdjusted = series.adjustment === 'hfq'
  await answering.use('create_price_alert', { quote, instrumentId, price: level.price, isBackAdjusted })
}
