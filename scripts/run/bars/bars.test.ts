/*
 * Checks how bars are repaired, when a series is refused and what a fingerprint looks like. The
 * functions run unmocked on small hand-made series. Warnings are compared as text, which is why
 * the language is set before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { readText } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { assessSeriesQuality } from './assessSeriesQuality.ts'
import { candleSeriesFingerprint } from './candleSeriesFingerprint.ts'
import { sanitizeBacktestCandles } from './sanitizeBacktestCandles.ts'

beforeEach(() => speak('en'))

/**
 * A row's index is its time. Missing prices become 0 and a missing volume 1.
 */
const candlesOf = (rows: number[][]) =>
  rows.map(([open = 0, high = 0, low = 0, close = 0, volume = 1], time) => ({ time, open, high, low, close, volume }))

// The first bar has no predecessor and takes 1500, the open of the first sound bar. The third has
// a low of 0 and takes the previous close, 1510. The fourth only gets its high and low from its
// own four prices, 12 and 9.
test('a bad bar becomes flat at the last known price, and a twisted one is set right', () => {
  const given = [[NaN], [1500, 1520, 1490, 1510], [1510, 1510, 0, 1500], [10, 9, 11, 12, -3]]
  const { candles, repairedCount } = sanitizeBacktestCandles(candlesOf(given))
  expect(candles).toEqual(
    candlesOf([[1500, 1500, 1500, 1500, 0], given[1]!, [1510, 1510, 1510, 1510, 0], [10, 12, 9, 12, 0]]),
  )
  expect(repairedCount).toBe(3)
})

// Both limits are exclusive: 5 bars are not yet above 5, and 50 of 100 are not yet above half.
test.each([
  [5, undefined],
  [50, expect.stringContaining('50 bars (50.0%)')],
  [51, expect.stringContaining('unreliable')],
])('%i of 100 bars that traded without a range', (count, warning) => {
  const rows = Array.from({ length: 100 }, (_, i) => [10, i < count ? 10 : 11, 10, 10])
  const { degradedWarning } = sanitizeBacktestCandles(candlesOf(rows))
  expect(degradedWarning && readText(degradedWarning)).toEqual(warning)
})

test('a partial series may be used up to where it is complete', () => {
  const meta = { seriesQuality: 'partial', completeThrough: 1000, backfillState: 'queued', retryAfterMs: 1001 } as const
  const verdictAt = (time: number) => {
    const { blocked, warning } = assessSeriesQuality(meta, time)
    return { blocked, warning: warning?.() }
  }
  expect(verdictAt(999)).toEqual({ blocked: false, warning: expect.stringContaining('may be incomplete') })
  expect(verdictAt(1001)).toEqual({ blocked: true, warning: expect.stringContaining('queued. Try again in 2 s.') })
})

// A change to the number format, the separator or the column order breaks this value.
test('a fingerprint keeps its stored form', () => {
  const bars = toBarColumns([{ time: 1700000000000, open: 10, high: 11, low: 9.5, close: 10.5, volume: 1000 }])
  expect(candleSeriesFingerprint(bars)).toBe('1:1700000000000:1700000000000:1b868a33')
})
