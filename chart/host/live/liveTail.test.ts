/*
 * Checks three decisions about a chart's newest bars without opening a chart: which neighbouring
 * bars have a hole between them, how often a lasting hole is asked for, and what a quote may do to
 * a one-minute tail. Times are written as Beijing clock times and "now" is passed in, so no case
 * depends on the machine's zone or clock. The gap and quote cases are independent of one another.
 * The retry test is a sequence, because reportSeriesGaps keeps its attempts at module level and
 * each report builds on those before it.
 */
import { describe, expect, test, vi } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { barAt } from '#state/workspace/workspace.testing.ts'
import { findSeriesGaps } from './seriesGaps.ts'
import { deriveQuoteTailBar } from './useQuoteTailBars.ts'
import { reportSeriesGaps } from './useSeriesAudit.ts'

const STOCK: StockInfo = { code: '600519', name: 'Stock', market: 'SH', type: 'stock' }
const GOLD: StockInfo = { code: 'AU9999.SHF', name: 'Gold', market: 'FUTURES', type: 'futures' }

/**
 * The offset is part of the parsed string, so "03-03 10:00" gives the same instant in whatever
 * zone the tests run.
 */
const beijing = (time: string) => Date.parse(`2026-${time.replace(' ', 'T')}+08:00`)

// 6 March 2026 is a Friday and 9 March a Monday. From Friday 14:50 to Monday 09:30 is 4000
// minutes, so 3999 one-minute bars count as missing, which is still under the limit of 20,000; the
// hole is reported because trading went on after 14:51.
test.each([
  { name: 'a missing minute', symbol: STOCK, timeframe: '1m', times: ['03-03 10:00', '03-03 10:02'], holes: 1 },
  { name: 'the lunch break', symbol: STOCK, timeframe: '1m', times: ['03-03 11:29', '03-03 13:00'], holes: 0 },
  { name: 'the night', symbol: STOCK, timeframe: '1m', times: ['03-03 14:59', '03-04 09:30'], holes: 0 },
  { name: 'a hole before the close', symbol: STOCK, timeframe: '1m', times: ['03-06 14:50', '03-09 09:30'], holes: 1 },
  { name: 'a weekend', symbol: STOCK, timeframe: '1d', times: ['03-06 00:00', '03-09 00:00'], holes: 0 },
  { name: 'a missing day', symbol: STOCK, timeframe: '1d', times: ['03-03 00:00', '03-05 00:00'], holes: 1 },
  {
    name: 'a weekend after a night session',
    symbol: GOLD,
    timeframe: '1d',
    times: ['03-06 00:00', '03-09 00:00'],
    holes: 0,
  },
  { name: 'a hole after midnight', symbol: GOLD, timeframe: '5m', times: ['03-06 23:55', '03-09 09:00'], holes: 1 },
])('the audit finds $holes in $name', ({ symbol, timeframe, times, holes }) => {
  const bars = times.map((time) => barAt(beijing(time)))
  expect(findSeriesGaps(symbol, timeframe, bars, 3)).toHaveLength(holes)
})

test('a hole that stays is asked for three times, with a pause between, and again once the series was whole', ({
  onTestFinished,
}) => {
  vi.stubGlobal('window', new EventTarget())
  onTestFinished(() => void vi.unstubAllGlobals())
  const hole = [{ previousBarTime: 1, receivedBarTime: 3, gapBars: 1 }]
  const report = (second: number, findings = hole) =>
    reportSeriesGaps({ chartId: 'chart-0', symbol: STOCK, timeframe: '1m', findings, now: second * SECOND_MS })
  // With a pause of 30 seconds, second 10 is too early, while 30 and 60 are just late enough.
  // Second 90 finds three attempts used up. The empty findings at 150 delete the series' entry, so
  // the hole at 151 counts as a first attempt again.
  expect([
    report(0),
    report(10),
    report(30),
    report(60),
    report(90),
    report(120),
    report(150, []),
    report(151),
  ]).toEqual([
    'dispatched',
    'cooldown-skipped',
    'dispatched',
    'dispatched',
    'budget-exhausted-reported',
    'already-reported',
    'clean',
    'dispatched',
  ])
})

describe('a quote on a one-minute chart', () => {
  const start = beijing('03-03 10:00')
  const forming = barAt(start, 10, { _factState: 'forming', _quoteTimestamp: start + 20 * SECOND_MS })
  // The defaults describe a quote that does move the bar: ten seconds newer than the bar's own,
  // with a volume one above the baseline. A case overrides just what it is about.
  const derive = ({ second = 30, ageMs = 0, volume = 101, isOpen = true, last = forming }) => {
    const timestamp = start + second * SECOND_MS
    const quote = { price: 11, timestamp, volume, baselineVolume: 100 }
    return deriveQuoteTailBar({ candles: [last], quote, nowMs: timestamp + ageMs, isOpenAt: () => isOpen })
  }

  test('moves the forming bar, and opens the next one with its first trade', () => {
    expect(derive({})).toMatchObject({ kind: 'update', candle: { time: start, open: 10, high: 11, close: 11 } })
    // Second 61 falls into the minute from 10:01, after the forming bar has ended, so a new bar
    // opens at the quote's price.
    expect(derive({ second: 61 })).toMatchObject({
      kind: 'create',
      candle: { time: start + MINUTE_MS, open: 11, volume: 0 },
    })
  })

  test.each([
    { name: "is older than the bar's own", second: 10 },
    { name: 'is minutes old', ageMs: 3 * MINUTE_MS },
    { name: 'comes after the close', second: 61, isOpen: false },
    { name: 'brings no trade into a new minute', second: 61, volume: 100 },
    { name: 'belongs to a closed bar', last: { ...forming, _factState: 'final' } as Candle },
  ])('changes nothing when it $name', (input) => {
    expect(derive(input)).toBeNull()
  })
})
