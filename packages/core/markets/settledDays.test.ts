/*
 * Checks which trade date counts as final at a given instant, how review dates and daily candles
 * are matched to trade dates, and how such dates are written. Each instant is fixed in the test,
 * so the results do not depend on the current time.
 */
import { expect, test } from 'vitest'
import {
  cutCandlesAtTradeDate,
  isMarketTradingDay,
  latestSettledTradeDate,
  reviewTradeDateOf,
  type SettledMarket,
} from './settledDays.ts'
import { compactTradeDate, dashedTradeDate, shiftDateText, tradeDateKeyOfTime } from './zones/tradeDates.ts'

// The New York rows show that the limit is 18:00 local time: 22:59:59 UTC is 17:59:59 in winter,
// but 22:00 UTC is already 18:00 in summer. Round the clock, a day is final at the midnight after
// it, so Sunday is final as Monday begins.
test.each<{ name: string; market: SettledMarket; at: string; settled: string }>([
  { name: 'the mainland before 19:00', market: 'CN', at: '2026-03-03T18:59:59+08:00', settled: '2026-03-02' },
  { name: 'the mainland from 19:00', market: 'CN', at: '2026-03-03T19:00:00+08:00', settled: '2026-03-03' },
  { name: 'a Monday noon after a weekend', market: 'CN', at: '2026-03-02T12:00:00+08:00', settled: '2026-02-27' },
  { name: 'the end of the spring holiday', market: 'CN', at: '2026-02-24T12:00:00+08:00', settled: '2026-02-13' },
  { name: 'Hong Kong from 17:00', market: 'HK', at: '2026-03-03T17:00:00+08:00', settled: '2026-03-03' },
  { name: 'New York in winter', market: 'US', at: '2026-03-03T22:59:59Z', settled: '2026-03-02' },
  { name: 'New York in summer', market: 'US', at: '2026-07-01T22:00:00Z', settled: '2026-07-01' },
  { name: 'round the clock, a Sunday', market: 'GLOBAL', at: '2026-03-02T00:00:00Z', settled: '2026-03-01' },
])('the latest final day: $name', ({ market, at, settled }) => {
  expect(latestSettledTradeDate(Date.parse(at), market)).toBe(settled)
})

test('a review date stands for the latest trade date that is final', () => {
  const noon = Date.parse('2026-03-03T12:00:00+08:00')
  const dates = ['2026-03-03', '2026-03-09', '2026-03-01', '2026-13-01']
  // At noon 03-03 is not final yet, so it and the later 03-09 both give 03-02. Sunday 03-01 goes
  // back to Friday 02-27, and month 13 gives an empty text.
  expect(dates.map((date) => reviewTradeDateOf(date, noon))).toEqual(['2026-03-02', '2026-03-02', '2026-02-27', ''])
  expect(['2026-12-25', 'soon'].map((date) => isMarketTradingDay('US', date))).toEqual([false, false])
})

test('a daily candle belongs to the day of its own market', () => {
  // 15:00 UTC is midnight in Seoul, so these candles begin on 03-13 and 03-14 there. Read as UTC
  // dates, both would pass the cut.
  const bars = ['2026-03-12T15:00Z', '2026-03-13T15:00Z'].map((time) => ({ time: Date.parse(time) }))
  expect(cutCandlesAtTradeDate({ market: 'KR', code: '005930' }, bars, '2026-03-13')).toEqual([bars[0]])
})

test('trade dates are written in two forms', () => {
  expect([compactTradeDate('2026-03-03'), compactTradeDate('20260230'), dashedTradeDate(' 20260303 ')]).toEqual([
    '20260303',
    '',
    '2026-03-03',
  ])
  // 16:00 UTC is midnight in Beijing, where the next date has begun.
  expect(tradeDateKeyOfTime(Date.parse('2026-03-02T16:00:00Z'))).toBe('20260303')
  expect(shiftDateText('2026-03-01', -1)).toBe('2026-02-28')
})
