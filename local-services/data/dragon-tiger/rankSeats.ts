// What branches and traders did over several lists. Listings come newest first.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { DragonListing } from '#local-services/market/dragon-tiger/DragonLists.ts'
import { BRANCHES } from '#local-services/market/dragon-tiger/seats.ts'
import type { Seat } from '#local-services/market/dragon-tiger/shareOutSeats.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { DragonItem } from '#packages/core/wire/dragonTiger.ts'
import { entryIdOf, sumOfSeats } from './toListing.ts'

/**
 * One seat on one listing, the unit that all sums and counts here are built from. A branch that
 * sits among both the buyers and the sellers of a listing gives two deals.
 */
interface Deal {
  listing: DragonListing
  seat: Seat
}

/**
 * A null in the summary means that there was nothing to measure, which differs from a measured 0.
 */
interface History {
  items: DragonItem[]
  summary: Record<string, number | null>
}

/** The branches that were on the lists most often. */
export function branchRanking(listings: readonly DragonListing[]): DragonItem[] {
  // Seats without a branch drop out here, and the non-null assertion in the grouping key below
  // relies on that.
  const deals = dealsOf(listings).filter(({ seat }) => seat.branch)
  // Groups keep the order of the listings, so with the newest listing first, own[0] is the latest
  // deal and gives the name and the last trade date. Equal appearances are settled by the larger
  // net amount.
  return [...groupBy(deals, ({ seat }) => seat.branch!.id)]
    .map(([id, own]) => ({
      ...itemOf(id, own, own[0]!.seat.name),
      metrics: {
        appearances: own.length,
        stockCount: countStocks(own),
        totalNet: netOf(own),
        lastTradeDate: dateOf(own[0]!),
      },
    }))
    .sort((a, b) => b.metrics.appearances - a.metrics.appearances || b.metrics.totalNet - a.metrics.totalNet)
}

/** The traders on the list of one day, the largest first. */
export function traderRanking(listings: readonly DragonListing[]): DragonItem[] {
  // The optional chain drops seats without a branch as well as branches without a trader, so both
  // assertions in the next step hold.
  const deals = dealsOf(listings).filter(({ seat }) => seat.branch?.trader)
  return [...groupBy(deals, ({ seat }) => seat.branch!.trader!.id)]
    .map(([id, own]) => {
      // One trader can act through several branches, and their seats are added up here as one.
      const { buy, sell } = sumOfSeats(own.map(({ seat }) => seat))
      // The sort below goes by buys plus sells, not by the net: a trader who bought 5 and sold 4
      // (9 in all) comes ahead of one who only bought 8.
      return {
        ...itemOf(id, own, own[0]!.seat.branch!.trader!.name),
        metrics: { stockCount: countStocks(own), buyAmount: buy, sellAmount: sell, netAmount: buy - sell },
      }
    })
    .sort((a, b) => b.metrics.buyAmount + b.metrics.sellAmount - a.metrics.buyAmount - a.metrics.sellAmount)
}

/** Each stock that a branch traded, and how it did afterwards. */
export function branchHistory(
  market: SimulatedMarket,
  id: string,
  listings: readonly DragonListing[],
  nowMs: number,
): History {
  // An unknown id is refused, while a known branch without deals passes and gets no items, sums of
  // 0 and null for its rates.
  if (!BRANCHES.some((branch) => branch.id === id)) throw notFound(`branch ${id}`)
  const deals = dealsOf(listings).filter(({ seat }) => seat.branch?.id === id)
  // Each group holds the deals in one stock, latest first, and the groups themselves stand in the
  // order of their latest listing.
  const stocks = [...groupBy(deals, ({ listing }) => listing.share.displaySymbol).values()]
  // A deal whose later day has no report yet gives undefined, which becomes an empty list and
  // vanishes in flatMap. A change of exactly 0 is kept, because ?? replaces only null and
  // undefined.
  const resultsOf = (own: Deal[], after: number) => own.flatMap((deal) => returnAfter(market, deal, after, nowMs) ?? [])
  const items = stocks.map((own): DragonItem => {
    const { buy, sell } = sumOfSeats(own.map(({ seat }) => seat))
    // The sample count and the win rate rest on the next day alone. The averages after three and
    // five days can cover fewer deals, since recent ones have not got that far.
    const nextDay = resultsOf(own, 1)
    // The entry takes its id and date from the latest listing. The subject that itemOf sets is
    // replaced as a whole by the stock's, because the later key wins.
    return {
      ...itemOf(entryIdOf(own[0]!.listing), own, ''),
      subject: stockOf(own[0]!),
      metrics: {
        appearances: own.length,
        totalBuy: buy,
        totalSell: sell,
        totalNet: buy - sell,
        samples: nextDay.length,
        winRateT1: winRate(nextDay),
        avgT1: average(nextDay),
        avgT3: average(resultsOf(own, 3)),
        avgT5: average(resultsOf(own, 5)),
        nextDayPct: returnAfter(market, own[0]!, 1, nowMs) ?? null,
        lastTradeDate: dateOf(own[0]!),
      },
    }
  })
  const { buy, sell } = sumOfSeats(deals.map(({ seat }) => seat))
  // Taken over all deals rather than over the averages per stock, so a stock that was listed three
  // times weighs three times as much as one listed once.
  const nextDay = resultsOf(deals, 1)
  // A stock counts as repeated from its second deal on. With 5 stocks, 2 of them with several
  // deals, repeatCount is 2 and newCount is 3.
  const repeatCount = stocks.filter((own) => own.length > 1).length
  const summary = {
    totalBuy: buy,
    totalSell: sell,
    totalNet: buy - sell,
    appearances: deals.length,
    stockCount: stocks.length,
    newCount: stocks.length - repeatCount,
    repeatCount,
    samples: nextDay.length,
    winRateT1: winRate(nextDay),
    avgT1: average(nextDay),
  }
  return { items, summary }
}

