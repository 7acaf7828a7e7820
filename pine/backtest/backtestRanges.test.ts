/*
 * Checks which dates a backtest range stands for, with the clock set by hand so that "today" is
 * known. The cases cover counting back by calendar and by trading days, the instrument's time
 * zone, replays, and what becomes of a range that a timeframe does not offer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { calcPresetRangeDates, normalizeBacktestWindow, rangeStartBefore, windowInReplay } from './backtestRanges.ts'

const SHANGHAI = { market: 'SH', code: '600519' }

// Restores the real clock, so that no test inherits the date of another.
afterEach(() => vi.useRealTimers())

test.each([
  { range: '5d', start: '2024-05-24' },
  { range: '3mo', start: '2024-03-02' },
  { range: 'ytd', start: '2024-01-01' },
  { range: '3y', start: '2021-05-31' },
] as const)('$range begins on $start', ({ range, start }) => {
  // Noon on a Friday in Shanghai. Five trading days back skips a weekend, and 31 February runs on
  // to 2 March in a leap year.
  vi.setSystemTime('2024-05-31T04:00Z')
  expect(calcPresetRangeDates(range, SHANGHAI)).toEqual({ start, end: '2024-05-31' })
})

test('"1 day" goes back one trading day from the last that has opened, also in a replay and in a scan', () => {
  // 27 May is a Monday: before the open the last opened day is Friday the 24th, afterwards Monday
  // itself.
  const startOf = (time: string) => calcPresetRangeDates('1d', SHANGHAI, Date.parse(`2024-05-27T${time}+08:00`))?.start
  expect([startOf('09:00'), startOf('09:40')]).toEqual(['2024-05-23', '2024-05-24'])
  const later = { range: '1d', startDate: '2024-07-01', endDate: '2024-07-02' } as const
  expect(windowInReplay(later, '2024-05-27', SHANGHAI).startDate).toBe('2024-05-24')
  const lastBarMs = Date.parse('2024-05-27T09:40+08:00')
  expect(rangeStartBefore('1d', lastBarMs, SHANGHAI)).toBe(Date.parse('2024-05-24T09:40+08:00'))
})

test("today is the instrument's today", () => {
  // It is 10:00 on the 31st in Shanghai but still 22:00 on the 30th in New York.
  vi.setSystemTime('2024-05-31T02:00Z')
  expect(calcPresetRangeDates('1d', SHANGHAI)?.end).toBe('2024-05-31')
  expect(calcPresetRangeDates('1d', { market: 'US', code: 'AAPL' })?.end).toBe('2024-05-30')
})

test.each([
  { timeframe: '60m', asked: '6mo', dates: [], window: { range: '6m', startDate: '2023-09-15' } },
  { timeframe: '1m', asked: '1y', dates: [], window: { range: '5d', startDate: '2024-03-08' } },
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
