// What an alert is to wait for: a price, or a sign of an indicator such as "when MACD makes a golden cross".
import type { IndicatorSign } from '#local-services/operations/agent/tools/actions/alertTools.ts'
import { ALERT_INDICATORS, ALERT_TIMEFRAMES, OVER_LEVELS } from '#packages/core/alerts/alertIndicators.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { ABOVE, BELOW } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, anyWordOf, holdsAny, keysIn } from '#local-services/operations/agent/answerer/words.ts'
import { SO_THAT_NOT } from './requestIn.ts'
import { hasChartVerb } from './verbs.ts'

export const ALERT = anyWordOf({
  'zh-CN':
    '提醒我|通知我|告诉我|叫醒我|叫我|喊我|叫一声|喊一声|响一下|响铃|说一声|吱一声|跟我说|跟我讲|告诉一声|报警|提醒|通知|预警|警示',
  en: 'give me a heads up|heads up|let us know|lmk|inform me|email me|page me|sound a bell|notfy me|alrt me|alrt|allert|price alarm|kindly alert me|shout|holler|beep|vibrate|alert me|notify me|tell me when|tell me if|tell me as soon as|tell me once|let me know once|let me know as soon as|let me know when|let me know if|remind me|ping me|warn me|text me|message me|buzz me|give me a shout|gimme an alert|give me an alert|wake me up|set an alarm|set alarm|alarm|set an alert|set alerts|add alerts|set alert|add an alert|create an alert|alert|wake me|(?<=\\d.{0,30})tell me(?! ?[a-z\\d])|(?<=\\d.{0,30})let me know(?! ?[a-z\\d])',
  ja: 'お知らせください|知らせてください|起こして|呼んで|知らせてくれる|知らせて|教えて|鳴らして|通知して|アラート',
  ko: '문자|불러줘|깨워줘|말해줘|연락 주세요|알려 주고|알려주고|알려 줘|알려줘|알려주세요|알려 주세요|알림|알려줄래|알려 줄래',
})
/** "Tell me the support" asks for it, and "tell me when it reaches the support" for an alert. */
export const REACHES = anyWord('触及|到达|碰到|回到|接近|at|reaches|hits|touches|breaks|達し|触れ|届い|닿으면|도달')
/** Between conditions that must all be met, or of which any will do. "And when" begins another alert. */
const ALL_OF =
  /(?:[，；;]|,(?=\s))(?!\s*(?:或|or\b|and (?:when|if|once)\b|または|또는))|[并而]且|且|同[时時]|\band\b(?!\s+(?:(?:also|again) )?(?:when|if|once)\b)|かつ|그리고/i
/** "Ping me at 2100 and again at 2200" sets two alerts. */
const PRICE_ALONE = /^\W*(?:again|also|another(?: one| alert)?|one more)?\s*at [$¥]?[\d.,]+k?(?: too| as well)?\W*$/i
const ANY_OF =
  /[，,]\s*(?=[^，,]{1,20}也(?:提醒|通知|要|叫))|[，,]?\s*(?:或者?|\bor\b|\band (?:(?:also|again) )?(?=(?:when|if|once)\b)|または|또는|か(?=\s*\d)|(?<=거)나(?=\s))/i

