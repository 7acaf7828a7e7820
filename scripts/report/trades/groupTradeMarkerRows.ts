import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import type { TradeMarkerEvent } from '#scripts/backtest/tradeMarkers.ts'

/** A row without a trade stands for a fill that no closed trade accounts for, such as a position that is still open. */
export interface TradeMarkerRow {
  key: string
  /** From 1. */
  tradeIndex?: number
  trade?: BacktestTrade
  direction: TradeDirection
  events: TradeMarkerEvent[]
}

/** Returns the rows in the order of their first events. */
export function groupTradeMarkerRows(
  events: readonly TradeMarkerEvent[],
  trades: readonly BacktestTrade[],
): TradeMarkerRow[] {
  const rows: TradeMarkerRow[] = []
  const rowsByTrade = Array<TradeMarkerRow | undefined>(trades.length + 1)
  for (const event of events) {
    const { tradeIndex } = event
    const known = tradeIndex && rowsByTrade[tradeIndex]
    if (known) {
      // A trade has two events, its entry and its exit. `push` would reserve room for many more in every row.
      known.events = [known.events[0]!, event]
      continue
    }
    const trade = tradeIndex ? trades[tradeIndex - 1] : undefined
    const direction = trade?.direction ?? event.tradeDirection ?? (event.type === 'buy' ? 'long' : 'short')
    const row = { key: tradeIndex ? `trade-${tradeIndex}` : event.id, tradeIndex, trade, direction, events: [event] }
    rows.push(row)
    if (tradeIndex) rowsByTrade[tradeIndex] = row
  }
  return rows
}
