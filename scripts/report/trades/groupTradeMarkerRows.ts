import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import type { TradeMarkerEvent } from '#scripts/backtest/tradeMarkers.ts'

/** A row without a trade stands for a fill that no closed trade accounts for, such as a position that is still open. */
export interface TradeMarkerRow {
  key: string
  /** Its place in the list. */
  index: number
  /** From 1. */
  tradeIndex?: number
  trade?: BacktestTrade
  direction: TradeDirection
  events: TradeMarkerEvent[]
}

/** A list of ten thousand shows thirty, so a row is made when it is first asked for. From then on it stays the same. */
export interface TradeMarkerRows {
  length: number
  at: (index: number) => TradeMarkerRow
}

/** Groups the events from `start` up to `end`. The rows are in the order of their first events. */
export function groupTradeMarkerRows(
  events: readonly TradeMarkerEvent[],
  trades: readonly BacktestTrade[],
  start = 0,
  end = events.length,
): TradeMarkerRows {
  const firstEvents: number[] = []
  /** By the numbers of the trades. A trade has two events, its entry and its exit. */
  const lastEvents = new Int32Array(trades.length + 1).fill(-1)
  for (let i = start; i < end; i++) {
    const { tradeIndex } = events[i]!
    if (!tradeIndex || lastEvents[tradeIndex] === -1) firstEvents.push(i)
    if (tradeIndex) lastEvents[tradeIndex] = i
  }

  function makeRow(index: number): TradeMarkerRow {
    const first = events[firstEvents[index]!]!
    const { tradeIndex } = first
    const last = tradeIndex ? events[lastEvents[tradeIndex]!]! : first
    const trade = tradeIndex ? trades[tradeIndex - 1] : undefined
    return {
      key: tradeIndex ? `trade-${tradeIndex}` : first.id,
      index,
      tradeIndex,
      trade,
      direction: trade?.direction ?? first.tradeDirection ?? (first.type === 'buy' ? 'long' : 'short'),
      events: last === first ? [first] : [first, last],
    }
  }

  const rows = new Map<number, TradeMarkerRow>()
  return {
    length: firstEvents.length,
    at(index) {
      if (!rows.has(index)) rows.set(index, makeRow(index))
      return rows.get(index)!
    },
  }
}
