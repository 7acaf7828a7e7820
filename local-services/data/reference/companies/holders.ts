// Who holds the mainland's companies, and what they are paid. Shares are counted one by one, and parts are in percent.
import { compactDate } from '#local-services/data/dates.ts'
import type { Names } from '#local-services/market/catalogue/Instrument.ts'
import { holderCountAt, holderName, holdingsAt, ownerOfUnlock } from '#local-services/market/companies/holders.ts'
import { lastDayOfQuarter, quarterNumberOf } from '#local-services/market/companies/Quarter.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { dateOfDay } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { isMainland, rowsOfCompanies } from './rowsOfCompanies.ts'

/** Unlocks are told so many days ahead. */
const UNLOCKS_TOLD_DAYS = 365
/** Enough for ten years. */
const MAX_TRADE_QUARTERS = 40

/**
 * The keys follow a payout's three notices in order, and the values are the texts sent as
 * div_proc.
 */
const STAGES = { proposed: '预案', approved: '股东大会通过', dated: '实施' }

/** One row for each payout, at the stage it has reached. Its dates are known from the last one on. */
export const dividends = rowsOfCompanies(function* ({ company, books, nowMs }) {
  // The payout for a business year is told in the year after it, so the loop asks for year - 1.
  // For a company listed in 2023 and seen in 2025 it asks for 2024, 2023 and 2022, newest first.
  for (
    let { year } = dateOfDay(company.schedule.tradingDayOf(nowMs));
    year >= dateOfDay(company.listedDay).year;
    year--
  ) {
    const payout = books.payoutFor(year - 1)
    // This skips the year and goes on, because this year's payout may still be unannounced while
    // older ones have long been told.
    if (!payout || !books.isAnnounced(payout.proposedDay, nowMs)) continue
    const isDated = books.isAnnounced(payout.datedDay, nowMs)
    const isApproved = books.isAnnounced(payout.approvedDay, nowMs)
    // The record, ex, pay and notice dates stay empty until the notice that fixes them is out, so
    // a payout at an earlier stage shows no date it could not yet have told.
    const dateText = (day: number) => (isDated ? compactDate(day) : '')
    yield {
      end_date: `${payout.year}1231`,
      ann_date: compactDate(payout.proposedDay),
      div_proc: isDated ? STAGES.dated : isApproved ? STAGES.approved : STAGES.proposed,
      stk_div: payout.newShares,
      stk_bo_rate: 0,
      stk_co_rate: payout.newShares,
      cash_div: payout.cash,
      cash_div_tax: payout.cash,
      record_date: dateText(payout.recordDay),
      ex_date: dateText(payout.exDay),
      pay_date: dateText(payout.exDay),
      imp_ann_date: dateText(payout.datedDay),
    }
  }
}, isMainland)

export const shareFloats = rowsOfCompanies(function* ({ company, books, nowMs }) {
  const today = company.schedule.tradingDayOf(nowMs)
  // The spread makes a new array, so reversing it leaves the order of books.unlocks alone. Each
  // entry keeps its first index, on which both the owner and the share type depend.
  for (const [i, { day, part }] of [...books.unlocks.entries()].reverse()) {
    if (day > today + UNLOCKS_TOLD_DAYS) continue
    // A past unlock is measured by the shares of its own day. One still ahead takes today's count,
    // as no later count can be known yet.
    const shares = books.sharesOn(Math.min(day, today)).total
    yield {
      // The prospectus names the days.
      ann_date: compactDate(company.listedDay),
      float_date: compactDate(day),
      float_share: Math.round(shares * part),
      float_ratio: roundTo(100 * part, 4),
      holder_name: textOf(holderName(company, ownerOfUnlock(i))),
      share_type: i < 2 ? '首发原股东限售股份' : '股权激励限售股份',
    }
  }
}, isMainland)

/**
 * Both lists are built while the module loads. That works because holderList is a function
 * declaration and therefore hoisted; as a const arrow below this line it would fail.
 */
