/** A weekday mask has bit d set when weekday d trades; 0 is Sunday. */
export const EVERY_WEEKDAY = 0b111_1111

export function isTradingWeekday(mask: number, weekday: number): boolean {
  return (mask & (1 << (((weekday % 7) + 7) % 7))) !== 0
}

/** The trading days among those `from` to `to` days after the weekday, both included. */
export function countTradingWeekdays(mask: number, weekday: number, from: number, to: number): number {
  if (to < from) return 0
  const weeks = Math.floor((to - from + 1) / 7)
  let count = weeks * daysPerWeek(mask)
  for (let offset = from + weeks * 7; offset <= to; offset++) if (isTradingWeekday(mask, weekday + offset)) count++
  return count
}

/** How many calendar days from the weekday the `count`-th trading day lies. The mask must not be empty. */
export function tradingDaysToCalendarDays(mask: number, weekday: number, count: number, direction: 1 | -1): number {
  const weeks = Math.floor((count - 1) / daysPerWeek(mask))
  let days = weeks * 7
  let left = count - weeks * daysPerWeek(mask)
  while (left > 0) if (isTradingWeekday(mask, weekday + ++days * direction)) left--
  return days
}

function daysPerWeek(mask: number): number {
  let count = 0
  for (let weekday = 0; weekday < 7; weekday++) if (isTradingWeekday(mask, weekday)) count++
  return count
}
