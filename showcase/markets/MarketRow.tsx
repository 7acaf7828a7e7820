/*
 * Turns one loosely spelt listing and a moment into a table row. The listing is normalized first;
 * session status and trading schedule follow from that, and the last hourly and daily bars follow
 * from the schedule. All clock times in the row use the time zone reported with the hourly bar.
 */
import { describeBarTime } from '#app/i18n/time/describeBarTime.ts'
import { formatShortDateTimeInZone, NO_TIME } from '#app/i18n/time/zoneTexts.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { barBefore } from '#packages/core/markets/bar-grid/barGrid.ts'
import { getMarketSessionStatus, type SessionReason } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { zonedDateParts } from '#packages/core/markets/zones/zonedDate.ts'
import type { Listing } from './listings.ts'

/**
 * The Record type makes the compiler demand a label for each reason. A weekend reads the same as
 * an ordinary close.
 */
const STATUS_LABELS: Record<SessionReason, string> = {
  open: 'Trading',
  'post-close-buffer': 'Closing',
  'pre-open': 'Pre-open',
  maintenance: 'Break',
  closed: 'Closed',
  weekend: 'Closed',
  holiday: 'Holiday',
}

export function MarketRow({ listing, nowMs }: { listing: Listing; nowMs: number }) {
  const stock = normalizeStockInfo(listing)!
  // The listing's own type wins over the normalized one, so 'us-stock-extended' reaches the status
  // and the schedule. The code cell and the bar descriptions keep using the normalized stock.
  const instrument = { ...stock, type: listing.type ?? stock.type }
  const status = getMarketSessionStatus(instrument, nowMs)
  const schedule = tradingScheduleOf(instrument)
  const { startMs } = barBefore(schedule, nowMs + 1, 60)
  const hourBar = describeBarTime(startMs, stock, '1h')
  // Starts from the hourly bar, not from the current time, so both bar cells refer to the same
  // trading day even while the market is closed.
  const dailyBar = describeBarTime(schedule.dailyBarTime(schedule.tradingDayOf(startMs)), stock, '1d')
  const zone = hourBar.marketTimeZone
  return (
    <tr>
      <th scope="row">
        {stock.name}
        <small>{status.instrumentClass}</small>
      </th>
      <td>
        {stock.code} · {stock.market} · {stock.type}
        <small>
          {listing.code} → {canonicalSymbolKey(stock)}
        </small>
      </td>
      <td>
        {withWeekday(nowMs, zone)}
        <small>{hourBar.marketTimeZoneLabel}</small>
      </td>
      <td className="market-status" data-open={status.open}>
        {STATUS_LABELS[status.reason]}
      </td>
      <td>{withWeekday(status.nextCloseMs, zone)}</td>
      <td>{withWeekday(status.nextOpenMs, zone)}</td>
      <td title={hourBar.title}>
        {hourBar.primary}
        <small>{hourBar.secondary}</small>
      </td>
      <td>{dailyBar.title}</td>
    </tr>
  )
}

/**
 * Only undefined counts as no time; a timestamp of 0 would still be formatted.
 */
function withWeekday(timeMs: number | undefined, zone: string): string {
  return timeMs === undefined
    ? NO_TIME
    : `${zonedDateParts(timeMs, zone).weekday} ${formatShortDateTimeInZone(timeMs, zone)}`
}
