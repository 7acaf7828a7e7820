/*
 * Defines the figures shown for a company as a list of items, each with an id, names in Chinese
 * and English, a group, a unit and a function that reads its value. A caller gathers one
 * PeriodFacts for a period and hands it to an item's `read`, which picks the number from the
 * statement, the ratios or the valuation. Items for flows can also be read from a year's sum
 * through `readYear`. The list holds functions and no results, so it keeps no state between
 * companies or periods.
 */
import type { Names } from '#local-services/market/catalogue/Instrument.ts'
import type { Quarter } from '#local-services/market/companies/Quarter.ts'
import type { Ratios } from '#local-services/market/companies/ratios.ts'
import type { Valuation } from '#local-services/market/companies/valuation.ts'

/**
 * There is no unit for a plain count, so the share counts below go under 'ratio'.
 */
export type Unit = 'currency' | 'currency_per_share' | 'percent' | 'times' | 'ratio'

/** What is known of a company at the end of a quarter, half year or year. */
export interface PeriodFacts {
  statement: Quarter
  ratios: Ratios
  /** By the close of the period's last trading day. */
  value: Valuation | undefined
  /** The four quarters up to its end. */
  lastYear: Quarter | undefined
}

export interface ResearchItem {
  id: string
  names: Names
  group: string
  unit: Unit
  /**
   * Gives undefined when the period lacks the figure, such as one that needs a valuation when
   * there is none.
   */
  read: (facts: PeriodFacts) => number | undefined
  /** What the last four quarters add up to, for what flows. */
  readYear?: (year: Quarter) => number
}

/**
 * Builds an item whose quarter and year are read by the same key, so the two can't drift apart.
 * `item` is limited to amounts that run through a period; a balance does not belong here, as it
 * would gain a `readYear`.
 */
const flow = (
  id: string,
  names: Names,
  item: 'revenue' | 'operatingProfit' | 'netIncome' | 'operatingCash',
): ResearchItem => ({
  id,
  names,
  group: 'other',
  unit: 'currency',
  read: ({ statement }) => statement[item],
  readYear: (year) => year[item],
})

/** In the order in which clients show them. */
export const RESEARCH_ITEMS: ResearchItem[] = [
  {
    id: 'total_shares_outstanding',
    names: { zh: '总股本', en: 'Total shares' },
    group: 'key_stats',
    unit: 'ratio',
    read: ({ value }) => value?.shares.total,
  },
  {
    id: 'float_shares_outstanding',
    names: { zh: '流通股本', en: 'Float shares' },
    group: 'key_stats',
    unit: 'ratio',
    read: ({ value }) => value?.shares.float,
  },
  {
    id: 'market_cap_basic',
    names: { zh: '市值', en: 'Market cap' },
    group: 'key_stats',
    unit: 'currency',
    // `value &&` passes a missing valuation on as undefined, so that Math.round never sees it.
    read: ({ value }) => value && Math.round(value.marketValue),
  },
  ...(
    [
      ['price_earnings', '市盈率', 'Price to earnings', 'priceEarningsTtm'],
      ['price_book', '市净率', 'Price to book', 'priceBook'],
      ['price_sales', '市销率', 'Price to sales', 'priceSalesTtm'],
    ] as const
  ).map(([id, zh, en, ratio]): ResearchItem => ({
    id,
    names: { zh, en },
    group: 'valuation_ratios',
    unit: 'times',
    // `as const` on the table keeps `ratio` a literal key, so a misspelt name fails to compile
    // instead of reading undefined.
    read: ({ value }) => value?.[ratio],
  })),
  ...(
    [
      ['return_on_equity', '净资产收益率', 'Return on equity', 'profitability_ratios', 'percent', 'returnOnEquity'],
      ['return_on_assets', '总资产收益率', 'Return on assets', 'profitability_ratios', 'percent', 'returnOnAssets'],
      ['gross_margin', '毛利率', 'Gross margin', 'profitability_ratios', 'percent', 'grossMargin'],
      ['operating_margin', '营业利润率', 'Operating margin', 'profitability_ratios', 'percent', 'operatingMargin'],
      ['net_margin', '净利率', 'Net margin', 'profitability_ratios', 'percent', 'netMargin'],
      ['current_ratio', '流动比率', 'Current ratio', 'liquidity_ratios', 'ratio', 'currentRatio'],
      ['quick_ratio', '速动比率', 'Quick ratio', 'liquidity_ratios', 'ratio', 'quickRatio'],
      ['debt_to_asset', '资产负债率', 'Debt to assets', 'solvency_ratios', 'percent', 'debtToAssets'],
    ] as const
  ).map(([id, zh, en, group, unit, ratio]): ResearchItem => ({
    id,
    names: { zh, en },
    group,
    unit,
    read: ({ ratios }) => ratios[ratio],
  })),
  flow('total_revenue', { zh: '营业收入', en: 'Total revenue' }, 'revenue'),
  flow('oper_income', { zh: '营业利润', en: 'Operating income' }, 'operatingProfit'),
  flow('net_income', { zh: '净利润', en: 'Net income' }, 'netIncome'),
  {
    id: 'earnings_per_share_basic',
    names: { zh: '每股收益', en: 'Earnings per share' },
    group: 'other',
    unit: 'currency_per_share',
    read: ({ ratios }) => ratios.earningsPerShare,
  },
  ...(
    [
      ['total_assets', '总资产', 'Total assets', 'assets'],
      ['total_liabilities', '总负债', 'Total liabilities', 'liabilities'],
      ['total_equity', '净资产', 'Total equity', 'equity'],
    ] as const
  ).map(([id, zh, en, item]): ResearchItem => ({
    id,
    names: { zh, en },
    group: 'other',
    unit: 'currency',
    // These are balances at the end of the period and not flows through it, so they have no
    // `readYear`.
    read: ({ statement }) => statement[item],
  })),
  {
    id: 'book_value_per_share',
    names: { zh: '每股净资产', en: 'Book value per share' },
    group: 'other',
    unit: 'currency_per_share',
    read: ({ ratios }) => ratios.bookValuePerShare,
  },
  flow('cash_f_operating_activities', { zh: '经营现金流', en: 'Operating cash flow' }, 'operatingCash'),
  {
    id: 'free_cash_flow',
    names: { zh: '自由现金流', en: 'Free cash flow' },
    group: 'other',
    unit: 'currency',
    // Written out because `flow` takes a single key: operating cash of 500 less investments of 120
    // gives 380. Change both readers together, or quarter and year will disagree.
    read: ({ statement }) => statement.operatingCash - statement.investments,
    readYear: (year) => year.operatingCash - year.investments,
  },
]
