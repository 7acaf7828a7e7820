/*
 * Checks how sub-panels turn values into heights. One half maps an indicator's expected extremes
 * to the edges of its band, the other compares the range that a script's drawings span. Both
 * include values outside the view, which must not widen the result.
 */
import { expect, test } from 'vitest'
import { computeScriptSubPanelRange, type ScriptPanelContent } from './computeScriptSubPanelRange.ts'
import { getSubIndicatorYMapper } from './getSubIndicatorYMapper.ts'

/** The first entry of each series is out of view. */
function mapperOf(type: string, series: Record<string, number[]>) {
  const values = Object.entries(series).map(([name, list]) => [name, Float64Array.of(9999, ...list)])
  return getSubIndicatorYMapper(type, Object.fromEntries(values), { startIndex: 1, endIndex: 9 }, 300, 80)
}

// The band runs from 300 to 380. OBV gets a tenth of its span as margin: 100 to 200 becomes 90 to
// 210, and a lone 7, whose empty span counts as 1, becomes 6.9 to 7.1.
test.each<[string, Record<string, number[]>, top: number, bottom: number]>([
  ['MACD', { dif: [1], dea: [NaN], histogram: [-2] }, 2.2, -2.2],
  ['RSI', { rsi: [50] }, 100, 0],
  ['KDJ', { j: [120, 30] }, 120, 0],
  ['CCI', { cci: [-400] }, 230, -430],
  ['WILLR', { willr: [-50] }, 5, -105],
  ['OBV', { obv: [100, 200] }, 210, 90],
  ['OBV', { obv: [7] }, 7.1, 6.9],
])('%s with %o spans %d to %d', (type, series, top, bottom) => {
  const yOf = mapperOf(type, series)!
  expect([yOf(top), yOf(bottom)]).toEqual([expect.closeTo(300), expect.closeTo(380)])
})

// ATR has a value in view and still gets null, so there the type decides.
test.each<[string, Record<string, number[]>]>([
  ['MACD', { dif: [0, 0] }],
  ['OBV', { obv: [NaN] }],
  ['ATR', { atr: [1] }],
])('%s with %o has no scale', (type, series) => {
  expect(mapperOf(type, series)).toBeNull()
})

const line = (y1: number, y2: number) => ({ y1, y2 })

// Bars 1 to 3 are in view, which drops the 99 at index 0 and the -99 at index 4.
test.each<[string, ScriptPanelContent, number[] | null]>([
  ['a plot, in view only', { plots: [{ values: [99, 3, null, 5, -99] }] }, [3, 5]],
  ['columns stand on their base', { plots: [{ values: [99, 3], style: 'columns' }] }, [0, 3]],
  ['candles', { plotCandles: [{ opens: [0, 5], highs: [99, 8], lows: [0, 4], closes: [0, 6] }] }, [4, 8]],
  ['lines and fills', { lines: [line(2, 9)], linefills: [{ line1: line(3, 4), line2: line(5, -1) }] }, [-1, 9]],
  [
    'boxes, levels, labels',
    { boxes: [{ top: 7, bottom: 6 }], hlines: [{ price: 2 }], labels: [{ price: NaN }] },
    [2, 7],
  ],
  ['a shape without a price', { shapes: [{ barIndex: 1 }, { barIndex: 9, location: 'absolute', price: 50 }] }, [0, 1]],
  ['a shape at a price', { shapes: [{ barIndex: 2, location: 'absolute', price: 50 }] }, [50, 50]],
  ['nothing', { plots: [{ values: [1, Infinity] }] }, null],
])("a script panel's range: %s", (_, content, expected) => {
  const range = computeScriptSubPanelRange(content, 1, 3)
  expect(range && [range.min, range.max]).toEqual(expected)
  // The margin must be real even for 50 to 50, where the span is empty.
  expect(!range || (range.adjMin < range.min && range.adjMax > range.max)).toBe(true)
})
