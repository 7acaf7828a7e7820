// The ranges of a backtest: which of them a timeframe offers, and which dates each one means. A date is the
// instrument's own, so that a preset covers the same bars wherever the user sits.
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import {
  dateKeyOfDay,
  DAY_MS,
  dayOfDate,
  dayOfDateKey,
  type CalendarDate,
  type Day,
} from '#packages/core/markets/zones/days.ts'
import { marketTimeZone, type ZonedInstrument } from '#packages/core/markets/zones/marketTimeZone.ts'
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

const daysBack = (days: number) => (today: CalendarDate) => dayOfDate(today.year, today.month, today.day - days)
/** A day that the earlier month lacks runs on into the next: 31 May less three months is 3 March. */
const monthsBack = (months: number) => (today: CalendarDate) => dayOfDate(today.year, today.month - months, today.day)

const FIRST_DAYS: Record<Exclude<RangePreset, 'all' | 'custom'>, (today: CalendarDate) => Day> = {
  '1d': daysBack(1),
  '5d': daysBack(5),
  '1mo': monthsBack(1),
  '3m': monthsBack(3),
  '3mo': monthsBack(3),
  '6m': monthsBack(6),
  '6mo': monthsBack(6),
  ytd: ({ year }) => dayOfDate(year, 1, 1),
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
  symbol?: ZonedInstrument | null,
  nowMs = Date.now(),
): WindowDates | undefined {
  if (range === 'all' || range === 'custom') return undefined
  const today = zonedDateParts(nowMs, marketTimeZone(symbol))
  return { start: dateKeyOfDay(FIRST_DAYS[range](today)), end: dateKeyOfDay(daysBack(0)(today)) }
}

/** The moment one preset's span before `endMs`, at the same time of day. */
export function rangeStartBefore(range: keyof typeof FIRST_DAYS, endMs: number): number {
  const lastDay = zonedDateParts(endMs, 'UTC')
  return endMs - (daysBack(0)(lastDay) - FIRST_DAYS[range](lastDay)) * DAY_MS
}

export function getDefaultCustomDates(symbol?: ZonedInstrument | null, nowMs = Date.now()): WindowDates {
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
  symbol?: ZonedInstrument | null,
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
export function windowInReplay(window: BacktestWindow, endDate: string): BacktestWindow {
  if (endDate >= window.endDate) return window
  if (window.range === 'custom' && window.startDate <= endDate) return { ...window, endDate }
  const lengthDays = dayOfDateKey(window.endDate) - dayOfDateKey(window.startDate)
  return { ...window, startDate: dateKeyOfDay(dayOfDateKey(endDate) - lengthDays), endDate }
}
