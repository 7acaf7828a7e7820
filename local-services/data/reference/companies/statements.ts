// The columns are those of the mainland's datasets, and so are their units: amounts in the company's currency, parts and
// growth in percent. Each row is one quarter by itself, because scripts read them as quarters.
import { compactDate } from '#local-services/data/dates.ts'
import type { Books } from '#local-services/market/companies/Books.ts'
import { addUpQuarters, ratiosOf } from '#local-services/market/companies/ratios.ts'
import {
  lastDayOfQuarter,
  quarterNumberOf,
  yearOfQuarter,
  type Quarter,
} from '#local-services/market/companies/Quarter.ts'
import { hashText, mix, uniform } from '#local-services/market/random.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { isMainland, rowsOfCompanies, type CompanyRequest } from './rowsOfCompanies.ts'

const TEN_THOUSAND = 10_000
const CONSOLIDATED = '1'

/**
 * The ratios get this one quarter alone, so the earnings per share are the quarter's and not the
 * year's. Costs are what lies between revenue and operating profit: 1000 less 300 gives 700.
 */
export const incomeStatements = statementsOf((quarter, books) => {
  const perShare = rounded(ratiosOf(books, [quarter]).earningsPerShare)
  return {
    f_ann_date: compactDate(books.announcedDay(quarter.number)),
    report_type: CONSOLIDATED,
    total_revenue: quarter.revenue,
    revenue: quarter.revenue,
    total_cogs: quarter.revenue - quarter.operatingProfit,
    operate_profit: quarter.operatingProfit,
    total_profit: quarter.pretaxProfit,
    n_income: quarter.netIncome,
    n_income_attr_p: quarter.netIncome,
    basic_eps: perShare,
    diluted_eps: perShare,
  }
})

export const balanceSheets = statementsOf((quarter) => {
  const { cash, receivables, inventories, fixedAssets, goodwill, assets, liabilities, currentLiabilities } = quarter
  const currentAssets = cash + receivables + inventories
  // A company without a cost of goods gets null in the columns that split current from other
  // items, while its totals, cash, fixed assets and goodwill stay filled.
  const sellsGoods = quarter.costOfGoods !== undefined
  const ofSellers = (amount: number) => (sellsGoods ? amount : null)
  return {
    total_assets: assets,
    total_liab: liabilities,
    total_hldr_eqy_exc_min_int: quarter.equity,
    total_cur_assets: ofSellers(currentAssets),
    total_cur_liab: ofSellers(currentLiabilities),
    total_nca: ofSellers(assets - currentAssets),
    total_ncl: ofSellers(liabilities - currentLiabilities),
    money_cap: cash,
    accounts_receiv: ofSellers(receivables),
    inventories: ofSellers(inventories),
    fix_assets: fixedAssets,
    goodwill,
  }
})

export const cashFlowStatements = statementsOf((quarter, books) => {
  // The opening cash is the balance before this quarter, so the increase is the closing cash less
  // the opening: 130 after 100 gives 30.
  const opening = books.balanceBefore(quarter.number).cash
  return {
    n_cashflow_act: quarter.operatingCash,
    n_cashflow_inv_act: quarter.investingCash,
    n_cash_flows_fnc_act: quarter.financingCash,
    c_cash_equ_end_period: quarter.cash,
    c_cash_equ_beg_period: opening,
    n_incr_cash_cash_equ: quarter.cash - opening,
  }
})

export const financialIndicators = statementsOf((quarter, books) => {
  const ratios = ratiosOf(books, [quarter])
  return {
    roe: rounded(ratios.returnOnEquity),
    roa: rounded(ratios.returnOnAssets),
    grossprofit_margin: rounded(ratios.grossMargin),
    netprofit_margin: rounded(ratios.netMargin),
    debt_to_assets: rounded(ratios.debtToAssets),
    current_ratio: rounded(ratios.currentRatio),
    quick_ratio: rounded(ratios.quickRatio),
    eps: rounded(ratios.earningsPerShare),
    bps: rounded(ratios.bookValuePerShare),
    cfps: rounded(ratios.cashPerShare),
    or_yoy: rounded(ratios.revenueGrowth),
    netprofit_yoy: rounded(ratios.profitGrowth),
    op_yoy: rounded(ratios.operatingGrowth),
  }
})

