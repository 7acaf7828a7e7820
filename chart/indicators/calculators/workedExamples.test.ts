/*
 * Checks the indicator calculators against small worked series and against prices where
 * floating-point rounding could decide the answer. The tests build bars with `barsOf`, run
 * `calculate` by indicator type and compare the returned series by name, exactly or through
 * `near`.
 */
import { expect, test } from 'vitest'
import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import { barsOf, calculate, walkingCandles } from './bars.testing.ts'

type Rows = Parameters<typeof barsOf>[0]
const _ = NaN
const bar = (high: number, low: number, close: number, volume = 100) => ({ high, low, close, volume })
/**
 * NaN is passed through because `closeTo` never matches it, while `toEqual` takes two NaN as
 * equal. Other values may differ by less than 0.00005.
 */
const near = (value: number) => (Number.isNaN(value) ? NaN : expect.closeTo(value, 4))

// Expected arrays hold one entry per bar, and series a row leaves out are not compared. In the VR
// row the last window has a rise and an unchanged bar of 100 each, so 150 against 50 gives 300. In
// the WEIS_WAVE row the close of 11 retreats 1 from 12, less than the 1.2 that 10 % asks for; the
// close of 10 retreats 2, so the wave ends back at the third bar.
test.each<[string, CalculatorParams, Rows, Record<string, number[]>]>([
  ['MA', { periods: [2, 2.5] }, [1, 2, 6], { ma2: [_, 1.5, 4] }],
  ['EMA', { periods: 3 }, [1, 2, 3, 6], { ema: [_, _, 2, 4] }],
  ['EMA', { periods: 5 }, [1, 2, 3, 6], { ema: [_, _, _, _] }],
  ['WMA', { period: 3 }, [1, 2, 6], { wma: [_, _, 23 / 6] }],
  ['VWMA', { period: 2 }, [bar(1, 1, 1, 3), bar(5, 5, 5, 1), bar(2, 2, 2, 0), bar(2, 2, 2, 0)], { vwma: [_, 2, 5, _] }],
  ['MCGINLEY', { period: 2 }, [0, 1, 2], { mcginley: [0, 1, 1 + 1 / 32] }],
  ['RSI', { period: 2 }, [10, 13, 12, 14], { rsi: [_, _, 75, 87.5] }],
  ['KDJ', { period: 1 }, [bar(10, 0, 8)], { k: [60], d: [160 / 3], j: [220 / 3] }],
  ['SLOWKD', { period: 1, kSmooth: 3 }, [bar(10, 0, 8)], { k: [160 / 3], d: [460 / 9] }],
  ['NORMDIST', { period: 2 }, [1, 3, 1], { zscore: [_, 1, -1], probability: [_, 84.13448, 15.86552] }],
  ['RCI', { period: 3 }, [1, 2, 3, 2, 1, 1, 1], { rci: [_, _, 100, 50, -100, -50, 100] }],
  ['AROON', { period: 2 }, [5, 5, 4, 5], { aroonUp: [_, _, 0, 100], aroonDown: [_, _, 100, 50] }],
  ['SAR', {}, [bar(10, 9, 9.5), bar(11, 10, 10.5), bar(10, 8, 8)], { sar: [_, 9, 11] }],
  [
    'SUPERTREND',
    { period: 1, multiplier: 1 },
    [bar(11, 9, 10), bar(14, 12, 13)],
    { supertrend: [12, 9], direction: [-1, 1] },
  ],
  ['ATR', { period: 2 }, [bar(20, 0, 10), bar(12, 11, 12), bar(12, 8, 9), bar(10, 9, 9)], { atr: [_, _, 3, 2] }],
  ['LINEARREG', { period: 3, stdDev: 1 }, [0, 3, 0], { mid: [_, _, 1], upper: [_, _, 1 + Math.SQRT2] }],
  ['PIVOT', {}, [bar(12, 6, 12), 1], { pp: [_, 10], r1: [_, 14], r2: [_, 16], r3: [_, 20], s1: [_, 8], s3: [_, 2] }],
  ['ZIGZAG', { deviation: 10 }, [100, 120, 115, 100, 105], { zigzag: [100, 120, _, 100, _] }],
  ['HURST', { period: 6 }, [1, 1.01, 1.01 ** 2, 1.01 ** 3, 1.01 ** 4, 1.01 ** 5], { hurst: [_, _, _, _, _, 0.5] }],
  ['RENKO_IND', { brickSize: 1 }, [10, 12.5, 11, 10], { renkoUp: [_, 12, 12, _], renkoDown: [_, _, _, 10] }],
  ['VR', { period: 2 }, [1, 2, 3, 3], { vr: [_, _, 999, 300] }],
  [
    'AVWAP',
    { anchorBars: 1, stdDevBands: 1 },
    [9, bar(2, 2, 2, 0), bar(4, 4, 4, 1)],
    { avwap: [_, 2, 3], upper1: [_, 2, 4], upper2: [_, _, _] },
  ],
  ['NINE_TURN', { lookback: 1, count: 3, showFrom: 2 }, [1, 2, 3, 4, 5, 5], { up: [_, _, 2, 3, _, _] }],
  [
    'WEIS_WAVE',
    { mode: 1, pct: 10 },
    [10, 12, 12, 11, 10],
    { volume: [100, 200, 300, 100, 200], dir: [1, 1, 1, -1, -1], waveEnd: [_, _, 1, _, _] },
  ],
  ['WADDAH', { fastLength: 1, slow: 3, sensitivity: 'x' }, [1, 2, 3, 6], { trend: [_, _, _, 150] }],
  [
    'MACD',
    { fast: 1, slow: 3, signal: 2, histogramScale: 2 },
    [1, 2, 3, 6],
    { dif: [_, _, 1, 2], histogram: [_, _, _, 1] },
  ],
  ['MACD', { fast: 1, slow: 3, signal: 2, histogramScale: 1 }, [1, 2, 3, 6], { histogram: [_, _, _, 0.5] }],
])('%s with %j', (type, params, rows, expected) => {
  const values = calculate(type, barsOf(rows), params)
  for (const [name, entries] of Object.entries(expected)) expect(values[name], name).toEqual(entries.map(near))
})

