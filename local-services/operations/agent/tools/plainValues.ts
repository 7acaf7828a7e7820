// Values that a language model writes in another form than a tool takes. Only what can mean a single thing is read.
import { colorCalled } from '#local-services/operations/agent/requests/reading/colorCalled.ts'
import { findChartTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { calendarDateKey } from '#packages/core/markets/zones/days.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

const FLAGS: Record<string, boolean> = {
  true: true,
  yes: true,
  on: true,
  1: true,
  false: false,
  no: false,
  off: false,
  0: false,
}
const NUMBER = /^[+-]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?$/
const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const MONTH = `(?<month>${MONTHS.join('|')})[a-z]*\\.?`
const LATE_DAY = '(?<day>1[3-9]|2\\d|3[01])'
/** "03/04/2026" could be two days, and is left alone. No month has the number of a late day. */
const DATES = [
  /^(?<year>\d{4})(?:[-/.]|年 ?)(?<month>\d{1,2})(?:[-/.]|月 ?)(?<day>\d{1,2})(?!\d)日?/,
  /^(?<year>(?:19|20)\d\d)(?<month>[01]\d)(?<day>[0-3]\d)(?!\d)/,
  new RegExp(String.raw`^(?<month>\d{1,2})/${LATE_DAY}/(?<year>\d{4})(?!\d)`),
  new RegExp(String.raw`^${LATE_DAY}[/.](?<month>\d{1,2})[/.](?<year>\d{4})(?!\d)`),
  new RegExp(String.raw`^${MONTH} (?<day>\d{1,2})(?:st|nd|rd|th)?,? (?<year>\d{4})(?!\d)`, 'i'),
  new RegExp(String.raw`^(?<day>\d{1,2})(?:st|nd|rd|th)? ${MONTH},? (?<year>\d{4})(?!\d)`, 'i'),
]
/** "1 week", "week" or "W". A single "M" could be a minute. */
const CALENDAR_TIMEFRAME = /^(\d*)[ -]?(d|day|w|wk|week|mon|month|quarter|year)s?$/i
const CALENDAR_UNITS: Record<string, string> = { d: 'd', w: 'w', m: 'mo', q: 'q', y: 'y' }

/** "5", "1,700" and "$240", but not "5 days". */
export function numberIn(text: string): number | undefined {
  const plain = text
    .trim()
    .replace(/^[$¥€£₩]\s*/, '')
    .replace('−', '-')
  return NUMBER.test(plain) ? Number(plain.replaceAll(',', '')) : undefined
}

/** "True" and "off", but not "maybe". */
export function flagIn(text: string): boolean | undefined {
  const plain = text.trim().toLowerCase()
  return Object.hasOwn(FLAGS, plain) ? FLAGS[plain] : undefined
}

/** "red" and "#f00" as "#rrggbb", and any other text as it is. The colors are those of requests in words. */
export function plainColor(text: string): string {
  const plain = text.trim()
  if (/^#[\da-f]{3}$/i.test(plain)) return plain.replaceAll(/[\da-f]/gi, '$&$&')
  return colorCalled(plain) ?? text
}

/** The list or record that is written as JSON. */
export function recordIn(text: string): object | undefined {
  const value = /^\s*[[{]/.test(text) ? parseJson(text) : undefined
  return typeof value === 'object' && value !== null ? value : undefined
}

/**
 * Returns settings as their owner takes them, who alone knows which of them are numbers, flags or lists. `isTaken` tells
 * whether a single one is valid. Those that are valid in no form stay as they are.
 */
export function settingsIn<Value>(
  given: Readonly<Record<string, Value>>,
  isTaken: (settings: Record<string, unknown>) => boolean,
): Record<string, Value> {
  const inForm = (name: string, value: Value) => {
    const plain = plainValue(value)
    const forms = [value, plain, [plain].flat(), Array.isArray(plain) && plain.length === 1 ? plain[0] : plain]
    return (forms.find((form) => isTaken({ [name]: form })) ?? value) as Value
  }
  return Object.fromEntries(Object.entries(given).map(([name, value]) => [name, inForm(name, value)]))
}

/** What a text, or each text of a list, stands for. */
export function plainValue(value: unknown): unknown {
  const plain = typeof value === 'string' ? (recordIn(value) ?? numberIn(value) ?? flagIn(value) ?? value) : value
  return Array.isArray(plain) ? plain.map(plainValue) : plain
}

/** Writes a date at the beginning of a text as "2026-12-15", and leaves the rest as it is. */
export function withPlainDate(text: string): string {
  for (const pattern of DATES) {
    const match = pattern.exec(text.trim())
    if (!match) continue
    const { year, month, day } = match.groups as Record<'year' | 'month' | 'day', string>
    const monthNumber = Number(month) || MONTHS.indexOf(month.toLowerCase()) + 1
    return calendarDateKey(Number(year), monthNumber, Number(day)) + text.trim().slice(match[0].length)
  }
  return text
}

/** The id of a timeframe such as "1D", "60m" or "daily". Only "1M" has a letter whose case matters: "5M" could be both. */
export function timeframeIn(text: string): string {
  const plain = text.trim()
  const [, count, unit] = CALENDAR_TIMEFRAME.exec(plain) ?? []
  const id = normalizeTimeframe(unit ? (count || '1') + CALENDAR_UNITS[unit[0]!.toLowerCase()] : plain)
  if (BUILTIN_TIMEFRAME_IDS.includes(id) || splitCustomTimeframe(id) || /\dM$/.test(plain)) return id
  const builtIn = nameAmong(BUILTIN_TIMEFRAME_IDS, plain)
  if (builtIn) return builtIn
  const { timeframe, word = '' } = findChartTimeframe(plain) ?? {}
  return timeframe && word.length === plain.length ? timeframe : text
}

/** The one of several names that a text stands for, whatever its case, and whether its words are joined by "_" or not at all. */
export function nameAmong(names: readonly string[], text: string): string | undefined {
  if (names.includes(text)) return text
  const alike = names.filter((name) => bare(name) === bare(text))
  return alike.length === 1 ? alike[0] : undefined
}

/** Arguments that a tool calls one way, and most models another. */
const SAME_ARGUMENTS = [
  ['instrumentId', 'instrumentIds', 'instrument', 'instruments', 'symbol', 'symbols', 'ticker', 'tickers'],
  ['interval', 'timeframe', 'timeframes'],
]

/** Like `nameAmong`, for the names of arguments: "symbol" can only mean the one that names an instrument. */
export function argumentAmong(names: readonly string[], text: string): string | undefined {
  const exact = nameAmong(names, text)
  if (exact) return exact
  const isAlike = (name: string) =>
    name === `${text}s` ||
    text === `${name}s` ||
    SAME_ARGUMENTS.some((same) => same.includes(name) && same.includes(text))
  const alike = names.filter(isAlike)
  return alike.length === 1 ? alike[0] : undefined
}

function bare(name: string): string {
  return name.toLowerCase().replaceAll(/[\s_-]+/g, '')
}

/** The name that has the most in common with a text: for whoever has guessed at it. */
export function nearestName(names: readonly string[], text: string): string {
  const wanted = pairsOf(text)
  const score = (name: string) => {
    const pairs = pairsOf(name)
    return [...pairs].filter((pair) => wanted.has(pair)).length / (pairs.size + wanted.size)
  }
  return names.reduce((best, name) => (score(name) > score(best) ? name : best))
}

/** Each two letters that stand side by side. */
function pairsOf(text: string): Set<string> {
  const letters = bare(text)
  return new Set(Array.from({ length: Math.max(0, letters.length - 1) }, (_, index) => letters.slice(index, index + 2)))
}
