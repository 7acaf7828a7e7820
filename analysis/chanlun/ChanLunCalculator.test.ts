/*
 * Checks the calculator from outside: which diagnostic code a given bar series ends in, that odd
 * parameter values do not make it fail, and that its signals carry the result's provenance. The
 * hash helpers are compared with fixed texts, so a change in how bars or parameters are written
 * out shows up here.
 */
import { expect, test } from 'vitest'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { createBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { barsOfRanges, barsThrough } from './bars.testing.ts'
import { ChanLunCalculator } from './ChanLunCalculator.ts'
import { chanLunCandleSignature, fnv1aHex32, hashChanLunParams } from './provenance.ts'

const calculator = new ChanLunCalculator()

/**
 * Bar 20 has neighbours on both sides. Giving it the time of bar 19 breaks the rule that times
 * rise strictly, while its prices stay valid.
 */
function spoiled(column: Exclude<keyof BarColumns, 'length'>, value: number): BarColumns {
  const bars = randomWalk(50)
  bars[column][20] = value
  return bars
}

test.each([
  { name: 'no bars', bars: randomWalk(0), code: 'insufficient-data' },
  { name: 'nine bars', bars: randomWalk(9), code: 'insufficient-data' },
  { name: 'ten bars', bars: randomWalk(10), code: 'no-zhongshu' },
  { name: 'one price throughout', bars: barsOfRanges(Array(40).fill([5, 5])), code: 'no-zhongshu' },
  { name: 'a pivot and nothing more', bars: barsThrough([10, 20, 12, 18]), code: 'insufficient-bis' },
  { name: 'a NaN', bars: spoiled('close', NaN), code: 'invalid-data' },
  { name: 'a high below its low', bars: spoiled('high', 1), code: 'invalid-data' },
  { name: 'a time twice', bars: spoiled('time', randomWalk(50).time[19]!), code: 'invalid-data' },
])('$name: $code', ({ bars, code }) => {
  expect(calculator.calculate(bars).diagnostic.code).toBe(code)
})

// `calculate` turns an exception into the code 'calculation-error', so that code is what reveals
// one here. `signalMode` is set apart from the odd values so that the assisted search runs too.
test.each(['constructor', '__proto__', NaN, -3, 1e9, null])('every parameter may be %s', (value) => {
  const names = ['biProfile', 'zsProfile', 'signalProfile', 'minBiKlines', 'maxZhongShuElements', 'timeframe']
  const params = { ...Object.fromEntries(names.map((name) => [name, value])), signalMode: 'assisted' }
  const result = calculator.calculate(randomWalk(1000), params as Partial<ChanLunParams>)
  expect(result.diagnostic.code).not.toBe('calculation-error')
})

test('the signals of both modes share the record of provenance', () => {
  const result = calculator.calculate(randomWalk(3000), { signalMode: 'assisted', timeframe: '5m' })
  const signals = [...result.theoryBuySellPoints!, ...result.theoryDivergences!, ...result.buySellPoints]
  // A set tells objects apart by identity, so a separate copy of the record per signal would make
  // it larger than one. With no signals it would be empty and fail as well.
  expect(new Set(signals.map(({ explain }) => explain.runtime))).toEqual(new Set([result.runtime]))
  expect(result.runtime).toMatchObject({ source: 'local-main', bars: 3000, timeframe: '5m' })
})

test('hashes', () => {
  expect(fnv1aHex32('abc')).toBe('1a47e90b')
  // Without bars the first and last time are undefined, which `join` writes as nothing, and the
  // hash is still at its starting value.
  expect(chanLunCandleSignature(createBarColumns(0))).toBe('0:::811c9dc5')
  expect(chanLunCandleSignature(barsOfRanges([[1.5, 2]]))).toBe(`1:0:0:${fnv1aHex32('0|1.5|2|1.5|2|100;')}`)
  expect(hashChanLunParams({ showBis: false, minBiKlines: 3 })).toBe(hashChanLunParams({}))
  expect(hashChanLunParams({ timeframe: '1d' })).not.toBe(hashChanLunParams({}))
})
