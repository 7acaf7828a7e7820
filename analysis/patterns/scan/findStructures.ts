/*
 * Turns bars into the list of reported structures. For each scale, every pivot threshold gives one
 * pass in which each candidate pivot is tried as the end of a reversal, a trendline pattern or a
 * spike, while boxes, roundings and flags are scanned from the bars directly. Detections from the
 * mirrored context are turned back at once, so everything later sees real prices. Untimely ones
 * are then dropped, the rest get identifiers, and consolidation picks the winners.
 */
import { detectReversals } from '#analysis/patterns/reversals/detectReversals.ts'
import { scanBoxes } from '#analysis/patterns/shapes/boxes.ts'
import { scanFlags } from '#analysis/patterns/shapes/flags.ts'
import { scanRoundings } from '#analysis/patterns/shapes/roundings.ts'
import { detectSpike } from '#analysis/patterns/shapes/spikes.ts'
import { detectTrendline } from '#analysis/patterns/trendlines/detectTrendline.ts'
import { TRENDLINES } from '#analysis/patterns/trendlines/options.ts'
import { PATTERN_SCALES, type PatternScale, type PatternStructure } from '#packages/core/analysis/patterns.ts'
import { consolidate } from './consolidate.ts'
import { mirrorDetection, toStructure, type Detection, type Finding } from './Detection.ts'
import { SCAN } from './options.ts'
import { findPivots, mirrorPivot } from './pivots.ts'
import { mirrorContext, type ScanContext } from './ScanContext.ts'

/** With "auto", all scales are scanned and compete. Scales that are listed are reported side by side. */
export function findStructures(normal: ScanContext, scales: readonly PatternScale[] | 'auto'): PatternStructure[] {
  const mirrored = mirrorContext(normal)
  const scan = (scale: PatternScale) =>
    scanScale(normal, mirrored, scale)
      .filter(isTimely)
      .map((detection): Finding => {
        // Anchors enter the identifier as times, since their indices would shift if the series
        // began at another bar. Consolidation groups findings by it.
        const id = [detection.pattern, scale, ...detection.anchors.map((index) => normal.time[index])].join(':')
        return { ...detection, id, scale }
      })
  const findings =
    scales === 'auto'
      ? consolidate(PATTERN_SCALES.flatMap(scan), true)
      : scales.flatMap((scale) => consolidate(scan(scale), false))
  // Listed scales arrive one after another, so their findings must be merged into the order of
  // detection.
  return findings.sort((a, b) => a.detected - b.detected).map((finding) => toStructure(finding, normal))
}

function scanScale(normal: ScanContext, mirrored: ScanContext, scale: PatternScale): Detection[] {
  const found: Detection[] = []
  const topsAndBottoms = (detect: (context: ScanContext) => Detection[]) =>
    found.push(...detect(normal), ...detect(mirrored).map(mirrorDetection))

  for (const threshold of SCAN.pivotThresholds[scale]) {
    const { candidates, confirmed } = findPivots(normal, threshold)
    for (const candidate of candidates) {
      const { predecessors } = candidate
      // Only pivots confirmed before the candidate are used, so later ones cannot leak in. The
      // lower bound of 0 matters because a negative start would make `slice` count from the end.
      const sequence = [...confirmed.slice(Math.max(0, predecessors - TRENDLINES.maxPivots), predecessors), candidate]
      // A top ends with a high, so each candidate can complete one in only one of the two contexts.
      const context = candidate.isHigh ? normal : mirrored
      const pivots = candidate.isHigh ? sequence : sequence.map(mirrorPivot)
      const collect = (detection: Detection | undefined) =>
        detection && found.push(candidate.isHigh ? detection : mirrorDetection(detection))

      detectReversals(context, pivots, scale, threshold).forEach(collect)
      // Trendlines get the real context and unmirrored pivots, so this result must bypass
      // `collect`, which would mirror those that end in a low.
      const trendline = detectTrendline(normal, sequence)
      if (trendline) found.push(trendline)
      if (normal.isExtended) collect(detectSpike(context, pivots, scale))
    }
  }
  if (normal.isExtended) {
    found.push(...scanBoxes(normal, scale))
    topsAndBottoms((context) => scanRoundings(context, scale))
  }
  topsAndBottoms((context) => scanFlags(context, scale))
  return found
}

/** A structure that had broken out or ended before anybody could know it is of no use. */
function isTimely({ detected, confirmed, resolved }: Detection): boolean {
  // Indices start at 0, so 16 bars means index 15 or later. A structure detected at bar 40 is
  // dropped if it broke out at 38 but kept if it did at 40; one still forming passes.
  return detected >= SCAN.minBars - 1 && (confirmed ?? resolved ?? detected) >= detected
}