export const topHolders = holderList('shares')
export const topFloatHolders = holderList('floating')

/** What the ten largest holders bought and sold in a quarter, told on the first trading day after it. */
export const holderTrades = rowsOfCompanies(function* ({ company, books, market, nowMs }) {
  const { schedule } = company
  const newest = quarterNumberOf(schedule.tradingDayOf(nowMs)) - 1
  // The quarter before must be in the books too, so the oldest quarter they hold gives no rows.
  // With 100 as the newest, the loop ends at 61 at the latest.
  for (let number = newest; number > newest - MAX_TRADE_QUARTERS && books.quarter(number - 1); number--) {
    const endDay = lastDayOfQuarter(number)
    const announcedDay = schedule.nextTradingDay(endDay)
    // Starting from the day after the quarter's end lets that last day itself count when it is a
    // trading day. The average price below is the turnover per share of this one day, not of the
    // whole quarter.
    const report = market.day(company, schedule.previousTradingDay(endDay + 1), nowMs)
    if (!report || !books.isAnnounced(announcedDay, nowMs)) continue
    const { total } = books.sharesOn(endDay)
    for (const holding of holdingsAt(books, number)) {
      // A holder whose position did not move gets no row, so the IN or DE below always has a real
      // change behind it.
      if (holding.traded === 0) continue
      yield {
        ann_date: compactDate(announcedDay),
        holder_name: textOf(holding.name),
        holder_type: 'C',
        in_de: holding.traded > 0 ? 'IN' : 'DE',
        change_vol: Math.abs(holding.traded),
        change_ratio: percentOf(Math.abs(holding.traded), total),
        after_share: holding.shares,
        after_ratio: percentOf(holding.shares, total),
        avg_price: roundTo(report.turnover / report.volume, 2),
        total_share: total,
      }
    }
  }
}, isMainland)

export const holderCounts = rowsOfCompanies(function* ({ books, nowMs }) {
  for (const { number } of books.reportedQuarters(nowMs)) {
    yield {
      ann_date: compactDate(books.announcedDay(number)),
      end_date: compactDate(lastDayOfQuarter(number)),
      holder_num: holderCountAt(books, number),
    }
  }
}, isMainland)

/** The ten largest at the end of each quarter, whose report names them. Parts are of all shares, or of the float. */
function holderList(item: 'shares' | 'floating') {
  return rowsOfCompanies(function* ({ books, nowMs }) {
    for (const { number } of books.reportedQuarters(nowMs)) {
      const day = lastDayOfQuarter(number)
      const { total, float } = books.sharesOn(day)
      // The first quarter in the books has none to compare with, and its rows then tell a change
      // of 0.
      const before = books.quarter(number - 1) && holdingsAt(books, number - 1)
      // Holdings are matched with those of the quarter before by index, so holdingsAt has to keep
      // the same holder at the same place in both. Sorting must therefore wait until the changes
      // are worked out.
      const rows = holdingsAt(books, number).map((holding, i) => ({
        ann_date: compactDate(books.announcedDay(number)),
        end_date: compactDate(day),
        holder_name: textOf(holding.name),
        hold_amount: holding[item],
        hold_ratio: percentOf(holding[item], item === 'shares' ? total : float),
        hold_change: before ? holding[item] - before[i]![item] : 0,
        holder_type: holding.type,
      }))
      // The order follows the chosen item, so the list by float may rank holders differently from
      // the list by all shares.
      yield* rows.sort((a, b) => b.hold_amount - a.hold_amount)
    }
  }, isMainland)
}

function textOf({ zh, en }: Names): string {
  return byEdition({ cn: zh, global: en })
}

/**
 * Rounded to four places: 1 of 3 gives 33.3333. The whole must not be zero.
 */
function percentOf(part: number, whole: number): number {
  return roundTo((100 * part) / whole, 4)
}
