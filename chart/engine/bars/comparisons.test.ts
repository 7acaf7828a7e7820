/*
 * Checks how comparison closes land on a chart's bars when the two markets stamp the same day at
 * different hours.
 */
import { expect, test } from 'vitest'
import { alignComparisons } from './comparisons.ts'

/**
 * Midnight here is 16:00 UTC of the day before, eight hours ahead of the `utc` stamp for the same
 * day. Intraday, bar 10 therefore precedes the first close and stays NaN.
 */
const beijing = (day: string) => Date.parse(`2025-03-${day}T00:00+08:00`)
const utc = (day: string) => Date.parse(`2025-03-${day}T00:00Z`)

test.each<{ name: string; timeframe: string; main: string[]; closes: Record<string, number>; aligned: number[] }>([
  {
    name: 'daily bars meet by date, and a missing or broken day repeats the close before',
    timeframe: '1d',
    main: ['10', '11', '12', '13', '14', '17'],
    closes: { 11: 1, 13: 2, 14: 0, 18: 3 },
    aligned: [NaN, 1, 1, 2, 2, 2],
  },
  {
    name: 'weeks meet whichever day they start',
    timeframe: '1w',
    main: ['10', '17'],
    closes: { 11: 1, 18: 2 },
    aligned: [1, 2],
  },
  {
    name: 'intraday bars never look ahead',
    timeframe: '1h',
    main: ['10', '11'],
    closes: { 10: 1, 11: 2 },
    aligned: [NaN, 1],
  },
])('$name', ({ timeframe, main, closes, aligned }) => {
  // Integer-like keys are listed in ascending order, which gives the oldest-first candles the
  // alignment needs.
  const candles = Object.entries(closes).map(([day, close]) => ({
    time: utc(day),
    open: 1,
    high: 3,
    low: 1,
    close,
    volume: 1,
  }))
  const apple = { id: 'a', label: 'Apple', color: '#fff', market: 'US', code: 'AAPL.US', candles }
  const [series] = alignComparisons(
    [apple],
    Float64Array.from(main, beijing),
    { code: '600519.SH', market: 'SH' },
    timeframe,
  )
  // `toEqual` counts NaN as equal to NaN.
  expect([...series!.aligned]).toEqual(aligned)
})
