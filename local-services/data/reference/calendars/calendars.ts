// The same calendars by which the simulated markets trade.
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import { compactDate } from '#local-services/data/dates.ts'
import {
  daysOf,
  readDay,
  type Dataset,
  type DatasetRequest,
  type DayRange,
} from '#local-services/data/reference/Dataset.ts'
import { readChoice, readText } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import { mapLazily } from '#local-services/http/succeedWithList.ts'
import { INFOWAY_MARKETS } from '#packages/core/markets/calendars/infowayMarkets.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, dateOfDay, dayOfDate, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { clockText, describeBreaks, describeHours } from './describeHours.ts'

/**
 * Counts each year as a leap year, 10,980 days in all, so that thirty whole years fit wherever
 * they start.
 */
const MAX_RANGE_DAYS = 30 * 366

/** Maps each exchange, as the datasets spell it, to our own market code. */
const EXCHANGES: Record<string, string> = { SSE: 'SH', SZSE: 'SZ', BSE: 'BJ', HKEX: 'HK' }
/**
 * Maps the market names that callers send to our own codes. The whole mainland goes by the
 * calendar of SH.
 */
const MARKETS: Record<string, string> = {
  CN: 'SH',
  ...Object.fromEntries(OVERSEAS_MARKETS.map((market) => [INFOWAY_MARKETS[market], market])),
}

export const tradeCalendar: Dataset = (request) => {
  // No exchange in the query means SSE.
  const exchange = readChoice('exchange', upperText(request.query['exchange']) || 'SSE', Object.keys(EXCHANGES))
  const schedule = tradingScheduleOf({ market: EXCHANGES[exchange] })
  const range = readRange(request, 'start_date', 'end_date')
  // Each row is made when it is read, which matters for a range of many years. Closed days have
  // rows too, with `is_open` 0 and the trading day before them.
  const rows = mapLazily(daysOf(range), (day) => ({
    exchange,
    cal_date: compactDate(day),
    is_open: Number(schedule.isTradingDay(day)),
    pretrade_date: compactDate(schedule.previousTradingDay(day)),
  }))
  return { rows, range }
}

/** The half days are among the trading days too. */
export const tradingDays: Dataset = (request) => {
  // Unlike the exchange above, the market has no default.
  const market = readChoice('market', upperText(request.query['market']), Object.keys(MARKETS))
  const schedule = tradingScheduleOf({ market: MARKETS[market] })
  const range = readRange(request, 'beginDay', 'endDay')
  const open = daysOf(range).filter((day) => schedule.isTradingDay(day))
  // The whole range makes a single row. A trading day that has an entry in the calendar counts as
  // a half day; it stays in `trade_days` and is named again in `half_trade_days`.
  const row = {
    market,
    beginDay: compactDate(range.first),
    endDay: compactDate(range.last),
    trade_days: open.map(compactDate),
    half_trade_days: open.filter((day) => schedule.calendar?.has(dateKeyOfDay(day))).map(compactDate),
  }
  return { rows: [row], range }
}

export const marketHours: Dataset = () => ({
  rows: Object.entries(MARKETS).map(([market, code]) => {
    const { timezone, weeklySchedule } = tradingScheduleOf({ market: code }).profile
    // Monday stands for the week. Each session gives an entry, so a market with a midday break has
    // two.
    const schedules = weeklySchedule.mon.map(({ startMinute, endMinute }) => ({
      type: 'regular',
      begin_time: clockText(startMinute),
      end_time: clockText(endMinute),
    }))
    return { market, timezone, trade_schedules: schedules }
  }),
})

/** The summaries are lists of lines in the language of `lang`. */
export const tradingSchedule: Dataset = ({ market, query, nowMs }) => {
  // Any other value, or none, means English.
  const language = query['lang'] === 'zh-CN' ? 'zh' : 'en'
  const found = lookUp(market.catalogueAt(nowMs), readText('symbol', query['symbol']))
  // Today is asked of each schedule by itself, since one moment can fall on different trading days
  // in different markets.
  const rows = found.map(({ displaySymbol, schedule }) => ({
    symbol: displaySymbol,
    is_24_7: schedule.profile.is247 === true,
    session: schedule.profile.label,
    timezone: schedule.profile.timezone,
    trading_hours: { summary: describeHours(schedule.profile.weeklySchedule, language) },
    break_time: { summary: describeBreaks(schedule.profile.weeklySchedule, language) },
    holidays: { dates: holidaysFrom(schedule, schedule.tradingDayOf(nowMs)) },
  }))
  return { rows }
}

/**
 * A closed day that is today still counts. Entries other than `closed` are left out, and a
 * schedule without a calendar gives an empty list.
 */
function holidaysFrom({ calendar }: TradingSchedule, today: Day): string[] {
  const closed = [...(calendar ?? [])].filter(([date, entry]) => entry === 'closed' && dayOfDateKey(date) >= today)
  return closed.map(([date]) => date).sort()
}

/** This year, unless the query says otherwise. */
function readRange({ market, query, nowMs }: DatasetRequest, firstName: string, lastName: string): DayRange {
  // The year comes from the catalogue's day and not straight from the clock.
  const { year } = dateOfDay(market.catalogueAt(nowMs).day)
  // Each end has its own default: a first day of 1 March 2026 alone gives the range from there to
  // 31 December, provided that the current year is 2026.
  const first = readDay(query, firstName) ?? dayOfDate(year, 1, 1)
  const last = readDay(query, lastName) ?? dayOfDate(year, 12, 31)
  if (last - first > MAX_RANGE_DAYS)
    throw invalid(`${lastName} may lie ${MAX_RANGE_DAYS} days after ${firstName} at most.`)
  return { first, last }
}