/** Why an alert is wanted: "…, so that I can buy 0.1 bitcoin", "跌破1900提醒我买入". What follows may still tell of the alert. */
export const TO_TRADE = RegExp(
  [
    String.raw`(?:(?:,? ?\b(?:because|since|as|so(?: that)?|then)\b)?,? ?\b(?:(?:I|we)(?:['’](?:d|ll|m))?(?: (?:can|could|will|would|want|wanna|like|need|plan|planning|looking|hoping|going|might|may)(?: to)?)*|to|for|gonna|wanna) (?:buy|sell|short|purchase|pick up|get (?:in|out)|buying|selling)\b(?: (?:it|some|more|all|half|\d[\d.,]*k?(?: shares?| coins?| units?)?)\b)*`,
    String.raw`[，,]?\s*(?:因为|以便|方便|好让|这样|到时候?|准备|打算|想|要|好|去|可以|再|来|就|(?<![醒知诉叫喊帮给替])我){0,6}(?<![帮给替]我)(?<=[我去好想要备算便以来再就让]|[我想要][^，。]{0,8}\d)(?:[买卖](?:[入出进掉]|(?![点家盘方]))|[加减补建清]仓|抄底|上车|[进入离]场|出货|换一?[点些])(?!了)(?:一半|一?点|一?些|\d[\d.]*万?[股手个枚]?)?)((?:(?! (?:and|or)\b|[或和])[^,，.。]|[,.](?=\d))*)`,
    String.raw`(?:(?<![\d.])\d[\d.]*(?!円|ドル|[でに\d.])[^、。\d]{0,9}?)?(?:買[いう](?:増し|足し)?|売[りる])(?:たい|ため|つもり|予定)[^、。]{0,6}?(?:ので|から|です|(?=[、。]|$))`,
    String.raw`(?:(?<![\d.])\d[\d.]*(?!에|원|달러|[\d.])[^\s\d]{0,6} ?|(?:절반|전부|더|좀) )?(?<![가-힣])(?:(?:[사팔]|매[수도]하)(?:게|려고|고 싶\S*|기 위해)|(?:[살팔]|매[수도]할) ?(?:거|생각|예정|수 있)\S*)`,
    String.raw`\b(?:buy|sell)(?:ing)?(?= (?:price )?al(?:ert|arm)s?\b)|(?:(?<!超)[买卖][入出]?|[加减补]仓)(?=的?(?:提醒|预警|警示))|[買売][いり](?=の?アラート)|매[수도](?= ?알[림람])`,
    SO_THAT_NOT,
  ].join('|'),
  'giu',
)
const SAYS_WHEN = /(?:\b(?:at|when|if|once|below|above|under|over|hits)\b|[到破涨跌于]).*\d/i

/** "Remind me to sell 50 shares at 2100" names the price with the reason, and "…, so that I can buy 1 ETH" another coin. */
export function withoutReasonToTrade(text: string): string {
  return text.replaceAll(TO_TRADE, (_, rest: string | undefined, start: number) => {
    const said = text.slice(0, start).split(/ (?:and|or)\b|[或和]/)
    return SAYS_WHEN.test(said.at(-1)!) ? ' ' : ` ${rest ?? ''}`
  })
}

/** "Wake me when the market opens", "明日9時に通知して": whoever is told the hours may think that a reminder is set. */
export const REMINDS =
  /^\W*(?:when|if|once|as soon as)\b[^,.]*\d.*\b(?:tell me|let me know)(?:\W*$|,)|\b(?:wake|remind|ping|notify|nudge) me\b.*\b(?:tomorrow|tonight|(?:market|session) (?:opens?|closes?))\b|提醒我[^，。]{0,3}(?:[明后]天|下?周[一二三四五末])|(?:\d時|明日|寄り付き).*(?:リマインド|通知|起こ)して|(?:\d ?시에|장 ?(?:열|시작|마감)).*(?:알려|깨워).*(?:줘|주세요)/i

/** "RSI低于30，并且跌破1700时提醒我": an alert waits for one thing, and would drop the other. */
export function waitsForSeveral(text: string): boolean {
  const parts = text.split(ALL_OF)
  const alerts = parts.filter((part) => holdsAny(part, ALERT))
  const conditions = parts.filter((part) => saysCondition(part) && !PRICE_ALONE.test(part))
  return alerts.length > 0 && conditions.length > alerts.length
}

/** "RSI above 70 or below 30": each of them is an alert of its own. */
export function conditionsOf(text: string): string[] {
  const members = text.split(ANY_OF)
  return members.every(saysCondition) ? members : [text]
}

function saysCondition(text: string): boolean {
  if (hasChartVerb(text)) return false
  const tellsMove = holdsAny(text, ABOVE, BELOW, REACHES)
  // "MACD golden cross"
  return takeSign(takeIndicator(text)) !== undefined || ((tellsMove || namesIndicator(text)) && /\d/.test(text))
}

