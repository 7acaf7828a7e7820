/*
 * Tests the renko builder from closes to finished bricks: where bricks open and close under each
 * sizing mode, which of them carry wicks or are provisional, and how a huge number of them is cut
 * down.
 */
import { expect, test } from 'vitest'
import { ELEMENT_CAP } from '#chart/engine/series/derived/ElementSeries.ts'
import type { RenkoOptions } from '#chart/engine/series/seriesOptions.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { buildRenkoBricks } from './buildRenkoBricks.ts'

/**
 * With a `reach` of 0 a bar has no height, so its true range comes only from the gap to the close
 * before it.
 */
function barsOf(closes: number[], reach = 0) {
  return toBarColumns(
    closes.map((close, time) => ({ time, open: close, high: close + reach, low: close - reach, close, volume: 1 })),
  )
}

// In the averaged case the ranges are 0 and 4, which makes a box of 2. The percentage case takes
// 20 % of the new close 10, also 2, and not of the earlier 8.
test.each<[string, number[], Partial<RenkoOptions>, string[]]>([
  ['one box back draws nothing', [10, 12, 11], { mode: 'fixed' }, ['10→11', '11→12']],
  [
    'two boxes back draw one brick from the open of the last',
    [10, 12, 10],
    { mode: 'fixed' },
    ['10→11', '11→12', '11→10'],
  ],
  ['one box back is enough when asked for', [10, 11, 10], { mode: 'fixed', oneStepBack: true }, ['10→11', '11→10']],
  ['a box that divides badly is whole', [0.1, 0.3], { mode: 'fixed', fixedSize: 0.1 }, ['0.1→0.2', '0.2→0.3']],
  ['a percentage is taken of the close', [8, 10], { mode: 'percent', percentSize: 20 }, ['8→10']],
  ['the true range is averaged over the bars so far', [10, 14], {}, ['10→12', '12→14']],
  ['bars without a price are passed over', [NaN, 10, NaN, 9], { mode: 'fixed', fixedSize: -1 }, ['10→9']],
])('%s', (_name, closes, options, expected) => {
  const bricks = buildRenkoBricks(barsOf(closes), options)
  // Rounding to six places keeps binary fractions out of the comparison.
  expect(bricks.map(({ open, close }) => `${+open.toFixed(6)}→${+close.toFixed(6)}`)).toEqual(expected)
})

test("the ends of a move carry its bar's extremes, and the last bar's bricks are provisional", () => {
  const bricks = buildRenkoBricks(barsOf([10, 12, 9], 5), { mode: 'fixed' })
  // The second bar spans 7 to 17 and the third 4 to 14. Each span shows up only at the outer ends
  // of that bar's two bricks.
  expect(bricks.map(({ wickLow, wickHigh, provisional }) => [wickLow, wickHigh, provisional])).toEqual([
    [7, 11, false],
    [11, 17, false],
    [10, 14, true],
    [4, 10, true],
  ])
})

test('of billions of bricks only the newest are built', () => {
  const closes = Array.from({ length: 5000 }, (_, i) => 60_000 + (i % 2) * 100)
  const bricks = buildRenkoBricks(barsOf(closes), { mode: 'fixed', fixedSize: 0.000001 })
  expect(bricks.length).toBe(ELEMENT_CAP)
  // The last move of 100 makes about 100 million boxes, so that bar alone fills the cap.
  expect(bricks[0]!.sourceIndex).toBe(4999)
  expect(bricks.at(-1)!.close).toBeCloseTo(60_100, 5)
})
