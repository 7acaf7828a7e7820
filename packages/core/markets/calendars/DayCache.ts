import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { getHolidayCalendar, type HolidayCalendar } from './holidayCalendars.ts'

/** About 45 years: a walk through a whole history must not push its own first days out. */
const MAX_DAYS = 16_384

/** Remembers something for each day that follows from a profile's holiday calendar, until that is replaced. */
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
