/*
 * Picks the range of bars to analyse, runs swings and segments for each level, and assembles
 * everything into one result. The primary level comes first, because the result is empty without
 * two primary swings and the later steps build on its swings and segments. The other two levels
 * add only their own swings, segments and trend.
 */
import {
  DOW_THEORY_DEFAULTS,
  resolveDowAnalysisBars,
  type DowLevel,
  type DowTheoryParams,
} from '#packages/core/analysis/dowTheoryParams.ts'
import type {
  DowPattern123,
  DowSwingPoint,
  DowTheoryContext,
  DowTheoryResult,
} from '#packages/core/analysis/DowTheoryResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { overDefaults } from '#packages/core/records/overDefaults.ts'
import { computeIndexConfirmation } from './indexConfirmation.ts'
import { build123, detect2B } from './reversals.ts'
import { buildSegmentationParams, buildSegments } from './segments.ts'
import { detectProvisionalSwings, detectSwings, mergeAndDedupeSwings } from './swings.ts'
import { buildDowTrendLines, type TrendLines } from './trendLines.ts'
import { classifyStages, confirmVolumes } from './volume.ts'

const MIN_BARS = 20

/**
 * Reads the newest bars as Dow theory does. It finds swings on three levels and cuts each level into trends. Trend
 * lines, reversals, volume and stages are read from the primary level only. It keeps nothing between calls.
 */
export class DowTheoryCalculator {
  calculate(bars: BarColumns, givenParams?: Partial<DowTheoryParams>, context: DowTheoryContext = {}): DowTheoryResult {
    const params = overDefaults(DOW_THEORY_DEFAULTS, givenParams)
    if (bars.length < MIN_BARS) return emptyResult()
    const cap = resolveDowAnalysisBars(params.maxAnalysisBars)
    // A window that is not positive means no window, which leaves the cap as the only limit.
    const window = positiveOr(params.analysisWindow, Infinity)
    // With 5000 bars, a window of 120 and a larger cap, the analysis starts at bar 4880.
    const start = Math.max(0, bars.length - Math.floor(Math.min(window, cap)))

    const analyseLevel = (level: DowLevel) => {
      // All bars are passed along with `start`, not a slice. Indices therefore stay valid for
      // `bars`, and a swing near `start` can still be compared with the bars before it.
      const swings = detectSwings(bars, start, params, level)
      const segments = buildSegments(swings, buildSegmentationParams(params, level))
      return { swings, segments, trend: segments.at(-1)?.direction ?? 'choppy' }
    }
    const primary = analyseLevel('primary')
    // Two swings always yield at least one segment, which the `!` on the last primary segment
    // below relies on.
    if (primary.swings.length < 2) return emptyResult()
    const secondary = analyseLevel('secondary')
    const minor = analyseLevel('minor')

    // Provisional swings are labelled against the confirmed ones but reach only `swingPoints`.
    // Segments, lines and reversals don't use them, since a later bar may still undo them.
    const provisional = detectProvisionalSwings(bars, params, primary.swings)
    const volumeConfirmations = confirmVolumes(bars, primary.swings, params)
    const indexConfirmation = computeIndexConfirmation(bars, primary.trend, context)
    // The current state counts from here: the duration runs to the last bar, not to the last
    // swing, and only volume readings after this bar speak for the trend.
    const trendStart = primary.segments.at(-1)!.startIdx
    return {
      swingPoints: mergeAndDedupeSwings(primary.swings, secondary.swings, minor.swings, provisional),
      primarySegments: primary.segments,
      secondarySegments: secondary.segments,
      minorSegments: minor.segments,
      ...linesWithReversals(
        buildDowTrendLines(bars, primary.swings, primary.segments, params.maxBrokenAge),
        primary.swings,
      ),
      patterns2b: primary.swings.flatMap((swing) => detect2B(bars, primary.swings, swing) ?? []),
      volumeConfirmations,
      ...(indexConfirmation && { indexConfirmation }),
      ...(params.showStages && { primaryStages: classifyStages(bars, primary.segments) }),
      ...(start > 0 && window > cap && { analysisWindowClamped: true }),
      currentState: {
        primaryTrend: primary.trend,
        secondaryTrend: secondary.trend,
        minorTrend: minor.trend,
        volumeConfirmation: volumeConfirmations.findLast(({ idx }) => idx > trendStart)?.status ?? 'neutral',
        trendDurationBars: bars.length - 1 - trendStart,
      },
      lastComputedAt: Date.now(),
    }
  }
}

/** A line that gave a 1-2-3 reversal is reported even when newer lines would displace it. */
function linesWithReversals({ lines, allLines }: TrendLines, swings: DowSwingPoint[]) {
  // A set, so that a line which is already shown and also gave a pattern appears once.
  const trendLines = new Set(lines)
  const patterns123: DowPattern123[] = []
  for (const line of allLines) {
    const pattern = build123(line, swings)
    // Several broken lines can lead to the same retest. The first of them in `allLines` keeps the
    // pattern, and the others add neither a pattern nor a line.
    if (!pattern || patterns123.some(({ point2 }) => point2.idx === pattern.point2.idx)) continue
    patterns123.push(pattern)
    trendLines.add(line)
  }
  return { trendLines: [...trendLines], patterns123 }
}

/**
 * Builds a new object on each call, so no two callers share its arrays.
 */
function emptyResult(): DowTheoryResult {
  return {
    swingPoints: [],
    primarySegments: [],
    secondarySegments: [],
    minorSegments: [],
    trendLines: [],
    patterns123: [],
    patterns2b: [],
    volumeConfirmations: [],
    currentState: {
      primaryTrend: 'choppy',
      secondaryTrend: 'choppy',
      minorTrend: 'choppy',
      volumeConfirmation: 'neutral',
      trendDurationBars: 0,
    },
    lastComputedAt: Date.now(),
  }
}
