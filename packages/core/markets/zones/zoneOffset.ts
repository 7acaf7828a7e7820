// The only place that asks the platform about zones. Its formatter takes about 3 µs a call, so it is asked a few
// times for each week of a zone, and everything else is arithmetic. A zone that it does not know throws a RangeError.
import { DAY_MS, MINUTE_MS, type Day } from './days.ts'

export const UTC_PLUS_8_TIME_ZONES: ReadonlySet<string> = new Set([
  'Asia/Shanghai',
  'Asia/Hong_Kong',
  'Asia/Singapore',
  'Asia/Taipei',
])

const FIXED_OFFSET_MINUTES = new Map<string, number>([
  ['UTC', 0],
  ['Asia/Kolkata', 330],
  ['Asia/Tokyo', 540],
  ['Asia/Seoul', 540],
  ...[...UTC_PLUS_8_TIME_ZONES].map((zone) => [zone, 480] as const),
])

/** Short enough that no zone changes its clocks twice within it. */
const SPAN_MS = 7 * DAY_MS
const MAX_SPANS_PER_ZONE = 10_000
/** Times beyond this cannot be held by a `Date`, so they have no offset. */
const MAX_TIME_MS = 8.64e15 - SPAN_MS

interface Span {
  offsetBeforeMs: number
  changeMs: number
  offsetAfterMs: number
}

interface ChangingZone {
  formatter: Intl.DateTimeFormat
  spans: Map<number, Span>
}

const changingZones = new Map<string, ChangingZone>()

/** Returns how far the zone's wall clock is ahead of UTC at the instant. An invalid time gives NaN. */
export function zoneOffsetMs(timeMs: number, zone: string): number {
  if (!(Math.abs(timeMs) < MAX_TIME_MS)) return NaN
  const fixedMinutes = FIXED_OFFSET_MINUTES.get(zone)
  if (fixedMinutes !== undefined) return fixedMinutes * MINUTE_MS
  const span = spanAt(changingZone(zone), Math.floor(timeMs / SPAN_MS))
  return timeMs < span.changeMs ? span.offsetBeforeMs : span.offsetAfterMs
}

export function zonedDay(timeMs: number, zone: string): Day {
  return Math.floor((timeMs + zoneOffsetMs(timeMs, zone)) / DAY_MS)
}

/** Whole minutes after midnight on the zone's wall clock. */
export function zonedMinute(timeMs: number, zone: string): number {
  const wallMs = timeMs + zoneOffsetMs(timeMs, zone)
  return Math.floor((wallMs - Math.floor(wallMs / DAY_MS) * DAY_MS) / MINUTE_MS)
}

/**
 * When the zone's wall clock shows the minute of that day; 1440 and more run into the following days. A time that a
 * clock change repeats means its first occurrence, and one that it skips lies as far behind the change.
 */
export function instantOnDay(day: Day, minute: number, zone: string): number {
  const wallMs = day * DAY_MS + minute * MINUTE_MS
  const earlierOffsetMs = zoneOffsetMs(wallMs - DAY_MS, zone)
  const offsetMs = zoneOffsetMs(wallMs - earlierOffsetMs, zone)
  const isShown = offsetMs === earlierOffsetMs || zoneOffsetMs(wallMs - offsetMs, zone) === offsetMs
  return wallMs - (isShown ? offsetMs : earlierOffsetMs)
}

function changingZone(timeZone: string): ChangingZone {
  let zone = changingZones.get(timeZone)
  if (!zone) {
    zone = { formatter: new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' }), spans: new Map() }
    changingZones.set(timeZone, zone)
  }
  return zone
}

function spanAt({ formatter, spans }: ChangingZone, index: number): Span {
  let span = spans.get(index)
  if (!span) {
    if (spans.size >= MAX_SPANS_PER_ZONE) spans.clear()
    span = measureSpan(formatter, index * SPAN_MS)
    spans.set(index, span)
  }
  return span
}

function measureSpan(formatter: Intl.DateTimeFormat, startMs: number): Span {
  let beforeMs = startMs
  let changeMs = startMs + SPAN_MS
  const offsetBeforeMs = readOffsetMs(formatter, beforeMs)
  const offsetAfterMs = readOffsetMs(formatter, changeMs)
  if (offsetBeforeMs === offsetAfterMs) return { offsetBeforeMs, changeMs, offsetAfterMs }
  while (changeMs - beforeMs > 1) {
    const middleMs = beforeMs + Math.floor((changeMs - beforeMs) / 2)
    if (readOffsetMs(formatter, middleMs) === offsetBeforeMs) beforeMs = middleMs
    else changeMs = middleMs
  }
  return { offsetBeforeMs, changeMs, offsetAfterMs }
}

/** The formatter writes "GMT-04:00", and plain "GMT" for no offset. */
function readOffsetMs(formatter: Intl.DateTimeFormat, timeMs: number): number {
  const match = /GMT([-+−])(\d\d):(\d\d)/.exec(formatter.format(timeMs))
  if (!match) return 0
  return (match[1] === '+' ? 1 : -1) * (Number(match[2]) * 60 + Number(match[3])) * MINUTE_MS
}
