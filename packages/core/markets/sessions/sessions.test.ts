/*
 * Checks the session code from several sides against the same sample instruments: the status at an
 * instant, windows by calendar date and by trading date, the session date of a trade, session
 * texts and the recognition of mainland futures. Inputs are wall-clock texts that `at` and `on`
 * turn into instants and days, and `wall` turns results back, so the tables read as local times.
 * Dates without a year are in 2026, and the expectations depend on that year's holidays.
 */
import { expect, test } from 'vitest'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { isCffexSymbol, isCnCommodityFuturesSymbol, isCnFuturesSymbol } from './futures/mainlandFutures.ts'
import { hasNightSessionOnDate } from './futures/nightSession.ts'
import { getMarketSessionStatus } from './getMarketSessionStatus.ts'
import { getSessionProfile } from './profiles/getSessionProfile.ts'
import { resolveSessionDate } from './resolveSessionDate.ts'
import { at, on, SAMPLES, wall, type SampleName } from './sessions.testing.ts'
import { defaultSessionString, parseSessionString } from './sessionString.ts'
import { sessionSegmentsForDate, sessionWindowsForDate } from './sessionWindows.ts'
import { sessionWindowsAround } from './sessionWindowsAround.ts'
import { tradingScheduleOf } from './TradingSchedule.ts'

// 2026-03-02 is a Monday. New York changes its clocks on 03-08 and 11-01.
test.each<[SampleName, now: string, reason: string, close: string, nextOpen: string]>([
  ['stock', '03-02 08:00', 'pre-open', 'none', '03-02 09:30'],
  ['stock', '03-02 09:30', 'open', '03-02 11:30', '03-02 13:00'],
  ['stock', '03-02 11:30', 'maintenance', 'none', '03-02 13:00'],
  ['stock', '03-02 15:00', 'closed', 'none', '03-03 09:30'],
  ['stock', '03-06 16:00', 'weekend', 'none', '03-09 09:30'],
  ['stock', '02-13 14:59', 'open', '02-13 15:00', '02-24 09:30'],
  ['stock', '10-01 10:00', 'holiday', 'none', '10-08 09:30'],
  ['copper', '03-02 23:00', 'open', '03-03 01:00', '03-03 09:00'],
  ['copper', '03-07 00:30', 'open', '03-07 01:00', '03-09 09:00'],
  ['copper', '03-09 00:30', 'pre-open', 'none', '03-09 09:00'],
  ['copper', '09-30 21:30', 'weekend', 'none', '10-08 09:00'],
  ['gold', '02-14 01:00', 'weekend', 'none', '02-24 09:00'],
  ['gold', '10-08 01:00', 'pre-open', 'none', '10-08 09:00'],
  ['spotGold', '03-02 19:55', 'open', '03-03 02:30', '03-03 09:00'],
  ['bondFuture', '03-02 15:10', 'open', '03-02 15:15', '03-03 09:15'],
  ['hongKong', '03-02 16:03', 'post-close-buffer', '03-02 16:00', '03-03 09:30'],
  ['hongKong', '03-02 16:10', 'closed', 'none', '03-03 09:30'],
  ['hongKong', '12-24 12:05', 'open', '12-24 12:10', '12-28 09:30'],
  ['us', '2025-01-09 10:00', 'holiday', 'none', '01-10 09:30'],
  ['us', '2025-07-03 10:00', 'open', '07-03 13:00', '07-07 09:30'],
  ['us', '2027-07-02 14:00', 'open', '07-02 16:00', '07-06 09:30'],
  ['usExtended', '03-06 19:00', 'open', '03-06 20:00', '03-09 04:00'],
  ['euro', '03-03 12:00', 'open', '03-06 17:00', '03-08 17:00'],
  ['euro', '11-01 16:59', 'pre-open', 'none', '11-01 17:00'],
  ['xau', '03-03 17:30', 'maintenance', 'none', '03-03 18:00'],
  ['corn', '03-02 21:00', 'open', '03-03 08:45', '03-03 09:30'],
  ['coin', '12-25 03:00', 'open', 'none', 'none'],
])('%s at %s: %s', (name, now, reason, close, nextOpen) => {
  // Both the input and the expected times are read on the wall clock of the instrument's own zone,
  // so the US rows are in New York time and the futures rows in Beijing time.
  const zone = getSessionProfile(SAMPLES[name]).timezone
  const status = getMarketSessionStatus(SAMPLES[name], at(now, zone))
  expect([status.reason, wall(status.nextCloseMs, zone), wall(status.nextOpenMs, zone)]).toEqual([
    reason,
    close,
    nextOpen,
  ])
  // The buffer after the close still counts as open, although its `nextCloseMs` already lies in
  // the past: Hong Kong at 16:03 reports 16:00.
  expect(status.open).toBe(reason === 'open' || reason === 'post-close-buffer')
})

