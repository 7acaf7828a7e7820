// The ranges of a backtest: which of them a timeframe offers, and which dates each one means. A date is the
// instrument's own, so that a preset covers the same bars wherever the user sits.
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import {
  dateKeyOfDay,
  dateOfDay,
  DAY_MS,
  dayOfDate,
  dayOfDateKey,
  type CalendarDate,
  type Day,
} from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDateParts } from '#packages/core/markets/zones/zonedDate.ts'
import type { BacktestRange } from './BacktestConfig.ts'

/** A range as anybody may ask for it, with the spellings that no timeframe offers. */
type RangePreset = BacktestRange | '3mo' | '6mo' | 'ytd' | '5y'

/** "YYYY-MM-DD". Both days are included. */
export interface WindowDates {
  start: string
  end: string
}

export interface BacktestWindow {
  range: BacktestRange
  /** Both are empty for "all". */
  startDate: string
  endDate: string
  /** The custom dates were not valid, and the default ones stand in for them. */
  customRangeFallback?: true
}

interface RangeOptions {
  available: readonly BacktestRange[]
  default: BacktestRange
}

export const EARLIEST_CUSTOM_RANGE_DATE = '1970-01-02'

/** Message keys. */
export const BACKTEST_RANGE_LABELS: Record<RangePreset, string> = {
  '1d': 'scriptStudio.range.day',
  '5d': 'scriptStudio.range.fiveDays',
  '1mo': 'scriptStudio.range.month',
  '3m': 'scriptStudio.range.threeMonths',
  '3mo': 'scriptStudio.range.threeMonths',
  '6m': 'scriptStudio.range.sixMonths',
  '6mo': 'scriptStudio.range.sixMonths',
  ytd: 'scriptStudio.range.yearToDate',
  '1y': 'scriptStudio.range.year',
  '3y': 'scriptStudio.range.threeYears',
  '5y': 'scriptStudio.range.fiveYears',
  all: 'scriptStudio.range.all',
  custom: 'scriptStudio.range.custom',
}

const DEFAULT_INSTRUMENT = { market: 'SH' }

/** What a preset counts back from. */
interface RangeEnd {
  date: CalendarDate
  /** The last trading day that has opened. */
  tradingDay: Day
  schedule: TradingSchedule
}

const tradingDaysBack =
  (count: number) =>
  ({ tradingDay, schedule }: RangeEnd) =>
    Array.from({ length: count }).reduce<Day>((day) => schedule.previousTradingDay(day), tradingDay)
/** A day that the earlier month lacks runs on into the next: 31 May less three months is 3 March. */
const monthsBack =
  (months: number) =>
  ({ date }: RangeEnd) =>
    dayOfDate(date.year, date.month - months, date.day)

const FIRST_DAYS: Record<Exclude<RangePreset, 'all' | 'custom'>, (end: RangeEnd) => Day> = {
  '1d': tradingDaysBack(1),
  '5d': tradingDaysBack(5),
  '1mo': monthsBack(1),
  '3m': monthsBack(3),
  '3mo': monthsBack(3),
  '6m': monthsBack(6),
  '6mo': monthsBack(6),
  ytd: ({ date }) => dayOfDate(date.year, 1, 1),
  '1y': monthsBack(12),
  '3y': monthsBack(36),
  '5y': monthsBack(60),
}

const ALIASES: Partial<Record<RangePreset, BacktestRange>> = { '3mo': '3m', '6mo': '6m' }

const LONG_TERM: RangeOptions = { available: ['1y', '3y', 'all'], default: 'all' }
const OPTIONS_BY_TIMEFRAME = new Map<string, RangeOptions>([
  ['1m', { available: ['1d', '5d'], default: '5d' }],
  ['5m', { available: ['5d', '1mo'], default: '1mo' }],
  ['15m', { available: ['1mo', '3m'], default: '3m' }],
  ['30m', { available: ['3m'], default: '3m' }],
  ['1h', { available: ['3m', '6m'], default: '3m' }],
  ['4h', { available: ['6m', '1y'], default: '6m' }],
  ['1d', { available: ['1y', '3y', 'all', 'custom'], default: 'all' }],
  ['1w', LONG_TERM],
  ['1mo', LONG_TERM],
  ['1q', LONG_TERM],
  ['1y', LONG_TERM],
])
const OTHER_OPTIONS: RangeOptions = { available: ['1y'], default: '1y' }

