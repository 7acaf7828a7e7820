// Rectangles, triangles, wedges and channels: a run of pivots whose highs lie on one line and whose lows on another.
import { lastDrawnBar, lineAlong, type Detection, type Outcome } from '#analysis/patterns/scan/Detection.ts'
import { fitLine, isBetween, unit, valueAt, type Line } from '#analysis/patterns/scan/geometry.ts'
import { breakoutSign, followBreakout } from '#analysis/patterns/scan/lifecycle.ts'
import { arePivotsSound, type Pivot } from '#analysis/patterns/scan/pivots.ts'
import { isTallEnough, referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternDirection, PatternLevels } from '#packages/core/analysis/patterns.ts'
import { countIn } from '#packages/core/indicators/series/spans.ts'
import { classifyBand, type BandKind } from './classifyBand.ts'
import { TRENDLINES } from './options.ts'

/**
 * `highs` and `lows` split `pivots` between them and keep its order. `span` is the distance in
 * bars from the first pivot to the last.
 */
interface Run {
  pivots: Pivot[]
  highs: Pivot[]
  lows: Pivot[]
  first: Pivot
  last: Pivot
  span: number
  range: number
}

interface Band extends Run, BandKind {
  upper: Line
  lower: Line
  /** The band's height at the first pivot. */
  height: number
  quality: number
}

/** Returns the structure made by the longest run of the sequence's last pivots that makes one. */
export function detectTrendline(context: ScanContext, sequence: Pivot[]): Detection | undefined {
  // Starts with up to eight pivots and drops the oldest one at a time, so each run ends with the
  // newest pivot. A sequence of fewer than five gives nothing.
  for (let count = Math.min(sequence.length, TRENDLINES.maxPivots); count >= TRENDLINES.minPivots; count--) {
    const run = toRun(context, sequence.slice(-count))
    const band = isWellSpaced(run) && fitBand(context, run)
    // The first band that fits settles the matter. If `toDetection` rejects it, no shorter run is
    // tried.
    if (band) return toDetection(context, band)
  }
  return undefined
}

function toRun(context: ScanContext, pivots: Pivot[]): Run {
  const first = pivots[0]!
  const last = pivots.at(-1)!
  const highs = pivots.filter(({ isHigh }) => isHigh)
  const lows = pivots.filter(({ isHigh }) => !isHigh)
  const range = referenceRange(context, first.index, last.index)
  return { pivots, highs, lows, first, last, span: last.index - first.index, range }
}

function isWellSpaced({ pivots, highs, lows, span }: Run): boolean {
  // The slice shifts the list by one, so `pivots[i]` is the pivot before the one being mapped.
  const gaps = pivots.slice(1).map(({ index }, i) => index - pivots[i]!.index)
  // With a span of 40, gaps may run from 2 to 18 bars, and the highs and the lows must each
  // stretch over 14. Both sides need a pivot, since their ends are read without a check.
  return (
    span >= TRENDLINES.minSpanBars &&
    gaps.every((gap) => isBetween(gap, TRENDLINES.minGapBars, TRENDLINES.maxGap * span)) &&
    [highs, lows].every((side) => side.at(-1)!.index - side[0]!.index >= TRENDLINES.minCoverage * span)
  )
}

function fitBand(context: ScanContext, run: Run): Band | undefined {
  const { pivots, highs, lows, first, last, span, range } = run
  // The first pivot must be the extreme of its own side, give or take 0.3 ranges. A band with
  // clearly rising highs therefore has to begin at a low, and one with clearly falling lows at a
  // high.
  const passesFirst = ({ price }: Pivot) => (first.isHigh ? price - first.price : first.price - price) > 0.3 * range
  if ((first.isHigh ? highs : lows).some(passesFirst)) return undefined

  const upper = fitLine(highs)
  const lower = fitLine(lows)
  const maxResidual = TRENDLINES.maxResidual * range
  const height = widthAt({ upper, lower }, first.index)
  const finalHeight = widthAt({ upper, lower }, last.index)
  // Rejecting a low band here also keeps the height clear of zero for the divisions that follow,
  // as long as the range is positive.
  if (Math.max(upper.residual, lower.residual) > maxResidual || height < 2.5 * range) return undefined
  if (!isTallEnough(height, valueAt(lower, first.index) + height / 2)) return undefined

  // The larger of the two heights is the unit, so narrowing and widening bands are measured alike.
  // A slope of 0.2 over 30 bars in a band 10 high gives 0.6.
  const normalised = ({ slope }: Line) => (slope * span) / Math.max(height, finalHeight)
  const kind = classifyBand({
    upper: normalised(upper),
    lower: normalised(lower),
    taper: finalHeight / height,
    mayBeChannel: context.isExtended && pivots.length >= TRENDLINES.minChannelPivots,
  })
  if (!kind || !arePivotsSound(context, pivots, height, last.provisionalAt)) return undefined

  // Taking two columns lets one test serve for wicks, with highs and lows, and for closes, with
  // the same column twice.
  const countOutside = (tops: Float64Array, bottoms: Float64Array, margin: number) =>
    countIn(
      first.index,
      last.index,
      (i) => tops[i]! > valueAt(upper, i) + margin || bottoms[i]! < valueAt(lower, i) - margin,
    )
  const margin = TRENDLINES.containment * range
  // Wicks get twice the margin of closes and may still pass it on a tenth of the bars, which is 4
  // of 40. A single close beyond its own margin rejects the band.
  const pokes = countOutside(context.high, context.low, 2 * margin)
  const maxPokes = 0.1 * (span + 1)
  if (pokes > maxPokes || countOutside(context.close, context.close, margin) > 0) return undefined

  // The pivot term is 1/3 for five pivots and reaches 1 at seven. The other two reward pivots
  // close to their lines and few wicks outside.
  const quality =
    0.4 * (1 - (upper.residual + lower.residual) / (2 * maxResidual)) +
    0.35 * unit((pivots.length - TRENDLINES.minPivots + 1) / 3) +
    0.25 * (1 - pokes / Math.max(1, maxPokes))
  return { ...run, pattern: kind.pattern, direction: kind.direction, upper, lower, height, quality }
}

