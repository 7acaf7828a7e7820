// Questions about what is published of an instrument: its news, announcements, orders, and who trades it.
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { branchIn } from '#local-services/operations/agent/tools/market/readDragonSeat.ts'
import { HISTORY_DAYS, seatText } from '#local-services/operations/agent/tools/market/readDragonTiger.ts'
import {
  listText,
  nameIn,
  percentText,
  priceText,
  volumeText,
} from '#local-services/operations/agent/wording/figures.ts'
import { adjustmentOfPrices } from '#local-services/operations/agent/tools/readQuotes.ts'
import type { NewsReading } from '#local-services/operations/agent/tools/market/readNews.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude, WAN } from '#packages/core/numbers/magnitudes.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { boardIn, singularOf } from '#local-services/operations/agent/answerer/question/names/boardsInQuestion.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import {
  toAShares,
  toCompanies,
  toMainlandWith,
  toTraded,
  withHistory,
} from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { WHY } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * Answers questions about what is published of an instrument or of the market: news, filings, the
 * Dragon-Tiger list, holding costs and the order book. A topic first decides whether the
 * instrument or the whole market is meant, then reads through answering.use and fills a sentence
 * in the reader's language with the evidence id. The news and the filings share tellNews, which
 * chooses between the wordings. Questions about the Dragon-Tiger list can pass from the stock to
 * the market or to a single seat. The functions for the market take the days from details
 * themselves, so the choice is made before a topic takes them.
 */
const MAX_SEATS = 2
/**
 * Limits the deals that are named. The count in the sentence is still that of all deals.
 */
const MAX_DEALS = 3

/** These ask about all instruments, also beside the chart of one. */
const WHOLE_MARKET =
  /\b(?:market|who|which|today|yesterday)\b|市场|市場|大盘|哪些|买了什么|谁|誰|今天|今日|昨天|昨日|どの|증시|시장|어떤|오늘/i

/**
 * The 14 days are part of the text and not a figure filled in, so they have to agree with the span
 * that the reading covers by default. Questions with dates don't get these sentences, because
 * tellNews then turns to NEWS_OF.
 */
const NEWS = {
  some: {
    'zh-CN': '最近 {count} 条资讯，最新一条是「{title}」{ref}。',
    'zh-TW': '最近 {count} 則新聞，最新一則是「{title}」{ref}。',
    en: 'The latest of {count} recent items: "{title}" {ref}.',
    ja: '最近のニュース{count}件のうち、最新は「{title}」です {ref}。',
    ko: "최근 뉴스 {count}건 중 최신: '{title}' {ref}.",
  },
  none: {
    'zh-CN': '最近 14 天没有关于{name}的资讯 {ref}。',
    'zh-TW': '最近 14 天沒有關於{name}的新聞 {ref}。',
    en: 'There has been no news about {name} in the last 14 days {ref}.',
    ja: '直近14日間に{name}のニュースはありません {ref}。',
    ko: '최근 14일 동안 {name} 관련 뉴스가 없습니다 {ref}.',
  },
} satisfies Record<string, Texts>

/** Of certain days, of a board or of the world. */
const NEWS_OF = {
  some: {
    'zh-CN': '{scope} 的最新资讯：「{title}」{ref}。',
    'zh-TW': '{scope} 的最新新聞：「{title}」{ref}。',
    en: 'The latest news ({scope}): "{title}" {ref}.',
    ja: '最新のニュース（{scope}）：「{title}」{ref}。',
    ko: "최신 뉴스({scope}): '{title}' {ref}.",
  },
  none: {
    'zh-CN': '{scope} 没有资讯 {ref}。',
    'zh-TW': '{scope} 沒有新聞 {ref}。',
    en: 'There is no news ({scope}) {ref}.',
    ja: 'ニュースはありません（{scope}）{ref}。',
    ko: '뉴스가 없습니다({scope}) {ref}.',
  },
} satisfies Record<string, Texts>