// Here dif starts at index 11 and dea at 19, the last of the 20 bars, so dea waits for the ninth
// dif value.
test('MACD on a short series has an early dif, but never an early dea', () => {
  const { dif, dea } = calculate('MACD', barsOf(walkingCandles(20)))
  expect([dif!.findIndex(Number.isFinite), dea!.findIndex(Number.isFinite)]).toEqual([11, 19])
})

// Prices such as 10.1 have no exact binary form, so sums over equal closes can leave a tiny
// remainder. Dividing by that would produce an arbitrary reading instead of the hole or neutral
// value listed here.
test.each([
  ['CCI', 'cci', _],
  ['WOODIES_CCI', 'turboCCI', _],
  ['NORMDIST', 'probability', _],
  ['STOCHRSI', 'K', _],
  ['WILLR', 'willr', _],
  ['MACDV', 'macdv', _],
  ['BBP', 'bbp', 0.5],
  ['BBW', 'bbw', 0],
  ['ZSCORE', 'zscore', 0],
  ['WAVETREND', 'wt1', 0],
  ['KDJ', 'k', 50],
  ['SCHAFF', 'stc', 50],
  ['CR', 'cr', 200],
])('%s of a suspended stock sees no spread in the rounding', (type, series, expected) => {
  for (const price of [10.1, 10.7, 0.35]) {
    const halt = Array.from({ length: 1000 }, () => price)
    const bars = barsOf([...walkingCandles(100, { price, tick: price / 10_000 }), ...halt])
    expect(calculate(type, bars)[series]!.at(-1), `at ${price}`).toEqual(near(expected))
  }
})

// The swinging returns are only about 1e-7 but real, and alternate in sign, hence −1. The rising
// returns are all 10 % and differ by rounding alone, hence 0.
test('CORR sees the returns of a coin at 100,000 that moves by a cent, and none in a steady rise', () => {
  const swinging = barsOf(Array.from({ length: 8 }, (_, i) => 100_000 + (i % 2) / 100))
  const rising = barsOf(Array.from({ length: 8 }, (_, i) => 10 * 1.1 ** i))
  expect([swinging, rising].map((bars) => calculate('CORR', bars, { period: 5 }).corr![7])).toEqual([-1, 0].map(near))
})

test.each([
  ['WEIS_WAVE', 'dir'],
  ['EFFORT_RESULT', 'cls'],
])('%s judges a coin at 0.00000001 as it does a stock at 100', (type, series) => {
  // A factor that is a power of two changes only the exponent of a price, not its digits, so the
  // results can be compared without a tolerance. A fixed range floor of 1e-9 would fail here: it
  // is about 43 times 0.2 % of this price.
  const at = (factor: number) =>
    calculate(type, barsOf(walkingCandles(200, { price: 100 * factor, tick: 0.01 * factor })))
  expect(at(2 ** -33)[series]).toEqual(at(1)[series])
})
