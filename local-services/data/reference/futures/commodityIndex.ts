/*
 * Makes the daily bars of a commodity index from the futures it covers. The code asked for picks a
 * set of markets, and the products in those markets become the members. Their daily bars are
 * grouped by day, and each day's group is averaged into one row, newest day first. An unknown code
 * has no members and so gives no rows.
 */
import { compactDate } from '#local-services/data/dates.ts'
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { PICKER_FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { dailyBars, findFuture } from './futuresBars.ts'

export const COMMODITY_INDEX_SUFFIX = '.NH'

/** The indices of commodity prices, by the markets whose products they average. */
const COMMODITY_INDICES: Record<string, string[]> = {
  'NHCI.NH': ['metals', 'steel', 'oil', 'farm'],
  'NHII.NH': ['metals', 'steel', 'oil'],
  'NHAI.NH': ['farm'],
  'NHMI.NH': ['metals', 'steel'],
  'NHECI.NH': ['oil'],
  'NHPMI.NH': ['precious'],
}
const INDEX_BASE = 1000

/** An index of commodity prices: the average of its products' prices against their long-term ones. */
export const commodityIndexDaily: Dataset = (request) => {
  const code = upperText(request.query['ts_code'])
  const markets = Object.hasOwn(COMMODITY_INDICES, code) ? COMMODITY_INDICES[code]! : []
  const members = PICKER_FUTURES_PRODUCTS.flatMap((product) => {
    const index = findFuture(request, product.indexSymbol ?? '')
    // The empty list makes flatMap drop a product that has no index or lies in another market.
    return index && markets.includes(index.model.market) ? index : []
  })
  function* rows() {
    const days: Map<Day, { index: Instrument; bar: MarketBar; before: MarketBar }[]> = new Map()
    for (const index of members) {
      for (const { day, bar, before } of dailyBars(request, index)) {
        if (!days.has(day)) days.set(day, [])
        days.get(day)!.push({ index, bar, before })
      }
      yield undefined
    }
    // Each member's bars come oldest first, so the days are sorted only once all members are in.
    for (const [day, parts] of [...days].sort(([a], [b]) => b - a)) {
      // Each price is divided by its product's reference price, so that dear products don't
      // outweigh cheap ones: 110 against 100 and 45 against 50 average to 1000. A member without a
      // bar that day is left out of the divisor too.
      const average = (priceOf: (part: (typeof parts)[number]) => number) =>
        roundTo(
          (INDEX_BASE * parts.reduce((sum, part) => sum + priceOf(part) / part.index.model.referencePrice, 0)) /
            parts.length,
          2,
        )
      // Both closes come from the same members, so a product that joins or drops out can't pass
      // for a price change.
      const [close, previous] = [average(({ bar }) => bar.close), average(({ before }) => before.close)]
      yield {
        ts_code: code,
        trade_date: compactDate(day),
        open: average(({ bar }) => bar.open),
        high: average(({ bar }) => bar.high),
        low: average(({ bar }) => bar.low),
        close,
        pre_close: previous,
        change: roundTo(close - previous, 2),
        pct_chg: roundTo(100 * (close / previous - 1), 4),
        vol: parts.reduce((sum, { bar }) => sum + bar.volume, 0),
        amount: roundTo(parts.reduce((sum, { bar }) => sum + bar.turnover, 0) / 1000, 0),
      }
    }
  }
  return { rows: rows() }
}
