// Questions about what the user has written down: holdings, the daily review and its plan, scripts, training.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import { OWN_DAYS } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { changeText, listText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { watchedInstruments } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { DAY as REVIEW_DAY } from '#local-services/operations/review/StoredDays.ts'
import { hasHoldings } from '#local-services/operations/review/StoredLedger.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { formatFixed, formatPlainNumber, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { OFFICIAL_QUESTIONS } from '#packages/core/training/officialRules.ts'
import type { BattlePlanItem } from '#packages/core/review/records/ReviewWorkflow.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ToolData } from '#local-services/operations/agent/tools/agentTools.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { checkWatchlist } from './checkupTopic.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import {
  companiesMissing,
  idsNamedIn,
} from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { newsTopic } from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import { toCompanies } from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { holdsAny, WHY } from '#local-services/operations/agent/answerer/question/words.ts'

/** Of one call. */
const MAX_QUOTES = 20
const MAX_SCRIPTS = 8
/** Each has a list of its own below the answer. */
const MAX_NEWS = 3

/**
 * Each text must carry the same placeholders in all five languages, since one set of values is
 * filled in whichever language is used. `satisfies` has the compiler check that every entry is a
 * full `Texts`, yet keeps the exact keys, so a lookup such as `HOLDINGS.notHeld` stays typed.
 */
const HOLDINGS = {
  lead: {
    'zh-CN': '账本里持有 {count} 只：',
    'zh-TW': '帳本裡持有 {count} 檔：',
    en: 'Your ledger holds {count}:',
    ja: '台帳の保有銘柄は{count}件です：',
    ko: '장부의 보유 종목은 {count}개입니다:',
  },
  one: {
    'zh-CN': '{name}：{quantity} 股，成本 {cost}，现价 {last}，盈亏 {profit} {currency}（{change}）{ref}',
    'zh-TW': '{name}：{quantity} 股，成本 {cost}，現價 {last}，損益 {profit} {currency}（{change}）{ref}',
    en: '{name}: {quantity} at {cost}, now {last}, {profit} {currency} ({change}) {ref}',
    ja: '{name}：{quantity}、取得単価{cost}、現在値{last}、損益{profit} {currency}（{change}）{ref}',
    ko: '{name}: {quantity}, 단가 {cost}, 현재가 {last}, 손익 {profit} {currency}({change}) {ref}',
  },
  unpriced: {
    'zh-CN': '{name}：{quantity} 股，成本 {cost}',
    'zh-TW': '{name}：{quantity} 股，成本 {cost}',
    en: '{name}: {quantity} at {cost}',
    ja: '{name}：{quantity}、取得単価{cost}',
    ko: '{name}: {quantity}, 단가 {cost}',
  },
  onDay: {
    'zh-CN': '账本里，{date} 持有 {count} 只：',
    'zh-TW': '帳本裡，{date} 持有 {count} 檔：',
    en: 'On {date}, your ledger held {count}:',
    ja: '台帳の{date}時点の保有銘柄は{count}件です：',
    ko: '장부의 {date} 보유 종목은 {count}개입니다:',
  },
  noneOnDay: {
    'zh-CN': '账本里，{date} 没有持仓。',
    'zh-TW': '帳本裡，{date} 沒有持股。',
    en: 'On {date}, your ledger held nothing.',
    ja: '台帳には、{date}時点の保有銘柄がありません。',
    ko: '장부에 {date} 보유 종목이 없습니다.',
  },
  notHeld: {
    'zh-CN': '账本里没有{names}。',
    'zh-TW': '帳本裡沒有{names}。',
    en: 'Your ledger does not hold {names}.',
    ja: '台帳に{names}はありません。',
    ko: '장부에 다음 종목이 없습니다: {names}.',
  },
  none: {
    'zh-CN': '账本里没有持仓。在自选股面板的「持仓」里记一笔买入，这里就能算盈亏。',
    'zh-TW': '帳本裡沒有持股。在自選股面板的「持股」裡記一筆買進，這裡就能算損益。',
    en: 'Your ledger holds nothing. Record a purchase under "Holdings" beside the watchlist, and its profit can be told here.',
    ja: '台帳に保有銘柄がありません。ウォッチリストの隣の「保有」に買いを記録すると、ここで損益が分かります。',
    ko: "장부에 보유 종목이 없습니다. 관심종목 옆의 '보유'에 매수를 기록하면 여기서 손익을 알 수 있습니다.",
  },
  hidden: {
    'zh-CN': '你隐藏了所有持仓。在「持仓」页面可以重新显示。',
    'zh-TW': '你隱藏了所有持股。在「持股」頁面可以重新顯示。',
    en: 'All your holdings are hidden. You can show them again under "Holdings".',
    ja: '保有銘柄はすべて非表示になっています。「保有」画面で再表示できます。',
    ko: "보유 종목을 모두 숨겼습니다. '보유' 화면에서 다시 표시할 수 있습니다.",
  },
} satisfies Record<string, Texts>

/** "持仓里哪只最差": the list begins with it. */
const WORST =
  /最差|最惨|[亏跌]得?最|最亏|\b(?:worst|lost (?:the )?most|biggest loser|weakest)\b|最も(?:下|損)|一番(?:下|損)|損が(?:一番|最も)大|(?:가장|제일) (?:많이 )?(?:나쁜|내린|떨어진|손실|잃은)/i
