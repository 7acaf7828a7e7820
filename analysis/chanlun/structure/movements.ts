// Pivots and signals follow the same rules on two levels. A movement is what both are made of: a stroke or a segment.
import type {
  ChanLunBi,
  ChanLunDirection,
  ChanLunFenxing,
  ChanLunXianDuan,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'

/** Its `id` is its position in its list. */
export type Movement = ChanLunBi | ChanLunXianDuan

export function firstBiOf(movement: Movement): ChanLunBi {
  return 'startBi' in movement ? movement.startBi : movement
}

export function lastBiOf(movement: Movement): ChanLunBi {
  return 'endBi' in movement ? movement.endBi : movement
}

export function startOf(movement: Movement): ChanLunFenxing {
  return firstBiOf(movement).startFx
}

export function endOf(movement: Movement): ChanLunFenxing {
  return lastBiOf(movement).endFx
}

/** The higher of its two ends. Its `high` can lie above that. */
export function topOf(movement: Movement): number {
  return Math.max(startOf(movement).price, endOf(movement).price)
}

export function bottomOf(movement: Movement): number {
  return Math.min(startOf(movement).price, endOf(movement).price)
}

export function opposite(direction: ChanLunDirection): ChanLunDirection {
  return direction === 'up' ? 'down' : 'up'
}

/** Whether `price` lies strictly further than `limit` in the direction. */
export function isBeyond(price: number, limit: number, direction: ChanLunDirection): boolean {
  return direction === 'up' ? price > limit : price < limit
}

/** The `high` or the `low` of a range, whichever lies in the direction. */
export function extremeOf(range: { high: number; low: number }, direction: ChanLunDirection): number {
  return direction === 'up' ? range.high : range.low
}
