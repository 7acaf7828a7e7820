import { useMemo } from 'react'
import { sumPaneTotals } from '#features/holdings/pane/holdingValues.ts'
import { useSettledQuotes, type SettledQuotes } from '#features/review/data/useSettledQuotes.ts'
import { reviewHoldingsOf } from '#features/review/window/completion.ts'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { isMarketTradingDay, latestSettledTradeDate } from '#packages/core/markets/settledDays.ts'
import { compactTradeDate, shiftDateText } from '#packages/core/markets/zones/tradeDates.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  holdingCurrency,
  ledgerTradesOf,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'
import { holdingOnDay, reviewedPosition } from '#packages/core/review/ledger/holdingOnDay.ts'
import { hasPayoutOn } from '#packages/core/review/ledger/profits.ts'
import { countsInReview, reviewMarketOfInstrument, reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/** What one day has brought a holding, at its final prices. Null is what isn't known. */
export interface HeldDay {
  holding: Holding
  pnl: number | null
  /** See `holdingOnDay`. */
  isDayUnknown: boolean
  /** The change of the price, in percent. */
  pct: number | null
  quantity: number
  marketValue: number | null
  /** What the day's profit was earned on: the value before the day, and what was bought on it. */
  basis: number | null
}

/**
 * The open holdings of the market under review on one day. The sums count all that is held in the market's own currency,
 * with the hidden holdings, and what was sold on the day.
 */
export function useHoldingDay(tradeDate: string) {
  const { reviewMarket } = useReviewDay()
  const all = useReviewWorkspaceStore((review) => review.holdings)
  const holdings = useMemo(
    () => all.filter((holding) => countsInReview(reviewMarket, holding.market) && countsOn(holding, tradeDate)),
    [all, reviewMarket, tradeDate],
  )
  const stocks = useMemo(() => holdings.map(watchItemToInstrument), [holdings])
  // A payout lowers the previous close that the day's change is measured from, so the raw close is needed.
  const paid = useMemo(
    () => holdings.filter((holding) => hasPayoutOn(ledgerTradesOf(holding), tradeDate)).map(watchItemToInstrument),
    [holdings, tradeDate],
  )
  const quotes = useSettledQuotes(stocks, tradeDate)
  // The last close up to that day is the one before the payout, whichever days the holding's own market was closed on.
  const earlier = useSettledQuotes(paid, shiftDateText(tradeDate, -1))
  return useMemo(() => {
    const counted = holdings.map((holding) => heldDayOf(holding, tradeDate, quotes, earlier))
    const listed = new Set(reviewHoldingsOf(holdings, reviewMarket))
    const held = counted.filter(({ holding }) => listed.has(holding))
    const { currency } = reviewMarketProfile(reviewMarket)
    const own = counted.filter(({ holding }) => holdingCurrency(holding) === currency)
    const { marketValue, todayPnl, unknownCount, unpricedCount } = sumPaneTotals(
      own.map((day) => ({ ...day, todayPnl: day.pnl, pastDay: null, pnl: null })),
    )
    const basis = own.map((day) => day.basis ?? 0).reduce(decimalSum, 0)
    // Of a part, it would stand for all.
    const pct = todayPnl !== null && unknownCount === 0 && basis > 0 ? (todayPnl / basis) * 100 : null
    return { held, pnl: todayPnl, marketValue, pct, unknownCount, unpricedCount }
  }, [holdings, tradeDate, quotes, earlier, reviewMarket])
}

function countsOn(holding: Holding, date: string): boolean {
  if (holding.deletedAt) return false
  return reviewedPosition(holding, date).quantity > 0 || ledgerTradesOf(holding).some((trade) => trade.date === date)
}

export function heldDayOf(holding: Holding, tradeDate: string, quotes: SettledQuotes, earlier: SettledQuotes): HeldDay {
  const code = toQualifiedCode(watchItemToInstrument(holding))
  const { price = null, changePercent: pct = null, tradeDateKey } = quotes[code] ?? {}
  // Until its market has closed, a foreign share has the price of the day before, which the payout hasn't lowered yet.
  const isAwaited = tradeDateKey !== compactTradeDate(tradeDate) && canStillClose(holding, tradeDate)
  const {
    position,
    profit: pnl,
    isUnknown: isDayUnknown,
  } = holdingOnDay(holding, tradeDate, {
    price,
    previousClose: price !== null && pct !== null && pct > -100 ? price / (1 + pct / 100) : null,
    rawCloseBefore: () => (isAwaited ? null : earlier[code]?.price),
  })
  const { quantity } = position
  const marketValue = price === null ? null : decimalProduct(quantity, price)
  // The value of the evening lacks what was sold by then.
  const received = cashReceivedOn(ledgerTradesOf(holding), tradeDate)
  const basis = pnl === null || marketValue === null ? null : decimalSum(decimalSum(marketValue, received), -pnl)
  return { holding, quantity, pnl, isDayUnknown, pct, marketValue, basis }
}

/** False also for a day on which the holding's market is closed. */
function canStillClose({ market }: Holding, date: string): boolean {
  const own = reviewMarketOfInstrument(market)
  return isMarketTradingDay(own, date) && latestSettledTradeDate(Date.now(), own) < date
}

/** By sales and dividends. */
function cashReceivedOn(trades: readonly LedgerTrade[], day: string): number {
  const { deltas } = computePositionFromTrades(trades, day)
  const cash = trades.filter(({ date }) => date === day).map(({ id }) => deltas.get(id) ?? 0)
  return cash.filter((amount) => amount > 0).reduce(decimalSum, 0)
}