const BEST =
  /最好|[赚涨]得?最|最赚|\b(?:best|gained (?:the )?most|biggest winner|strongest)\b|最も(?:上|利)|一番(?:上|利)|益が(?:一番|最も)大|(?:가장|제일) (?:많이 )?(?:좋은|오른|수익)/i
const TOTAL =
  /一共|总共|合计|合計|总[盈收亏]|总[盈收亏损]|\b(?:in total|total|overall|altogether|all in all)\b|全部で|총|전체/i
/**
 * A word from either this pattern or `TOTAL` brings the same sentence, which tells worth and
 * profit together.
 */
const WORTH = /市值|值多少|值几|\b(?:worth|market value)\b|評価額|時価|いくら分|평가액|평가 ?금액|시가로/i
const TOTALS: Texts = {
  'zh-CN': '持仓市值合计 {worth}，盈亏合计 {list}。',
  'zh-TW': '持股市值合計 {worth}，損益合計 {list}。',
  en: 'What you hold is worth {worth} in total. Profit: {list}.',
  ja: '保有銘柄の評価額は合計{worth}、損益は合計{list}です。',
  ko: '보유 종목의 평가액 합계는 {worth}, 손익 합계는 {list}입니다.',
}

/** "What did I hold on March 3?" */
const HELD_THEN =
  /\b(?:what|which)\b.*\b(?:did I (?:hold|own)|was I holding|were my (?:holdings|positions))\b|我.*(?:(?:持有|拿着)了?(?:什么|哪些|啥)|持[仓股](?:是什么|有什么|有哪些))|何を(?:保有|持って)|(?:保有して|持って)い?た(?:銘柄|株)は|(?:뭘|무엇을|뭐를|어떤 (?:종목|주식)을) (?:보유|가지고|들고)/i

export function asksWhatWasHeld(question: string): boolean {
  return HELD_THEN.test(question) && withoutDates(question) !== question
}

/**
 * Taken from the tool's own result, so a change to what the tool returns shows up here as a type
 * error.
 */
type Workspace = ToolData<'read_review_workspace'>
type DayProfit = Workspace['dayProfits'][number]

/**
 * One ledger entry with its catalogue instrument. The instrument is undefined if the catalogue
 * doesn't know the symbol; such an entry is still told, but without a price.
 */
interface Held {
  holding: Workspace['holdings'][number]
  instrument: Instrument | undefined
}

/**
 * Orders by price relative to cost, so positions of different size compare fairly. With costs of
 * 10 and prices of 8 and 12, the ratios are 0.8 and 1.2: "worst" puts 0.8 first, while "best"
 * compares -1.2 with -0.8 and puts 1.2 first.
 */
function sortHeld(held: Held[], quoted: ToolData<'read_realtime_quote'>, question: string): Held[] {
  // A question that matches both patterns counts as asking for the worst. Without either, the
  // order of the ledger stays.
  const side = WORST.test(question) ? 1 : BEST.test(question) ? -1 : 0
  // What has no price stands last.
  const rankOf = ({ holding, instrument }: Held) => {
    // Compared by identity, so quotes and holdings must refer to the same instrument object of the
    // catalogue.
    const last = quoted.find((one) => one.instrument === instrument)?.quote.last
    // A cost of zero or less gives no usable ratio and ranks like a missing price.
    // `Number.MAX_VALUE` isn't multiplied by `side`, so these entries stand last for "best" as
    // well as for "worst". Two of them differ by 0 and keep their order.
    return last === undefined || holding.avgCost <= 0 ? Number.MAX_VALUE : side * (last / holding.avgCost)
  }
  return side === 0 ? held : held.toSorted((a, b) => rankOf(a) - rankOf(b))
}

/**
 * Each currency keeps an amount of its own; nothing is converted or added up. A profit of null is
 * left out, but one of 0 is told. If all are null, the list has no entries, which `tellDay` covers
 * with `MISSING_NUMBER`.
 */
function tellSums(sums: readonly { currency: string; profit: number | null }[], language: Language): string {
  return listText(
    sums.flatMap(({ currency, profit }) => (profit === null ? [] : `${signedAmount(profit)} ${currency}`)),
    language,
  )
}

/** Of several accounts that hold the same share, each is named. */
function nameHeld({ symbol, name, accountName }: DayProfit | Held['holding'], { markets, language }: Reading): string {
  const instrument = markets.catalogue.findBySymbol(symbol)
  // The catalogue's name follows the language of the answer. The name stored in the ledger stands
  // in only for a symbol the catalogue doesn't have.
  const own = instrument ? nameIn(instrument, language) : plainText(name)
  return accountName ? `${own} · ${plainText(accountName)}` : own
}

