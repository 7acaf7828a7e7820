/*
 * Checks the indexes that `BarPositions` gives to times after the last of four minute bars around
 * a weekend, first by the trading hours and there and back, then by mean distance.
 */
import { expect, test } from 'vitest'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { BarPositions } from './BarPositions.ts'

/** The minutes from Friday to Monday, 11:24 in Shanghai. The next ones are those up to the midday break at 11:30. */
const at = (text: string) => Date.parse(`${text}+08:00`)
const times = ['2024-03-15T14:58', '2024-03-15T14:59', '2024-03-18T11:23', '2024-03-18T11:24'].map(at)
const bars = barsOf([1, 2, 3, 4], times)
const instrument = { symbol: '600519', market: 'SH', type: 'stock' }

// `ahead` counts from the last bar, at index 3. For the next day, 5 minutes are left before the
// break, 120 follow it, and 09:30 is one more: 126.
test.each([
  { name: 'within the session', time: '2024-03-18T11:27', ahead: 3 },
  { name: 'after the midday break', time: '2024-03-18T13:04', ahead: 10 },
  { name: 'on the next day', time: '2024-03-19T09:30', ahead: 126 },
])('a minute to come $name has the place that the trading hours give it', ({ time, ahead }) => {
  const positions = new BarPositions({ bars, timeframe: '1m', instrument })
  const index = positions.indexAt(at(time))
  expect({ ahead: index - 3, time: positions.timeAt(index) }).toEqual({ ahead, time: at(time) })
})

test('more than a month ahead, bars go on at their mean distance', () => {
  const positions = new BarPositions({ bars, timeframe: '1m', instrument })
  const [first, last] = [times[0]!, times.at(-1)!]
  // The four bars have three gaps, so 20 times their span is 60 mean distances: 3 + 60 = 63.
  expect(positions.indexAt(last + 20 * (last - first))).toBe(63)
})
