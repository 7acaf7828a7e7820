/*
 * Turns a simulated listing into the board entry that is sent out, with its totals, its seats on
 * both sides and the subject behind each seat. The seat totals come from one summing helper, which
 * the rankings of branches and traders share, as they do the entry id. Everything is computed from
 * the listing passed in, and nothing is kept between calls.
 */
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import { changePercent } from '#local-services/data/reference/shares/dailyRows.ts'
import type { DragonListing } from '#local-services/market/dragon-tiger/DragonLists.ts'
import type { Seat } from '#local-services/market/dragon-tiger/shareOutSeats.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { DragonBoardEntry, DragonEntitySubject, DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'

/**
 * The day is part of the id, so a stock that is listed on two days has two entries.
 */
export function entryIdOf({ share, report }: DragonListing): string {
  return `${compactDate(report.day)}.${share.displaySymbol}`
}

export function toListing(listing: DragonListing): DragonBoardEntry {
  const { share, report, buyers, sellers } = listing
  // Both sides are added together because a seat carries a buy and a sell amount whichever side it
  // is listed on.
  const { buy, sell } = sumOfSeats([...buyers, ...sellers])
  const institutions = sumOfSeats([...buyers, ...sellers].filter(({ kind }) => kind === 'institution'))
  return {
    entryId: entryIdOf(listing),
    position: 0,
    asOf: dateKeyOfDay(report.day),
    subject: { subjectId: share.displaySymbol, symbol: share.displaySymbol, displayName: nameOf(share) },
    reason: { displayName: listing.reason },
    metrics: {
      close: report.close,
      pctChange: changePercent(report),
      turnoverRate: roundTo(listing.turnoverRate, 2),
      amount: listing.turnover,
      lAmount: buy + sell,
      netBuy: buy - sell,
      institutionNetBuy: institutions.buy - institutions.sell,
      buySeatCount: buyers.length,
      sellSeatCount: sellers.length,
      limitTimes: listing.limitUps,
    },
    seatCounts: { buy: buyers.length, sell: sellers.length, reasons: listing.reasonCount },
    buySeats: buyers.map(toSeat),
    sellSeats: sellers.map(toSeat),
  }
}

/**
 * No seats give 0 for both amounts, so the differences taken from the result stay numbers.
 */
export function sumOfSeats(seats: readonly Seat[]): { buy: number; sell: number } {
  return seats.reduce((sum, { buy, sell }) => ({ buy: sum.buy + buy, sell: sum.sell + sell }), { buy: 0, sell: 0 })
}

function toSeat(seat: Seat): DragonSeatRow {
  const { name, buy, sell } = seat
  return { exalter: name, subject: subjectOf(seat), buy, sell, netBuy: buy - sell }
}

function subjectOf({ kind, name, branch }: Seat): DragonEntitySubject {
  // Seats that are not a branch have no id of their own, so their kind serves as the id, and all
  // seats of one kind share it.
  if (kind !== 'branch' || !branch)
    return { entityType: kind === 'connect' ? kind : 'institution', entityId: kind, displayName: name, rawName: name }
  // A known trader takes precedence over the branch as the subject, while rawName still holds the
  // name of the seat.
  const { trader } = branch
  return trader
    ? { entityType: 'hot_money', entityId: trader.id, displayName: trader.name, rawName: name }
    : { entityType: 'branch', entityId: branch.id, displayName: name, rawName: name }
}