export const holdingsTopic: Topic = {
  suits: (_, { docs }) => hasHoldings(docs),
  example: {
    'zh-CN': '我的持仓怎么样？',
    'zh-TW': '我的持股怎麼樣？',
    en: 'How are my holdings doing?',
    ja: '保有銘柄の損益は？',
    ko: '내 보유 종목은 어때요?',
  },
  // Tries the narrowest reading of the question first: holdings on a past day, then the profit of
  // the last trading day, and only then the present list with prices. The first two return early,
  // so the list never follows them.
  async answerMarket(answering) {
    const { question, reading } = answering
    const { language, markets } = reading
    // A past day is taken only if the question asks what was held then. Otherwise the period is
    // left for `daysOf` below, which decides whether the last trading day is meant.
    const pastDay = asksWhatWasHeld(question) ? answering.details.takePastDay({ schedule: OWN_DAYS }) : undefined
    if (pastDay !== undefined) return tellHeldOn(answering, pastDay)
    const found = await answering.use('read_review_workspace', {})
    if (!found) return tellUnreadable(answering)
    const { holdings, daySums, heldSums } = found
    const days = answering.details.daysOf({ schedule: OWN_DAYS })
    // On a Saturday, the last trading day is yesterday.
    const isLastDay = daySums.length > 0 && daySums.every(({ date }) => date === days?.toDate)
    // Without a period, both dates are undefined and equal, but `isLastDay` and `areOver ===
    // false` are then false, so a question without a date goes on to the list. A span of several
    // days fails the first comparison.
    const asksLastDay = days?.fromDate === days?.toDate && (isLastDay || days?.areOver === false)
    // The length is checked again because a day that isn't over passes `asksLastDay` even when
    // there are no sums. The question then gets the list below instead of an empty day.
    if (asksLastDay && daySums.length > 0) {
      // Taken only in this branch, where the answer really is about that day. The list further
      // down tells present figures.
      answering.details.take('days')
      tellDay(answering, found)
      if (WHY.test(question)) await tellMover(answering, holdings)
      return
    }
    // The totals go before the list and don't replace it. They cover the whole ledger, even if the
    // question names a single share.
    if (holdsAny(question, TOTAL, WORTH) && heldSums.length > 0) {
      const worth = heldSums.map(({ marketValue, currency }) => `${formatPlainNumber(marketValue, 2)} ${currency}`)
      const told = { worth: listText(worth, language), list: tellSums(heldSums, language) }
      answering.write(`${fillText(TOTALS[language], told)}\n\n`)
    }
    // Comes after the totals and before any quote is asked for. `found` is passed on so that
    // hidden holdings can be told apart from an empty ledger.
    if (holdings.length === 0) return answering.write(tellNoHoldings(found, language))
    // Entries without an instrument are kept here on purpose: dropping them would make holdings
    // vanish from the answer.
    const all = holdings.map((holding) => ({ holding, instrument: markets.catalogue.findBySymbol(holding.symbol) }))
    // `?? []` makes `flatMap` drop an id that the catalogue can't resolve.
    const named = idsNamedIn(question, markets.catalogue).flatMap((id) => markets.catalogue.find(id) ?? [])
    // A share held in two accounts matches twice, and both entries are told.
    const ofNamed = all.filter(({ instrument }) => instrument && named.includes(instrument))
    // If none of the named shares is held, this falls back to the very array `all`, which the
    // choice of the lead below relies on.
    const held = ofNamed.length > 0 ? ofNamed : all
    // Written only when none of the named shares is held. If the ledger has A and the question
    // names B, the answer says that B isn't held and then lists A.
    if (named.length > 0 && ofNamed.length === 0) {
      const names = listText(
        named.map((one) => nameIn(one, language)),
        language,
      )
      answering.write(`${fillText(HOLDINGS.notHeld[language], { names })}\n\n`)
    }
    // "Do I own Tesla?" is no question about all that is held.
    for (const name of companiesMissing(question, markets.catalogue)) {
      // A company the catalogue lacks may still be in the ledger under the name stored there, so a
      // holding whose name contains it counts as found. Only a name that matches no holding is
      // reported as left out.
      if (!holdings.some((holding) => holding.name.includes(name))) answering.details.leaveOut(name)
    }
    const quoted = await quotesOf(answering, held)
    const lines = sortHeld(held, quoted, question).map(({ holding, instrument }) => {
      const { quantity, avgCost, currency } = holding
      const found = quoted.find((one) => one.instrument === instrument)
      const known = amountOf(holding, reading)
      // No quote means no profit either, so the line keeps to quantity and cost.
      if (!found) return `- ${fillText(HOLDINGS.unpriced[language], known)}`
      const { last } = found.quote
      // 100 shares bought at 10 and now at 12 give (12 - 10) * 100 = +200.00 and a change of (12 /
      // 10 - 1) * 100 = 20 percent. With a cost of 0 the division has no meaning, so the change is
      // a dash while the profit is still told.
      return `- ${fillText(HOLDINGS.one[language], {
        ...known,
        last: priceText(found.instrument, last),
        profit: signedAmount((last - avgCost) * quantity),
        currency,
        change: avgCost > 0 ? changeText((last / avgCost - 1) * 100) : '—',
        ref: `[${found.evidenceId}]`,
      })}`
    })
    // Compares the arrays themselves, not their contents. The lead counts the whole ledger, so it
    // is left out when only named shares are listed, even if these happen to be all there are. The
    // empty string makes a blank line before the list.
    const lead = held === all ? [fillText(HOLDINGS.lead[language], { count: holdings.length }), ''] : []
    answering.write([...lead, ...lines].join('\n'))
  },
}

/**
 * Tells quantity and cost only: present prices would say nothing about that day, so no quotes are
 * read.
 */
