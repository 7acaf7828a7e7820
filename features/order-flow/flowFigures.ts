import type { FlowTotals } from '#packages/core/wire/stream.ts'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'
import type { BookLevel } from './orderFlowRecords.ts'

export const SHOWN_LEVELS = 5

/** In percent. */
export interface FlowFigures {
  /** By how much the orders to buy outweigh those to sell, over the levels shown. Null without a book. */
  imbalance: number | null
  /** The parts of the turnover that buyers and sellers began. Null before the first trade. */
  buyShare: number | null
  sellShare: number | null
}

export function flowFiguresOf({ bids, asks, buyTurnover, sellTurnover }: OrderFlowViewState): FlowFigures {
  const [wanted, offered] = [volumeOf(bids), volumeOf(asks)]
  const buyShare = buyShareOf({ buyTurnover, sellTurnover })
  return {
    imbalance: wanted + offered > 0 ? (100 * (wanted - offered)) / (wanted + offered) : null,
    buyShare,
    sellShare: buyShare === null ? null : 100 - buyShare,
  }
}

export function buyShareOf({ buyTurnover, sellTurnover }: Pick<FlowTotals, 'buyTurnover' | 'sellTurnover'>) {
  const turnover = buyTurnover + sellTurnover
  return turnover > 0 ? (100 * buyTurnover) / turnover : null
}

function volumeOf(levels: readonly BookLevel[]): number {
  return levels.slice(0, SHOWN_LEVELS).reduce((sum, { volume }) => sum + volume, 0)
}
