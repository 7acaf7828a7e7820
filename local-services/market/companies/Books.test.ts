/*
 * Runs the invented books of all stocks in one catalogue through rules that must hold whatever the
 * random numbers give. A shared generator walks each company's quarters backwards, and three of
 * the tests collect named faults in a list, so that a failure shows every broken case at once. The
 * seasons test instead reads a fixed span of years.
 */
import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { booksOf } from './Books.ts'
import { holdingsAt } from './holders.ts'
import { lastDayOfQuarter, type Quarter } from './Quarter.ts'
import { ratiosOf } from './ratios.ts'

const companies = new Catalogue(dayOfDate(2027, 6, 30)).instruments.filter(({ type }) => type === 'stock')
/**
 * Quarters count from zero within a year, so this is 8109, the second quarter of 2027, which ends
 * on the catalogue's day.
 */
const LAST_NUMBER = 4 * 2027 + 1

function* allQuarters() {
  for (const company of companies) {
    const books = booksOf(company)
    // Ends at the listing, before which `quarter` gives undefined. The first call already works
    // out all the earlier quarters, since each builds on the one before.
    for (let number = LAST_NUMBER; books.quarter(number); number--)
      yield { books, name: `${company.displaySymbol} ${number}`, quarter: books.quarter(number)! }
  }
}

test('every balance balances, cash follows the cash flow, and profit that is not paid out stays', () => {
  const faults: string[] = []
  for (const { books, name, quarter } of allQuarters()) {
    // For a company's first quarter this is the opening balance, so that quarter is checked as
    // well.
    const before = books.balanceBefore(quarter.number)
    const { assets, liabilities, equity, cash, receivables, inventories, fixedAssets, goodwill, otherAssets } = quarter
    // Exact equality works because the books round each amount to whole units and take cash as the
    // remainder.
    const holds = {
      balance: assets === liabilities + equity,
      assets: assets === cash + receivables + inventories + fixedAssets + goodwill + otherAssets,
      cash: cash - before.cash === quarter.operatingCash + quarter.investingCash + quarter.financingCash,
      equity: equity - before.equity === quarter.netIncome - quarter.dividends,
      amounts: Math.min(cash, equity, liabilities, quarter.revenue, fixedAssets, goodwill, otherAssets) > 0,
    }
    for (const [rule, isMet] of Object.entries(holds)) if (!isMet) faults.push(`${name}: ${rule}`)
  }
  expect(faults).toEqual([])
})

test('no ratio is absurd, and some companies lose money', () => {
  const faults: string[] = []
  const losing = new Set<string>()
  // Percentages of a single quarter: a return on equity of 15 here would be about 60 in a year.
  const limits = {
    grossMargin: [3, 95],
    netMargin: [-40, 70],
    returnOnEquity: [-15, 15],
    debtToAssets: [5, 96],
  } as const
  for (const { books, name, quarter } of allQuarters()) {
    const ratios = ratiosOf(books, [quarter])
    if (quarter.netIncome < 0) losing.add(books.company.displaySymbol)
    if (quarter.netIncome < 0 && books.company.dividends) faults.push(`${name} pays from a loss`)
    for (const [ratio, value] of Object.entries(ratios))
      if (value !== undefined && !Number.isFinite(value)) faults.push(`${name}: ${ratio} is ${value}`)
    for (const [ratio, [least, most]] of Object.entries(limits)) {
      const value = ratios[ratio as keyof typeof limits]
      if (value !== undefined && (value < least || value > most)) faults.push(`${name}: ${ratio} is ${value}`)
    }
  }
  expect(faults).toEqual([])
  expect(losing.size / companies.length).toBeGreaterThan(0.05)
  expect(losing.size / companies.length).toBeLessThan(0.25)
})

test('the seasons of a year repeat', () => {
  const busiest = (year: number, quarters: (Quarter | undefined)[]) =>
    quarters
      .slice(4 * year, 4 * year + 4)
      .reduce((best, quarter, i, all) => (quarter!.revenue > all[best]!.revenue ? i : best), 0)
  const spirits = companies.filter(({ model }) => model.sector === 'Food and beverages')
  const first = spirits.map((company) => {
    const quarters = Array.from({ length: 12 }, (_, i) => booksOf(company).quarter(4 * 2023 + i))
    // A year that began before the listing counts as 0 and so passes. If its first quarter exists,
    // the later ones do too.
    return [0, 1, 2].map((year) => (quarters[4 * year] ? busiest(year, quarters) : 0))
  })
  expect(first.flat().every((quarter) => quarter === 0)).toBe(true)
})

test('holders never have more shares than there are, nor more to trade than float', () => {
  const faults: string[] = []
  for (const { books, name, quarter } of allQuarters()) {
    if (books.company.assetClass !== 'cn-stock') continue
    const { total, float, free } = books.sharesOn(lastDayOfQuarter(quarter.number))
    const holdings = holdingsAt(books, quarter.number)
    const sumOf = (item: 'shares' | 'floating') => holdings.reduce((sum, holding) => sum + holding[item], 0)
    // The ten share 95% of `float - free`, and each strays by at most 5%, so they reach no more
    // than 0.95 × 1.05 = 0.9975 of it.
    if (sumOf('shares') > total || sumOf('floating') > float - free || float > total) faults.push(name)
  }
  expect(faults).toEqual([])
})
