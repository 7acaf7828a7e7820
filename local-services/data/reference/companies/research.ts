// What a research vendor tells of a company abroad, out of the same books. Each figure names its unit, scale and currency,
// because clients show no amount without them.
import { compactDate } from '#local-services/data/dates.ts'
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Dataset, DatasetRequest } from '#local-services/data/reference/Dataset.ts'
import { readChoice, readText, readWhole } from '#local-services/http/readRequest.ts'
import { INDUSTRIES, inventName } from '#local-services/market/catalogue/companies.ts'
import type { Instrument, Names } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf, type Books } from '#local-services/market/companies/Books.ts'
import { estimateQuarter } from '#local-services/market/companies/estimates.ts'
import { lastDayOfQuarter, yearOfQuarter, type Quarter } from '#local-services/market/companies/Quarter.ts'
import { addUpQuarters, ratiosOf } from '#local-services/market/companies/ratios.ts'
import { lastFourQuarters, sumOf, valueCompany, type Valuation } from '#local-services/market/companies/valuation.ts'
import { hashText, uniform, wave } from '#local-services/market/random.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { splitWhole } from '#local-services/market/splitWhole.ts'
import { dateOfDay } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { RESEARCH_ITEMS, type PeriodFacts, type Unit } from './researchItems.ts'

/**
 * These are the keys of Names, so a language can index any pair of names directly.
 */
export type Language = keyof Names

/**
 * How many quarters make up one period of each type.
 */
const PERIOD_TYPES = { fq: 1, fh: 2, fy: 4 } as const
const DEFAULT_PERIODS = 8
const MAX_PERIODS = 40
const SOURCE = 'infoway'

/** A quarter, half a year or a year that has been reported. */
interface Period {
  /** 2025Q4, 2025H2 or 2025. */
  key: string
  /**
   * Oldest first, so the last entry is the quarter that closes the period.
   */
  quarters: Quarter[]
}

export interface ResearchRequest {
  company: Instrument
  books: Books
  language: Language
  market: SimulatedMarket
  nowMs: number
}

/**
 * Each name takes the weight at its own place in SEGMENT_WEIGHTS, so a group can have no more
 * names than there are weights.
 */
const SEGMENTS = {
  business: [
    { zh: '主要产品', en: 'Main products' },
    { zh: '新产品', en: 'New products' },
    { zh: '服务', en: 'Services' },
  ],
  region: [
    { zh: '本土市场', en: 'Home market' },
    { zh: '亚太其他地区', en: 'Rest of Asia Pacific' },
    { zh: '欧洲', en: 'Europe' },
    { zh: '美洲', en: 'Americas' },
  ],
}
/**
 * The three business parts use the first three weights, which add up to 0.94. That is fine because
 * splitWhole is given weights to share by, not parts of one.
 */
const SEGMENT_WEIGHTS = [0.62, 0.2, 0.12, 0.06]

/** One row, and for an instrument that is no company only the facts of its listing. */
export const symbolInfo: Dataset = (request) => {
  const { market, query, nowMs } = request
  const language = languageOf(query['lang'])
  const rows = lookUp(market.catalogueAt(nowMs), readText('symbol', query['symbol'])).map(
    (instrument): ReferenceRow => {
      const { displaySymbol, names, exchange, currency, lotSize } = instrument
      const listing = {
        symbol: displaySymbol,
        name_local: ['HK', 'TW'].includes(instrument.market) ? names.zh : names.en,
        exchange,
        currency,
        lot_size: lotSize,
      }
      // An instrument without shares outstanding has no books to read, so it must not reach
      // describeCompany.
      return instrument.sharesOutstanding
        ? { ...listing, ...describeCompany({ ...request, company: instrument, books: booksOf(instrument), language }) }
        : listing
    },
  )
  return { rows }
}

/** The last result and what is expected of the next. */
export const earningStatus = researchRows(function* ({ company, books, nowMs }) {
  const [latest] = books.reportedQuarters(nowMs)
  if (!latest) return
  // The result and the estimate are both divided by this one count, so the two figures per share
  // differ by income alone.
  const shares = books.sharesOn(lastDayOfQuarter(latest.number)).total
  // There may be no estimate, and the two fields for the next quarter are then null while the row
  // still goes out.
  const next = estimateQuarter(books, latest.number + 1)
  yield {
    latestReportedPeriod: quarterKey(latest.number),
    latestEpsActual: roundTo(latest.netIncome / shares, 4),
    latestRevenueActual: latest.revenue,
    nextPeriod: quarterKey(latest.number + 1),
    nextEpsEstimate: next ? roundTo(next.netIncome / shares, 4) : null,
    nextRevenueEstimate: next?.revenue ?? null,
    ...documented(company, books, latest, quarterKey(latest.number), 'currency'),
  }
})

