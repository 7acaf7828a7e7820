// When a run's figures are from, and when it ended. Cards, results and the list of runs write both the same way.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { displayTimeZone } from '#app/i18n/time/secondaryClock.ts'
import type { ReviewCanvasRun, ReviewRunSummary } from '#packages/core/canvas/ReviewCanvas.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

/** "Dec 15" of "2026-12-15". Empty for what is no date. */
export function dayLabel(date: string): string {
  return formatDate(date, 'dayOfYear', { timeZone: 'UTC' })
}

export function timeLabel(time: string | null): string {
  return formatDate(time, 'time', { timeZone: displayTimeZone() })
}

/** What a card says of its canvas's newest run. */
export function cardWhenLabel(t: Translate, run: ReviewRunSummary | null): string {
  const day = run && dayLabel(run.date)
  if (!day) return ''
  const time = timeLabel(run.finishedAt)
  return time ? t('aiCanvasHome.card.when', { day, time }) : t('aiCanvasHome.card.day', { day })
}

const WHEN_KEYS = {
  prevClose: { withTime: 'whenPrev', plain: 'dayPrev' },
  closedDay: { withTime: 'whenClosed', plain: 'dayClosed' },
  own: { withTime: 'when', plain: 'day' },
} as const

/** Which close a result rests on, and when it was made. */
export function runWhenLabel(
  t: Translate,
  { date, session, finishedAt }: Pick<ReviewCanvasRun, 'date' | 'session' | 'finishedAt'>,
): string {
  const time = timeLabel(finishedAt)
  // Figures that were still to come on the day of the run have come since.
  const isDayOver = finishedAt !== null && beijingDay(Date.parse(finishedAt)) < beijingDay(Date.now())
  const keys = WHEN_KEYS[session === 'prevClose' && isDayOver ? 'closedDay' : (session ?? 'own')]
  return t(`aiCanvasResult.page.${time ? keys.withTime : keys.plain}`, { day: dayLabel(date) || date, time })
}

function beijingDay(timeMs: number): Day {
  return zonedDay(timeMs, BEIJING_TIME_ZONE)
}
