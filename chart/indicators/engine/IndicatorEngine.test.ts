/*
 * Tests the engine together with a shared cache: what counts as the same request, when a result is
 * dropped, and how unknown types, failing handlers and a failing worker pool are dealt with. Each
 * test opens its own engine and cache, and console warnings are captured instead of printed.
 * Identity tells a cached result from a new one, as a new calculation gives equal values in
 * another object.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { IndicatorCache } from './IndicatorCache.ts'
import { getRegisteredIndicatorWorkerPool, IndicatorEngine, registerIndicatorWorkerPool } from './IndicatorEngine.ts'
import { randomWalk } from './randomWalk.testing.ts'

const bars = randomWalk(80)

function openEngine() {
  const shared = new IndicatorCache()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Restores the console even if the test fails halfway.
  onTestFinished(() => warn.mockRestore())
  return { engine: new IndicatorEngine(shared), shared, warn }
}

test('equal bars and equivalent parameters share one result', () => {
  const { engine } = openEngine()
  const first = engine.calculate('BOLL', bars, { period: 20, stdDev: 2 }, 'AAPL')
  // These bars are another object with the same contents, and 20.2 is brought to 20; neither calls
  // for a new calculation.
  expect(engine.calculate('BOLL', randomWalk(80), { stdDev: 2, period: 20.2 }, 'AAPL')).toBe(first)
  expect(engine.calculate('BOLL', bars, { period: 21, stdDev: 2 }, 'AAPL')).not.toEqual(first)
})

test.each(['AAPL', undefined])('no cache misses a price that changed in the middle (key %s)', (key) => {
  const { engine, shared } = openEngine()
  const live = randomWalk(80)
  engine.calculate('SMA', live, { period: 1 }, key)
  // The number of bars and both ends stay the same, so only a signature that covers the middle
  // notices the change.
  live.close[40] = 7
  expect(shared.getSMA(1, live, key)).toBeUndefined()
  // With a period of 1 the average is the price itself, so the new 7 must appear at the same
  // index.
  expect(engine.calculate('SMA', live, { period: 1 }, key).values.sma![40]).toBeCloseTo(7, 9)
})

test('the 101st result pushes out the one that was used longest ago', () => {
  const { engine } = openEngine()
  const sma = (period: number) => engine.calculate('SMA', bars, { period })
  const [first, second] = Array.from({ length: 100 }, (_, index) => sma(index + 1))
  // Using period 1 again leaves period 2 as the oldest, and period 101 then pushes that one out.
  sma(1)
  sma(101)
  expect(sma(1)).toBe(first)
  expect(sma(2)).not.toBe(second)
})

// Ordinary objects inherit a property named "constructor", so a lookup that does not exclude
// inherited names would find something there.
test.each(['NOPE', 'constructor'])('the unknown type %s is empty and warns once', (type) => {
  const { engine, warn } = openEngine()
  engine.calculate(type, bars, {})
  expect(engine.calculate(type, bars, {})).toEqual({ type, values: {} })
  expect(warn).toHaveBeenCalledOnce()
})

test('a handler replaces a calculator, and its failure is not cached', () => {
  const { engine } = openEngine()
  engine.register('RSI', (_bars, { period }) => {
    throw new Error(`period ${String(period)}`)
  })
  // The handler receives the limited period: 1e9 has been brought down to 200 before the call.
  expect(() => engine.calculate('RSI', bars, { period: 1e9 })).toThrow('period 200')
  engine.unregister('RSI')
  expect(engine.calculate('RSI', bars, { period: 1e9 }).values.rsi).toHaveLength(80)
})

test('clearing by a match spares other instruments and survives a failing pool', () => {
  const { engine, shared, warn } = openEngine()
  const previous = getRegisteredIndicatorWorkerPool()
  // The registered pool outlives the test, so the previous one is put back, or one that does
  // nothing if there was none.
  onTestFinished(() => registerIndicatorWorkerPool(previous ?? { clearCache() {} }))
  registerIndicatorWorkerPool({
    clearCache() {
      throw new Error('gone')
    },
  })
  const rsi = (code: string) => engine.calculate('RSI', bars, { period: 14 }, code)
  const [matching, other] = [rsi('600519'), rsi('000001')]

  // "6005" is part of "600519" but not of "000001". The failure of the pool becomes a warning and
  // does not stop the clearing.
  engine.clearCache('6005')
  expect(shared.getStats().size).toBe(1)
  expect(rsi('600519')).not.toBe(matching)
  expect(rsi('000001')).toBe(other)
  expect(warn).toHaveBeenCalledWith('[IndicatorEngine]', 'Worker pool clearCache failed', 'gone')

  engine.clearCache()
  expect(shared.getStats().size).toBe(0)
  expect(rsi('000001')).not.toBe(other)
})

// With a period of 2, the values 1 and 3 give 2. The NaN after them is a gap, so 5 has no average
// yet, and then come 6 and 8. Infinity counts as a gap too, which leaves the final 4 without a
// partner.
test.each([
  { values: [null, 1, 3, NaN, 5, 7, 9, Infinity, 4], sma: [NaN, NaN, 2, NaN, NaN, 6, 8, NaN, NaN] },
  { values: [null, NaN], sma: [NaN, NaN] },
])('on plain values every gap restarts the warm-up: $values', ({ values, sma }) => {
  const result = openEngine().engine.calculateOnValues(values, 'SMA', { period: 2 })
  expect(result).toEqual({ type: 'src_SMA', values: { sma: Float64Array.from(sma) } })
})

test('on plain values a series that reaches into the future is cut at their end', () => {
  const { values } = openEngine().engine.calculateOnValues(bars.close, 'ICHIMOKU')
  // This line is shifted forward past the last bar, so uncut it would have more than 80 values.
  expect(values.senkouA).toHaveLength(80)
  expect(values.senkouA!.at(-1)).toBeGreaterThan(0)
})
