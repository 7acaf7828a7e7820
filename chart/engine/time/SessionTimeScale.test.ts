/*
 * Checks that slots and times convert into each other for several markets and timeframes. A helper
 * loads bars into a fresh scale and returns both conversions bound to them, so a case needs only
 * readable times and slot numbers. Tables cover slots beyond a single bar and times around several
 * bars; a sweep then checks order and round trips far from the data. The last tests cover the
 * typical interval and the market's time zone.
 */
import { expect, test } from 'vitest'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { SessionTimeScale } from './SessionTimeScale.ts'

const STOCK = { market: 'SH', symbol: '600519.SH', utcOffset: '+08:00' }
const COPPER = { market: 'FUTURES', symbol: 'CU2605', utcOffset: '+08:00' }
const HONG_KONG = { market: 'HK', symbol: '00700.HK', utcOffset: '+08:00' }
/**
 * Written in UTC, the New York open at 09:30 is 14:30 in winter and 13:30 in summer time.
 */
const US = { market: 'US', symbol: 'AAPL', utcOffset: 'Z' }
/**
 * The market code equals that of PAIR, and openScale passes no details, so the symbol alone must
 * tell the two apart.
 */
const COIN = { market: 'FX', symbol: 'BTC/USDT', utcOffset: 'Z' }
const PAIR = { market: 'FX', symbol: 'EUR/USD', utcOffset: 'Z' }

/** Times are written "03-06 14:55" or "03-06", in 2026, whose 6 March is a Friday. */
function openScale({ market, symbol, utcOffset }: typeof STOCK, timeframe: string, barTimes: string[]) {
  // A bare date leaves slice(6) empty and so means midnight at the offset; "03-06" at +08:00 is
  // 16:00 UTC on 5 March.
  const parse = (text: string) => Date.parse(`2026-${text.slice(0, 5)}T${text.slice(6) || '00:00'}${utcOffset}`)
  const bars = new ChartBars(
    barTimes.map((text) => ({ time: parse(text), open: 1, high: 1, low: 1, close: 1, volume: 0 })),
  )
  const scale = new SessionTimeScale()
  // This must precede the interval: a single bar has no gaps, so the interval falls back to the
  // timeframe set here.
  scale.setMarketContext(market, timeframe, symbol)
  const interval = scale.computeTypicalInterval(bars)
  return {
    scale,
    interval,
    parse,
    timeAt: (index: number) => scale.indexToTime(index, bars, interval),
    indexAt: (time: number) => scale.timeToIndex(time, bars, interval),
  }
}

// Each case has one bar at index 0, so all other slots come from the grid. For instance, -48 goes
// back one trading day of 5m bars, four hours of 12 slots.
test.each([
  { name: 'over lunch', of: STOCK, timeframe: '5m', bar: '03-06 11:25', slots: 1, time: '03-06 13:00' },
  { name: 'over a weekend', of: STOCK, timeframe: '5m', bar: '03-06 14:55', slots: 1, time: '03-09 09:30' },
  { name: 'back over a weekend', of: STOCK, timeframe: '5m', bar: '03-09 09:30', slots: -48, time: '03-06 09:30' },
  { name: 'into a holiday', of: STOCK, timeframe: '5m', bar: '09-30 14:55', slots: 1, time: '10-01 09:30' },
  { name: 'over the morning break', of: COPPER, timeframe: '15m', bar: '03-06 10:00', slots: 1, time: '03-06 10:30' },
  { name: 'into Friday night', of: COPPER, timeframe: '15m', bar: '03-06 14:45', slots: 1, time: '03-06 21:00' },
  { name: 'into Saturday morning', of: COPPER, timeframe: '15m', bar: '03-06 23:45', slots: 1, time: '03-07 00:00' },
  { name: 'from the night to Monday', of: COPPER, timeframe: '15m', bar: '03-07 00:45', slots: 1, time: '03-09 09:00' },
  {
    name: 'after a closing auction',
    of: HONG_KONG,
    timeframe: '5m',
    bar: '03-05 16:00',
    slots: 1,
    time: '03-06 09:30',
  },
  { name: 'into summer time', of: US, timeframe: '30m', bar: '03-06 20:30', slots: 1, time: '03-09 13:30' },
  { name: 'a coin into Saturday', of: COIN, timeframe: '1h', bar: '03-06 23:00', slots: 1, time: '03-07 00:00' },
  { name: 'days over a weekend', of: STOCK, timeframe: '1d', bar: '03-06', slots: 1, time: '03-09' },
  { name: 'days back over weekends', of: US, timeframe: '1d', bar: '03-09', slots: -6, time: '02-27' },
  { name: 'a coin by days', of: COIN, timeframe: '1d', bar: '03-06', slots: 1, time: '03-07' },
  { name: 'a week that began late', of: STOCK, timeframe: '1w', bar: '04-07', slots: 1, time: '04-13' },
  { name: 'months', of: STOCK, timeframe: '1mo', bar: '01-05', slots: 2, time: '03-01' },
  { name: 'quarters', of: US, timeframe: '1q', bar: '10-01', slots: -2, time: '04-01' },
])('empty slots lie where bars will come: $name', ({ of, timeframe, bar, slots, time }) => {
  const { timeAt, indexAt, parse } = openScale(of, timeframe, [bar])
  expect(new Date(timeAt(slots))).toEqual(new Date(parse(time)))
  expect(indexAt(parse(time))).toBe(slots)
})

