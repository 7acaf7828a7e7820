/*
 * Checks the whole smart-money calculation on small series whose breaks, gaps and equal highs can
 * be worked out by hand, and on random walks for the rules that must hold on any data. Every test
 * goes through `analyse`, which sets short pivot lengths so that a few dozen bars are enough.
 */
import { expect, test } from 'vitest'
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { SmcCalculator } from './SmcCalculator.ts'

const analyse = (bars: BarColumns, params?: Partial<SmcParams>) =>
  new SmcCalculator().calculate(bars, { swingLength: 5, internalLength: 5, ...params })
/**
 * Each level is the end of a leg of ten bars, longer than the five that confirm a pivot.
 */
const swinging = (...levels: number[]) =>
  barsAlong(
    0,
    levels.map((level): Leg => [10, level]),
  )

// The rise to 12 breaks the high at 8, and the rise to 16 the one at 12. The fall to 5 breaks the
// low at 8 against the trend, and the fall to 0 the low at 5. Both levels have the same pivots
// here, so the internal one stays silent.
test('a break with the trend continues it, one against it changes its character, and each is reported once', () => {
  const { structures, trend, strongHigh, weakHigh } = analyse(swinging(8, 4, 12, 8, 16, 5, 10, 0))
  expect(structures.map(({ type, bias }) => `${type} ${bias}`)).toEqual(['BOS 1', 'BOS 1', 'CHoCH -1', 'BOS -1'])
  expect({ trend, weakHigh, strong: strongHigh?.price }).toEqual({
    trend: -1,
    weakHigh: null,
    strong: expect.closeTo(70.5, 0),
  })
})

test('a break leaves an order block at the low from which it set out, until price closes through it', () => {
  const bars = swinging(8, 4, 12, 1)
  const bullishBlocks = (count: number) =>
    analyse(sliceBars(bars, 0, count)).orderBlocks.filter(({ bias }) => bias === 1)
  expect(bullishBlocks(31)).toMatchObject([{ low: Math.min(...bars.low.subarray(10, 30)), structureType: 'BOS' }])
  expect(bullishBlocks(41)).toEqual([])
})

// The flat bars end at a high of 10 and the bar two later has its low at 12, which leaves the gap.
// Touch closes it once a low reaches 12, fill only once a low reaches 10.
test.each([
  { mode: 'touch', dip: 12.5, gaps: 1 },
  { mode: 'touch', dip: 11, gaps: 0 },
  { mode: 'fill', dip: 11, gaps: 1 },
  { mode: 'fill', dip: 10, gaps: 0 },
] as const)('in the mode $mode, a dip to $dip leaves $gaps gaps between 10 and 12', ({ mode, dip, gaps }) => {
  const rows = [...Array<number>(15).fill(10), { low: 10, high: 13, close: 13 }, { low: 12, high: 13, close: 13 }]
  const { fairValueGaps } = analyse(barsOf([...rows, { low: dip, high: 13, close: 13 }]), { fvgMitigationMode: mode })
  expect(fairValueGaps).toMatchObject(Array(gaps).fill({ bias: 1, bottom: 10, top: 12 }))
})

// The peaks at bars 5 and 15 differ by 0.05, then by 0.3, while price moves by about 1 from bar to
// bar.
test('two highs are equal within a share of the ATR', () => {
  const withPeaks = (second: number) => barsOf([4, 6, 7, 8, 9, 10, 9, 8, 7, 6, 5, 6, 7, 8, 9, second, 9, 8, 7, 6])
  expect(analyse(withPeaks(10.05)).equalHLs).toMatchObject([{ type: 'EQH', startIndex: 5, endIndex: 15 }])
  expect(analyse(withPeaks(10.3)).equalHLs).toEqual([])
})

test('later bars never change the breaks that were already reported', () => {
  const bars = randomWalk(1000)
  const structuresOf = (count: number) => analyse(sliceBars(bars, 0, count), { swingLength: 20 }).structures
  // Without enough breaks, the comparison below could pass on two empty lists.
  expect(structuresOf(600).length).toBeGreaterThan(10)
  expect(structuresOf(1000).filter(({ endIndex }) => endIndex < 600)).toEqual(structuresOf(600))
})

test('one bad bar empties the result', () => {
  const bars = randomWalk(300)
  bars.high[150] = NaN
  // A walk of no bars is too short to analyse, so it gives the empty result to compare with.
  expect(analyse(bars)).toEqual(analyse(randomWalk(0)))
})