test('by calendar date a night is split at midnight', () => {
  const profile = getSessionProfile(SAMPLES.copper)
  const friday = { year: 2026, month: 3, day: 6 }
  // The first piece is the tail of Thursday's night and the last one the start of Friday's.
  // Together they show that a calendar date can hold parts of two nights.
  expect(sessionSegmentsForDate(profile, friday)).toEqual(
    parseSessionString('0000-0100,0900-1015,1030-1130,1330-1500,2100-2400'),
  )
  // Saturday has no evening of its own and keeps just the hour left over from Friday's night.
  expect(sessionWindowsForDate(profile, at('03-07 12:00'))).toEqual([
    { startMs: at('03-07 00:00'), endMs: at('03-07 01:00') },
  ])
  expect(hasNightSessionOnDate(profile, friday)).toBe(true)
  expect(hasNightSessionOnDate(profile, { year: 2026, month: 4, day: 3 }), 'before a holiday Monday').toBe(false)
})

// Gold's Monday begins with the night of the Friday before, while 02-24, the first day after the
// spring holiday, has no night. The two US rows lie on either side of the clock change, so the
// same 09:30 opening moves from 14:30 to 13:30 UTC.
test.each<[SampleName, date: string, zone: string, windows: string[]]>([
  ['gold', '03-09', 'Asia/Shanghai', ['03-06 21:00 03-07 02:30', '03-09 09:00 03-09 10:15']],
  ['gold', '02-24', 'Asia/Shanghai', ['02-24 09:00 02-24 10:15', '02-24 10:30 02-24 11:30']],
  ['gold', '03-07', 'Asia/Shanghai', []],
  ['us', '03-06', 'UTC', ['03-06 14:30 03-06 21:00']],
  ['us', '03-09', 'UTC', ['03-09 13:30 03-09 20:00']],
  ['euro', '03-08', 'UTC', ['03-08 21:00 03-09 00:00']],
  ['xau', '03-09', 'UTC', ['03-09 00:00 03-09 21:00', '03-09 22:00 03-10 00:00']],
])('the trading day of %s on %s begins with these windows', (name, date, zone, expected) => {
  const windows = tradingScheduleOf(SAMPLES[name]).windowsOf(on(date)).slice(0, 2)
  expect(windows.map(({ startMs, endMs }) => `${wall(startMs, zone)} ${wall(endMs, zone)}`)).toEqual(expected)
})

// At 01:00 on Saturday 03-07, copper is at minute 60 of the night that began on Friday. 60 + 1440
// = 1500 is just that night's end, so the trade still counts, and the weekend moves it to Monday
// 03-09. At 01:00 on Wednesday 03-04 the calendar date is already the trading day and stays.
test.each<[SampleName, time: string, date: string]>([
  ['copper', '03-06 20:59', '03-06'],
  ['copper', '03-06 21:30', '03-09'],
  ['copper', '03-07 01:00', '03-09'],
  ['copper', '03-04 01:00', '03-04'],
  ['copper', '03-09 00:30', '03-09'],
  ['sugar', '03-02 23:00', '03-03'],
  ['indexFuture', '03-02 21:30', '03-02'],
  ['us', '03-03 04:00', '03-02'],
  ['coin', '03-03 07:59', '03-02'],
])('%s at %s in Beijing belongs to %s', (name, time, date) => {
  const sample = SAMPLES[name]
  expect(resolveSessionDate(at(time), sample.market, sample.symbol)).toBe(`2026-${date}`)
  // `resolveSessionDate` and the trading schedule find the date by separate ways, so each row
  // holds them to the same answer.
  expect(dateKeyOfDay(tradingScheduleOf(sample).tradingDayOf(at(time)))).toBe(`2026-${date}`)
})

