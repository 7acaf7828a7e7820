// The books of listed companies: their statements, the ratios worked out from them, and what was announced ahead of them.
import { readCached } from '#market-data/facade/marketSnapshotCache.ts'
import { forEachInPool } from '#market-data/quotes/reads/timedQuoteReads.ts'
import { nullableNumber, nullableNumbers, orNothing, recordReader, text } from '#market-data/reference/columns.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { FINA_INDICATOR_COLUMNS, INCOME_COLUMNS } from '#packages/core/wire/statementColumns.ts'

/**
 * Indicators are cached for ten minutes. The cooldown of 30 seconds goes to `readCached` with the
 * failure key.
 */
const INDICATORS_READ = { ttlMs: 10 * MINUTE_MS, cooldownMs: 30_000 }
const DEFAULT_INDICATOR_COUNT = 8
/**
 * `poolSize` goes to `forEachInPool` for the companies still to be read. `lifetimeMs` is the age
 * at which an entry of `indicatorsByCode` no longer answers by itself: one read at 10:00 still
 * serves at 10:29, and is asked for again from 10:30.
 */
const BATCH = { poolSize: 6, lifetimeMs: 30 * MINUTE_MS }
const DEFAULT_HK_COUNT = 8
const HK_DATASET = 'hk_fina_indicator'

/**
 * Spread into the readers below, so that their records carry the `endDate` which `latestFirst`
 * sorts by.
 */
const announced = { annDate: text('ann_date'), endDate: text('end_date') }

const readIncomeStatement = recordReader({
  ...announced,
  fAnnDate: text('f_ann_date'),
  reportType: text('report_type'),
  ...nullableNumbers(INCOME_COLUMNS),
})

const readBalanceSheet = recordReader({
  ...announced,
  ...nullableNumbers({
    totalAssets: 'total_assets',
    totalLiab: 'total_liab',
    totalHldrEqyExcMinInt: 'total_hldr_eqy_exc_min_int',
    totalCurAssets: 'total_cur_assets',
    totalCurLiab: 'total_cur_liab',
    totalNcaAssets: 'total_nca',
    totalNcaLiab: 'total_ncl',
    accountsReceiv: 'accounts_receiv',
    inventories: 'inventories',
    fixedAssets: 'fix_assets',
    goodwill: 'goodwill',
  }),
  // `money_funds` steps in only where `money_cap` gives no number. A `money_cap` of 0 is a figure
  // and stays, because `??` passes over null alone.
  moneyCap: (row) => numberOrNull(row['money_cap']) ?? numberOrNull(row['money_funds']),
})

const readCashFlowStatement = recordReader({
  ...announced,
  ...nullableNumbers({
    nCashflowAct: 'n_cashflow_act',
    nCashflowInvAct: 'n_cashflow_inv_act',
    nCashflowFncAct: 'n_cash_flows_fnc_act',
    nCashEquivEnd: 'c_cash_equ_end_period',
    nCashEquivBeg: 'c_cash_equ_beg_period',
    nCashEquivNetChg: 'n_incr_cash_cash_equ',
  }),
})

/**
 * Taken from the reader, so a column added to `FINA_INDICATOR_COLUMNS` shows up here without
 * another edit.
 */
export type FinaIndicator = ReturnType<typeof readFinaIndicator>

const readFinaIndicator = recordReader({
  ...announced,
  ...nullableNumbers(FINA_INDICATOR_COLUMNS),
})

const readForecast = recordReader({
  ...announced,
  type: text('type'),
  pChangeMin: nullableNumber('p_change_min'),
  pChangeMax: nullableNumber('p_change_max'),
  netProfitMin: nullableNumber('net_profit_min'),
  netProfitMax: nullableNumber('net_profit_max'),
  summary: text('summary'),
})

const readExpress = recordReader({
  ...announced,
  ...nullableNumbers({
    revenue: 'revenue',
    operateProfit: 'operate_profit',
    totalProfit: 'total_profit',
    nIncome: 'n_income',
    totalAssets: 'total_assets',
    totalHldrEqy: 'total_hldr_eqy_exc_min_int',
    dilutedEps: 'diluted_eps',
    dilutedRoe: 'diluted_roe',
    yoyNetProfit: 'yoy_net_profit',
    yoyRevenue: 'yoy_sales',
  }),
  perfSummary: text('perf_summary'),
})

const readDividend = recordReader({
  ...announced,
  tsCode: text('ts_code'),
  divProc: text('div_proc'),
  // A missing amount reads as 0 in these four fields, while the statements above keep null. A
  // reader of the record can't tell "none paid" from "not given".
  stkDiv: (row) => numberOrNull(row['stk_div']) ?? 0,
  stkBoRate: (row) => numberOrNull(row['stk_bo_rate']) ?? 0,
  cashDiv: (row) => numberOrNull(row['cash_div']) ?? 0,
  cashDivTax: (row) => numberOrNull(row['cash_div_tax']) ?? 0,
  recordDate: text('record_date'),
  exDate: text('ex_date'),
  payDate: text('pay_date'),
})

