import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'

/**
 * The formulas of the chart's indicators, which this folder may not import. Every series has an entry for each bar, which
 * is NaN while the indicator is not yet defined.
 */
export interface IndicatorFormulas {
  calcSma(bars: BarColumns, period: number): Column
  calcBollinger(bars: BarColumns, period: number, stdDev: number): Record<'upper' | 'middle' | 'lower', Column>
  calcRsi(bars: BarColumns, period: number): Column
  computeMacd(
    bars: BarColumns,
    fast: number,
    slow: number,
    signal: number,
  ): Record<'macd' | 'signal' | 'histogram', Column>
  calcKdj(bars: BarColumns, period: number, kPeriod: number, dPeriod: number): Record<'k' | 'd', Column>
  calcAtr(bars: BarColumns, period: number): Column
}

export const AVERAGE_PERIODS = [5, 10, 20, 60] as const
export type AveragePeriod = (typeof AVERAGE_PERIODS)[number]

/** What one report reads of its indicators. Each is computed once. */
export interface ReportIndicators {
  averages: Record<AveragePeriod, Column>
  bollinger: ReturnType<IndicatorFormulas['calcBollinger']>
  rsi: Column
  macd: ReturnType<IndicatorFormulas['computeMacd']>
  kdj: ReturnType<IndicatorFormulas['calcKdj']>
  atr: Column
}

export function computeReportIndicators(bars: BarColumns, formulas: IndicatorFormulas): ReportIndicators {
  const average = (period: AveragePeriod) => formulas.calcSma(bars, period)
  return {
    averages: { 5: average(5), 10: average(10), 20: average(20), 60: average(60) },
    bollinger: formulas.calcBollinger(bars, 20, 2),
    rsi: formulas.calcRsi(bars, 14),
    macd: formulas.computeMacd(bars, 12, 26, 9),
    kdj: formulas.calcKdj(bars, 9, 3, 3),
    atr: formulas.calcAtr(bars, 14),
  }
}
