// What the mainland's futures exchanges publish besides prices, the commodity indices, and the gold exchange's days. A
// failure of the service reaches the caller.
import {
  newestFirst,
  nullableNumber,
  nullableNumbers,
  number,
  optionalText,
  recordReader,
  text,
  type TradeDated,
} from '#market-data/reference/columns.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { toTsFuturesCode } from '#market-data/reference/toTsCode.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

const COMMODITY_INDEX_SUFFIX = '.NH'
/**
 * The edition is settled once, when the module loads. Keys are upper case and keep the suffix,
 * because the lookup uses the whole upper-cased code.
 */
const COMMODITY_INDEX_NAMES: ReadonlyMap<string, string> = new Map(
  Object.entries(
    byEdition({
      cn: {
        'NHCI.NH': '商品指数',
        'NHII.NH': '工业品指数',
        'NHAI.NH': '农产品指数',
        'NHMI.NH': '金属指数',
        'NHECI.NH': '能化指数',
        'NHPMI.NH': '贵金属指数',
      },
      global: {
        'NHCI.NH': 'Commodity index',
        'NHII.NH': 'Industrial commodity index',
        'NHAI.NH': 'Agricultural index',
        'NHMI.NH': 'Metals index',
        'NHECI.NH': 'Energy and chemicals index',
        'NHPMI.NH': 'Precious metals index',
      },
    }),
  ),
)

/**
 * Shared by the readers of warehouse, settlement and holding rows. `tradeDate` is also what
 * `inFuturesOrder` sorts by.
 */
const exchanged = { tradeDate: text('trade_date'), exchange: text('exchange') }

const readWarehouseRow = recordReader({
  ...exchanged,
  symbol: text('symbol'),
  futName: text('fut_name'),
  warehouse: text('warehouse'),
  whId: optionalText('wh_id'),
  area: optionalText('area'),
  year: optionalText('year'),
  grade: optionalText('grade'),
  brand: optionalText('brand'),
  place: optionalText('place'),
  pd: nullableNumber('pd'),
  isCt: optionalText('is_ct'),
  unit: optionalText('unit'),
  preVol: number('pre_vol'),
  vol: number('vol'),
  volChg: number('vol_chg'),
})

const readSettleRow = recordReader({
  ...exchanged,
  tsCode: text('ts_code'),
  // The code up to its first dot, so `CU2405.SHF` gives `CU2405`. `split` returns at least one
  // part, even for an empty text, which is why the assertion holds.
  symbol: (row) => text('ts_code')(row).split('.')[0]!,
  ...nullableNumbers({
    settle: 'settle',
    tradingFee: 'trading_fee',
    tradingFeeRate: 'trading_fee_rate',
    deliveryFee: 'delivery_fee',
    bHedgingMarginRate: 'b_hedging_margin_rate',
    sHedgingMarginRate: 's_hedging_margin_rate',
    longMarginRate: 'long_margin_rate',
    shortMarginRate: 'short_margin_rate',
    offsetTodayFee: 'offset_today_fee',
  }),
})

const readHoldingRow = recordReader({
  ...exchanged,
  symbol: text('symbol'),
  broker: text('broker'),
  vol: number('vol'),
  volChg: number('vol_chg'),
  longHld: number('long_hld'),
  longChg: number('long_chg'),
  shortHld: number('short_hld'),
  shortChg: number('short_chg'),
})

/**
 * The period comes from the column `week` and is named `weekDate`. Without a `tradeDate` these
 * rows can't go through `inFuturesOrder`, so the weekly fetch sorts them itself.
 */
const readWeekRow = recordReader({
  weekDate: text('week'),
  exchange: text('exchange'),
  product: text('prd'),
  ...nullableNumbers({
    vol: 'vol',
    amount: 'amount',
    openInterest: 'oi',
    volYoy: 'vol_yoy',
    amountYoy: 'amount_yoy',
    openInterestYoy: 'oi_yoy',
  }),
})

/**
 * Carries no code or name; `fetchNanhuaIndexDailyWithFallback` puts both in front of these fields.
 */
const readIndexRow = recordReader({
  tradeDate: text('trade_date'),
  open: number('open'),
  high: number('high'),
  low: number('low'),
  close: number('close'),
  preClose: number('pre_close'),
  change: number('change'),
  pctChg: number('pct_chg'),
  vol: number('vol'),
  amount: number('amount'),
})

const readGoldRow = recordReader({
  tsCode: text('ts_code'),
  tradeDate: text('trade_date'),
  open: number('open'),
  high: number('high'),
  low: number('low'),
  close: number('close'),
  ...nullableNumbers({ pctChange: 'pct_change', priceAvg: 'price_avg', vol: 'vol', amount: 'amount', oi: 'oi' }),
})

