// Assisted mode: points that are scored, filtered by a profile, and thinned out where they crowd.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import { byIndex, compactSignals } from '#analysis/chanlun/signals/compactSignals.ts'
import { searchPreviousTrendZhongShu } from '#analysis/chanlun/signals/searches.ts'
import { SIDES, type Side, type Signals } from '#analysis/chanlun/signals/sides.ts'
import { locateZhongShu } from '#analysis/chanlun/structure/pivots.ts'
import type { ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { describeFirstType, scanOneTypeCandidates, type Entering } from './firstType.ts'
import { resolveProfile } from './profiles.ts'
import { FADED_AGE, measureZhongShu, type Setup } from './scoring.ts'
import { buildSecondTypeSignal } from './secondType.ts'
import { findThirdTypeSignal } from './thirdType.ts'

/** With fewer strokes there is no room for a pivot with a way in and a way out. */
export const MIN_BIS_FOR_POINTS = 5

interface Found {
  points: ChanLunSignal[]
  divergence?: ChanLunDivergence
}

/** What was found at the pivots that later bars can no longer affect, by their last stroke. One replay keeps one for all its bars. */
export type SettledFindings = Map<number, Found[]>

export function findBuySellPoints(context: ChanLunContext, macdHistogram: Column, settled?: SettledFindings): Signals {
  if (context.bis.length < MIN_BIS_FOR_POINTS) return { buySellPoints: [], divergences: [] }
  const profile = resolveProfile(context.params.signalProfile)
  const searches = SIDES.map((side) => ({ side, findPrevious: searchPreviousOfLevel(context, side) }))
  const findOnBothSides = (zhongShu: ChanLunZhongShu) =>
    searches.map(({ side, findPrevious }) => {
      const setup = { context, macdHistogram, profile, side, zhongShu, ...measureZhongShu(zhongShu) }
      return findAtZhongShu(setup, pickTrendEnterBi(setup, findPrevious(zhongShu)) ?? pickZhongShuEnterBi(setup))
    })

  const points: ChanLunSignal[] = []
  const divergenceByBi = new Map<number, ChanLunDivergence>()
  for (const zhongShu of context.zhongShus) {
    const memory = isSettled(context, zhongShu, profile) ? settled : undefined
    const sides = memory?.get(zhongShu.endBiId) ?? findOnBothSides(zhongShu)
    memory?.set(zhongShu.endBiId, sides)
    for (const { points: found, divergence } of sides) {
      points.push(...found.filter(({ explain }) => explain.totalScore >= profile.minEvidenceScore))
      if (divergence && !divergenceByBi.has(divergence.biId)) divergenceByBi.set(divergence.biId, divergence)
    }
  }
  return { buySellPoints: compactSignals(points, profile), divergences: [...divergenceByBi.values()].sort(byIndex) }
}

function findAtZhongShu(setup: Setup, entering: Entering | undefined): Found {
  const candidates = entering ? scanOneTypeCandidates(setup, entering) : []
  const best = candidates[0]
  const first = entering && best && describeFirstType(setup, entering, candidates)
  const points = [first?.point, best && buildSecondTypeSignal(setup, best), findThirdTypeSignal(setup)]
  return { points: points.filter((point) => point !== undefined), divergence: first?.divergence }
}

/**
 * Whether all strokes that the rules read for this pivot are old enough to have faded. Pivots that rest on segments
 * never settle, because a late stroke can redraw segments far back.
 */
function isSettled({ bis, barCount, params }: ChanLunContext, zhongShu: ChanLunZhongShu, profile: Setup['profile']) {
  if (zhongShu.level === 'xd' || params.zsAnchor === 'segment') return false
  const beyondReach = bis[zhongShu.endBiId + profile.maxDepartureBis + 3]
  return beyondReach !== undefined && barCount - 1 - beyondReach.startFx.index >= FADED_AGE
}

/** Here, unlike in theory mode, a trend needs two pivots of the very same level. */
function searchPreviousOfLevel({ zhongShus }: ChanLunContext, side: Side) {
  const ranged = (zhongShu: ChanLunZhongShu) => ({ zhongShu, gg: zhongShu.gg, dd: zhongShu.dd })
  const searchOf = (level: ChanLunZhongShu['level']) =>
    searchPreviousTrendZhongShu(zhongShus.filter((zhongShu) => zhongShu.level === level).map(ranged), side)
  const searches = { bi: searchOf('bi'), bi_expanded: searchOf('bi_expanded'), xd: searchOf('xd') }
  return (zhongShu: ChanLunZhongShu) => searches[zhongShu.level](ranged(zhongShu))?.zhongShu
}

function pickTrendEnterBi({ context, side, zhongShu }: Setup, previous?: ChanLunZhongShu): Entering | undefined {
  if (!previous) return undefined
  const { movements, start } = locateZhongShu(context, zhongShu)
  for (let i = locateZhongShu(context, previous).end + 1; i < start; i++) {
    if (movements[i]!.direction === side.leaving) return { movement: movements[i]!, divergenceMode: 'trend' }
  }
  return undefined
}

function pickZhongShuEnterBi({ context: { bis }, side, zhongShu: { startBiId } }: Setup): Entering | undefined {
  const movement = bis[startBiId - (bis[startBiId]!.direction === side.leaving ? 2 : 1)]
  return movement && { movement, divergenceMode: 'consolidation' }
}
