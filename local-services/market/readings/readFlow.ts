import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { Figures } from '#local-services/market/prices/Figures.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { HOUR_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { lastTickMs, revealedDay } from './MarketBar.ts'
import { openBookDay } from './readBook.ts'
import { tradesOfTick, type MarketTrade } from './readTrades.ts'

export interface FlowSum {
  boughtVolume: number
  soldVolume: number
  boughtTurnover: number
  soldTurnover: number
}

/** What buyers took and sellers gave on one trading day, as far as it has gone. */
export interface OrderFlow {
  day: Day
  openMs: number
  /** The start of the last tick. */
  updatedAtMs: number
  total: FlowSum
  lastMinute: FlowSum
  lastHour: FlowSum
  /** The average price of the day. */
  vwap: number
}

/** The bought volume less the sold one since the day opened, at the end of a minute. */
export interface DeltaPoint {
  timeMs: number
  delta: number
  price: number
}

export function readFlow(history: PriceHistory, nowMs: number): OrderFlow | undefined {
  const index = openBookDay(history, nowMs)
  if (index < 0) return undefined
  const day = history.days.dayAt(index)
  const openMs = history.instrument.schedule.windowsOf(day)[0]!.startMs
  const updatedAtMs = lastTickMs(history, index, nowMs)
  const figures = revealedDay(history, index, nowMs)
  const untilMs = updatedAtMs + TICK_MS
  const sumOfLast = (spanMs: number) => sumOf(history, history.pathAt(index).between(untilMs - spanMs, untilMs))
  return {
    day,
    openMs,
    updatedAtMs,
    total: sumOf(history, figures),
    lastMinute: sumOfLast(MINUTE_MS),
    lastHour: sumOfLast(HOUR_MS),
    vwap: history.toPrice(history.averagePrice(figures)),
  }
}

/** The points of the minutes that have ended after `sinceMs`, on the day that is under way or was the last. */
export function readDeltas(history: PriceHistory, nowMs: number, before: DeltaPoint | undefined): DeltaPoint[] {
  const index = openBookDay(history, nowMs)
  if (index < 0) return []
  const path = history.pathAt(index)
  const untilMs = lastTickMs(history, index, nowMs) + TICK_MS
  const points: DeltaPoint[] = []
  let delta = before?.delta ?? 0
  for (const { startMs, endMs } of history.instrument.schedule.windowsOf(history.days.dayAt(index))) {
    for (let minuteMs = startMs; minuteMs + MINUTE_MS <= Math.min(endMs, untilMs); minuteMs += MINUTE_MS) {
      // A point has the time of its last tick, because the end of the last minute may belong to the next day.
      const timeMs = minuteMs + MINUTE_MS - TICK_MS
      if (before && timeMs <= before.timeMs) continue
      const minute = path.between(minuteMs, minuteMs + MINUTE_MS)!
      delta += (2 * minute.boughtLots - minute.lots) * history.instrument.lotSize
      points.push({ timeMs, delta, price: history.toPrice(minute.close) })
    }
  }
  return points
}

/** The trades of the ticks after `sinceMs`, and of the last `maxTicks` at most. */
export function readTrades(
  history: PriceHistory,
  nowMs: number,
  { sinceMs, maxTicks }: { sinceMs: number; maxTicks: number },
): MarketTrade[] {
  const index = openBookDay(history, nowMs)
  if (index < 0) return []
  const lastMs = lastTickMs(history, index, nowMs)
  const trades: MarketTrade[] = []
  for (let tickMs = lastMs; tickMs > Math.max(sinceMs, lastMs - maxTicks * TICK_MS); tickMs -= TICK_MS)
    trades.unshift(...tradesOfTick(history, index, tickMs))
  return trades
}

function sumOf({ instrument: { lotSize } }: PriceHistory, figures: Figures | undefined): FlowSum {
  const { lots = 0, turnover = 0, boughtLots = 0, boughtTurnover = 0 } = figures ?? {}
  return {
    boughtVolume: boughtLots * lotSize,
    soldVolume: (lots - boughtLots) * lotSize,
    boughtTurnover,
    soldTurnover: turnover - boughtTurnover,
  }
}