/** The service names the figures of Hong Kong companies in Chinese, one to a row. */
const HK_INDICATORS = {
  基本每股收益: 'eps',
  每股净资产: 'bps',
  每股经营现金流: 'cfps',
  营业收入: 'revenue',
  净利润: 'netProfit',
  营业收入同比增长: 'revenueYoy',
  净利润同比增长: 'netProfitYoy',
  净资产收益率: 'roe',
  总资产收益率: 'roa',
  毛利率: 'grossProfitMargin',
  净利率: 'netProfitMargin',
  资产负债率: 'debtToAssets',
  流动比率: 'currentRatio',
} as const

/**
 * The English names on the right of the table. A new row there widens this union and the record
 * below together.
 */
type HkField = (typeof HK_INDICATORS)[keyof typeof HK_INDICATORS]
/**
 * Only the period is certain. A figure that the service did not give is absent from the record,
 * not null.
 */
export type HkFinaIndicator = { endDate: string } & Partial<Record<HkField, number>>

const log = createLogger('ReferenceData')

/**
 * Shared by all batches, and keyed both by the code that was asked for and by the ts code of the
 * answer. Age never removes an entry: an old one is kept to stand in when a later read fails. Only
 * a fresh start empties the map.
 */
const indicatorsByCode = new Map<string, { readAt: number; indicator: FinaIndicator }>()
onStartFresh(() => indicatorsByCode.clear())

/** Rejects when the service fails, as all readers of one company's datasets do. */
export function readCompanyStatementRows(dataset: string, company: StockInfo, limit?: number): Promise<ReferenceRow[]> {
  return queryReferenceDataset(dataset, { ts_code: toTsCode(company), limit })
}

/** Newest period first, like the other statements. */
export async function fetchIncomeStatementsWithFallback(company: StockInfo, limit?: number) {
  // Several rows of one period all stay, in the order in which the service sent them. Only
  // forecasts are reduced to one for each period.
  return latestFirst((await readCompanyStatementRows('income', company, limit)).map(readIncomeStatement))
}

export async function fetchBalanceSheetsWithFallback(company: StockInfo) {
  return latestFirst((await readCompanyStatementRows('balancesheet', company)).map(readBalanceSheet))
}

export async function fetchCashFlowStatementsWithFallback(company: StockInfo) {
  return latestFirst((await readCompanyStatementRows('cashflow', company)).map(readCashFlowStatement))
}

/** Only companies have ratios. Other instruments get none, without a request. */
export async function fetchFinaIndicatorsWithFallback(
  company: StockInfo,
  limit = DEFAULT_INDICATOR_COUNT,
): Promise<FinaIndicator[]> {
  if (company.type !== 'stock') return []
  const key = canonicalSymbolKey(company)
  const read = async () => {
    const rows = await readCompanyStatementRows('fina_indicator', company, limit)
    // Sorting comes before the cut, so that the cut drops the oldest periods, whatever order the
    // rows came in and even if more than `limit` came.
    return latestFirst(rows.map(readFinaIndicator)).slice(0, limit)
  }
  // The limit is part of the first key, because a list of 8 periods can't answer for one of 20.
  // The failure key leaves it out, so all limits of a company share it.
  return readCached(`fina:${key}:${limit}`, read, { ...INDICATORS_READ, failureKey: `fina-failure:${key}` })
}

/**
 * The newest ratios of many companies, by ts code and by the bare code. A company whose read fails has those that were
 * read before, or none.
 */
export async function fetchFinaIndicatorBatch(codes: readonly string[]): Promise<Map<string, FinaIndicator>> {
  const found = new Map<string, FinaIndicator>()
  const nowMs = Date.now()
  // Files an indicator under the full code and under the part before the dot. Two markets can use
  // the same digits: of 000001.SZ and 000001.SH, whichever is put first keeps the bare 000001, and
  // the other is found by its full code only.
  const put = (code: string, indicator: FinaIndicator) => {
    found.set(code, indicator)
    const bareCode = code.split('.')[0]!
    if (!found.has(bareCode)) found.set(bareCode, indicator)
  }
  // This filter also does work: companies with a fresh entry go straight into `found`, and just
  // the others are left to request. Repeated codes are asked for once, and an empty code is
  // dropped.
  const unread = [...new Set(codes)].filter((code) => {
    const known = indicatorsByCode.get(code)
    const isFresh = known && nowMs - known.readAt < BATCH.lifetimeMs
    if (isFresh) put(code, known.indicator)
    return code && !isFresh
  })
  await forEachInPool(unread, BATCH.poolSize, async (code) => {
    try {
      const [row] = await queryReferenceDataset('fina_indicator', { ts_code: code, limit: 1 })
      const tsCode = trimmedText(row?.['ts_code'])
      // An answer without a row or a ts code is no failure. The company is then left out of the
      // result and nothing is remembered, so the next batch asks again.
      if (!row || !tsCode) return
      const indicator = toBatchIndicator(row)
      put(tsCode, indicator)
      // The lookup above goes by the code as the caller wrote it, so the entry needs that name
      // too. `readAt` is the start of the batch, which lets all its entries age from the same
      // moment.
      for (const name of [tsCode, code]) indicatorsByCode.set(name, { readAt: nowMs, indicator })
    } catch (error) {
      // Caught for each company, so that one failure does not reject the whole batch. An entry of
      // any age will do here, and its `readAt` stays old, so the next batch tries again.
      const known = indicatorsByCode.get(code)
      if (known) put(code, known.indicator)
      log.warn(`fetchFinaIndicatorBatch: failed for ${code}`, error)
    }
  })
  return found
}

