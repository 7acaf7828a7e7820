// Calculators see no trading calendar, so they read the sessions from the gaps between the bars.
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'

/** A gap of this length starts a new session. It is longer than any midday break and shorter than any night. */
const SESSION_GAP_MS = 6 * HOUR_MS

/** The bars from `start` up to, but without, `end`. */
export interface Session {
  start: number
  end: number
}

/** The lower quartile of the time differences: with two bars a day, the median can be the night. */
export function barSpacingMs(time: Column): number {
  const gaps = new Float64Array(time.length)
  let count = 0
  let shortest = Infinity
  let shortestCount = 0
  for (let i = 1; i < time.length; i++) {
    const gap = time[i]! - time[i - 1]!
    if (!(gap > 0)) continue
    gaps[count++] = gap
    if (gap < shortest) [shortest, shortestCount] = [gap, 0]
    if (gap === shortest) shortestCount++
  }
  if (count === 0) return DAY_MS
  // The shortest gap nearly always fills the quartile, which spares a sort that was half the time of VWAP.
  return shortestCount > count >> 2 ? shortest : gaps.subarray(0, count).sort()[count >> 2]!
}

/** Daily and longer bars make one session, and so does a market that never closes. */
export function splitSessions(time: Column, spacingMs: number): Session[] {
  const sessions: Session[] = []
  let start = 0
  for (let i = 1; i < time.length && spacingMs < DAY_MS; i++) {
    const gapMs = time[i]! - time[i - 1]!
    if (gapMs < SESSION_GAP_MS || gapMs <= spacingMs) continue
    sessions.push({ start, end: i })
    start = i
  }
  if (time.length > 0) sessions.push({ start, end: time.length })
  return sessions
}

/**
 * Each bar's time of day on the market's own clock, up to a constant. The clocks have changed when, over a weekend, a
 * session's first and last bar both move by an hour; of the live session only the first is known.
 */
export function marketTimeOfDayMs(time: Column, spacingMs: number): Column {
  const timesOfDay = new Float64Array(time.length)
  let clockShiftMs = 0
  let previous: Session | undefined
  for (const session of splitSessions(time, spacingMs)) {
    if (previous) clockShiftMs += clockChangeMs(time, previous, session)
    for (let i = session.start; i < session.end; i++) timesOfDay[i] = withinDay(time[i]! - clockShiftMs)
    previous = session
  }
  return timesOfDay
}

function clockChangeMs(time: Column, before: Session, after: Session): number {
  const movedMs = (from: number, to: number) => withinDay(time[to]! - time[from]! + DAY_MS / 2) - DAY_MS / 2
  const openMovedMs = movedMs(before.start, after.start)
  const isAfterWeekend = time[after.start]! - time[before.end - 1]! > DAY_MS
  const closeAgrees = after.end === time.length || movedMs(before.end - 1, after.end - 1) === openMovedMs
  return isAfterWeekend && Math.abs(openMovedMs) === HOUR_MS && closeAgrees ? openMovedMs : 0
}

function withinDay(ms: number): number {
  return ms - Math.floor(ms / DAY_MS) * DAY_MS
}
