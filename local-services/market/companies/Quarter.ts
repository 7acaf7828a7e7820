import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import { dateOfDay, dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import type { CompanyTraits } from './inventTraits.ts'

/** What the company owned and owed at the end of a quarter, in whole units of its currency. */
export interface Balance {
  cash: number
  receivables: number
  inventories: number
  fixedAssets: number
  goodwill: number
  /** What else is bound for long, such as a bank's loans. */
  otherAssets: number
  assets: number
  /** What is owed to suppliers and staff, without interest. */
  payables: number
  debt: number
  /** The part of the liabilities that is due within a year. */
  currentLiabilities: number
  liabilities: number
  equity: number
}

/** One quarter by itself, not the year so far. */
export interface Quarter extends Balance {
  /** Four for each year, so that neighbours differ by one. */
  number: number
  revenue: number
  /** Undefined for banks and brokers. */
  costOfGoods: number | undefined
  operatingProfit: number
  pretaxProfit: number
  netIncome: number
  depreciation: number
  investments: number
  operatingCash: number
  investingCash: number
  financingCash: number
  /** Paid in this quarter, for the year before. */
  dividends: number
}

const TAX = 0.19
/** How far a quarter strays from its usual level, and in how many quarters it finds a new one. */
const DEMAND = { swing: 0.09, span: 7, chance: 0.02 }
const MARGIN = { swing: 0.16, span: 6, chance: 0.05 }
/** A troubled company earns little in its best years, and loses more in its worst. */
const TROUBLE = { middle: -0.15, swing: 1.3 }
const BALANCE = { swing: 0.05, span: 8 }
/** Goods must leave something for the other costs. */
const MIN_OTHER_COSTS = 0.04
const DEPRECIATION = 0.022
const PAYABLES = 0.55
const GOODWILL_OF_OTHERS = 0.12

export function quarterNumberOf(day: Day): number {
  const { year, month } = dateOfDay(day)
  return year * 4 + Math.floor((month - 1) / 3)
}

export function yearOfQuarter(number: number): number {
  return Math.floor(number / 4)
}

export function lastDayOfQuarter(number: number): Day {
  return dayOfDate(yearOfQuarter(number), (number % 4) * 3 + 4, 0)
}

/** The balance with which a company's books begin. */
export function openingBalance(traits: CompanyTraits, number: number): Balance {
  return balanceOf(traits, number, traits.firstEquity, traits.firstEquity)
}

/**
 * Works a quarter out from the one before it. Whatever is earned and not paid out stays in the equity, and the cash is
 * what the three cash flows leave. `usualEquity` is the average of the last year, by which the company borrows.
 */
export function closeQuarter(
  traits: CompanyTraits,
  number: number,
  before: Balance,
  { dividends, usualEquity }: { dividends: number; usualEquity: number },
): Quarter {
  const { key, industry, isTroubled, salesPerEquity, netMargin } = traits
  const chanceOf = (series: number) => 2 * uniform(mix(key, series), number) - 1
  const demand = 1 + DEMAND.swing * wave(mix(key, 11), number, DEMAND.span) + DEMAND.chance * chanceOf(12)
  const revenue = Math.round((before.equity * salesPerEquity * industry.seasons[number % 4]! * demand) / 4)

  const cycle = wave(mix(key, 13), number, MARGIN.span)
  const level = isTroubled ? TROUBLE.middle + TROUBLE.swing * cycle : 1 + MARGIN.swing * cycle
  const netIncome = Math.round(revenue * netMargin * (level + MARGIN.chance * chanceOf(14)))
  const pretaxProfit = netIncome > 0 ? Math.round(netIncome / (1 - TAX)) : netIncome
  const operatingProfit = Math.round(pretaxProfit - Math.abs(pretaxProfit) * 0.03 * chanceOf(15))
  const grossMargin =
    traits.grossMargin &&
    Math.max(traits.grossMargin + 0.6 * (netIncome / revenue - netMargin), operatingProfit / revenue + MIN_OTHER_COSTS)

  const after = balanceOf(traits, number, before.equity + netIncome - dividends, usualEquity)
  const change = (item: keyof Balance) => after[item] - before[item]
  const depreciation = Math.round(before.fixedAssets * DEPRECIATION)
  const investments = change('fixedAssets') + depreciation
  return {
    ...after,
    number,
    revenue,
    costOfGoods: grossMargin && Math.round(revenue * (1 - grossMargin)),
    operatingProfit,
    pretaxProfit,
    netIncome,
    depreciation,
    investments,
    operatingCash: netIncome + depreciation + change('payables') - change('receivables') - change('inventories'),
    investingCash: -investments - change('goodwill') - change('otherAssets'),
    financingCash: change('debt') - dividends,
    dividends,
  }
}

function balanceOf(
  { key, industry, borrowed }: CompanyTraits,
  number: number,
  equity: number,
  usualEquity: number,
): Balance {
  const swing = (name: string) => 1 + BALANCE.swing * wave(mix(key, hashText(name)), number, BALANCE.span)
  const liabilities = Math.round(usualEquity * borrowed * swing('liabilities'))
  const assets = equity + liabilities
  const part = (name: string, share: number) => Math.round(assets * share * swing(name))
  const receivables = part('receivables', industry.receivables)
  const inventories = part('inventories', industry.inventories)
  const fixedAssets = part('fixedAssets', industry.fixedAssets)
  const goodwill = Math.round(usualEquity * industry.otherAssets * GOODWILL_OF_OTHERS)
  const otherAssets = part('otherAssets', industry.otherAssets) - goodwill
  const payables = Math.round(liabilities * PAYABLES)
  return {
    cash: assets - receivables - inventories - fixedAssets - goodwill - otherAssets,
    receivables,
    inventories,
    fixedAssets,
    goodwill,
    otherAssets,
    assets,
    payables,
    debt: liabilities - payables,
    currentLiabilities: Math.round(liabilities * 0.75),
    liabilities,
    equity,
  }
}
