import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { Figures } from '#local-services/market/prices/Figures.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export interface MarketTrade {
  /** The same each time the trade is read, and higher for a later trade. */
  number: number
  /** The start of its tick, which both of a tick's trades share. */
  timeMs: number
  price: number
  volume: number
  turnover: number
  /** 1 when the buyer took the price that was offered, −1 when the seller did. */
  side: 1 | -1
}

/**
 * Returns the trades of the tick that starts at `tickMs`: at most two, since a tick adds up what buyers took and what
 * sellers gave. The last one has the price at which the tick closes.
 */
export function tradesOfTick(history: PriceHistory, index: number, tickMs: number): MarketTrade[] {
  const tick = history.pathAt(index).between(tickMs, tickMs + TICK_MS)
  if (!tick) return []
  const bought = { side: 1, lots: tick.boughtLots, turnover: tick.boughtTurnover } as const
  const sold = { side: -1, lots: tick.lots - bought.lots, turnover: tick.turnover - bought.turnover } as const
  const parts = (closesBought(tick) ? [sold, bought] : [bought, sold]).filter(({ lots }) => lots > 0)
  return parts.map(({ side, lots, turnover }, i) => {
    const isLast = i === parts.length - 1
    const averageTicks = Math.round(history.averagePrice({ lots, turnover }))
    return {
      number: (tickMs / TICK_MS) * 2 + i,
      timeMs: tickMs,
      price: history.toPrice(isLast ? tick.close : clamp(averageTicks, tick.low, tick.high)),
      volume: lots * history.instrument.lotSize,
      turnover,
      side,
    }
  })
}

/** Whether the last trade of a bar was a buyer's. */
export function closesBought({ open, close, lots, boughtLots }: Figures): boolean {
  if (boughtLots === 0 || boughtLots === lots) return boughtLots > 0
  return close === open ? 2 * boughtLots > lots : close > open
}
