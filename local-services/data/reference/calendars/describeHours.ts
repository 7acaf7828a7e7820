/*
 * Turns a weekly schedule into short lines of text, in Chinese or English. Sessions and breaks go
 * through the same grouping in `describeWeek`; the two exported functions differ just in the
 * segments they hand to it for a day.
 */
import type { SessionSegment, WeeklySchedule } from '#packages/core/markets/sessions/SessionProfile.ts'
import { twoDigits } from '#packages/core/markets/zones/days.ts'

type Language = 'zh' | 'en'

/**
 * The order matters, because only neighbours in this list can share a line; Saturday and Sunday
 * stand at opposite ends and never join.
 */
const WEEKDAYS = [
  { key: 'sun', zh: '周日', en: 'Sun' },
  { key: 'mon', zh: '周一', en: 'Mon' },
  { key: 'tue', zh: '周二', en: 'Tue' },
  { key: 'wed', zh: '周三', en: 'Wed' },
  { key: 'thu', zh: '周四', en: 'Thu' },
  { key: 'fri', zh: '周五', en: 'Fri' },
  { key: 'sat', zh: '周六', en: 'Sat' },
] as const

/** Lines such as "Mon–Fri 09:30–12:00, 13:00–16:00". */
export function describeHours(week: WeeklySchedule, language: Language): string[] {
  return describeWeek((day) => week[day], language)
}

export function describeBreaks(week: WeeklySchedule, language: Language): string[] {
  // After `slice(1)`, `next` is segment i + 1 and `week[day][i]` the one before it. Sessions
  // 09:30–12:00 and 13:00–16:00 give the break 12:00–13:00; a single session gives none.
  return describeWeek(
    (day) =>
      week[day].slice(1).map((next, i) => ({ startMinute: week[day][i]!.endMinute, endMinute: next.startMinute })),
    language,
  )
}

/**
 * Minute 570 is 09:30, and 1440 is 24:00, as hours do not wrap at midnight.
 */
export function clockText(minute: number): string {
  return `${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`
}

/** Neighbouring days with the same times share a line. */
function describeWeek(
  segmentsOn: (day: keyof WeeklySchedule) => readonly SessionSegment[],
  language: Language,
): string[] {
  const runs: { days: string[]; times: string }[] = []
  for (const weekday of WEEKDAYS) {
    const times = segmentsOn(weekday.key)
      .map(({ startMinute, endMinute }) => `${clockText(startMinute)}–${clockText(endMinute)}`)
      .join(', ')
    // Days without times form runs too, so a closed Tuesday keeps Monday and Wednesday on separate
    // lines. The first day always opens a run, as undefined differs even from an empty text.
    if (runs.at(-1)?.times !== times) runs.push({ days: [], times })
    runs.at(-1)!.days.push(weekday[language])
  }
  // Empty runs may go only now, after they have done their work of separating.
  return runs
    .filter(({ times }) => times)
    .map(({ days, times }) => `${days.length > 1 ? `${days[0]}–${days.at(-1)}` : days[0]} ${times}`)
}