/** Of the foreign markets, too. The news keep them together. */
const WHOLE_WORLD =
  /\b(?:global|international|overseas|world)\b|\b(?:US|U\.S\.|American) (?:stocks?|shares?|markets?|equities)\b|全球|国际|海外|世界|美股|港股|글로벌|해외|국제|米国株|미국 ?(?:증시|주식)/i
const GLOBAL_MARKETS: Texts = {
  'zh-CN': '全球市场',
  'zh-TW': '全球市場',
  en: 'global markets',
  ja: '世界の市場',
  ko: '글로벌 시장',
}

const ANNOUNCEMENTS = {
  some: {
    'zh-CN': '最近 14 天有 {count} 条公告，最新一条是「{title}」{ref}。',
    'zh-TW': '最近 14 天有 {count} 則公告，最新一則是「{title}」{ref}。',
    en: 'Filings of the last 14 days: {count}. The latest: "{title}" {ref}.',
    ja: '直近14日間の適時開示は{count}件、最新は「{title}」です {ref}。',
    ko: "최근 14일 공시 {count}건 중 최신: '{title}' {ref}.",
  },
  none: {
    'zh-CN': '最近 14 天没有公告 {ref}。',
    'zh-TW': '最近 14 天沒有公告 {ref}。',
    en: 'There were no filings in the last 14 days {ref}.',
    ja: '直近14日間に適時開示はありません {ref}。',
    ko: '최근 14일 동안 공시가 없습니다 {ref}.',
  },
} satisfies Record<string, Texts>

/**
 * Offered as the next question when an instrument has no news.
 */
const MARKET_NEWS: Texts = {
  'zh-CN': '市场有什么资讯？',
  'zh-TW': '市場有什麼資訊？',
  en: 'What is the market news?',
  ja: '市場のニュースは？',
  ko: '시장 뉴스는 무엇인가요?',
}

export const announcementsTopic: Topic = {
  suits: toAShares,
  example: {
    'zh-CN': '最近有什么公告？',
    'zh-TW': '最近有什麼公告？',
    en: 'Are there new announcements?',
    ja: '最近の適時開示はありますか？',
    ko: '최근 공시가 있나요?',
  },
  async answer(answering, instrumentId) {
    const found = await answering.use('read_announcements', { instrumentId })
    // Neither an instrument nor a scope is passed: the sentences about filings have no place for a
    // name, and without a scope tellNews keeps to this wording.
    tellNews(answering, found, ANNOUNCEMENTS)
  },
}

export const newsTopic = {
  suits: toCompanies,
  example: {
    'zh-CN': '最近有什么新闻？',
    'zh-TW': '最近有什麼新聞？',
    en: 'What is the latest news?',
    ja: '最新のニュースは？',
    ko: '최근 뉴스는 무엇인가요?',
  },
  /** "News about banks" is about the industry, unless the question has the whole name of a bank. */
  async titles(reading: Reading) {
    const question = readableQuestion(reading.request.question, reading.language)
    // Keeps the matched words as an array of one, or gives an empty array when the question has
    // none of them.
    const markets = WHOLE_WORLD.exec(question)?.slice(0, 1) ?? []
    const board = boardIn(question, marketOfChart(reading))
    if (!board) return markets
    const { names } = namesInQuestion(question, reading.markets.catalogue)
    // A board is looked for under each of its written names and under the singular of each, since
    // a question may use either.
    const titles = writtenNamesOf(board).flatMap((name) => [name, singularOf(name)])
    // A name that contains a title and is longer means a company, so the titles are withdrawn.
    // With the titles "Banks" and "Bank", the name "Bank of China" gives an empty array. A name
    // that equals a title doesn't count, or the board's own name would rule it out.
    return names.some((name) => titles.some((title) => name !== title && name.includes(title))) ? [] : titles
  },
  async answer(answering: Answering, instrumentId: string | undefined) {
    const { details, question, reading } = answering
    // Without an id the question named no instrument, so it may be about the market, a board or
    // the chart. A named instrument skips this and always gets its own news.
    if (instrumentId === undefined) {
      const isAboutMarket = WHOLE_MARKET.test(question) || WHOLE_WORLD.test(question)
      // "Why did it fall this year?" is about the chart, and "any news yesterday?" about the market.
      const isOfDays = details.asksDates && !WHY.test(question)
      // Has to come before takeDates below, because tellMarketNews takes the dates itself.
      if (isAboutMarket || isOfDays || boardIn(question, marketOfChart(reading))) return tellMarketNews(answering)
    }
    // Without dates this is undefined. Spreading it into the request then adds nothing, and
    // tellNews gets no scope and says "recent".
    const dates = details.takeDates()
    const found = await answering.use('read_news_evidence', { instrumentId, ...dates })
    tellNews(answering, found, NEWS, { instrumentId, scope: dates && datesText(dates) })
    // Asked only of a reading that succeeded and was empty. After a failed one the comparison is
    // with undefined, and no other question is offered.
    if (found?.items.length === 0) answering.followUps = [MARKET_NEWS[reading.language]]
  },
  answerMarket: tellMarketNews,
} satisfies Topic

