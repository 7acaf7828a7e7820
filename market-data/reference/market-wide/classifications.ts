// Indices, industries and funds of the mainland, and which shares belong to them.
import {
  isWithinDates,
  newestFirst,
  nullableNumbers,
  number,
  queryOrNothing,
  recordReader,
  text,
} from '#market-data/reference/columns.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'

/**
 * An index code's suffix counts as its market only if it is listed here. fetchIndexList gives
 * every other index the market of the exchange that was asked for.
 */
const INDEX_MARKETS = ['SH', 'SZ', 'BJ', 'HK', 'US']

const log = createLogger('ReferenceData')

const readIndustryRow = recordReader({
  indexCode: text('index_code'),
  industryName: text('industry_name'),
  level: text('level'),
})

/**
 * The tsCode of a weight is the member share (con_code), while indexCode is the index that holds
 * it.
 */
const readWeightRow = recordReader({
  indexCode: text('index_code'),
  tsCode: text('con_code'),
  tradeDate: text('trade_date'),
  weight: number('weight'),
})

const readStockBasicRow = recordReader({
  tsCode: text('ts_code'),
  name: text('name'),
  industry: text('industry'),
  market: text('market'),
  listDate: text('list_date'),
})

const readFundValueRow = recordReader({
  tradeDate: text('nav_date'),
  ...nullableNumbers({ unitNav: 'unit_nav', accumNav: 'accum_nav', adjNav: 'adj_nav' }),
})

/** Rejects when the service fails. */
export async function fetchIndexList(market = 'SSE'): Promise<StockInfo[]> {
  const rows = await queryReferenceDataset('index_basic', { market })
  return rows.flatMap((row) => {
    const code = upperText(row['ts_code'])
    const suffix = code.split('.')[1] ?? ''
    // "000300.SH" keeps SH. A suffix outside the list, as in "000300.CSI", or a code without a dot
    // becomes SZ when SZSE was asked for and SH for any other exchange.
    const home = INDEX_MARKETS.includes(suffix) ? suffix : market === 'SZSE' ? 'SZ' : 'SH'
    // A row with a blank code, or one that normalizeStockInfo turns down, becomes an empty list,
    // which flatMap drops.
    return (code && normalizeStockInfo({ code, name: trimmedText(row['name']), market: home, type: 'index' })) || []
  })
}

/** The shares of an index on the latest day, the heaviest first. Weights are in percent. */
export async function fetchIndexWeightWithFallback(index: CodeAndMarket) {
  const indexCode = toTsCode(index)
  const rows = await queryOrNothing('index_weight', { index_code: indexCode }, indexCode)
  const weights = newestFirst(rows.map(readWeightRow))
  // With rows of 20240531 and 20240628, only those of 20240628 stay. The assertion on weights[0]
  // holds because the filter's callback never runs on an empty list.
  return weights.filter(({ tradeDate }) => tradeDate === weights[0]!.tradeDate).sort((a, b) => b.weight - a.weight)
}

export async function fetchSwIndustriesWithFallback() {
  return (await queryOrNothing('index_classify', {})).map(readIndustryRow).filter(({ indexCode }) => indexCode)
}

/** The listed shares of an industry, by the industry's name. */
export async function fetchIndustryStockBasicsWithFallback(industry: string) {
  const rows = await queryOrNothing('stock_basic', { industry, list_status: 'L' }, industry)
  return rows.map(readStockBasicRow)
}

/** The industries that a stock belongs to today, by their level. Rejects when the service fails. */
export async function readStockIndustryMemberships(symbol: CodeAndMarket) {
  const tsCode = upperText(toTsCode(symbol))
  // Both requests run at once, and either failure rejects the whole call, so a failed request
  // can't pass for a stock without industries.
  const [rows, industries] = await Promise.all([
    queryReferenceDataset('index_member', { ts_code: tsCode, is_new: 'Y' }),
    queryReferenceDataset('index_classify').then((all) => all.map(readIndustryRow)),
  ])
  // The answer is checked against the stock's own code, both sides in upper case, and rows of
  // other shares are dropped and only logged.
  const own = rows.filter((row) => upperText(row['con_code']) === tsCode)
  const others = rows.length - own.length
  if (others > 0) log.warn(`index_member 返回 ${others}/${rows.length} 行不属于 ${tsCode} 的成分记录，已丢弃`)
  // A membership is current when it has no leaving date and is not marked "N". A row with a blank
  // is_new therefore still counts.
  const current = own.filter((row) => !trimmedText(row['out_date']) && upperText(row['is_new']) !== 'N')
  return current
    .flatMap((row) => {
      // The check for a filled indexCode keeps an industry without a code from matching a row that
      // has none either. Rows whose industry is unknown or nameless are left out.
      const industry = industries.find(({ indexCode }) => indexCode && indexCode === trimmedText(row['index_code']))
      if (!industry?.industryName) return []
      const { indexCode, industryName, level } = industry
      // The names on the left must stay in the order of the columns on the right.
      const [inDate, outDate, isNew] = ['in_date', 'out_date', 'is_new'].map((column) => trimmedText(row[column]))
      return { indexCode, industryName, level, inDate, outDate, isNew }
    })
    .sort((a, b) => a.level.localeCompare(b.level))
}

/** The net asset values of a fund, newest first. */
export async function fetchFundNavWithFallback(fund: CodeAndMarket, startDate?: string, endDate?: string) {
  const filters = { ts_code: toTsCode(fund), start_date: startDate, end_date: endDate }
  const rows = (await queryOrNothing('fund_nav', filters, fund.code)).map(readFundValueRow)
  // The range goes to the service as a filter and is applied to its answer once more.
  return newestFirst(rows.filter((row) => isWithinDates(row, startDate, endDate)))
}
