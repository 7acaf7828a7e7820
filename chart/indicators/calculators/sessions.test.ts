/*
 * Checks how the VWAP, the opening range and the relative volume tell sessions apart from bar
 * times alone. The cases give hours on a running clock, where 33 is 9 o'clock on the second day,
 * and expect one value per bar.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { barsOf, calculate } from './bars.testing.ts'

/**
 * Stands for a bar without a value; toEqual takes NaN as equal to NaN.
 */
const _ = NaN

/** Bar n has the price n + 1. */
function barsAtHours(hours: number[], volumes: number[] = []) {
  // Equal volumes make the VWAP the plain mean of the prices since its start.
  return barsOf(hours.map((hour, n) => ({ time: hour * HOUR_MS, close: n + 1, volume: volumes[n] ?? 100 })))
}

test.each([
  { name: 'restarts after the night, not after lunch', hours: [9, 10, 13, 33, 34], vwap: [1, 1.5, 2, 4, 4.5] },
  { name: 'restarts with two bars a day', hours: [9, 13, 33, 37, 105], vwap: [1, 1.5, 3, 3.5, 5] },
  { name: 'runs on through 8-hour bars of a coin', hours: [0, 8, 16, 24], vwap: [1, 1.5, 2, 2.5] },
  { name: 'runs on through daily bars and their weekends', hours: [0, 24, 96, 120], vwap: [1, 1.5, 2, 2.5] },
])('VWAP $name', ({ hours, vwap }) => {
  expect(calculate('VWAP', barsAtHours(hours)).vwap).toEqual(vwap)
})

// A window of 120 minutes from hour 9 takes the prices 1 and 2, so the bar at 11 leaves the high
// at 2.
test.each([
  { name: 'covers its whole session, and grows in the live one', hours: [9, 10, 11, 33, 34], orHigh: [2, 2, 2, 5, 5] },
  { name: 'skips a session shorter than its window', hours: [9, 10, 33, 34, 35], orHigh: [_, _, 4, 4, 4] },
  { name: 'knows intraday bars that begin before a weekend', hours: [15, 81, 82, 83], orHigh: [_, 3, 3, 3] },
  { name: 'exists on 12-hour bars of a coin', hours: [0, 12, 24], orHigh: [1, 1, 1] },
  { name: 'is the first bar on daily bars', hours: [0, 24, 48], orHigh: [1, 1, 1] },
])('OPENRANGE $name', ({ hours, orHigh }) => {
  expect(calculate('OPENRANGE', barsAtHours(hours), { minutes: 120 }).orHigh).toEqual(orHigh)
})

// In the first case the open at 105 has 30 against the mean of 90 and 10, which is 0.6. In the
// second the later days open an hour earlier, yet their bars still match by place in the session.
test.each([
  {
    name: 'compares the open with the opens of the last two days',
    hours: [9, 10, 33, 34, 105, 106, 129, 130],
    volumes: [90, 1, 10, 1, 30, 1, 40, 3],
    relVol: [_, _, 1 / 9, 1, 0.6, 1, 2, 3],
  },
  {
    name: 'follows a change of the clocks',
    hours: [14, 15, 16, 85, 86, 87, 109, 110],
    volumes: [90, 10, 30, 90, 10, 30, 90, 10],
    relVol: [_, _, _, 1, 1, 1, 1, 1],
  },
  {
    name: 'does not take a late open for one',
    hours: [14, 15, 16, 87, 88, 110, 111],
    volumes: [90, 10, 30, 10, 30, 90, 10],
    relVol: [_, _, _, 1, 1, 1, 1],
  },
  { name: 'compares daily bars with the bars before', hours: [0, 24, 95], volumes: [10, 30, 40], relVol: [_, 3, 2] },
])('RELVOL_TIME $name', ({ hours, volumes, relVol }) => {
  expect(calculate('RELVOL_TIME', barsAtHours(hours, volumes), { lookback: 2 }).relVol).toEqual(relVol)
})

test('RELVOL_TIME counts a day back on a market that never closes', () => {
  // Bars stand five minutes apart, 288 to a day. Bar 287 has none a day before it; bar 288
  // compares 289 with 1, and bar 289 compares 290 with 2.
  const bars = barsOf(Array.from({ length: 290 }, (_, n) => ({ time: (n * DAY_MS) / 288, volume: n + 1 })))
  expect(calculate('RELVOL_TIME', bars).relVol!.slice(-3)).toEqual([NaN, 289, 145])
})