/**
 * Narrows the news by what the question holds: days, a board, the world. These can come together,
 * and the scope in the sentence then names the days and the board.
 */
async function tellMarketNews(answering: Answering): Promise<void> {
  const { details, question, reading } = answering
  const { language } = reading
  const dates = details.takeDates()
  const board = boardIn(question, marketOfChart(reading))
  const isGlobal = WHOLE_WORLD.test(question)
  const found = await answering.use('read_market_news', {
    ...dates,
    board: board?.code,
    region: isGlobal ? 'global' : undefined,
  })
  // A board goes before the global markets in the wording, although the region is still part of
  // the request. Days and a board give, for example, "2024-03-04 · Banks". With nothing to name,
  // the scope is an empty text, which tellNews treats like none.
  const scope = [dates && datesText(dates), board ? nameIn(board, language) : isGlobal && GLOBAL_MARKETS[language]]
  tellNews(answering, found, NEWS, { scope: scope.filter(Boolean).join(' · ') })
}

/**
 * A single day is written once: the same date at both ends gives "2024-03-04", and not a span from
 * it to itself.
 */
function datesText({ fromDate, toDate }: { fromDate: string; toDate: string }): string {
  return fromDate === toDate ? fromDate : `${fromDate} – ${toDate}`
}

const QUOTED: Texts = {
  'zh-CN': '{source}：「{text}」{ref}',
  'zh-TW': '{source}：「{text}」{ref}',
  en: '{source}: "{text}" {ref}',
  ja: '{source}：「{text}」{ref}',
  ko: "{source}: '{text}' {ref}",
}

/** What an item of the news says. Returns false for one that the service doesn't have. */
export async function quoteNews(answering: Answering, { newsId, publishedAtMs }: EntryData): Promise<boolean> {
  // The fields come with the entry and may be missing or of another type. Without a usable time,
  // no day could be worked out for the search below.
  if (typeof newsId !== 'string' || !isFiniteNumber(publishedAtMs)) return false
  const date = dateKeyOfDay(zonedDay(publishedAtMs, BEIJING_TIME_ZONE))
  // The search is held to the one day in Beijing on which the item was published, so a wrong time
  // would miss it even with the right id.
  const found = await answering.use('read_market_news', { newsId, fromDate: date, toDate: date })
  const [item] = found?.items ?? []
  if (!found || !item) return false
  // An empty content falls back to the title as well, which ?? would not do.
  const text = plainText(item.content || item.title)
  answering.say(QUOTED, {
    source: plainText(item.sourceLabel),
    text,
    ref: `[${found.evidenceId}]`,
  })
  return true
}