export function backtestRangeOptionsForTimeframe(timeframe: string): RangeOptions {
  return OPTIONS_BY_TIMEFRAME.get(normalizeTimeframe(timeframe)) ?? OTHER_OPTIONS
}

/** The window ends today. "all" and "custom" have no dates of their own. */
export function calcPresetRangeDates(
  range: RangePreset,
  symbol?: SessionInstrument | null,
  nowMs = Date.now(),
): WindowDates | undefined {
  if (range === 'all' || range === 'custom') return undefined
  const date = zonedDateParts(nowMs, marketTimeZone(symbol))
  const schedule = tradingScheduleOf(symbol ?? DEFAULT_INSTRUMENT)
  const firstDay = FIRST_DAYS[range]({ date, tradingDay: schedule.lastOpenedDay(nowMs), schedule })
  return { start: dateKeyOfDay(firstDay), end: dateKeyOfDay(dayOfDate(date.year, date.month, date.day)) }
}

/** The moment one preset's span before `endMs`, at the same time of day. */
export function rangeStartBefore(range: keyof typeof FIRST_DAYS, endMs: number, symbol: SessionInstrument): number {
  const date = zonedDateParts(endMs, 'UTC')
  const schedule = tradingScheduleOf(symbol)
  const tradingDay = schedule.tradingDayOf(endMs)
  const lastDay = countsTradingDays(range) ? tradingDay : dayOfDate(date.year, date.month, date.day)
  return endMs - (lastDay - FIRST_DAYS[range]({ date, tradingDay, schedule })) * DAY_MS
}

export function getDefaultCustomDates(symbol?: SessionInstrument | null, nowMs = Date.now()): WindowDates {
  return calcPresetRangeDates('3y', symbol, nowMs)!
}

export function isValidCustomRange(start = '', end = ''): boolean {
  const firstDay = dayOfDateKey(start)
  return firstDay >= dayOfDateKey(EARLIEST_CUSTOM_RANGE_DATE) && firstDay <= dayOfDateKey(end)
}

/** Returns the window that a run really covers. A range that the timeframe does not offer becomes its default. */
export function normalizeBacktestWindow(
  timeframe: string,
  requested: RangePreset,
  customStart = '',
  customEnd = '',
  symbol?: SessionInstrument | null,
  nowMs = Date.now(),
): BacktestWindow {
  const options = backtestRangeOptionsForTimeframe(timeframe)
  const range = options.available.find((offered) => offered === (ALIASES[requested] ?? requested)) ?? options.default
  if (range !== 'custom') {
    const dates = calcPresetRangeDates(range, symbol, nowMs)
    return { range, startDate: dates?.start ?? '', endDate: dates?.end ?? '' }
  }
  if (isValidCustomRange(customStart, customEnd)) return { range, startDate: customStart, endDate: customEnd }
  const { start, end } = getDefaultCustomDates(symbol, nowMs)
  return { range, startDate: start, endDate: end, customRangeFallback: true }
}

/** In a replay a preset keeps its length and ends on the last revealed day. Custom dates are cut off there. */
export function windowInReplay(window: BacktestWindow, endDate: string, symbol: SessionInstrument): BacktestWindow {
  const { range } = window
  if (endDate >= window.endDate) return window
  if (range === 'custom' && window.startDate <= endDate) return { ...window, endDate }
  const lastDay = dayOfDateKey(endDate)
  const lengthDays = dayOfDateKey(window.endDate) - dayOfDateKey(window.startDate)
  const firstDay = countsTradingDays(range)
    ? FIRST_DAYS[range]({ date: dateOfDay(lastDay), tradingDay: lastDay, schedule: tradingScheduleOf(symbol) })
    : lastDay - lengthDays
  return { ...window, startDate: dateKeyOfDay(firstDay), endDate }
}

function countsTradingDays(range: RangePreset): range is '1d' | '5d' {
  return range === '1d' || range === '5d'
}
