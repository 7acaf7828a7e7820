// What the answerer without a model can do for the user beside the charts: alerts, the watchlist, theme and colors.
import {
  ABOVE,
  anyWordOf,
  ASKS_NOTHING,
  BELOW,
  holdsAny,
  PRICE,
  priceIn,
  pricesIn,
  withoutCounts,
} from '#local-services/operations/agent/answerer/words.ts'
import { changeText, priceText, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { alertAtNearest } from './alertAtLevel.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { hasChartVerb } from './chartVerbs.ts'
import { alertAtSign, indicatorSignIn, namesIndicator } from './indicatorSigns.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { alertChangeIn, ALERTS, changeAlerts, THIS_INSTRUMENT } from './manageAlerts.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'

/** Returns false when the text turns out to ask for nothing. */
export type Command = (answering: Answering, text: string) => Promise<boolean | void>

const ALERT = anyWordOf({
  'zh-CN': '提醒我|通知我|告诉我|叫我|提醒|预警',
  'zh-TW': '提醒我|通知我|告訴我|叫我|提醒|警示',
  en: 'alert me|notify me|tell me when|tell me if|tell me as soon as|let me know when|let me know if|remind me|set an alert|set alerts|add alerts|set alert|add an alert|create an alert|alert',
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
/**
 * The order counts: `setAlert` takes the first side it finds, so a text with both words is about
 * the support.
 */
const SIDES = ['support', 'resistance'] as const
/** What else stands in such sentences and names nothing. */
const AROUND = anyWordOf({
  'zh-CN':
    '或者|或|如果|要是|就|等|都|现在|在|一声|一下|记得|帮我|麻烦|设置|设个|设|新建|创建|建|再|一个|个|的|从|它|这只|这个|当|的时候|时|达到|到|价格|股价|元|块|美元|把|加入|添加到|添加|加到|加上|加|放进|放到|我的|里|中|和|跟|也|请',
  'zh-TW':
    '或者|或|如果|要是|就|等|都|現在|在|一聲|一下|記得|幫我|麻煩|設定|設個|設|新建|建立|建|再|一個|個|的|從|它|這檔|這個|當|的時候|時|達到|到|價格|股價|元|塊|美元|把|加入|新增到|新增|加到|加上|加|放進|放到|我的|裡|中|和|跟|也|請',
  en: "tell me|let me know|or|both|new|set|create|there|then|when|if|once|as soon as|it|its|it's|it’s|the price|price|of|is|at|gets|get|goes|go|rises|rise|falls|fall|drops|drop|climbs|breaks|break|moves|crosses|cross|reaches|reach|hits|hit|to|for|on|a|an|the|please|and|also|from|off|add|put|my|this|these|dollars|usd|yuan",
  ja: 'から|になったら|に達したら|まで|して|たら|ら|価格|株価|円|ドル|を|が|に|は|と|も|追加して|追加|入れて|私の|この|て',
  ko: '에서|가격이|가격|주가|원|달러|되면|도달하면|까지|면|이|가|을|를|에|와|과|도|추가해 줘|추가해줘|추가|해 줘|해줘|해 주세요|넣어 줘|넣어줘|넣어|내|이 종목',
})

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
const REMOVE_FROM = anyWordOf({
  'zh-CN': '删掉|删除|移除|移出|去掉|拿掉|取消',
  'zh-TW': '刪掉|刪除|移除|移出|去掉|拿掉|取消',
  en: 'remove|delete|drop|take',
  ja: '削除|外して|消して',
  ko: '삭제|빼|제거',
})
/**
 * "Watch" followed by a name needs no word for the list. The lookahead keeps out "watch list" and
 * "watchlist", which only name it.
 */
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
  en: 'dark|night mode|night theme',
  ja: 'ダーク|暗い',
  ko: '다크|어두운',
})
const LIGHT = anyWordOf({
  'zh-CN': '浅色|亮色|白色|日间',
  'zh-TW': '淺色|亮色|白色|日間',
  en: 'light|bright|day mode|day theme',
  ja: 'ライト|明るい',
  ko: '라이트|밝은',
})

/** Needs no "theme" beside it. */
const IN_THEME =
  /(?:换成|切到|切换到|切换成|改成|改为|換成|切換到|切換成|改為)\s*(?:深色|浅色|淺色|暗色|亮色|夜间|夜間|日间|日間)|\b(?:go|make it|switch to|turn)\s+(?:dark|light)\b/i
/** The last one counts: "change red up to green up". */
const PRICE_COLORS = {
  red_up:
    /红涨绿跌|涨红跌绿|紅漲綠跌|漲紅跌綠|red (?:for )?(?:up|ris(?:ing|es)|gains?|means up)|上昇を赤|상승(?:을|은)? 빨/gi,
  green_up:
    /美股(?:的)?(?:红绿|紅綠)?(?:颜色|配色|顏色)|绿涨红跌|涨绿跌红|綠漲紅跌|漲綠跌紅|green (?:for )?(?:up|ris(?:ing|es)|gains?|means up)|上昇を緑|상승(?:을|은)? (?:초록|녹)/gi,
} as const

/**
 * Takes no sign: the direction comes from the words in `RISES` and `FALLS`. Without the global
 * flag `exec` starts at the beginning each time, so the first percentage counts.
 */
const PERCENT = /(\d+(?:\.\d+)?)\s*(?:[%％]|percent|个点|個點)/i
const RISES = anyWordOf({
  'zh-CN': '涨幅|涨|升',
  'zh-TW': '漲幅|漲|升',
  en: 'up|rises|rise|gains|gain|climbs|jumps',
  ja: '上が|上昇',
  ko: '오르|상승',
})
const FALLS = anyWordOf({
  'zh-CN': '跌幅|跌|降|回撤',
  'zh-TW': '跌幅|跌|降|回檔',
  en: 'down|falls|fall|drops|drop|loses|dips',
  ja: '下が|下落',
  ko: '내리|떨어|하락',
})
/** "Tell me the stocks that rose 5 %" asks for them now. */
const WAITS =
  /^(?!.*(?:股票|个股|個股|\bstocks\b|\bshares\b)).*(?:提醒|通知|叫我|时|時|就|如果|一旦|\b(?:when|if|once|alert|notify|remind)\b|たら|면)/is
/** "Tell me" may ask for an answer, and these only for an alert. */
const REMINDS = /提醒我|通知我|叫我|\b(?:remind|alert|notify) me\b|通知して|알림 (?:설정|줘)/i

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

/** Times, counts and figures of the market, none of which an alert waits for. */
const WAITS_FOR_OTHER =
  /\d[:：]\d\d|20\d\d[-/.年]\d|\b\d{1,2} ?(?:am|pm)\b|\b(?:tomorrow|in \d+ (?:min|hour|day|week)\w*|days in a row|volume|turnover|p\/e|market cap|profit|loss|worth)\b|(?<!\d)[012]?\d[点點](?!\d)|\d+\s*(?:分[钟鐘]|小[时時]|天|[周週])[后後]|\d[月]\d+[日号號]|明天|成交[量额額]|[换換週]手?率|市盈率|本益比|市[值净淨]|[赚賺亏虧盈]|[连連][涨漲跌]|出来高|時価総額|거래량|시가총액/i

/**
 * Capitals only, two to five of them, so a symbol of one letter or in lower case isn't caught
 * here.
 */
const SYMBOL = /\b[A-Z]{2,5}\b/g

/** "When it reaches 2100, tell me". */
const TELLS_AFTER = /^\W*(?:if|when|once|as soon as)\b.*\b(?:tell me|let me know)\W*$/i

/** "告诉我RSI" asks for the value now. An alert has a condition as well: "RSI超过70时告诉我". */
const ASKS_VALUE =
  /^(?!.*(?:[时時就到过過破穿叉]|如果|一旦|[高低][于於]|たら|면)).*(?:告[诉訴]我|教えて|알려 ?(?:줘|주세요))/s

/** Undefined for a text that asks for none of these. */
export function memberCommandOf(text: string): Command | undefined {
  // A word such as "don't" or "why" anywhere in the text rules out a new alert, even beside "alert
  // me".
  const isAlert = (holdsAny(text, ALERT) || TELLS_AFTER.test(text)) && !holdsAny(text, ASKS_ABOUT_ALERTS)
  // What an alert can wait for: a price, a level together with a move towards it, or an
  // indicator's sign. It is a function so that texts about other things skip the work.
  const isComplete = () => priceIn(text) !== undefined || reachesLevel(text) || indicatorSignIn(text) !== undefined
  // Comes before the new alerts, since a request to change an alert at a price has an alert word
  // and a number too, and could pass for a new one further down.
  if (alertChangeIn(text)) return changeOwnAlerts
  // "When it crosses the 20-day average" doesn't say which way, and its number is no price.
  if (isAlert && namesIndicator(text) && !indicatorSignIn(text)) {
    // Undefined hands a question for the indicator's value back to the caller. Whoever wants an
    // alert hears what an alert can wait for.
    return ASKS_VALUE.test(text) ? undefined : explainAlerts
  }
  // Has to stand before `setAlert`, or the number in a wish about volume or a time of day could be
  // taken for a price.
  if (isAlert && WAITS_FOR_OTHER.test(text) && (isComplete() || REMINDS.test(text))) return explainAlerts
  if (isAlert && isComplete()) return setAlert
  // Reached only without a price, level or sign, so a text with both a price and a percentage gets
  // its alert at the price.
  if (isAlert && WAITS.test(text) && percentIn(text)) return setAlertAtPercent
  // Still an alert by its words, but with no condition that was understood. Weaker words fall
  // through to the commands below.
  if (isAlert && REMINDS.test(text)) return explainAlerts
  if (holdsAny(text, ASKS_NOTHING)) return undefined
  // Removing is tested before adding, so a text with verbs for both removes.
  if (holdsAny(text, WATCHLIST) && holdsAny(text, REMOVE_FROM)) return unwatch
  if ((holdsAny(text, WATCHLIST) && holdsAny(text, ADD_TO)) || WATCH_FIRST.test(text)) return watch
  if (priceColorsIn(text) && isWanted(text)) return changePriceColors
  // Exactly one of dark and light may be named beside "theme". With both, or neither, it isn't
  // clear which is wanted, and only the phrases of `IN_THEME` still count.
  const isTheme = IN_THEME.test(text) || (holdsAny(text, THEME) && holdsAny(text, DARK) !== holdsAny(text, LIGHT))
  return isTheme && isWanted(text) ? changeTheme : undefined
}

/** "The light theme hurts my eyes" names a setting without asking for it, while "dark mode" alone does. */
function isWanted(text: string): boolean {
  // `DARK` and `LIGHT` go before `THEME`: with "mode" taken out first, "night mode" would leave
  // "night" behind and seem to be about something else. All of these need the global flag, without
  // which `replaceAll` throws.
  const named = [DARK, LIGHT, THEME, PRICE_COLORS.red_up, PRICE_COLORS.green_up, AROUND]
  const rest = named.reduce((left, words) => left.replaceAll(words, ' '), text)
  // Two letters in a row that are left over mean that the text says more than the setting. "Dark
  // mode" leaves none, while "The light theme hurts my eyes" leaves "hurts" and "eyes".
  return hasChartVerb(text) || IN_THEME.test(text) || !/\p{L}{2}/u.test(rest)
}

/** With its sign. */
function percentIn(text: string): number | undefined {
  // Without a match this is NaN, which fails `percent > 0` just as 0 does. "Falls 5%" gives -5,
  // and a text with words for both directions, or for neither, gives undefined.
  const percent = Number(PERCENT.exec(text)?.[1])
  const rises = holdsAny(text, RISES)
  return percent > 0 && rises !== holdsAny(text, FALLS) ? (rises ? percent : -percent) : undefined
}

function priceColorsIn(text: string): keyof typeof PRICE_COLORS | undefined {
  // The place of the last match, or -1 without one. In "change red up to green up" red stands at 7
  // and green at 17, so green wins. Equal places mean that neither was found.
  const placeOf = (preset: keyof typeof PRICE_COLORS) => [...text.matchAll(PRICE_COLORS[preset])].at(-1)?.index ?? -1
  const [red, green] = [placeOf('red_up'), placeOf('green_up')]
  if (red === green) return undefined
  return red > green ? 'red_up' : 'green_up'
}

function reachesLevel(text: string): boolean {
  return SIDES.some((side) => holdsAny(text, AT_LEVEL[side])) && tellsMove(text)
}

function tellsMove(text: string): boolean {
  return [ABOVE, BELOW, REACHES].some((words) => holdsAny(text, words))
}

const setAlert: Command = async (answering, quote) => {
  // A sign goes first, since the numbers in its text may belong to the indicator. Only
  // `found.rest` is searched for the instrument, and the first one found is used.
  const found = indicatorSignIn(quote)
  if (found) {
    const [instrumentId] = await instrumentsIn(answering, found.rest)
    return instrumentId ? alertAtSign(answering, found, { quote, instrumentId }) : undefined
  }
  const side = SIDES.find((one) => holdsAny(quote, AT_LEVEL[one]))
  // Names go before the prices are read, so that the 500 of an index isn't one of them.
  const prices = pricesIn(withoutCounts(withoutNames(answering, quote)))
  // `memberCommandOf` looked at the whole text, where the number of a name may have passed for a
  // price. Without it nothing may be left to wait for, and false tells the caller so.
  if (prices.length === 0 && !tellsMove(quote)) return false
  // A written price wins over the word: "support at 1900" waits for 1900 and not for the nearest
  // support.
  const isAtLevel = side !== undefined && prices.length === 0
  // Counted before the search, so that a question raised by it can be told from earlier ones.
  const unclearBefore = answering.clarifications.length
  const instrumentIds = await instrumentsIn(answering, withoutPrices(quote, prices))
  const [instrumentId] = instrumentIds
  if (!instrumentId) return
  if (isAtLevel) return alertAtNearest(answering, { quote, instrumentId, side })
  // Which of several prices belongs to which of several instruments, nobody can tell.
  const isMixed = instrumentIds.length > 1 || answering.clarifications.length > unclearBefore
  // One price may go to several instruments, and several prices to one instrument. Several of
  // both, or several prices while a name is still unclear, end in the explanation, as does a move
  // without any price.
  if (prices.length === 0 || (prices.length > 1 && isMixed)) return explainAlerts(answering, quote)
  const [isAbove, isBelow] = [holdsAny(quote, ABOVE), holdsAny(quote, BELOW)]
  // Left open when the words point both ways or neither, and with several prices, as in "above
  // 2000 or below 1800", where one direction can't fit both. "Below 1900" alone gives 'below'.
  const direction = isAbove === isBelow || prices.length > 1 ? undefined : isAbove ? 'above' : 'below'
  for (const id of instrumentIds) {
    for (const price of prices) await answering.use('create_price_alert', { quote, instrumentId: id, price, direction })
  }
}

const setAlertAtPercent: Command = async (answering, quote) => {
  // `memberCommandOf` picks this command only after `percentIn` gave a number for the same text,
  // so it can't be undefined here.
  const percent = percentIn(quote)!
  // A "5" or a "rises" left in the text would look like part of a name, and the chart's instrument
  // would no longer be taken. The patterns are built anew because `PERCENT` lacks the global flag
  // that `replaceAll` demands.
  const words = [PERCENT, RISES, FALLS].reduce((rest, found) => rest.replaceAll(new RegExp(found, 'gi'), ' '), quote)
  const [instrumentId] = await instrumentsIn(answering, words)
  if (!instrumentId) return
  const { language } = answering.reading
  const [quoted] = (await answering.use('read_realtime_quote', { instrumentIds: [instrumentId] })) ?? []
  if (!quoted) return tellUnreadable(answering)
  // With a last price of 200 and -5 percent this starts from 200 * 0.95 = 190. The same result is
  // told to the user and given to the alert, so the two can't differ.
  const price = quotedPrice(quoted.instrument, quoted.quote.last * (1 + percent / 100))
  const told = { change: changeText(percent), price: priceText(quoted.instrument, price) }
  answering.write(fillText(IS_AT_PERCENT[language], told))
  await answering.use('create_price_alert', { quote, instrumentId, price })
}

/**
 * Returns nothing rather than false, so the request counts as answered although no alert was set.
 */
const explainAlerts: Command = async (answering) => {
  answering.write(CAN_WAIT_FOR[answering.reading.language])
}

const changeOwnAlerts: Command = async (answering, quote) => {
  const { catalogue } = answering.reading.markets
  const { names } = namesInQuestion(quote.replaceAll(ALERTS, ' '), catalogue)
  const found = names.length > 0 ? await answering.use('find_instruments', { names }) : []
  // Stops when names were given but none was found, so that a change meant for one instrument
  // doesn't go on without it.
  if (names.length > 0 && !found?.length) return answering.write(UNCLEAR[answering.reading.language])
  const { context } = answering.reading.request
  const instrumentIds = (found ?? []).map(({ instrumentId }) => instrumentId)
  // The chart's instrument is added only when the text points to it. A request that names none
  // passes an empty list on.
  if (context && holdsAny(quote, THIS_INSTRUMENT)) instrumentIds.push(context.instrumentId)
  const unnamed = names.reduce((rest, name) => rest.replaceAll(name, ' '), quote).replaceAll(THIS_INSTRUMENT, ' ')
  await changeAlerts(answering, quote, { instrumentIds, unnamed })
}

/** It names no instrument, and the chart's isn't meant. */
const WHOLE_LIST =
  /\b(?:remove|delete|drop|clear)\s+(?:my |the |all )?(?:whole |entire )?watch ?list|所有自[选選]|全部自[选選]|自[选選]股?(?:全|都)/i

const unwatch: Command = async (answering, quote) => {
  // Has to come before the search: "delete my watchlist" leaves no name once the known words are
  // gone, so `instrumentsIn` would give the chart's instrument, and that one would be removed.
  if (WHOLE_LIST.test(quote)) return answering.write(UNCLEAR[answering.reading.language])
  // `instrumentsIn` takes out the verbs for adding but not those for removing, which would
  // otherwise be left over as unknown words.
  const instrumentIds = await instrumentsIn(answering, quote.replaceAll(REMOVE_FROM, ' '))
  if (instrumentIds.length > 0) await answering.use('change_watchlist', { quote, op: 'remove', instrumentIds })
}

const changePriceColors: Command = async (answering, quote) => {
  await answering.use('change_settings', { quote, priceColors: priceColorsIn(quote)! })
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
  // A mention of the request counts only if this text holds it. Mentions carry their ids, so they
  // settle the matter without a search, and other names in the text are then ignored.
  const mentioned = mentions.filter(({ kind, name }) => kind === 'instrument' && text.includes(`@${name}`))
  if (mentioned.length > 0) return mentioned.map(({ id }) => id)
  const words = [ALERT, ABOVE, BELOW, REACHES, AT_LEVEL.support, AT_LEVEL.resistance, WATCHLIST, ADD_TO, WATCH_FIRST]
  // Each match becomes a space, so that the words around it don't run together into a new one.
  // `WATCH_FIRST` isn't global, hence the new patterns.
  const named = words.reduce((rest, found) => rest.replaceAll(new RegExp(found, 'gi'), ' '), text)
  const { names: known, rest } = namesInQuestion(named, markets.catalogue)
  // A symbol that isn't listed is asked back about, or it would be left out in silence.
  const names = [...known, ...(rest.match(SYMBOL) ?? [])]
  const unclearBefore = answering.clarifications.length
  const found = names.length > 0 ? await answering.use('find_instruments', { names }) : undefined
  // Says that something is unclear even if other names were found. Those are still returned below.
  if (answering.clarifications.length > unclearBefore) answering.write(UNCLEAR[language])
  // An empty result is returned as well: a name that led to nothing must not fall back to the
  // chart's instrument.
  if (found) return found.map(({ instrumentId }) => instrumentId)
  // The chart is meant only if no letter or digit is left. "Alert me at support" leaves nothing,
  // while an unknown word before "hits" stays and leads to the question below.
  const isAboutChart = names.length === 0 && named.replaceAll(AROUND, '').replaceAll(/[^\p{L}\d]/gu, '') === ''
  if (isAboutChart && context) return [context.instrumentId]
  answering.write(UNCLEAR[language])
  return []
}

/** An instrument may be named by a number, too. */
function withoutPrices(text: string, prices: readonly number[]): string {
  // Blanks only the numbers that were read as prices. Any other number stays, as it may be what
  // names the instrument.
  return text.replaceAll(PRICE, (written) => (prices.includes(priceIn(written)!) ? ' ' : written))
}

/** The number of an index is no price. */
function withoutNames({ reading }: Answering, text: string): string {
  const { request, markets } = reading
  const mentioned = (request.mentions ?? []).map(({ name }) => `@${name}`)
  const { names } = namesInQuestion(text, markets.catalogue)
  // Mentions go first and with their "@". If a listed name inside one were cut out before, the
  // mention would no longer match as a whole.
  return [...mentioned, ...names].reduce((rest, name) => rest.replaceAll(name, ' '), text)
}
