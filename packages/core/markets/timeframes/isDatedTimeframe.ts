import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { normalizeTimeframe } from './normalizeTimeframe.ts'
import { getMinutes } from './timeframeAdapter.ts'
import { MINUTES_PER_DAY } from './timeframeConfig.ts'

/** True for bars of a day or longer, which have a date and no time of day. Custom ones in hours keep their times. */
export function isDatedTimeframe(timeframe: string | null | undefined): boolean {
  if (!timeframe || intradayTimeframeMinutes(timeframe) !== null) return false
  return getMinutes(normalizeTimeframe(timeframe)) >= MINUTES_PER_DAY
}
