// A rounding top is a run of closes that follows a parabola from a low, the rim, over a crest and most of the way back.
import { lastDrawnBar, lineAlong, withRoles, type Detection } from '#analysis/patterns/scan/Detection.ts'
import { horizontal, imbalance, isBetween, unit } from '#analysis/patterns/scan/geometry.ts'
import { followNeckline } from '#analysis/patterns/scan/lifecycle.ts'
import { isTallEnough, referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternScale } from '#packages/core/analysis/patterns.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { countIn, firstIndexIn, highestIn, lowestIn, meanIn } from '#packages/core/indicators/series/spans.ts'
import { ROUNDINGS } from './options.ts'

/**
 * This affects the drawing alone: the fitted curve is shown as 12 straight pieces between 13
 * points.
 */
const ARC_SEGMENTS = 12
/** A rim is the lowest close of this many bars before it. Otherwise every bar of the rise would pass for one. */
const RIM_LOOKBACK = 5

type RoundingScale = (typeof ROUNDINGS.scales)[PatternScale]

/**
 * `rim`, `crest` and `end` are bar indexes in rising order. `height` runs from the close at the
 * rim to the close at the crest, so wicks do not add to it.
 */
interface Dome {
  rim: number
  crest: number
  end: number
  height: number
  range: number
}

/** A parabola whose x runs from 0 at the first bar to 1 at the last. */
interface Parabola {
  at(x: number): number
  opensDownwards: boolean
  /**
   * The x of the turning point, which is a top when the parabola opens downwards and can lie
   * outside 0 to 1.
   */
  vertex: number
  rSquared: number
  residual: number
}

/**
 * Each bar is tried as a crest, with the lows before it as rims. One crest can yield several
 * detections, and neighbouring crests can yield overlapping ones, all of which are returned.
 */
export function scanRoundings(context: ScanContext, scale: PatternScale): Detection[] {
  const { close } = context
  const limits = ROUNDINGS.scales[scale]
  // At the small scale a rim lies 10 to 30 bars before its crest: half of the 20 bars that a dome
  // needs, and two thirds of the 45 it may take.
  const crestWindow = Math.floor(limits.minBars / 2)
  const reach = Math.floor((limits.maxBars * 2) / 3)
  const found: Detection[] = []
  for (let crest = crestWindow; crest < context.length - 1; crest++) {
    let lowest = Infinity
    // Walking back ends at the first close above the crest's, which guarantees that no close
    // between rim and crest is higher than the crest. Equal closes are allowed.
    for (let rim = crest - 1; rim >= Math.max(0, crest - reach) && close[rim]! <= close[crest]!; rim--) {
      if (close[rim]! >= lowest) continue
      lowest = close[rim]!
      // `lowest` has been updated already, so a low that is too near to the crest still has to be
      // undercut by the rims further back.
      if (crest - rim < crestWindow || lowestIn(close, rim - RIM_LOOKBACK, rim) < lowest) continue
      const dome = findDome(context, rim, crest, limits)
      const detection = dome && isEven(context, dome) && detectRounding(context, dome)
      if (detection) found.push(detection)
    }
  }
  return found
}

function findDome(context: ScanContext, rim: number, crest: number, limits: RoundingScale): Dome | undefined {
  const { close } = context
  const height = close[crest]! - close[rim]!
  const range = referenceRange(context, rim, crest)
  if (height < limits.minDepthATR * range || !isTallEnough(height, close[rim]!)) return undefined
  // With a crest at 110 and a rim at 100, the arc is complete at the first close at or below 102.
  const endLevel = close[crest]! - ROUNDINGS.endDepth * height
  const lastBar = Math.min(context.length - 1, rim + limits.maxBars)
  // The search also stops at a close above the crest, since the crest would no longer be the top.
  // The test after it tells the two cases apart by the price at `end`.
  const end = firstIndexIn(crest + 1, lastBar, (i) => close[i]! <= endLevel || close[i]! > close[crest]!)
  if (end === undefined || close[end]! > endLevel || end - rim < limits.minBars) return undefined
  return { rim, crest, end, height, range }
}

/** Tells whether the two sides take about as long, without a jump or a long wick. */
function isEven({ high, low, close }: ScanContext, { rim, crest, end, height }: Dome): boolean {
  const halfLevel = close[crest]! - height / 2
  // Both searches are sure to succeed: the crest itself lies above the half level, and the close
  // at `end` has fallen by at least 80% of the height.
  const risen = firstIndexIn(rim, crest, (i) => close[i]! >= halfLevel)!
  const fallen = firstIndexIn(crest, end, (i) => close[i]! <= halfLevel)!
  // Highs are checked over the whole dome, but lows just on the rise.
  const overrun = Math.max(highestIn(high, rim, end) - close[crest]!, close[rim]! - lowestIn(low, rim, crest))
  return (
    imbalance(crest - risen, fallen - crest) <= ROUNDINGS.maxUpperImbalance &&
    imbalance(crest - rim, end - crest) <= ROUNDINGS.maxImbalance &&
    overrun <= ROUNDINGS.maxOverrun * height &&
    countIn(rim + 1, end, (i) => Math.abs(close[i]! - close[i - 1]!) > ROUNDINGS.maxStep * height) === 0
  )
}

