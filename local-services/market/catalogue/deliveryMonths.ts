// Every product has a contract for every month. A month is counted as year × 12 + (month − 1).
import { dateOfDay, dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'

const EXPIRY_DAY_OF_MONTH = 15
const MONTHS_OF_DECADE = 120

/** Each contract's share of the product's volume, the nearest first. Those further out share the rest. */
const VOLUME_SHARES = [0.2, 0.55, 0.15, 0.06]
const FAR_VOLUME_SHARE = 0.005

/** Real traders often choose a later contract than the next ones. In January, steel is traded most for delivery in May. */
export const LISTED_MONTHS = 8
export const CONTRACT_LIFE_MONTHS = 12

export function expiryDay(month: number): Day {
  return dayOfDate(Math.floor(month / 12), (month % 12) + 1, EXPIRY_DAY_OF_MONTH)
}

export function nearestMonth(day: Day): number {
  const date = dateOfDay(day)
  return date.year * 12 + date.month - (date.day <= EXPIRY_DAY_OF_MONTH ? 1 : 0)
}

export function busiestMonth(day: Day): number {
  return nearestMonth(day) + VOLUME_SHARES.indexOf(Math.max(...VOLUME_SHARES))
}

export function volumeShare(month: number, day: Day): number {
  return VOLUME_SHARES[month - nearestMonth(day)] ?? FAR_VOLUME_SHARE
}

/** Returns the newest month with three digits such as the 702 of TA702 for which a contract has been listed by the day. */
export function newestMonthOf(digits: string, day: Day): number {
  const newest = nearestMonth(day) + LISTED_MONTHS - 1
  const monthOfDecade = Number(digits[0]) * 12 + Number(digits.slice(1)) - 1
  return newest - ((newest - monthOfDecade) % MONTHS_OF_DECADE)
}

/** Returns the year and month digits of a contract's code, such as the 2705 of RB2705. */
export function contractDigits(month: number): string {
  return String((Math.floor(month / 12) % 100) * 100 + (month % 12) + 1).padStart(4, '0')
}