/**
 * Words a reading of news or filings. The caller's wording is used only without a scope: with one,
 * NEWS_OF takes its place, whatever was passed.
 */
function tellNews(
  answering: Answering,
  found: NewsReading | undefined,
  wording: Record<'some' | 'none', Texts>,
  { instrumentId, scope }: { instrumentId?: string | undefined; scope?: string | undefined } = {},
): void {
  const instrument = answering.instrument(instrumentId)
  if (!found) return tellUnreadable(answering, instrument)
  const { language } = answering.reading
  const name = instrument ? nameIn(instrument, language) : ''
  const { items, evidenceId } = found
  // The first item is told as the latest, so the reading has to put the newest first. With no
  // items the title is empty, and the chosen sentence has no place for it.
  const title = plainText(items[0]?.title ?? '')
  const template = (scope ? NEWS_OF : wording)[items.length > 0 ? 'some' : 'none']
  // All values are passed, whichever sentence was chosen. Each takes those that it has a place
  // for.
  answering.say(template, { count: items.length, title, name, scope: scope ?? '', ref: `[${evidenceId}]` })
  answering.writeBlocks()
}

/**
 * The 90 days are written into the texts, while answer counts by HISTORY_DAYS. The two have to be
 * changed together.
 */
const LISTED = {
  some: {
    'zh-CN': '{name}近 90 天上榜 {count} 次，最近一次是 {date}，上榜席位合计净买入 {net}元 {ref}。',
    'zh-TW': '{name}近 90 天上榜 {count} 次，最近一次是 {date}，上榜席位合計淨買進 {net}元 {ref}。',
    en: 'Days of {name} on the Dragon-Tiger list in the last 90: {count}. On {date}, the latest, the listed seats bought {net} yuan net {ref}.',
    ja: '{name}は直近90日間に{count}回龍虎榜に載りました。最新は{date}で、掲載された取引参加者の買い越しは{net}元です {ref}。',
    ko: '{name} 종목은 최근 90일 동안 용호방에 {count}회 올랐습니다. 최근은 {date}이며 상위 창구의 순매수는 {net}위안입니다 {ref}.',
  },
  between: {
    'zh-CN': '{name}在 {from} 至 {to} 上榜 {count} 次 {ref}。',
    'zh-TW': '{name}在 {from} 至 {to} 上榜 {count} 次 {ref}。',
    en: 'Days of {name} on the Dragon-Tiger list from {from} to {to}: {count} {ref}.',
    ja: '{name}は{from}から{to}までに{count}回龍虎榜に載りました {ref}。',
    ko: '{name} 종목은 {from}부터 {to}까지 용호방에 {count}회 올랐습니다 {ref}.',
  },
  none: {
    'zh-CN': '{name}近 90 天没有上龙虎榜 {ref}。',
    'zh-TW': '{name}近 90 天沒有上龍虎榜 {ref}。',
    en: '{name} was not on the Dragon-Tiger list in the last 90 days {ref}.',
    ja: '{name}は直近90日間、龍虎榜に載っていません {ref}。',
    ko: '{name} 종목은 최근 90일 동안 용호방에 오르지 않았습니다 {ref}.',
  },
  seats: {
    'zh-CN': '{date} 买入最多的席位：{buyers}；卖出最多的席位：{sellers} {ref}。',
    'zh-TW': '{date} 買進最多的席位：{buyers}；賣出最多的席位：{sellers} {ref}。',
    en: 'The seats that bought most on {date}: {buyers}. Those that sold most: {sellers} {ref}.',
    ja: '{date}の買い上位の取引参加者は{buyers}、売り上位の取引参加者は{sellers}です {ref}。',
    ko: '{date} 매수 상위 창구: {buyers}. 매도 상위 창구: {sellers} {ref}.',
  },
  notThen: {
    'zh-CN': '{date} 没有上榜。',
    'zh-TW': '{date} 沒有上榜。',
    en: 'It was not on the list of {date}.',
    ja: '{date}には載っていません。',
    ko: '{date}에는 오르지 않았습니다.',
  },
  market: {
    'zh-CN': '{date} 龙虎榜有 {count} 只股票，净买入最多的是{name}，{net}元 {ref}。',
    'zh-TW': '{date} 龍虎榜有 {count} 檔股票，淨買進最多的是{name}，{net}元 {ref}。',
    en: 'Stocks on the Dragon-Tiger list of {date}: {count}. The seats bought most of {name}: {net} yuan net {ref}.',
    ja: '{date}の龍虎榜は{count}銘柄です。買い越しが最も多いのは{name}で、{net}元です {ref}。',
    ko: '{date} 용호방 종목은 {count}개입니다. 순매수가 가장 많은 종목은 {name}, {net}위안입니다 {ref}.',
  },
} satisfies Record<string, Texts>

