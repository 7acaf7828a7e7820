/*
 * Checks where longer bars begin, how bars are joined into them and how trading days are counted.
 * Candles are made by hand and handed straight to barBuckets.ts, so the results hang on market
 * clocks and hours alone. The expected starts follow Shanghai hours, while countTradingDays goes
 * by the schedule of the symbol it is given.
 */
import { expect, test } from 'vitest'
import { aggregateBarsToTimeframe, bucketStartTime, countTradingDays } from './barBuckets.ts'

const at = (text: string) => Date.parse(`2001-01-${text}+08:00`)

// Intraday bars count from the start of their session, not from the full hour: 11:15 is 105
// minutes after 09:30, one whole hour fits, so the bar starts at 10:30. 14 January 2001 was a
// Sunday, so its week starts on Monday the 8th.
test.each([
  ['30m', '10T13:15', '10T13:00'],
  ['1h', '10T11:15', '10T10:30'],
  ['1h', '10T13:00', '10T13:00'],
  ['1d', '10T14:45', '10T00:00'],
  ['1w', '14T10:00', '08T00:00'],
  ['1w', '08T09:30', '08T00:00'],
])('the %s bar that holds %s starts at %s', (timeframe, time, start) => {
  expect(bucketStartTime(at(time), timeframe)).toBe(at(start))
})

test('bars are joined by day, whatever the calendar says of it', () => {
  // 24 January 2001 was a holiday, on which a moved question may well trade.
  const times = ['23T14:45', '24T09:30', '24T09:45'].map(at)
  const bars = times.map((time, i) => ({ time, open: i, high: i + 2, low: i, close: i + 1, volume: 10 }))
  expect(aggregateBarsToTimeframe(bars, '1d')).toMatchObject([
    { time: at('23T00:00'), volume: 10 },
    { time: at('24T00:00'), open: 1, high: 4, low: 1, close: 3, volume: 20 },
  ])
  const source = { symbol: { code: 'Q12', name: '', market: 'SH', type: 'stock' } as const, candles: bars }
  // The bar at afterIndex is not counted: after bar 0 the other two both lie on the 24th, which
  // makes one day, and after bar 2 the slice is empty.
  expect([countTradingDays(source, 0, 2), countTradingDays(source, 2, 2)]).toEqual([1, 0])
})

test('a session in New York is one day, although midnight passes in Shanghai', () => {
  // 16:30Z is already 00:30 on the 7th in Shanghai, but 11:30 on the 6th in New York.
  const candles = ['14:30Z', '16:30Z', '20:45Z'].map((time) => {
    return { time: Date.parse(`2026-01-06T${time}`), open: 1, high: 1, low: 1, close: 1, volume: 1 }
  })
  expect(
    countTradingDays({ symbol: { code: 'AAPL', name: 'Apple', market: 'US', type: 'stock' }, candles }, -1, 2),
  ).toBe(1)
})

test.each([
  { name: 'a day that left its limit again', timeframe: '1d', flags: ['up', undefined], expected: undefined },
  { name: 'a day that closes there', timeframe: '1d', flags: [undefined, 'down'], expected: 'down' },
  { name: 'a week', timeframe: '1w', flags: ['up', 'up'], expected: undefined },
] as const)('the limit flag of $name: $expected', ({ timeframe, flags, expected }) => {
  const bars = flags.map((limitFlag, i) => {
    const bar = { time: at(`10T09:${30 + 15 * i}`), open: 1, high: 1, low: 1, close: 1, volume: 1 }
    return limitFlag ? { ...bar, limitFlag } : bar
  })
  expect(aggregateBarsToTimeframe(bars, timeframe)[0]!.limitFlag).toBe(expected)
})
