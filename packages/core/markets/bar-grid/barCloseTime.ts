import { getSessionProfile } from '#packages/core/markets/sessions/profiles/getSessionProfile.ts'
import type { SessionInstrument, SessionProfile } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { instantOnDay, zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import { barAt } from './barGrid.ts'
import { intradayTimeframeMinutes } from './intradayTimeframeMinutes.ts'
import { periodCloseTime } from './periodCloseTime.ts'

const HK_CLOSING_AUCTION = { startMinute: 960, endMinute: 970 }

/** The bars of the views whose identifier names no length. */
const VIEW_BAR_MINUTES = new Map([
  ['1s', 1 / 60],
  ['intraday', 1],
  ['call_auction', 1],
])

/** When the bar that opens at `openMs` closes. An instant between two bars belongs to the later. */
export function barCloseTime(instrument: SessionInstrument, timeframe: string, openMs: number): number {
  const schedule = tradingScheduleOf(instrument)
  const minutes = intradayTimeframeMinutes(timeframe) ?? VIEW_BAR_MINUTES.get(timeframe)
  if (!minutes || minutes >= MINUTES_PER_DAY) return periodCloseTime(schedule, timeframe, openMs)
  return closingAuctionEnd(schedule.profile, openMs) ?? barAt(schedule, openMs, minutes).endMs
}

/** Hong Kong's closing auction has a bar of its own, from 16:00 to 16:10. */
export function hkCloseAuctionBarEnd(instrument: SessionInstrument, timeframe: string, openMs: number): number | null {
  return intradayTimeframeMinutes(timeframe) === null ? null : closingAuctionEnd(getSessionProfile(instrument), openMs)
}

function closingAuctionEnd({ label, timezone }: SessionProfile, openMs: number): number | null {
  if (label !== 'hk-stock' || zonedMinute(openMs, timezone) !== HK_CLOSING_AUCTION.startMinute) return null
  return instantOnDay(zonedDay(openMs, timezone), HK_CLOSING_AUCTION.endMinute, timezone)
}