/** "Was it on the list on March 4?" asks about the chart's instrument. */
const WAS_LISTED = /上过|上榜|\b(?:it|this)\b/i

export const dragonTopic: Topic = {
  suits: toMainlandWith('dragon-tiger'),
  example: {
    'zh-CN': '最近上过龙虎榜吗？',
    'zh-TW': '最近上過龍虎榜嗎？',
    en: 'Was it on the Dragon-Tiger list?',
    ja: '最近、龍虎榜に載りましたか？',
    ko: '최근 용호방에 올랐나요?',
  },
  // Decides step by step whom the question is about: a seat that it names, the whole list, or one
  // stock. For a stock it writes the seats of the day first, and then how often the stock was
  // listed.
  async answer(answering, instrumentId) {
    const { details, question, reading } = answering
    const { language } = reading
    if (branchIn(question)) return tellSeat(answering)
    // Only looks at the days. They are taken further down, once it is clear which answer uses
    // them.
    const days = details.daysOf({ schedule: MAINLAND })
    // One single day without words such as "it" means that day's list: "Dragon-Tiger list of March
    // 4" goes to the market, and "Was it on the list on March 4?" stays with the stock.
    const isAboutList =
      WHOLE_MARKET.test(question) || (days !== undefined && days.fromDate === days.toDate && !WAS_LISTED.test(question))
    if (instrumentId === undefined && isAboutList) return tellDragonMarket(answering)
    const date = details.takePastDay({ schedule: MAINLAND })
    const found = await answering.use('read_stock_reference', { instrumentId, topic: 'dragon_tiger', date })
    // Other references have no days, so this check also tells the type apart before the evidence
    // is used.
    if (!found || !('days' in found)) {
      // Only A-shares can be on the list, so on another chart the question is about the list itself.
      return instrumentId === undefined
        ? tellDragonMarket(answering)
        : tellUnreadable(answering, answering.instrument(instrumentId))
    }
    const { appearances, seats, id } = found.evidence
    const [newest] = appearances
    // The seats give their amounts in wan, and formatMagnitude is handed yuan: 3,500 wan becomes
    // 35,000,000. A missing amount counts as zero. The order of the seats is kept, so the first
    // ones have to be the largest.
    const seatsOf = (side: 'buy' | 'sell') =>
      seats
        .filter((seat) => seat.side === side)
        .slice(0, MAX_SEATS)
        .map((seat) => `${seatText(seat.name, language)} ${formatMagnitude((seat[side] ?? 0) * WAN, language)}`)
    const [told] = seats
    // Said only if the stock was listed at some other time. Without any appearance, the sentence
    // at the end already says that it wasn't on the list.
    if (date && newest && !told) answering.write(`${fillText(LISTED.notThen[language], { date })}\n`)
    if (told) {
      const sides = { buyers: listText(seatsOf('buy'), language), sellers: listText(seatsOf('sell'), language) }
      answering.write(`${fillText(LISTED.seats[language], { date: told.tradeDate ?? '', ...sides, ref: `[${id}]` })}\n`)
    }
    const name = nameIn(found.instrument, language)
    // Applies to spans of more than one day. A single day has the same key at both ends and goes
    // on to the summary below.
    if (days && days.fromDate < days.toDate) {
      details.take('days')
      // The keys are turned into day numbers to be compared with found.days. Both ends count, so a
      // listing on the first or the last day is included.
      const [from, to] = [dayOfDateKey(days.fromDate), dayOfDateKey(days.toDate)]
      const count = found.days.filter((day) => day >= from && day <= to).length
      const span = { from: days.fromDate, to: days.toDate }
      answering.say(LISTED.between, { name, count, ...span, ref: `[${id}]` })
      return answering.writeBlocks()
    }
    // The comparison below is strict, so that the span includes today. With 90 days and today as
    // day 1000, since is 910, and the days 911 to 1000 count.
    const since = reading.markets.catalogue.day - HISTORY_DAYS
    // The latest appearance chooses between the sentences. Its net amount is in wan like those of
    // the seats, and can be negative.
    answering.say(LISTED[newest ? 'some' : 'none'], {
      name,
      count: found.days.filter((day) => day > since).length,
      date: newest?.tradeDate ?? '',
      net: withRealMinus(formatMagnitude((newest?.net ?? 0) * WAN, language)),
      ref: `[${id}]`,
    })
    answering.writeBlocks()
  },
  answerMarket: tellDragonMarket,
}

