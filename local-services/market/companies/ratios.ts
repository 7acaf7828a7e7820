import type { Books } from './Books.ts'
import { lastDayOfQuarter, type Quarter } from './Quarter.ts'

const FLOWS = [
  'revenue',
  'operatingProfit',
  'pretaxProfit',
  'netIncome',
  'depreciation',
  'investments',
  'operatingCash',
  'investingCash',
  'financingCash',
  'dividends',
] as const satisfies (keyof Quarter)[]

/** What is worked out from the books of one or more quarters. Parts and growth are in percent. */
export interface Ratios {
  /** With the shares there were at the end. */
  earningsPerShare: number
  bookValuePerShare: number
  cashPerShare: number
  returnOnEquity: number
  returnOnAssets: number
  grossMargin: number | undefined
  operatingMargin: number
  netMargin: number
  debtToAssets: number
  /** Undefined for banks and brokers, whose assets have no such order. */
  currentRatio: number | undefined
  quickRatio: number | undefined
  /** From the same quarters of the year before; undefined without them, and when there was no profit then. */
  revenueGrowth: number | undefined
  profitGrowth: number | undefined
  operatingGrowth: number | undefined
}

/** Joins consecutive quarters to one statement: what flowed is added up, and the balance is the last one. */
export function addUpQuarters(quarters: readonly Quarter[]): Quarter {
  const total = { ...quarters.at(-1)! }
  for (const quarter of quarters.slice(0, -1)) {
    for (const flow of FLOWS) total[flow] += quarter[flow]
    if (total.costOfGoods !== undefined) total.costOfGoods += quarter.costOfGoods!
  }
  return total
}

export function ratiosOf(books: Books, quarters: readonly Quarter[]): Ratios {
  const statement = addUpQuarters(quarters)
  const { revenue, netIncome, equity, assets, cash, receivables, inventories, currentLiabilities } = statement
  const opening = books.balanceBefore(quarters[0]!.number)
  const shares = books.sharesOn(lastDayOfQuarter(statement.number)).total
  const yearBefore = quarters.flatMap(({ number }) => books.quarter(number - 4) ?? [])
  const before = yearBefore.length === quarters.length ? addUpQuarters(yearBefore) : undefined
  const growthOf = (item: 'revenue' | 'netIncome' | 'operatingProfit') =>
    before && before[item] > 0 ? percent(statement[item] - before[item], before[item]) : undefined
  const sellsGoods = statement.costOfGoods !== undefined
  return {
    earningsPerShare: netIncome / shares,
    bookValuePerShare: equity / shares,
    cashPerShare: statement.operatingCash / shares,
    returnOnEquity: percent(netIncome, (opening.equity + equity) / 2),
    returnOnAssets: percent(netIncome, (opening.assets + assets) / 2),
    grossMargin: sellsGoods ? percent(revenue - statement.costOfGoods!, revenue) : undefined,
    operatingMargin: percent(statement.operatingProfit, revenue),
    netMargin: percent(netIncome, revenue),
    debtToAssets: percent(statement.liabilities, assets),
    currentRatio: sellsGoods ? (cash + receivables + inventories) / currentLiabilities : undefined,
    quickRatio: sellsGoods ? (cash + receivables) / currentLiabilities : undefined,
    revenueGrowth: growthOf('revenue'),
    profitGrowth: growthOf('netIncome'),
    operatingGrowth: growthOf('operatingProfit'),
  }
}

function percent(part: number, whole: number): number {
  return (100 * part) / whole
}
