export type OhlcTarget = 'open' | 'high' | 'low' | 'close'
export const OHLC_TARGETS: readonly OhlcTarget[] = ['open', 'high', 'low', 'close']
export type SnapTarget = OhlcTarget | 'drawing'
export type BarPrices = Record<OhlcTarget, number>

/** A point of an existing drawing that the magnet can snap to. */
export interface DrawingSnapCandidate {
  price: number
  x: number
  y: number
}

interface SnapCandidate {
  target: SnapTarget
  price: number
  x?: number
  y?: number
}

interface SnapSearch {
  /** The pointer's position before snapping. */
  originalX?: number
  originalY?: number
  drawingCandidates?: readonly DrawingSnapCandidate[]
  /** The bar's prices to snap to. The default is all four. */
  ohlcTargets?: readonly OhlcTarget[]
  priceToY?: (price: number) => number
  maxDistance?: number
}

/** The result of a search. When no target was found, `price` is the pointer's. */
interface NearestSnapTarget extends Omit<SnapCandidate, 'target'> {
  target: SnapTarget | null
  distance: number
}

/** On a tie the earlier candidate wins: the bar's prices in their order, then the drawings' points. */
export function findNearestSnapTarget(
  price: number,
  bar: BarPrices | undefined,
  search: SnapSearch,
): NearestSnapTarget {
  const { drawingCandidates = [], maxDistance = Infinity } = search
  const candidates: SnapCandidate[] = [
    ...(bar ? buildOhlcSnapTargets(bar, search.ohlcTargets) : []),
    ...drawingCandidates.map((candidate) => ({ ...candidate, target: 'drawing' as const })),
  ]
  let nearest: NearestSnapTarget = { price, target: null, distance: Infinity }
  for (const candidate of candidates) {
    const distance = snapCandidateDistance(candidate, price, search)
    if (distance < nearest.distance) nearest = { ...candidate, distance }
  }
  return nearest.distance > maxDistance ? { price, target: null, distance: nearest.distance } : nearest
}

/**
 * Returns the distance in px: straight to a point, or vertically to a price. Without pixel positions it is the
 * difference of the prices.
 */
export function snapCandidateDistance(candidate: SnapCandidate, price: number, search: SnapSearch): number {
  const { originalX = NaN, originalY = NaN, priceToY } = search
  const straightPx = Math.hypot((candidate.x ?? NaN) - originalX, (candidate.y ?? NaN) - originalY)
  if (Number.isFinite(straightPx)) return straightPx
  const verticalPx = Math.abs((priceToY?.(candidate.price) ?? NaN) - originalY)
  return Number.isFinite(verticalPx) ? verticalPx : Math.abs(candidate.price - price)
}

function buildOhlcSnapTargets(bar: BarPrices, allowed: readonly OhlcTarget[] = OHLC_TARGETS): SnapCandidate[] {
  return OHLC_TARGETS.filter((target) => allowed.includes(target)).map((target) => ({ target, price: bar[target] }))
}