async function tellDragonMarket(answering: Answering): Promise<void> {
  const { language } = answering.reading
  // Needed here too, because this function also answers directly for the market, without passing
  // through answer.
  if (branchIn(answering.question)) return tellSeat(answering)
  const date = answering.details.takePastDay({ schedule: MAINLAND })
  const found = await answering.use('read_dragon_tiger_market', { date })
  // A list without a stock that was bought most can't fill the sentence, so it is treated like one
  // that couldn't be read.
  if (!found?.mostBought) return tellUnreadable(answering)
  const { count, mostBought, evidenceId } = found
  // The list that was found can be older than today, so its day is passed on for questions that
  // asked for today.
  answering.details.missToday(dayOfDateKey(found.date))
  // Here netBuy goes in as it is. The amounts in the evidence of a single stock are multiplied by
  // WAN, so the two must not be treated alike.
  answering.say(LISTED.market, {
    date: found.date,
    count,
    name: nameIn(mostBought.instrument, language),
    net: formatMagnitude(mostBought.netBuy, language),
    ref: `[${evidenceId}]`,
  })
  answering.writeBlocks()
}

const SEAT = {
  some: {
    'zh-CN': '{seat}在 {from} 至 {to} 上榜时买卖了 {count} 只股票：{list} {ref}。',
    'zh-TW': '{seat}在 {from} 至 {to} 上榜時買賣了 {count} 檔股票：{list} {ref}。',
    en: 'Stocks that {seat} traded on the lists from {from} to {to}: {count}. The latest, with what it bought net: {list} {ref}.',
    ja: '{seat}が{from}から{to}までの掲載日に売買した銘柄は{count}件です。直近の買い越し：{list} {ref}。',
    ko: '{seat} 창구가 {from}부터 {to}까지 명단에서 거래한 종목은 {count}개입니다. 최근 순매수: {list} {ref}.',
  },
  none: {
    'zh-CN': '{seat}在 {from} 至 {to} 没有上榜 {ref}。',
    'zh-TW': '{seat}在 {from} 至 {to} 沒有上榜 {ref}。',
    en: '{seat} was on no list from {from} to {to} {ref}.',
    ja: '{seat}は{from}から{to}まで掲載されていません {ref}。',
    ko: '{seat} 창구는 {from}부터 {to}까지 명단에 없습니다 {ref}.',
  },
} satisfies Record<string, Texts>