/** One figure to a row, under the name that the exchange's datasets give it. */
export const hongKongIndicators = rowsOfCompanies(
  function* ({ books, nowMs }) {
    // `limit` counts figures here and not quarters. A quarter has up to 13, so a limit of 20 can
    // end within the second quarter.
    for (const quarter of books.reportedQuarters(nowMs)) {
      const ratios = ratiosOf(books, [quarter])
      const figures = {
        基本每股收益: ratios.earningsPerShare,
        每股净资产: ratios.bookValuePerShare,
        每股经营现金流: ratios.cashPerShare,
        营业收入: quarter.revenue,
        净利润: quarter.netIncome,
        营业收入同比增长: ratios.revenueGrowth,
        净利润同比增长: ratios.profitGrowth,
        净资产收益率: ratios.returnOnEquity,
        总资产收益率: ratios.returnOnAssets,
        毛利率: ratios.grossMargin,
        净利率: ratios.netMargin,
        资产负债率: ratios.debtToAssets,
        流动比率: ratios.currentRatio,
      }
      for (const [name, value] of Object.entries(figures)) {
        // A missing figure has no row at all, unlike in the tables with columns, where it is null.
        if (value !== undefined)
          yield { end_date: compactDate(lastDayOfQuarter(quarter.number)), ind_name: name, ind_value: rounded(value) }
      }
    }
  },
  ({ assetClass }) => assetClass === 'hk-stock',
)

/** A half year or a year, which companies tell something about ahead of its report. */
interface EarlyNews {
  day: Day
  endDay: Day
  total: Quarter
  before: Quarter | undefined
  /** A number from 0 up to 1. */
  luck: number
}

/** From one day to another after the end of the period. */
const FORECASTS = { from: 8, to: 30 }
/**
 * `chance` is the part of periods that get an express report, compared with `luck` below.
 */
const EXPRESSES = { from: 32, to: 58, chance: 0.45 }
/** A company must forecast a loss, and a profit that changes by more than this part. */
const FORECAST_CHANGE = 0.15

/** The range is in percent, and the profits in ten thousands. */
export const forecasts = rowsOfCompanies(function* (request) {
  for (const { day, endDay, total, before, luck } of earlyNewsOf(request, FORECASTS)) {
    // The 0 for a missing year before only fills the variable, since the guard two lines down
    // skips such periods.
    const [profit, profitBefore] = [total.netIncome, before?.netIncome ?? 0]
    const change = profitBefore > 0 ? profit / profitBefore - 1 : undefined
    // A profit of 110 after 100 changes by 0.10 and is skipped, while 120 is told. A loss is told
    // whatever its change, and so is any profit after a year without one, where `change` is
    // undefined.
    if (!before || (profit > 0 && change !== undefined && Math.abs(change) < FORECAST_CHANGE)) continue
    // The margin runs from 4 percent up to 10. Taking it from the absolute profit keeps `least`
    // below `most` for losses too: a loss of 100 with 5 percent gives -105 to -95.
    const margin = 0.04 + 0.06 * luck
    const [least, most] = [profit - Math.abs(profit) * margin, profit + Math.abs(profit) * margin]
    // A percentage against a loss or zero would mislead, so it is null then. An amount of 95 after
    // 80 gives 18.75.
    const changeOf = (amount: number) => (profitBefore > 0 ? roundTo(100 * (amount / profitBefore - 1), 2) : null)
    const type = forecastTypeOf(profit, profitBefore)
    yield {
      ann_date: compactDate(day),
      end_date: compactDate(endDay),
      type,
      p_change_min: changeOf(least),
      p_change_max: changeOf(most),
      net_profit_min: roundTo(least / TEN_THOUSAND, 2),
      net_profit_max: roundTo(most / TEN_THOUSAND, 2),
      summary: `预计净利润${moneyText(least)}至${moneyText(most)}，上年同期${moneyText(profitBefore)}。`,
    }
  }
}, isMainland)

/** The sum of the year's quarters so far. `yoy_net_profit` is the profit of the year before, and `yoy_sales` a growth. */
export const expressReports = rowsOfCompanies(function* (request) {
  const { books } = request
  for (const { day, endDay, total, before, luck } of earlyNewsOf(request, EXPRESSES)) {
    if (luck >= EXPRESSES.chance) continue
    // The ratios need the quarters themselves and not their sum, so they are fetched again by the
    // same number that `total` carries.
    const quarters = quartersSoFar(books, total.number)
    const { earningsPerShare, returnOnEquity, revenueGrowth } = ratiosOf(books, quarters)
    yield {
      ann_date: compactDate(day),
      end_date: compactDate(endDay),
      revenue: total.revenue,
      operate_profit: total.operatingProfit,
      total_profit: total.pretaxProfit,
      n_income: total.netIncome,
      total_assets: total.assets,
      total_hldr_eqy_exc_min_int: total.equity,
      diluted_eps: rounded(earningsPerShare),
      diluted_roe: rounded(returnOnEquity),
      yoy_net_profit: before?.netIncome ?? null,
      yoy_sales: rounded(revenueGrowth),
      perf_summary: `实现营业收入${moneyText(total.revenue)}，净利润${moneyText(total.netIncome)}。`,
    }
  }
}, isMainland)

