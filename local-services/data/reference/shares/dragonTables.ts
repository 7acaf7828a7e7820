// The dragon-tiger list as tables: the shares, the institutions among its seats, and the known traders. Amounts are in
// yuan, and rates in percent.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import { sumOfSeats } from '#local-services/data/dragon-tiger/toListing.ts'
import { marketRows } from '#local-services/data/reference/marketRows.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import type { DragonListing } from '#local-services/market/dragon-tiger/DragonLists.ts'
import type { Seat } from '#local-services/market/dragon-tiger/shareOutSeats.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { changePercent } from './dailyRows.ts'

/**
 * One row for each listing. The seats' purchases and sales are set against the share's whole
 * turnover: 30 million bought and 10 million sold out of 200 million give a `net_rate` of 10 and
 * an `amount_rate` of 20.
 */
export const topList = rowsOfListings((listing) => {
  const { share, report, turnover } = listing
  const { buy, sell } = sumOfSeats([...listing.buyers, ...listing.sellers])
  return [
    {
      ...keyOf(listing),
      name: nameOf(share),
      close: report.close,
      pct_change: changePercent(report),
      turnover_rate: roundTo(listing.turnoverRate, 2),
      amount: turnover,
      l_sell: sell,
      l_buy: buy,
      l_amount: buy + sell,
      net_amount: buy - sell,
      net_rate: percentOf(buy - sell, turnover),
      amount_rate: percentOf(buy + sell, turnover),
      float_values: Math.round(report.close * booksOf(share).sharesOn(report.day).float),
      reason: listing.reason,
    },
  ]
})

/** `side` is 0 among the five largest buyers, and 1 among the sellers. */
export const topInstitutions = rowsOfListings((listing) => {
  // Takes the side first, so that one mapper serves both lists. The rates are parts of the
  // listing's whole turnover, not of what the seats traded.
  const rowOf = (side: 0 | 1) => (seat: Seat) => ({
    ...keyOf(listing),
    exalter: seat.name,
    side,
    buy: seat.buy,
    buy_rate: percentOf(seat.buy, listing.turnover),
    sell: seat.sell,
    sell_rate: percentOf(seat.sell, listing.turnover),
    net_buy: seat.buy - seat.sell,
    reason: listing.reason,
  })
  const institutions = (seats: Seat[]) => seats.filter(({ kind }) => kind === 'institution')
  // An institution that is in both lists gives two rows, told apart by `side`.
  return [...institutions(listing.buyers).map(rowOf(0)), ...institutions(listing.sellers).map(rowOf(1))]
})

/**
 * Keeps only seats whose branch has a known trader; the empty array makes `flatMap` drop the
 * others. `hm_name` is the trader, and `hm_orgs` the seat through which the trade went.
 */
export const traderDetails = rowsOfListings((listing) =>
  [...listing.buyers, ...listing.sellers].flatMap(({ branch, name, buy, sell }) =>
    branch?.trader
      ? {
          ...keyOf(listing),
          ts_name: nameOf(listing.share),
          buy_amount: buy,
          sell_amount: sell,
          net_amount: buy - sell,
          hm_name: branch.trader.name,
          hm_orgs: name,
          tag: null,
        }
      : [],
  ),
)

/**
 * Leaves dates, the minute of publication and filters to `marketRows`, and only turns listings
 * into rows. The tables above call it while the module loads, which works because function
 * declarations are hoisted; a `const` here would throw.
 */
function rowsOfListings(rowsOf: (listing: DragonListing) => ReferenceRow[]) {
  return marketRows(PUBLISHED_AT.dragonTiger, function* ({ market, day, nowMs }) {
    // `yield*` hands the steps of preparing the lists on to `marketRows`, and gives the finished
    // listings as its value.
    return (yield* market.dragonLists.on(day, nowMs)).flatMap(rowsOf)
  })
}

/**
 * Differs from the `keyOf` of the daily rows in that a listing takes its day from its report.
 */
function keyOf({ share, report }: DragonListing) {
  return { trade_date: compactDate(report.day), ts_code: share.displaySymbol }
}

/**
 * Two decimals, where `changePercent` keeps four. `whole` must not be zero.
 */
function percentOf(part: number, whole: number): number {
  return roundTo((100 * part) / whole, 2)
}
