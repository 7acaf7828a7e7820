/*
 * Builds two smoothed RSI lines with their trailing lines, shifts them so that the RSI middle
 * becomes 0, and derives signals from the pair. The primary's trailing line feeds the bands, and
 * the primary RSI is held against them. The signal columns carry the secondary RSI as their value,
 * so they can be drawn on its scale.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { absolute, addConstant, bandsAround, buildColumn, change, scale } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingMoments } from '#chart/indicators/math/rolling.ts'
import { emaSeededWithSma, rsiSeries } from '#chart/indicators/math/smoothing.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { qqeTrendLine } from './qqeTrendLine.ts'

const RSI_MIDDLE = 50

/** Two QQE lines centred on 0. A signal needs the secondary past its threshold and the primary outside its bands. */
export function calculateQqeMod(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const primary = qqeModLine(
    bars,
    periodParam(params.rsiLenP, 6),
    periodParam(params.rsiSmoothP, 5),
    paramOrDefault(params.qqeFactorP, 3),
  )
  const secondary = qqeModLine(
    bars,
    periodParam(params.rsiLenS, 6),
    periodParam(params.rsiSmoothS, 5),
    paramOrDefault(params.qqeFactorS, 1.61),
  )
  const threshold = paramOrDefault(params.threshS, 3)

  // The shift also moves the 0 that a trailing line holds before its bands begin, which becomes
  // −50 and counts in the moments below while it is in their window.
  const centred = (values: Column) => addConstant(values, -RSI_MIDDLE)
  const primaryRsi = centred(primary.smoothedRsi)
  const primaryTrend = centred(primary.qqeTrendLine)
  const secondaryRsi = centred(secondary.smoothedRsi)
  const { mean, deviation } = rollingMoments(primaryTrend, periodParam(params.bbLen, 50))
  const { upper, lower } = bandsAround(mean, deviation, paramOrDefault(params.bbMult, 0.35))

  // Comparisons with NaN are false, so bars without an RSI or a band stay empty.
  const secondaryWhere = (holds: (index: number) => boolean) =>
    buildColumn(bars.length, (i) => (holds(i) ? secondaryRsi[i]! : NaN))
  // With a threshold of 3, a secondary RSI of 54 is 4 after centring and fills the histogram; an
  // up signal also needs the primary above its upper band. A cross counts on the bar that leaves
  // 0: −2, 0, 1 marks only the last.
  return toResult('QQE_MOD', {
    secondaryTrend: centred(secondary.qqeTrendLine),
    upSignal: secondaryWhere((i) => secondaryRsi[i]! > threshold && primaryRsi[i]! > upper[i]!),
    downSignal: secondaryWhere((i) => secondaryRsi[i]! < -threshold && primaryRsi[i]! < lower[i]!),
    secondaryHist: secondaryWhere((i) => Math.abs(secondaryRsi[i]!) > threshold),
    primaryRsi,
    primaryTrend,
    bbUpper: upper,
    bbLower: lower,
    bbBasis: mean,
    primaryCrossUp: buildColumn(bars.length, (i) => (primaryRsi[i - 1]! <= 0 && primaryRsi[i]! > 0 ? 1 : NaN), 1),
    primaryCrossDown: buildColumn(bars.length, (i) => (primaryRsi[i - 1]! >= 0 && primaryRsi[i]! < 0 ? 1 : NaN), 1),
  })
}

/** Unlike QQE it smooths the range once, and its line is 0 until the bands begin. */
function qqeModLine(bars: BarColumns, rsiLength: number, smoothing: number, factor: number) {
  const smoothedRsi = emaSeededWithSma(rsiSeries(bars.close, rsiLength), smoothing)
  // 2n − 1 gives the EMA the weight 1 / n of Wilder's average, so a length of 6 becomes 11.
  const distance = scale(emaSeededWithSma(absolute(change(smoothedRsi)), 2 * rsiLength - 1), factor)
  return { smoothedRsi, qqeTrendLine: qqeTrendLine(smoothedRsi, distance, { band: 0, isRising: false }) }
}
