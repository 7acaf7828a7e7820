/*
 * Writes instants as text in a given time zone and names the zones. The exported formatters differ
 * only in their layout and in the zone they pass to `write`, which splits the instant into padded
 * parts or gives up with `NO_TIME`. Texts with a clock use the caller's zone as it is, whereas
 * texts with only a date first pass it through `dateDisplayZone`, because a daily bar belongs to a
 * trading day and not to the viewer's clock.
 */
import { t } from '#app/i18n/i18n.ts'
import {
  instrumentOfReference,
  type InstrumentReference,
} from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { COUNTRY_MARKET_CODES } from '#packages/core/markets/codes/marketSpellings.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { isCnFuturesSymbol } from '#packages/core/markets/sessions/futures/mainlandFutures.ts'
import {
  BEIJING_TIME_ZONE,
  dailyBarTimeZone,
  marketTimeZoneForMarket,
} from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDateTimeParts, type ZonedDateTimeParts } from '#packages/core/markets/zones/zonedDate.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/**
 * A Map finds only its own entries, so an id that is also the name of an object member yields no
 * key.
 */
const LABEL_KEYS = new Map<string, string>(
  Object.entries({
    'Asia/Shanghai': 'platformUi.timezone.beijing',
    'Asia/Hong_Kong': 'platformUi.timezone.hongKong',
    'America/New_York': 'platformUi.timezone.newYork',
    ...byEdition<Record<string, string>>({
      cn: {},
      global: {
        'Asia/Tokyo': 'platformUi.timezone.tokyo',
        'Asia/Seoul': 'platformUi.timezone.seoul',
        'Asia/Kolkata': 'platformUi.timezone.kolkata',
        'Asia/Taipei': 'platformUi.timezone.taipei',
      },
    }),
  }),
)

export const NO_TIME = '--'

/**
 * Case matters here: '1M' is a month, while '1m' is absent and therefore counts as shorter than a
 * day.
 */
const DAILY_OR_LONGER = new Set(['1d', '1w', '1mo', '1D', '1W', '1M'])
const MONTHLY = new Set(['1mo', '1M'])

/** Quarters, years and custom timeframes do not count as daily or longer here. */
export function isDailyOrLongerTimeframe(timeframe: string | null | undefined): boolean {
  return DAILY_OR_LONGER.has(trimmedText(timeframe))
}

export function formatDateTimeInZone(timeMs: number, zone: string): string {
  return write(timeMs, zone, ({ yyyy, mm, dd, hh, mi }) => `${yyyy}-${mm}-${dd} ${hh}:${mi}`)
}

export function formatShortDateTimeInZone(timeMs: number, zone: string): string {
  return write(timeMs, zone, ({ mm, dd, hh, mi }) => `${mm}/${dd} ${hh}:${mi}`)
}

export function formatClockInZone(timeMs: number, zone: string): string {
  return write(timeMs, zone, ({ hh, mi }) => `${hh}:${mi}`)
}

/** The date of a daily or longer bar. */
export function formatDateInMarketZone(timeMs: number, zone: string, reference?: InstrumentReference): string {
  return write(timeMs, dateDisplayZone(zone, reference), ({ yyyy, mm, dd }) => `${yyyy}-${mm}-${dd}`)
}

export function formatMonthDayInMarketZone(timeMs: number, zone: string, reference?: InstrumentReference): string {
  return write(timeMs, dateDisplayZone(zone, reference), ({ mm, dd }) => `${mm}/${dd}`)
}

/**
 * A '1M' bar reads like 2024/03 and a '1w' bar like 2024/03/15. Without a zone, 'UTC' is still
 * passed through `dateDisplayZone`, so a mainland futures reference dates the label in Beijing
 * time.
 */
export function formatAxisDateLabel(
  timeMs: number,
  timeframe: string,
  zone = 'UTC',
  reference?: InstrumentReference,
): string {
  const isMonthly = MONTHLY.has(trimmedText(timeframe))
  return write(timeMs, dateDisplayZone(zone, reference), ({ yyyy, mm, dd }) =>
    isMonthly ? `${yyyy}/${mm}` : `${yyyy}/${mm}/${dd}`,
  )
}

export function formatBarTimeForTimeframe(
  timeMs: number,
  zone: string,
  timeframe: string,
  reference?: InstrumentReference,
): string {
  // The reference matters only for daily and longer bars. For '5m' it is ignored, and the clock is
  // written in exactly the zone passed in.
  return isDailyOrLongerTimeframe(timeframe)
    ? formatDateInMarketZone(timeMs, zone, reference)
    : formatDateTimeInZone(timeMs, zone)
}

/** Returns the zone in which daily and longer bars are dated, or nothing if the caller should use the market's zone. */
export function resolveDisplayTimeZone(market: unknown, symbol?: unknown): string | undefined {
  // Futures come first because they are recognised by market and symbol together, and must get
  // Beijing time whatever the market code alone would give below.
  if (isCnFuturesSymbol(market, symbol)) return BEIJING_TIME_ZONE
  const code = normalizeMarketCode(market) ?? ''
  // Stands before the country lookup, so US daily bars are dated in UTC and not in the market's
  // own zone.
  if (code === 'US') return 'UTC'
  return COUNTRY_MARKET_CODES.has(code) ? marketTimeZoneForMarket(code) : undefined
}

function dateDisplayZone(zone: string, reference: InstrumentReference): string {
  const { market, code } = instrumentOfReference(reference)
  // Without a market in the reference, the zone alone decides through `dailyBarTimeZone`.
  return market && isCnFuturesSymbol(market, code) ? BEIJING_TIME_ZONE : dailyBarTimeZone(zone)
}

function write(timeMs: number, zone: string, layout: (parts: ZonedDateTimeParts) => string): string {
  const parts = zonedDateTimeParts(timeMs, zone)
  // An instant that cannot be split into parts never reaches the layout, so no half-filled text
  // appears.
  return parts ? layout(parts) : NO_TIME
}

/** Returns the zone's translated name, or its id if we have no name for it. */
export function timeZoneLabel(zone: string): string {
  const key = LABEL_KEYS.get(zone)
  return key ? t(key) : zone
}
