import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { lastBegunDay, lastTickMs, revealedDay, toPrices } from './MarketBar.ts'

/** The opening auction's price is known from 09:25. */
export const AUCTION_LEAD_MS = 5 * MINUTE_MS

export interface MarketQuote {
  /** The time of the last tick. It changes exactly when the figures do. */
  asOfMs: number
  /** The revision increases with `asOfMs`. */
  revision: number
  last: number
  /** Null before a new listing's first price. */
  open: number | null
  high: number | null
  low: number | null
  previousClose: number
  /** Only futures have a settlement price. */
  previousSettlement: number | null
  openInterest: number | null
  volume: number
  turnover: number
}

export function readQuote(history: PriceHistory, nowMs: number): MarketQuote {
  const { instrument, days } = history
  const index = lastBegunDay(history, nowMs)
  const auctionIndex = lastAuctionedDay(history, nowMs)
  if (auctionIndex > index) {
    const openingMs = instrument.schedule.windowsOf(days.dayAt(auctionIndex))[0]!.startMs
    return untraded(
      history,
      auctionIndex,
      openingMs - AUCTION_LEAD_MS,
      history.toPrice(days.figuresAt(auctionIndex).open),
    )
  }
  if (index < 0)
    return untraded(history, 0, Math.min(nowMs, instrument.schedule.dailyBarTime(instrument.listedDay)), null)

  if (instrument.isSuspended) {
    // The exchange goes on quoting a suspended share: each day opens at the last close, and nothing trades.
    const day = instrument.schedule.lastOpenedDay(nowMs)
    const openingMs = instrument.schedule.windowsOf(day)[0]!.startMs
    if (day > instrument.lastDay) return untraded(history, index + 1, openingMs, null)
  }

  const { open, high, low, close, volume, turnover } = toPrices(history, revealedDay(history, index, nowMs))
  const asOfMs = lastTickMs(history, index, nowMs)
  const previousClose = history.toPrice(history.closeBefore(index))
  return {
    asOfMs,
    revision: revisionAt(asOfMs),
    last: close,
    open,
    high,
    low,
    previousClose,
    previousSettlement: instrument.futures ? history.toPrice(history.settlementBefore(index)) : null,
    openInterest: instrument.futures ? history.openInterestAt(index) : null,
    volume,
    turnover,
  }
}

/** The limits of the day that the quote is of. Only A-shares have any. */
export function readLimits(history: PriceHistory, nowMs: number): { up: number; down: number } | undefined {
  const index = lastAuctionedDay(history, nowMs)
  if (index < 0) return undefined
  const { schedule, isSuspended, lastDay } = history.instrument
  const day = schedule.lastOpenedDay(nowMs)
  const limits = isSuspended && day > lastDay ? history.limitsAt(index + 1, day) : history.limitsAt(index)
  return limits && { up: history.toPrice(limits.up), down: history.toPrice(limits.down) }
}

/** A share's day begins with its opening auction. */
function lastAuctionedDay(history: PriceHistory, nowMs: number): number {
  return lastBegunDay(history, history.instrument.assetClass === 'cn-stock' ? nowMs + AUCTION_LEAD_MS : nowMs)
}

function untraded(history: PriceHistory, index: number, asOfMs: number, auctionPrice: number | null): MarketQuote {
  const previousClose = history.toPrice(history.closeBefore(index))
  return {
    asOfMs,
    revision: revisionAt(asOfMs),
    last: auctionPrice ?? previousClose,
    open: auctionPrice,
    high: auctionPrice,
    low: auctionPrice,
    previousClose,
    previousSettlement: null,
    openInterest: null,
    volume: 0,
    turnover: 0,
  }
}

function revisionAt(asOfMs: number): number {
  return Math.floor(asOfMs / TICK_MS)
}
