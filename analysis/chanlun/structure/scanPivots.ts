// The search for pivots along a list of strokes or segments.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import { DEFAULT_CHANLUN_PARAMS } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunDirection, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { bottomOf, firstBiOf, lastBiOf, opposite, topOf, type Movement } from './movements.ts'

/**
 * The input of one scan. It stays as built during the scan, and the only field set after scanOf is
 * `piercing`, by the stroke level.
 */
interface Scan {
  movements: readonly Movement[]
  /**
   * Counts movements, not strokes, and includes the three that form the core.
   */
  maxElements: number
  /** A movement joins only if the next one overlaps the core too. */
  doubleConfirm: boolean
  /**
   * Each joining movement cuts the core to its overlap with it, so later ones are tested against a
   * narrower range.
   */
  shrinkingCore: boolean
  /** When a movement may join that runs against the pivot and pierces the far side of its core. */
  piercing: 'always' | 'ifNextReturns' | 'never'
}

/** The pivots of the stroke level. Their ids are given by the caller. */
export function buildBiZhongShus(context: ChanLunContext): ChanLunZhongShu[] {
  const { bis, xianDuans, params } = context
  const scan = scanOf(context, bis)
  // Either option replaces the rule for piercing strokes, so the check for a returning next stroke
  // applies only when both are off.
  const fakeBreakRule = !scan.doubleConfirm && !scan.shrinkingCore
  scan.piercing = fakeBreakRule ? 'ifNextReturns' : 'always'
  // Without segments the whole stroke list is scanned, since the scan by segment reads the last
  // segment unconditionally.
  if (params.zsAnchor === 'segment' && xianDuans.length > 0) return scanZhongShusBySegment(context, scan)
  return scanZhongShus(scan, 0, bis.length - 1)
}

/**
 * Segments keep the `never` of scanOf: one that runs against the pivot and passes the far side of
 * the core ends it, even if the next returns.
 */
export function scanXianDuanZhongShus(context: ChanLunContext): ChanLunZhongShu[] {
  return scanZhongShus(scanOf(context, context.xianDuans), 0, context.xianDuans.length - 1)
}

export function resolveMaxZhongShuElements({ params }: ChanLunContext): number {
  // 5.9 becomes 5, while -3 or NaN fails the comparison below and gives the default.
  const count = Math.floor(params.maxZhongShuElements)
  return count >= 3 ? count : DEFAULT_CHANLUN_PARAMS.maxZhongShuElements
}

/** The pivot that the three movements from `first` on form, whether or not the third is sure. */
export function formCore(movements: readonly Movement[], first: number): ChanLunZhongShu | undefined {
  const one = movements[first]!
  const two = movements[first + 1]!
  const three = movements[first + 2]!
  // The outer two set the core: 10-20 and 12-18 give 12..18.
  const zg = Math.min(topOf(one), topOf(three))
  const zd = Math.max(bottomOf(one), bottomOf(three))
  // Neighbouring segments can share a direction, so it is compared. A core without height is
  // refused, but the middle movement may merely touch an edge.
  if (one.direction !== three.direction || zg <= zd || bottomOf(two) > zg || topOf(two) < zd) return undefined

  const startBiId = firstBiOf(one).id
  const endBiId = lastBiOf(three).id
  return {
    id: 0,
    zg,
    zd,
    gg: Math.max(topOf(one), topOf(three)),
    dd: Math.min(bottomOf(one), bottomOf(three)),
    startBiId,
    endBiId,
    coreStartBiId: startBiId,
    coreEndBiId: endBiId,
    biCount: biCountOf(one) + biCountOf(two) + biCountOf(three),
    level: 'startBi' in one ? 'xd' : 'bi',
    direction: one.direction,
  }
}

export function touchesCore(movement: Movement | undefined, { zg, zd }: ChanLunZhongShu): boolean {
  return movement !== undefined && bottomOf(movement) <= zg && topOf(movement) >= zd
}