function detectRounding(context: ScanContext, { rim, crest, end, height, range }: Dome): Detection | undefined {
  const { close } = context
  const span = end - rim
  // `subarray` leaves out its second index, so the 1 is needed for the close at `end` to be the
  // point x = 1.
  const arc = fitParabola(close.subarray(rim, end + 1))
  // The range from rim to end holds `span + 1` bars. Of 30 closes, 14 must lie in the top third of
  // the height, because 13 / 30 is under 0.46.
  const crestShare = countIn(rim, end, (i) => close[i]! >= close[crest]! - ROUNDINGS.crestBand * height) / (span + 1)
  // The worst distance as a share of the permitted one, so 1 is the limit. The quality reuses it.
  const roughness = arc.residual / (ROUNDINGS.maxResidual * height)
  // The direction has to be tested along with the vertex, which would otherwise be the lowest
  // point of a bowl. Spreading the vertex limits into arguments relies on the `as const` of the
  // options, which makes them a pair.
  const fits =
    arc.opensDownwards &&
    isBetween(arc.vertex, ...ROUNDINGS.vertex) &&
    arc.rSquared >= ROUNDINGS.minFit &&
    roughness <= 1 &&
    crestShare >= ROUNDINGS.minCrestShare
  if (!fits) return undefined

  const neckline = horizontal(close[rim]!)
  // Both limits grow with the dome: one of 40 bars gets 20 bars of waiting and 40 of holding.
  const waits = { maxWait: Math.max(10, Math.floor(span / 2)), maxHold: Math.max(20, span) }
  const outcome = followNeckline(context, {
    neckline,
    invalidation: close[crest]!,
    height,
    start: end,
    range,
    ...waits,
  })
  // The index is rounded to a bar, but the price is taken at the exact x. With a span of 30, step
  // 1 lies 2.5 bars in and is drawn at the third bar after the rim.
  const arcPoint = (step: number) => {
    const x = step / ARC_SEGMENTS
    return { index: rim + Math.round(x * span), price: arc.at(x) }
  }
  const corners = [rim, crest, end].map((index) => ({ index, price: close[index]! }))
  return {
    ...outcome,
    pattern: context.isMirrored ? 'rounding_bottom' : 'rounding_top',
    direction: 'bearish',
    anchors: [rim, crest],
    pivots: withRoles(corners, ['rim', 'crest', 'rim_end']),
    lines: [
      ...Array.from({ length: ARC_SEGMENTS }, (_, i) => ({
        role: 'arc' as const,
        from: arcPoint(i),
        to: arcPoint(i + 1),
      })),
      lineAlong('neckline', neckline, rim, lastDrawnBar(outcome, context)),
    ],
    start: rim,
    end,
    detected: end,
    quality:
      0.5 * unit((arc.rSquared - ROUNDINGS.minFit) / ROUNDINGS.fitScale) +
      0.3 * unit((crestShare - ROUNDINGS.minCrestShare) / 0.3) +
      0.2 * (1 - roughness),
  }
}

/**
 * The least-squares parabola through evenly spaced prices. With u = x - 1/2, the terms 1, u and u² - mean(u²) are
 * orthogonal over such points, so each coefficient is a plain quotient and no system of equations is needed.
 */
function fitParabola(prices: Column): Parabola {
  const last = prices.length - 1
  // Sums a term over all the points, with x already shifted to u, so that u runs from -0.5 to 0.5.
  const sum = (term: (u: number, price: number) => number) =>
    prices.reduce((total, price, i) => total + term(i / last - 0.5, price), 0)
  const mean = meanIn(prices, 0, last)
  const meanSquare = sum((u) => u * u) / prices.length
  const slope = sum((u, price) => u * (price - mean)) / (meanSquare * prices.length)
  // For the prices 0, 3, 4, 3, 0 the mean is 2, `meanSquare` is 0.125 and the slope is 0. The bend
  // is -0.875 / 0.0546875 = -16, and the middle comes out at 2 + 16 * 0.125 = 4, as it should.
  const bend = sum((u, price) => (u * u - meanSquare) * (price - mean)) / sum((u) => (u * u - meanSquare) ** 2)
  const at = (x: number) => mean + slope * (x - 0.5) + bend * ((x - 0.5) ** 2 - meanSquare)
  // The vertex is where the derivative, slope + 2 * bend * (x - 0.5), is zero. The residual is the
  // largest single distance, so one stray close can fail a fit whose R-squared is good.
  return {
    at,
    opensDownwards: bend < 0,
    vertex: 0.5 - slope / (2 * bend),
    rSquared: 1 - sum((u, price) => (price - at(u + 0.5)) ** 2) / sum((_, price) => (price - mean) ** 2),
    residual: Math.max(...prices.map((price, i) => Math.abs(price - at(i / last)))),
  }
}
