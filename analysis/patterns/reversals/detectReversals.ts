// Double, triple and head-and-shoulders tops, read off the last pivots of a sequence that ends with a high.
import { lastDrawnBar, lineAlong, withRoles, type Detection } from '#analysis/patterns/scan/Detection.ts'
import {
  deepestPullback,
  fitLine,
  horizontal,
  imbalance,
  isBetween,
  unit,
  valueAt,
  type Line,
} from '#analysis/patterns/scan/geometry.ts'
import { followNeckline } from '#analysis/patterns/scan/lifecycle.ts'
import { SCAN } from '#analysis/patterns/scan/options.ts'
import { arePivotsSound, type Pivot } from '#analysis/patterns/scan/pivots.ts'
import { isTallEnough, referenceRange, type ScanContext } from '#analysis/patterns/scan/ScanContext.ts'
import type { PatternScale } from '#packages/core/analysis/patterns.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { firstIndexIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { REVERSALS } from './options.ts'

/**
 * Lows and highs take turns, from the base, a low, to the last top. The casts to these tuples hold
 * because `detectKind` cuts as many pivots as the kind has roles.
 */
type FourPivots = [Pivot, Pivot, Pivot, Pivot]
type SixPivots = [...FourPivots, Pivot, Pivot]

/** The last pivots of a sequence, beginning with the base. */
interface Candidate {
  pivots: Pivot[]
  /** Bars from the first top to the last. */
  span: number
  /**
   * The reference range from the base to the last top, the unit for minimum heights and
   * tolerances.
   */
  range: number
  scale: PatternScale
}

/** Pivots that have the proportions of a top, with what the shared tests and the lifecycle need to know. */
interface Shape {
  neckline: Line
  necklineStart: number
  height: number
  /**
   * The highest top for double and triple tops, but the right shoulder for a head and shoulders.
   */
  invalidation: number
  /** The move that must precede the shape, in multiples of its height. */
  priorTrend: number
  /**
   * How far price must fall below the last top before the shape is reported, as a price
   * difference.
   */
  detectionDistance: number
  /**
   * Bars after the last top. It limits the search for the detection, and is handed to
   * `followNeckline` as well.
   */
  maxWait: number
  maxHold: number
  quality: number
}

/**
 * One family of tops. The number of `roles` sets how many pivots are taken from the end of the
 * sequence, and `shapeOf` judges their proportions.
 */
interface Kind {
  top: PatternId
  bottom: PatternId
  roles: string[]
  maxSpan: number
  shapeOf(candidate: Candidate): Shape | undefined
}

/**
 * 150 bars, for the shapes with three tops.
 */
const WIDE_SPAN = Math.floor(1.5 * REVERSALS.maxSpan)

const KINDS: Kind[] = [
  {
    top: 'double_top',
    bottom: 'double_bottom',
    roles: ['base', 'top1', 'neck', 'top2'],
    maxSpan: REVERSALS.maxSpan,
    shapeOf: doubleTop,
  },
  {
    top: 'triple_top',
    bottom: 'triple_bottom',
    roles: ['base', 'top1', 'neck1', 'top2', 'neck2', 'top3'],
    maxSpan: WIDE_SPAN,
    shapeOf: tripleTop,
  },
  {
    top: 'head_shoulders_top',
    bottom: 'head_shoulders_bottom',
    roles: ['base', 'left_shoulder', 'neck1', 'head', 'neck2', 'right_shoulder'],
    maxSpan: WIDE_SPAN,
    shapeOf: headAndShoulders,
  },
]

/** `threshold` is the one with which the pivots were found. */
export function detectReversals(context: ScanContext, sequence: Pivot[], scale: PatternScale, threshold: number) {
  // The kinds are tested independently, so one sequence can give several detections. A kind that
  // does not fit adds nothing.
  return KINDS.flatMap((kind) => detectKind(context, kind, sequence, scale, threshold) ?? [])
}

/**
 * Tests the newest pivots against one kind, from proportions through the move before them to the
 * bars after them, and gives up at the first failure. Everything is phrased for tops. Bottoms pass
 * through the same code in a mirrored context.
 */
