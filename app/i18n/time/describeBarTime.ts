/*
 * Describes the time of a bar in a short text, an optional second clock and a full title, together
 * with the market's zone. Bars of a dated timeframe show just their day. Intraday times first pass
 * through `resolveBarDisplayTime`, and are then written in the market's zone and, where
 * `SECONDARY_CLOCK` names one, in the user's.
 */
import { t } from '#app/i18n/i18n.ts'
import {
  instrumentOfReference,
  resolveBarDisplayTime,
  type InstrumentReference,
} from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { BEIJING_TIME_ZONE, marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { SECONDARY_CLOCK } from './secondaryClock.ts'
import {
  formatDateInMarketZone,
  formatDateTimeInZone,
  formatMonthDayInMarketZone,
  formatShortDateTimeInZone,
  NO_TIME,
  timeZoneLabel,
} from './zoneTexts.ts'

interface BarTimeTexts {
  primary: string
  /** The user's clock, where it differs from the market's. */
  secondary: string | null
  /** Both clocks in full, for a tooltip. */
  title: string
}

interface BarTimeDescription extends BarTimeTexts {
  marketTimeZone: string
  marketTimeZoneLabel: string
}

export function describeBarTime(
  timeMs: number | null | undefined,
  reference: InstrumentReference,
  timeframe?: string | null,
): BarTimeDescription {
  // Zero counts as no time too, as do NaN and null. The zone is still filled in, so callers can
  // rely on it.
  if (!timeMs) return inZone(BEIJING_TIME_ZONE, { primary: NO_TIME, secondary: null, title: NO_TIME })
  const zone = marketTimeZone(instrumentOfReference(reference))
  if (!isDatedTimeframe(timeframe))
    return inZone(zone, intradayTexts(resolveBarDisplayTime(timeMs, reference, timeframe), zone))
  // The formatters get the reference besides the zone, because a US daily bar takes its day from
  // UTC and not from New York.
  return inZone(zone, {
    primary: formatMonthDayInMarketZone(timeMs, zone, reference),
    secondary: null,
    title: formatDateInMarketZone(timeMs, zone, reference),
  })
}

function inZone(zone: string, texts: BarTimeTexts): BarTimeDescription {
  return { ...texts, marketTimeZone: zone, marketTimeZoneLabel: timeZoneLabel(zone) }
}

function intradayTexts(timeMs: number, zone: string): BarTimeTexts {
  const label = timeZoneLabel(zone)
  const time = formatDateTimeInZone(timeMs, zone)
  const primary = `${formatShortDateTimeInZone(timeMs, zone)} ${label}`
  // The moment matters as well as the zone: the global edition compares what both clocks show at
  // that time.
  const userZone = SECONDARY_CLOCK.zoneBeside(zone, timeMs)
  if (!userZone) return { primary, secondary: null, title: t('platformUi.timezone.titlePlain', { label, time }) }
  const userTime = formatDateTimeInZone(timeMs, userZone)
  // The title gets the user's time under two names, since `titleKey` is a different message in
  // each edition.
  return {
    primary,
    secondary: t(SECONDARY_CLOCK.lineKey, { time: formatShortDateTimeInZone(timeMs, userZone) }),
    title: t(SECONDARY_CLOCK.titleKey, { label, time, beijingTime: userTime, localTime: userTime }),
  }
}
