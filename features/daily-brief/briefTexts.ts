/*
 * Turns a daily brief into the words shown for it: a date with its weekday, a session name, a file
 * name and a label for its picture. The translator comes in as an argument, so the caller decides
 * the language. File name and image label get their session word from the same function.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { dayOfDate, weekdayOfDay } from '#packages/core/markets/zones/days.ts'
import type { BriefSession, DailyBrief } from '#packages/core/wire/dailyBriefs.ts'

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const FORBIDDEN_IN_FILE_NAMES = /[\\/:*?"<>|]/g

/** Returns a text that is no date as it is. */
export function briefDateLabel(date: string, t: Translate): string {
  const [year, month, day] = date.split('-').map(Number)
  // "soon" splits into a single NaN and leaves month and day undefined, so the weekday is worked
  // out only once three non-zero numbers exist.
  if (!year || !month || !day) return date
  const weekday = t(`shellUi.dailyBrief.weekday${WEEKDAYS[weekdayOfDay(dayOfDate(year, month, day))]}`)
  return t('shellUi.dailyBrief.dateLabel', { month, day, weekday })
}

export function briefSessionLabel(session: BriefSession, t: Translate): string {
  return t(`shellUi.dailyBrief.${session === 'noon' ? 'sessionNoon' : 'sessionClose'}`)
}

export function briefFileName({ briefDate, session, title }: DailyBrief, t: Translate): string {
  // Trimming comes after the removal, because a removed character can leave a space at the edge:
  // "? Map" becomes " Map" and then "Map".
  const name = title.replace(FORBIDDEN_IN_FILE_NAMES, '').trim()
  const values = { date: briefDate, session: briefSessionLabel(session, t) }
  return name
    ? t('shellUi.dailyBrief.fileName', { ...values, title: name })
    : t('shellUi.dailyBrief.fileNameNoTitle', values)
}

export function briefImageLabel({ briefDate, session }: DailyBrief, t: Translate): string {
  return t('shellUi.dailyBrief.imageLabel', { date: briefDate, session: briefSessionLabel(session, t) })
}