/** What the seat that the question names has traded lately. */
async function tellSeat(answering: Answering): Promise<void> {
  const { language } = answering.reading
  // Callers must have found a branch in the question before, as the assertion relies on it.
  const found = await answering.use('read_dragon_tiger_seat', { seat: branchIn(answering.question)!.name })
  if (!found) return tellUnreadable(answering)
  const { name, fromDate, toDate, deals, evidenceId } = found
  // The deals are cut to MAX_DEALS before those without a known instrument are dropped, so fewer
  // may be named. The amount is what the seat bought less what it sold: 5,000,000 against
  // 8,000,000 gives -3,000,000.
  const latest = deals.slice(0, MAX_DEALS).flatMap(({ instrument, date, bought, sold }) => {
    return instrument ? `${nameIn(instrument, language)} ${date} ${signedMagnitude(bought - sold, language)}` : []
  })
  answering.say(SEAT[latest.length > 0 ? 'some' : 'none'], {
    seat: name,
    from: fromDate,
    to: toDate,
    count: deals.length,
    list: listText(latest, language),
    ref: `[${evidenceId}]`,
  })
  answering.writeBlocks()
}

/**
 * Puts a plus before gains, so that buying and selling can be told apart at a glance. Zero gets no
 * sign, and the minus comes with the formatted number.
 */
function signedMagnitude(value: number, language: Language): string {
  return `${value > 0 ? '+' : ''}${withRealMinus(formatMagnitude(value, language))}`
}

const CHIPS: Texts = {
  'zh-CN': '{date}，{name}有 {winners} 的筹码处于盈利状态，平均成本 {cost} {ref}。',
  'zh-TW': '{date}，{name}有 {winners} 的籌碼處於獲利狀態，平均成本 {cost} {ref}。',
  en: 'On {date}, {winners} of the shares of {name} stood in profit; their average cost is {cost} {ref}.',
  ja: '{date}時点で{name}の株式の{winners}が含み益で、平均取得単価は{cost}です {ref}。',
  ko: '{date} 기준 {name} 주식의 {winners}가 이익 구간이며 평균 단가는 {cost}입니다 {ref}.',
}

export const chipsTopic: Topic = {
  // Both conditions have to hold, and both get the same arguments.
  suits: (...asked) => toAShares(...asked) && withHistory(...asked),
  example: {
    'zh-CN': '筹码集中在哪里？',
    'zh-TW': '籌碼集中在哪裡？',
    en: 'What did the holders pay?',
    ja: '保有コストはどの価格帯に多いですか？',
    ko: '보유 단가는 어디에 몰려 있나요?',
  },
  async answer(answering, instrumentId) {
    const { language } = answering.reading
    const found = await answering.use('read_stock_reference', { instrumentId, topic: 'chips' })
    // Covers a failed reading and evidence of another kind at once. After it, the fields of the
    // chip distribution can be used.
    if (found?.evidence.kind !== 'chip_distribution')
      return tellUnreadable(answering, answering.instrument(instrumentId))
    const { tradeDate, winnerRatePct, weightAvgCost, id } = found.evidence
    // The distribution has a trading day of its own, which need not be today, so details is told
    // which day the answer is about.
    answering.details.acceptDay(dayOfDateKey(tradeDate))
    // Either figure can be missing by itself. A dash then takes its place, and the other one is
    // still told.
    answering.say(CHIPS, {
      date: tradeDate,
      name: nameIn(found.instrument, language),
      winners: winnerRatePct === null ? '—' : percentText(winnerRatePct),
      cost: weightAvgCost === null ? '—' : priceText(found.instrument, weightAvgCost),
      ref: `[${id}]`,
    })
    answering.writeBlocks()
  },
}