/** What else stands in such sentences. */
const AROUND = anyWord(
  '就|出现|形成|发生|收盘价|收盘|线|makes|make|forms|there is|closes|close|crosses|on|the|出|形成し|なっ|終値|し|線|나오|발생하|생기|종가',
)

const SIGN_WORDS = {
  golden_cross: anyWord(
    '金叉|黄金交叉|golden cross(?:es)?|bullish cross|crosses? up(?!.{0,9}\\d)|ゴールデンクロス|골든 ?크로스',
  ),
  death_cross: anyWord(
    '死叉|死亡交叉|death cross(?:es)?|dead cross|bearish cross|crosses? down(?!.{0,9}\\d)|デッドクロス|데드 ?크로스',
  ),
  bullish_divergence: anyWord('底背离|bullish divergence|強気ダイバージェンス|상승 다이버전스'),
  bearish_divergence: anyWord('顶背离|bearish divergence|弱気ダイバージェンス|하락 다이버전스'),
}
const EXTREME_WORDS = {
  rises_to: anyWordOf({ 'zh-CN': '超买', en: 'overbought', ja: '買われすぎ', ko: '과매수' }),
  falls_to: anyWordOf({ 'zh-CN': '超卖', en: 'oversold', ja: '売られすぎ', ko: '과매도' }),
}
/** "RSI14", "MA(20)", "the 20-day MA" */
const CODE = new RegExp(
  String.raw`(?:(?<![\d.])(\d{1,3})[\s-]*(?:日|天|days?|bars?|periods?|일)?[\s-]*(?=E?MA)|(?<![a-z\d]))` +
    String.raw`(${ALERT_INDICATORS.join('|')})(?:\(?(\d{1,3})\)?)?(?![a-z\d])`,
  'i',
)
/** "20日均线", "the 20-day moving average" */
const AVERAGE =
  /(?:(\d{1,3})[\s-]?(?:日|天|day|일)?[\s-]?)?(?:移动平均线|移動平均線|均[线線]|(?:moving )?average|이동평균선)|(\d{1,3})(?:日[线線]|일선|[\s-]?day line)/i
const BOLLINGER = /布林(?:带|线|通道)?|bollinger(?: bands?)?|ボリンジャー(?:バンド)?|볼린저(?: ?밴드)?/i
const BANDS = {
  upper: /上轨|upper(?: band)?|上限|상단선?/i,
  middle: /中轨|middle(?: band)?|중심선/i,
  lower: /下轨|lower(?: band)?|下限|하단선?/i,
}
/** "When the price crosses the 20-day average" doesn't say which way. */
const CROSSES = /[穿越]过?|\bcross\w*|交差|クロス|抜け|교차|뚫/i
const REACHES_LEVEL = /[到达]|\b(?:at|reach\w*|hits?|touch\w*)\b|達し|도달/i
const LEVEL = /(?<![\w.:/])[-−]?\d+(?:\.\d+)?(?![\w.])/g

/** Of the indicators that swing between two ends. */
export const HIGHEST_LEVEL = 100

/**
 * The conditions are parts of one text, and may leave out what the first one names: "RSI over 70", "under 30". Each sign is an
 * alert of its own, and what is left of the text names the instrument.
 */
export function indicatorSignsIn(conditions: readonly string[]) {
  const named = conditions.map(takeIndicator)
  const parts = named.map((one) => ({ one: one.name ? one : named[0]!, ...takeTimeframe(one.rest) }))
  const timeframe = parts.find((part) => part.timeframe)?.timeframe
  const found = parts.flatMap(({ one, rest }) => takeSign({ ...one, rest }) ?? [])
  // "RSI超过70或跌破1900" goes on with a price.
  const isPrice = ({ name = '', level = Infinity }: { name?: string; level?: number } = {}) =>
    OVER_LEVELS[name] === undefined || Math.abs(level) > HIGHEST_LEVEL
  const isUnclear = named.some(({ name }, index) => index > 0 && !name && isPrice(found[index]?.sign))
  if (found.length < conditions.length || isUnclear) return undefined
  const supported = isOneOf(timeframe, ALERT_TIMEFRAMES) ? timeframe : undefined
  return {
    signs: found.map(({ sign }) => ({ ...sign, timeframe: supported })),
    rest: found.map(({ rest }) => rest.replaceAll(AROUND, ' ')).join(' '),
    // Alerts don't read every timeframe.
    isTimeframeUnsupported: timeframe !== undefined && !supported,
  }
}

