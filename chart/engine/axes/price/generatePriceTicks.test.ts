/*
 * Checks the tick prices of linear, percent and log axes, first against exact results and then on
 * 500 seeded ranges per rule. The random cases test spacing and roundness instead of fixed prices,
 * and the seeds make a failure repeatable. The shared helper asks for six ticks on a linear scale
 * unless a case says otherwise.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { generatePriceTicks, type PriceTickRequest } from './generatePriceTicks.ts'

const ticksOf = (minPrice: number, maxPrice: number, more: Partial<PriceTickRequest> = {}) =>
  generatePriceTicks({ minPrice, maxPrice, scaleType: 'linear', targetCount: 6, ...more })

const TALL_LOG_AXIS = [3600, 3800, 4000, 4500, 5000, 5500, 6000, 6500, 7000, 7500, 8000, 8500, 9000]

// In the first case 15 / 6 gives a rough step of 2.5, which is raised to 5.
test.each<[string, number, number, Partial<PriceTickRequest>, number[]]>([
  ['steps of 2.5 become 5', 100, 115, {}, [100, 105, 110, 115]],
  ['ticks on both ends survive rounding', 1.15, 1.4, {}, [1.15, 1.2, 1.25, 1.3, 1.35, 1.4]],
  ['across zero', -0.25, 0.25, {}, [-0.2, -0.1, 0, 0.1, 0.2]],
  ['no finer than the labels can tell', 9.995, 10.025, { minStep: 0.01 }, [10, 10.01, 10.02]],
  ['log over many decades', 0.8, 20_000, { scaleType: 'log', targetCount: 5 }, [1, 10, 100, 1000, 10_000]],
  ['log on a tall chart', 3500, 9000, { scaleType: 'log', targetCount: 16 }, TALL_LOG_AXIS],
  ['log on a low chart', 3500, 9000, { scaleType: 'log' }, [3500, 4000, 5000, 6000, 8000]],
  ['log that reaches below zero is linear', -10, 20, { scaleType: 'log', targetCount: 3 }, [-10, 0, 10, 20]],
  ['an empty range', 5, 5, {}, []],
  ['an endless range', 0, Infinity, {}, []],
])('%s', (_, min, max, more, prices) => {
  expect(ticksOf(min, max, more).prices).toEqual(prices)
})

// The first three steps are 5, 0.5 and 0.05. The last range would get 0.0001 but is held at 0.001,
// hence three decimals.
test.each([
  [30, 0],
  [3, 1],
  [0.3, 2],
  [0.0006, 3],
])('a percent range of %d gets %d decimals', (span, decimals) => {
  const { percent } = ticksOf(200, 200 * (1 + span / 100), { scaleType: 'percent', percentBase: 200 })
  expect(percent).toEqual({ base: 200, decimals })
})

test('log ticks cover any range, and never crowd', () => {
  const random = seededRandom(3)
  for (let run = 0; run < 500; run++) {
    const min = 10 ** (random() * 16 - 9)
    const max = min * 10 ** (0.01 + random() ** 2 * 8)
    const { prices } = ticksOf(min, max, { scaleType: 'log', targetCount: 12 })
    const heights = prices.map((price) => Math.log(price / min) / Math.log(max / min))
    const gaps = heights.slice(1).map((height, i) => height - heights[i]!)
    expect(Math.min(...gaps)).toBeGreaterThan(0.7 / 12)
    // The bare ends count as gaps as well. With a single tick the two ends add up to 1, so one of
    // them would break the limit.
    expect(Math.max(heights[0]!, 1 - heights.at(-1)!, ...gaps)).toBeLessThan(3.5 / 12)
  }
})

test('between two prices of a log axis lies none that is rounder than either', () => {
  const random = seededRandom(5)
  // Counts the significant digits: 1500 gives 2 and 0.05 gives 1. The second replacement is needed
  // because the zeros of a whole number only come last once the point and the decimals are gone.
  const digitsOf = (price: number) =>
    price
      .toPrecision(12)
      .replace(/\.|^0[.0]*|0+$/g, '')
      .replace(/0+$/, '').length
  for (let run = 0; run < 500; run++) {
    const min = 10 ** (random() * 8 - 3)
    // The ratio is at least 3.01, so none of these ranges is narrow enough to get even steps
    // instead of log ticks.
    const max = min * (2.01 + 10 ** (random() * 3))
    const { prices } = ticksOf(min, max, { scaleType: 'log', targetCount: 6 + Math.floor(random() * 15) })
    for (const [i, high] of prices.slice(1).entries()) {
      const low = prices[i]!
      // For a low of 2000 the candidates are multiples of 100, up to 9900.
      const tenth = 10 ** (Math.floor(Math.log10(low)) - 1)
      const between = Array.from({ length: 100 }, (_, k) => k * tenth).filter(
        (p) => p > 1.001 * low && p < 0.999 * high,
      )
      const rounder = between.filter((price) => digitsOf(price) < Math.max(digitsOf(low), digitsOf(high)))
      expect({ low, high, rounder }).toEqual({ low, high, rounder: [] })
    }
  }
})
