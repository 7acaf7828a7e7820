/*
 * Tests the cache through an engine that fills it, so the readers meet entries as the engine
 * stores them. Each test opens its own pair, because hits, misses and size are counted per cache.
 */
import { expect, test } from 'vitest'
import { IndicatorCache } from './IndicatorCache.ts'
import { IndicatorEngine } from './IndicatorEngine.ts'
import { randomWalk } from './randomWalk.testing.ts'

const bars = randomWalk(80)

function openCache() {
  const cache = new IndicatorCache()
  return { cache, engine: new IndicatorEngine(cache) }
}

test('a lookup with a key sees its own scope; one without sees all', () => {
  const { cache, engine } = openCache()
  expect(cache.getStats().hitRate).toBe('0%')
  // The counts below show that this calculation itself adds neither a hit nor a miss.
  const { rsi } = engine.calculate('RSI', bars, { period: 14 }, 'AAPL').values
  expect(cache.getRSI(14, bars, 'AAPL')).toBe(rsi)
  expect(cache.getRSI(14, bars)).toBe(rsi)
  expect(cache.getRSI(14, bars, 'MSFT')).toBeUndefined()
  // Two of three lookups succeeded, which gives 66.7%.
  expect(cache.getStats()).toEqual({ size: 1, hits: 2, misses: 1, hitRate: '66.7%' })
  expect(cache.getRSI(7, bars)).toBeUndefined()
  expect(cache.getATR(14, bars)).toBeUndefined()
})

test('a stale entry is dropped when it is found', () => {
  const { cache, engine } = openCache()
  engine.calculate('ATR', bars, { period: 14 }, 'AAPL')
  // One bar more makes the stored result stale. The lookup counts as a miss and also removes the
  // entry, so the size falls to 0.
  expect(cache.getATR(14, randomWalk(81), 'AAPL')).toBeUndefined()
  expect(cache.getStats()).toMatchObject({ size: 0, misses: 1 })
})

test("the readers find a chart's results, MACD whatever its histogram's scale", () => {
  const { cache, engine } = openCache()
  const compute: IndicatorEngine['calculate'] = (type, on, params) => engine.calculate(type, on, params, 'AAPL')
  const ma = compute('MA', bars, { periods: [5, 20] }).values
  const sma = compute('SMA', bars, { period: 7 }).values
  // `getMACD` takes no scale, so the reader has to find this result by the other three parameters.
  const macd = compute('MACD', bars, { fast: 12, slow: 26, signal: 9, histogramScale: 1 }).values
  const boll = compute('BOLL', bars, { period: 20, stdDev: 2 }).values
  const kdj = compute('KDJ', bars, { period: 9, kPeriod: 3, dPeriod: 3 }).values

  for (const key of ['AAPL', undefined]) {
    // Period 20 comes from a line of the MA, period 7 from the separate SMA.
    expect(cache.getSMA(20, bars, key)).toBe(ma.ma20)
    expect(cache.getSMA(7, bars, key)).toBe(sma.sma)
    // Equality and not identity, because the reader collects the series into a new object.
    expect(cache.getMACD(12, 26, 9, bars, key)).toEqual(macd)
    expect(cache.getBOLL(20, 2, bars, key)).toEqual(boll)
    expect(cache.getKDJ(9, 3, 3, bars, key)).toEqual(kdj)
  }
  expect(cache.getMACD(12, 26, 5, bars)).toBeUndefined()
  expect(cache.getMACD(12, 26, 9, bars, 'MSFT')).toBeUndefined()
})
