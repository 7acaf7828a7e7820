import { isCnMarketCode, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isCnFuturesSymbol } from '#packages/core/markets/sessions/futures/mainlandFutures.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import type { ZonedInstrument } from '#packages/core/markets/zones/marketTimeZone.ts'
import { barCloseTime } from './barCloseTime.ts'
import { intradayTimeframeMinutes } from './intradayTimeframeMinutes.ts'

/** A market text, or a record with market and code. */
export type InstrumentReference = string | ZonedInstrument | null | undefined

export function instrumentOfReference(reference: InstrumentReference): ZonedInstrument {
  return typeof reference === 'string' ? { market: reference } : (reference ?? {})
}

/** Bars carry their start, but on the mainland and in Hong Kong traders name an intraday bar by its close. */
export function resolveBarDisplayTime(
  timeMs: number,
  reference: InstrumentReference,
  timeframe?: string | null,
): number {
  if (!timeframe || !Number.isFinite(timeMs)) return timeMs
  const { market, code } = instrumentOfReference(reference)
  const isNamedByClose =
    isCnMarketCode(market) || normalizeMarketCode(market) === 'HK' || isCnFuturesSymbol(market, code)
  if (!isNamedByClose || (intradayTimeframeMinutes(timeframe) ?? Infinity) >= MINUTES_PER_DAY) return timeMs
  const closeMs = barCloseTime({ market, code }, timeframe, timeMs)
  // A bar that a feed stamps after the day's close keeps its own time, rather than taking one of the next day.
  const schedule = tradingScheduleOf({ market, code })
  return schedule.tradingDayOf(closeMs) === schedule.tradingDayOf(timeMs) ? closeMs : timeMs
}
