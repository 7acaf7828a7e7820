import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { Figures } from '#local-services/market/prices/Figures.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'

export interface Prices {
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover: number
}

export interface MarketBar extends Prices {
  startMs: number
  endMs: number
  /** Futures only; the settlement price only on a finished day or longer. */
  openInterest: number | null
  settle: number | null
  /** Only unadjusted bars that begin an ex-dividend day have it: the last close, lowered by the payout. */
  previousClose?: number
  /**
   * Only the daily bar on which a main contract has changed has it: the settlement, on the day before, of the contract
   * that it stands for now.
   */
  previousSettlement?: number
  /** Only back-adjusted bars have it: what their prices were multiplied by. */
  adjustmentFactor?: number
  isFinal: boolean
  /** The count of revealed ticks, plus one when final. */
  revision: number
  updatedAtMs: number
}

/**
 * Returns the time up to which prices are visible. A tick is visible from its start, so that a new bar has a price at
 * once.
 */
export function revealedUntil(nowMs: number): number {
  return (Math.floor(nowMs / TICK_MS) + 1) * TICK_MS
}

export function toPrices(history: PriceHistory, { open, high, low, close, lots, turnover }: Figures): Prices {
  return {
    open: history.toPrice(open),
    high: history.toPrice(high),
    low: history.toPrice(low),
    close: history.toPrice(close),
    volume: lots * history.instrument.lotSize,
    turnover,
  }
}

/** The start of the last tick that the day at `index` has revealed. */
export function lastTickMs(history: PriceHistory, index: number, nowMs: number): number {
  const window = history.instrument.schedule
    .windowsOf(history.days.dayAt(index))
    .findLast(({ startMs }) => startMs <= nowMs)!
  return Math.min(window.endMs, revealedUntil(nowMs)) - TICK_MS
}

/** The index of the last day whose trading has begun; −1 before the first trade. */
export function lastBegunDay(history: PriceHistory, nowMs: number): number {
  const { schedule } = history.instrument
  const index = history.indexUpTo(schedule.tradingDayOf(nowMs))
  return index >= 0 && schedule.windowsOf(history.days.dayAt(index))[0]!.startMs > nowMs ? index - 1 : index
}

/** Returns the figures of the part of a day that has already happened. */
export function revealedDay(history: PriceHistory, index: number, nowMs: number): Figures {
  const closeMs = history.instrument.schedule.windowsOf(history.days.dayAt(index)).at(-1)!.endMs
  return closeMs <= nowMs
    ? history.days.figuresAt(index)
    : history.pathAt(index).between(-Infinity, revealedUntil(nowMs))!
}
