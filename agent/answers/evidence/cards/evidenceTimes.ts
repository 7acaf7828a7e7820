import {
  agentDateText,
  agentDisplayTimeZone,
  agentTimeZoneFor,
  chartDayZone,
  withTimeZoneLabel,
} from '#agent/asking/data/agentTimes.ts'
import { formatDateTimeInZone, formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'

/** When something was read, in the reader's own time. A text that is no time stays as it is. */
export function readingTimeText(time: string | number): string {
  const timeMs = typeof time === 'number' ? time : Date.parse(time)
  return Number.isNaN(timeMs)
    ? String(time)
    : withTimeZoneLabel(formatShortDateTimeInZone(timeMs, agentDisplayTimeZone()))
}

/** The day that a bar belongs to, by its end. A day that ends at midnight is not dated tomorrow. */
export function barEndDate(endMs: number, instrumentId: string): string {
  return agentDateText(endMs - 1, chartDayZone(instrumentId))
}

/** When a bar ended: its day, or for shorter ones the moment. */
export function barEndText(endMs: number, interval: string, instrumentId: string): string {
  return isDatedTimeframe(interval)
    ? barEndDate(endMs, instrumentId)
    : formatDateTimeInZone(endMs, agentTimeZoneFor(instrumentId))
}