/**
 * The exports above call this while the module loads, which works only because a function
 * declaration is hoisted; as a const it would throw. It passes no `isCovered`, so these tables are
 * not limited to the mainland. `columnsOf` is spread last, and a column named like one of the two
 * dates would replace it.
 */
function statementsOf(columnsOf: (quarter: Quarter, books: Books) => ReferenceRow) {
  return rowsOfCompanies(function* ({ books, nowMs }) {
    for (const quarter of books.reportedQuarters(nowMs)) {
      yield {
        ann_date: compactDate(books.announcedDay(quarter.number)),
        end_date: compactDate(lastDayOfQuarter(quarter.number)),
        ...columnsOf(quarter, books),
      }
    }
  })
}

/** What has been told of half years and years before their reports, newest first. */
function* earlyNewsOf(
  { company, books, nowMs }: CompanyRequest,
  { from, to }: { from: number; to: number },
): Iterable<EarlyNews> {
  // `from` goes into the key so that forecasts and express reports of the same company draw
  // different days and luck.
  const key = mix(hashText(`${company.displaySymbol} early news`), from)
  const today = company.schedule.tradingDayOf(nowMs)
  // Starts with the quarter before the current one, as that is the latest to have ended, and stops
  // at the first number without a quarter.
  for (let number = quarterNumberOf(today) - 1; books.quarter(number); number--) {
    // Numbers are four times the year plus 0 to 3, so even ones are first and third quarters. The
    // odd ones left end a half year or a year.
    if (number % 2 === 0) continue
    const endDay = lastDayOfQuarter(number)
    // The draw stays below 1, so `to` itself is not reached: 8 to 30 gives 8 to 29 days after the
    // end.
    const planned = endDay + from + Math.floor(uniform(key, number) * (to - from))
    // Adding 1 lets the planned day itself count when it is a trading day; otherwise the news
    // moves back to an earlier one.
    const day = company.schedule.previousTradingDay(planned + 1)
    const quarters = quartersSoFar(books, number)
    const isEarly = day < books.announcedDay(number)
    // Drops news that would not come before the report, news not yet out at `nowMs`, and periods
    // with quarters missing. For number 8101 the remainder is 1, so two quarters are required.
    if (!isEarly || !books.isAnnounced(day, nowMs) || quarters.length !== (number % 4) + 1) continue
    const yearBefore = quartersSoFar(books, number - 4)
    // Four quarters back is the same period a year earlier. If it is incomplete there is no
    // comparison, as a partial sum would overstate the growth.
    const before = yearBefore.length === quarters.length ? addUpQuarters(yearBefore) : undefined
    yield { day, endDay, total: addUpQuarters(quarters), before, luck: uniform(mix(key, 1), number) }
  }
}

/** The quarters of the year up to this one. A company listed within the year lacks some. */
function quartersSoFar(books: Books, number: number): Quarter[] {
  // For number 8103 the year starts at 8100 and the length is 4, so quarters 8100 to 8103 come
  // out, oldest first.
  const first = 4 * yearOfQuarter(number)
  return Array.from({ length: number - first + 1 }, (_, i) => books.quarter(first + i)).filter(
    (quarter) => quarter !== undefined,
  )
}

/**
 * The signs are settled first, so the division only meets a positive year before. A profit of 150
 * after 100 is '预增', 120 is '略增' and 80 is '略减'. A profit of exactly zero is treated as a loss.
 */
function forecastTypeOf(profit: number, before: number): string {
  if (profit <= 0) return before > 0 ? '首亏' : '续亏'
  if (before <= 0) return '扭亏'
  const change = profit / before - 1
  if (Math.abs(change) >= 0.5) return change > 0 ? '预增' : '预减'
  return change > 0 ? '略增' : '略减'
}

/**
 * The absolute amount picks the unit, so a large loss reads like a large profit: 250,000,000
 * becomes 2.5亿元, and 35,000,000 becomes 3500万元.
 */
function moneyText(amount: number): string {
  return Math.abs(amount) >= 1e8 ? `${roundTo(amount / 1e8, 2)}亿元` : `${Math.round(amount / TEN_THOUSAND)}万元`
}

/**
 * The overloads let a caller with a sure number get a number back, while a missing one becomes
 * null and keeps its column.
 */
function rounded(value: number): number
function rounded(value: number | undefined): number | null
function rounded(value: number | undefined): number | null {
  return value === undefined ? null : roundTo(value, 4)
}