export const statistics = researchRows(function* (request, periods) {
  const { company, books, language, market, nowMs } = request
  const today = valueToday(request)
  // Periods come newest first, so age 0 is the latest one, the sole period whose items can carry a
  // current value.
  for (const [age, { key, quarters }] of periods.entries()) {
    const statement = addUpQuarters(quarters)
    const year = lastFourQuarters(books, statement.number)
    // Asking from the day after the period's end lets the last day itself count when it is a
    // trading day.
    const day = company.schedule.previousTradingDay(lastDayOfQuarter(statement.number) + 1)
    const report = market.day(company, day, nowMs)
    // The facts are gathered once for each period and read by every item. Without a bar there is
    // no value, and without four quarters no lastYear, so items have to cope with either missing.
    const facts: PeriodFacts = {
      statement,
      ratios: ratiosOf(books, quarters),
      value: report && valueCompany(company, day, report.close),
      lastYear: year && addUpQuarters(year),
    }
    for (const { id, names, group, unit, read, readYear } of RESEARCH_ITEMS) {
      const value = read(facts)
      // An item that cannot be worked out gets no row at all, rather than one with a null.
      if (value === undefined) continue
      // Only what moves with the price has a value of today; what flows has one of the last four quarters.
      const now = age === 0 && group.match(/^(?:key_stats|valuation)/) ? read({ ...facts, value: today }) : undefined
      // This stays undefined when the item has no yearly reading or the four quarters are missing.
      // The test below is against undefined, so a sum of 0 is still shown.
      const ttm = readYear && facts.lastYear && readYear(facts.lastYear)
      yield {
        itemId: id,
        itemName: names[language],
        itemGroup: group,
        itemValue: roundTo(value, 4),
        ...(now !== undefined && { currentValue: roundTo(now, 4) }),
        ...(ttm !== undefined && { ttm }),
        ...documented(company, books, statement, key, unit),
      }
    }
    // Gives control back to the reader after each period without adding a row.
    yield undefined
  }
})

export const earnings = researchRows(function* ({ company, books }, periods) {
  for (const { key, quarters } of periods) {
    const { revenue, netIncome, number } = addUpQuarters(quarters)
    // Actual and estimated income are divided by the same count, that of the period's end. The
    // surprise can therefore be taken from the incomes themselves and holds per share as well.
    const shares = books.sharesOn(lastDayOfQuarter(number)).total
    const estimates = quarters.map((quarter) => estimateQuarter(books, quarter.number))
    // All the quarters need an estimate. If a year had just three of its four, their sum would
    // fall short and make the actual figures look like a large surprise, so the whole estimate is
    // null instead.
    const expected = estimates.every((estimate) => estimate !== undefined)
      ? estimates.reduce((sum, one) => ({
          revenue: sum.revenue + one.revenue,
          netIncome: sum.netIncome + one.netIncome,
        }))
      : undefined
    // Against an estimate of zero or a loss a percentage would tell nothing, so the answer is
    // null, and a missing estimate ends up there through its default of 0. An actual 110 against
    // an expected 100 gives 10.
    const surpriseOf = (actual: number, estimate = 0) =>
      estimate > 0 ? roundTo(100 * (actual / estimate - 1), 2) : null
    yield {
      periodKey: key,
      epsActual: roundTo(netIncome / shares, 4),
      epsEstimate: expected ? roundTo(expected.netIncome / shares, 4) : null,
      epsPercentage: surpriseOf(netIncome, expected?.netIncome),
      revenueActual: revenue,
      revenueEstimate: expected?.revenue ?? null,
      revenuePercentage: surpriseOf(revenue, expected?.revenue),
      reported: true,
      ...documented(company, books, quarters.at(-1)!, key, 'currency'),
    }
  }
})

