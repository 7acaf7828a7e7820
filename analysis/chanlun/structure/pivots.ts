/*
 * Turns the raw pivots of strokes and of segments into the set that signals are searched on, and
 * into the lists that a result shows. `buildZhongShus` has to run first: it numbers the pivots,
 * merges overlapping ones level by level and stores them in the context, where the other exported
 * functions read them. The id it returns is meant for `listZhongShus`, which numbers the local
 * cores from there. Signal rules do not take a pivot's stored end as it is but ask
 * `resolveZhongShuExtent`, which cuts off a last movement that has already left.
 */
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import type { ChanLunTrendSegment, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { endOf, startOf, type Movement } from './movements.ts'
import {
  buildBiZhongShus,
  formCore,
  resolveMaxZhongShuElements,
  scanXianDuanZhongShus,
  touchesCore,
} from './scanPivots.ts'

const PREVIEW_ID = 9999
/** In assisted mode a pivot of this many strokes counts as expanded. */
const EXPANDED_BI_COUNT = 9
const LEVEL_RANK = { xd: 0, bi_expanded: 1, bi: 2 }
const TREND_TYPES = { up: 'uptrend', down: 'downtrend', consolidation: 'consolidation' } as const

/** A pivot without the movement by which the price has left it. */
export interface ChanLunZhongShuExtent {
  /**
   * This is the context's own list and not a copy. The theory rules sort pivots into levels by
   * comparing this reference, so a copied list would leave them without a family.
   */
  movements: readonly Movement[]
  /** Positions in `movements`. `end` is `rawEnd` or the one before it. */
  start: number
  rawEnd: number
  end: number
  gg: number
  dd: number
}

/** Finds the pivots that can carry signals, ordered by their first stroke. Returns the next free id. */
export function buildZhongShus(context: ChanLunContext): number {
  const ofStrokes = buildBiZhongShus(context)
  const ofSegments = scanXianDuanZhongShus(context)
  // Numbering comes before merging, so ids are unique across both levels but can have gaps: if 1
  // is absorbed by 0, the list goes on with 2.
  let nextId = 0
  for (const zhongShu of ofStrokes) zhongShu.id = nextId++
  for (const zhongShu of ofSegments) zhongShu.id = nextId++

  const merged = mergeOverlappingZhongShus(context, ofStrokes)
  // Has to follow the merge, which can raise `biCount` to the threshold.
  if (context.params.signalMode === 'assisted') {
    for (const zhongShu of merged) if (zhongShu.biCount >= EXPANDED_BI_COUNT) zhongShu.level = 'bi_expanded'
  }
  // The levels are merged apart, so a stroke pivot never absorbs a segment pivot. They share only
  // the sorted list.
  context.zhongShus = merged.concat(mergeOverlappingZhongShus(context, ofSegments)).sort(byStart)
  return nextId
}

/** The pivots as a result lists them: with the local cores among them, and each with its channel direction. */
export function listZhongShus(context: ChanLunContext, firstFreeId: number): ChanLunZhongShu[] {
  // `concat` makes a new list, so the local cores stay out of the context. The pivots themselves
  // are shared, and the channel directions are written onto them.
  const all = context.zhongShus.concat(findLocalCores(context, firstFreeId)).sort(byStart)
  assignChannelDirections(all)
  return all
}

/** Only the last stroke can be unsure, so only the last three can be a pivot in the making. */
export function findPreviewZhongShu({ bis, zhongShus }: ChanLunContext): ChanLunZhongShu | undefined {
  const first = bis.length - 3
  // With 10 strokes, `first` is 7, and a pivot of either level that ends at stroke 7 or later
  // rules out a preview.
  if (first < 0 || bis.at(-1)!.isSure || zhongShus.some(({ endBiId }) => endBiId >= first)) return undefined
  const core = formCore(bis, first)
  return core && { ...core, id: PREVIEW_ID }
}

export function buildTrendSegments({ zhongShus }: ChanLunContext): ChanLunTrendSegment[] {
  const ofStrokes = zhongShus.filter(({ level }) => level !== 'xd')
  // A lone pivot is paired with itself, which comes out as a consolidation. Otherwise neighbours
  // are paired, so four pivots give three segments and none give an empty list.
  if (ofStrokes.length === 1) return [trendBetween(ofStrokes[0]!, ofStrokes[0]!)]
  return ofStrokes.slice(1).map((later, i) => trendBetween(ofStrokes[i]!, later))
}

export function resolveZhongShuExtent(context: ChanLunContext, zhongShu: ChanLunZhongShu): ChanLunZhongShuExtent {
  const { zg, zd, gg, dd } = zhongShu
  const { movements, start, end: rawEnd } = locateZhongShu(context, zhongShu)
  const endPrice = endOf(movements[rawEnd]!).price
  const next = movements[rawEnd + 1]
  // The last movement counts as having left only if it came after the core and ends strictly
  // outside `zd` to `zg`.
  const hasLeft = zhongShu.endBiId > zhongShu.coreEndBiId && (endPrice > zg || endPrice < zd)
  // The exit is cut off only once a next movement exists and stays clear of the core. Until then
  // it still belongs to the pivot, so the search for a leaving movement, which starts at `end +
  // 1`, does not see it.
  if (!hasLeft || !next || touchesCore(next, zhongShu)) return { movements, start, rawEnd, end: rawEnd, gg, dd }

  const end = rawEnd - 1
  let highest = -Infinity
  let lowest = Infinity
  for (let i = start; i <= end; i++) {
    const movement = movements[i]!
    const from = startOf(movement).price
    // The end of the last remaining movement counts only if it runs in the pivot's own direction;
    // otherwise just its start does.
    const to = i < end || movement.direction === zhongShu.direction ? endOf(movement).price : from
    highest = Math.max(highest, from, to)
    lowest = Math.min(lowest, from, to)
  }
  // The range can only shrink: with a stored `gg` of 78 and a highest end of 77 it becomes 77, but
  // a highest end of 80 leaves it at 78.
  return { movements, start, rawEnd, end, gg: Math.min(gg, highest), dd: Math.max(dd, lowest) }
}

/** The list that a pivot is made of, and the positions of its first and last movement in it. */
export function locateZhongShu(
  { bis, xianDuans }: ChanLunContext,
  { level, startBiId, endBiId }: ChanLunZhongShu,
): { movements: readonly Movement[]; start: number; end: number } {
  // A stroke's id is its position, so the ids serve as positions directly. A segment pivot stores
  // stroke ids too, and they have to be mapped to the segments that hold them.
  if (level !== 'xd') return { movements: bis, start: startBiId, end: endBiId }
  return {
    movements: xianDuans,
    start: lastIndexWhere(xianDuans.length, (i) => xianDuans[i]!.startBi.id <= startBiId),
    end: lastIndexWhere(xianDuans.length, (i) => xianDuans[i]!.endBi.id <= endBiId),
  }
}

/** `family` holds the pivots of one level in the order in which they were found. */
function mergeOverlappingZhongShus(context: ChanLunContext, family: ChanLunZhongShu[]): ChanLunZhongShu[] {
  const kept: ChanLunZhongShu[] = []
  for (const zhongShu of family) {
    // Only the latest kept pivot is a candidate. It has grown by what it absorbed, so a chain of
    // pivots can collapse into one until the size limit stops it.
    const target = kept.at(-1)
    if (target && canAbsorb(context, target, zhongShu)) absorbZhongShu(target, zhongShu)
    else kept.push(zhongShu)
  }
  return kept
}

function canAbsorb(context: ChanLunContext, target: ChanLunZhongShu, later: ChanLunZhongShu): boolean {
  // Cores that merely touch do not overlap: a `zg` of 77 under a `zd` of 77 stays separate.
  if (target.segmentId !== later.segmentId || later.zg <= target.zd || later.zd >= target.zg) return false
  // Counts both ends and any movements between the pivots: from position 4 to position 12 makes 9.
  const span = locateZhongShu(context, later).end - locateZhongShu(context, target).start + 1
  return span <= resolveMaxZhongShuElements(context)
}

/**
 * Changes the target in place. Its core, `zg`, `zd` and `coreEndBiId` stay those of the first
 * pivot, so later overlaps are still measured against that core.
 */
function absorbZhongShu(target: ChanLunZhongShu, later: ChanLunZhongShu): void {
  // A segment pivot must keep `xd`, since `locateZhongShu` picks the list by level.
  if (target.level === 'bi') target.level = 'bi_expanded'
  target.endBiId = later.endBiId
  target.gg = Math.max(target.gg, later.gg)
  target.dd = Math.min(target.dd, later.dd)
  target.biCount = Math.max(target.biCount, later.biCount, target.endBiId - target.startBiId + 1)
}

function findLocalCores({ bis, zhongShus }: ChanLunContext, firstFreeId: number): ChanLunZhongShu[] {
  const cores: ChanLunZhongShu[] = []
  for (const host of zhongShus) {
    if (host.level === 'xd') continue
    // Starts behind the host's own core and needs three strokes inside the host. With a core
    // ending at 6 and a host ending at 12, the cores can be 7 to 9 and 10 to 12.
    for (let first = host.coreEndBiId + 1; first + 2 <= host.endBiId;) {
      const core = bis[first + 2]!.isSure ? formCore(bis, first) : undefined
      if (core) cores.push(Object.assign(core, { id: firstFreeId + cores.length, isLocalCore: true }))
      // Stepping over all three strokes keeps local cores from overlapping. Without a match the
      // window slides by one.
      first += core ? 3 : 1
    }
  }
  return cores
}

function assignChannelDirections(zhongShus: ChanLunZhongShu[]): void {
  const references: { strokes?: ChanLunZhongShu; segments?: ChanLunZhongShu } = {}
  for (const zhongShu of zhongShus) {
    const family = zhongShu.level === 'xd' ? 'segments' : 'strokes'
    const reference = references[family]
    if (reference) zhongShu.channelDirection = channelBetween(reference, zhongShu)
    // A local core gets a direction but never becomes the reference, so the next pivot is compared
    // with the last full one. This relies on the list being in order of start.
    if (!zhongShu.isLocalCore) references[family] = zhongShu
  }
}

function channelBetween(earlier: ChanLunZhongShu, later: ChanLunZhongShu): keyof typeof TREND_TYPES {
  // The whole ranges must be strictly apart: a `dd` of 80 over a `gg` of 78 is up, a `dd` of 78 is
  // still a consolidation.
  if (later.dd > earlier.gg) return 'up'
  return later.gg < earlier.dd ? 'down' : 'consolidation'
}

function trendBetween(earlier: ChanLunZhongShu, later: ChanLunZhongShu): ChanLunTrendSegment {
  return {
    type: TREND_TYPES[channelBetween(earlier, later)],
    zhongShuIds: earlier === later ? [earlier.id] : [earlier.id, later.id],
    startBiId: earlier.startBiId,
    endBiId: later.endBiId,
    high: Math.max(earlier.gg, later.gg),
    low: Math.min(earlier.dd, later.dd),
  }
}

function byStart(a: ChanLunZhongShu, b: ChanLunZhongShu): number {
  // On the same first stroke a segment pivot comes first, then an expanded one, then a plain one.
  // The id settles what is left, so the order is fixed.
  return a.startBiId - b.startBiId || LEVEL_RANK[a.level] - LEVEL_RANK[b.level] || a.id - b.id
}
