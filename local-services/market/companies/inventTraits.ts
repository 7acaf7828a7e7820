import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { hashText, uniform } from '#local-services/market/random.ts'
import { dateOfDay } from '#packages/core/markets/zones/days.ts'
import { industryBooksOf, type IndustryBooks } from './industryBooks.ts'

/** What lasts in a company's books. */
export interface CompanyTraits {
  /** The key of every random number about its books. */
  key: number
  industry: IndustryBooks
  /** It loses money in some years. */
  isTroubled: boolean
  /** The part of a year's profit that it pays out. */
  paidOut: number
  /** A year's revenue, as a multiple of the equity. */
  salesPerEquity: number
  netMargin: number
  grossMargin: number | undefined
  /** The liabilities, as a multiple of the equity. */
  borrowed: number
  /** The equity with which its books begin. */
  firstEquity: number
  /** By what its equity is multiplied in a usual year. */
  growth: number
}

/** In this year, prices and profits stand in their industry's usual proportion. */
const ANCHOR_YEAR = 2026
/** The return on equity of an average company. Its industry's margin goes with it. */
const USUAL_RETURN = 0.1
const MIN_PRICE_TO_BOOK = 0.5
const TROUBLED = { share: 0.12, returnOnEquity: 0.045, priceToBook: 1.6 }

/** Invented like the company itself, and the same under every seed. */
export function inventTraits(company: Instrument): CompanyTraits {
  const { displaySymbol, names, dividends, model, listedDay, sharesOutstanding = 0 } = company
  const key = hashText(`${displaySymbol} books`)
  const trait = (index: number) => uniform(key, -index)
  const industry = industryBooksOf(model.sector!)
  const isTroubled = !dividends && (names.zh.includes('ST') || trait(1) < TROUBLED.share)
  const returnOnEquity = isTroubled
    ? TROUBLED.returnOnEquity
    : dividends
      ? 0.085 + 0.07 * trait(2)
      : 0.035 + 0.05 * trait(2)
  const paidOut = dividends ? 0.3 + 0.35 * trait(3) : 0
  const salesPerEquity = (USUAL_RETURN / industry.netMargin) * (0.85 + 0.3 * trait(4))
  const equityShare = Math.max(0.06, (1 - industry.debt) * (0.85 + 0.3 * trait(5)))

  const priceToBook = isTroubled
    ? TROUBLED.priceToBook
    : Math.max(MIN_PRICE_TO_BOOK, returnOnEquity * industry.priceEarnings * (0.7 + 0.6 * trait(6)))
  const { year } = dateOfDay(listedDay)
  const growth = 1 + returnOnEquity * (1 - paidOut)
  const usualValue = sharesOutstanding * model.referencePrice
  return {
    key,
    industry,
    isTroubled,
    paidOut,
    salesPerEquity,
    netMargin: returnOnEquity / salesPerEquity,
    grossMargin: industry.grossMargin && industry.grossMargin * (0.9 + 0.2 * trait(7)),
    borrowed: (1 - equityShare) / equityShare,
    firstEquity: Math.round(usualValue / priceToBook / growth ** Math.max(0, ANCHOR_YEAR - year)),
    growth,
  }
}
