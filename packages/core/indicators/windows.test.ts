/*
 * Checks the one-window statistics and the averaging step against small results that can be worked
 * by hand, with the cases that have no answer among them. Windows are written newest value first.
 */
import { expect, test } from 'vitest'
import {
  cciValueOf,
  lastFiniteValues,
  linregValueOf,
  mfiRatioOf,
  seededMovingAverageStep,
  varianceOf,
} from './windows.ts'

// The line through [5, 3, 1] has mean 3 and slope 2, so two bars past the newest value it stands
// at 3 + 2 × (1 + 2) = 9.
test.each([
  ['one value has no sample variance', varianceOf([5], false), NaN],
  ['the sample variance divides by one less', varianceOf([1, 3], false), 2],
  ['a flat window has no channel index', cciValueOf([10.1, 10.1, 10.1]), NaN],
  ['a line extends past the newest value', linregValueOf([5, 3, 1], 2), 9],
  ['money flow weighs rises against falls', mfiRatioOf([3, 1, 1, 2], [1, 9, 1, 9], 3), 75],
  ['money flow without a fall is 100', mfiRatioOf([1, 1], [5, 5], 1), 100],
  ['an average waits for its seed', seededMovingAverageStep(NaN, 4, undefined, 0.5), NaN],
  ['an average starts with the mean', seededMovingAverageStep(NaN, 4, [4, 2], 0.5), 3],
  ['an average rests on an empty value', seededMovingAverageStep(3, NaN, undefined, 0.5), 3],
  ['an average blends', seededMovingAverageStep(3, 5, undefined, 0.5), 4],
  ['a window passes over holes', lastFiniteValues([1, NaN, 2, 3], 3, 2, 1), [2, 1]],
  ['a window is whole or nothing', lastFiniteValues([1, NaN, 2, 3], 3, 4), undefined],
])('%s', (_name, actual, expected) => {
  // `toEqual` takes NaN as equal to NaN and compares arrays by content.
  expect(actual).toEqual(expected)
})
