// A box is a quiet, level range of closes after a move.
import { lastDrawnBar, lineAlong, withRoles, type Detection, type Outcome } from '#analysis/patterns/scan/Detection.ts'
import { fitColumn, horizontal, isBetween, unit } from '#analysis/patterns/scan/geometry.ts'
import { breakoutSign, followBreakout } from '#analysis/patterns/scan/lifecycle.ts'
import { referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternDirection, PatternScale } from '#packages/core/analysis/patterns.ts'
import { highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { BOXES } from './options.ts'

type BoxScale = (typeof BOXES.scales)[PatternScale]

/**
 * Both bars are inclusive, and the edges are the highest and lowest close between them, not the
 * wicks.
 */
interface Extent {
  start: number
  end: number
  top: number
  bottom: number
}

interface Box extends Extent {
  /** The mean ATR before the box. */
  range: number
  /**
   * From 0 to 1, where flatter, more level and more often touched boxes score higher.
   */
  quality: number
}

/** The boxes of one scale never overlap: the next is looked for once the last has broken out or expired. */
export function scanBoxes(context: ScanContext, scale: PatternScale): Detection[] {
  const limits = BOXES.scales[scale]
  const found: Detection[] = []
  // Every start needs this many bars before it for the reference range.
  let earliest = BOXES.atrLookback
  for (let end = earliest; end < context.length; end++) {
    const box = longestBoxEndingAt(context, end, earliest, limits)
    if (!box) continue
    const outcome = followBox(context, box)
    const lastBar = lastDrawnBar(outcome, context)
    const { start, top, bottom, quality } = box
    const corners = [start, end].map((index) => ({ index, price: top }))
    found.push({
      ...outcome,
      pattern: 'box',
      anchors: [start],
      pivots: withRoles(corners, ['box_start', 'box_top']),
      lines: [
        lineAlong('upper', horizontal(top), start, lastBar),
        lineAlong('lower', horizontal(bottom), start, lastBar),
      ],
      start,
      end,
      detected: end,
      quality,
    })
    // Ends before this bar find nothing, because the search for a start stops at `earliest`.
    earliest = lastBar + 1
  }
  return found
}

function longestBoxEndingAt(context: ScanContext, end: number, earliest: number, limits: BoxScale): Box | undefined {
  let longest: Box | undefined
  let top = -Infinity
  let bottom = Infinity
  // The start moves backwards, so the edges can be widened bar by bar. A failing length does not
  // stop the search, since the reference range changes with the start and a longer box may pass
  // again.
  for (let start = end; start >= Math.max(earliest, end - limits.maxBars + 1); start--) {
    top = Math.max(top, context.close[start]!)
    bottom = Math.min(bottom, context.close[start]!)
    if (end - start + 1 < limits.minBars) continue
    // The range comes from the bars before the box, so that its own quiet does not shrink the
    // yardstick.
    const range = referenceRange(context, start - BOXES.atrLookback, start - 1)
    const tallness = (top - bottom) / (limits.maxHeightATR * range)
    if (tallness <= 1) longest = judgeBox(context, { start, end, top, bottom }, range, tallness) ?? longest
  }
  return longest
}

/** `tallness` is the height as a share of what the scale allows. */
function judgeBox(context: ScanContext, extent: Extent, range: number, tallness: number): Box | undefined {
  const { close } = context
  const { start, end, top, bottom } = extent
  const height = top - bottom
  const length = end - start + 1
  if (!isBetween(height / Math.abs((top + bottom) / 2), BOXES.minHeight, BOXES.maxHeight)) return undefined
  if (referenceRange(context, start, end) > BOXES.maxContraction * range) return undefined

  // A box of 40 bars looks back 20 bars for the move that led into it, and one of 20 bars looks
  // back 15.
  const before = start - Math.max(15, Math.floor(length / 2))
  const entry = close[start]!
  // The move may have come from above or below, so the larger distance counts.
  const priorMove = Math.max(highestIn(close, before, start) - entry, entry - lowestIn(close, before, start))
  if (priorMove < BOXES.minPriorMove * height) return undefined

  const touches = [top, bottom].map((edge) => touchesOf(context, extent, edge))
  // The touches must also be spread out, so a cluster at one end does not make an edge. The count
  // is tested first, as an empty list has no first or last touch.
  const isTested = (bars: number[]) =>
    bars.length >= BOXES.minTouches && bars.at(-1)! - bars[0]! >= BOXES.minTouchSpread * (length - 1)
  if (!touches.every(isTested)) return undefined

  // The rise of the fitted line from the first bar to the last, as a share of the allowed drift. A
  // slope of 0.1 over 21 bars is a rise of 2.
  const drift = Math.abs(fitColumn(close, start, end).slope * (length - 1)) / (BOXES.maxDrift * height)
  // The touches of both edges earn full marks at 60% of the bars, which is 12 in a box of 20. With
  // 6 touches, and tallness and drift of 0.5, the quality is 0.2 + 0.15 + 0.15 = 0.5.
  const quality = 0.4 * (1 - tallness) + 0.3 * (1 - drift) + 0.3 * unit(touches.flat().length / (0.6 * length))
  return drift <= 1 ? { ...extent, range, quality } : undefined
}

function touchesOf({ close }: ScanContext, { start, end, top, bottom }: Extent, edge: number): number[] {
  const touches: number[] = []
  for (let i = start; i <= end; i++) if (Math.abs(close[i]! - edge) <= BOXES.touchBand * (top - bottom)) touches.push(i)
  return touches
}

function followBox(context: ScanContext, box: Box): Outcome & { direction: PatternDirection } {
  const { start, end, top, bottom, range } = box
  const length = end - start + 1
  // The target is one box height beyond the broken edge, and the opposite edge invalidates. A box
  // from 100 to 110 aims for 120 or 90.
  const upwards = { breakout: top, target: top + (top - bottom), invalidation: bottom }
  const downwards = { breakout: bottom, target: bottom - (top - bottom), invalidation: top }
  const maxHold = Math.max(20, length)
  for (let i = end + 1; i < context.length; i++) {
    // The buffer uses the range from before the box: with a range of 2 and a top of 110, a close
    // must exceed 111.2.
    const sign = breakoutSign(context.close[i]!, bottom, top, range)
    if (sign === 1) return { ...followBreakout(context, i, sign, upwards, maxHold), direction: 'bullish' }
    if (sign === -1) return { ...followBreakout(context, i, sign, downwards, maxHold), direction: 'bearish' }
    // A box of 20 bars expires on the 21st bar after its end, unless that bar breaks out, which is
    // tested first. The levels are the upward ones although the direction is neutral.
    if (i - end > length) return { state: 'expired', levels: upwards, resolved: i, direction: 'neutral' }
  }
  return { state: 'forming', levels: upwards, direction: 'neutral' }
}
