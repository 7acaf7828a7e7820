import { Decimal, decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { shiftDateText } from '#packages/core/markets/zones/tradeDates.ts'
import type { MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import { computePositionFromTrades } from './computePositionFromTrades.ts'
import { ledgerTradesOf, tradeKindOf, type Holding, type LedgerTrade } from './Holding.ts'

export interface HoldingsTotals {
  /** Null when a quote is missing or a ledger is wrong; `knownMarketValue` and `knownPnl` then sum what is known. */
  marketValue: number | null
  pnl: number | null
  knownMarketValue: number
  knownPnl: number
  costBasis: number
  realizedPnl: number | null
  dividends: number | null
  todayPnl: number | null
  missingQuoteCount: number
  missingChangeCount: number
  invalidLedgerCount: number
}

/**
 * What one day has earned: its closing value and the cash of its entries, less the value that it began with. Null when a
 * price is missing or the ledger is wrong. A ledger that begins with an opening entry knows nothing of the time before,
 * so that the first day it can answer for is the one after.
 */
export function computeHoldingDayPnl(
  trades: readonly LedgerTrade[],
  day: string,
  price: MaybeNumber,
  previousClose: MaybeNumber,
): number | null {
  const start = computePositionFromTrades(trades, shiftDateText(day, -1))
  const end = computePositionFromTrades(trades, day)
  const { openingDate } = computePositionFromTrades(trades)
  if (start.invalidTrade || end.invalidTrade || (openingDate && openingDate >= day)) return null
  if (start.quantity > 0 && !isPrice(previousClose)) return null
  if (end.quantity > 0 && !isPrice(price)) return null
  let profit = valueOf(end.quantity, price)
  // Most days have no entry, and share one position with the day before.
  if (end !== start) {
    for (const trade of trades) if (trade.date === day) profit = decimalSum(profit, end.deltas.get(trade.id) ?? 0)
  }
  return decimalSum(profit, -valueOf(start.quantity, previousClose))
}

/**
 * Whether a dividend or new shares were recorded on the day. Quotes lower their previous close by such a payout, which
 * would count it twice, so the day's profit needs the raw close of the day before.
 */
export function hasPayoutOn(trades: readonly LedgerTrade[], day: string): boolean {
  return trades.some((trade) => trade.date === day && ['dividend', 'adjustment'].includes(tradeKindOf(trade)))
}

/** Sums holdings of one currency. */
export function summarizeHoldings(
  holdings: readonly Holding[],
  priceOf: (holding: Holding) => MaybeNumber,
  changePercentOf: (holding: Holding) => MaybeNumber,
  date = reviewMarketToday(),
  countsForToday: (holding: Holding) => boolean = () => true,
): HoldingsTotals {
  const sums = { marketValue: 0, pnl: 0, costBasis: 0, realizedPnl: 0, dividends: 0 }
  const counts = { missingQuoteCount: 0, missingChangeCount: 0, invalidLedgerCount: 0 }
  let todayPnl: number | null = 0
  for (const holding of holdings) {
    if (holding.deletedAt) continue
    const trades = ledgerTradesOf(holding)
    const position = computePositionFromTrades(trades, date)
    if (position.invalidTrade) {
      counts.invalidLedgerCount++
      todayPnl = null
      continue
    }
    for (const field of ['costBasis', 'realizedPnl', 'dividends'] as const) {
      sums[field] = decimalSum(sums[field], position[field])
    }
    const given = priceOf(holding)
    const price = isPrice(given) ? given : null
    if (position.quantity > 0 && price !== null) {
      const value = decimalProduct(position.quantity, price)
      sums.marketValue = decimalSum(sums.marketValue, value)
      sums.pnl = decimalSum(sums.pnl, decimalSum(value, -position.costBasis))
    } else if (position.quantity > 0) {
      counts.missingQuoteCount++
    }

    const previousClose = closeBefore(price, changePercentOf(holding))
    const isToday = countsForToday(holding)
    const dayPnl = computeHoldingDayPnl(trades, date, isToday ? price : null, isToday ? previousClose : null)
    if (dayPnl === null && price !== null && previousClose === null) counts.missingChangeCount++
    todayPnl = dayPnl === null || todayPnl === null ? null : decimalSum(todayPnl, dayPnl)
  }
  const isLedgerSound = counts.invalidLedgerCount === 0
  const isComplete = isLedgerSound && counts.missingQuoteCount === 0
  return {
    marketValue: isComplete ? sums.marketValue : null,
    pnl: isComplete ? sums.pnl : null,
    knownMarketValue: sums.marketValue,
    knownPnl: sums.pnl,
    costBasis: sums.costBasis,
    realizedPnl: isLedgerSound ? sums.realizedPnl : null,
    dividends: isLedgerSound ? sums.dividends : null,
    todayPnl,
    ...counts,
  }
}

function closeBefore(price: number | null, changePercent: MaybeNumber): number | null {
  if (price === null || !isFiniteNumber(changePercent) || changePercent <= -100) return null
  return new Decimal(price).div(new Decimal(changePercent).div(100).plus(1)).toNumber()
}

function valueOf(quantity: number, price: MaybeNumber): number {
  return quantity > 0 ? decimalProduct(quantity, price!) : 0
}

function isPrice(value: MaybeNumber): value is number {
  return isFiniteNumber(value) && value > 0
}