async function tellHeldOn(answering: Answering, date: string): Promise<void> {
  const { reading } = answering
  const found = await answering.use('read_review_workspace', { date })
  if (!found) return tellUnreadable(answering)
  const { holdings } = found
  // With holdings hidden, "held nothing" would be untrue, so the count of hidden ones decides
  // which text is used. The date fills only the text that has a place for it.
  if (holdings.length === 0) return answering.say(HOLDINGS[found.hiddenCount > 0 ? 'hidden' : 'noneOnDay'], { date })
  const lines = holdings.map(
    (holding) => `- ${fillText(HOLDINGS.unpriced[reading.language], amountOf(holding, reading))}`,
  )
  const lead = fillText(HOLDINGS.onDay[reading.language], { date, count: holdings.length })
  answering.write([lead, '', ...lines].join('\n'))
}

/**
 * Supplies the values shared by the `one` and `unpriced` texts, so a holding reads the same with
 * and without a price, today and on a past day.
 */
function amountOf(holding: Held['holding'], reading: Reading) {
  const { quantity, avgCost } = holding
  return {
    name: nameHeld(holding, reading),
    quantity: formatPlainNumber(quantity, 4),
    cost: formatPlainNumber(avgCost, 3),
  }
}

/**
 * Reads in turns of at most `MAX_QUOTES`: 45 ids make three calls with 20, 20 and 5. If a call
 * yields nothing, the others still count, and the holdings of that turn are told without a price.
 */
async function quotesOf(answering: Answering, held: readonly Held[]): Promise<ToolData<'read_realtime_quote'>> {
  // The set asks once for a share held in several accounts. Entries without an instrument add no
  // id.
  const ids = [...new Set(held.flatMap(({ instrument }) => instrument?.instrumentId ?? []))]
  const quoted: ToolData<'read_realtime_quote'> = []
  for (let start = 0; start < ids.length; start += MAX_QUOTES) {
    const instrumentIds = ids.slice(start, start + MAX_QUOTES)
    quoted.push(...((await answering.use('read_realtime_quote', { instrumentIds, terms: 'traded' })) ?? []))
  }
  return quoted
}

function tellNoHoldings(ledger: Workspace | undefined, language: Language): string {
  return HOLDINGS[ledger && ledger.hiddenCount > 0 ? 'hidden' : 'none'][language]
}

const DAY = {
  total: {
    'zh-CN': '持仓在 {date} 的盈亏：{list}。',
    'zh-TW': '持股在 {date} 的損益：{list}。',
    en: 'Your holdings on {date}: {list}.',
    ja: '保有銘柄の{date}の損益：{list}。',
    ko: '보유 종목의 {date} 손익: {list}.',
  },
  unknown: {
    'zh-CN': '{count} 只在当天或之后才记入，没有当天盈亏。',
    'zh-TW': '{count} 檔在當天或之後才記入，沒有當天損益。',
    en: "The day's profit leaves out {count} of your holdings, entered that day or later.",
    ja: '当日以降に記録した{count}銘柄は当日損益に含まれません。',
    ko: '당일 이후 기록한 {count}종목은 당일 손익에서 제외했습니다.',
  },
} satisfies Record<string, Texts>

/** What the last trading day has brought. Markets with another currency may have traded on another day. */
function tellDay(answering: Answering, { dayProfits, daySums }: Workspace): void {
  const { reading } = answering
  const { language } = reading
  // One block for each date. If the sums of two currencies bear different dates, each gets its own
  // total and list, so profits of different days are never mixed under one heading.
  const days = [...new Set(daySums.map(({ date }) => date))].map((date) => {
    const sums = daySums.filter((sum) => sum.date === date)
    // Adds up over the currencies of this date: 1 unknown in one and 2 in another are told as 3.
    const count = sums.reduce((total, { unknownCount }) => total + unknownCount, 0)
    const missing = count > 0 ? fillText(DAY.unknown[language], { count }) : ''
    // The largest movements come first whatever their sign, so a loss of 500 stands before a gain
    // of 300.
    const lines = dayProfits
      .filter((one) => one.date === date)
      .toSorted((a, b) => Math.abs(b.profit) - Math.abs(a.profit))
      .map((one) => `- ${nameHeld(one, reading)} ${signedAmount(one.profit)} ${one.currency}`)
    // If no currency of the day has a known profit, the list is empty and the mark for a missing
    // number takes its place.
    const total = fillText(DAY.total[language], { date, list: tellSums(sums, language) || MISSING_NUMBER })
    // `filter(Boolean)` drops the empty note, which would otherwise leave a stray line under the
    // total. The blank line before the profits is added after the filter, so it stays.
    return [[total, missing].filter(Boolean).join('\n'), '', ...lines].join('\n')
  })
  answering.write(days.join('\n\n'))
}

/** The newest news of the holding whose price has moved the most. */
async function tellMover(answering: Answering, holdings: Workspace['holdings']): Promise<void> {
  const { markets } = answering.reading
  // Holdings without a catalogue instrument have no quote to read and can't be the mover.
  const changes = holdings.flatMap(({ symbol }) => {
    const instrument = markets.catalogue.findBySymbol(symbol)
    if (!instrument) return []
    const { last, previousClose } = markets.read((market, nowMs) => market.quote(instrument, nowMs))
    // Only the size counts: from a close of 100, a fall to 95 (0.05) outranks a rise to 103
    // (0.03).
    return [{ instrument, size: Math.abs(last / previousClose - 1) }]
  })
  const [mover] = changes.toSorted((a, b) => b.size - a.size)
  // Undefined when there are no holdings or none is in the catalogue. The answer then ends with
  // the day's profit.
  if (mover) await tellNewsOf(answering, mover.instrument)
}

