// The formulas of the chart's indicators on loaded bars, without its engine and cache. Every series has one entry for each
// bar, which is NaN while the indicator is not yet defined.
import { oscillatorCalculators } from '#chart/indicators/calculators/oscillators/oscillatorCalculators.ts'
import { trendSystemCalculators } from '#chart/indicators/calculators/trend/trendSystemCalculators.ts'
import { bandCalculators } from '#chart/indicators/calculators/volatility/bandCalculators.ts'
import { createBarColumns, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { MACD_HISTOGRAM_SCALE } from '#packages/core/indicators/macdHistogramScale.ts'
import { atrFromFirstBar } from '#packages/core/indicators/series/prices.ts'
import { smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { rsiSeries } from '#packages/core/indicators/series/smoothing.ts'

/**
 * Calculators return loosely keyed columns; this type gives the formulas below fixed names for
 * them.
 */
type Series<Name extends string> = Record<Name, Column>

export function calcSma(bars: BarColumns, period: number): Column {
  return smaFullWindow(bars.close, period)
}

/**
 * Calls the calculator directly, so the parameters are not brought within their limits here. The
 * calculator's `dif` and `dea` become `macd` and `signal`; the `!` marks rely on all three columns
 * being present.
 */
export function computeMacd(
  bars: BarColumns,
  fast = 12,
  slow = 26,
  signal = 9,
  histogramScale: number = MACD_HISTOGRAM_SCALE,
): Series<'macd' | 'signal' | 'histogram'> {
  const { dif, dea, histogram } = trendSystemCalculators['MACD']!(bars, { fast, slow, signal, histogramScale }).values
  return { macd: dif!, signal: dea!, histogram: histogram! }
}

/**
 * Works from bare closes with the default periods. The histogram is computed too and then dropped.
 */
export function computeMacdLine(closes: Column): Series<'macd' | 'signal'> {
  const { macd, signal } = computeMacd(barsOf(closes))
  return { macd, signal }
}

export function calcRsi(bars: BarColumns, period = 14): Column {
  return calcRsiValues(bars.close, period)
}

export function calcRsiValues(values: Column, period = 14): Column {
  return rsiSeries(values, period)
}

export function calcAtr(bars: BarColumns, period = 14): Column {
  return atrFromFirstBar(bars, period)
}

/**
 * The cast is unchecked, so the names must match the columns that the calculator really returns.
 */
export function calcBollinger(bars: BarColumns, period = 20, stdDev = 2) {
  return bandCalculators['BOLL']!(bars, { period, stdDev }).values as Series<'upper' | 'middle' | 'lower'>
}

/**
 * Puts any series in the place of the closes, so the bands can be laid around another indicator's
 * line.
 */
export function calcBollingerValues(values: Column, period = 20, stdDev = 2) {
  return calcBollinger(barsOf(values), period, stdDev)
}

export function calcKdj(bars: BarColumns, period = 9, kPeriod = 3, dPeriod = 3) {
  return oscillatorCalculators['KDJ']!(bars, { period, kPeriod, dPeriod }).values as Series<'k' | 'd' | 'j'>
}

/**
 * Replaces only the close column and leaves the others as they were created, so it suits only
 * formulas that read nothing but closes. The given column is shared, not copied.
 */
function barsOf(close: Column): BarColumns {
  return { ...createBarColumns(close.length), close }
}