/** Newest day first, and within a day the fullest warehouse. */
export async function fetchFuturesWarehouseStocksWithFallback(code: string, startDate?: string, endDate?: string) {
  // The dataset is asked by product and exchange, so a contract's code brings the stocks of its
  // whole product.
  const filters = { ...productFilter(code), start_date: startDate, end_date: endDate }
  return inFuturesOrder((await queryReferenceDataset('fut_wsr', filters)).map(readWarehouseRow))
}

/**
 * Asks for the exact contract, unlike the product-wide queries here. The first row is taken as the
 * service sends it, without sorting, so the outcome without a trade date depends on the service's
 * order. No rows give null.
 */
export async function fetchFuturesSettleInfoWithFallback(code: string, tradeDate?: string) {
  const [row] = await queryReferenceDataset('fut_settle', {
    ts_code: parseFuturesCode(code).tsCode,
    trade_date: tradeDate,
  })
  return row ? readSettleRow(row) : null
}

/** Newest day first, and within a day the members that trade most. */
export async function fetchFuturesHoldingRanksWithFallback(code: string, tradeDate?: string) {
  const filters = { ...productFilter(code), trade_date: tradeDate }
  return inFuturesOrder((await queryReferenceDataset('fut_holding', filters)).map(readHoldingRow))
}

/**
 * Newest week first. The weeks are compared as text, which follows time as long as they are all
 * written with the same width. Sorting in place is harmless because `map` has just made the array.
 */
export async function fetchFuturesWeeklyDetailWithFallback(code: string, week?: string) {
  const { product, exchange } = parseFuturesCode(code)
  const rows = await queryReferenceDataset('fut_weekly_detail', { prd: product, exchange, week })
  return rows.map(readWeekRow).sort((a, b) => b.weekDate.localeCompare(a.weekDate))
}

/** Only commodity indices have an answer; any other code gives nothing. */
export async function fetchNanhuaIndexDailyWithFallback(code: string, startDate?: string, endDate?: string) {
  const tsCode = upperText(code)
  // Decided before the query, so a code with another suffix costs no request.
  if (!tsCode.endsWith(COMMODITY_INDEX_SUFFIX)) return []
  const rows = await queryReferenceDataset('index_daily', { ts_code: tsCode, start_date: startDate, end_date: endDate })
  const bars = rows.map((row) => {
    // The row's own code wins, and the code asked for stands in when the row has none. An index
    // missing from the table gets no `name` field at all, rather than an empty one.
    const ownCode = upperText(row['ts_code']) || tsCode
    const name = COMMODITY_INDEX_NAMES.get(ownCode)
    return { tsCode: ownCode, ...(name && { name }), ...readIndexRow(row) }
  })
  return newestFirst(bars)
}

export async function fetchSgeDailyWithFallback(code: string, startDate?: string, endDate?: string) {
  // The code is only put in upper case here; it doesn't go through the parsing for futures.
  const filters = { ts_code: upperText(code), start_date: startDate, end_date: endDate }
  return inFuturesOrder((await queryReferenceDataset('sge_daily', filters)).map(readGoldRow))
}

/**
 * Warehouse stocks and holdings are kept per product: a code that resolves to `CU2405.SHF` is
 * asked for as symbol `CU` on exchange `SHF`.
 */
function productFilter(code: string) {
  const { product, exchange } = parseFuturesCode(code)
  return { symbol: product, exchange }
}

/**
 * Falls back to the code in upper case when `toTsFuturesCode` finds no match. Just the digits at
 * the end are cut: `RB2410.SHF` gives product `RB` and exchange `SHF`, and `RB` alone gives
 * product `RB` with an undefined exchange.
 */
function parseFuturesCode(code: string) {
  const tsCode = toTsFuturesCode(code) ?? upperText(code)
  const [contract = '', exchange] = tsCode.split('.')
  return { tsCode, product: contract.replace(/\d+$/, ''), exchange }
}

/**
 * Dates are subtracted as numbers: 20240603 minus 20240531 is 72, so the later day goes first. Two
 * rows of one day give 0, which lets the larger volume decide, with a null volume counting as 0.
 * `toSorted` returns a new array and leaves the input as it was.
 */
function inFuturesOrder<Item extends TradeDated & { vol: number | null }>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => Number(b.tradeDate) - Number(a.tradeDate) || (b.vol ?? 0) - (a.vol ?? 0))
}