// Between loaded bars the index rises by at most one: 10:00 is six slots after 09:30 but maps to
// 1. After the last bar every slot counts: 13:00 is index 2, 24 slots on is Monday 09:30, hence
// 26.
test.each([
  {
    of: STOCK,
    timeframe: '5m',
    bars: ['03-06 09:30', '03-06 11:25', '03-06 13:00'],
    indices: {
      '03-05 14:57': -1,
      '03-06 08:00': 0,
      '03-06 09:34': 0,
      '03-06 10:00': 1,
      '03-06 12:00': 2,
      '03-06 13:04': 2,
      '03-06 13:06': 3,
      '03-07 12:00': 26,
    },
  },
  {
    of: STOCK,
    timeframe: '1d',
    bars: ['03-02', '03-03', '03-06'],
    indices: { '02-27 10:00': -1, '02-28': 0, '03-02 23:00': 0, '03-04': 2, '03-06 14:00': 2, '03-07': 3 },
  },
  {
    of: COPPER,
    timeframe: '1d',
    bars: ['03-05', '03-06'],
    indices: { '03-05 14:00': 0, '03-05 21:30': 1, '03-06 21:30': 2 },
  },
  {
    of: HONG_KONG,
    timeframe: '5m',
    bars: ['03-05 15:55', '03-05 16:00'],
    indices: { '03-05 16:03': 1, '03-05 20:00': 2 },
  },
])(
  'a time maps to the bar that holds it, in a gap to the next: $of.symbol $timeframe',
  ({ of, timeframe, bars, indices }) => {
    const { indexAt, parse } = openScale(of, timeframe, bars)
    expect(Object.fromEntries(Object.keys(indices).map((text) => [text, indexAt(parse(text))]))).toEqual(indices)
  },
)

test.each([STOCK, COPPER, HONG_KONG, US, COIN, PAIR])(
  'slots of $symbol ascend and map back, years away too',
  (instrument) => {
    for (const timeframe of ['1m', '1h', '4h', '1d', '1w', '1mo']) {
      // The pattern needs m or h at the end, so "1mo" gets a midnight bar like the days and weeks.
      const { timeAt, indexAt } = openScale(instrument, timeframe, [timeframe.match(/[mh]$/) ? '03-06 14:00' : '03-06'])
      // Even around the clock, five million minutes are more than nine years.
      const far = timeframe === '1m' ? 5_000_000 : 400
      for (const index of Array.from({ length: 300 }, (_, i) => [i - 150, i - far, i + far]).flat()) {
        // The comparison is strict, so two neighbouring slots with the same start fail.
        expect(timeAt(index + 1), `${timeframe} ${index}`).toBeGreaterThan(timeAt(index))
        expect(indexAt(timeAt(index)), timeframe).toBe(index)
      }
    }
  },
)

test('the typical interval is the upper median of the gaps', () => {
  // The gaps are 1, 10, 2 and 3 minutes, in order 1, 2, 3, 10, and index 4 >> 1 picks 3. Sorted as
  // text, the milliseconds would give 1 minute instead.
  const { interval } = openScale(COIN, '1s', [
    '03-06 00:00',
    '03-06 00:01',
    '03-06 00:11',
    '03-06 00:13',
    '03-06 00:16',
  ])
  expect(interval).toBe(3 * 60_000)
})

test('times read in the zone of the market, unless another is asked for', () => {
  const { scale, parse } = openScale(US, '5m', [])
  // New York is at UTC-4 from 8 March 2026, so 03:05 UTC is still 23:05 of the day before.
  expect(scale.getTimeParts(parse('03-09 03:05'))).toEqual({ yyyy: 2026, mm: '03', dd: '08', hh: '23', mi: '05' })
  expect(scale.getTimeParts(parse('03-09 03:05'), 'Asia/Shanghai')).toMatchObject({ dd: '09', hh: '11' })
})

test.each([
  { market: 'FX', symbol: 'XAU/USD', type: 'forex', zone: 'America/New_York' },
  { market: 'FX', symbol: 'EUR/USD', type: 'forex', zone: 'UTC' },
  { market: 'FX', symbol: 'BTC/USDT', type: 'crypto', zone: 'UTC' },
  { market: 'SZ', symbol: '000001', type: 'stock', zone: 'Asia/Shanghai' },
])('$symbol is read by the clock that the status bar shows: $zone', ({ market, symbol, type, zone }) => {
  const scale = new SessionTimeScale()
  scale.setMarketContext(market, '4h', symbol, { market, symbol, type })
  expect(scale.getMarketTimezone()).toBe(zone)
})