/** Each stock that a trader bought or sold on each day, over all of the trader's branches. */
export function traderHistory(id: string, listings: readonly DragonListing[]): History {
  if (!BRANCHES.some(({ trader }) => trader?.id === id)) throw notFound(`trader ${id}`)
  const deals = dealsOf(listings).filter(({ seat }) => seat.branch?.trader?.id === id)
  // The key joins day and stock, so seats of several branches in the same stock on the same day
  // merge into one item.
  const items = [...groupBy(deals, ({ listing }) => entryIdOf(listing))].map(([entryId, own]): DragonItem => {
    const { buy, sell } = sumOfSeats(own.map(({ seat }) => seat))
    return {
      ...itemOf(entryId, own, ''),
      subject: stockOf(own[0]!),
      metrics: { totalBuy: buy, totalSell: sell, totalNet: buy - sell },
    }
  })
  const { buy, sell } = sumOfSeats(deals.map(({ seat }) => seat))
  // Appearances are the merged items here, not the single seats that branchHistory counts.
  const summary = {
    totalBuy: buy,
    totalSell: sell,
    totalNet: buy - sell,
    appearances: items.length,
    stockCount: countStocks(deals),
  }
  return { items, summary }
}

/**
 * The deals must not be empty, since the first one supplies the date. Callers pass groups from
 * groupBy, which meet this.
 */
function itemOf(subjectId: string, deals: Deal[], displayName: string) {
  return { entryId: subjectId, position: 0, asOf: dateOf(deals[0]!), subject: { subjectId, displayName } }
}

function stockOf({ listing: { share } }: Deal): DragonItem['subject'] {
  return { subjectId: share.displaySymbol, symbol: share.displaySymbol, displayName: nameOf(share) }
}

/** The change in percent from the close of the listing's day to that of a later trading day, once it has closed. */
function returnAfter(market: SimulatedMarket, { listing }: Deal, days: number, nowMs: number): number | undefined {
  // Growth is a factor that starts at 1 and is multiplied once for each trading day after the
  // listing.
  let [day, growth] = [listing.report.day, 1]
  for (let i = 0; i < days; i++) {
    day = MAINLAND.nextTradingDay(day)
    const report = market.day(listing.share, day, nowMs)
    // One missing report voids the whole result, so a span that is only partly over never passes
    // for a full one. Example of the step below: a close of 10, then 11 on a previous close of 10,
    // then 10.5 on a previous close adjusted to 10.5, gives 1.1 × 1 and thus 10 percent, where
    // 10.5 / 10 would show only 5.
    if (!report) return undefined
    // Day by day, since a payout in between is no loss.
    growth *= report.close / report.previousClose
  }
  return roundTo(100 * (growth - 1), 2)
}

/**
 * Keeps the order of the listings, and within each listing puts the buyers ahead of the sellers.
 * Callers depend on this when they read the first deal of a group as the latest.
 */
function dealsOf(listings: readonly DragonListing[]): Deal[] {
  return listings.flatMap((listing) => [...listing.buyers, ...listing.sellers].map((seat) => ({ listing, seat })))
}

/**
 * A Map iterates in insertion order, so groups come in the order in which their keys first appear.
 * No group is ever empty, as each is created with its first item.
 */
function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

function countStocks(deals: readonly Deal[]): number {
  // By id: the catalogue of each day has shares of its own, and lists are kept over midnight.
  return new Set(deals.map(({ listing }) => listing.share.instrumentId)).size
}

function netOf(deals: readonly Deal[]): number {
  return deals.reduce((sum, { seat }) => sum + seat.buy - seat.sell, 0)
}

function dateOf({ listing }: Deal): string {
  return dateKeyOfDay(listing.report.day)
}

/**
 * A share between 0 and 1, not a percentage. An unchanged price is no win: changes of 1.2, 0, -0.5
 * and 3 give 2 / 4 = 0.5.
 */
function winRate(changes: readonly number[]): number | null {
  return changes.length > 0 ? changes.filter((change) => change > 0).length / changes.length : null
}

/**
 * Null without samples, which also avoids dividing by zero. Changes of 1.2, -0.5 and 2 give 2.7 /
 * 3 = 0.9.
 */
function average(changes: readonly number[]): number | null {
  return changes.length > 0 ? roundTo(changes.reduce((sum, change) => sum + change, 0) / changes.length, 2) : null
}
