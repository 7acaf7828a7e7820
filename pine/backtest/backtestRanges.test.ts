import { afterEach, expect, test, vi } from 'vitest'
import { normalizeBacktestWindow, calcPresetRangeDates } from './backtestRanges.ts'

const SHANGHAI = { market: 'SH', code: '600519' }

afterEach(() => vi.useRealTimers())

test.each([
  { range: '5d', start: '2024-05-26' },
  { range: '3mo', start: '2024-03-02' },
  { range: 'ytd', start: '2024-01-01' },
  { range: '3y', start: '2021-05-31' },
] as const)('$range begins on $start', ({ range, start }) => {
  vi.setSystemTime('2024-05-31T04:00Z')
  expect(calcPresetRangeDates(range, SHANGHAI)).toEqual({ start, end: '2024-05-31' })
})

test("today is the instrument's today", () => {
  vi.setSystemTime('2024-05-31T02:00Z')
  expect(calcPresetRangeDates('1d', SHANGHAI)?.end).toBe('2024-05-31')
  expect(calcPresetRangeDates('1d', { market: 'US', code: 'AAPL' })?.end).toBe('2024-05-30')
})

test.each([
  { timeframe: '60m', asked: '6mo', dates: [], window: { range: '6m', startDate: '2023-09-15' } },
  { timeframe: '1m', asked: '1y', dates: [], window: { range: '5d', startDate: '2024-03-10' } },
  { timeframe: '1w', asked: 'custom', dates: ['2020-01-01', '2021-01-01'], window: { range: 'all', startDate: '' } },
  { timeframe: '1D', asked: 'custom', dates: ['2020-01-01', '2021-01-01'], window: { startDate: '2020-01-01' } },
  {
    timeframe: '1d',
    asked: 'custom',
    dates: ['2022-01-01', '2021-01-01'],
    window: { startDate: '2021-03-15', endDate: '2024-03-15', customRangeFallback: true },
  },
] as const)('$asked on $timeframe with $dates', ({ timeframe, asked, dates: [start, end], window }) => {
  vi.setSystemTime('2024-03-15T04:00Z')
  expect(normalizeBacktestWindow(timeframe, asked, start, end, SHANGHAI)).toMatchObject(window)
})
