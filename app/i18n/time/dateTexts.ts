// Dates as the user's language writes them. The times of bars are written by `zoneTexts.ts`.
import { getLocale, t } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS, type Locale } from '#app/i18n/locale.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { zonedDateTimeParts } from '#packages/core/markets/zones/zonedDate.ts'
import { displayTimeZone, SECONDARY_CLOCK } from './secondaryClock.ts'

/** Anything older is shown by its date. */
const MAX_RELATIVE_DAYS = 30

const DATE = { year: 'numeric', month: '2-digit', day: '2-digit' } as const
const TIME = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

const DATE_STYLES = {
  date: DATE,
  time: TIME,
  timeWithSeconds: { ...TIME, second: '2-digit' },
  dateTime: { ...DATE, ...TIME },
  dayOfYear: { month: 'short', day: 'numeric' },
  month: { month: 'long', year: 'numeric' },
  weekday: { weekday: 'short' },
  longDay: { weekday: 'long', month: 'long', day: 'numeric' },
} satisfies Record<string, Intl.DateTimeFormatOptions>

type DateValue = Date | number | string | null | undefined

interface DateOptions {
  locale?: Locale
  timeZone?: string
  fallback?: string
}

const formatters = new Map<string, Intl.DateTimeFormat>()

export function formatDate(
  value: DateValue,
  style: keyof typeof DATE_STYLES = 'date',
  { locale = getLocale(), timeZone, fallback = '' }: DateOptions = {},
): string {
  const date = readDate(value)
  if (!date) return fallback
  const key = [locale, style, timeZone].join('|')
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(LOCALE_LANGUAGE_TAGS[locale], { ...DATE_STYLES[style], timeZone })
    formatters.set(key, formatter)
  }
  return formatter.format(date)
}

/** A time in the future reads "just now", because clocks differ. */
export function formatRelativeTime(time: DateValue): string {
  const date = readDate(time)
  if (!date) return ''
  const ageMs = Date.now() - date.getTime()
  if (ageMs < MINUTE_MS) return t('platformUi.formatters.justNow')
  if (ageMs < HOUR_MS) return t('platformUi.formatters.minutesAgo', { minutes: Math.floor(ageMs / MINUTE_MS) })
  if (ageMs < DAY_MS) return t('platformUi.formatters.hoursAgo', { hours: Math.floor(ageMs / HOUR_MS) })
  const days = Math.floor(ageMs / DAY_MS)
  return days < MAX_RELATIVE_DAYS ? t('platformUi.formatters.daysAgo', { days }) : formatDate(date)
}

/** A length of time, such as "2 h 5 min". Days are rounded. */
export function formatTimeDiff(ms: number): string {
  const minutes = Math.round(ms / MINUTE_MS)
  if (ms < 60 * MINUTE_MS) return t('renderUi.measure.minutes', { value: minutes })
  if (ms >= DAY_MS) return t('renderUi.measure.days', { value: Math.round(ms / DAY_MS) })
  const [hours, mins] = [Math.floor(minutes / 60), minutes % 60]
  return mins > 0 ? t('renderUi.measure.hoursMinutes', { hours, mins }) : t('renderUi.measure.hours', { value: hours })
}

/**
 * "03-07 09:30" in the user's display zone. With `autoYear`, a date of another year begins with that year. With `autoDay`,
 * today's times have no date.
 */
export function formatShortDateTime(
  value: DateValue,
  { autoYear = false, autoDay = false, fallback = '' } = {},
): string {
  const date = readDate(value)
  const [parts, now] = [date?.getTime() ?? NaN, Date.now()].map((timeMs) =>
    zonedDateTimeParts(timeMs, displayTimeZone()),
  )
  if (!parts) return fallback
  const isThisYear = parts.yyyy === now?.yyyy
  const isToday = isThisYear && parts.mm === now.mm && parts.dd === now.dd
  const year = autoYear && !isThisYear ? `${parts.yyyy}-` : ''
  const day = autoDay && isToday ? '' : `${year}${parts.mm}-${parts.dd} `
  return `${day}${parts.hh}:${parts.mi}`
}

/** The time of today, the day of this year, or the whole date, in the user's display zone: for a list by time. */
export function formatListTime(value: DateValue): string {
  const timeZone = displayTimeZone()
  const date = readDate(value)
  const [parts, now] = [date?.getTime() ?? NaN, Date.now()].map((timeMs) => zonedDateTimeParts(timeMs, timeZone))
  if (!parts || parts.yyyy !== now?.yyyy) return formatDate(date, 'date', { timeZone })
  const isToday = parts.mm === now.mm && parts.dd === now.dd
  return formatDate(date, isToday ? 'time' : 'dayOfYear', { timeZone })
}

/** The whole date and time in the user's display zone, which it names, for the tooltip of a short one. */
export function describeDateTime(value: DateValue): string {
  const time = formatDate(value, 'dateTime', { timeZone: displayTimeZone() })
  return time && t(SECONDARY_CLOCK.lineKey, { time })
}

function readDate(value: DateValue): Date | undefined {
  const date = new Date(value ?? NaN)
  return Number.isNaN(date.getTime()) ? undefined : date
}
