// Questions about a whole market: its breadth, its boards, and the shares at their price limits.
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import { boardsOf, type Board, type BoardMarket } from '#local-services/market/catalogue/boards.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import {
  INDICES,
  marketOfChart,
  MAX_NAMED_SHARES,
} from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { changeText, listText, moneyText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { BRIEF_SESSION_NAMES } from '#local-services/operations/briefs/drawMarketMap.ts'
import { normalizeEntryDate } from '#packages/core/agent/entryChecks.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { BRIEF_SESSIONS } from '#packages/core/wire/dailyBriefs.ts'
import { withoutDates } from './datesInQuestion.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import { marketNamedIn } from './namedMarkets.ts'
import { namesInQuestion } from './namesInQuestion.ts'
import { searchStocks } from './searchStocks.ts'
import { takeBars, tellBars } from './tellBars.ts'
import { joinSentences, tellMove, tellRange } from './tellSummary.ts'
import { toMainland, toMainlandWith } from './suits.ts'
import type { Answering } from './Answering.ts'
import type { Topic } from './Topic.ts'
import { countAskedIn } from './words.ts'

/**
 * With fewer than six boards in a reading, the two ends overlap and a board in the middle is told
 * as both strong and weak.
 */
const NAMED_BOARDS = 3
/**
 * Money flows are counted in this unit, so sectorTopic multiplies by it before moneyText words the
 * amount.
 */
const YI = WAN * WAN

/**
 * The first wording needs both limit counts. The second has no place for them and serves whenever
 * one is null.
 */
const BREADTH = {
  withLimits: {
    'zh-CN':
      'A股目前 {up} 只上涨，{down} 只下跌，其中涨停 {limitUp} 只，跌停 {limitDown} 只；成交额 {turnover} {ref}。',
    'zh-TW':
      'A股目前 {up} 檔上漲，{down} 檔下跌，其中漲停 {limitUp} 檔，跌停 {limitDown} 檔；成交金額 {turnover} {ref}。',
    en: 'Among the A-shares, {up} are up and {down} are down; {limitUp} stand at the upper limit and {limitDown} at the lower one. Turnover is {turnover} {ref}.',
    ja: '中国A株は値上がり{up}銘柄、値下がり{down}銘柄で、ストップ高は{limitUp}、ストップ安は{limitDown}です。売買代金は{turnover}です {ref}。',
    ko: '중국 A주는 상승 {up}개, 하락 {down}개이며 상한가 {limitUp}개, 하한가 {limitDown}개입니다. 거래대금은 {turnover}입니다 {ref}.',
  },
  plain: {
    'zh-CN': '目前 {up} 只股票上涨，{down} 只下跌；成交额 {turnover} {ref}。',
    'zh-TW': '目前 {up} 檔股票上漲，{down} 檔下跌；成交金額 {turnover} {ref}。',
    en: '{up} shares are up and {down} are down. Turnover is {turnover} {ref}.',
    ja: '値上がり{up}銘柄、値下がり{down}銘柄です。売買代金は{turnover}です {ref}。',
    ko: '상승 {up}개, 하락 {down}개입니다. 거래대금은 {turnover}입니다 {ref}.',
  },
} satisfies Record<string, Texts>

const INDEX: Texts = {
  'zh-CN': '{name} {change} {ref}。',
  'zh-TW': '{name} {change} {ref}。',
  en: '{name}: {change} {ref}.',
  ja: '{name}は{change}です {ref}。',
  ko: '{name} {change} {ref}.',
}

const LEADERS = {
  gainers: {
    'zh-CN': '涨幅居前：{list} {ref}。',
    'zh-TW': '漲幅居前：{list} {ref}。',
    en: 'Largest gains: {list} {ref}.',
    ja: '値上がり率上位：{list} {ref}。',
    ko: '상승률 상위: {list} {ref}.',
  },
  losers: {
    'zh-CN': '跌幅居前：{list} {ref}。',
    'zh-TW': '跌幅居前：{list} {ref}。',
    en: 'Largest losses: {list} {ref}.',
    ja: '値下がり率上位：{list} {ref}。',
    ko: '하락률 상위: {list} {ref}.',
  },
} satisfies Record<string, Texts>

const AT_CLOSE: Texts = {
  'zh-CN': '数据截至 {date} 收盘。',
  'zh-TW': '資料截至 {date} 收盤。',
  en: 'These are the figures at the close of {date}.',
  ja: '{date}の終値時点の数字です。',
  ko: '{date} 종가 기준입니다.',
}

/**
 * Looked up by the market that the reading reports, so that the currency belongs to the turnover
 * beside it.
 */
const CURRENCIES: Record<BoardMarket, string> = { CN: 'CNY', HK: 'HKD', US: 'USD' }

/** These ask for shares, and not for the market as a whole. */
const LEADERS_ASKED =
  /[涨跌](?:幅|得?最)|领[涨跌]|家数|多少[只家档]|\b(?:how many|gainers|losers|most|best|worst|biggest|breadth)\b|値上がり|値下がり|상승률|하락률/i

/**
 * Only a question that matches exactly one of these is about one side. One that matches both or
 * neither gets both lists, and so does any question without a count.
 */
const SIDES = {
  gainers: /涨|最[强強好]|\b(?:gainers|gained|rose|up|best|strongest)\b|値上がり|上昇|상승/i,
  losers: /跌|最[弱差]|\b(?:losers|lost|fell|down|worst|weakest)\b|値下がり|下落|하락/i,
}

/** On a Saturday, or in the morning after New York has closed, the newest figures would pass for those of today. */
function tellLastDay(market: BoardMarket, { markets, language }: Reading): string {
  // The schedule of the market's index stands for that of the market. Without an index there is no
  // line, and the empty text is dropped by the callers before they join their lines.
  const index = markets.catalogue.findBySymbol(INDICES[market])
  if (!index) return ''
  const { schedule } = index
  const last = schedule.lastOpenedDay(markets.endMs)
  // The day is compared with the one in Beijing, whichever market is told. At nine on a Tuesday
  // morning in Beijing, New York last opened on Monday, so the two differ.
  const isToday = last === zonedDay(markets.endMs, BEIJING_TIME_ZONE)
  // A different day alone is not enough: at one on a Tuesday morning in Beijing, New York is still
  // trading its Monday. While restingSince gives undefined, no closing date is told.
  return isToday || schedule.restingSince(markets.endMs) === undefined
    ? ''
    : fillText(AT_CLOSE[language], { date: dateKeyOfDay(last) })
}

/** Nothing here ranks or counts them. */
const COINS = /\b(?:alt)?coins\b|\bcrypto(?:currenc(?:y|ies)|s)?\b|加密货币|数字货币|仮想通貨|暗号資産|코인|암호화폐/i

export const overviewTopic: Topic = {
  example: {
    'zh-CN': '今天大盘怎么样？',
    'zh-TW': '今天大盤怎麼樣？',
    en: 'How is the market today?',
    ja: '今日の市場全体はどうですか？',
    ko: '오늘 증시는 어때요?',
  },
  // Takes one of two ways. A question about the market as a whole on days that are over is
  // answered from the bars of the index; everything else comes from one reading of the breadth,
  // worded line by line.
  async answerMarket(answering) {
    const { details, question, reading } = answering
    const { language, markets } = reading
    // A market named in the question goes before the one of the open chart.
    const market = marketNamedIn(question) ?? marketOfChart(reading)
    // May be undefined. The breadth is told all the same then, only without the move of the index
    // and the date of the close.
    const index = markets.catalogue.findBySymbol(INDICES[market])
    // Only the newest breadth is known. What is over, the index tells.
    if (index && !LEADERS_ASKED.test(question) && details.daysOf(index)?.areOver) {
      // Ends the answer here, since the breadth read further down would describe another day than
      // the one asked about.
      await tellBars(answering, takeBars(answering, index.instrumentId), [tellMove, tellRange])
      return
    }
    if (index) details.acceptDay(index.schedule.lastOpenedDay(markets.endMs))
    // The empty array stands in for null, which can't be destructured. Without a match, coins is
    // undefined and nothing is noted as left out.
    const [coins] = COINS.exec(question) ?? []
    if (coins) details.leaveOut(coins)
    // Undefined if the question has no count. The spread below then adds no field, which leaves
    // the number to the tool. A count above MAX_NAMED_SHARES is lowered to it.
    const leaders = countAskedIn(question)
    const breadth = await answering.use('read_market_overview', {
      market,
      ...(leaders && { leaders: Math.min(leaders, MAX_NAMED_SHARES) }),
    })
    if (!breadth) return tellUnreadable(answering)
    const { up, down, limitUp, limitDown, turnover, gainers, losers, evidenceId } = breadth
    const template = limitUp === null || limitDown === null ? BREADTH.plain : BREADTH.withLimits
    // The zeros never reach the reader: if either count is null, the plain template was chosen,
    // and that has no place for them.
    const figures = { up, down, limitUp: limitUp ?? 0, limitDown: limitDown ?? 0 }
    const ref = `[${evidenceId}]`
    // "Top 10 gainers" asks for ten lines, and not for twenty.
    const isOneSided = leaders !== undefined && SIDES.gainers.test(question) !== SIDES.losers.test(question)
    // For "Top 10 gainers", leaders is 10 and only the gainers' words match, so the call for the
    // losers gives an empty text. An empty list does so too, which spares the reader a heading
    // with nothing after it.
    const tellShares = (kind: keyof typeof LEADERS, shares: typeof gainers) => {
      if (isOneSided && !SIDES[kind].test(question)) return ''
      const list = shares.map(({ share, changePct }) => `${nameIn(share, language)} ${changeText(changePct)}`)
      return list.length > 0 ? fillText(LEADERS[kind][language], { list: listText(list, language), ref }) : ''
    }
    const told = fillText(template[language], {
      ...figures,
      turnover: moneyText(turnover, CURRENCIES[breadth.market], language),
      ref,
    })
    // Left out where the question is about shares, for which the move of the index is no answer.
    const move =
      index && !LEADERS_ASKED.test(question)
        ? fillText(INDEX[language], { name: nameIn(index, language), change: changeText(breadth.indexChangePct), ref })
        : ''
    // The order is that of the answer. Parts that don't apply are empty and get filtered out, so
    // they leave no blank lines.
    const lines = [
      move,
      told,
      tellShares('gainers', gainers),
      tellShares('losers', losers),
      tellLastDay(market, reading),
    ]
    answering.write(lines.filter(Boolean).join('\n'))
    answering.writeBlocks()
  },
}

const NO_BOARD: Texts = {
  'zh-CN': '这里没有「{name}」这个板块。',
  'zh-TW': '這裡沒有「{name}」這個板塊。',
  en: 'There is no sector "{name}" here.',
  ja: '「{name}」というセクターはここにはありません。',
  ko: "여기에는 '{name}' 업종이 없습니다.",
}
/** What stands before the word for a board or its stocks, unless it asks which one. */
const NAMED_BOARD =
  /([\p{Script=Han}]{2,6}?)(?:(?:板块|概念|行业|产业|类股)(?=股|.{0,40}(?:怎么样|如何|走势|表现|表現|涨|跌|强|弱|有哪些|有什么))|股(?=有哪些|有什么|怎么样|如何|走势|表现|表現|[涨跌]))/gu
/** "How are lithium stocks doing?", "which companies are in the liquor industry", "은행주 어때?" */
const NAMED_STOCKS = [
  /(?:^\W*|\b(?:are|is|did|do|have|about|which|list|name|in|of) )(?:(?:the|any|some) )?([a-z-]+(?: [a-z-]+)?) (?:stocks|shares|companies|sector|industry)\b/giu,
  /(?<![\p{Script=Katakana}\p{Script=Han}ー])([\p{Script=Katakana}ー]{2,10}|\p{Script=Han}{2,4})(?:株|セクター|業種)(?=[はがのも]|って)/gu,
  /(?<![\p{L}\d])(\d?\p{Script=Hangul}{2,6}?)(?:주(?=[는은가도]? )| ?(?:업종|관련주))/gu,
]
/** "Which bank stocks" names a board, "the strongest stocks" none. */
const NO_BOARD_NAME =
  /\b(?:which|what|how|many|much|every|each|all|any|some|other|more|most|few|the|an?|this|that|these|those|its?|my|your|our|their|his|whole|top|bottom|leading|lagging|single|one|same|rising|falling|winning|losing|gaining|moving|hot|good|bad|strong|weak|up|down|today|first|next|new|old|chinese|china|hong|kong|hk|us|american|korean|japanese|asian|mainland|individual|similar|growth|value|large|small|cap|and|or|not|is|are|was|in|of|by|for|me|did|do|with|to|on|at|from|has|have|\w+est|best|worst)\b|^(?:어떤|어느|무슨|오늘|이번|지난|주도|급등|급락|상승|하락|관심|테마|대장|종목|꼴찌|日本|中国|米国|香港|大型|小型|中小|個別|保有|主力|上昇|下落|今日|昨日|関連|テーマ|グロース|バリュー)|[는은른진운한된고나]$/iu
/**
 * A single one of these characters anywhere rejects a captured name: "今天哪些" falls at its first
 * one. Boards that the catalogue knows are found by boardsIn and don't depend on this test.
 */
const ASKS_WHICH = /[这那我它哪什相全今昨各所最热强弱大个的和与些领跌涨看下]|比较|比較|资金|資金/
/** "银行、白酒、医药四个板块" and "banks, liquor and pharma sectors", up to the word for a board. */
const LISTED_BOARDS =
  /^(.*?)(?:的?这?[两三四五六七八几\d]个|の\d*)?\s*(?:板块|概念|行业|产业|类股|業種|セクター|업종|섹터|\b(?:sectors|industries)\b)/iu
/** Boards that people call by half of their names. Companies have these in theirs, so they count only beside a word for stocks. */
const SHORT_NAMES: ReadonlyMap<string, string> = new Map([
  ['石油', '煤炭石油'],
  ['煤炭', '煤炭石油'],
  ['地产', '房地产'],
  ['军工', '国防军工'],
  ['医药', '医药生物'],
  ['有色', '有色金属'],
  ['化工', '基础化工'],
  ['稀土', '稀土永磁'],
  ['家电', '家用电器'],
  ['car', '汽车'],
  ['cars', '汽车'],
  ['石炭', '煤炭石油'],
  ['医薬品', '医药生物'],
  ['solar', '光伏'],
  ['rare earth', '稀土永磁'],
  ['제약', '医药生物'],
  ['방산', '国防军工'],
  ['화학', '基础化工'],
  ['로봇', '机器人'],
])
/**
 * The comma takes a following "and" with it, so "banks, liquor, and pharma" splits into three
 * clean names. It also needs a space after it, which keeps "1,000" whole.
 */
const LIST_JOINT = /[、和与跟及と]|,\s+(?:and\s+)?|\s(?:and|or|with|vs\.?)\s|[와과]\s/iu
/**
 * Cuts the words of the question off the first and last items: "How are banks" leaves "banks", and
 * "白酒哪个强" leaves "白酒". It has to keep its g flag, because replaceAll throws without it.
 */
const AROUND_LIST =
  /^(?:.*\b(?:are|is|do|did|of|compare|about|show|me)\b(?: the)?|对比|比较|看看|看一下|看下)\s*|\s*(?:怎么|如何|哪|谁|表现|走势|[涨跌比呢？?]).*$/giu
/**
 * Sorts out scraps of sentences, which splitting a whole question leaves behind. "rare earth"
 * passes with its two words, "what about banks" fails with three, and so does anything with a
 * digit in it.
 */
const BOARD_NAME = /^(?:\p{Script=Han}{2,6}|[\p{L}-]{2,20}(?: [\p{L}-]{2,20})?)$/u

const BOARDS: Texts = {
  'zh-CN': '涨幅居前：{best}；涨幅靠后：{worst} {ref}。',
  'zh-TW': '漲幅居前：{best}；漲幅靠後：{worst} {ref}。',
  en: 'Strongest: {best}. Weakest: {worst} {ref}.',
  ja: '上位は{best}、下位は{worst}です {ref}。',
  ko: '상위는 {best}, 하위는 {worst}입니다 {ref}.',
}

const FLOWS: Texts = {
  'zh-CN': '{date} 净流入最多的是{name}，{amount} {ref}。',
  'zh-TW': '{date} 淨流入最多的是{name}，{amount} {ref}。',
  en: 'On {date}, most money flowed into {name}: {amount} {ref}.',
  ja: '{date}の純流入が最も多かったのは{name}で、{amount}です {ref}。',
  ko: '{date} 순유입이 가장 많은 곳은 {name}: {amount} {ref}.',
}

const BOARD: Texts = {
  'zh-CN': '{name} {change}，在 {total} 个板块中排第 {rank} {ref}。',
  'zh-TW': '{name} {change}，在 {total} 個板塊中排第 {rank} {ref}。',
  en: '{name}: {change}, number {rank} of {total} {ref}.',
  ja: '{name}は{change}で、{total}のうち{rank}位です {ref}。',
  ko: '{name} {change}, {total}개 중 {rank}위입니다 {ref}.',
}

const MEMBERS: Texts = {
  'zh-CN': '{name}共有 {count} 只股票，涨幅居前的是：{list} {ref}。',
  'zh-TW': '{name}共有 {count} 檔股票，漲幅居前的是：{list} {ref}。',
  en: '{name}: {count} stocks, led by {list} {ref}.',
  ja: '{name}は{count}銘柄で、上位は{list}です {ref}。',
  ko: '{name} 종목은 {count}개, 상위는 {list}입니다 {ref}.',
}
/** "Compare banks with semiconductors" names two. */
const MAX_BOARDS = 3
/**
 * Limits only the names in the list. The count told beside it is that of all members.
 */
const NAMED_MEMBERS = 8
/** "银行股有哪些" and "Which bank stocks are there?" ask for the stocks. */
const ASKS_MEMBERS =
  /里面|其中|有哪些|有什么|哪[些只档]|股[里中]|成分股|\b(?:which|what|list|name)\b.*\b(?:stocks|shares|companies)\b|銘柄は|어떤 종목|종목은/i

/**
 * Without one of these words, the ranking is that of the industries.
 */
const CONCEPTS = /概念|concept|theme|テーマ|테마/i

/** "Bank stocks" are those of "Banks". */
export const singularOf = (name: string) => name.replace(/(?<=\w{3})s$/, '')

/** "半导体板块今天涨了吗" asks about the board, and not for those of its shares that rose. */
const ASKS_WHETHER =
  /[涨跌]了?(?:吗|没有?|么)[？?\s]*$|^\W*(?:is|did|has) (?!any)|[上下]が\S*か[？?\s]*$|(?:올랐|내렸|떨어졌)\S*[？?\s]*$/i

export const sectorTopic: Topic = {
  example: {
    'zh-CN': '哪些行业在涨？',
    'zh-TW': '哪些產業在漲？',
    en: 'Which industries gain?',
    ja: '値上がりしている業種は？',
    ko: '어떤 업종이 오르나요?',
  },
  // Tries the narrowest answer first: a search for shares, then the boards that the question
  // names, and only without either the ranking of all boards. Names that lead to no board are
  // reported on the way, before any figures.
  async answerMarket(answering) {
    const { language } = answering.reading
    const market = marketOfChart(answering.reading)
    const { named, missing } = boardsMeant(answering.question, market)
    // Such a question skips the search for shares, which would otherwise come first and could end
    // the answer.
    const isOfBoard = named.length > 0 && ASKS_WHETHER.test(answering.question)
    if (!isOfBoard && (await searchStocks(answering, market))) return
    answering.details.acceptDay(MAINLAND.lastOpenedDay(answering.reading.markets.endMs))
    const kind = CONCEPTS.test(answering.question) ? 'concept' : 'industry'
    // Boards after the third are noted as left out instead of being dropped in silence.
    for (const board of named.slice(MAX_BOARDS)) answering.details.leaveOut(nameIn(board, language))
    for (const name of missing) {
      const written = answering.asWritten(name)
      // Boards have no Japanese and Korean names, so one of them may be meant.
      if (/[^\p{Script=Han}\p{Script=Latin} -]/u.test(name)) answering.details.leaveOut(written)
      else answering.write(`${fillText(NO_BOARD[language], { name: written })}\n`)
    }
    if (named.length > 0) return tellBoards(answering, named.slice(0, MAX_BOARDS))
    const found = await answering.use('read_sector', { kind })
    if (!found) return tellUnreadable(answering)
    // The boards come strongest first. The last three are therefore reversed, so that the weakest
    // one leads its list: of 31 boards, the 31st, 30th and 29th are named in this order.
    const tell = (boards: typeof found.boards) =>
      listText(
        boards.map(({ board, changePct }) => `${nameIn(board, language)} ${changeText(changePct)}`),
        language,
      )
    const { boards, flows, evidenceId } = found
    const told = fillText(BOARDS[language], {
      best: tell(boards.slice(0, NAMED_BOARDS)),
      worst: tell(boards.slice(-NAMED_BOARDS).toReversed()),
      ref: `[${evidenceId}]`,
    })
    // Stays undefined both without flows and with an empty list of them. The line about money is
    // then left out, while the ranking is still told.
    const [most] = flows?.topInflow ?? []
    // Flows carry a date and a source of their own, so the line cites those and not the ones of
    // the ranking.
    const flow =
      flows && most
        ? fillText(FLOWS[language], {
            date: flows.tradeDates[0]!,
            name: most.name,
            amount: moneyText(most.netAmountYi * YI, 'CNY', language),
            ref: `[${flows.id}]`,
          })
        : ''
    const lastDay = tellLastDay(marketOfChart(answering.reading), answering.reading)
    answering.write([told, flow, lastDay].filter(Boolean).join('\n'))
    answering.writeBlocks()
  },
}

/** What a question lists beside boards, or calls one, and what is none. */
function unknownBoardsIn(question: string, market: BoardMarket): string[] {
  // Dates go first, so that their words are not taken for the name of a board.
  const text = withoutDates(question)
  const named = Array.from(text.matchAll(NAMED_BOARD), ([, name]) => name!.replace(/^[和与跟及]/, ''))
  // Without the word for a board, "banks, and why" would name another one: only what stands between two boards counts.
  const places = boardsIn(text, market).flatMap((board) =>
    writtenNamesOf(board).map((name) => text.toLowerCase().indexOf(singularOf(name).toLowerCase())),
  )
  // For "how are banks, liquor and semiconductors", with the first and last known, this is "banks,
  // liquor and ", which leaves liquor to be checked. With a single board both ends are the same
  // place. With none, the start is Infinity and the end 0. Either way the text is empty.
  const between = text.slice(Math.min(...places.filter((place) => place >= 0)), Math.max(0, ...places))
  // The default applies only if no word for a board follows a list. Chinese characters then make
  // the whole text the list; other scripts get only what stands between known boards.
  const [, list = /\p{Script=Han}/u.test(text) ? text : between] = LISTED_BOARDS.exec(text) ?? []
  const items = list.split(LIST_JOINT)
  // One item is no list, so the names caught right before a word for a board are used instead. The
  // last test drops boards that are known, since the caller already has them.
  return (items.length > 1 ? items.map((item) => item.replaceAll(AROUND_LIST, '').trim()) : named).filter(
    (name) => BOARD_NAME.test(name) && !ASKS_WHICH.test(name) && boardsIn(name, market).length === 0,
  )
}

/**
 * Known boards come from the text itself. Each other name gets a second chance through
 * SHORT_NAMES: "医药" leads to 医药生物 and counts as named if the market has that board. What still
 * finds none is returned as missing.
 */
function boardsMeant(question: string, market: BoardMarket): { named: Board[]; missing: string[] } {
  const written = boardsIn(question, market)
  // Where no board is known, the figures of all of them would pass for an answer about the one that was meant.
  const besides = [...unknownBoardsIn(question, market), ...(written.length > 0 ? [] : boardsOfStocks(question))]
  const others = [...new Set(besides)].map((name) => {
    return { name, boards: boardsIn(SHORT_NAMES.get(name) ?? '', market) }
  })
  // The set compares objects: 石油 and 煤炭 both lead to 煤炭石油, which is told once as long as boardsOf
  // hands out the same object for it.
  return {
    named: [...new Set([...written, ...others.flatMap(({ boards }) => boards)])],
    missing: others.filter(({ boards }) => boards.length === 0).map(({ name }) => name),
  }
}

/**
 * Works in lower case, as the keys of SHORT_NAMES are written. "How are Car stocks doing" gives
 * "car", which boardsMeant turns into 汽车, whereas "strongest" is thrown out by its ending.
 */
function boardsOfStocks(question: string): string[] {
  const text = withoutDates(question).toLowerCase()
  const names = [NAMED_BOARD, ...NAMED_STOCKS].flatMap((pattern) =>
    Array.from(text.matchAll(pattern), ([, name]) => name!),
  )
  return [...new Set(names)].filter((name) => !NO_BOARD_NAME.test(name) && !ASKS_WHICH.test(name))
}

/**
 * Reads the boards one after another and writes only once all have come back. If one can't be
 * read, the whole answer says so and no half of a comparison is shown.
 */
async function tellBoards(answering: Answering, named: readonly Board[]): Promise<void> {
  const { language } = answering.reading
  const lines: string[] = []
  for (const { code } of named) {
    const found = await answering.use('read_sector', { board: code })
    if (!found?.board) return tellUnreadable(answering)
    const { board, changePct, members } = found.board
    // The rank is the place in the list of all boards, so the fifth entry, at index 4, is number
    // 5. indexOf looks for the very same object: a copy of the board would come out as rank 0.
    const values = {
      name: nameIn(board, language),
      change: changeText(changePct),
      rank: found.boards.indexOf(found.board) + 1,
      total: found.boards.length,
      ref: `[${found.evidenceId}]`,
    }
    // toSorted works on a copy, so the members in the reading keep their order.
    const strongest = members.toSorted((a, b) => b.changePct - a.changePct).slice(0, NAMED_MEMBERS)
    const list = strongest.map((one) => `${nameIn(one.share, language)} ${changeText(one.changePct)}`)
    lines.push(
      ASKS_MEMBERS.test(answering.question)
        ? fillText(MEMBERS[language], { ...values, count: members.length, list: listText(list, language) })
        : fillText(BOARD[language], values),
    )
  }
  const lastDay = tellLastDay(marketOfChart(answering.reading), answering.reading)
  answering.write([...lines, lastDay].filter(Boolean).join('\n'))
  answering.writeBlocks()
}

/** What people call boards beside their names. */
const SPOKEN_BOARDS: readonly [RegExp, string][] = [
  [/(?<![a-z])ai(?![a-z])(?! etf)/g, '人工智能'],
  [/(?<![a-z])evs?(?![a-z/])/g, '新能源车'],
  [/芯片|\bsemis\b|\bchip(?= (?:stocks|shares|companies|makers|names|sector|industry)\b)|반도체/g, '半导体'],
  [/\bdefence\b/g, '国防军工'],
  [/\bhealthcare\b/g, '医药生物'],
  [/\b(?:coal|oil)(?= (?:stocks|shares|companies|sector|industry)\b)/g, '煤炭石油'],
  [/\bproperty(?= (?:stocks|shares|companies|sector|industry)\b)|不动[产産]|(?<![가-힣])부동산/g, '房地产'],
  [/(?<![가-힣])은행(?=주|업| )/g, '银行'],
  [/自动车|(?<![가-힣])자동차(?=주|업| )/g, '汽车'],
]

/** In lower case and in simplified characters, since Japanese writes some of the names in traditional ones. */
function withBoardNames(question: string): string {
  // The order matters: the patterns of SPOKEN_BOARDS are written in simplified characters and
  // lower case, and would miss "自動車" or "EV" in the text as it was typed.
  const text = simplifiedText(question).toLowerCase()
  // Each pattern needs its g flag for replaceAll. They run from first to last, each on the result
  // of those before it.
  return SPOKEN_BOARDS.reduce((rest, [spoken, name]) => rest.replaceAll(spoken, name), text)
}

/** "银行和半导体哪个强", but no two companies whose names end with them. */
export function comparesBoards(question: string, market: BoardMarket, catalogue: Catalogue): boolean {
  const text = withBoardNames(question)
  const stands = (board: Board) =>
    writtenNamesOf(board).some((name) => {
      // Only the first place where a name occurs is looked at. Chinese characters are letters too,
      // so 银行 straight after another character fails, unless that is one of the joining words in
      // the pattern, such as 和 or 跟.
      const start = text.indexOf(singularOf(name).toLowerCase())
      return start >= 0 && (start === 0 || /[^\p{L}]|[和跟与比较对下]/u.test(text[start - 1]!))
    })
  // Names that also find something in the catalogue don't count as unlisted boards, since they may
  // mean a company.
  const boards = boardsIn(question, market)
  // "银行和白酒哪个强" means a board by 白酒, though there is none.
  const unlisted = unknownBoardsIn(question, market).filter((name) => {
    return namesInQuestion(name, catalogue).names.length === 0
  })
  // With 银行 known and 白酒 unlisted, the sum is 2 and the question is a comparison.
  return boards.length > 0 && boards.length + unlisted.length > 1 && boards.every(stands)
}

/** "How did Automobiles do today?" names the board as lists do, and "招商银行怎么样" the company alone. */
export function namesOnlyBoard(question: string, market: BoardMarket, catalogue: Catalogue): boolean {
  const board = boardIn(question, market)
  // The question and the name of the board go through the same reduction, so they can be compared
  // as plain texts. What namesInQuestion leaves over is kept, and any further word in it makes the
  // two differ.
  const namedIn = (text: string) => {
    const { names, rest } = namesInQuestion(text, catalogue)
    return [...names, rest].join(' ').trim().toLowerCase()
  }
  // Both spellings are tried: the question as typed, and the one where a spoken word such as 芯片
  // has become 半导体.
  const named = board && [question, withBoardNames(question)].map(namedIn)
  // A name that lookUp finds in the catalogue doesn't count, as it could mean what was found
  // there.
  return (
    !!named &&
    writtenNamesOf(board).some((name) => named.includes(namedIn(name)) && lookUp(catalogue, name).length === 0)
  )
}

export function withoutBoards(text: string, market: BoardMarket): string {
  // Names are cut to the singular and the pattern allows an s after them, so "bank" and "banks"
  // both go. A space takes their place and keeps the words around them apart.
  const names = boardsIn(text, market).flatMap((board) => writtenNamesOf(board).map(singularOf))
  return names.reduce((rest, name) => rest.replaceAll(new RegExp(`${name}s?`, 'gi'), ' '), text)
}

/**
 * With several boards named, this is the one with the longest Chinese name, and not the one that
 * comes first in the question.
 */
export function boardIn(question: string, market: BoardMarket): Board | undefined {
  return boardsIn(question, market)[0]
}

/** The longest name comes first, and one that only stands within another doesn't count. */
function boardsIn(question: string, market: BoardMarket): Board[] {
  // Changed by the filter below while it runs. Each board blanks its names out of the text, so a
  // shorter name within a longer one is gone by its turn. This works only with the sort before the
  // filter.
  let text = withBoardNames(question)
  return boardsOf(market)
    .toSorted((a, b) => b.names.zh.length - a.names.zh.length)
    .filter((board) => {
      const names = writtenNamesOf(board).map((name) => singularOf(name).toLowerCase())
      const isNamed = names.some((name) => text.includes(name))
      // Blanks become spaces, because closing the gap could join the characters on both sides into
      // another name.
      text = names.reduce((rest, name) => rest.replaceAll(name, ' '), text)
      return isNamed
    })
}

const LIMITS = {
  up: {
    'zh-CN': '{date} 有 {count} 只 A股涨停，最长连板 {streak} 天 {ref}。',
    'zh-TW': '{date} 有 {count} 檔 A股漲停，最長連板 {streak} 天 {ref}。',
    en: 'A-shares that closed at the upper limit on {date}: {count}. Longest run in days: {streak} {ref}.',
    ja: '{date}のA株のストップ高は{count}銘柄、最長の連続日数は{streak}日です {ref}。',
    ko: '{date} A주 상한가는 {count}개, 가장 긴 연속 일수는 {streak}일입니다 {ref}.',
  },
  down: {
    'zh-CN': '{date} 有 {count} 只 A股跌停 {ref}。',
    'zh-TW': '{date} 有 {count} 檔 A股跌停 {ref}。',
    en: 'A-shares that closed at the lower limit on {date}: {count} {ref}.',
    ja: '{date}のA株のストップ安は{count}銘柄です {ref}。',
    ko: '{date} A주 하한가는 {count}개입니다 {ref}.',
  },
} satisfies Record<string, Texts>

const LIMITS_NOW = {
  up: {
    'zh-CN': '目前有 {count} 只 A股涨停 {ref}。',
    'zh-TW': '目前有 {count} 檔 A股漲停 {ref}。',
    en: 'A-shares at the upper limit now: {count} {ref}.',
    ja: '現在ストップ高のA株は{count}銘柄です {ref}。',
    ko: '현재 상한가인 A주는 {count}개입니다 {ref}.',
  },
  down: {
    'zh-CN': '目前有 {count} 只 A股跌停 {ref}。',
    'zh-TW': '目前有 {count} 檔 A股跌停 {ref}。',
    en: 'A-shares at the lower limit now: {count} {ref}.',
    ja: '現在ストップ安のA株は{count}銘柄です {ref}。',
    ko: '현재 하한가인 A주는 {count}개입니다 {ref}.',
  },
} satisfies Record<string, Texts>

/**
 * The keys are also the fields that limitTopic reads from the pool, so they have to keep the same
 * names.
 */
const PRICIEST = {
  highest: {
    'zh-CN': '其中价格最高的是{name}，{price}。',
    'zh-TW': '其中價格最高的是{name}，{price}。',
    en: 'The highest price among them: {name}, {price}.',
    ja: 'そのうち最も高い株価は{name}の{price}です。',
    ko: '그중 가장 높은 가격: {name}, {price}.',
  },
  lowest: {
    'zh-CN': '其中价格最低的是{name}，{price}。',
    'zh-TW': '其中價格最低的是{name}，{price}。',
    en: 'The lowest price among them: {name}, {price}.',
    ja: 'そのうち最も低い株価は{name}の{price}です。',
    ko: '그중 가장 낮은 가격: {name}, {price}.',
  },
} satisfies Record<string, Texts>
/**
 * The first match wins: a question for both the highest and the lowest price gets the highest.
 */
const ASKED_PRICES: [RegExp, keyof typeof PRICIEST][] = [
  [/价.{0,2}最[高大]|最贵|\b(?:highest|most expensive)\b/i, 'highest'],
  [/价.{0,2}最[低小]|最便宜|\b(?:lowest|cheapest)\b/i, 'lowest'],
]

/**
 * Any question without these words is taken to be about the upper limit, and one that names both
 * limits is about the lower.
 */
const DOWN = /跌停|limit.?down|ストップ安|하한가/i

export const limitTopic: Topic = {
  suits: toMainland,
  example: {
    'zh-CN': '今天哪些股票涨停？',
    'zh-TW': '今天哪些股票漲停？',
    en: 'Which stocks are limit up?',
    ja: 'ストップ高の銘柄は？',
    ko: '상한가 종목은 무엇인가요?',
  },
  // Tells the list of the newest day it can get, always with its date. If today was asked for and
  // the list is older, a line with the present number goes before it, or a note that today is
  // missing.
  async answerMarket(answering) {
    const { language } = answering.reading
    if (await searchStocks(answering, 'CN')) return
    const side = DOWN.test(answering.question) ? 'down' : 'up'
    const { details } = answering
    // On a day without trading there is nothing newer to miss, so "today" is then answered by the
    // last list alone.
    const asksToday = details.asksToday && MAINLAND.isTradingDay(answering.reading.markets.catalogue.day)
    const date = details.takePastDay({ schedule: MAINLAND })
    const pool = await answering.use('read_limit_pool', { side, date })
    if (!pool) return tellUnreadable(answering)
    // The list comes out after the close. Until then, only their number is known.
    if (asksToday && pool.day < answering.reading.markets.catalogue.day) {
      const breadth = await answering.use('read_market_overview', { market: 'CN' })
      // Zero is a real answer, so the test below asks for null and undefined and not for a falsy
      // value.
      const count = breadth?.[side === 'up' ? 'limitUp' : 'limitDown']
      if (breadth && count !== null && count !== undefined) {
        const ref = `[${breadth.evidenceId}]`
        answering.write(`${fillText(LIMITS_NOW[side][language], { count, ref })}\n`)
      } else details.missToday(pool.day)
    }
    const [, end] = ASKED_PRICES.find(([words]) => words.test(answering.question)) ?? []
    // Stays empty if no price was asked for or the pool has no such share. The second sentence is
    // then left out.
    const told = end && pool[end]
    answering.write(
      joinSentences(
        [
          fillText(LIMITS[side][language], {
            date: dateKeyOfDay(pool.day),
            count: pool.count,
            streak: pool.longestStreak,
            ref: `[${pool.evidenceId}]`,
          }),
          told
            ? fillText(PRICIEST[end][language], {
                name: nameIn(told.instrument, language),
                price: priceText(told.instrument, told.close),
              })
            : '',
        ],
        language,
      ),
    )
    answering.writeBlocks()
  },
}

const BRIEF: Texts = {
  'zh-CN': '{date} {session}简报：{summary}{ref}',
  'zh-TW': '{date} {session}簡報：{summary}{ref}',
  en: 'The brief of {date}, {session}: {summary} {ref}',
  ja: '{date} {session}のブリーフ：{summary}{ref}',
  ko: '{date} {session} 브리핑: {summary} {ref}',
}

/** With a question from the daily brief goes which one it is about. */
export const briefTopic: Topic = {
  suits: toMainlandWith('daily-brief'),
  example: {
    'zh-CN': '今天的市场简报说了什么？',
    'zh-TW': '今天的市場簡報說了什麼？',
    en: 'What does the daily brief say?',
    ja: '今日のブリーフの内容は？',
    ko: '오늘 브리핑 내용은 무엇인가요?',
  },
  // The brief that the question was opened from decides the date and session. Otherwise the day
  // comes from the question, and no session is passed on.
  async answerMarket(answering) {
    const { language, request } = answering.reading
    const { kind, date, session } = fieldsOf(request.entry?.data)
    const day = answering.details.takePastDay({ schedule: MAINLAND })
    // The entry comes with the request, so its fields are checked first: a session that is not in
    // BRIEF_SESSIONS is passed on as undefined.
    const asked =
      kind === 'daily_brief'
        ? { date: normalizeEntryDate(date), session: isOneOf(session, BRIEF_SESSIONS) ? session : undefined }
        : { date: day }
    const brief = await answering.use('read_daily_brief', asked)
    if (!brief) return tellUnreadable(answering)
    // Date and session are those of the brief that was found, which need not be the ones asked
    // for.
    answering.say(BRIEF, {
      date: brief.briefDate,
      session: BRIEF_SESSION_NAMES[brief.session][language],
      summary: brief.summary,
      ref: `[${brief.evidenceId}]`,
    })
  },
}
