/*
 * Splits a time into the date and clock reading of a given zone, ready for labels.
 */
import { dateOfDay, twoDigits } from '#packages/core/markets/zones/days.ts'
import { zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'

/** A wall time for labels; all but the year have two digits. */
export interface TimeParts {
  readonly yyyy: number
  readonly mm: string
  readonly dd: string
  readonly hh: string
  readonly mi: string
}

export function timePartsInZone(time: number, zone: string): TimeParts {
  const { year, month, day } = dateOfDay(zonedDay(time, zone))
  // This counts from the zone's midnight: 23:05 is 1385, which gives 23 hours and leaves 5
  // minutes.
  const minute = zonedMinute(time, zone)
  return {
    yyyy: year,
    mm: twoDigits(month),
    dd: twoDigits(day),
    hh: twoDigits(Math.floor(minute / 60)),
    mi: twoDigits(minute % 60),
  }
}
