// Questions about a whole market: its breadth, its boards, and the shares at their price limits.
import type { Board, BoardMarket } from '#local-services/market/catalogue/boards.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  INDICES,
  marketOfChart,
  MAX_NAMED_SHARES,
} from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { changeText, listText, moneyText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { BRIEF_SESSION_NAMES } from '#local-services/operations/briefs/drawMarketMap.ts'
import { normalizeEntryDate } from '#packages/core/agent/entryChecks.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { BRIEF_SESSIONS } from '#packages/core/wire/dailyBriefs.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { boardsMeant } from '#local-services/operations/agent/answerer/question/names/boardsInQuestion.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { marketNamedIn } from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import { searchStocks } from './searchStocks.ts'
import { toMainland, toMainlandWith } from '#local-services/operations/agent/answerer/suits.ts'
import { takeBars, tellBars } from '#local-services/operations/agent/answerer/instrument/tellBars.ts'
import { joinSentences, tellMove, tellRange } from '#local-services/operations/agent/answerer/instrument/tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { countAskedIn } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * Answers questions about a market as a whole: its breadth, its sectors, the shares at their price
 * limits and the daily brief. Each topic settles which day or market is meant, reads the figures
 * through answering.use, and fills a sentence in the reader's language that carries the evidence
 * id in square brackets. A reading that comes back empty ends in tellUnreadable. Sector and limit
 * questions may be handed to searchStocks first, and when that has answered, nothing more is
 * written. The regular expressions decide between the wordings, so a change to one of them moves
 * questions from one answer to another.
 */
const NAMED_BOARDS = 3
/**
 * The flows give their amounts in yi, while moneyText is handed the full amount. With a wan of
 * 10,000, a net inflow of 2.5 yi becomes 250,000,000 before it is worded.
 */
const YI = WAN * WAN

/**
 * Both wordings get the same figures. The plain one has no places for the limit counts, so it
 * serves where one of them is unknown.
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

/**
 * The keys are the same as those of SIDES, so that tellShares can look up the sentence and the
 * words of the question with one kind.
 */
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

const CURRENCIES: Record<BoardMarket, string> = { CN: 'CNY', HK: 'HKD', US: 'USD' }

/** These ask for shares, and not for the market as a whole. */
const LEADERS_ASKED =
  /[涨跌](?:幅|得?最)|领[涨跌]|家数|多少[只家档]|\b(?:how many|gainers|losers|most|best|worst|biggest|breadth)\b|値上がり|値下がり|상승률|하락률/i

/**
 * Which end of the ranking the question names. A question that matches both, such as one with 涨跌,
 * counts as naming neither end in particular.
 */
const SIDES = {
  gainers: /涨|最[强強好]|\b(?:gainers|gained|rose|up|best|strongest)\b|値上がり|上昇|상승/i,
  losers: /跌|最[弱差]|\b(?:losers|lost|fell|down|worst|weakest)\b|値下がり|下落|하락/i,
}

/** On a Saturday, or in the morning after New York has closed, the newest figures would pass for those of today. */
function tellLastDay(market: BoardMarket, { markets, language }: Reading): string {
  // A market has its schedule through its index. If the catalogue lacks the index, there is no day
  // to tell, and the empty text is dropped by the callers.
  const index = markets.catalogue.findBySymbol(INDICES[market])
  if (!index) return ''
  const { schedule } = index
  const last = schedule.lastOpenedDay(markets.endMs)
  // Today is taken in Beijing for each market. New York trades past midnight there, so the last
  // opened day can differ from today while the session still runs. That is why restingSince is
  // asked as well: where it has nothing to give, the sentence stays away.
  const isToday = last === zonedDay(markets.endMs, BEIJING_TIME_ZONE)
  return isToday || schedule.restingSince(markets.endMs) === undefined
    ? ''
    : fillText(AT_CLOSE[language], { date: dateKeyOfDay(last) })
}

/** Nothing here ranks or counts them. */
const COINS =
  /\b(?:alt)?coins?\b|(?<=哪[个只种])币|\bcrypto(?:currenc(?:y|ies)|s)?\b|加密货币|数字货币|仮想通貨|暗号資産|코인|암호화폐/i

export const overviewTopic: Topic = {
  example: {
    'zh-CN': '今天大盘怎么样？',
    'zh-TW': '今天大盤怎麼樣？',
    en: 'How is the market today?',
    ja: '今日の市場全体はどうですか？',
    ko: '오늘 증시는 어때요?',
  },
  // Goes one of two ways: days that are over are told from the bars of the index, everything else
  // from the newest breadth. The second way collects its sentences first and writes them in one
  // go, so that a failed reading leaves no half answer behind.
  async answerMarket(answering) {
    const { details, question, reading } = answering
    const { language, markets } = reading
    // A market that the question names goes before that of the chart.
    const market = marketNamedIn(question) ?? marketOfChart(reading)
    const index = markets.catalogue.findBySymbol(INDICES[market])
    // Only the newest breadth is known. What is over, the index tells.
    if (index && !LEADERS_ASKED.test(question) && details.daysOf(index)?.areOver) {
      await tellBars(answering, takeBars(answering, index.instrumentId), [tellMove, tellRange])
      return
    }
    // The breadth belongs to the day that opened last, so this is the day that details is told of.
    // Without an index there is no schedule to ask.
    if (index) details.acceptDay(index.schedule.lastOpenedDay(markets.endMs))
    // The words for coins are reported as left out, and the market is still answered. When nothing
    // matches, exec gives null, and the empty array keeps the destructuring from failing.
    const [coins] = COINS.exec(question) ?? []
    if (coins) details.leaveOut(coins)
    const leaders = countAskedIn(question)
    // The number asked for is capped at MAX_NAMED_SHARES. Without a number, or with zero, the key
    // is left out altogether instead of being passed as undefined.
    const breadth = await answering.use('read_market_overview', {
      market,
      ...(leaders && { leaders: Math.min(leaders, MAX_NAMED_SHARES) }),
    })
    if (!breadth) return tellUnreadable(answering)
    const { up, down, limitUp, limitDown, turnover, gainers, losers, evidenceId } = breadth
    // One missing count is enough for the plain wording, because the longer one names both.
    const template = limitUp === null || limitDown === null ? BREADTH.plain : BREADTH.withLimits
    // The zeros never reach the reader: they stand in for a missing count, and then the plain
    // wording is used, which has no place for them.
    const figures = { up, down, limitUp: limitUp ?? 0, limitDown: limitDown ?? 0 }
    const ref = `[${evidenceId}]`
    // "Top 10 gainers" asks for ten lines, and not for twenty.
    const isOneSided = leaders !== undefined && SIDES.gainers.test(question) !== SIDES.losers.test(question)
    // Gives an empty text for an empty list, and for the side that a one-sided question didn't
    // name. "Top 10 gainers" has a number and matches gainers alone, so the losers are dropped.
    // "Gainers and losers" matches both, so both lists stay.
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
    // The move of the index opens the answer when the market itself is meant. For questions about
    // shares it would stand in front of what was asked.
    const move =
      index && !LEADERS_ASKED.test(question)
        ? fillText(INDEX[language], { name: nameIn(index, language), change: changeText(breadth.indexChangePct), ref })
        : ''
    const lines = [
      move,
      told,
      tellShares('gainers', gainers),
      tellShares('losers', losers),
      tellLastDay(market, reading),
    ]
    // Parts that don't apply are empty texts. Filtering them out before joining keeps blank lines
    // out of the answer.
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

/**
 * The count is that of all members, while the list names no more than NAMED_MEMBERS of them.
 */
const MEMBERS: Texts = {
  'zh-CN': '{name}共有 {count} 只股票，涨幅居前的是：{list} {ref}。',
  'zh-TW': '{name}共有 {count} 檔股票，漲幅居前的是：{list} {ref}。',
  en: '{name}: {count} stocks, led by {list} {ref}.',
  ja: '{name}は{count}銘柄で、上位は{list}です {ref}。',
  ko: '{name} 종목은 {count}개, 상위는 {list}입니다 {ref}.',
}
/** "Compare banks with semiconductors" names two. */
const MAX_BOARDS = 3
const NAMED_MEMBERS = 8
/** "银行股有哪些" and "Which bank stocks are there?" ask for the stocks. */
const ASKS_MEMBERS =
  /里面|其中|有哪些|有什么|哪[些只档]|股[里中]|成分股|\b(?:which|what|list|name)\b.*\b(?:stocks|shares|companies)\b|銘柄は|어떤 종목|종목은/i

/**
 * Without one of these words, the boards that are ranked are the industries.
 */
const CONCEPTS = /概念|concept|theme|テーマ|테마/i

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
  // Tries three answers in turn: a search for stocks, the boards that the question names, and the
  // ranking of all boards of one kind. Each of the first two ends the method when it applies.
  async answerMarket(answering) {
    const { language } = answering.reading
    const market = marketOfChart(answering.reading)
    const { named, missing } = boardsMeant(answering.question, market)
    // A question whether a named board rose has to skip the search for stocks, which would
    // otherwise get the first chance at it. Both parts are needed: without a named board, the same
    // ending may well be about shares.
    const isOfBoard = named.length > 0 && ASKS_WHETHER.test(answering.question)
    // When this returns true the answer has been given, so the method must stop here, before it
    // reports anything as left out.
    if (!isOfBoard && (await searchStocks(answering, market))) return
    answering.details.acceptDay(MAINLAND.lastOpenedDay(answering.reading.markets.endMs))
    const kind = CONCEPTS.test(answering.question) ? 'concept' : 'industry'
    // Boards beyond the first MAX_BOARDS are reported instead of vanishing. With five named, the
    // fourth and the fifth are left out by name.
    for (const board of named.slice(MAX_BOARDS)) answering.details.leaveOut(nameIn(board, language))
    // A name of Han or Latin letters, spaces and hyphens is told to be no sector here. Any other
    // character, such as kana, Hangul or a digit, makes it merely left out. asWritten provides the
    // form that the reader is shown.
    for (const name of missing) {
      const written = answering.asWritten(name)
      // Boards have no Japanese and Korean names, so one of them may be meant.
      if (/[^\p{Script=Han}\p{Script=Latin} -]/u.test(name)) answering.details.leaveOut(written)
      else answering.write(`${fillText(NO_BOARD[language], { name: written })}\n`)
    }
    // Comes after the loop, so that a question with one known and one unknown name gets both the
    // note and the figures. If no name was known, the general ranking follows the note.
    if (named.length > 0) return tellBoards(answering, named.slice(0, MAX_BOARDS))
    const found = await answering.use('read_sector', { kind })
    if (!found) return tellUnreadable(answering)
    const tell = (boards: typeof found.boards) =>
      listText(
        boards.map(({ board, changePct }) => `${nameIn(board, language)} ${changeText(changePct)}`),
        language,
      )
    const { boards, flows, evidenceId } = found
    // The boards are read as running from strongest to weakest. The last three are turned round so
    // that the weakest comes first: of 90 boards, the lists hold places 1, 2, 3 and 90, 89, 88.
    // With fewer than six boards, one can stand in both lists.
    const told = fillText(BOARDS[language], {
      best: tell(boards.slice(0, NAMED_BOARDS)),
      worst: tell(boards.slice(-NAMED_BOARDS).toReversed()),
      ref: `[${evidenceId}]`,
    })
    // Flows may be missing altogether, or have nobody at the top. In both cases most is undefined
    // and the sentence is left out.
    const [most] = flows?.topInflow ?? []
    // The flows are evidence of their own, with their own id and date, so neither may be taken
    // from the ranking. The first of tradeDates is relied on to exist whenever there is an inflow
    // to name.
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

/**
 * Reads the boards one after another and writes once at the end. If one of them can't be read, the
 * lines gathered so far are given up and the whole answer is tellUnreadable.
 */
async function tellBoards(answering: Answering, named: readonly Board[]): Promise<void> {
  const { language } = answering.reading
  const lines: string[] = []
  for (const { code } of named) {
    const found = await answering.use('read_sector', { board: code })
    if (!found?.board) return tellUnreadable(answering)
    const { board, changePct, members } = found.board
    // The rank rests on found.board being the very object that stands in found.boards, since
    // indexOf compares by identity. A copy would give -1, and so rank 0. The first place gives 0
    // and is told as 1.
    const values = {
      name: nameIn(board, language),
      change: changeText(changePct),
      rank: found.boards.indexOf(found.board) + 1,
      total: found.boards.length,
      ref: `[${found.evidenceId}]`,
    }
    // toSorted works on a copy, so the members of the reading keep their order.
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

/**
 * Only the upper side tells the longest run. The streak is passed for both, and the other wording
 * has no place for it.
 */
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

/**
 * These have no date, because the count comes from the current breadth and not from a day's list.
 */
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
 * The first pair that matches decides, so a question that has both the highest and the lowest
 * price is told the highest.
 */
const ASKED_PRICES: [RegExp, keyof typeof PRICIEST][] = [
  [/价.{0,2}最[高大]|最贵|\b(?:highest|most expensive)\b/i, 'highest'],
  [/价.{0,2}最[低小]|最便宜|\b(?:lowest|cheapest)\b/i, 'lowest'],
]

/**
 * 涨跌停 and "limit up and down" match this as well as DOWN, so both sides are told. "Limit down"
 * matches DOWN alone.
 */
const UP = /涨跌?停|limit.?up|ストップ高|상한가/i
const DOWN = /跌停|limit.?(?:up (?:and|or) )?down|ストップ安|하한가/i

export const limitTopic: Topic = {
  suits: toMainland,
  example: {
    'zh-CN': '今天哪些股票涨停？',
    'zh-TW': '今天哪些股票漲停？',
    en: 'Which stocks are limit up?',
    ja: 'ストップ高の銘柄は？',
    ko: '상한가 종목은 무엇인가요?',
  },
  // Tells the upper side unless the lower one alone is asked for. A question that names neither
  // side therefore gets the upper one.
  async answerMarket(answering) {
    if (await searchStocks(answering, 'CN')) return
    const { details, question } = answering
    // On a day without trading there is no list of today to wait for, so asking for today then
    // changes nothing.
    const asksToday = details.asksToday && MAINLAND.isTradingDay(answering.reading.markets.catalogue.day)
    // Taken once and passed to both calls, so that the two sides tell of the same day.
    const date = details.takePastDay({ schedule: MAINLAND })
    const isDown = DOWN.test(question)
    // The calls are awaited one after the other because both write to the same answer, each in a
    // paragraph of its own.
    if (!isDown || UP.test(question)) await tellLimits(answering, { side: 'up', date, asksToday })
    if (isDown) await tellLimits(answering, { side: 'down', date, asksToday })
  },
}

async function tellLimits(
  answering: Answering,
  { side, date, asksToday }: { side: 'up' | 'down'; date: string | undefined; asksToday: boolean },
): Promise<void> {
  const { details, reading } = answering
  const { language } = reading
  answering.startParagraph()
  const pool = await answering.use('read_limit_pool', { side, date })
  if (!pool) return tellUnreadable(answering)
  // The list comes out after the close. Until then, only their number is known.
  if (asksToday && pool.day < answering.reading.markets.catalogue.day) {
    // If today was asked for and the newest list is older, the present count goes first and the
    // older list still follows with its date. Without a count, details is told which day the
    // answer falls back to.
    const breadth = await answering.use('read_market_overview', { market: 'CN' })
    const count = breadth?.[side === 'up' ? 'limitUp' : 'limitDown']
    if (breadth && count !== null && count !== undefined) {
      const ref = `[${breadth.evidenceId}]`
      answering.write(`${fillText(LIMITS_NOW[side][language], { count, ref })}\n`)
    } else details.missToday(pool.day)
  }
  // The pattern is skipped and the key is kept. If no pair matches, end stays undefined and the
  // sentence about the price is left out, as it is when the pool has no such share.
  const [, end] = ASKED_PRICES.find(([words]) => words.test(answering.question)) ?? []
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
    'zh-CN': '今天的每日简报说了什么？',
    'zh-TW': '今天的每日簡報說了什麼？',
    en: 'What does the daily brief say?',
    ja: '今日のブリーフの内容は？',
    ko: '오늘 브리핑 내용은 무엇인가요?',
  },
  async answerMarket(answering) {
    const { language, request } = answering.reading
    // What comes with the entry isn't typed, so its fields are checked before use: the date is
    // normalized, and a session that isn't in BRIEF_SESSIONS is dropped.
    const { kind, date, session } = fieldsOf(request.entry?.data)
    const day = answering.details.takePastDay({ schedule: MAINLAND })
    // An entry from a daily brief decides by its own date and session, even if the question names
    // a day. Otherwise the day in the question is used, and no session is asked for.
    const asked =
      kind === 'daily_brief'
        ? { date: normalizeEntryDate(date), session: isOneOf(session, BRIEF_SESSIONS) ? session : undefined }
        : { date: day }
    const brief = await answering.use('read_daily_brief', asked)
    if (!brief) return tellUnreadable(answering)
    // Date and session are those of the brief that was found, since the request may have left
    // either of them open.
    answering.say(BRIEF, {
      date: brief.briefDate,
      session: BRIEF_SESSION_NAMES[brief.session][language],
      summary: brief.summary,
      ref: `[${brief.evidenceId}]`,
    })
  },
}