/** Newest first, from the notice of its dates on. */
export const dividendPayouts = researchRows(function* ({ company, books, nowMs }, periods) {
  // Of the periods just their number is used, as the count of years to look back, whatever their
  // type. In 2025 eight periods reach from the payout for 2024 back to that for 2017, or to the
  // year of listing if that is later.
  const { year } = dateOfDay(company.schedule.tradingDayOf(nowMs))
  for (
    let paidYear = year - 1;
    paidYear >= year - periods.length && paidYear >= dateOfDay(company.listedDay).year;
    paidYear--
  ) {
    const payout = books.payoutFor(paidYear)
    // A year without a payout, or whose dates are not out yet, is skipped without ending the
    // search.
    if (!payout || !books.isAnnounced(payout.datedDay, nowMs)) continue
    // The row is dated by the last quarter of the year the payout is for: 4 × 2024 + 3 = 8099 is
    // the fourth quarter of 2024. That quarter must be in the books.
    yield {
      exDate: compactDate(payout.exDay),
      recordDate: compactDate(payout.recordDay),
      paymentDate: compactDate(payout.exDay),
      amount: payout.cash,
      ...documented(company, books, books.quarter(4 * paidYear + 3)!, String(paidYear), 'currency_per_share'),
    }
  }
})

/** The parts of each group add up to the period's revenue. */
export const revenueParts = researchRows(function* ({ company, books, language }, periods) {
  for (const { key, quarters } of periods) {
    for (const kind of ['business', 'region'] as const) {
      // The ids count from 1 within each kind, as business_1 or region_4, and stay with the same
      // name in every period because the order of SEGMENTS is fixed.
      for (const [i, { name, value }] of partsOfRevenue(company, quarters, kind, language).entries()) {
        yield {
          itemId: `${kind}_${i + 1}`,
          itemName: name,
          itemGroup: `revenue_by_${kind}`,
          itemValue: value,
          ...documented(company, books, quarters.at(-1)!, key, 'currency'),
        }
      }
    }
  }
})

export function partsOfRevenue(
  { displaySymbol }: Instrument,
  quarters: readonly Quarter[],
  kind: keyof typeof SEGMENTS,
  language: Language,
): { name: string; value: number }[] {
  const { revenue, number } = addUpQuarters(quarters)
  // The kind is part of the key, so the business parts and the regions of one company move
  // independently.
  const key = hashText(`${displaySymbol} ${kind}`)
  // Each part has a wave of its own that moves with the quarter number, so the mix shifts over
  // time while the base weights keep their say.
  const weights = SEGMENTS[kind].map((_, i) => SEGMENT_WEIGHTS[i]! * (1 + 0.35 * wave(key + i, number, 12)))
  // The split is made in whole numbers. With all waves at 0, a revenue of 940 falls into business
  // parts of 620, 200 and 120.
  const values = splitWhole(revenue, weights)
  return SEGMENTS[kind].map((names, i) => ({ name: names[language], value: values[i]! }))
}

/**
 * Exactly zh-CN gives Chinese. Everything else is answered in English, a missing language
 * included.
 */
export function languageOf(text: string | undefined): Language {
  return text === 'zh-CN' ? 'zh' : 'en'
}

/** By the last price. */
export function valueToday({ company, market, nowMs }: Omit<ResearchRequest, 'language' | 'books'>): Valuation {
  // This takes the last quoted price, where the valuations of past days take that day's close.
  return valueCompany(company, company.schedule.tradingDayOf(nowMs), market.quote(company, nowMs).last)
}

function describeCompany(request: ResearchRequest): ReferenceRow {
  const { company, books, language, nowMs } = request
  // Here market is the code of the company's exchange area, such as HK, and not the simulated
  // market of the request.
  const { displaySymbol, market, industry, listedDay, names } = company
  const value = valueToday(request)
  const [latest] = books.reportedQuarters(nowMs)
  // Undefined until four quarters can be had, and the yearly earnings per share are then left to
  // perShare, which turns undefined into null.
  const lastYear = latest && lastFourQuarters(books, latest.number)
  // Divides by the shares of today, while earnings and earningStatus take the count at the end of
  // the quarter. After new shares the same income can thus give different figures per share.
  const perShare = (amount: number | undefined) =>
    amount === undefined ? null : roundTo(amount / value.shares.total, 4)
  // The invented facts all hang on this key, each with a number of its own: 1 for the chief, 2 for
  // the employees, 3 for the founding year. Reusing a number would tie two facts together.
  const key = hashText(`${displaySymbol} company`)
  const chief = inventName(Math.floor(667 * uniform(key, 1)), { trade: { zh: '', en: '' } })
  // Cubing the draw makes large staffs rare: 0.5 gives 300 + 7,500 = 7,800. The founding year lies
  // at least four years before the listing, so a draw of 0.5 and a listing in 2010 give 1991. The
  // website ends in .example, a name reserved for examples, so it leads to nobody's real site.
  return {
    industry: INDUSTRIES.find(({ zh }) => zh === industry)?.[language],
    total_shares: value.shares.total,
    circulating_shares: value.shares.float,
    hk_shares: market === 'HK' ? value.shares.total : null,
    market_cap: Math.round(value.marketValue),
    eps: perShare(latest?.netIncome),
    eps_ttm: perShare(sumOf(lastYear, 'netIncome')),
    bps: perShare(latest?.equity),
    ceo: chief[language].trim(),
    total_employees: 300 + Math.round(60_000 * uniform(key, 2) ** 3),
    founded: String(dateOfDay(listedDay).year - 4 - Math.floor(30 * uniform(key, 3))),
    website: `https://www.${names.en.toLowerCase().replace(/[^a-z]/g, '')}.example`,
  }
}

