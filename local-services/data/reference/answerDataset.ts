import { compactDate } from '#local-services/data/dates.ts'
import { newsOf } from '#local-services/data/news/newsDataset.ts'
import { notFound, notImplemented } from '#local-services/http/Refusal.ts'
import type { WithLazyList } from '#local-services/http/succeedWithList.ts'
import { NEWS_DATASETS } from '#packages/core/wire/news.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'
import { boardFlows, boardMembers } from './boards.ts'
import { marketHours, tradeCalendar, tradingDays, tradingSchedule } from './calendars.ts'
import { auctionRow, dailyBasicRow, dailyRow, screenerRow } from './dailyRows.ts'
import type { Dataset, DatasetRequest } from './Dataset.ts'
import { topInstitutions, topList, traderDetails } from './dragonTables.ts'
import { limitRow } from './limitRow.ts'
import { outputSeries, priceSeries, releaseSchedule } from './macroTables.ts'
import { fundBasics, indexBasics, stockBasics } from './listings.ts'
import { connectFlows, connectTop10, exchangeTotals, marketDaily, marketFlow, moneyFlowRow } from './moneyFlows.ts'
import { rowsByDay } from './rowsByDay.ts'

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
    index_daily: rowsByDay('cn-index', dailyRow),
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
    cn_gdp: outputSeries,
    cn_cpi: priceSeries,
    cn_schedule: releaseSchedule,
    ...Object.fromEntries(NEWS_DATASETS.map((source) => [source, newsOf(source)])),
  }),
)

/** Clients ask for these datasets, but the service does not provide them. They get 501 instead of 404. */
const UNSERVED_DATASETS = new Set(
  `balancesheet block_trade cashflow cyq_chips cyq_perf dividend express fina_indicator forecast fund_nav
  fut_holding fut_settle fut_weekly_detail fut_wsr hk_fina_indicator income index_classify index_member
  index_weight infoway_dividend_payout infoway_earning_status infoway_earnings infoway_revenue
  infoway_security_intelligence infoway_statistics infoway_symbol_info margin_detail sge_daily share_float
  stk_factor stk_holdernumber stk_holdertrade ths_index top10_floatholders top10_holders`.split(/\s+/),
)

export function answerDataset(dataset: string, request: DatasetRequest): WithLazyList<ReferenceReply, 'rows'> {
  const read = DATASETS.get(dataset)
  if (!read)
    throw UNSERVED_DATASETS.has(dataset) ? notImplemented(`the dataset ${dataset}`) : notFound(`dataset ${dataset}`)
  const { rows, range } = read(request)
  return {
    dataset,
    rows,
    quality: 'complete',
    partial: false,
    ...(range && { coverageBegin: compactDate(range.first), coverageEnd: compactDate(range.last) }),
    ...(range && range.first === range.last && { tradeDate: compactDate(range.last) }),
  }
}
