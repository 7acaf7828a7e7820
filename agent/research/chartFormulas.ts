import type { IndicatorFormulas } from '#analysis/report/ReportIndicators.ts'
import { computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { IndicatorCache } from '#chart/indicators/engine/IndicatorCache.ts'
import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/**
 * The formulas of the indicators for one series. What the chart has computed already comes from its cache, but for two:
 * the chart's ATR leaves out the first bar, and its MACD may have a histogram of another scale.
 */
export function chartFormulas(bars: BarColumns): IndicatorFormulas {
  const cache = IndicatorCache.getInstance()
  const query = [bars, undefined, computeCandleSignature(bars)] as const
  return {
    ...formulas,
    calcSma: (_, period) => cache.getSMA(period, ...query) ?? formulas.calcSma(bars, period),
    calcBollinger: (_, period, stdDev) =>
      cache.getBOLL(period, stdDev, ...query) ?? formulas.calcBollinger(bars, period, stdDev),
    calcRsi: (_, period) => cache.getRSI(period, ...query) ?? formulas.calcRsi(bars, period),
    calcKdj: (_, period, kPeriod, dPeriod) =>
      cache.getKDJ(period, kPeriod, dPeriod, ...query) ?? formulas.calcKdj(bars, period, kPeriod, dPeriod),
  }
}