/**
 * The name is written without a line break, so that what `newsTopic` writes follows on the same
 * line. Without it, several pieces of news in a row couldn't be told apart.
 */
async function tellNewsOf(answering: Answering, instrument: Instrument): Promise<void> {
  answering.startParagraph()
  answering.write(`${nameIn(instrument, answering.reading.language)} · `)
  await newsTopic.answer(answering, instrument.instrumentId)
}

export const NEWS = /\b(?:news|headlines?)\b|新[闻聞]|资讯|消息|ニュース|뉴스|소식/i
/** "Any news on my stocks?" */
const OWN_STOCKS =
  /\bmy (?:(?:own|biggest|top|best|worst) )?(?:stocks?|shares?|companies|holdings?|positions?|portfolio|watch ?list|losers?|winners?|gainers?)\b|\bwatched (?:stocks?|shares?)\b|\b(?:stocks?|shares?|companies) (?:that )?I (?:own|hold|have|bought|watch|follow)\b|我(?:的|买的|持有的)?(?:股票|个股|持[仓股])|自选|^[\s，。]*持[仓股](?!量|比例|成本|集中)|(?:自分|私)の(?:株|銘柄)|保有(?:銘柄|株)|ウォッチリスト|내 ?(?:종목|주식)|(?:보유|관심) ?(?:종목|주식)/i
/**
 * Anchored at both ends, with only spaces and punctuation allowed around the question. Any further
 * words make it a different question, which must not match. `\p{P}` needs the `u` flag.
 */
const HOW_OWN_DO =
  /^[\s\p{P}]*(?:how (?:are|did|do|have|were) my (?:stocks|shares)(?: (?:doing|do|done|been))?|我的股票(?:的?(?:表现|情况|走势|行情))?(?:怎么样|如何|怎样))[\s\p{P}]*$/iu
const WATCHED = /\bwatch ?list\b|自选|ウォッチリスト|관심 ?종목/i
/**
 * Together with `WATCHED`, settles which list a question means. It is also what keeps "my
 * portfolio" from being taken for the watchlist in `meansWatched`.
 */
const HELD = /\b(?:holdings?|positions?|portfolio)\b|\bI (?:own|hold|have|bought)\b|持[仓股有]|保有|보유/i
const NO_COMPANIES: Texts = {
  'zh-CN': '资讯只有公司的，你的列表里没有公司股票。',
  'zh-TW': '新聞只有公司的，你的清單裡沒有公司股票。',
  en: 'There is news on companies only, and your list has none.',
  ja: 'ニュースがあるのは企業だけですが、リストに企業の銘柄がありません。',
  ko: '뉴스는 기업에 대한 것만 있는데, 목록에 기업 종목이 없습니다.',
}
const MORE_STOCKS: Texts = {
  'zh-CN': '另有 {count} 只没有列出，说出名称就能查它的资讯。',
  'zh-TW': '另有 {count} 檔沒有列出，說出名稱就能查它的新聞。',
  en: 'Of your other stocks ({count}), name one to get its news.',
  ja: 'ほかの{count}銘柄のニュースは、銘柄名を指定すると確認できます。',
  ko: '나머지 {count}개 종목의 뉴스는 종목명을 말하면 확인할 수 있습니다.',
}

export function asksAboutOwnStocks(question: string): boolean {
  return OWN_STOCKS.test(question)
}

/** Nothing but how they are doing, which the ledger knows best. Other questions may need what only a checkup tells. */
export function asksHowOwnStocksDo(question: string): boolean {
  // Dates are removed first because the pattern must cover the whole question; "How did my stocks
  // do yesterday?" would otherwise fail on its last word.
  return HOW_OWN_DO.test(withoutDates(question))
}

/** "Which of my stocks are down?" is about the watchlist as long as the ledger is empty. */
export function meansWatched(question: string, { docs }: Reading): boolean {
  // All three must hold. A question that speaks of holdings stays with the ledger even if that is
  // empty, so the user learns that nothing is held.
  return OWN_STOCKS.test(question) && !HELD.test(question) && !hasHoldings(docs)
}

/** Of what the user holds, and then of what else the watchlist has, unless the question names one of the two. */
export async function tellOwnNews(answering: Answering, groupId?: string): Promise<void> {
  const { question, reading } = answering
  const { language, markets } = reading
  answering.details.takeDates()
  // A given group settles it whatever the question says. If a question names both lists, the
  // watchlist wins, since `isForHeld` requires that this is false.
  const isForWatched = groupId !== undefined || WATCHED.test(question)
  const isForHeld = !isForWatched && HELD.test(question)
  // The ledger isn't read at all for a question about the watchlist.
  const ledger = isForWatched ? undefined : await answering.use('read_review_workspace', {})
  const held = (ledger?.holdings ?? []).flatMap(({ symbol }) => markets.catalogue.findBySymbol(symbol) ?? [])
  // A set keeps the order of insertion, so what is held comes first and a share on both lists
  // appears once. This matters because only the first few get news: with A and B held and B, C and
  // D watched, the order is A, B, C, D.
  const all = [...new Set([...held, ...(isForHeld ? [] : watchedInstruments(reading, groupId))])]
  if (all.length === 0) {
    return isForHeld ? answering.write(tellNoHoldings(ledger, language)) : checkWatchlist(answering, groupId)
  }
  // Filtered before the cut to `MAX_NEWS`, so that funds or indices can't use up the places of
  // companies that have news.
  const own = all.filter(toCompanies)
  if (own.length === 0) return answering.say(NO_COMPANIES)
  // One after the other, not in parallel: each call writes into the same answer, and the
  // paragraphs would run into each other.
  for (const instrument of own.slice(0, MAX_NEWS)) await tellNewsOf(answering, instrument)
  if (own.length <= MAX_NEWS) return
  answering.startParagraph()
  // Counts companies only. With four of them, three get news and this tells of 1 more.
  answering.say(MORE_STOCKS, { count: own.length - MAX_NEWS })
}