function toDetection(context: ScanContext, band: Band): Detection | undefined {
  const { pattern, pivots, highs, lows, first, last, upper, lower, quality } = band
  // A breakout between the last pivot and the bar that makes it provisional came before the
  // structure could be known, so the band is dropped.
  if (countIn(last.index + 1, last.provisionalAt, (i) => breakoutAt(context, band, i) !== 0) > 0) return undefined
  const outcome = followBand(context, band)
  const lastBar = lastDrawnBar(outcome, context)
  // The direction comes with the outcome, since a breakout can give a neutral pattern a side.
  // Roles are numbered over the whole run, as in low1, high2, low3.
  return {
    ...outcome,
    pattern,
    anchors: [first.index],
    pivots: pivots.map(({ index, price, isHigh }, i) => ({ index, price, role: `${isHigh ? 'high' : 'low'}${i + 1}` })),
    lines: [lineAlong('upper', upper, highs[0]!.index, lastBar), lineAlong('lower', lower, lows[0]!.index, lastBar)],
    start: first.index,
    end: last.index,
    detected: last.provisionalAt,
    quality,
  }
}

function followBand(context: ScanContext, band: Band): Outcome & { direction: PatternDirection } {
  const { direction, highs, lows, last, span } = band
  // A neutral pattern has no expected side, so its levels are shown for an upward breakout until
  // one happens.
  const expected = direction === 'bearish' ? -1 : 1
  // With a span of 40, a rectangle or channel may wait 40 bars after its last pivot, and a
  // triangle or wedge 20.
  const maxWait = Math.max(10, TRENDLINES.patient.includes(band.pattern) ? span : Math.floor(span / 2))
  for (let i = last.provisionalAt + 1; i < context.length; i++) {
    const sign = breakoutAt(context, band, i)
    if (sign === expected || (sign !== 0 && direction === 'neutral')) {
      // Once price has broken out, the last pivot on the opposite side replaces that side's line
      // as the invalidation.
      const levels = { ...levelsAt(band, i, sign), invalidation: (sign === 1 ? lows : highs).at(-1)!.price }
      const outcome = followBreakout(context, i, sign, levels, Math.max(20, span))
      return { ...outcome, direction: sign === 1 ? 'bullish' : 'bearish' }
    }
    // A break reaching this point goes against the expected side and invalidates the pattern.
    // Without one it expires, either by waiting too long or by coming so near the apex that a
    // tenth of the height is left. Lines that have crossed have a negative width and expire as
    // well.
    if (sign !== 0 || i - last.index > maxWait || widthAt(band, i) <= 0.1 * band.height) {
      const state = sign === 0 ? 'expired' : 'invalidated'
      return { state, levels: levelsAt(band, i, expected), resolved: i, direction }
    }
  }
  return { state: 'forming', levels: levelsAt(band, context.length - 1, expected), direction }
}

/** The levels for a breakout at the bar `index`: upwards when `sign` is 1. A wedge aims at where it began. */
function levelsAt({ pattern, upper, lower, highs, lows, height }: Band, index: number, sign: number): PatternLevels {
  // With a height of 10, an upward break at 110 aims at 120 and a downward one at 100 aims at 90.
  // A wedge takes the price of its first high or low instead.
  const breakout = valueAt(sign === 1 ? upper : lower, index)
  const isWedge = pattern === 'rising_wedge' || pattern === 'falling_wedge'
  const target = isWedge ? (sign === 1 ? highs : lows)[0]!.price : breakout + sign * height
  return { breakout, target, invalidation: valueAt(sign === 1 ? lower : upper, index) }
}

/**
 * The close decides, not the wick. The callers read 0 as no breakout and the sign as its side.
 */
function breakoutAt({ close }: ScanContext, { upper, lower, range }: Band, index: number): number {
  return breakoutSign(close[index]!, valueAt(lower, index), valueAt(upper, index), range)
}

function widthAt({ upper, lower }: Pick<Band, 'upper' | 'lower'>, index: number): number {
  return valueAt(upper, index) - valueAt(lower, index)
}
