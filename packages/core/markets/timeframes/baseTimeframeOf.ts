import { normalizeTimeframe } from './normalizeTimeframe.ts'
import { getMinutes } from './timeframeAdapter.ts'
import { MINUTES_PER_DAY, TIMEFRAME_CONFIG } from './timeframeConfig.ts'

/** Longest first. Every market with minute bars offers these. */
const INTRADAY_BASES = ['1h', '30m', '15m', '5m']

/**
 * The built-in timeframe whose bars add up to this one's: "1d" for whole days, weeks, months and longer,
 * the longest that fits for a custom length in minutes or hours, otherwise the timeframe itself.
 */
export function baseTimeframeOf(timeframe: string): string {
  const id = normalizeTimeframe(timeframe)
  const minutes = getMinutes(id)
  if (minutes > 0 && minutes % MINUTES_PER_DAY === 0) return '1d'
  if (TIMEFRAME_CONFIG.has(id)) return id
  return INTRADAY_BASES.find((base) => minutes % getMinutes(base) === 0) ?? '1m'
}
