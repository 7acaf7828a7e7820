import { CUSTOM_TIMEFRAME_PREFIX } from './customTimeframe.ts'
import { normalizeTimeframe } from './normalizeTimeframe.ts'
import { getMinutes } from './timeframeAdapter.ts'
import { MINUTES_PER_DAY, TIMEFRAME_CONFIG } from './timeframeConfig.ts'

/**
 * Longest first. Half hours and hours would not do: they are cut from the start of each session, and Hong Kong's
 * 13:00 to 14:00 lies across the end of a three-hour bar.
 */
const INTRADAY_BASES = ['15m', '5m']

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

/** The interval in which the data service is asked for this timeframe's bars. */
export function sourceIntervalOf(timeframe: string): string {
  const id = normalizeTimeframe(timeframe)
  if (id === 'intraday') return '1m'
  return id.startsWith(CUSTOM_TIMEFRAME_PREFIX) ? baseTimeframeOf(id) : id
}