const OWN_LISTED = {
  some: {
    'zh-CN': '你的股票中，{date} 上龙虎榜的有：{list} {ref}。',
    'zh-TW': '你的股票中，{date} 上龍虎榜的有：{list} {ref}。',
    en: 'Of your stocks, these were on the Dragon-Tiger list of {date}: {list} {ref}.',
    ja: 'あなたの銘柄のうち、{date}の龍虎榜に載ったのは{list}です {ref}。',
    ko: '내 종목 중 {date} 용호방에 오른 종목: {list} {ref}.',
  },
  none: {
    'zh-CN': '你的股票都没有上 {date} 的龙虎榜 {ref}。',
    'zh-TW': '你的股票都沒有上 {date} 的龍虎榜 {ref}。',
    en: 'None of your stocks was on the Dragon-Tiger list of {date} {ref}.',
    ja: '{date}の龍虎榜に、あなたの銘柄は載っていません {ref}。',
    ko: '{date} 용호방에 내 종목은 없습니다 {ref}.',
  },
} satisfies Record<string, Texts>

/** Which of the user's own stocks have been on the Dragon-Tiger list. */
export async function tellOwnListings(answering: Answering): Promise<void> {
  const { reading, details } = answering
  const { language, markets } = reading
  const ledger = await answering.use('read_review_workspace', {})
  const held = (ledger?.holdings ?? []).flatMap(({ symbol }) => markets.catalogue.findBySymbol(symbol) ?? [])
  // Always joins both lists, holdings first. If the ledger can't be read, the watched shares alone
  // are looked up.
  const own = [...new Set([...held, ...watchedInstruments(reading)])]
  if (own.length === 0) return checkWatchlist(answering)
  const found = await answering.use('read_dragon_tiger_market', {
    date: details.takePastDay({ schedule: MAINLAND }),
    instrumentIds: own.map(({ instrumentId }) => instrumentId),
  })
  if (!found) return tellUnreadable(answering)
  // From here on the date is the one the tool reports, not the one passed in, so the text names
  // the day the list belongs to.
  const { date, listed, evidenceId } = found
  details.missToday(dayOfDateKey(date))
  const list = listText(
    listed.map((instrument) => nameIn(instrument, language)),
    language,
  )
  answering.say(OWN_LISTED[listed.length > 0 ? 'some' : 'none'], { date, list, ref: `[${evidenceId}]` })
  // Blocks are written only if there is something to show; "none of your stocks" stands as a
  // sentence alone.
  if (listed.length > 0) answering.writeBlocks()
}

/**
 * 200 becomes +200.00 and 0 becomes 0.00 without a sign. A negative value brings its own minus,
 * which `withRealMinus` handles.
 */
function signedAmount(value: number): string {
  return `${value > 0 ? '+' : ''}${withRealMinus(formatFixed(value, 2))}`
}

const REVIEW = {
  plan: {
    'zh-CN': '{date} 复盘写下的作战单：',
    'zh-TW': '{date} 複盤寫下的作戰單：',
    en: 'The plan from the review of {date}:',
    ja: '{date}の振り返りで立てた売買プラン：',
    ko: '{date} 복기에서 세운 매매 계획:',
  },
  noPlan: {
    'zh-CN': '{date} 的复盘里还没有作战单。打开「复盘」，在最后一步写下明天的计划。',
    'zh-TW': '{date} 的複盤裡還沒有作戰單。開啟「複盤」，在最後一步寫下明天的計畫。',
    en: 'The review of {date} has no plan yet. Open the daily review and write one in its last step.',
    ja: '{date}の振り返りにはまだ売買プランがありません。振り返りを開き、最後のステップで明日のプランを立ててください。',
    ko: '{date} 복기에는 아직 매매 계획이 없습니다. 복기를 열고 마지막 단계에서 내일의 계획을 세우세요.',
  },
  done: {
    'zh-CN': '{date} 的复盘已完成。',
    'zh-TW': '{date} 的複盤已完成。',
    en: 'The review of {date} is finished.',
    ja: '{date}の振り返りは完了しています。',
    ko: '{date} 복기를 마쳤습니다.',
  },
  missing: {
    'zh-CN': '{date} 没有复盘记录。',
    'zh-TW': '{date} 沒有複盤紀錄。',
    en: 'There is no review of {date}.',
    ja: '{date}の振り返りはありません。',
    ko: '{date}의 복기가 없습니다.',
  },
  open: {
    'zh-CN': '{date} 的复盘还没有完成。说「打开复盘」就能继续。',
    'zh-TW': '{date} 的複盤還沒有完成。說「開啟複盤」就能繼續。',
    en: 'The review of {date} isn\'t finished. Say "Open the review" to go on with it.',
    ja: '{date}の振り返りはまだ完了していません。「振り返りを開いて」で続けられます。',
    ko: "{date} 복기를 아직 마치지 않았습니다. '복기 열어 줘'라고 하면 이어서 할 수 있습니다.",
  },
} satisfies Record<string, Texts>

