import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { dateOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { booksOf, type Books, type ShareCounts } from './Books.ts'
import { yearOfQuarter, type Quarter } from './Quarter.ts'

/** What the company is worth at a price, and how that compares with its books as they had been reported before the day. */
export interface Valuation {
  shares: ShareCounts
  marketValue: number
  /** Undefined for a company that lost money, or that has not reported a whole year yet. The same goes for the others. */
  priceEarnings: number | undefined
  priceEarningsTtm: number | undefined
  priceBook: number | undefined
  priceSales: number | undefined
  priceSalesTtm: number | undefined
  /** Its last payout in percent of the market value; 0 when it pays nothing. */
  dividendYield: number
}

export function valueCompany(company: Instrument, day: Day, price: number): Valuation {
  const books = booksOf(company)
  const shares = books.sharesOn(day)
  const marketValue = price * shares.total
  const last = books.lastReportedBefore(day)
  const lastYears = last && lastFourQuarters(books, last.number)
  const wholeYear = last && lastFourQuarters(books, yearEndUpTo(last.number))
  const multipleOf = (amount: number | undefined) => (amount && amount > 0 ? marketValue / amount : undefined)
  return {
    shares,
    marketValue,
    priceEarnings: multipleOf(sumOf(wholeYear, 'netIncome')),
    priceEarningsTtm: multipleOf(sumOf(lastYears, 'netIncome')),
    priceBook: multipleOf(last?.equity),
    priceSales: multipleOf(sumOf(wholeYear, 'revenue')),
    priceSalesTtm: multipleOf(sumOf(lastYears, 'revenue')),
    dividendYield: (100 * lastPaid(books, day)) / marketValue,
  }
}

/** The four quarters that end with this one; undefined for a younger listing. */
export function lastFourQuarters(books: Books, number: number): Quarter[] | undefined {
  const quarters = [3, 2, 1, 0].flatMap((back) => books.quarter(number - back) ?? [])
  return quarters.length === 4 ? quarters : undefined
}

/** The last quarter of the last year that had ended with this quarter. */
function yearEndUpTo(number: number): number {
  return 4 * yearOfQuarter(number + 1) - 1
}

export function sumOf(quarters: readonly Quarter[] | undefined, item: 'netIncome' | 'revenue'): number | undefined {
  return quarters?.reduce((sum, quarter) => sum + quarter[item], 0)
}

function lastPaid(books: Books, day: Day): number {
  const { year } = dateOfDay(day)
  const payouts = [year - 1, year - 2].map((paidYear) => books.payoutFor(paidYear))
  const last = payouts.find((payout) => payout && payout.exDay <= day)
  return last ? last.cash * books.sharesOn(last.recordDay).total : 0
}
