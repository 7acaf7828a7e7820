/*
 * Checks how price pivots are paired with indicator pivots to find divergences, and how the
 * records are then marked and scored. Most tests draw both series from the same peak shape, so
 * pivots fall on known bars and only their heights decide the result. The last test uses the real
 * indicator calculators on a random walk instead.
 */
import { expect, test } from 'vitest'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { DIVERGENCE_INDICATOR_TYPES } from '#packages/core/analysis/divergence.ts'
import { detectDivergences } from './detectDivergences.ts'
import { measureDivergenceHitRate } from './grouping.ts'

/** Peaks at the bars 10, 30, 50 and so on, with a level floor between them. Negative ones are troughs. */
const peaks = (heights: number[]) =>
  heights.flatMap((height) => Array.from({ length: 20 }, (_, i) => 50 + height * Math.max(0, 1 - Math.abs(i - 10) / 5)))

function detect(prices: number[], rsi: number[], cci: number[] = []) {
  // Both indicators are enabled throughout. Tests that give no CCI values expect records from RSI
  // alone.
  const config = { enabledIndicatorTypes: ['RSI', 'CCI'] }
  const indicatorValues = { RSI: { rsi: Float64Array.from(rsi) }, CCI: { cci: Float64Array.from(cci) } }
  return detectDivergences({ config, candles: barsOf(prices), indicatorValues }).records
}

test.each([
  { prices: [5, 8], values: [20, 10], found: [{ direction: 'bear', kind: 'classic', startIndex: 10, endIndex: 30 }] },
  { prices: [8, 5], values: [10, 20], found: [{ direction: 'bear', kind: 'hidden' }] },
  { prices: [-5, -8], values: [-20, -10], found: [{ direction: 'bull', kind: 'classic' }] },
  { prices: [-8, -5], values: [-10, -20], found: [{ direction: 'bull', kind: 'hidden' }] },
  { prices: [5, 8], values: [10, 20], found: [] },
  { prices: [5, 5], values: [20, 10], found: [] },
])('price peaks $prices against indicator peaks $values', ({ prices, values, found }) => {
  // Matching against an array also compares its length, so an extra record fails the case.
  expect(detect(peaks(prices), peaks(values))).toMatchObject(found)
})

test('a divergence is forming until its last pivot has a full window after it', () => {
  // The last pivot is at bar 30. With 35 bars four follow it, with 36 five do, and the fifth
  // completes the window.
  const after = (count: number) => detect(peaks([5, 8]).slice(0, count), peaks([20, 10]).slice(0, count))
  expect(after(35)).toMatchObject([{ confirmation: 'forming', endIndex: 30 }])
  expect(after(36)).toMatchObject([{ confirmation: 'confirmed', endIndex: 30 }])
})

test('a third diverging pivot makes a triple, and a second indicator a resonance', () => {
  // RSI falls over both pairs of rising price peaks. CCI falls only over the first, so only that
  // pair has a resonance.
  const records = detect(peaks([5, 8, 11]), peaks([30, 20, 10]), peaks([30, 20, 25]))
  expect(
    records.map(({ indicator, triple, resonance }) => ({ indicator, triple, with: resonance?.indicators })),
  ).toEqual([
    { indicator: 'RSI', with: ['CCI', 'RSI'] },
    { indicator: 'CCI', with: ['CCI', 'RSI'] },
    { indicator: 'RSI', triple: true },
  ])
})

test('two divergences that share no pivot make no triple', () => {
  // RSI falls from 30 to 20 and from 25 to 10 but rises in between, so the two divergences have no
  // peak in common.
  const records = detect(peaks([5, 8, 11, 14]), peaks([30, 20, 25, 10]))
  expect(records.map(({ triple }) => triple)).toEqual([undefined, undefined])
})

test('a hit rate counts from the entry, and is withheld for too few samples', () => {
  // The flat fourth stretch adds no pivot and gives the last divergence bars to be measured on.
  const prices = peaks([5, 8, 11, 0])
  const records = detect(prices, peaks([30, 20, 10, 0]))
  const rateOf = (minSamples: number, entryOffset: number) =>
    measureDivergenceHitRate(records, barsOf(prices), 10, minSamples, entryOffset)[0]!.rate
  // From the peak, price drops back to the floor, so both bearish records hit. Entered five bars
  // later it is already at 50 and cannot fall further. Two records are too few for a minimum of
  // three.
  expect([rateOf(2, 0), rateOf(2, 5), rateOf(3, 0)]).toEqual([1, 0, null])
})

test.each(DIVERGENCE_INDICATOR_TYPES)('%s diverges on lively bars, with its real calculator', (type) => {
  const candles = randomWalk(600)
  // The calculator's output goes in unchanged, so this also covers whether the detector can read
  // what each indicator produces.
  const indicatorValues = { [type]: new IndicatorEngine().calculate(type, candles, {}).values }
  const config = { enabledIndicatorTypes: [type], lookback: 500 }
  expect(detectDivergences({ config, candles, indicatorValues }).records).not.toEqual([])
})
