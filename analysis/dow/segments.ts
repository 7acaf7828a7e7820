import type { DowLevel, DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowSwingPoint, DowTrend, DowTrendSegment } from '#packages/core/analysis/DowTheoryResult.ts'
import { swingsOn } from './swings.ts'

/** A trend ends with a lower high and a lower low (or their opposites). One of them alone is a warning. */
const CONTRARY_RUN = 2
/** Two highs and two lows are the least that can show a trend or a range. Fewer are a single move. */
const SWINGS_OF_A_PATTERN = 4
/**
 * Highs and lows must both advance by this share of the last swing to start a trend. Without it, noise alone turned
 * five of six level ranges into trends.
 */
const MIN_ADVANCE = 0.12

interface SegmentationParams {
  minBars: number
  minPriceChangePct: number
}

/** A stretch of the list of swings, with both ends included. Neighbours share the swing between them. */
interface Run {
  first: number
  last: number
  direction: DowTrend
}

export function buildSegmentationParams(params: DowTheoryParams, level: DowLevel): SegmentationParams {
  return { minBars: params[`${level}MinBars`], minPriceChangePct: params[`${level}MinChangePct`] }
}

/** Cuts the swings of one level into segments without gaps. Neighbours never have the same direction. */
export function buildSegments(swings: DowSwingPoint[], limits: SegmentationParams): DowTrendSegment[] {
  const segments: DowTrendSegment[] = []
  for (const { first, last, direction } of cutAtExtremes(swings, segmentSwingsByLabels(swings))) {
    const segment = toSegment(swings.slice(first, last + 1), direction)
    const gain = direction === 'up' ? segment.priceChangePct : -segment.priceChangePct
    if (gain < limits.minPriceChangePct || segment.durationBars < limits.minBars) segment.direction = 'choppy'

    const previous = segments.at(-1)
    const isPause = segment.direction === 'choppy' && last - first + 1 < SWINGS_OF_A_PATTERN && last < swings.length - 1
    if (!previous || (previous.direction !== segment.direction && !isPause)) segments.push(segment)
    else segments[segments.length - 1] = mergeDowSegments(previous, segment)
  }
  return segments
}

function segmentSwingsByLabels(swings: DowSwingPoint[]): Run[] {
  const runs: Run[] = []
  let first = 0
  let direction: DowTrend = 'choppy'
  let contraryCount = 0
  for (let i = 1; i < swings.length; i++) {
    if (direction === 'choppy') {
      direction = directionOf(swings.slice(first, i + 1))
      contraryCount = 0
      continue
    }
    const isHigher = swings[i]!.label.startsWith('H')
    contraryCount = isHigher === (direction === 'up') ? 0 : contraryCount + 1
    if (contraryCount < CONTRARY_RUN) continue
    runs.push({ first, last: i - contraryCount, direction })
    first = i - contraryCount
    direction = 'choppy'
  }
  const last = swings.length - 1
  if (direction === 'choppy') direction = directionOf(swings.slice(first))
  return last > first ? [...runs, { first, last, direction }] : runs
}

/** Compares prices, because the first top and the first bottom are labelled "higher" for lack of an earlier one. */
function directionOf(swings: DowSwingPoint[]): DowTrend {
  const [earlierTop, top] = swingsOn(1, swings).slice(-2)
  const [earlierBottom, bottom] = swingsOn(-1, swings).slice(-2)
  if (!top || !bottom) return 'choppy'
  const advances = [top.price - earlierTop!.price, bottom.price - earlierBottom!.price]
  const least = MIN_ADVANCE * Math.abs(top.price - bottom.price)
  if (advances.every((advance) => advance > least)) return 'up'
  return advances.every((advance) => advance < -least) ? 'down' : 'choppy'
}

/**
 * Labels reveal a trend and its end some swings late. This moves the ends of each trend to the extremes between which
 * a trader would draw it. What lies between two trends becomes a run of its own.
 */
function cutAtExtremes(swings: DowSwingPoint[], runs: Run[]): Run[] {
  const cut: Run[] = []
  let reached = 0
  const fillUpTo = (last: number) => {
    if (last <= reached) return
    const isOneMove = last - reached + 1 < SWINGS_OF_A_PATTERN && last < swings.length - 1
    const move = swings[last]!.price > swings[reached]!.price ? 'up' : 'down'
    cut.push({ first: reached, last, direction: isOneMove ? move : directionOf(swings.slice(reached, last + 1)) })
  }
  for (const run of runs) {
    if (run.direction === 'choppy') continue
    const trend = largestMove(swings, { ...run, first: reached })
    // The newest trend holds until labels end it, so it keeps the pullback after its extreme.
    if (run === runs.at(-1)) trend.last = run.last
    fillUpTo(trend.first)
    cut.push(trend)
    reached = trend.last
  }
  fillUpTo(swings.length - 1)
  return cut
}

function largestMove(swings: DowSwingPoint[], { first, last, direction }: Run): Run {
  const gain = (from: number, to: number) => (direction === 'up' ? 1 : -1) * (swings[to]!.price - swings[from]!.price)
  let best = { first, last, direction }
  let origin = first
  for (let i = first + 1; i <= last; i++) {
    if (gain(origin, i) > gain(best.first, best.last)) best = { first: origin, last: i, direction }
    if (gain(origin, i) < 0) origin = i
  }
  return best
}

function mergeDowSegments(first: DowTrendSegment, second: DowTrendSegment): DowTrendSegment {
  return toSegment([...first.swingPoints, ...second.swingPoints.slice(1)], first.direction)
}

function toSegment(swingPoints: DowSwingPoint[], direction: DowTrend): DowTrendSegment {
  const start = swingPoints[0]!
  const end = swingPoints.at(-1)!
  return {
    level: start.level,
    direction,
    startIdx: start.idx,
    endIdx: end.idx,
    startTime: start.time,
    endTime: end.time,
    startPrice: start.price,
    endPrice: end.price,
    priceChangePct: start.price === 0 ? 0 : (end.price - start.price) / Math.abs(start.price),
    durationBars: end.idx - start.idx,
    swingPoints,
  }
}
