/*
 * Checks the daily limit flags along two paths that must agree. Each row becomes a rule and a
 * series, whose missing previous closes are filled before the whole series is flagged. The bars
 * are then read back and judged one at a time as live bars, each against a series that ends with
 * that bar. Both results are joined into one string, with a dash for a bar without a flag.
 */
import { expect, test } from 'vitest'
import { ChartBars } from './ChartBars.ts'
import { applyLimitFlags, fillPrevCloseInBatch, limitRuleFor, liveLimitFlag } from './limitFlags.ts'

const DAYS = ['2024-03-04T00:00', '2024-03-05T00:00', '2024-03-06T00:00']
/**
 * With a limit of 10 percent, 11 is the upper limit of 10 and 9.9 the lower limit of 11. The first
 * bar has no previous close, so it gets no flag.
 */
const STOCK = { code: '600519.SH', name: '贵州茅台', market: 'SH', timeframe: '1d', times: DAYS, closes: [10, 11, 9.9] }

// On the ex-dividend day 10.35 is exactly 10 percent below 11.5, so it would count as down if the
// given 10 didn't replace that close. On half a cent, 1.15 gives a limit of 1.265, which rounds up
// to 1.27, so 1.26 misses it.
test.each<Partial<typeof STOCK> & { title: string; flags: string; type?: string; previousCloses?: number[] }>([
  { title: 'a main-board stock', flags: '- up down' },
  { title: 'a cent short of the limit', closes: [10, 10.99, 9.9], flags: '- - -' },
  { title: 'a limit on half a cent', closes: [1.15, 1.26, 1.39], flags: '- - up' },
  {
    title: 'a fund, which is quoted in tenths of a cent',
    code: '159915.SZ',
    market: 'SZ',
    type: 'etf',
    closes: [0.604, 0.655, 0.721],
    flags: '- - up',
  },
  {
    title: 'forward-adjusted prices, which lie between those that are quoted',
    closes: [9.9137, 10.9047, 9.8145],
    flags: '- up down',
  },
  {
    title: 'an ex-dividend day, which counts from the lowered close',
    closes: [11.5, 10.35, 11.39],
    previousCloses: [NaN, 10, NaN],
    flags: '- - up',
  },
  {
    title: 'the minutes of an ex-dividend day',
    timeframe: '1m',
    times: ['2024-03-04T14:59', '2024-03-05T09:30', '2024-03-05T14:00'],
    closes: [11.5, 10.35, 11],
    previousCloses: [NaN, 10, NaN],
    flags: '- - up',
  },
  { title: 'special treatment', name: '*ST国华', closes: [10, 10.5, 10.4], flags: '- up -' },
  {
    title: 'ChiNext on both sides of its reform',
    code: '300750.SZ',
    market: 'SZ',
    times: ['2020-08-20T00:00', '2020-08-21T00:00', '2020-08-24T00:00'],
    flags: '- up -',
  },
  {
    title: "intraday bars, which go by the previous day's last close",
    timeframe: 'custom_90m',
    times: ['2024-03-04T09:30', '2024-03-04T14:00', '2024-03-05T09:30', '2024-03-05T11:00', '2024-03-05T14:00'],
    closes: [9, 10, 10.6, 11, 11],
    flags: '- - - up up',
  },
  { title: 'an index', code: '000001.SH', type: 'index', flags: '- - -' },
  { title: 'weekly bars', timeframe: '1W', flags: '- - -' },
  { title: 'bars of two days', timeframe: 'custom_2D', flags: '- - -' },
  { title: 'another market', code: '00700', market: 'HK', flags: '- - -' },
  { title: 'a foreign suffix and no market', code: 'AAPL.US', market: '', flags: '- - -' },
])('$title: $flags, in a whole series and bar by bar', ({ flags, type, previousCloses, ...given }) => {
  const { code, name, market, timeframe, times, closes } = { ...STOCK, ...given }
  const rule = limitRuleFor(code, name, market, timeframe, type)
  // NaN is falsy, so such a bar gets no `prevClose` of its own and leaves it to the filling step.
  const bars = new ChartBars(
    closes.map((close, i) => ({
      time: Date.parse(`${times[i]}+08:00`),
      open: close,
      high: close,
      low: close,
      close,
      volume: 1,
      ...(previousCloses?.[i] && { prevClose: previousCloses[i] }),
    })),
  )
  // This must come first, because flagging reads the previous closes.
  fillPrevCloseInBatch(bars)
  applyLimitFlags(bars, rule)
  const candles = closes.map((_, i) => bars.at(i)!)
  // The slice includes the bar itself, so the live bar replaces the last one instead of following
  // it.
  const live = candles.map((bar, i) => liveLimitFlag(bar, new ChartBars(candles.slice(0, i + 1)), rule))

  expect(candles.map(({ limitFlag }) => limitFlag ?? '-').join(' ')).toBe(flags)
  expect(live.map((flag) => flag ?? '-').join(' ')).toBe(flags)
})