const BOOK: Texts = {
  'zh-CN': '{name}买一 {bid}，卖一 {ask}；今天主动买入 {bought}，主动卖出 {sold} {ref}。',
  'zh-TW': '{name}買一 {bid}，賣一 {ask}；今天主動買進 {bought}，主動賣出 {sold} {ref}。',
  en: '{name} is bid at {bid} and offered at {ask}. Today buyers have taken {bought} and sellers {sold} {ref}.',
  ja: '{name}の最良買気配は{bid}、最良売気配は{ask}です。本日の買い主導は{bought}、売り主導は{sold}です {ref}。',
  ko: '{name} 종목의 최우선 매수호가는 {bid}, 매도호가는 {ask}입니다. 오늘 매수 주도 {bought}, 매도 주도 {sold}입니다 {ref}.',
}

/**
 * For a reading with a past date. It names the day and speaks of the last quotes, where BOOK
 * speaks of today.
 */
const PAST_BOOK: Texts = {
  'zh-CN': '{name}在 {date} 最后的盘口：买一 {bid}，卖一 {ask}；当天主动买入 {bought}，主动卖出 {sold} {ref}。',
  'zh-TW': '{name}在 {date} 最後的五檔：買一 {bid}，賣一 {ask}；當天主動買進 {bought}，主動賣出 {sold} {ref}。',
  en: 'On {date}, {name} was last bid at {bid} and offered at {ask}. Buyers took {bought} that day, and sellers {sold} {ref}.',
  ja: '{name}の{date}の最終気配は、最良買気配が{bid}、最良売気配が{ask}です。この日の買い主導は{bought}、売り主導は{sold}でした {ref}。',
  ko: '{name} 종목의 {date} 마지막 최우선 매수호가는 {bid}, 매도호가는 {ask}입니다. 그날 매수 주도 {bought}, 매도 주도 {sold}였습니다 {ref}.',
}

/** Orders can't be adjusted, and in a replay the bars beside them are. */
const AS_TRADED: Texts = {
  'zh-CN': '盘口是当时的实际价格，图表上的是复权价格。',
  'zh-TW': '五檔是當時的實際價格，圖表上的是還原股價。',
  en: 'These are the prices of that time. Those on the chart are adjusted.',
  ja: '板は当時の実際の価格です。チャートの価格は修正株価です。',
  ko: '호가는 당시의 실제 가격이며, 차트의 가격은 수정주가입니다.',
}

export const bookTopic: Topic = {
  suits: toTraded,
  example: {
    'zh-CN': '盘口怎么样？',
    'zh-TW': '五檔怎麼樣？',
    en: 'How does the order book look?',
    ja: '板情報はどうなっていますか？',
    ko: '호가창은 어떤가요?',
  },
  async answer(answering, instrumentId) {
    const { language } = answering.reading
    const found = await answering.use('read_order_book', { instrumentId })
    if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
    const { instrument, evidence, flow, pastDate } = found
    // A past date comes from the reading and not from the question, so details has to be told of
    // it.
    if (pastDate) answering.details.acceptDay(dayOfDateKey(pastDate))
    const { depth, id } = evidence
    // One side of the book can be empty, as when a share at its upper limit has no sellers. It
    // then shows a dash, as does a book without any depth.
    const price = (level: { price: number } | undefined) => (level ? priceText(instrument, level.price) : '—')
    answering.say(pastDate ? PAST_BOOK : BOOK, {
      date: pastDate ?? '',
      name: nameIn(instrument, language),
      bid: price(depth?.bids[0]),
      ask: price(depth?.asks[0]),
      bought: volumeText(instrument, flow.boughtVolume, language),
      sold: volumeText(instrument, flow.soldVolume, language),
      ref: `[${id}]`,
    })
    const adjustment = adjustmentOfPrices(instrument, answering.reading)
    // A scale other than 1 means that the prices on the chart differ from those that were traded.
    // The note then explains why the quotes above don't match the bars.
    if (answering.reading.markets.scaleTo(instrument, adjustment) !== 1) answering.write(`\n${AS_TRADED[language]}`)
    answering.writeBlocks()
  },
}
