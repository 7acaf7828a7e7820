import {
  dowLineValueAt,
  type DowSwingPoint,
  type DowTrendLine,
  type DowTrendSegment,
} from '#packages/core/analysis/DowTheoryResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { firstIndexIn } from '#packages/core/indicators/series/spans.ts'
import { closePoint, sideOf, swingsOn, toPoint, type SwingSide } from './swings.ts'

const LINES_PER_DIRECTION = 2

export interface TrendLines {
  /** The newest of each direction. */
  lines: DowTrendLine[]
  /** All that hold, or broke at most `maxBrokenAge` bars ago. */
  allLines: DowTrendLine[]
}

export function buildDowTrendLines(
  bars: BarColumns,
  swings: DowSwingPoint[],
  segments: DowTrendSegment[],
  maxBrokenAge: number,
): TrendLines {
  const ofSegments = segments.flatMap((segment) => {
    if (segment.direction === 'choppy') return []
    return (segment.direction === 'up' ? buildAscendingTrendLine : buildDescendingTrendLine)(bars, segment) ?? []
  })
  const allLines = (ofSegments.length > 0 ? ofSegments : linesOfLastSwings(bars, swings))
    .map((line) => detectTrendLineBreak(bars, line))
    .filter(({ brokenAt }) => !brokenAt || bars.length - 1 - brokenAt.idx <= maxBrokenAge)
  const lines = ['ascending', 'descending'].flatMap((direction) =>
    allLines.filter((line) => line.direction === direction).slice(-LINES_PER_DIRECTION),
  )
  return { lines, allLines }
}

const buildAscendingTrendLine = (bars: BarColumns, segment: DowTrendSegment) => buildTrendLine(bars, segment, -1)
const buildDescendingTrendLine = (bars: BarColumns, segment: DowTrendSegment) => buildTrendLine(bars, segment, 1)

/** The line rests on the swings of `side`: from the most extreme one to the last before the trend's own extreme. */
function buildTrendLine(bars: BarColumns, { swingPoints }: DowTrendSegment, side: SwingSide) {
  const rests = swingsOn(side, swingPoints)
  const opposites = swingsOn(-side, swingPoints)
  if (rests.length < 2 || opposites.length === 0) return undefined
  const peak = mostExtreme(opposites)
  const before = rests.filter(({ idx }) => idx < peak.idx)
  if (before.length < 2) return fitTrendLine(bars, rests[0]!, rests.at(-1)!)
  const origin = mostExtreme(before)
  return fitTrendLine(bars, origin === before.at(-1) ? before[0]! : origin, before.at(-1)!)
}

/** Without a trend to follow, the last two lows give a line if they rise, and the last two highs if they fall. */
function linesOfLastSwings(bars: BarColumns, swings: DowSwingPoint[]): DowTrendLine[] {
  return [-1, 1].flatMap((side) => {
    const [from, to] = swingsOn(side, swings).slice(-2)
    return (to && fitTrendLine(bars, from!, to)) ?? []
  })
}

/** Returns nothing when a close between the two swings is beyond the line, or when it slopes against its trend. */
function fitTrendLine(bars: BarColumns, from: DowSwingPoint, to: DowSwingPoint): DowTrendLine | undefined {
  if (from.idx >= to.idx || sideOf(from) * (to.price - from.price) >= 0) return undefined
  const line: DowTrendLine = {
    level: from.level,
    direction: sideOf(from) === -1 ? 'ascending' : 'descending',
    p1: toPoint(from),
    p2: toPoint(to),
    extendToIdx: bars.length - 1,
    isActive: true,
  }
  return firstCloseBeyond(bars, line, from.idx + 1, to.idx - 1) === undefined ? line : undefined
}

function detectTrendLineBreak(bars: BarColumns, line: DowTrendLine): DowTrendLine {
  const index = firstCloseBeyond(bars, line, line.p2.idx + 1, bars.length - 1)
  return index === undefined
    ? line
    : { ...line, isActive: false, extendToIdx: index, brokenAt: closePoint(bars, index) }
}

function firstCloseBeyond({ close }: BarColumns, line: DowTrendLine, first: number, last: number) {
  const side = line.direction === 'ascending' ? -1 : 1
  return firstIndexIn(first, last, (i) => side * (close[i]! - dowLineValueAt(line, i)) > 0)
}

function mostExtreme(swings: DowSwingPoint[]): DowSwingPoint {
  return swings.reduce((best, swing) => (sideOf(swing) * (swing.price - best.price) > 0 ? swing : best))
}
