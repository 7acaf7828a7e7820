// Beside the market's time stands the user's: Beijing time in the cn edition, the device's in the global one.
import { t } from '#app/i18n/i18n.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { BEIJING_TIME_ZONE, MARKET_TIME_ZONES } from '#packages/core/markets/zones/marketTimeZone.ts'
import {
  formatBarTimeForTimeframe,
  formatClockInZone,
  formatDateTimeInZone,
  isDailyOrLongerTimeframe,
} from './zoneTexts.ts'

interface SecondaryClock {
  lineKey: string
  titleKey: string
  tooltipKey: string
  isInAxisBubble: boolean
  isOnDailyBars: boolean
  /** Null where the second clock would only repeat the market's. */
  zoneBeside: (marketZone: string, timeMs: number) => string | null
}

export const SECONDARY_CLOCK = byEdition<SecondaryClock>({
  cn: {
    lineKey: 'platformUi.timezone.beijingSecondary',
    titleKey: 'platformUi.timezone.titleWithBeijing',
    tooltipKey: 'renderUi.chart.beijingTime',
    isInAxisBubble: true,
    isOnDailyBars: true,
    zoneBeside: (zone) => (zone === BEIJING_TIME_ZONE || zone === MARKET_TIME_ZONES.HK ? null : BEIJING_TIME_ZONE),
  },
  global: {
    lineKey: 'platformUi.timezone.localSecondary',
    titleKey: 'platformUi.timezone.titleWithLocal',
    tooltipKey: 'renderUi.chart.localTime',
    isInAxisBubble: false,
    isOnDailyBars: false,
    zoneBeside: (zone, timeMs) =>
      formatDateTimeInZone(timeMs, zone) === formatDateTimeInZone(timeMs, getLocalTimeZone())
        ? null
        : getLocalTimeZone(),
  },
})

let localTimeZone: string | undefined

export function getLocalTimeZone(): string {
  return (localTimeZone ??= readLocalTimeZone())
}

/** The zone of every time that belongs to the user and not to an instrument, such as that of an alert or a log line. */
export function displayTimeZone(): string {
  return byEdition({ cn: () => BEIJING_TIME_ZONE, global: getLocalTimeZone })()
}

export function secondaryTimeTooltip(timeMs: number, marketZone: string, timeframe: string): string | null {
  const isDated = isDailyOrLongerTimeframe(timeframe)
  if (isDated && !SECONDARY_CLOCK.isOnDailyBars) return null
  const zone = SECONDARY_CLOCK.zoneBeside(marketZone, timeMs)
  // Only intraday times are converted. A daily bar in Tokyo is stamped at midnight, which is the day before in Beijing.
  const time = zone && formatBarTimeForTimeframe(timeMs, isDated ? marketZone : zone, timeframe)
  return time && t(SECONDARY_CLOCK.tooltipKey, { time })
}

export function axisBubbleSecondaryTime(timeMs: number, marketZone: string): string | null {
  const zone = SECONDARY_CLOCK.isInAxisBubble ? SECONDARY_CLOCK.zoneBeside(marketZone, timeMs) : null
  return zone && formatClockInZone(timeMs, zone)
}

function readLocalTimeZone(): string {
  try {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    // A device without a zone reports one that the formatter itself refuses, "Etc/Unknown".
    return new Intl.DateTimeFormat('en-US', { timeZone }).resolvedOptions().timeZone || 'UTC'
  } catch {
    return 'UTC'
  }
}
