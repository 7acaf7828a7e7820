import type { Translate } from '#app/i18n/i18n.ts'
import { formatClockInZone } from '#app/i18n/time/zoneTexts.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { stockOfCode } from '#features/alerts/rules/alertInstrument.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import type { NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { zonedDateParts } from '#packages/core/markets/zones/zonedDate.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

/** Shares and boards as the other screens call them. News name them in the edition's own language. */
export function useTopicNames(): (topic: NewsTopic) => string {
  const { nameOf } = useInstrumentNames()
  const boardNameOf = useBoardNames()
  return ({ type, code, name }) => (type === 'stock' ? nameOf({ ...stockOfCode(code), name }) : boardNameOf(name))
}

/** Older items show their time of day. */
const RELATIVE_HOURS = 12

/** "4 min ago", then the time of day, with its date on another day. Empty for an item without a time. */
export function relativeNewsTime(ms: number, t: Translate, now = Date.now(), zone = agentDisplayTimeZone()): string {
  if (!ms) return ''
  const mins = Math.floor((now - ms) / MINUTE_MS)
  if (mins < 1) return t('news.justNow')
  if (mins < 60) return t('news.minutesAgo', { mins })
  const hours = Math.floor(mins / 60)
  if (hours < RELATIVE_HOURS) return t('news.hoursAgo', { hours })
  const clock = formatClockInZone(ms, zone)
  const { month, day } = zonedDateParts(ms, zone)
  return zonedDay(ms, zone) === zonedDay(now, zone) ? clock : `${month}/${day} ${clock}`
}

export function newsDayLabel(ms: number, t: Translate, now = Date.now(), zone = agentDisplayTimeZone()): string {
  const day = zonedDay(ms, zone)
  if (day === zonedDay(now, zone)) return t('news.today')
  if (day === zonedDay(now - DAY_MS, zone)) return t('news.yesterday')
  const date = zonedDateParts(ms, zone)
  return t('news.dateMD', { month: date.month, day: date.day })
}