function detectKind(
  context: ScanContext,
  kind: Kind,
  sequence: Pivot[],
  scale: PatternScale,
  threshold: number,
): Detection | undefined {
  if (sequence.length < kind.roles.length) return undefined
  const pivots = sequence.slice(-kind.roles.length)
  // The base shows only where the move came from. Span, legs and soundness are judged from the
  // first top on.
  const defining = pivots.slice(1)
  const first = defining[0]!
  const last = defining.at(-1)!
  const span = last.index - first.index
  if (!isBetween(span, REVERSALS.minSpan[scale], kind.maxSpan)) return undefined
  const range = referenceRange(context, pivots[0]!.index, last.index)
  const shape = kind.shapeOf({ pivots, span, range, scale })
  // The neckline may slope, so its price is taken midway between the first and the last top.
  if (!shape || !isTallEnough(shape.height, valueAt(shape.neckline, first.index + span / 2))) return undefined

  // A span of 10 bars still looks back 15, while a span of 40 looks back 40.
  const trendStart = first.index - Math.max(span, REVERSALS.minPriorTrendBars)
  // With a height of 4 and a `priorTrend` of 1.1, price must have risen at least 4.4 from the
  // lowest low in that stretch to the first top.
  if (first.price - lowestIn(context.low, trendStart, first.index) < shape.priorTrend * shape.height) return undefined
  const isPlainLeg = (from: Pivot, to: Pivot) =>
    to.index - from.index >= REVERSALS.minLegBars &&
    deepestPullback(context.close, from, to) <= REVERSALS.maxLegPullback * shape.height
  // Dropping the first element pairs each pivot with the one before it: `defining[i]` is where the
  // leg to `to` begins.
  if (!defining.slice(1).every((to, i) => isPlainLeg(defining[i]!, to))) return undefined

  // The larger distance counts, so in volatile bars a small shape waits for a fall in proportion
  // to the threshold that found its pivots.
  const distance = Math.max(shape.detectionDistance, SCAN.provisionalFraction * threshold * context.atr[last.index]!)
  const lastWatched = Math.min(context.length - 1, last.index + 1 + shape.maxWait)
  // The first bar whose low is far enough below the last top becomes `detected`. If none comes
  // within `maxWait`, or the bars end earlier, there is no detection.
  const detected = firstIndexIn(last.provisionalAt, lastWatched, (i) => last.price - context.low[i]! >= distance)
  if (detected === undefined || !arePivotsSound(context, defining, shape.height, detected)) return undefined

  // Following starts right after the last top, not at `detected`, so bars between the two count as
  // well.
  const outcome = followNeckline(context, { ...shape, start: last.index + 1, range })
  // Direction, prices and roles are still those of a top. `mirrorDetection` turns them round but
  // keeps `pattern`, which is why the name of the bottom has to be chosen here.
  return {
    ...outcome,
    pattern: context.isMirrored ? kind.bottom : kind.top,
    direction: 'bearish',
    anchors: [first.index],
    pivots: withRoles(pivots, kind.roles),
    lines: [lineAlong('neckline', shape.neckline, shape.necklineStart, lastDrawnBar(outcome, context))],
    start: first.index,
    end: last.index,
    detected,
    quality: shape.quality,
  }
}

/**
 * The lower top gives the strict height for the limits, the mean of both tops the height that is
 * reported. Tops at 9 and 9.5 over a neck at 5 give 4 and 4.25. With a range of 1 the tops may
 * differ by min(0.8, 1.1) = 0.8, so their 0.5 passes.
 */
function doubleTop({ pivots, span, range, scale }: Candidate): Shape | undefined {
  const [base, top1, neck, top2] = pivots as FourPivots
  const height = Math.min(top1.price, top2.price) - neck.price
  const meanHeight = (top1.price + top2.price) / 2 - neck.price
  // A height from 2 up to 2.5 ranges is still accepted, but the rise from the base must then be 2
  // heights instead of 1.3, and the prior trend 1.8 instead of 1.1.
  const depth = height < REVERSALS.minHeight * range ? 'shallow' : 'normal'
  const difference = Math.abs(top1.price - top2.price)
  const tolerance = Math.min(REVERSALS.topEquality * height, REVERSALS.topEqualityAtr * range)
  const priorMove = (top1.price - base.price) / meanHeight
  const legRatio = imbalance(neck.index - top1.index, top2.index - neck.index)
  const fits =
    height >= REVERSALS.shallowFloor * range &&
    difference <= tolerance &&
    priorMove >= REVERSALS.priorMove[depth] &&
    base.price < neck.price &&
    legRatio <= REVERSALS.maxLegImbalance
  if (!fits) return undefined
  return {
    neckline: horizontal(neck.price),
    necklineStart: top1.index,
    height: meanHeight,
    invalidation: Math.max(top1.price, top2.price),
    priorTrend: REVERSALS.priorTrend[depth],
    detectionDistance: REVERSALS.detectionDistance[scale] * height,
    maxWait: Math.max(10, span),
    maxHold: Math.max(20, 2 * span),
    quality: 0.45 * (1 - difference / tolerance) + 0.3 * scoreMove(priorMove) + 0.25 * (1 - unit((legRatio - 1) / 2.5)),
  }
}

