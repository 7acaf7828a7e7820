import { t } from '#app/i18n/i18n.ts'
import { formatClockInZone, formatMonthDayInMarketZone } from '#app/i18n/time/zoneTexts.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

/** Says since when a market rests: with the time alone for today, and else with its date. */
export function closedSinceText(sinceMs: number, zone: string): string {
  const clock = formatClockInZone(sinceMs, zone)
  const isToday = zonedDay(sinceMs, zone) === zonedDay(Date.now(), zone)
  const time = isToday ? clock : `${formatMonthDayInMarketZone(sinceMs, zone)} ${clock}`
  return t('panelExtras.orderFlow.closedSince', { time })
}
