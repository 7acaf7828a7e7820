/*
 * Checks the structure scan from end to end, by running it on drawn patterns, random walks and
 * price paths with a known ending. The helpers at the top build a context, scan it with competing
 * scales and narrow the result to one pattern or to a prefix of the bars. The tests then cover
 * recall and uniqueness, noise, independence from later bars, the basic catalogue, the mirror for
 * bottoms, and the state that each path leads to.
 */
import { describe, expect, test } from 'vitest'
import { barsAlong } from '#analysis/barsAlong.testing.ts'
import { drawStructure, SIZES } from '#analysis/patterns/drawStructure.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { PatternStructure } from '#packages/core/analysis/patterns.ts'
import { PATTERN_NAME_KEYS, type PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { findStructures } from './findStructures.ts'
import { createScanContext } from './ScanContext.ts'

const PATTERNS = Object.keys(PATTERN_NAME_KEYS) as PatternId[]
const SEEDS = Array.from({ length: 40 }, (_, i) => i + 1)

const scan = (bars: BarColumns, { isExtended = true } = {}) =>
  findStructures(createScanContext(bars, isExtended), 'auto')
const scanFor = (pattern: PatternId, bars: BarColumns) => scan(bars).filter((found) => found.pattern === pattern)
/**
 * The bar at `time` is included, because the end passed to the slice is one past its index.
 */
const upTo = (bars: BarColumns, time: number) => sliceBars(bars, 0, bars.time.indexOf(time) + 1)

test.each(PATTERNS)('nine of ten noisy drawings of a %s are found, once, at their corners', (pattern) => {
  // Three sizes with 40 seeds each give 120 drawings for a pattern, so at least 108 must pass.
  const verdicts = (['small', 'medium', 'large'] as const).flatMap((size) =>
    SEEDS.map((seed) => {
      const { bars, corners } = drawStructure(pattern, size, seed)
      // The tolerance grows with the drawing: twice the `length` of its size, counted in days.
      const isAtCorner = (t: number) =>
        corners.some((corner) => Math.abs(corner - t) <= 2 * SIZES[size].length * DAY_MS)
      // Only findings of the drawn pattern count here. A second one fails the drawing, but other
      // patterns may appear beside it.
      const [found, second] = scanFor(pattern, bars)
      // A drawing without corners gets an empty list, which passes the check below, so only its
      // presence and uniqueness are judged. The base is left out of the comparison with the
      // corners.
      const pivots = corners.length > 0 ? found?.pivots.filter(({ role }) => role !== 'base') : []
      return found && !second && pivots?.every(({ t }) => isAtCorner(t))
    }),
  )
  expect(verdicts.filter(Boolean).length / verdicts.length).toBeGreaterThanOrEqual(0.9)
})

test('random walks show at most one structure in 50 bars', () => {
  const counts = SEEDS.slice(0, 20).map((seed) => scan(randomWalk(2200, seed)).length)
  // The limit is 20 × 2200 / 50 = 880 structures for all walks together. A single walk may exceed
  // its share of 44.
  expect(counts.reduce((sum, count) => sum + count)).toBeLessThanOrEqual((20 * 2200) / 50)
})

test('a scan that ends at a structure’s detection already reports it, with the same pivots', () => {
  const series = [
    randomWalk(1500, 1),
    randomWalk(1500, 2),
    ...PATTERNS.map((id) => drawStructure(id, 'medium', 1).bars),
  ]
  for (const bars of series) {
    for (const { id, pivots, detectedAt } of scan(bars)) {
      // The shortened series ends on the detection bar itself. State and levels are not compared,
      // because later bars may still change them.
      expect(scan(upTo(bars, detectedAt))).toContainEqual(expect.objectContaining({ id, pivots, detectedAt }))
    }
  }
})

test('the basic catalogue has no boxes, roundings, spikes or channels', () => {
  // Each pattern is sought in its own drawing, so the equality below works both ways: the extended
  // patterns must be absent and all others must still be found.
  const missing = PATTERNS.filter((pattern) =>
    scan(drawStructure(pattern, 'medium', 2).bars, { isExtended: false }).every((found) => found.pattern !== pattern),
  )
  expect(missing).toEqual(PATTERNS.filter((pattern) => /box|rounding|spike|channel/.test(pattern)))
})

test('a bottom comes back from the mirror in real prices and with its own roles', () => {
  const { bars } = drawStructure('double_bottom', 'medium', 1)
  const [{ direction, pivots, levels, lines }] = scanFor('double_bottom', bars) as [PatternStructure]
  const [, first, neck, second] = pivots.map(({ p }) => p) as [number, number, number, number]
  expect(pivots.map(({ role }) => role)).toEqual(['base', 'bottom1', 'neck', 'bottom2'])
  // The first bottom must equal the real low at its time. A price that was still negated would
  // fail here.
  expect({ direction, first, line: lines[0]!.to.p }).toEqual({
    direction: 'bullish',
    first: bars.low[bars.time.indexOf(pivots[1]!.t)],
    line: neck,
  })
  // The target lies one height above the neck, measured from the mean of the bottoms. With a neck
  // of 10 and bottoms of 4 and 6, the height is 5 and the target 15.
  expect(levels).toEqual({
    breakout: neck,
    target: expect.closeTo(2 * neck - (first + second) / 2),
    invalidation: Math.min(first, second),
  })
})

describe('what becomes of a structure', () => {
  // oxfmt-ignore
  const BEGINNINGS = {
    double_top: [[20, 12], [9, 7], [9, 12], [6, 8.5]],
    ascending_triangle: [[20, 13], [9, 5], [9, 13], [9, 7.5], [9, 13], [9, 10], [5, 12.5]],
    bull_flag: [[9, 12], [7, 10.5]],
    box: [[8, 9], [26, 9]],
  } as const

  // oxfmt-ignore
  test.each([
    { pattern: 'double_top', next: [], state: 'forming', direction: 'bearish', brokeOut: false },
    { pattern: 'double_top', next: [[4, 5]], state: 'confirmed', direction: 'bearish', brokeOut: true },
    { pattern: 'double_top', next: [[12, 0]], state: 'target_hit', direction: 'bearish', brokeOut: true },
    { pattern: 'double_top', next: [[8, 15]], state: 'invalidated', direction: 'bearish', brokeOut: false },
    { pattern: 'double_top', next: [[4, 5], [14, 15]], state: 'invalidated', direction: 'bearish', brokeOut: true },
    { pattern: 'double_top', next: [[20, 8.5]], state: 'expired', direction: 'bearish', brokeOut: false },
    { pattern: 'ascending_triangle', next: [[16, 28]], state: 'target_hit', direction: 'bullish', brokeOut: true },
    { pattern: 'ascending_triangle', next: [[2, 7]], state: 'invalidated', direction: 'bullish', brokeOut: false },
    { pattern: 'bull_flag', next: [], state: 'forming', direction: 'bullish', brokeOut: false },
    { pattern: 'bull_flag', next: [[10, 26]], state: 'target_hit', direction: 'bullish', brokeOut: true },
    { pattern: 'bull_flag', next: [[3, 5]], state: 'invalidated', direction: 'bullish', brokeOut: false },
    { pattern: 'box', next: [], state: 'forming', direction: 'neutral', brokeOut: false },
    { pattern: 'box', next: [[5, 3]], state: 'target_hit', direction: 'bearish', brokeOut: true },
  ] as const)('$pattern, then $next: $state', ({ pattern, next, ...expected }) => {
    // Every path has the same lead-in, then the pattern's beginning, then the case's own
    // continuation.
    const found = scanFor(pattern, barsAlong(5, [[30, 0], ...BEGINNINGS[pattern], ...next]))
    // `brokeOut` separates structures that failed while waiting from those that failed after a
    // breakout, which end in the same state.
    const outcomes = found.map(({ state, direction, confirmedAt }) => ({ state, direction, brokeOut: !!confirmedAt }))
    // The list must hold exactly one outcome, so a second structure of the same pattern fails the
    // case.
    expect(outcomes).toEqual([expected])
  })
})
