/*
 * Finds the reader of a dataset by its name and wraps the rows it gives into the reply that goes
 * over the wire. `DATASETS` ties each name to a function that takes the request and gives rows,
 * along with a range of days where the reader has one to tell. Some readers come ready from the
 * neighbouring modules; others are made here by `rowsByDay` out of a class of instruments and a
 * function for a single row. `answerDataset` is the way in: it looks the name up, runs the reader
 * and derives the dates of the reply from the range.
 */
import { compactDate } from '#local-services/data/dates.ts'
import { newsOf } from '#local-services/data/news/newsDataset.ts'
import { boardMomentum } from '#local-services/data/reference/boards/boardMomentum.ts'
import { boardFlows, boardMembers } from '#local-services/data/reference/boards/boards.ts'
import {
  boardTable,
  fundValueRow,
  indexWeights,
  industryMembers,
  industryTable,
} from '#local-services/data/reference/boards/classifications.ts'
import {
  marketHours,
  tradeCalendar,
  tradingDays,
  tradingSchedule,
} from '#local-services/data/reference/calendars/calendars.ts'
import { outputSeries, priceSeries, releaseSchedule } from '#local-services/data/reference/calendars/macroTables.ts'
import {
  dividends,
  holderCounts,
  holderTrades,
  shareFloats,
  topFloatHolders,
  topHolders,
} from '#local-services/data/reference/companies/holders.ts'
import { securityIntelligence } from '#local-services/data/reference/companies/intelligence.ts'
import {
  dividendPayouts,
  earnings,
  earningStatus,
  revenueParts,
  statistics,
  symbolInfo,
} from '#local-services/data/reference/companies/research.ts'
import {
  balanceSheets,
  cashFlowStatements,
  expressReports,
  financialIndicators,
  forecasts,
  hongKongIndicators,
  incomeStatements,
} from '#local-services/data/reference/companies/statements.ts'
import { COMMODITY_INDEX_SUFFIX, commodityIndexDaily } from '#local-services/data/reference/futures/commodityIndex.ts'
import {
  goldExchangeDaily,
  holdingRanks,
  settlementParameters,
  warehouseStocks,
  weeklyDetails,
} from '#local-services/data/reference/futures/futuresTables.ts'
import { auctionRow, dailyBasicRow, dailyRow, screenerRow } from '#local-services/data/reference/shares/dailyRows.ts'
import { topInstitutions, topList, traderDetails } from '#local-services/data/reference/shares/dragonTables.ts'
import { limitRow } from '#local-services/data/reference/shares/limitRow.ts'
import { fundBasics, indexBasics, stockBasics } from '#local-services/data/reference/shares/listings.ts'
import {
  connectFlows,
  connectTop10,
  exchangeTotals,
  marketDaily,
  marketFlow,
  moneyFlowRow,
} from '#local-services/data/reference/shares/moneyFlows.ts'
import { blockTradeRow, marginRow } from '#local-services/data/reference/shares/shareDeals.ts'
import {
  chipDistribution,
  chipPerformance,
  technicalFactors,
} from '#local-services/data/reference/shares/shareSeries.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import type { WithLazyList } from '#local-services/http/succeedWithList.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { NEWS_DATASETS } from '#packages/core/wire/news.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'
import type { Dataset, DatasetRequest } from './Dataset.ts'
import { rowsByDay } from './rowsByDay.ts'

/**
 * Made once when the module loads, so that `indexDaily` need not build a reader for each request.
 */
const stockIndexDaily = rowsByDay('cn-index', dailyRow)

/**
 * Two families of indices answer to the one name `index_daily`, and the end of `ts_code` tells
 * which reader gets the request. The request is handed on whole, so either reader still sees the
 * other query fields.
 */
const indexDaily: Dataset = (request) =>
  upperText(request.query['ts_code']).endsWith(COMMODITY_INDEX_SUFFIX)
    ? commodityIndexDaily(request)
    : stockIndexDaily(request)

/**
 * A Map and not a bare object, because the name to look up comes from the request: `constructor`
 * finds nothing here, while an object would hand out what it inherits. The keys are the names that
 * callers send, so renaming one breaks them. The news sources are spread in last, each with a
 * reader of its own, and would replace an earlier entry of the same name.
 */
