/*
 * Runs the smoothing functions on short columns worked out by hand, through one shared table test.
 */
import { expect, test } from 'vitest'
import { emaSeededWithSma, emaSeededWithSmaStrict, rmaSeededWithSmaStrict, rsiSeries } from './smoothing.ts'

const _ = NaN

// In the gap case the seed at bar 2 is (2 + 4) / 2 = 3. The hole leaves that average untouched, so
// bar 4 gives 3 + (7 − 3) / 2 = 5.
test.each([
  {
    name: 'an average starts with the mean',
    smooth: emaSeededWithSma,
    values: [_, 2, 4, 6],
    period: 2,
    expected: [_, _, 3, 5],
  },
  {
    name: 'a short series gets early values',
    smooth: emaSeededWithSma,
    values: [4, _, 10],
    period: 5,
    expected: [4, _, 6],
  },
  {
    name: 'the strict average never does',
    smooth: emaSeededWithSmaStrict,
    values: [4, _, 10],
    period: 5,
    expected: [_, _, _],
  },
  { name: 'nor without a period', smooth: emaSeededWithSmaStrict, values: [4], period: 0, expected: [_] },
  {
    name: 'an average goes on across a gap',
    smooth: rmaSeededWithSmaStrict,
    values: [2, _, 4, _, 7],
    period: 2,
    expected: [_, _, 3, _, 5],
  },
  {
    name: 'the RSI is 50 at rest and 100 without losses',
    smooth: rsiSeries,
    values: [1, 1, 1, 2],
    period: 2,
    expected: [_, _, 50, 100],
  },
])('$name', ({ smooth, values, period, expected }) => {
  // `toEqual` treats NaN as equal to NaN, so `_` marks the entries that must be empty.
  expect([...smooth(Float64Array.from(values), period)]).toEqual(expected)
})
