// Prices and dates as a question has them: as the chart shows them, in a form that the agent can read in any language.
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** Empty for a price that is missing. */
export function formatAskPrice(price: number | null | undefined, stock: Pick<StockInfo, 'market' | 'code'>): string {
  return isFiniteNumber(price) ? formatInstrumentPrice(price, stock.market, stock.code) : ''
}

/** The day of a bar, or its day and time, by the clock of its market. Empty without a time. */
export function formatAskBarDate(timeMs: number | null | undefined, stock: StockInfo, timeframe: string): string {
  if (!timeMs) return ''
  const zone = marketTimeZone(stock)
  // As on the chart's time axis. The bars of quarters, years and custom days have a date and no time either.
  const isDated = intradayTimeframeMinutes(timeframe) === null && getMinutes(timeframe) >= MINUTES_PER_DAY
  return isDated
    ? formatDateInMarketZone(timeMs, zone, stock)
    : formatDateTimeInZone(resolveBarDisplayTime(timeMs, stock, timeframe), zone)
}