/** One forecast for each period: the one that was announced last. */
export async function fetchForecastWithFallback(company: StockInfo) {
  const latest = new Map<string, ReferenceRow>()
  for (const row of await readCompanyStatementRows('forecast', company)) {
    const known = latest.get(trimmedText(row['end_date']))
    // Of two forecasts for 20241231, announced on 20250110 and 20250125, the second replaces the
    // first whichever comes first in the rows. With equal announcement dates the earlier row
    // stays, since the comparison is strict.
    if (!known || trimmedText(row['ann_date']) > trimmedText(known['ann_date']))
      latest.set(trimmedText(row['end_date']), row)
  }
  return latestFirst([...latest.values()].map(readForecast))
}

export async function fetchExpressWithFallback(company: StockInfo) {
  return latestFirst((await readCompanyStatementRows('express', company)).map(readExpress))
}

/** Never rejects: a screen can do without the dividends. */
export function fetchDividendWithFallback(company: StockInfo) {
  return orNothing(readDividends(company), 'dividend', company.code)
}

/** Rejects when the service fails. */
export async function readDividends(company: StockInfo) {
  return latestFirst((await queryReferenceDataset('dividend', { ts_code: toTsCode(company) })).map(readDividend))
}

export async function fetchHkFinaWithFallback(
  company: StockInfo,
  limit = DEFAULT_HK_COUNT,
): Promise<HkFinaIndicator[]> {
  // The limit counts periods, but a row holds a single figure, so it can't be sent along: eight
  // rows would not even cover the thirteen figures of one period. It is applied after the join.
  return pivotHkIndicatorRows(await readCompanyStatementRows(HK_DATASET, company), limit)
}

/** Joins the rows of each period to one record, newest first. The first value of a figure counts. */
export function pivotHkIndicatorRows(rows: readonly ReferenceRow[], limit: number): HkFinaIndicator[] {
  const byDate = new Map<string, HkFinaIndicator>()
  for (const row of rows) {
    const endDate = trimmedText(row['end_date'])
    // Spaces inside a name go as well, so 净 利润 still matches the key 净利润.
    const name = trimmedText(row['ind_name']).replace(/\s/g, '')
    const value = numberOrNull(row['ind_value'])
    // Checked before a record is made, so a period without a single usable figure yields no record
    // at all.
    if (!endDate || !isHkIndicator(name) || value === null) continue
    const record = byDate.get(endDate) ?? { endDate }
    // `??=` keeps the first value, and a 0 counts as one. Rows of 5 and then 7 for the same figure
    // and period leave 5.
    record[HK_INDICATORS[name]] ??= value
    byDate.set(endDate, record)
  }
  return latestFirst([...byDate.values()]).slice(0, limit)
}

function isHkIndicator(name: string): name is keyof typeof HK_INDICATORS {
  // `in` would also accept names that objects inherit, such as `toString`, and the lookup in the
  // table would then return a function as the field name.
  return Object.hasOwn(HK_INDICATORS, name)
}

/** The batch fills only these; a list shows no more. */
function toBatchIndicator(row: ReferenceRow): FinaIndicator {
  // Reading an empty row supplies the remaining fields of the type, and the seven picked here are
  // laid over it. An empty figure in any other field therefore does not mean that the service had
  // none.
  const { annDate, endDate, roe, netProfitMargin, debtToAssets, eps, revenueYoy } = readFinaIndicator(row)
  return { ...readFinaIndicator({}), annDate, endDate, roe, netProfitMargin, debtToAssets, eps, revenueYoy }
}

/**
 * Returns a new array and leaves the given one as it is. The sort is stable, so items of one
 * period keep their order, and an empty `endDate` ends up last.
 */
export function latestFirst<Item extends { endDate: string }>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => compareTexts(b.endDate, a.endDate))
}

/**
 * Compares by character codes, which puts dates in order when they are written alike with the year
 * first. Equal texts give 0, so a caller can chain a second criterion with `||`. Swapping the
 * arguments gives the descending order.
 */
export function compareTexts(a: string, b: string): number {
  return a < b ? -1 : Number(a > b)
}