const PLAN = /作战单|计划|计画|\bplan\b|プラン|계획/i

/**
 * Typed by the plan's own stances, so a stance added there doesn't compile until it has a name
 * here.
 */
const STANCES: Record<BattlePlanItem['stance'], Texts> = {
  probe: { 'zh-CN': '试仓', 'zh-TW': '試單', en: 'Probe', ja: '打診', ko: '탐색' },
  core: { 'zh-CN': '重点', 'zh-TW': '重點', en: 'Core', ja: '本命', ko: '핵심' },
  avoid: { 'zh-CN': '回避', 'zh-TW': '迴避', en: 'Avoid', ja: '回避', ko: '회피' },
  observe: { 'zh-CN': '观察', 'zh-TW': '觀察', en: 'Observe', ja: '様子見', ko: '관망' },
}

export const reviewTopic: Topic = {
  suits: (_, { docs }) => docs.keys(REVIEW_DAY).length > 0,
  example: {
    'zh-CN': '明天的作战单上有什么？',
    'zh-TW': '明天的作戰單上有什麼？',
    en: 'What is my plan for tomorrow?',
    ja: '明日の売買プランは？',
    ko: '내일의 매매 계획은 무엇인가요?',
  },
  async answerMarket(answering) {
    const { details, question, reading } = answering
    const { language } = reading
    const asksPlan = PLAN.test(question)
    // The plan for today was written the evening before.
    const today = zonedDay(reading.markets.endMs, OWN_DAYS.profile.timezone)
    // A plan is stored with the review of the day it was written on. Asked on a Monday, today's
    // plan is therefore looked up under Friday, if that was a trading day. Other questions use the
    // past day they name, if there is one.
    const day =
      asksPlan && details.asksToday
        ? dateKeyOfDay(OWN_DAYS.previousTradingDay(today))
        : details.takePastDay({ schedule: OWN_DAYS })
    const found = await answering.use('read_review_workspace', { date: day })
    if (!found) return tellUnreadable(answering)
    const { date, isBegun, isCompleted, plan, memo } = found
    // That of the present day can still be written.
    if (!isBegun && !asksPlan && day !== undefined) return answering.say(REVIEW.missing, { date })
    // An item without a stance is told as one to observe, the choice that suggests no trade.
    const lines = plan.map(({ name, symbol, stance = 'observe', priceLevel, condition, reason }) => {
      const texts = [`${plainText(name)} ${symbol}`, STANCES[stance][language], priceLevel, condition, reason]
      // Price level, condition and reason may be empty. Those are dropped before joining, so no
      // separator stands without text beside it.
      return `- ${texts.flatMap((text) => (text ? plainText(text) : [])).join(' · ')}`
    })
    // A memo alone counts as a plan: the text then leads to the memo instead of asking the user to
    // write a plan.
    const told = lines.length > 0 || memo ? REVIEW.plan : REVIEW.noPlan
    // Whoever asks for the plan doesn't ask how far the review has come.
    const state = asksPlan ? [] : [fillText(REVIEW[isCompleted ? 'done' : 'open'][language], { date })]
    answering.write(
      [
        ...state,
        fillText(told[language], { date }),
        ...(lines.length > 0 ? ['', ...lines] : []),
        ...(memo ? ['', plainText(memo)] : []),
      ].join('\n'),
    )
  },
}

const SCRIPTS = {
  some: {
    'zh-CN': '你有 {count} 个脚本，最近的是：{list}。',
    'zh-TW': '你有 {count} 個腳本，最近的是：{list}。',
    en: 'Your scripts: {count}. The latest: {list}.',
    ja: 'スクリプトは{count}件です。最近のもの：{list}。',
    ko: '스크립트는 {count}개입니다. 최근: {list}.',
  },
  none: {
    'zh-CN': '你还没有保存的脚本。可以说「写一个 MACD 策略」。',
    'zh-TW': '你還沒有儲存的腳本。可以說「寫一個 MACD 策略」。',
    en: 'You have no saved script yet. Say "Write a strategy with MACD" for a first one.',
    ja: '保存済みのスクリプトはまだありません。「MACDのストラテジーを書いて」と頼めます。',
    ko: "저장된 스크립트가 아직 없습니다. 'MACD 전략을 작성해 줘'라고 할 수 있습니다.",
  },
} satisfies Record<string, Texts>

export const scriptsTopic: Topic = {
  example: {
    'zh-CN': '我有哪些脚本？',
    'zh-TW': '我有哪些腳本？',
    en: 'Which scripts do I have?',
    ja: 'どのスクリプトがありますか？',
    ko: '어떤 스크립트가 있나요?',
  },
  async answerMarket(answering) {
    const { language } = answering.reading
    const { count, scripts } = (await answering.use('read_script_library', {})) ?? { count: 0, scripts: [] }
    // Limits the titles, not the number told: with 12 scripts, the answer says 12 and lists at
    // most 8.
    const titles = scripts.slice(0, MAX_SCRIPTS).map(({ title }) => plainText(title))
    answering.say(SCRIPTS[count > 0 ? 'some' : 'none'], { count, list: listText(titles, language) })
  },
}

