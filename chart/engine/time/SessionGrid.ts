import type { Column } from '#packages/core/bars/BarColumns.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, type Day, DAY_MS, MINUTE_MS, weekdayOfDay } from '#packages/core/markets/zones/days.ts'
import { zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { lastAtOrBefore, type SlotGrid } from './slotMapping.ts'

/** A week of one-minute bars around the clock takes 160 kB. */
const MAX_CACHED_WEEKS = 64
const MAX_WEEKS_TO_REGULAR = 26

/** The slots of one week of trading dates, starting on Sunday. Clocks change on Sundays, before any market opens. */
interface Week {
  readonly starts: Column
  readonly ends: Column
}

/** The slot that holds a time or, in a gap, the next one. */
interface Place {
  readonly sunday: Day
  readonly position: number
}

/**
 * The intraday slots of an instrument, cut by the shared bar grid. Holidays count as ordinary days, so every week
 * has the same number of slots and a time ten years away costs no more than tomorrow.
 */
export class SessionGrid implements SlotGrid {
  private readonly schedule: TradingSchedule
  private readonly minutes: number
  private readonly weeks = new LruMap<Day, Week>(MAX_CACHED_WEEKS)

  constructor(schedule: TradingSchedule, minutes: number) {
    this.schedule = schedule
    this.minutes = minutes
  }

  timeAt(barTime: number, slots: number): number {
    const from = this.place(barTime)
    const perWeek = this.week(from.sunday).starts.length
    const target = from.position + (slots > 0 && !this.holds(from, barTime) ? slots - 1 : slots)
    const weeks = Math.floor(target / perWeek)
    const { starts } = this.week(from.sunday + weeks * 7)
    // Where hours are cut by UTC's clock, summer time can cost a week a slot at the edge of a session.
    return starts[Math.min(target - weeks * perWeek, starts.length - 1)]!
  }

  slotsTo(barTime: number, time: number): number {
    const from = this.place(barTime)
    const to = this.place(time)
    const slots = ((to.sunday - from.sunday) / 7) * this.week(from.sunday).starts.length + to.position - from.position
    if (time < barTime || this.holds(from, barTime)) return slots
    // A bar outside the sessions, such as a closing auction, is a slot of its own.
    return time < barTime + this.minutes * MINUTE_MS && !this.holds(to, time) ? 0 : slots + 1
  }

  private holds({ sunday, position }: Place, time: number): boolean {
    return this.week(sunday).starts[position]! <= time
  }

  private place(time: number): Place {
    const day = Math.floor(time / DAY_MS)
    let sunday = day - weekdayOfDay(day)
    if (time >= this.week(sunday).ends.at(-1)!) sunday += 7
    return { sunday, position: lastAtOrBefore(this.week(sunday).ends, time) + 1 }
  }

  private week(sunday: Day): Week {
    let week = this.weeks.get(sunday)
    if (!week) {
      week = cutWeek(this.schedule, sunday, this.minutes)
      this.weeks.set(sunday, week)
    }
    return week
  }
}

function cutWeek(schedule: TradingSchedule, sunday: Day, minutes: number): Week {
  const pattern = nearestRegularWeek(schedule, sunday)
  const days = Array.from({ length: 7 }, (_, i) => barsOfDay(schedule, pattern + i, minutes))
  const shiftMs = (sunday - pattern) * DAY_MS
  return {
    starts: joinShifted(
      days.map(({ starts }) => starts),
      shiftMs,
    ),
    ends: joinShifted(
      days.map(({ ends }) => ends),
      shiftMs,
    ),
  }
}

function joinShifted(parts: readonly Column[], shiftMs: number): Column {
  const joined = new Float64Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) for (let i = 0; i < part.length; i++) joined[at++] = part[i]! + shiftMs
  return joined
}

/** Returns the week itself, or the nearest one without a holiday whose clocks show the same time. */
function nearestRegularWeek(schedule: TradingSchedule, sunday: Day): Day {
  const offsetOf = (week: Day) => zoneOffsetMs((week + 3) * DAY_MS, schedule.profile.timezone)
  for (let weeks = 0; weeks <= MAX_WEEKS_TO_REGULAR; weeks++) {
    for (const week of [sunday - weeks * 7, sunday + weeks * 7]) {
      if (isRegularWeek(schedule, week) && offsetOf(week) === offsetOf(sunday)) return week
    }
  }
  return sunday
}

/** Whether the week has no holiday. The check starts on the Friday before, whose night session opens the week. */
function isRegularWeek({ calendar }: TradingSchedule, sunday: Day): boolean {
  for (let day = sunday - 2; day < sunday + 7; day++) if (calendar?.has(dateKeyOfDay(day))) return false
  return true
}
