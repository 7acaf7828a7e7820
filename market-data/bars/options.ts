import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'

export type TimeframeClass = 'intraday' | 'daily' | 'weekly' | 'longer'

/** The sizes, in bars, that the layers of the bar service share. */
export const BAR_SIZES = {
  firstPage: 1000,
  /**
   * A cached series of days or longer that is shorter than this is refreshed when it is read. It lies well below
   * `firstPage`, or one dropped bar would make every read refresh.
   */
  firstPageTarget: 500,
  /** The first step of scrolling back. It doubles with each quick step that follows. */
  earlierPage: 500,
  /** The most that is shown straight from the database. */
  localServingCap: 5000,
  /** Fewer bars than this are too few to cache, or to show while the service is still loading history. */
  sparseBelow: { intraday: 10, daily: 5, weekly: 2, longer: 1 } satisfies Record<TimeframeClass, number>,
}

export const MAX_CANDLES_PER_ENTRY = 10_000

export function timeframeClassOf(timeframe: string): TimeframeClass {
  const id = normalizeTimeframe(timeframe)
  if (intradayTimeframeMinutes(id) !== null || getMinutes(id) < MINUTES_PER_DAY) return 'intraday'
  return id === '1d' ? 'daily' : id === '1w' ? 'weekly' : 'longer'
}

/** Whether the timeframe's first page should reach `BAR_SIZES.firstPageTarget`. */
export function hasFirstPageTarget(timeframe: string): boolean {
  return timeframeClassOf(timeframe) !== 'intraday'
}

export function isSparse(timeframe: string, barCount: number): boolean {
  return barCount < BAR_SIZES.sparseBelow[timeframeClassOf(timeframe)]
}
