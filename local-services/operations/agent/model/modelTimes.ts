// How a language model and the tools speak of times: by the clock of the instrument's market, and of bars as the chart
// names them. Mainland and Hong Kong charts name an intraday bar by its close, while tools take its opening time.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { barBefore, barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { dateKeyOfDay, dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { calendarPeriodOf, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { instantOnDay, zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'

/** Whose bars are spoken of. */
export interface NamedBars {
  instrument: Instrument
  interval: string
}

/** A date, perhaps with a time of day, but without a zone. */
const LOCAL_TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d):(\d\d)(?::\d\d)?)?$/

/** The date of a daily bar, and any other moment in the time of the instrument's market. */
export function timeForModel(timeMs: number, instrument: Instrument | undefined): string {
  if (!instrument) return new Date(timeMs).toISOString()
  const { schedule } = instrument
  const day = schedule.dayOfDailyBar(timeMs)
  return schedule.dailyBarTime(day) === timeMs ? dateKeyOfDay(day) : clockTime(timeMs, instrument)
}

/** The time by which the chart names the bar that opens at `startMs`. */
export function barTimeForModel(startMs: number, { instrument, interval }: NamedBars): string {
  if (isDatedTimeframe(interval)) return timeForModel(startMs, instrument)
  return clockTime(resolveBarDisplayTime(startMs, instrumentOfId(instrument.instrumentId), interval), instrument)
}

/** When a bar ended: its last day, or for shorter ones the moment. A day that ends at midnight is not dated tomorrow. */
export function barEndForModel(endMs: number, { instrument, interval }: NamedBars): string {
  return isDatedTimeframe(interval)
    ? dateKeyOfDay(instrument.schedule.tradingDayOf(endMs - 1))
    : clockTime(endMs, instrument)
}

function clockTime(timeMs: number, { schedule }: Instrument): string {
  const offsetMs = zoneOffsetMs(timeMs, schedule.profile.timezone)
  const minutes = Math.abs(offsetMs) / MINUTE_MS
  const twoDigits = (count: number) => String(Math.floor(count)).padStart(2, '0')
  const local = new Date(timeMs + offsetMs).toISOString().slice(0, -'.000Z'.length)
  return `${local}${offsetMs < 0 ? '-' : '+'}${twoDigits(minutes / 60)}:${twoDigits(minutes % 60)}`
}

/** The moment of a written time. Without a zone it is meant by the clock of the market. NaN for a text that is no time. */
export function readMoment(text: string, instrument: Instrument | undefined): number {
  const [, date, hour = '0', minute = '0'] = LOCAL_TIME.exec(text) ?? []
  if (!date || !instrument || Number.isNaN(Date.parse(text))) return Date.parse(text)
  return instantOnDay(dayOfDateKey(date), Number(hour) * 60 + Number(minute), instrument.schedule.profile.timezone)
}

/**
 * When the bar opens that the chart names so. On a chart with shorter bars, a date stands for the first one of that day, or
 * for the last one where a range ends.
 */
export function readBarTime(
  text: string,
  { instrument, interval }: NamedBars,
  { endsRange }: { endsRange: boolean },
): number {
  const { schedule, instrumentId } = instrument
  const shownMs = readMoment(text, instrument)
  if (Number.isNaN(shownMs)) return NaN
  if (isDatedTimeframe(interval)) {
    const stampedDay = schedule.dayOfDailyBar(shownMs)
    const day = schedule.dailyBarTime(stampedDay) === shownMs ? stampedDay : schedule.tradingDayOf(shownMs)
    const period = calendarPeriodOf(normalizeTimeframe(interval))
    return schedule.dailyBarTime(period ? periodStartDay(day, period) : day)
  }
  // The intraday view has bars of a minute.
  const minutes = intradayTimeframeMinutes(interval) ?? 1
  const [, date, hour] = LOCAL_TIME.exec(text) ?? []
  if (date && !hour) return barsOfDay(schedule, dayOfDateKey(date), minutes).starts.at(endsRange ? -1 : 0) ?? shownMs
  const { startMs } = barBefore(schedule, shownMs, minutes)
  const isNamedSo = resolveBarDisplayTime(startMs, instrumentOfId(instrumentId), interval) === shownMs
  return isNamedSo ? startMs : shownMs
}