const TRAINING: Texts = {
  'zh-CN': '训练题和成绩在工具栏的「训练」里：每天 {count} 题，也可以随时抽一题。题目进行中，Agent 会暂停回答。',
  'zh-TW': '訓練題和成績在工具列的「訓練」裡：每天 {count} 題，也可以隨時抽一題。題目進行中，Agent 會暫停回答。',
  en: 'Questions and results stand under "Training" in the toolbar: {count} official questions a day, and others at any time. The Agent pauses while one is open.',
  ja: '問題と成績はツールバーの「トレーニング」にあります。1日{count}問のほか、いつでも出題できます。問題の途中は、エージェントは回答を休みます。',
  ko: "문제와 성적은 도구 모음의 '트레이닝'에 있습니다. 하루 {count}문제이며 언제든 다른 문제도 풀 수 있습니다. 문제를 푸는 동안 에이전트는 답변을 쉽니다.",
}

/** The service plays the questions and keeps their future to itself, so the agent only says where they are. */
export const trainingTopic: Topic = {
  example: {
    'zh-CN': '今天的训练题在哪里？',
    'zh-TW': '今天的訓練題在哪裡？',
    en: "Where is today's training question?",
    ja: '今日のトレーニングはどこですか？',
    ko: '오늘의 트레이닝 문제는 어디에 있나요?',
  },
  async answerMarket(answering) {
    // The number comes from the official rules, so the sentence keeps in step if they change.
    answering.say(TRAINING, { count: OFFICIAL_QUESTIONS })
  },
}

const GREETING: Texts = {
  'zh-CN': '我能回答图表、个股、大盘和你的自选、持仓、预警，也能改图表、设预警。试试下面的问题。',
  'zh-TW': '我能回答圖表、個股、大盤和你的自選、持股、警示，也能改圖表、設警示。試試下面的問題。',
  en: 'I answer questions about charts, stocks, markets and your own lists, holdings and alerts. I also change charts and set alerts. Try one of these.',
  ja: 'チャート、銘柄、市場、ウォッチリスト、保有銘柄、アラートについてお答えします。チャートの変更やアラートの設定もできます。次の質問を試してください。',
  ko: '차트, 종목, 시장, 관심종목, 보유 종목, 알림에 대해 답합니다. 차트를 바꾸고 알림을 설정할 수도 있습니다. 아래 질문을 해 보세요.',
}
/**
 * The keys are checked like those of other texts, but each language has its own selection of
 * questions, so they aren't translations of one another.
 */
export const TRY: Texts<string[]> = {
  'zh-CN': ['这张图表走势如何？', '今天涨幅超过5%的股票有哪些？', '标出关键价位'],
  'zh-TW': ['這張圖表走勢如何？', '今天漲幅超過5%的股票有哪些？', '標出關鍵價位'],
  en: ['How does the chart stand?', 'Which stocks rose more than 5% today?', 'Mark the key levels'],
  ja: ['このチャートの推移はどうですか？', '今日の市場全体はどうですか？', '節目となる価格はどこですか？'],
  ko: ['이 차트의 흐름은 어때요?', '오늘 증시는 어때요?', '주요 가격대는 어디인가요?'],
}

/** "Thanks, that's all" asks for nothing. */
const LEAVES =
  /谢|辛苦|再见|再会|拜拜|晚安|就这[些样]|没事了|\b(?:thanks?|thx|ty|cheers|bye|goodbye|good night|that['’]?s (?:all|it)|all set|see you)\b|ありがと|感謝|以上です|さようなら|お疲れ|고마|고맙|감사|수고|안녕히/i
/**
 * Guards the farewell: "Thanks, but what about Tesla?" matches `LEAVES` yet still wants something,
 * and the question mark or "what" keeps it from being dismissed.
 */
const ASKS = /[?？吗么]|\b(?:what|who|how|can)\b|何|뭐|무엇/i
const FAREWELL: Texts = {
  'zh-CN': '不客气，随时可以再问。',
  'zh-TW': '不客氣，隨時可以再問。',
  en: "You're welcome. Ask again at any time.",
  ja: 'どういたしまして。いつでも質問してください。',
  ko: '천만에요. 언제든지 다시 물어보세요.',
}

/** Stands last, since a greeting may go before any question. */
export const greetingTopic: Topic = {
  example: { 'zh-CN': '你好', 'zh-TW': '你好', en: 'Hello', ja: 'こんにちは', ko: '안녕하세요' },
  async answerMarket(answering) {
    const { language } = answering.reading
    // Returns before any follow-ups are set, so a goodbye isn't met with new suggestions.
    if (LEAVES.test(answering.question) && !ASKS.test(answering.question)) return answering.say(FAREWELL)
    answering.say(GREETING)
    // `GREETING` refers to questions below it, which are these. They are copied so that a later
    // change to the answer's follow-ups can't alter the shared `TRY` lists.
    answering.followUps = [...TRY[language]]
  },
}
