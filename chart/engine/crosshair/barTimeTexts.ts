import { t } from '#app/i18n/i18n.ts'
import { axisBubbleSecondaryTime, secondaryTimeTooltip } from '#app/i18n/time/secondaryClock.ts'
import { formatBarTimeForTimeframe, timeZoneLabel } from '#app/i18n/time/zoneTexts.ts'
import type { BarTimeReader } from '#chart/engine/axes/time/BarTimeReader.ts'
import { TIME_PATTERNS } from '#chart/engine/axes/time/TimeTick.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { weekdayOfDay } from '#packages/core/markets/zones/days.ts'

const WEEKDAY_TEXT_KEYS = [
  'renderUi.weekdays.sun',
  'renderUi.weekdays.mon',
  'renderUi.weekdays.tue',
  'renderUi.weekdays.wed',
  'renderUi.weekdays.thu',
  'renderUi.weekdays.fri',
  'renderUi.weekdays.sat',
]

/** Returns the text of the bubble on the time axis. */
export function timeBubbleText(reader: BarTimeReader, barTime: number): string {
  const parts = reader.parts(barTime)
  if (reader.timeframe === '1mo') return TIME_PATTERNS.month(parts)
  if (reader.timeframe === '1w') return TIME_PATTERNS.date(parts)
  const weekday = weekdayOfDay(Math.floor(reader.wallMinute(barTime) / MINUTES_PER_DAY))
  const date = `${t(WEEKDAY_TEXT_KEYS[weekday]!)} ${TIME_PATTERNS.date(parts)}`
  if (reader.isDated) return date

  const text = `${date} ${TIME_PATTERNS.clock(parts)}`
  const time = axisBubbleSecondaryTime(reader.displayTime(barTime), reader.marketZone)
  return time ? t('renderUi.chart.timeWithBeijing', { text, time }) : text
}

/** Returns the header of the information panel: the market's time, and below it the user's where that differs. */
export function headerLines(reader: BarTimeReader, barTime: number): string[] {
  const { marketZone, instrument } = reader
  const time = reader.displayTime(barTime)
  // The formatters would take quarters, years and custom days for intraday timeframes.
  const timeframe = reader.isDated ? '1d' : reader.timeframe
  const first = `${formatBarTimeForTimeframe(time, marketZone, timeframe, instrument)} ${timeZoneLabel(marketZone)}`
  const second = secondaryTimeTooltip(time, marketZone, timeframe)
  return second ? [first, second] : [first]
}
