/*
 * Checks the profile on bars few enough to work out by hand. `barsOf` turns open, close and volume
 * into bar columns, and the cases compare the resulting rows, value area and totals with numbers
 * that follow from even spreading over a bar's range. The edge cases are ties, a single price,
 * price bounds and missing volume.
 */
import { expect, test } from 'vitest'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { computeVolumeProfile } from './computeVolumeProfile.ts'

/** Each bar runs straight from its open to its close. */
function barsOf(...rows: [open: number, close: number, volume: number][]) {
  return toBarColumns(
    rows.map(([open, close, volume], time) => ({
      time,
      open,
      close,
      volume,
      high: Math.max(open, close),
      low: Math.min(open, close),
    })),
  )
}

test('volume goes to the rows by overlap and to the sides by colour', () => {
  // The range 0 to 4 gives two rows, each 2 high. The rising bar puts 10 on each unit of price, so
  // 20 in both rows. The falling bar covers 1 to 4, also 10 per unit, and leaves 10 below and 20
  // above. The value area needs 49 of 70, so the upper row's 40 is not enough and the lower row
  // joins.
  expect(computeVolumeProfile(barsOf([0, 4, 40], [4, 1, 30]), { rowCount: 2 })).toEqual({
    levels: [
      { price: 1, volume: 30, buyVolume: 20, sellVolume: 10 },
      { price: 3, volume: 40, buyVolume: 20, sellVolume: 20 },
    ],
    poc: 3,
    vahPrice: 4,
    valPrice: 0,
    totalVolume: 70,
    maxLevelVol: 40,
  })
})

test.each([
  { name: 'one row can be the value area', bars: barsOf([0, 3, 30], [1, 2, 70]), expected: [1, 1.5, 2] },
  { name: 'of equal neighbours the lower is taken', bars: barsOf([0, 3, 60], [1, 2, 40]), expected: [0, 1.5, 2] },
  {
    name: 'rounding does not pick among equal rows',
    bars: barsOf([0.1, 0.4, 1], [0.1, 0.4, 7]),
    expected: [0.1, 0.15, 0.4],
  },
  { name: 'a single price fills the lowest row', bars: barsOf([5, 5, 1]), expected: [5, 5 + 1 / 6, 5 + 1 / 3] },
  { name: 'a one-price bar at the top counts', bars: barsOf([0, 3, 3], [3, 3, 90]), expected: [2, 2.5, 3] },
])('$name', ({ bars, expected }) => {
  // With three rows over 0 to 3, the second case holds 20, 60 and 20. The area needs 70, the
  // neighbours tie, and it grows down to 0 but not up to 3.
  const { valPrice, poc, vahPrice } = computeVolumeProfile(bars, { rowCount: 3 })
  expect([valPrice, poc, vahPrice]).toEqual(expected.map((price) => expect.closeTo(price, 9)))
})

test('two price bounds cut volume off, one does not', () => {
  const bars = barsOf([0, 4, 40], [9, 9, 5])
  // Half of the first bar lies between 1 and 3, and the bar at 9 falls outside the grid. With
  // `minPrice` alone, the bars' own low of 0 still widens the range, so nothing is lost.
  expect(computeVolumeProfile(bars, { minPrice: 1, maxPrice: 3 }).totalVolume).toBeCloseTo(20)
  expect(computeVolumeProfile(bars, { minPrice: 1 }).totalVolume).toBeCloseTo(45)
})

test.each([barsOf(), barsOf([1, 2, 0])])('without volume the profile is empty', (bars) => {
  expect(computeVolumeProfile(bars)).toMatchObject({ levels: [], poc: 0, totalVolume: 0 })
})
