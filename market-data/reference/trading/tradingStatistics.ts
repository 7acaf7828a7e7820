// What the datasets of trades, margins and chips say about one mainland stock. A dataset that a card can do without is
// logged when it fails, and gives no rows.
import {
  dateDaysAgo,
  isWithinDates,
  newestFirst,
  nullableNumbers,
  number,
  oldestFirst,
  optionalText,
  queryOrNothing,
  recordReader,
  text,
  warnUnavailable,
} from '#market-data/reference/columns.ts'
import { readTop10Row } from '#market-data/reference/market-wide/connect.ts'
import { fetchReferenceDataset, queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import type { CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { isBusyFailure } from '#services/http/failures.ts'

const DEFAULT_FLOW_DAYS = 30
const DEFAULT_FACTOR_DAYS = 120
const CONNECT_DAYS = 30

const dated = { tradeDate: text('trade_date') }

/** Amounts are in 万元 (10,000 yuan). */
export const readMoneyFlowRow = recordReader({
  ...dated,
  ...nullableNumbers({
    buySmVol: 'buy_sm_vol',
    buySmAmount: 'buy_sm_amount',
    sellSmVol: 'sell_sm_vol',
    sellSmAmount: 'sell_sm_amount',
    buyMdVol: 'buy_md_vol',
    buyMdAmount: 'buy_md_amount',
    sellMdVol: 'sell_md_vol',
    sellMdAmount: 'sell_md_amount',
    buyLgVol: 'buy_lg_vol',
    buyLgAmount: 'buy_lg_amount',
    sellLgVol: 'sell_lg_vol',
    sellLgAmount: 'sell_lg_amount',
    buyElgVol: 'buy_elg_vol',
    buyElgAmount: 'buy_elg_amount',
    sellElgVol: 'sell_elg_vol',
    sellElgAmount: 'sell_elg_amount',
    netMfVol: 'net_mf_vol',
    netMfAmount: 'net_mf_amount',
  }),
})

type MainAmounts = Record<'buyElgAmount' | 'sellElgAmount' | 'buyLgAmount' | 'sellLgAmount', number | null>

/** What the main force bought, less what it sold: the large and the very large orders. Null when a side is unknown. */
export function mainNetOf({ buyElgAmount, sellElgAmount, buyLgAmount, sellLgAmount }: MainAmounts): number | null {
  if (buyElgAmount === null || sellElgAmount === null || buyLgAmount === null || sellLgAmount === null) return null
  return buyElgAmount - sellElgAmount + buyLgAmount - sellLgAmount
}

const readMarginRow = recordReader({
  ...dated,
  rzye: number('rzye'),
  rqye: number('rqye'),
  rzmre: number('rzmre'),
  rqyl: number('rqyl'),
  rzche: number('rzche'),
  rqchl: number('rqchl'),
  rqmcl: number('rqmcl'),
  rzrqye: number('rzrqye'),
})

const readChipPerfRow = recordReader({
  ...dated,
  hisLow: number('his_low'),
  hisHigh: number('his_high'),
  cost5pct: number('cost_5pct'),
  cost15pct: number('cost_15pct'),
  cost50pct: number('cost_50pct'),
  cost85pct: number('cost_85pct'),
  cost95pct: number('cost_95pct'),
  weightAvg: number('weight_avg'),
  winnerRate: number('winner_rate'),
})

const readChipRow = recordReader({ ...dated, price: number('price'), percent: number('percent') })

const readFactorRow = recordReader({
  ...dated,
  close: number('close'),
  ...nullableNumbers({
    turnoverRate: 'turnover_rate',
    turnoverRateF: 'turnover_rate_f',
    volumeRatio: 'volume_ratio',
    pe: 'pe',
    peTtm: 'pe_ttm',
    pb: 'pb',
    psTtm: 'ps_ttm',
    totalMv: 'total_mv',
    circMv: 'circ_mv',
    macd: 'macd_dif',
    kdj_k: 'kdj_k',
    kdj_d: 'kdj_d',
    kdj_j: 'kdj_j',
    rsi_6: 'rsi_6',
    rsi_12: 'rsi_12',
    rsi_24: 'rsi_24',
    boll_upper: 'boll_upper',
    boll_mid: 'boll_mid',
    boll_lower: 'boll_lower',
    cci: 'cci',
  }),
})

const readLimitRow = recordReader({
  ...dated,
  tsCode: text('ts_code'),
  name: text('name'),
  close: number('close'),
  pctChg: number('pct_chg'),
  ...nullableNumbers({ fdAmount: 'fd_amount' }),
  firstTime: text('first_time'),
  lastTime: text('last_time'),
  openTimes: number('open_times'),
  upStat: text('up_stat'),
  limitTimes: number('limit_times'),
  /** "U" is sealed at the limit up, "D" at the limit down. */
  limit: optionalText('limit'),
})

const readBlockTradeRow = recordReader({
  ...dated,
  price: number('price'),
  vol: number('vol'),
  amount: number('amount'),
  buyer: text('buyer'),
  seller: text('seller'),
})

/** Rejects when the dataset can't be read day by day either. A busy service isn't asked for so many days. */
export async function fetchMoneyFlowSeriesWithFallback(symbol: CodeAndMarket, days = DEFAULT_FLOW_DAYS) {
  const tsCode = toTsCode(symbol)
  const [startDate, endDate] = [dateDaysAgo(days), dateDaysAgo(0)]
  let rows: ReferenceRow[]
  try {
    rows = await queryReferenceDataset('moneyflow', { ts_code: tsCode, start_date: startDate, end_date: endDate })
  } catch (error) {
    if (isBusyFailure(error)) throw error
    warnUnavailable('moneyflow/by-query', symbol.code, error)
    const dates = Array.from({ length: days + 1 }, (_, back) => dateDaysAgo(back))
    rows = (await Promise.all(dates.map((date) => fetchReferenceDataset('moneyflow', date)))).flat()
  }
  const own = rows.filter((row) => trimmedText(row['ts_code']) === tsCode).map(readMoneyFlowRow)
  return oldestFirst(own.filter((row) => isWithinDates(row, startDate, endDate)))
}

export async function fetchMarginDetailWithFallback(symbol: CodeAndMarket, startDate?: string, endDate?: string) {
  return oldestFirst(await readOwn('margin_detail', symbol, readMarginRow, { startDate, endDate }))
}

/** Rejects when it fails: the card has nothing else to tell, and none is not the same as unknown. */
export async function fetchChipPerfWithFallback(symbol: CodeAndMarket, startDate?: string, endDate?: string) {
  return oldestFirst(await readOwn('cyq_perf', symbol, readChipPerfRow, { startDate, endDate, isNeeded: true }))
}

/** The percentage of the shares that was bought at each price, lowest price first, on the latest day. */
export async function fetchChipDistWithFallback(symbol: CodeAndMarket) {
  const chips = newestFirst(await readOwn('cyq_chips', symbol, readChipRow))
  const latest = chips.filter(({ tradeDate }) => tradeDate === chips[0]!.tradeDate)
  return latest.sort((a, b) => a.price - b.price)
}

export async function fetchStockFactorWithFallback(symbol: CodeAndMarket, daysBack = DEFAULT_FACTOR_DAYS) {
  return oldestFirst(await readOwn('stk_factor', symbol, readFactorRow, { startDate: dateDaysAgo(daysBack) }))
}

export async function fetchLimitListWithFallback(symbol: CodeAndMarket, startDate?: string, endDate?: string) {
  return newestFirst(await readOwn('limit_list_d', symbol, readLimitRow, { startDate, endDate }))
}

/** Amounts are in yuan. Newest first. Rejects when it fails, as above. */
export async function fetchBlockTradesWithFallback(symbol: CodeAndMarket) {
  return newestFirst(await readOwn('block_trade', symbol, readBlockTradeRow, { isNeeded: true }))
}

/** The days of the last month on which the stock was among those that the Stock Connect traded most, newest first. */
export async function fetchHsgtTop10BySymbolWithFallback(symbol: CodeAndMarket) {
  return newestFirst(await readOwn('hsgt_top10', symbol, readTop10Row, { startDate: dateDaysAgo(CONNECT_DAYS) }))
}

interface OwnRead {
  startDate?: string | undefined
  endDate?: string | undefined
  /** A failure is the caller's to tell. */
  isNeeded?: boolean
}

async function readOwn<Item extends { tradeDate: string }>(
  dataset: string,
  symbol: CodeAndMarket,
  read: (row: ReferenceRow) => Item,
  { startDate, endDate, isNeeded = false }: OwnRead = {},
): Promise<Item[]> {
  const tsCode = toTsCode(symbol)
  const filters = { ts_code: tsCode, start_date: startDate, end_date: endDate }
  const rows = await (isNeeded
    ? queryReferenceDataset(dataset, filters)
    : queryOrNothing(dataset, filters, symbol.code))
  return rows
    .filter((row) => trimmedText(row['ts_code']) === tsCode)
    .map(read)
    .filter((item) => isWithinDates(item, startDate, endDate))
}
