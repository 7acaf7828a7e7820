import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { getHolidayCalendar, type HolidayCalendar } from './holidayCalendars.ts'

/** This covers about 45 years, so that a pass through a whole history does not evict its own first days. */
const MAX_DAYS = 16_384

/**
 * Caches a value for each day that is derived from a profile's holiday calendar. The values are dropped when that
 * calendar is replaced.
 */
export class DayCache<Value extends object> {
  private readonly values = new Map<Day, Value>()
  private calendar: HolidayCalendar | undefined

  constructor(
    private readonly profileId: SessionProfileId,
    private readonly compute: (day: Day) => Value,
  ) {}

  get(day: Day): Value {
    const calendar = getHolidayCalendar(this.profileId)
    if (calendar !== this.calendar || this.values.size > MAX_DAYS) {
      this.values.clear()
      this.calendar = calendar
    }
    let value = this.values.get(day)
    if (!value) {
      value = this.compute(day)
      this.values.set(day, value)
    }
    return value
  }
}