const DATASETS: ReadonlyMap<string, Dataset> = new Map(
  Object.entries({
    trade_cal: tradeCalendar,
    infoway_trading_days: tradingDays,
    infoway_market_hours: marketHours,
    infoway_trading_schedule: tradingSchedule,
    stock_basic: stockBasics,
    fund_basic: fundBasics,
    index_basic: indexBasics,
    daily: rowsByDay('cn-stock', dailyRow),
    index_daily: indexDaily,
    daily_basic: rowsByDay('cn-stock', dailyBasicRow),
    limit_list_d: rowsByDay('cn-stock', limitRow),
    stk_auction: rowsByDay('cn-stock', auctionRow),
    screener: rowsByDay('cn-stock', screenerRow),
    ths_member: boardMembers,
    moneyflow_ind_ths: boardFlows('industry', 'industry'),
    moneyflow_cnt_ths: boardFlows('concept', 'name'),
    moneyflow: rowsByDay('cn-stock', moneyFlowRow),
    moneyflow_mkt_dc: marketFlow,
    moneyflow_hsgt: connectFlows,
    hsgt_top10: connectTop10,
    market_daily: marketDaily,
    daily_info: exchangeTotals,
    top_list: topList,
    top_inst: topInstitutions,
    hm_detail: traderDetails,
    board_momentum: boardMomentum,
    stk_factor: technicalFactors,
    cyq_perf: chipPerformance,
    cyq_chips: chipDistribution,
    income: incomeStatements,
    balancesheet: balanceSheets,
    cashflow: cashFlowStatements,
    fina_indicator: financialIndicators,
    hk_fina_indicator: hongKongIndicators,
    forecast: forecasts,
    express: expressReports,
    dividend: dividends,
    share_float: shareFloats,
    top10_holders: topHolders,
    top10_floatholders: topFloatHolders,
    stk_holdertrade: holderTrades,
    stk_holdernumber: holderCounts,
    infoway_symbol_info: symbolInfo,
    infoway_earning_status: earningStatus,
    infoway_statistics: statistics,
    infoway_earnings: earnings,
    infoway_dividend_payout: dividendPayouts,
    infoway_revenue: revenueParts,
    infoway_security_intelligence: securityIntelligence,
    margin_detail: rowsByDay('cn-stock', marginRow),
    block_trade: rowsByDay('cn-stock', blockTradeRow),
    index_classify: industryTable,
    index_member: industryMembers,
    index_weight: indexWeights,
    ths_index: boardTable,
    fund_nav: rowsByDay('cn-etf', fundValueRow),
    fut_wsr: warehouseStocks,
    fut_settle: settlementParameters,
    fut_holding: holdingRanks,
    fut_weekly_detail: weeklyDetails,
    sge_daily: goldExchangeDaily,
    cn_gdp: outputSeries,
    cn_cpi: priceSeries,
    cn_schedule: releaseSchedule,
    ...Object.fromEntries(NEWS_DATASETS.map((source) => [source, newsOf(source)])),
  }),
)

/**
 * Throws `notFound` for a name that is not in the table. Whatever a reader throws while it checks
 * the query passes through unchanged.
 */
export function answerDataset(dataset: string, request: DatasetRequest): WithLazyList<ReferenceReply, 'rows'> {
  const read = DATASETS.get(dataset)
  if (!read) throw notFound(`dataset ${dataset}`)
  // The rows may be a generator, as those of `boardMomentum` are. Its work then starts when the
  // reply is read, after this function has returned, so nothing here may count the rows or walk
  // through them.
  const { rows, range } = read(request)
  // Spreading an undefined range adds no fields, so a dataset without one has no coverage at all
  // instead of empty dates. A range from 1 to 31 December gives `coverageBegin` and `coverageEnd`;
  // one whose first and last day are both 22 December gives these two and `tradeDate` as well.
  return {
    dataset,
    rows,
    quality: 'complete',
    partial: false,
    ...(range && { coverageBegin: compactDate(range.first), coverageEnd: compactDate(range.last) }),
    ...(range && range.first === range.last && { tradeDate: compactDate(range.last) }),
  }
}
