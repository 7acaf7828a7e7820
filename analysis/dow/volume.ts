// What volume says about a trend: whether it backs each new extreme, and how far the trend has matured.
import type { DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type {
  DowStage,
  DowSwingPoint,
  DowTrendSegment,
  DowVolumeConfirmation,
} from '#packages/core/analysis/DowTheoryResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { meanIn } from '#packages/core/indicators/series/spans.ts'

const AVERAGE_BARS = 20
const STAGE = {
  /** Bars carry no turnover rate. Volume stands in for it, ranked among this many bars. */
  turnoverBars: 120,
  excessLateToPrior: 2,
  excessLateToEarly: 1.8,
  accumulationFactor: 0.8,
}

interface StageStatistics {
  priorMean: number
  earlyMean: number
  lateMean: number
  isTurnoverInTopTenth: boolean
}

/** Judges the swings that carry a trend further. A series without volume gets no verdicts. */
export function confirmVolumes(
  { volume }: BarColumns,
  swings: DowSwingPoint[],
  { volumeConfirmRatio, volumeDivergeRatio }: DowTheoryParams,
): DowVolumeConfirmation[] {
  return swings.flatMap(({ idx, label }): DowVolumeConfirmation[] => {
    const volumeRatio = volume[idx]! / meanIn(volume, idx - AVERAGE_BARS, idx - 1)
    if ((label !== 'HH' && label !== 'LL') || !Number.isFinite(volumeRatio)) return []
    if (volumeRatio >= volumeConfirmRatio) return [{ idx, status: 'confirm', volumeRatio }]
    return [{ idx, status: volumeRatio <= volumeDivergeRatio ? 'diverge' : 'neutral', volumeRatio }]
  })
}

/** The newest segment is measured up to the last bar, since it is still under way. */
export function classifyStages({ volume, length }: BarColumns, segments: DowTrendSegment[]): DowStage[] {
  return segments.map((segment) => {
    const first = segment.startIdx
    const last = segment === segments.at(-1) ? length - 1 : segment.endIdx
    const third = Math.floor((last - first) / 3)
    const ranked = volume.subarray(Math.max(0, last - STAGE.turnoverBars), last + 1).toSorted()
    return classifyDowStage({
      priorMean: meanIn(volume, first - AVERAGE_BARS, first - 1),
      earlyMean: meanIn(volume, first, first + third),
      lateMean: meanIn(volume, last - third, last),
      isTurnoverInTopTenth: volume[last]! >= ranked[Math.floor(0.9 * (ranked.length - 1))]!,
    })
  })
}

function classifyDowStage({ priorMean, earlyMean, lateMean, isTurnoverInTopTenth }: StageStatistics): DowStage {
  const dwarfsPrior = priorMean > 0 && lateMean >= priorMean * STAGE.excessLateToPrior && isTurnoverInTopTenth
  const dwarfsEarly = earlyMean > 0 && lateMean >= earlyMean * STAGE.excessLateToEarly
  if (dwarfsPrior || dwarfsEarly) return { stage: 'excess', confidence: dwarfsPrior && dwarfsEarly ? 0.9 : 0.75 }
  if (priorMean === 0) return { stage: 'participation', confidence: 0.4 }
  if (earlyMean < priorMean * STAGE.accumulationFactor) return { stage: 'accumulation', confidence: 0.85 }
  return { stage: 'participation', confidence: 0.7 }
}
