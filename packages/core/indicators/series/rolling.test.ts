/*
 * Checks the rolling statistics against a plain recomputation of each window, on one shared price
 * column with an outlier and a hole. Each table row pairs a rolling function with its per-window
 * counterpart, and the shared test runs that pair for several periods. Small columns worked out by
 * hand then cover ties, empty entries, zero and fractional periods, and windows that are not yet
 * full.
 */
import { describe, expect, test } from 'vitest'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import {
  cciValueOf,
  linearWeightedMeanOf,
  linregValueOf,
  meanOf,
  varianceOf,
} from '#packages/core/indicators/windows.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { windowExtreme, windowExtremeIndex } from './extremes.ts'
import { cciSeries, trailingStdDev } from './rescanning.ts'
import {
  linregEndSeries,
  rollingMoments,
  rollingSum,
  smaFiniteWindow,
  smaFullWindow,
  stdDevFullWindow,
  trailingMean,
  weightedMeanSeries,
} from './rolling.ts'

const _ = NaN
const column = (...values: number[]) => Float64Array.from(values)

const LEVEL = 100_000
const random = seededRandom(3)
/** A coin that moves by cents, with a wild print and a hole that must leave no trace. */
const COIN = Float64Array.from({ length: 400 }, () => LEVEL + Math.round(random() * 9) / 100)
// With period 20 the windows that end at bars 50 to 69 hold this print. From bar 70 on the strict
// tolerance applies again, so a residue left in a running sum would fail.
COIN[50] = 1e12
COIN[120] = NaN

/** `afresh` gets each window newest first and less `LEVEL`, so that it keeps the cents itself. */
describe.each<[string, (values: Column, period: number) => Column, (window: number[]) => number]>([
  ['sum', rollingSum, (window) => (LEVEL + meanOf(window)) * window.length],
  ['mean', smaFullWindow, (window) => LEVEL + meanOf(window)],
  ['weighted mean', weightedMeanSeries, (window) => LEVEL + linearWeightedMeanOf(window)],
  ['regression', linregEndSeries, (window) => LEVEL + linregValueOf(window, 0)],
  ['deviation', stdDevFullWindow, (window) => Math.sqrt(varianceOf(window, true))],
  ['distance', (values, period) => rollingMoments(values, period).distance, (window) => window[0]! - meanOf(window)],
  ['channel index', cciSeries, cciValueOf],
])('the rolling %s', (_name, rolling, afresh) => {
  // Period 401 exceeds the 400 entries, so every result must be empty.
  test.each([1, 2, 7, 20, 401])('of period %i equals each window computed afresh', (period) => {
    const wrongAt = [...rolling(COIN, period).entries()].filter(([i, actual]) => {
      if (i < period - 1) return !Number.isNaN(actual)
      // Spreading copies the view first, so reversing does not reorder `COIN`.
      const window = [...COIN.subarray(i - period + 1, i + 1)].reverse()
      const expected = afresh(window.map((value) => value - LEVEL))
      // Beside the wild print, only its own scale can be asked for.
      const tolerance = 1e-9 * Math.abs(expected) + (window.includes(1e12) ? 1e-3 : 1e-12)
      // Negating `<=` makes an unexpected NaN count as wrong, which a plain `>` would let through.
      return Number.isNaN(expected) ? !Number.isNaN(actual) : !(Math.abs(actual - expected) <= tolerance)
    })
    expect(wrongAt).toEqual([])
  })
})

// At bar 4 the window is a 3 and two holes, so the index is 2; at bar 5 all three are holes, and
// the result is empty.
test('extremes pass over empty entries, and the earliest of equal ones counts', () => {
  const values = column(3, 1, 3, _, _, _, 2)
  expect(windowExtreme(values, 3, 'high')).toEqual(column(_, _, 3, 3, 3, _, 2))
  expect(windowExtreme(values, 3, 'low')).toEqual(column(_, _, 1, 1, 3, _, 2))
  expect(windowExtremeIndex(values, 3, 'high')).toEqual(column(_, _, 0, 2, 2, _, 6))
})

test('a mean needs a period and finite values', () => {
  expect(smaFullWindow(column(1, 2), 0)).toEqual(column(_, _))
  expect(smaFiniteWindow(column(Infinity, 1, 3), 2.9)).toEqual(column(_, _, 2))
})

test('trailing statistics take what there is', () => {
  expect(trailingMean(column(2, 4, 6, 8), 3)).toEqual(column(2, 3, 4, 6))
  expect([0, 1].map((index) => trailingStdDev(column(1, 5, 9), index, 5))).toEqual([0, 2])
})
