// Every rule for a buy has its mirror image for a sell. The rules are written once, in terms of a side.
import { endOf, lastBiOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import type { ChanLunDirection, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunMark, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'

export interface Side {
  name: 'buy' | 'sell'
  /** The direction of the movement that ends in the point. */
  leaving: ChanLunDirection
  /** The direction that the point expects. */
  turning: ChanLunDirection
  /** 1 where `turning` is up, else -1. */
  sign: 1 | -1
  /** The edge of the core in the direction `leaving`, and the one in the direction `turning`. */
  leavingEdge: 'zd' | 'zg'
  turningEdge: 'zd' | 'zg'
  points: readonly [ChanLunSignal['type'], ChanLunSignal['type'], ChanLunSignal['type']]
  divergence: ChanLunDivergence['type']
}

export const SIDES: readonly Side[] = [
  {
    name: 'buy',
    leaving: 'down',
    turning: 'up',
    sign: 1,
    leavingEdge: 'zd',
    turningEdge: 'zg',
    points: ['1buy', '2buy', '3buy'],
    divergence: 'bottom',
  },
  {
    name: 'sell',
    leaving: 'up',
    turning: 'down',
    sign: -1,
    leavingEdge: 'zg',
    turningEdge: 'zd',
    points: ['1sell', '2sell', '3sell'],
    divergence: 'top',
  },
]

export interface Signals {
  buySellPoints: ChanLunSignal[]
  divergences: ChanLunDivergence[]
}

/** The place of a signal that stands at the end of the movement. */
export function markAt(
  movement: Movement,
  zhongShu: ChanLunZhongShu,
  origin: ChanLunMark['origin'],
): Omit<ChanLunMark, 'explain'> {
  const { index, time, price } = endOf(movement)
  const biId = lastBiOf(movement).id
  return { biId, index, time, price, origin, sourceZhongShuId: zhongShu.id, sourceZhongShuLevel: zhongShu.level }
}