test('after the closing print of a night the session date is the calendar date again', () => {
  // One millisecond past 01:00 the minute count is slightly above 1500, so the night no longer
  // holds. The date falls back to the Saturday, although that is no trading day.
  expect(resolveSessionDate(at('03-07 01:00') + 1, 'FUT', 'CU2605.SHF')).toBe('2026-03-07')
})

// The first two rows show an exchange code and an empty market both ending at mainland hours.
// XX9999 is an unknown product and gets the plain futures text without a night.
test.each([
  ['XSHE', '', '', '0930-1130,1300-1500'],
  ['', '', '', '0930-1130,1300-1500'],
  ['SHFE', 'cu2605.SHF', '', '2100-0100,0900-1015,1030-1130,1330-1500'],
  ['FUTURES', 'AU(T+D).SGE', '', '1950-0230,0900-1130,1330-1530'],
  ['FUTURES', 'XX9999.DCE', '', '0900-1015,1030-1130,1330-1500'],
  ['FX', 'AAPL', 'stock', '0930-1600'],
  ['FX', 'AAPL', '', '0000-2400'],
])('the session text of %s %s %s', (market, symbol, type, text) => {
  expect(defaultSessionString(market, symbol, type)).toBe(text)
})

// Copper has no night on 09-30, the eve of the October holiday, so the next window after 15:00
// ends on 10-08. Hong Kong loses its afternoon on 12-24, because 13:00 lies after the early close.
// The coin's windows end at each midnight, since windows are not joined here.
test.each<[SampleName, now: string, ends: string[]]>([
  ['copper', '09-30 00:30', ['09-30 01:00', '09-30 10:15', '09-30 11:30', '09-30 15:00', '10-08 10:15']],
  ['us', '11-25 15:00', ['11-25 16:00', '11-27 13:00', '11-30 16:00']],
  ['hongKong', '12-24 09:00', ['12-24 12:00', '12-28 12:00']],
  ['coin', '03-06 12:00', ['03-07 00:00', '03-08 00:00']],
])('the windows of a session text: %s from %s', (name, now, ends) => {
  const sample = SAMPLES[name]
  const zone = getSessionProfile(sample).timezone
  const segments = parseSessionString(defaultSessionString(sample.market, sample.symbol))
  const windows = sessionWindowsAround(sample, at(now, zone), segments, zone)
  expect(windows.slice(0, ends.length).map(({ endMs }) => wall(endMs, zone))).toEqual(ends)
})

test('mainland futures are recognised in every spelling', () => {
  // The exchange may stand before the contract, inside a longer prefix or after it, in either
  // case. The last symbol names another exchange and must not match.
  expect(['CFFEX.IF2512', 'KQ.m@CFFEX.T', 'xx2512.cffex', 'TA605.ZCE'].map((symbol) => isCffexSymbol(symbol))).toEqual([
    true,
    true,
    true,
    false,
  ])
  // Here the exchange comes from the market argument, in the next check from the symbol's suffix.
  // Either one is enough.
  expect(isCnCommodityFuturesSymbol('ZCE', 'SR605')).toBe(true)
  expect(isCnCommodityFuturesSymbol('', 'SR605.ZCE')).toBe(true)
  // A CFFEX contract is a mainland future but not a commodity, so this check and the next must
  // differ for the same input.
  expect(isCnCommodityFuturesSymbol('FUTURES', 'CFFEX.IF2512')).toBe(false)
  expect(isCnFuturesSymbol('FUTURES', 'CFFEX.IF2512')).toBe(true)
  // "T" is also the product code of the bond future sample, so the market has to rule it out.
  expect(isCnFuturesSymbol('US', 'T')).toBe(false)
})
