import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'

/** A run of at least two bars, both ends included. The times are those at which the end bars open. */
export interface BarRange {
  startIndex: number
  endIndex: number
  startTime: number
  endTime: number
  barCount: number
  priceLow: number
  priceHigh: number
  /** The change from the first bar's open to the last bar's close. */
  changePercent: number
}

export function describeBarRange(bars: ChartBars, startIndex: number, endIndex: number): BarRange | null {
  if (!isBarRange(bars, startIndex, endIndex)) return null
  const open = bars.open[startIndex]!
  return {
    startIndex,
    endIndex,
    startTime: bars.time[startIndex]!,
    endTime: bars.time[endIndex]!,
    barCount: endIndex - startIndex + 1,
    priceLow: bars.low.subarray(startIndex, endIndex + 1).reduce((a, b) => Math.min(a, b)),
    priceHigh: bars.high.subarray(startIndex, endIndex + 1).reduce((a, b) => Math.max(a, b)),
    changePercent: open > 0 ? ((bars.close[endIndex]! - open) / open) * 100 : 0,
  }
}

export function isBarRange(bars: ChartBars, start: number, end: number): boolean {
  return Number.isInteger(start) && Number.isInteger(end) && start >= 0 && start < end && end < bars.length
}
