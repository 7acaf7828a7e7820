// What the books of each industry look like. The industries are those of `catalogue/companies.ts`.

export interface IndustryBooks {
  /** The part of the revenue that is left after the cost of the goods. Banks and brokers sell none. */
  grossMargin: number | undefined
  netMargin: number
  /** The part of the assets that is borrowed. */
  debt: number
  /** A usual price, in yearly earnings. */
  priceEarnings: number
  /** Each quarter's part of the year's revenue, times four. */
  seasons: readonly [number, number, number, number]
  /** Parts of the assets. What is left is cash. */
  receivables: number
  inventories: number
  fixedAssets: number
  otherAssets: number
}

const STEADY = [0.94, 1, 1.01, 1.05] as const
const SUMMER = [0.85, 1.12, 1.08, 0.95] as const
const YEAR_END = [0.72, 0.95, 0.98, 1.35] as const
const NEW_YEAR = [1.25, 0.85, 0.9, 1] as const

/** Margins, debt and assets in percent. */
type Row = [
  grossMargin: number | undefined,
  netMargin: number,
  debt: number,
  priceEarnings: number,
  seasons: IndustryBooks['seasons'],
  receivables: number,
  inventories: number,
  fixedAssets: number,
  otherAssets: number,
]

const ROWS: Record<string, Row> = {
  'Food and beverages': [58, 24, 28, 26, NEW_YEAR, 4, 18, 20, 12],
  Banks: [undefined, 36, 92, 6.5, STEADY, 0, 0, 1, 90],
  Semiconductors: [36, 13, 32, 42, STEADY, 12, 14, 30, 14],
  'Health care': [52, 13, 32, 30, STEADY, 14, 12, 20, 22],
  Automobiles: [17, 5, 58, 19, YEAR_END, 18, 13, 25, 16],
  Software: [46, 9, 36, 44, YEAR_END, 22, 6, 8, 24],
  'Power equipment': [23, 8, 54, 23, YEAR_END, 24, 15, 20, 14],
  'Real estate': [22, 6, 74, 11, YEAR_END, 5, 50, 6, 24],
  Metals: [15, 5.5, 50, 17, STEADY, 8, 18, 35, 20],
  Media: [35, 9, 34, 27, SUMMER, 15, 5, 8, 30],
  'Financial services': [undefined, 30, 76, 16, STEADY, 0, 0, 1, 70],
  'Home appliances': [28, 8.5, 56, 14, SUMMER, 14, 13, 14, 16],
  Chemicals: [21, 7.5, 46, 18, STEADY, 10, 12, 40, 16],
  Machinery: [27, 8.5, 48, 23, STEADY, 22, 18, 17, 13],
  Defense: [25, 7.5, 45, 46, YEAR_END, 28, 24, 16, 10],
  Telecommunications: [31, 8.5, 45, 20, STEADY, 12, 5, 42, 16],
  Transport: [17, 8, 50, 14, SUMMER, 7, 2, 50, 24],
  Agriculture: [14, 4, 50, 24, YEAR_END, 4, 22, 35, 15],
  'Coal and oil': [30, 12, 46, 9.5, STEADY, 6, 5, 45, 22],
  Retail: [21, 2.2, 60, 21, NEW_YEAR, 6, 20, 20, 30],
}

const BOOKS = new Map(Object.entries(ROWS).map(([industry, row]) => [industry, toBooks(row)]))

export function industryBooksOf(industry: string): IndustryBooks {
  const books = BOOKS.get(industry)
  if (!books) throw new Error(`The industry ${industry} has no books.`)
  return books
}

function toBooks([
  gross,
  net,
  debt,
  priceEarnings,
  seasons,
  receivables,
  inventories,
  fixed,
  other,
]: Row): IndustryBooks {
  return {
    grossMargin: gross && gross / 100,
    netMargin: net / 100,
    debt: debt / 100,
    priceEarnings,
    seasons,
    receivables: receivables / 100,
    inventories: inventories / 100,
    fixedAssets: fixed / 100,
    otherAssets: other / 100,
  }
}
