// How a company abroad stands: its valuation beside its past and its industry, what analysts think of it, and what it
// does. The valuation is that of the books and the bars; the analysts are invented.
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import { quoteShares, STOCK_MARKETS, type QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import { readText } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import { boardsOf, isMember, type Board } from '#local-services/market/catalogue/boards.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { lastDayOfQuarter } from '#local-services/market/companies/Quarter.ts'
import { lastFourQuarters, valueCompany, type Valuation } from '#local-services/market/companies/valuation.ts'
import { boardStandings } from '#local-services/market/days/boardStandings.ts'
import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import { splitWhole } from '#local-services/market/splitWhole.ts'
import { dateKeyOfDay, dateOfDay, dayOfDate } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { languageOf, partsOfRevenue, valueToday, type Language, type ResearchRequest } from './research.ts'

/**
 * The sentence in compareWithAverage speaks of two years, so its wording has to change along with
 * this number.
 */
const HISTORY_MONTHS = 24
const MAX_RELATED = 8
const ANALYSTS = { least: 4, most: 34 }
const TREND_MONTHS = 6

/**
 * Built once for each company and handed to every section asked for, so the quotes of the market
 * are gathered once however many sections there are.
 */
interface Subject extends ResearchRequest {
  /** Every share of the same market, with its quote. */
  shares: readonly QuotedShare[]
  /**
   * This is the very object found in shares, not a copy. The sections look for it with === and
   * indexOf, which would miss a copy.
   */
  own: QuotedShare
  industry: Board
  concepts: Board[]
}

/**
 * The keys are both the names a request may give in sections and the fields of the row, so an
 * entry added here can be asked for at once.
 */
const SECTIONS: Record<string, (subject: Subject) => unknown> = {
  valuation: describeValuation,
  ratings: describeRatings,
  company: describeCompany,
  panorama: describePanorama,
  drivers: describeDrivers,
  concepts: describeConcepts,
  events: describeEvents,
}

/** Takes `symbol`, `lang` and `sections`. */
export const securityIntelligence: Dataset = ({ market, query, nowMs }) => {
  const language = languageOf(query['lang'])
  const sections = readText('sections', query['sections']).split(',')
  // Looking at own keys alone keeps inherited names such as toString from passing as sections. The
  // check runs before the generator is made, so a wrong name is refused at once and not after some
  // rows have gone out.
  const unknown = sections.find((section) => !Object.hasOwn(SECTIONS, section))
  if (unknown !== undefined) throw invalid(`There is no section ${unknown}.`)
  const symbol = readText('symbol', query['symbol'])
  function* rows(): Iterable<ReferenceRow | undefined> {
    for (const company of lookUp(market.catalogueAt(nowMs), symbol)) {
      // Finding the market in the list also narrows its type for the calls below. A market outside
      // the list leaves code undefined, then industry too, and the company is passed over.
      const code = STOCK_MARKETS.find((known) => known === company.market)
      const industry = code && boardsOf(code, 'industry').find((board) => isMember(board, company))
      if (!company.sharesOutstanding || !industry) continue
      // The yields of quoteShares pass straight through to whoever reads the rows, and its return
      // value becomes shares.
      const shares = yield* quoteShares(market, code, nowMs)
      const own = shares.find(({ share }) => share.instrumentId === company.instrumentId)
      if (!own) continue
      const concepts = boardsOf(code, 'concept').filter((board) => isMember(board, company))
      const subject = { company, books: booksOf(company), language, market, nowMs, shares, own, industry, concepts }
      const row: ReferenceRow = { symbol: company.displaySymbol, errors: {} }
      for (const section of sections) {
        // The name was checked above, hence the assertion. A section named twice is worked out
        // twice and fills the same field.
        row[section] = SECTIONS[section]!(subject)
        // An undefined carries no row. It hands control back to the reader between sections, each
        // of which may take a while.
        yield undefined
      }
      yield row
    }
  }
  return { rows: rows() }
}

/**
 * Each key becomes part of five column names: pe gives cur_pe, avg_pe, pe_rank, pe_list and
 * pe_tips. A reader may return undefined where a company has no such figure.
 */
const METRICS = {
  pe: (value: Valuation) => value.priceEarningsTtm,
  pb: (value: Valuation) => value.priceBook,
  ps: (value: Valuation) => value.priceSalesTtm,
  /** As a part, not in percent. */
  dvd_yld: (value: Valuation) => value.dividendYield / 100,
}

/** Each figure of today, its average over the months before, and its rank in the industry, where 1 is the highest. */
function describeValuation(subject: Subject) {
  const { company, language, market, nowMs } = subject
  const today = company.schedule.tradingDayOf(nowMs)
  const { year, month } = dateOfDay(today)
  // One value for each month, oldest first and ending with the current one. In March 2025 the
  // first month number is 3 - 24 + 1 = -20, which dayOfDate has to carry back to April 2023.
  // Months without a bar are dropped, so a young company has a shorter history.
  const history = Array.from({ length: HISTORY_MONTHS }, (_, i) => {
    const day = company.schedule.previousTradingDay(dayOfDate(year, month - HISTORY_MONTHS + 1 + i, 1))
    const report = market.day(company, day, nowMs)
    return report && valueCompany(company, day, report.close)
  }).filter((value) => value !== undefined)
  // The peers include the company itself, which does no harm to its rank because a value is never
  // greater than itself.
  const peers = peersOf(subject).map(({ share, price }) => valueCompany(share, today, price))
  const current = valueToday(subject)
  const columns = Object.entries(METRICS).map(([name, read]) => {
    // Months in which this figure is missing fall out, so the lists of two metrics can differ in
    // length and their places need not mean the same month.
    const list = history.flatMap((value) => read(value) ?? [])
    // An empty list gives undefined and not a division by zero, and the column then shows null.
    const average = list.length > 0 ? list.reduce((sum, value) => sum + value, 0) / list.length : undefined
    // The rank is one more than the number of peers with a strictly higher value, so equals share
    // a rank: 30, 20 and 20 give 1, 2 and 2. A peer without the figure counts as 0. The tip stays
    // empty when the value or the average is missing or zero.
    const value = read(current)
    return {
      [`cur_${name}`]: rounded(value),
      [`avg_${name}`]: rounded(average),
      [`${name}_rank`]: value === undefined ? null : 1 + peers.filter((peer) => (read(peer) ?? 0) > value).length,
      [`${name}_list`]: list.map((past) => roundTo(past, 4)),
      [`${name}_tips`]: value && average ? compareWithAverage(value / average - 1, language) : '',
    }
  })
  return Object.assign({ rank_total: peers.length }, ...columns) as ReferenceRow
}

/** They look at the price of a month's first trading day, and keep their view until the next. */
function describeRatings({ company, market, nowMs }: Subject) {
  const { year, month } = dateOfDay(company.schedule.tradingDayOf(nowMs))
  // The symbol alone makes the key, so each company has its own analysts, and their total does not
  // change from month to month.
  const key = hashText(`${company.displaySymbol} analysts`)
  // Months are counted on without a break, so the mood moves smoothly over the new year: December
  // 2024 is 24300 and January 2025 is 24301.
  const monthNumber = 12 * year + month
  const day = company.schedule.previousTradingDay(dayOfDate(year, month, 1))
  const close = market.day(company, day, nowMs)?.close
  // Without a bar on that day there is no price to hang the targets on, and the section stays
  // empty.
  if (close === undefined) return {}
  // Squaring draws the number towards the low end, so that few companies have many analysts. A
  // draw of 0.5 gives 4 + floor(30 × 0.25) = 11.
  const total = ANALYSTS.least + Math.floor((ANALYSTS.most - ANALYSTS.least) * uniform(key, 0) ** 2)
  const moodOf = (at: number) => 0.5 + 0.3 * wave(key, at, 9)
  const mood = moodOf(monthNumber)
  // The weights need not add up to 1: a mood of 0.5 gives 0.5, 0.375, 0.1 and 0.05, or 1.025 in
  // all. The trend below is made of the mood itself, so its last entry, here 50, can differ a
  // little from buy as a part of total.
  const [buy, hold, sell, noOpinion] = splitWhole(total, [mood, 0.75 * (1 - mood), 0.2 * (1 - mood), 0.05])
  // The spread is drawn anew each month from a key of its own. With a close of 100, a mood of 0.5
  // and a spread of 0.2, the targets are 87.5 and 132.5. The high one stays above the low one,
  // since both mood and spread push them apart.
  const spread = 0.1 + 0.2 * uniform(mix(key, 1), monthNumber)
  return {
    total,
    buy,
    hold,
    sell,
    no_opinion: noOpinion,
    target_low: roundTo(close * (0.85 + 0.25 * mood - spread / 2), 2),
    target_high: roundTo(close * (0.95 + 0.35 * mood + spread), 2),
    close,
    date: dateKeyOfDay(day),
    /** The part that says buy, in percent, oldest month first. */
    trend: Array.from({ length: TREND_MONTHS }, (_, i) => Math.round(100 * moodOf(monthNumber - TREND_MONTHS + 1 + i))),
  }
}

function describeCompany(subject: Subject) {
  const { company, books, language, nowMs, industry, own } = subject
  const [latest] = books.reportedQuarters(nowMs)
  // This is missing when nothing has been reported or four quarters are not to be had, and
  // historical is then an empty object.
  const year = latest && lastFourQuarters(books, latest.number)
  // The assertion on year holds because historical calls this only after testing it. Keep that
  // test if the calls are moved.
  const partsOf = (kind: 'business' | 'region') =>
    partsOfRevenue(company, year!, kind, language).map((part) => ({ ...part, currency: company.currency }))
  const { zh, en } = company.names
  const profile =
    language === 'zh'
      ? `${zh}是一家虚构的${industry.names.zh}企业，总部与业务均为模拟数据。`
      : `${en} is an invented company in ${industry.names.en.toLowerCase()}. All its figures are simulated.`
  return {
    basic_info: { name: company.names[language], profile },
    company_profile: { company_name_en: en, company_name_zhcn: zh, profile, company_desc: profile },
    related: peersOf(subject)
      .filter((peer) => peer !== own)
      .slice(0, MAX_RELATED)
      .map(({ share }) => ({ counter_id: share.displaySymbol, name: share.names[language] })),
    historical: year ? { currency: company.currency, business: partsOf('business'), regionals: partsOf('region') } : {},
  }
}

function describePanorama(subject: Subject) {
  const { language, industry, concepts, own } = subject
  const peers = peersOf(subject)
  // The sorted copy leaves peers as it was. Rank 1 is the largest rise: among changes of 3, 1 and
  // -2, the company with 1 is second. Unchanged shares count neither as risen nor as fallen, so
  // those two numbers may add up to less than stock_num.
  const byChange = peers.toSorted((a, b) => b.changePct - a.changePct)
  return {
    belonged_industry: {
      counter_id: industry.code,
      name: industry.names[language],
      rank: byChange.indexOf(own) + 1,
      stock_num: peers.length,
      rise_num: peers.filter(({ changePct }) => changePct > 0).length,
      fall_num: peers.filter(({ changePct }) => changePct < 0).length,
    },
    tags: concepts.map(({ names }) => names[language]),
    concepts: { list: concepts.map(({ code, names }) => ({ counter_id: code, name: names[language] })) },
  }
}

/** The changes of the concepts, and what their buyers took beyond their sellers. */
function describeConcepts({ company, concepts, language, shares }: Subject) {
  const standings = boardStandings(shares, company.market, 'concept')
  // Going through the company's own concepts keeps their order, and one without a standing drops
  // out. Boards are compared as objects, so both lists must hold the same ones. The inflow is 5%
  // of the turnover of rising members less that of falling ones: 200 against 80 gives 6.
  const tags = concepts
    .flatMap((concept) => standings.find(({ board }) => board === concept) ?? [])
    .map(({ board, members, changePct }) => ({
      counter_id: board.code,
      name: board.names[language],
      chg: roundTo(changePct, 2),
      inflow: Math.round(
        0.05 * members.reduce((sum, member) => sum + member.turnover * Math.sign(member.changePct), 0),
      ),
    }))
  return { concept: { tags } }
}

function describeDrivers({ company, books, language, nowMs, industry, concepts }: Subject) {
  const [latest] = books.reportedQuarters(nowMs)
  // Just the names of the parts are used here, so the latest quarter is enough. Without a report
  // the industry is still shown, with no children.
  const parts = latest ? partsOfRevenue(company, [latest], 'business', language) : []
  return {
    node: {
      title: company.names[language],
      children: [
        { title: industry.names[language], children: parts.map(({ name }) => ({ title: name })) },
        ...concepts.map(({ names }) => ({ title: names[language] })),
      ],
    },
  }
}

/** The payouts and reports of the last year, and those whose dates are known. */
function describeEvents({ company, books, language, nowMs }: Subject) {
  const today = company.schedule.tradingDayOf(nowMs)
  const reports = books
    .reportedQuarters(nowMs)
    .slice(0, 4)
    .map(({ number }) => ({
      day: books.announcedDay(number),
      type: language === 'zh' ? '财报' : 'Earnings',
      text: describeReport(number, language),
    }))
  const { year } = dateOfDay(today)
  // A payout is dated in the year after the one it is for, so these two years cover what was paid
  // this year and last.
  const payouts = [year - 1, year - 2].flatMap((paidYear) => {
    const payout = books.payoutFor(paidYear)
    // The ex-dividend day may be told only once its notice is out. It can still lie ahead then,
    // and such an item is marked as expected below.
    if (!payout || !books.isAnnounced(payout.datedDay, nowMs)) return []
    const text =
      language === 'zh'
        ? `除息，每股派${payout.cash} ${company.currency}`
        : `Ex-dividend, ${payout.cash} ${company.currency} per share`
    return { day: payout.exDay, type: language === 'zh' ? '分红' : 'Dividend', text }
  })
  // Newest first, which puts days still ahead at the top. The id is made of the type and the day,
  // and as the type is a translated word, the same event has another id in the other language.
  const items = [...reports, ...payouts]
    .sort((a, b) => b.day - a.day)
    .map(({ day, type, text }) => ({
      id: `${type}-${day}`,
      date: dateKeyOfDay(day),
      date_str: dateKeyOfDay(day),
      act_desc: text,
      act_type: type,
      date_type: day > today ? (language === 'zh' ? '预计' : 'Expected') : '',
      is_delay: false,
      live: false,
    }))
  return { items }
}

function describeReport(number: number, language: Language): string {
  const { year } = dateOfDay(lastDayOfQuarter(number))
  // Quarter numbers run on from year to year, four to each, and the remainder counts from 0: 8103
  // leaves 3 and is the fourth quarter.
  const quarter = (number % 4) + 1
  return language === 'zh' ? `${year}年第${quarter}季度业绩` : `Results of Q${quarter} ${year}`
}

/** The shares of the same industry, this one among them. */
function peersOf({ shares, industry }: Subject): QuotedShare[] {
  // Filtering keeps the objects of shares themselves, which is why own can be found in the result
  // by identity.
  return shares.filter(({ share }) => isMember(industry, share))
}

/**
 * The distance is a part of the average: a value of 18 against 20 gives -0.1 and reads as 10%
 * below. A distance of exactly 0 reads as 0% above.
 */
function compareWithAverage(distance: number, language: Language): string {
  const percent = Math.round(100 * Math.abs(distance))
  if (language === 'zh') return `比近两年平均${distance < 0 ? '低' : '高'}${percent}%`
  return `${percent}% ${distance < 0 ? 'below' : 'above'} the average of the last two years`
}

/**
 * Null keeps the column in the row when it is written as JSON, where an undefined field would
 * vanish.
 */
function rounded(value: number | undefined): number | null {
  return value === undefined ? null : roundTo(value, 4)
}