function scanOf(context: ChanLunContext, movements: readonly Movement[]): Scan {
  return {
    movements,
    maxElements: resolveMaxZhongShuElements(context),
    doubleConfirm: context.params.zsExtensionConfirm === 'double',
    shrinkingCore: context.params.zsCoreEvolution === 'shrinking',
    piercing: 'never',
  }
}

/**
 * Scans the strokes of each segment apart, so no pivot reaches over a segment's end. Strokes after
 * the last segment form a range of their own with segment id -1.
 */
function scanZhongShusBySegment({ bis, xianDuans, params }: ChanLunContext, scan: Scan): ChanLunZhongShu[] {
  const scanRange = (segmentId: number, direction: ChanLunDirection, first: number, last: number) => {
    // Strokes alternate, so skipping one is enough to start against the segment.
    const skipsFirst = params.zsFirstBiDirection === 'reverse' && bis[first]?.direction === direction
    const found = scanZhongShus(scan, skipsFirst ? first + 1 : first, last)
    for (const zhongShu of found) zhongShu.segmentId = segmentId
    return found
  }
  const last = xianDuans.at(-1)!
  return [
    ...xianDuans.flatMap(({ id, direction, startBi, endBi }) => scanRange(id, direction, startBi.id, endBi.id)),
    ...scanRange(-1, opposite(last.direction), last.endBi.id + 1, bis.length - 1),
  ]
}

function scanZhongShus(scan: Scan, first: number, last: number): ChanLunZhongShu[] {
  const { movements } = scan
  const found: ChanLunZhongShu[] = []
  for (let start = first; start + 2 <= last;) {
    // An unsure third movement forms no pivot yet.
    const zhongShu = movements[start + 2]!.isSure ? formCore(movements, start) : undefined
    if (!zhongShu) {
      start++
      continue
    }
    // With five elements allowed and a start at 0, the last position that may join is 4.
    const limit = Math.min(last, start + scan.maxElements - 1)
    let next = start + 3
    for (; next <= limit && mayJoin(scan, zhongShu, next); next++) join(scan, zhongShu, movements[next]!)
    found.push(zhongShu)
    // The movement that failed to join is the first candidate for the next pivot, so two pivots of
    // one scan share none.
    start = next
  }
  return found
}

function mayJoin({ movements, doubleConfirm, piercing }: Scan, zhongShu: ChanLunZhongShu, position: number): boolean {
  const movement = movements[position]!
  if (!touchesCore(movement, zhongShu)) return false
  // At the end of the list there is no next movement, which counts as not returning.
  const nextReturns = touchesCore(movements[position + 1], zhongShu)
  if (doubleConfirm && !nextReturns) return false

  if (piercing === 'always' || movement.direction === zhongShu.direction) return true
  // For an up pivot with the core 12..18, a stroke from 18 to 5 pierces. It joins under
  // `ifNextReturns` once the next stroke climbs to 15.
  const pierces = zhongShu.direction === 'up' ? bottomOf(movement) < zhongShu.zd : topOf(movement) > zhongShu.zg
  return !pierces || (piercing === 'ifNextReturns' && nextReturns)
}

function join({ shrinkingCore }: Scan, zhongShu: ChanLunZhongShu, movement: Movement): void {
  zhongShu.endBiId = lastBiOf(movement).id
  zhongShu.biCount += biCountOf(movement)
  if (movement.direction === zhongShu.direction) {
    zhongShu.gg = Math.max(zhongShu.gg, topOf(movement))
    zhongShu.dd = Math.min(zhongShu.dd, bottomOf(movement))
  }
  // The core cannot turn inside out, because mayJoin has already required the movement to touch
  // it.
  if (shrinkingCore) {
    zhongShu.zg = Math.min(zhongShu.zg, topOf(movement))
    zhongShu.zd = Math.max(zhongShu.zd, bottomOf(movement))
  }
}

function biCountOf(movement: Movement): number {
  return lastBiOf(movement).id - firstBiOf(movement).id + 1
}
