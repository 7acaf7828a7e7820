// Statistics of the mainland's futures, all in proportion to the volume and open interest that their charts show.
import { compactDate } from '#local-services/data/dates.ts'
import { readDay, type Dataset, type DatasetRequest } from '#local-services/data/reference/Dataset.ts'
import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { splitWhole } from '#local-services/market/splitWhole.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import {
  PICKER_FUTURES_PRODUCTS,
  productByCode,
  type FuturesProduct,
} from '#packages/core/markets/futures/futuresProducts.ts'
import { dateOfDay, dayOfDate, twoDigits, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { barsUpTo, dailyBars, findFuture } from './futuresBars.ts'

/** Invented members of the exchanges. */
const MEMBERS =
  '岚桥期货 澄湾期货 屹峰期货 珩川期货 砚溪期货 沐野期货 璟衡期货 朔原期货 昀庭期货 峤林期货 瀚舟期货 棠岭期货 韶石期货 霁帆期货 淳禾期货 旻泽期货 竺岳期货 涟辰期货 黛松期货 汀翎期货 骞涛期货 钧墨期货'.split(
    ' ',
  )
const WAREHOUSES = '临港一号库 青浦交割库 太仓库 宁波北仑库 张家港库 天津滨海库 佛山南海库'.split(' ')
/** What the listed members hold and trade of a product, and what lies in its warehouses, as parts of the whole. */
const PARTS = { held: 0.72, traded: 0.8, stored: 0.08 }
const WEEKS_OF_YEAR = 52
const MARGIN = { least: 0.05, most: 0.12 }
/** Nothing is stored for contracts on indices and bonds. */
const FINANCIAL_EXCHANGE = 'CFX'

interface ProductDay {
  product: FuturesProduct
  bar: MarketBar
  before: MarketBar
  day: Day
  dayBefore: Day
}

/** The members that hold most of a product, the largest first. */
export const holdingRanks = byProductDay(({ product, bar, before, day, dayBefore }) => {
  const [held, heldBefore] = [holdingsOn(product, bar, day), holdingsOn(product, before, dayBefore)]
  return MEMBERS.map((broker, i) => ({
    trade_date: compactDate(day),
    exchange: product.exchange,
    symbol: product.productCode,
    broker,
    vol: held.traded[i]!,
    vol_chg: held.traded[i]! - heldBefore.traded[i]!,
    long_hld: held.long[i]!,
    long_chg: held.long[i]! - heldBefore.long[i]!,
    short_hld: held.short[i]!,
    short_chg: held.short[i]! - heldBefore.short[i]!,
  })).sort((a, b) => b.vol - a.vol)
})

/** In lots. */
export const warehouseStocks = byProductDay(({ product, bar, before, day, dayBefore }) => {
  if (product.exchange === FINANCIAL_EXCHANGE) return []
  const [stored, storedBefore] = [storedOn(product, bar, day), storedOn(product, before, dayBefore)]
  return WAREHOUSES.map((warehouse, i) => ({
    trade_date: compactDate(day),
    exchange: product.exchange,
    symbol: product.productCode,
    fut_name: product.name,
    warehouse,
    wh_id: String(i + 1),
    pre_vol: storedBefore[i]!,
    vol: stored[i]!,
    vol_chg: stored[i]! - storedBefore[i]!,
    unit: '手',
  }))
})

/** Takes `ts_code` and `trade_date`. Rates are in percent of the contract's value, and fees in yuan for a lot. */
export const settlementParameters: Dataset = (request) => {
  const contract = findFuture(request, upperText(request.query['ts_code']))
  if (!contract) return { rows: [] }
  const product = productByCode.get(contract.displaySymbol.replace(/\d*\..*$/, ''))
  const day = readDay(request.query, 'trade_date')
  const bar = barsUpTo(request, contract, '1d', 2, day).findLast(({ isFinal }) => isFinal)
  if (!bar || (day !== undefined && contract.schedule.dayOfDailyBar(bar.startMs) !== day)) return { rows: [] }
  const key = hashText(`${contract.model.key} margin`)
  const margin = Math.round(100 * (MARGIN.least + (MARGIN.most - MARGIN.least) * uniform(key, 0)))
  return {
    rows: [
      {
        ts_code: contract.displaySymbol,
        trade_date: compactDate(contract.schedule.dayOfDailyBar(bar.startMs)),
        exchange: product?.exchange ?? contract.exchange,
        settle: bar.settle,
        trading_fee_rate: null,
        trading_fee: Math.round(1 + 9 * uniform(key, 1)),
        delivery_fee: 1,
        b_hedging_margin_rate: margin,
        s_hedging_margin_rate: margin,
        long_margin_rate: margin + 2,
        short_margin_rate: margin + 2,
        offset_today_fee: 0,
      },
    ],
  }
}

/**
 * Takes `prd`, `exchange` and `week`, written YYYYWW, and knows the last year. Amounts are in 亿元, and `_yoy` compares
 * with the year before.
 */
export const weeklyDetails: Dataset = (request) => {
  const { week } = request.query
  function* rows() {
    for (const product of productsAsked(request, 'prd')) {
      yield* weeksOf(request, product)
        .reverse()
        .filter((row) => !week || row['week'] === week)
      yield undefined
    }
  }
  return { rows: rows() }
}

function weeksOf(request: DatasetRequest, { exchange, productCode, indexSymbol }: FuturesProduct): ReferenceRow[] {
  const index = findFuture(request, indexSymbol ?? '')
  if (!index) return []
  const weeks = barsUpTo(request, index, '1w', 2 * WEEKS_OF_YEAR + 1).filter(({ isFinal }) => isFinal)
  const changeOf = (now: number, before: number) => roundTo(100 * (now / before - 1), 2)
  return weeks.slice(WEEKS_OF_YEAR).map((bar, i) => ({
    exchange,
    prd: productCode,
    week: weekOf(index.schedule.dayOfDailyBar(bar.startMs)),
    vol: bar.volume,
    vol_yoy: changeOf(bar.volume, weeks[i]!.volume),
    amount: roundTo(bar.turnover / 1e8, 2),
    amount_yoy: changeOf(bar.turnover, weeks[i]!.turnover),
    oi: bar.openInterest,
    oi_yoy: changeOf(bar.openInterest!, weeks[i]!.openInterest!),
  }))
}

/** Takes `ts_code`, and dates. Volumes are in lots, and amounts in yuan. */
export const goldExchangeDaily: Dataset = (request) => {
  const contract = findFuture(request, upperText(request.query['ts_code']))
  if (!contract) return { rows: [] }
  const bars = dailyBars(request, contract)
  return {
    rows: bars
      .map(({ bar, before, day }) => ({
        ts_code: contract.displaySymbol,
        trade_date: compactDate(day),
        ...pricesOf(bar),
        change: roundTo(bar.close - before.close, 2),
        pct_change: roundTo(100 * (bar.close / before.close - 1), 2),
        price_avg: bar.settle,
        vol: bar.volume,
        amount: bar.turnover,
        oi: bar.openInterest,
      }))
      .reverse(),
  }
}

/** Takes `symbol`, a product's code, `exchange` in either spelling, and `trade_date`; without it the last closed day. */
function byProductDay(rowsOf: (at: ProductDay) => ReferenceRow[]): Dataset {
  return (request) => {
    const asked = readDay(request.query, 'trade_date')
    function* rows() {
      for (const product of productsAsked(request, 'symbol')) {
        const index = findFuture(request, product.indexSymbol ?? '')
        const closed = index ? barsUpTo(request, index, '1d', 3, asked).filter(({ isFinal }) => isFinal) : []
        const [before, bar] = closed.slice(-2)
        const dayOf = (one: MarketBar) => index!.schedule.dayOfDailyBar(one.startMs)
        if (before && bar && (asked === undefined || dayOf(bar) === asked))
          yield* rowsOf({ product, bar, before, day: dayOf(bar), dayBefore: dayOf(before) })
        yield undefined
      }
    }
    return { rows: rows() }
  }
}

function productsAsked({ query }: DatasetRequest, name: string): FuturesProduct[] {
  const [code, exchange] = [upperText(query[name]), normalizeFuturesExchange(upperText(query['exchange']))]
  return PICKER_FUTURES_PRODUCTS.filter(
    (product) => (!code || product.productCode === code) && (!exchange || product.exchange === exchange),
  )
}

/** The members' parts change slowly, and leave some for everybody else. */
function holdingsOn({ productCode }: FuturesProduct, { volume, openInterest }: MarketBar, day: Day) {
  const share = (total: number, name: string) => {
    const key = hashText(`${productCode} ${name}`)
    const weights = MEMBERS.map((_, i) => (0.3 + 3 * uniform(key, i) ** 3) * (1 + 0.3 * wave(mix(key, i), day, 25)))
    return splitWhole(Math.round(total), weights)
  }
  return {
    traded: share(volume * PARTS.traded, 'traded'),
    long: share(openInterest! * PARTS.held, 'long'),
    short: share(openInterest! * PARTS.held, 'short'),
  }
}

function storedOn({ productCode }: FuturesProduct, { openInterest }: MarketBar, day: Day): number[] {
  const key = hashText(`${productCode} stored`)
  const total = openInterest! * PARTS.stored * (1 + 0.5 * wave(key, day, 40))
  const weights = WAREHOUSES.map((_, i) => 0.2 + uniform(mix(key, 1), i))
  return splitWhole(Math.round(total), weights)
}

function pricesOf({ open, high, low, close }: MarketBar) {
  return { open, high, low, close }
}

/** The number of the week, as the calendar counts them: the first one has the year's first Thursday. */
function weekOf(monday: Day): string {
  const thursday = monday + 4 - (weekdayOfDay(monday) || 7)
  const { year } = dateOfDay(thursday)
  return `${year}${twoDigits(Math.floor((thursday - dayOfDate(year, 1, 1)) / 7) + 1)}`
}
