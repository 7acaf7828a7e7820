/*
 * Supplies the sample instruments and the short date notation that the session tests and the
 * benchmark share. `on` and `at` turn a text into a day or an instant, and `wall` turns an instant
 * back into text, so expectations can be compared as plain strings. Beijing is the zone unless the
 * caller passes another, and the same zone must be used in both directions.
 */
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDateTimeParts } from '#packages/core/markets/zones/zonedDate.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { SessionInstrument } from './SessionProfile.ts'

/** Every profile, and every kind of futures night. */
export const SAMPLES = {
  stock: { symbol: '600519.SH', market: 'SH' },
  copper: { symbol: 'CU9999.SHF', market: 'FUTURES' },
  gold: { symbol: 'KQ.m@SHFE.au', market: 'FUTURES' },
  sugar: { symbol: 'SR609.ZCE', market: 'ZCE' },
  eggs: { symbol: 'JD9999.DCE', market: 'FUTURES' },
  indexFuture: { symbol: 'CFFEX.IF2612', market: 'FUTURES' },
  bondFuture: { symbol: 'T2609.CFX', market: 'FUTURES' },
  spotGold: { symbol: 'AU(T+D).SGE', market: 'FUTURES' },
  hongKong: { symbol: '00700.HK', market: 'HK' },
  us: { symbol: 'AAPL', market: 'US' },
  usExtended: { symbol: 'AAPL', market: 'US', type: 'us-stock-extended' },
  japan: { symbol: '7203.JP', market: 'JP' },
  korea: { symbol: '005930.KR', market: 'KR' },
  india: { symbol: 'INFY.IN', market: 'IN' },
  taiwan: { symbol: '2330.TW', market: 'TW' },
  euro: { symbol: 'EUR/USD', market: 'FX' },
  coin: { symbol: 'BTC/USDT', market: 'FX' },
  xau: { symbol: 'XAU/USD', market: 'FX' },
  wti: { symbol: 'WTI/USD', market: 'FX' },
  metalFuture: { symbol: 'GC', market: 'FX' },
  oilFuture: { symbol: 'CL', market: 'FX' },
  corn: { symbol: 'ZC', market: 'FX' },
  usIndexFuture: { symbol: 'ES', market: 'FX' },
} satisfies Record<string, SessionInstrument>

/**
 * Taken from the keys of `SAMPLES`, which `satisfies` keeps exact, so a misspelt sample name in a
 * test table fails the type check.
 */
export type SampleName = keyof typeof SAMPLES

/** "03-02" is a date of 2026; other years are written out. */
export function on(date: string): Day {
  // Five characters mean that the year was left out: "03-02" becomes "2026-03-02", while
  // "2025-01-09" passes unchanged.
  return dayOfDateKey(date.length === 5 ? `2026-${date}` : date)
}

/** The instant of "03-02 09:30" on a zone's wall clock. */
export function at(text: string, zone = BEIJING_TIME_ZONE): number {
  const [date = '', clock = ''] = text.split(' ')
  // The second slice skips the colon: "09:30" gives 9 * 60 + 30 = 570. A text without a clock
  // counts as midnight, as empty strings convert to 0.
  return instantOnDay(on(date), Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3)), zone)
}

/** The reverse of `at`, without the year. */
export function wall(timeMs: number | null | undefined, zone = BEIJING_TIME_ZONE): string {
  // A missing time becomes NaN, which yields no parts and so the text "none". The status table
  // uses this for an absent close or opening.
  const parts = zonedDateTimeParts(timeMs ?? NaN, zone)
  return parts ? `${parts.mm}-${parts.dd} ${parts.hh}:${parts.mi}` : 'none'
}
