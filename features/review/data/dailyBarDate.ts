import { dashedTradeDate, tradeDateKeyOfTime } from '#packages/core/markets/zones/tradeDates.ts'

/**
 * The trading day of a daily bar. Sources stamp its start with midnight in the market's own zone or in UTC; in China's
 * time, both fall on the bar's own day, wherever the market is.
 */
export function dailyBarDate(timeMs: number): string {
  return dashedTradeDate(tradeDateKeyOfTime(timeMs))
}
