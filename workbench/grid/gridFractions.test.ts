/*
 * Checks that unusable stored weights fall back to equal tracks, and that a dragged divider stops
 * at its limit.
 */
import { expect, test } from 'vitest'
import { fittingWeights, moveDivider } from './gridFractions.ts'

test.each([[[0, 1]], [[NaN, 1]], [[1e300, 1]], [[1e308, 1e308]], [[1, 2, 3]], [['1', 2]], ['11']])(
  'the stored weights %j give equal tracks',
  (stored) => {
    expect(fittingWeights(stored, 2)).toEqual([1, 1])
  },
)

test('a divider leaves each neighbour a fifth of the two, and the third track alone', () => {
  expect(moveDivider([2, 3, 5], 0, 0.1)).toEqual([3, 2, 5])
  // The move of 9 is cut to 2, leaving 1 of 5.
  expect(moveDivider([2, 3, 5], 0, 0.9)).toEqual([4, 1, 5])
  expect(moveDivider([5, 2, 3], 1, -0.9)).toEqual([5, 1, 4])
})
