/*
 * Turns a time into text by a letter pattern. The time is first split into calendar fields at the
 * given offset, in minutes; then one pass over the pattern replaces quoted parts and runs of
 * letters, and leaves other characters as they are. The length of a run reaches the letter's
 * formatter as its width.
 */
import { twoDigits } from '#packages/core/markets/zones/days.ts'
import { dayOfYear, isoWeekNumber, zonedCalendarFields, type CalendarFields } from './zonedTime.ts'

const MONTH_NAMES = 'January February March April May June July August September October November December'.split(' ')
const WEEKDAY_NAMES = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ')

/** A quoted part, in which two quotes stand for one, or a run of one pattern letter. */
const TOKEN = /'((?:[^']|'')*)'|([yMdDEuwHkKhmsSaZXz])\2*/g

/** `width` is how often the letter is repeated. */
type LetterFormat = (fields: CalendarFields, width: number, offset: number) => string

const LETTER_FORMATS: Record<string, LetterFormat> = {
  // For 2024, "yy" gives "24" and "yyyy" gives "2024".
  y: ({ year }, width) => pad(width === 2 ? year % 100 : year, width),
  M: ({ month }, width) => (width >= 3 ? shorten(MONTH_NAMES[month - 1]!, width) : pad(month, width)),
  d: ({ day }, width) => pad(day, width),
  D: (fields, width) => pad(dayOfYear(fields), width),
  E: ({ weekday }, width) => shorten(WEEKDAY_NAMES[weekday]!, width),
  // Sunday is 0 in the fields but 7 here, so the week runs from Monday as 1.
  u: ({ weekday }, width) => pad(weekday || 7, width),
  w: (fields, width) => pad(isoWeekNumber(fields), width),
  H: ({ hour }, width) => pad(hour, width),
  // Midnight is 24 for `k` and 0 for `H`. Likewise `h` writes 12 where `K` writes 0.
  k: ({ hour }, width) => pad(hour || 24, width),
  K: ({ hour }, width) => pad(hour % 12, width),
  h: ({ hour }, width) => pad(hour % 12 || 12, width),
  m: ({ minute }, width) => pad(minute, width),
  s: ({ second }, width) => pad(second, width),
  // At most three places are filled from the left, and further ones with zeros behind: 7 ms is
  // "007" for "SSS" and "00700" for "SSSSS".
  S: ({ millisecond }, width) => pad(millisecond, Math.min(width, 3)).padEnd(width, '0'),
  a: ({ hour }) => (hour < 12 ? 'AM' : 'PM'),
  Z: (_, width, offset) => formatUtcOffset(offset, width >= 3 ? ':' : ''),
  X: (_, width, offset) => {
    if (offset === 0) return 'Z'
    const text = formatUtcOffset(offset, width >= 3 ? ':' : '')
    // A single "X" keeps sign and hours alone: "+0530" becomes "+05".
    return width === 1 ? text.slice(0, 3) : text
  },
  z: (_, _width, offset) => `GMT${formatUtcOffset(offset, ':')}`,
}

/** Formats a time by a pattern such as "yyyy-MM-dd'T'HH:mm". A time that is no date gives the empty text. */
export function formatPineTime(time: number, pattern: string, offset: number): string {
  const fields = zonedCalendarFields(time, offset)
  if (Number.isNaN(fields.year)) return ''
  return pattern.replace(TOKEN, (token, quoted: string | undefined, letter: string) => {
    // `quoted` is undefined for a run of letters, but an empty text for two bare quotes, hence the
    // comparison with undefined. A letter added to `TOKEN` needs an entry in `LETTER_FORMATS`, or
    // this call fails.
    if (quoted === undefined) return LETTER_FORMATS[letter]!(fields, token.length, offset)
    return quoted === '' ? "'" : quoted.replaceAll("''", "'")
  })
}

function formatUtcOffset(minutes: number, separator: ':' | ''): string {
  // Sign and size are kept apart, because rounding a negative number down would give the wrong
  // hour: -210 is "-03:30".
  const size = Math.abs(minutes)
  return `${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(size / 60))}${separator}${twoDigits(size % 60)}`
}

function pad(value: number, width: number): string {
  return String(value).padStart(width, '0')
}

function shorten(name: string, width: number): string {
  return width >= 4 ? name : name.slice(0, 3)
}
