// What the answerer without a model can do for the user beside the charts: alerts, the watchlist and the theme.
import { ABOVE, anyWordOf, ASKS_NOTHING, BELOW, holdsAny } from './words.ts'
import { alertAtNearest } from './alertAtLevel.ts'
import type { Answering } from './Answering.ts'
import { alertAtSign, indicatorSignIn } from './indicatorSigns.ts'
import { namesInQuestion, UNCLEAR } from './namesInQuestion.ts'

/** Returns false when the text turns out to ask for nothing. */
type Command = (answering: Answering, text: string) => Promise<false | void>

const ALERT = anyWordOf({
  'zh-CN': '提醒我|通知我|告诉我|叫我|提醒|预警',
  'zh-TW': '提醒我|通知我|告訴我|叫我|提醒|警示',
  en: 'alert me|notify me|tell me when|tell me if|tell me as soon as|let me know when|let me know if|remind me|set an alert|set alert|add an alert|create an alert|alert',
  ja: '知らせて|教えて|通知して|アラート',
  ko: '알려 줘|알려줘|알려주세요|알려 주세요|알림',
})
/** "When" asks for a time in other questions. */
const ASKS_ABOUT_ALERTS = anyWordOf({
  'zh-CN': '不要|别|不用|为什么|是否|该不该|怎么|哪些|吗',
  'zh-TW': '不要|別|不用|為什麼|是否|該不該|怎麼|哪些|嗎',
  en: "don't|do not|not|never|why|should|how|what|which|does",
  ja: 'しないで|なぜ|べき|ですか',
  ko: '하지 마|말고|왜|어떻게|나요',
})
/** "Tell me the support" asks for it, and "tell me when it reaches the support" for an alert. */
const REACHES = anyWordOf({
  'zh-CN': '触及|到达|碰到|回到|接近',
  'zh-TW': '觸及|到達|碰到|回到|接近',
  en: 'at|reaches|hits|touches|breaks',
  ja: '達し|触れ|届い|割れ',
  ko: '닿으면|도달|깨지면',
})
/** "Its support" is a price as well, which the report knows. */
const AT_LEVEL = {
  support: anyWordOf({
    'zh-CN': '支撑位|支撑',
    'zh-TW': '支撐位|支撐',
    en: 'support',
    ja: '支持線|サポート',
    ko: '지지선|지지',
  }),
  resistance: anyWordOf({
    'zh-CN': '阻力位|阻力|压力位',
    'zh-TW': '壓力位|壓力|阻力',
    en: 'resistance',
    ja: '抵抗線|レジスタンス',
    ko: '저항선|저항',
  }),
}
const SIDES = ['support', 'resistance'] as const
/** What else stands in such sentences and names nothing. */
const AROUND = anyWordOf({
  'zh-CN':
    '当|的时候|时|达到|到|价格|股价|元|块|美元|把|加入|添加到|添加|加到|加上|加|放进|放到|我的|里|中|和|跟|也|请',
  'zh-TW':
    '當|的時候|時|達到|到|價格|股價|元|塊|美元|把|加入|新增到|新增|加到|加上|加|放進|放到|我的|裡|中|和|跟|也|請',
  en: 'when|if|once|as soon as|it|its|the price|price|of|is|at|gets|get|goes|go|rises|rise|falls|fall|drops|drop|climbs|breaks|break|moves|crosses|cross|reaches|reach|hits|hit|to|for|on|a|an|the|please|and|also|add|put|my|this|these|dollars|usd|yuan',
  ja: 'になったら|に達したら|まで|たら|ら|価格|株価|円|ドル|を|が|に|は|と|も|追加して|追加|入れて|私の|この|て',
  ko: '가격이|가격|주가|원|달러|되면|도달하면|까지|면|이|가|을|를|에|와|과|도|추가해 줘|추가해줘|추가|넣어 줘|넣어줘|넣어|내|이 종목',
})
const PRICE = /(?<![\w.:/])(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?\s?(k|万|萬|만)?(?![\w%％]|\.\w)/gi

const WATCHLIST = anyWordOf({
  'zh-CN': '自选股|自选|观察列表',
  'zh-TW': '自選股|自選|觀察清單',
  en: 'watchlist|watch list',
  ja: 'ウォッチリスト|ウォッチ',
  ko: '관심종목|관심 종목|관심',
})
const ADD_TO = anyWordOf({
  'zh-CN': '加入|添加|加到|加上|加|放进|放到',
  'zh-TW': '加入|新增|加到|加上|加|放進|放到',
  en: 'add|put',
  ja: '追加|入れて',
  ko: '추가|넣어',
})
const WATCH_FIRST = /^\s*(?:please )?watch(?! ?list)\b/i

const THEME = anyWordOf({
  'zh-CN': '主题|模式|配色',
  'zh-TW': '主題|模式|配色',
  en: 'theme|mode',
  ja: 'テーマ|モード',
  ko: '테마|모드',
})
const DARK = anyWordOf({
  'zh-CN': '深色|暗色|黑色|夜间',
  'zh-TW': '深色|暗色|黑色|夜間',
  en: 'dark|night',
  ja: 'ダーク|暗い',
  ko: '다크|어두운',
})
const LIGHT = anyWordOf({
  'zh-CN': '浅色|亮色|白色|日间',
  'zh-TW': '淺色|亮色|白色|日間',
  en: 'light|bright|day',
  ja: 'ライト|明るい',
  ko: '라이트|밝은',
})

const SYMBOL = /\b[A-Z]{2,5}\b/g

/** Undefined for a text that asks for none of these. */
export function memberCommandOf(text: string): Command | undefined {
  const isAlert = holdsAny(text, ALERT) && !holdsAny(text, ASKS_ABOUT_ALERTS)
  if (isAlert && (priceIn(text) !== undefined || reachesLevel(text) || indicatorSignIn(text))) return setAlert
  if (holdsAny(text, ASKS_NOTHING)) return undefined
  if ((holdsAny(text, WATCHLIST) && holdsAny(text, ADD_TO)) || WATCH_FIRST.test(text)) return watch
  return holdsAny(text, THEME) && holdsAny(text, DARK) !== holdsAny(text, LIGHT) ? changeTheme : undefined
}

function reachesLevel(text: string): boolean {
  return SIDES.some((side) => holdsAny(text, AT_LEVEL[side])) && tellsMove(text)
}

function tellsMove(text: string): boolean {
  return [ABOVE, BELOW, REACHES].some((words) => holdsAny(text, words))
}

const setAlert: Command = async (answering, quote) => {
  const found = indicatorSignIn(quote)
  if (found) {
    const [instrumentId] = await instrumentsIn(answering, found.rest)
    return instrumentId ? alertAtSign(answering, found, { quote, instrumentId }) : undefined
  }
  const side = SIDES.find((one) => holdsAny(quote, AT_LEVEL[one]))
  const hasPrice = priceIn(withoutNames(answering, quote)) !== undefined
  if (!hasPrice && !tellsMove(quote)) return false
  const isAtLevel = side !== undefined && !hasPrice
  const [instrumentId] = await instrumentsIn(answering, isAtLevel ? quote : withoutPrice(quote))
  if (!instrumentId) return
  if (isAtLevel) return alertAtNearest(answering, { quote, instrumentId, side })
  const [isAbove, isBelow] = [holdsAny(quote, ABOVE), holdsAny(quote, BELOW)]
  const direction = isAbove === isBelow ? undefined : isAbove ? 'above' : 'below'
  await answering.use('create_price_alert', { quote, instrumentId, price: priceIn(quote)!, direction })
}

const watch: Command = async (answering, quote) => {
  const instrumentIds = await instrumentsIn(answering, quote)
  if (instrumentIds.length > 0) await answering.use('change_watchlist', { quote, op: 'add', instrumentIds })
}

const changeTheme: Command = async (answering, quote) => {
  const brightness = holdsAny(quote, DARK) ? 'dark' : 'light'
  await answering.use('change_settings', { quote, brightness })
}

/** Those that the text names, else the chart's. Empty when it is not clear, which the answer then says. */
async function instrumentsIn(answering: Answering, text: string): Promise<string[]> {
  const { request, markets, language } = answering.reading
  const { context, mentions = [] } = request
  const mentioned = mentions.filter(({ kind, name }) => kind === 'instrument' && text.includes(`@${name}`))
  if (mentioned.length > 0) return mentioned.map(({ id }) => id)
  const words = [ALERT, ABOVE, BELOW, REACHES, AT_LEVEL.support, AT_LEVEL.resistance, WATCHLIST, ADD_TO, WATCH_FIRST]
  const named = words.reduce((rest, found) => rest.replaceAll(new RegExp(found, 'gi'), ' '), text)
  const { names: known, rest } = namesInQuestion(named, markets.catalogue)
  // A symbol that isn't listed is asked back about, or it would be left out in silence.
  const names = [...known, ...(rest.match(SYMBOL) ?? [])]
  const unclearBefore = answering.clarifications.length
  const found = names.length > 0 ? await answering.use('find_instruments', { names }) : undefined
  if (answering.clarifications.length > unclearBefore) answering.write(UNCLEAR[language])
  if (found) return found.map(({ instrumentId }) => instrumentId)
  const isAboutChart = names.length === 0 && named.replaceAll(AROUND, '').replaceAll(/[^\p{L}\d]/gu, '') === ''
  if (isAboutChart && context) return [context.instrumentId]
  answering.write(UNCLEAR[language])
  return []
}

/** An instrument may be named by its number, which comes first. */
function withoutPrice(text: string): string {
  const price = [...text.matchAll(PRICE)].at(-1)
  return price ? `${text.slice(0, price.index)} ${text.slice(price.index + price[0].length)}` : text
}

/** The number of an index is no price. */
function withoutNames({ reading }: Answering, text: string): string {
  const { request, markets } = reading
  const mentioned = (request.mentions ?? []).map(({ name }) => `@${name}`)
  const { names } = namesInQuestion(text, markets.catalogue)
  return [...mentioned, ...names].reduce((rest, name) => rest.replaceAll(name, ' '), text)
}

/** The last number is the price. */
function priceIn(text: string): number | undefined {
  const [, whole = '', decimals = '', unit] = [...text.matchAll(PRICE)].at(-1) ?? []
  const price = Number(whole.replaceAll(',', '') + decimals) * (unit ? (/k/i.test(unit) ? 1e3 : 1e4) : 1)
  return whole && price > 0 ? price : undefined
}
