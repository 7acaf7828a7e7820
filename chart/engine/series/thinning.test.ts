/*
 * Checks that thinning leaves few bars alone and otherwise keeps the ends, a spike and the price
 * extremes.
 */
import { expect, test } from 'vitest'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { downsampleExtremes, sampleBars } from './thinning.ts'

test('bars that have a pixel each are not thinned', () => {
  const bars = new ChartBars(generateBars({ count: 300 }))
  expect(downsampleExtremes(bars, sampleBars(bars, 300))).toBeNull()
})

test.each([301, 5000])('thinning %d bars keeps both ends, a spike, and the highest high and lowest low', (count) => {
  const candles = generateBars({ count })
  // With 5000 bars, the run from 118 to 134 keeps a single bar. It must be 123 for its close, and
  // that bar must take over the 900 and the 1 from the dropped bar 124.
  Object.assign(candles[123]!, { close: 500, high: 500 })
  Object.assign(candles[124]!, { high: 900, low: 1 })
  const bars = new ChartBars(candles)
  const kept = sampleBars(bars, 300)!
  const { high, low } = downsampleExtremes(bars, kept)!

  // Going through a Set catches repeated positions as well as unsorted ones.
  expect([...kept]).toEqual([...new Set(kept)].sort((a, b) => a - b))
  expect({ count: kept.length, first: kept[0], last: kept.at(-1), holdsExtreme: kept.includes(123) }).toEqual({
    count: 300,
    first: 0,
    last: count - 1,
    holdsExtreme: true,
  })
  expect(Math.max(...Array.from(kept, (k) => high[k]!))).toBe(900)
  expect(Math.min(...Array.from(kept, (k) => low[k]!))).toBe(1)
})
