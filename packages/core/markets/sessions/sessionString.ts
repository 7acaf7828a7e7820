// Session texts such as "0930-1130,1300-1500": wall times in the market's zone.
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { twoDigits } from '#packages/core/markets/zones/days.ts'
import { isFxListedStock } from '#packages/core/markets/zones/marketTimeZone.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { getFuturesSessionInfo, type FuturesSessionInfo } from './futures/getFuturesSessionInfo.ts'
import type { SessionSegment } from './SessionProfile.ts'

const MAINLAND_HOURS = '0930-1130,1300-1500'

/**
 * The FUTURES text holds day hours only and serves a symbol for which `getFuturesSessionInfo`
 * finds nothing. `defaultSessionString` builds the text of a known product from its own segments
 * instead.
 */
export const MARKET_SESSION_STRINGS: Readonly<Record<MarketCode, string>> = {
  SH: MAINLAND_HOURS,
  SZ: MAINLAND_HOURS,
  BJ: MAINLAND_HOURS,
  CSI: MAINLAND_HOURS,
  HK: '0930-1200,1300-1600',
  US: '0930-1600',
  JP: '0900-1130,1230-1530',
  KR: '0900-1530',
  IN: '0915-1530',
  TW: '0900-1330',
  FUTURES: '0900-1015,1030-1130,1330-1500',
  FX: '0000-2400',
}

/**
 * A market that does not normalize falls back to mainland hours, so an empty market gives
 * "0930-1130,1300-1500".
 */
export function defaultSessionString(market: unknown, symbol?: unknown, type?: unknown): string {
  const code = normalizeMarketCode(market) ?? 'SH'
  // The type decides here: "AAPL" under FX gives "0930-1600" with type "stock", but "0000-2400"
  // without one.
  if (code === 'FX' && isFxListedStock(symbol, type)) return MARKET_SESSION_STRINGS.US
  const info = code === 'FUTURES' && getFuturesSessionInfo(symbol)
  return info ? formatFuturesSessionString(info) : MARKET_SESSION_STRINGS[code]
}

export function formatFuturesSessionString({ nightSegment, daySegments }: FuturesSessionInfo): string {
  // The night stands first because it opens the trading day, though its clock times are later.
  // Callers that need time order must sort.
  const segments = nightSegment ? [nightSegment, ...daySegments] : daySegments
  return segments.map(({ start, end }) => `${clockText(start)}-${clockText(end)}`).join(',')
}

/** A segment whose end is not after its start runs past midnight. Pieces that do not parse are left out. */
export function parseSessionString(text: string): SessionSegment[] {
  return text.split(',').flatMap((piece) => {
    const match = /^(\d{4})-(\d{4})$/.exec(piece.trim())
    return match ? [{ startMinute: clockMinute(match[1]!), endMinute: clockMinute(match[2]!) }] : []
  })
}

function clockText(minute: number): string {
  // Both bounds are kept, so minute 1440 is written "2400" and not "0000". A full day thus stays
  // apart from an empty one.
  const withinDay = clamp(minute, 0, MINUTES_PER_DAY)
  return twoDigits(Math.floor(withinDay / 60)) + twoDigits(withinDay % 60)
}

/**
 * Expects exactly four digits, which the pattern in `parseSessionString` ensures: "0930" gives 9 *
 * 60 + 30 = 570, and "2400" gives 1440.
 */
function clockMinute(clock: string): number {
  return Number(clock.slice(0, 2)) * 60 + Number(clock.slice(2))
}