export function namesIndicator(text: string): boolean {
  return takeIndicator(text).name !== undefined
}

export function takeIndicator(text: string) {
  const code = CODE.exec(text)
  const average = AVERAGE.exec(text)
  const found = code ?? average ?? BOLLINGER.exec(text)
  if (!found) return { name: undefined, period: undefined, rest: text }
  const name = code ? (code[2]!.toUpperCase() as IndicatorSign['name']) : average ? 'MA' : 'BOLL'
  const period = code?.[3] ?? code?.[1] ?? average?.[1] ?? average?.[2]
  return { name, period: period === undefined ? undefined : Number(period), rest: text.replace(found[0], ' ') }
}

function takeSign(found: ReturnType<typeof takeIndicator>): { sign: IndicatorSign; rest: string } | undefined {
  const { name, period, rest } = found
  const [event] = keysIn(rest, SIGN_WORDS)
  // The averages of a cross are two, and one period says nothing of them.
  if (event) return { sign: { name: name ?? 'MACD', sign: event }, rest: rest.replaceAll(SIGN_WORDS[event], ' ') }
  const [extreme] = keysIn(rest, EXTREME_WORDS)
  const end = extreme && OVER_LEVELS[name ?? 'RSI']?.[extreme]
  if (extreme && end !== undefined) {
    const sign = { name: name ?? 'RSI', sign: extreme, level: end, period }
    return { sign, rest: rest.replaceAll(EXTREME_WORDS[extreme], ' ') }
  }
  const [isAbove, isBelow] = [holdsAny(rest, ABOVE), holdsAny(rest, BELOW)]
  const isOfPrice = name === 'MA' || name === 'EMA' || name === 'BOLL'
  const crosses = isOfPrice && isAbove === isBelow && CROSSES.test(rest)
  // "When the 5-day average crosses above the 20-day one"
  const other = name === 'MA' ? takeIndicator(rest) : undefined
  if (period && other?.name === 'MA' && other.period && isAbove !== isBelow) {
    const sign = isAbove === period < other.period ? 'golden_cross' : 'death_cross'
    const [fast, slowPeriod] = [period, other.period].toSorted((one, next) => one - next)
    return { sign: { name: 'MA' as const, sign, period: fast, slowPeriod }, rest: other.rest }
  }
  const extremes = OVER_LEVELS[name ?? '']
  // "RSI到70": the upper half of its scale is reached from below.
  const isReached = isAbove === isBelow && extremes !== undefined && REACHES_LEVEL.test(rest)
  if (!name || (isAbove === isBelow && !isReached && !crosses)) return undefined
  if (isOfPrice) {
    const [line] = name === 'BOLL' ? keysIn(rest, BANDS) : []
    const sign = crosses ? 'close_crosses' : isAbove ? 'close_above' : 'close_below'
    const besides = rest.replace(line ? BANDS[line] : '', ' ').replace(crosses ? CROSSES : '', ' ')
    return { sign: { name, sign, period, line }, rest: besides }
  }
  const level = [...rest.matchAll(LEVEL)].at(-1)
  if (!level) return undefined
  const middle = extremes ? (extremes.rises_to + extremes.falls_to) / 2 : 0
  const sign = (isReached ? Number(level[0]) > middle : isAbove) ? 'rises_to' : 'falls_to'
  return {
    sign: { name, sign, period, level: Number(level[0].replace('−', '-')) },
    rest: `${rest.slice(0, level.index)} ${rest.slice(level.index + level[0].length)}`,
  }
}
