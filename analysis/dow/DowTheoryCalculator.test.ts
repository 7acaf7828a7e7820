/*
 * Runs the whole calculator on drawn price paths and random walks, and checks what it reads from
 * them. Paths are given as levels joined by legs of equal length, and `sign` mirrors them, so one
 * case can cover a rise and a fall. Noise depends on a seed, and the trend test therefore asks for
 * a share of correct readings instead of all of them. The other tests cover reversals, the
 * analysis window and the reference index.
 */
import { expect, test } from 'vitest'
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowTheoryContext } from '#packages/core/analysis/DowTheoryResult.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DowTheoryCalculator } from './DowTheoryCalculator.ts'

const SEEDS = Array.from({ length: 50 }, (_, i) => i + 1)
/**
 * Tops at 8, 12 and 16 over bottoms at 0, 4 and 8. Tests append levels to continue or break this
 * rise.
 */
const RISE = [0, 8, 4, 12, 8, 16]

/**
 * An `analysisWindow` of 0 sets no window, so only the cap limits the bars. `params` is spread
 * last and can override it.
 */
const analyse = (bars: BarColumns, params?: Partial<DowTheoryParams>, context?: DowTheoryContext) =>
  new DowTheoryCalculator().calculate(bars, { analysisWindow: 0, ...params }, context)

/** Swings through the levels. The first swing is at bar `legBars`, and the last level is no swing yet. */
function swinging(levels: number[], { legBars = 10, seed = 1, sign = 1 } = {}): BarColumns {
  return barsAlong(
    sign * 4,
    levels.map((level): Leg => [legBars, sign * level]),
    seed,
  )
}

test.each([
  { name: 'a rise', levels: [...RISE, 12], trends: ['up'] },
  { name: 'a fall', levels: [...RISE, 12], sign: -1, trends: ['down'] },
  { name: 'a range', levels: [0, 6, 0, 6, 0, 6, 0, 6, 0, 6], trends: ['choppy'] },
  { name: 'a rise with one lower low', levels: [...RISE, 7, 20, 16, 24, 20], trends: ['up'] },
  { name: 'a rise and a fall', levels: [...RISE, 9, 13, 4, 8, -1, 3], trends: ['up', 'down'] },
])('nine of ten noisy drawings of $name are read so, in three sizes', ({ levels, sign, trends }) => {
  // Three sizes with 50 seeds each make 150 readings, of which at least 135 must match the whole
  // sequence of directions.
  const readings = [7, 12, 20].flatMap((legBars) =>
    SEEDS.map((seed) =>
      analyse(swinging(levels, { legBars, seed, sign }))
        .primarySegments.map((s) => s.direction)
        .join(),
    ),
  )
  expect(readings.filter((reading) => reading === trends.join()).length / readings.length).toBeGreaterThanOrEqual(0.9)
})

test('on random walks the segments join, differ from their neighbours and go the way they say', () => {
  for (const seed of SEEDS) {
    const segments = analyse(randomWalk(1000, seed)).primarySegments
    expect(segments.length).toBeLessThanOrEqual(1000 / 50)
    segments.forEach(({ startIdx, direction, priceChangePct }, i) => {
      // The first segment has no predecessor and is compared with itself.
      expect(startIdx).toBe(segments[i - 1]?.endIdx ?? startIdx)
      expect(direction).not.toBe(segments[i - 1]?.direction)
      if (direction !== 'choppy') expect(priceChangePct > 0 ? 'up' : 'down').toBe(direction)
    })
  }
})

test.each([
  { sign: 1, kind: 'bearish', direction: 'ascending' },
  { sign: -1, kind: 'bullish', direction: 'descending' },
])('a broken $direction line, a weak retest and a new extreme make a $kind 1-2-3', ({ sign, kind, direction }) => {
  const bars = swinging([...RISE, 9, 13, 4, 8], { sign })
  const { patterns123, trendLines } = analyse(bars)
  const line = trendLines.find((candidate) => candidate.direction === direction)!
  expect(line).toMatchObject({ isActive: false, p1: { price: (sign === 1 ? bars.low : bars.high)[line.p1.idx] } })
  expect(patterns123).toMatchObject([{ kind, status: 'confirmed', point1: line.brokenAt }])
  // The low of 4 that confirms the pattern comes at about bar 90. The first 88 bars hold the
  // retest at 13 but not that low, so the pattern is still pending.
  expect(analyse(sliceBars(bars, 0, 88)).patterns123).toMatchObject([{ kind, status: 'pending' }])
})

test('a new high that is given back at once is a 2B, and one that holds is not', () => {
  const after = (...legs: Leg[]) => analyse(barsAlong(4, [[10, 0], [10, 8], [10, 4], ...legs])).patterns2b
  // The path passes the top of 8, falls back to 6 within two bars, and then drops to -3, below the
  // earlier low of 0, which confirms the reversal.
  expect(after([5, 7], [1, 9], [2, 6], [8, -3])).toMatchObject([{ kind: 'bearish', status: 'confirmed' }])
  // Here the price keeps rising to 18, so no close returns below 8 soon after the breakout.
  expect(after([12, 18])).toEqual([])
})

test('only the window is analysed, and the result says when the cap was the limit', () => {
  const bars = randomWalk(5000)
  const windowOf = (params: Partial<DowTheoryParams>) => {
    const { swingPoints, analysisWindowClamped } = analyse(bars, params)
    // The first swing comes some bars after the window begins, so its index is rounded down to a
    // multiple of 40.
    return { from: Math.floor(swingPoints[0]!.idx / 40) * 40, analysisWindowClamped }
  }
  // `toEqual` ignores undefined properties, so this also passes only while the clamp flag is
  // absent or undefined.
  expect(windowOf({ analysisWindow: 120 })).toEqual({ from: 4880 })
  expect(windowOf({ maxAnalysisBars: NaN })).toEqual({ from: 2000, analysisWindowClamped: true })
})

test('the reference index counts only up to the last analysed bar', () => {
  const bars = swinging([...RISE, 14])
  // The index falls only after the last bar of `bars`. If those later bars were counted, its trend
  // would no longer confirm the rise.
  const crashingLater = swinging([...RISE, 14, -20, -30])
  const confirmation = (context: DowTheoryContext) => analyse(bars, {}, context).indexConfirmation
  const context = { refIndexSymbol: '000300.SH', refIndexCandles: crashingLater }
  expect(confirmation(context)).toMatchObject({ status: 'confirmed', correlationCoef: expect.closeTo(1) })
  expect(confirmation({ ...context, refIndexCandles: swinging([...RISE, 14], { sign: -1 }) })?.status).toBe('diverge')
  // The flag wins even though candles are given.
  expect(confirmation({ ...context, refIndexUnavailable: true })?.status).toBe('unavailable')
  // This index has its first bar after the last analysed one, so nothing of it is known yet.
  const begunLater = sliceBars(crashingLater, bars.length, crashingLater.length)
  expect(confirmation({ ...context, refIndexCandles: begunLater })?.status).toBe('unavailable')
})
