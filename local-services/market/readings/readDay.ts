import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { toPrices, type Prices } from './MarketBar.ts'
import { queueAtClose } from './readBook.ts'
import { AUCTION_LEAD_MS } from './readQuote.ts'

export interface DayReport extends Prices {
  day: Day
  previousClose: number
  /** The daily price limits, which only A-shares have. */
  limits: { up: number; down: number } | undefined
  /** The part of the volume and of the turnover in which the buyer took the price that was offered. */
  boughtVolume: number
  boughtTurnover: number
  /** What waits at the price limit when the day closes there. */
  queuedVolume: number
}

export interface AuctionReport {
  price: number
  previousClose: number
  /** These figures are those of the day's first tick, which trades at the open. */
  volume: number
  turnover: number
}

/** Undefined for a day without trading, and until the day has closed. */
export function readDay(history: PriceHistory, day: Day, nowMs: number): DayReport | undefined {
  const closeMs = history.instrument.schedule.windowsOf(day).at(-1)?.endMs ?? Infinity
  const index = closeMs <= nowMs ? history.indexOf(day) : undefined
  if (index === undefined) return undefined
  const limits = history.limitsAt(index)
  const figures = history.days.figuresAt(index)
  return {
    day,
    ...toPrices(history, figures),
    boughtVolume: figures.boughtLots * history.instrument.lotSize,
    boughtTurnover: figures.boughtTurnover,
    queuedVolume:
      figures.close === limits?.up || figures.close === limits?.down
        ? queueAtClose(history, index) * history.instrument.lotSize
        : 0,
    previousClose: history.toPrice(history.closeBefore(index)),
    limits: limits && { up: history.toPrice(limits.up), down: history.toPrice(limits.down) },
  }
}

/** Undefined for a day without trading, and until the auction has matched. */
export function readAuction(history: PriceHistory, day: Day, nowMs: number): AuctionReport | undefined {
  const openingMs = history.instrument.schedule.windowsOf(day)[0]?.startMs ?? Infinity
  const index = openingMs - AUCTION_LEAD_MS <= nowMs ? history.indexOf(day) : undefined
  if (index === undefined) return undefined
  const { open, volume } = toPrices(history, history.pathAt(index).between(openingMs, openingMs + TICK_MS)!)
  return {
    price: open,
    previousClose: history.toPrice(history.closeBefore(index)),
    volume,
    turnover: Math.round(open * volume),
  }
}