/**
 * Wraps a generator of rows into a dataset: it reads the shared parameters, finds the companies
 * and works out their periods, so that rowsOf deals with one company at a time.
 */
function researchRows(
  rowsOf: (request: ResearchRequest, periods: Period[]) => Iterable<ReferenceRow | undefined>,
): Dataset {
  return ({ market, query, nowMs }: DatasetRequest) => {
    // The parameters are read before the generator exists, so a bad one is refused when the
    // dataset is called and not at the first row.
    const symbol = readText('symbol', query['symbol'])
    const type = readChoice('period_type', query['period_type'] ?? 'fq', ['fq', 'fh', 'fy'])
    const count = readWhole('periods', query['periods'], 1, MAX_PERIODS) ?? DEFAULT_PERIODS
    const language = languageOf(query['lang'])
    function* rows() {
      for (const company of lookUp(market.catalogueAt(nowMs), symbol)) {
        // What has no shares outstanding is no company and has no books, so it gives no rows and
        // no error.
        if (!company.sharesOutstanding) continue
        const books = booksOf(company)
        yield* rowsOf({ company, books, language, market, nowMs }, reportedPeriods(books, type, count, nowMs))
      }
    }
    return { rows: rows() }
  }
}

/** Newest first, without one that lacks a quarter. */
function reportedPeriods(books: Books, type: keyof typeof PERIOD_TYPES, count: number, nowMs: number): Period[] {
  const length = PERIOD_TYPES[type]
  const quarters = books.reportedQuarters(nowMs)
  const periods: Period[] = []
  for (const [i, { number }] of quarters.entries()) {
    if (periods.length === count) break
    // A period must end where its type does. A year closes with a number that leaves 3 when
    // divided by 4, a half with an odd one, and a quarter anywhere. The second test drops a period
    // whose older quarters are not in the list.
    if ((number + 1) % length !== 0 || i + length > quarters.length) continue
    // The list runs newest first, so the slice is turned round to put the closing quarter last. If
    // 8102 is the newest, the first full year is 8096 to 8099, the three later quarters being
    // passed over.
    periods.push({ key: periodKey(type, number), quarters: quarters.slice(i, i + length).reverse() })
  }
  return periods
}

function periodKey(type: keyof typeof PERIOD_TYPES, lastNumber: number): string {
  if (type === 'fy') return String(yearOfQuarter(lastNumber))
  // A half closes with its second or fourth quarter, so the remainder is 1 for H1 and 3 for H2.
  return type === 'fh' ? `${yearOfQuarter(lastNumber)}H${lastNumber % 4 === 1 ? 1 : 2}` : quarterKey(lastNumber)
}

function quarterKey(number: number): string {
  return `${yearOfQuarter(number)}Q${(number % 4) + 1}`
}

/**
 * The quarter handed in dates the row, so for a longer period it has to be the closing one. The
 * moment in asOf is when that quarter was announced, not when the request came. Currency is added
 * for units that begin with that word, such as currency_per_share; for the others the spread adds
 * nothing.
 */
function documented({ currency }: Instrument, books: Books, { number }: Quarter, period: string, unit: Unit) {
  return {
    period,
    periodDate: compactDate(lastDayOfQuarter(number)),
    source: SOURCE,
    asOf: books.announcedMs(number),
    unit,
    unitSource: 'documented',
    scale: 1,
    scaleSource: 'documented',
    ...(unit.startsWith('currency') && { currency, currencySource: 'documented' }),
  }
}
