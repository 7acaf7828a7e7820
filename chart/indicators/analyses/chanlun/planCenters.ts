import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunBi, ChanLunResult, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'

/** A local core joins its parent's box when it shares this much of its height, starts soon, and ends soon enough. */
const ABSORPTION = { minOverlap: 0.35, maxGapBis: 2, maxReachBis: 6 }

/** A pivot with the bars that its box spans. */
export interface CenterBox {
  center: ChanLunZhongShu
  startIndex: number
  endIndex: number
  isSure: boolean
}

const plans = new WeakMap<ChanLunResult, { params: ChanLunParams; boxes: CenterBox[] }>()

/** Returns the boxes of the pivots that the settings show. They are planned once for each result. */
export function planCenters(result: ChanLunResult, params: ChanLunParams): CenterBox[] {
  const known = plans.get(result)
  if (known?.params === params) return known.boxes
  const shown = result.zhongShus.filter(({ level, isLocalCore }) => {
    if (isLocalCore) return params.showBiZhongShus && params.showLocalCoreZhongShus
    return level === 'xd' ? params.showXdZhongShus : params.showBiZhongShus
  })
  const { absorbedLocals, displayEnds } = buildLocalCoreDisplayPlan(shown)
  const boxes = shown.flatMap((center) =>
    absorbedLocals.has(center) ? [] : (centerBoxOf(center, result.bis, displayEnds.get(center)) ?? []),
  )
  plans.set(result, { params, boxes })
  return boxes
}

export function centerBoxOf(
  center: ChanLunZhongShu,
  bis: readonly ChanLunBi[],
  endBiId = center.endBiId,
): CenterBox | undefined {
  const first = bis[center.startBiId] ?? bis[center.coreStartBiId]
  const last = bis[endBiId] ?? bis[center.coreEndBiId]
  return first && last && { center, startIndex: first.startFx.index, endIndex: last.endFx.index, isSure: last.isSure }
}

/** Finds the local cores that only continue their parent, whose box then reaches to their end in their place. */
export function buildLocalCoreDisplayPlan(centers: readonly ChanLunZhongShu[]) {
  const sorted = centers.filter(({ level }) => level !== 'xd').toSorted((a, b) => a.startBiId - b.startBiId)
  const parents = sorted.filter(({ isLocalCore }) => !isLocalCore)
  const absorbedLocals = new Set<ChanLunZhongShu>()
  const displayEnds = new Map<ChanLunZhongShu, number>()
  for (const local of sorted.filter(({ isLocalCore, level }) => isLocalCore && level === 'bi')) {
    const parent = parents.findLast((candidate) => holdsLocalCore(candidate, local))
    if (!parent) continue
    const displayEnd = displayEnds.get(parent) ?? parent.coreEndBiId
    if (local.coreStartBiId - displayEnd > ABSORPTION.maxGapBis) continue
    if (local.coreEndBiId - parent.coreEndBiId > ABSORPTION.maxReachBis) continue
    displayEnds.set(parent, Math.max(displayEnd, local.coreEndBiId))
    absorbedLocals.add(local)
  }
  return { absorbedLocals, displayEnds }
}

function holdsLocalCore(parent: ChanLunZhongShu, local: ChanLunZhongShu): boolean {
  if (parent.coreEndBiId >= local.coreStartBiId || parent.endBiId < local.coreEndBiId) return false
  const overlap = Math.min(parent.zg, local.zg) - Math.max(parent.zd, local.zd)
  return overlap > 0 && overlap >= ABSORPTION.minOverlap * (local.zg - local.zd)
}
