import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'

/** False for what an overlay computes besides prices: a direction, a count, a number of bars. */
export function isPriceSeries(type: string, seriesName: string): boolean {
  return !getIndicatorMeta(type)?.nonPriceOutputKeys?.includes(seriesName)
}