/**
 * The strict height runs from the lowest top to the higher neck, while the neckline lies at the
 * lower one, so price must leave the whole shape to break it. Tops at 9, 9.2 and 9.1 over necks at
 * 5 and 5.4 give a strict height of 3.6 and a mean height of 4.1.
 */
function tripleTop({ pivots, span, range }: Candidate): Shape | undefined {
  const [base, top1, neck1, top2, neck2, top3] = pivots as SixPivots
  const tops = [top1.price, top2.price, top3.price]
  const lowerNeck = Math.min(neck1.price, neck2.price)
  const height = Math.min(...tops) - Math.max(neck1.price, neck2.price)
  const meanHeight = (top1.price + top2.price + top3.price) / 3 - lowerNeck
  const spread = Math.max(...tops) - Math.min(...tops)
  const tolerance = Math.min(1.3 * REVERSALS.topEquality * height, 1.2 * REVERSALS.topEqualityAtr * range)
  const priorMove = (top1.price - base.price) / meanHeight
  const fits =
    height >= REVERSALS.minHeight * range &&
    spread <= tolerance &&
    Math.abs(neck1.price - neck2.price) <= 0.25 * height &&
    priorMove >= REVERSALS.priorMove.normal &&
    base.price < lowerNeck &&
    imbalance(top2.index - top1.index, top3.index - top2.index) <= 3
  if (!fits) return undefined
  return {
    neckline: horizontal(lowerNeck),
    necklineStart: top1.index,
    height: meanHeight,
    invalidation: Math.max(...tops),
    priorTrend: REVERSALS.priorTrend.normal,
    detectionDistance: REVERSALS.wideDetectionDistance * height,
    maxWait: Math.max(10, Math.floor(span / 2)),
    maxHold: Math.max(20, span),
    quality: 0.5 * (1 - spread / tolerance) + 0.3 * scoreMove(priorMove) + 0.2,
  }
}

/**
 * Heights are measured from the sloping neckline at each pivot's own bar. With necks at 6,
 * shoulders at 9 and a head at 11.5, the height is 5.5, both shoulders are 3 and the prominence is
 * 2.5. The shoulders pass, as they need 0.4 * 5.5 = 2.2.
 */
function headAndShoulders({ pivots, span, range }: Candidate): Shape | undefined {
  const [base, left, neck1, head, neck2, right] = pivots as SixPivots
  const neckline = fitLine([neck1, neck2])
  const heightOf = ({ index, price }: Pivot) => price - valueAt(neckline, index)
  const height = heightOf(head)
  const shoulders = [heightOf(left), heightOf(right)] as const
  const prominence = head.price - Math.max(left.price, right.price)
  // Both are shares of what is allowed.
  const shoulderGap = Math.abs(shoulders[0] - shoulders[1]) / (0.3 * Math.max(...shoulders))
  // With a height of 5 the necks may differ by 1, so a difference of 0.5 gives 0.5.
  const neckGap = Math.abs(neck1.price - neck2.price) / (0.2 * height)
  const durationRatio = imbalance(head.index - left.index, right.index - head.index)
  const fits =
    height >= 3 * range &&
    Math.min(...shoulders) >= 0.4 * height &&
    prominence >= Math.max(0.2 * height, 0.6 * range) &&
    shoulderGap <= 1 &&
    neckGap <= 1 &&
    durationRatio <= 2 &&
    Math.abs(left.price - right.price) <= REVERSALS.maxShoulderGap * range &&
    base.price <= Math.min(neck1.price, neck2.price) - 0.3 * height
  if (!fits) return undefined
  // The limits above keep each term from going negative. At a duration ratio of 1 and no gaps the
  // sum is 0.8, and the prominence adds up to 0.2, in full once it reaches half the height.
  const symmetry = 0.35 * (1 - shoulderGap) + 0.25 * (2 - durationRatio) + 0.2 * (1 - neckGap)
  return {
    neckline,
    necklineStart: neck1.index,
    height,
    invalidation: right.price,
    priorTrend: 0.8 * REVERSALS.priorTrend.normal,
    detectionDistance: REVERSALS.wideDetectionDistance * shoulders[1],
    maxWait: Math.max(10, right.index - head.index),
    maxHold: Math.max(20, span),
    quality: symmetry + 0.2 * unit(prominence / (0.5 * height)),
  }
}

/**
 * A move at the normal minimum of 1.3 heights scores 0.3, one of 2.2 scores 0.8, and 1 is reached
 * at 2.56.
 */
function scoreMove(priorMove: number): number {
  return unit((priorMove - REVERSALS.priorMove.normal) / 1.8 + 0.3)
}
