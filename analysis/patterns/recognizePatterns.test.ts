/*
 * Checks the two entry points of the pattern scan: `detectPatterns` with explicit options, and
 * `recognizePatterns`, which trims the bars and filters the result by lookback. Random walks
 * supply enough findings for the rules on scales, lookback and indexes. A drawn head and shoulders
 * shows that the price level does not matter, and series without swings have to stay empty.
 */
import { expect, test } from 'vitest'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { PatternScale } from '#packages/core/analysis/patterns.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { drawStructure } from './drawStructure.testing.ts'
import { detectPatterns, InsufficientHistoryError, recognizePatterns } from './recognizePatterns.ts'

function recognize(bars: BarColumns, lookback?: number) {
  // The result is a union, so anything but `ok` is thrown here and the tests can read the findings
  // directly.
  const result = recognizePatterns(bars, { lookback })
  if (result.status !== 'ok') throw new Error(result.status)
  return result
}

/**
 * Times and volumes are kept, so identifiers made from bar times stay comparable. `change` also
 * gets the index, which lets a case alter a single bar.
 */
function mapPrices(bars: BarColumns, change: (price: number, index: number) => number): BarColumns {
  const { open, high, low, close } = bars
  return { ...bars, open: open.map(change), high: high.map(change), low: low.map(change), close: close.map(change) }
}

test.each([0, 1, 10])('%i bars are too few', (count) => {
  expect(recognizePatterns(randomWalk(count))).toEqual({ status: 'insufficient_history' })
  expect(() => detectPatterns(randomWalk(count), {})).toThrow(InsufficientHistoryError)
})

test('only listed scales are scanned, and an unknown one is refused', () => {
  const bars = randomWalk(1000)
  const scalesFound = (scales: string[]) =>
    new Set(detectPatterns(bars, { structures: true, scales: scales as PatternScale[] }).structures.map((s) => s.scale))
  expect(scalesFound(['medium'])).toEqual(new Set(['medium']))
  expect(scalesFound([])).toEqual(new Set())
  // `constructor` is a property that every plain object inherits, so looking the scale up as a key
  // would wrongly find something.
  expect(() => scalesFound(['constructor'])).toThrow('patterns: unsupported scale: constructor')
})

test('what ended before the lookback is left out, and indexes count from the first bar given', () => {
  const bars = randomWalk(1500)
  const { asOf, structures, candles } = recognize(bars, 400)
  const since = bars.time.at(-400)!
  expect(asOf).toBe(bars.time.at(-1))
  // Guards the filters below, which would pass on empty lists.
  expect(Math.min(structures.length, candles.length)).toBeGreaterThan(2)
  // A structure without `resolvedAt` is still open and counts as never ended.
  expect(structures.filter(({ resolvedAt = Infinity }) => resolvedAt < since)).toEqual([])
  expect(candles.filter((signal) => signal.bars.at(-1)! < since)).toEqual([])
  // The scan runs on trimmed bars, so its indexes must be shifted back by the trimmed length to
  // point into `bars`.
  expect(candles.map(({ endIndex }) => bars.time[endIndex])).toEqual(candles.map((signal) => signal.bars.at(-1)))
})

test.each([
  { name: 'tiny prices', change: (price: number) => price * 1e-10 },
  { name: 'huge prices', change: (price: number) => price * 1e5 },
  { name: 'prices below zero', change: (price: number) => price - 140 },
  { name: 'an empty bar before it', change: (price: number, index: number) => (index === 12 ? NaN : price) },
])('a structure is found with $name too', ({ change }) => {
  const { bars } = drawStructure('head_shoulders_top', 'large', 1)
  const ids = (series: BarColumns) => recognize(series).structures.map(({ id }) => id)
  // Without this, two empty lists would count as equal below. The empty bar, index 12, lies in the
  // lead-in of 30 bars, ahead of the outline.
  expect(ids(bars)).toContainEqual(expect.stringContaining('head_shoulders_top'))
  expect(ids(mapPrices(bars, change))).toEqual(ids(bars))
})

test.each([
  { name: 'equal prices', closes: Array<number>(200).fill(10) },
  { name: 'prices of zero', closes: Array<number>(200).fill(0) },
  { name: 'days locked at the limit', closes: Array.from({ length: 40 }, (_, i) => 1.1 ** i) },
])('$name show nothing', ({ closes }) => {
  // Where nothing moves, limits measured in ATR shrink to zero and comparisons such as 0 >= 0
  // hold, so flat prices need a test of their own.
  expect(recognize(barsOf(closes))).toMatchObject({ structures: [], candles: [] })
})
