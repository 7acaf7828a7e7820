import { buildRenkoBricks } from '#chart/engine/series/builders/buildRenkoBricks.ts'
import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barSpacingMs, splitSessions } from '#chart/indicators/math/sessions.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  bandsAround,
  buildColumn,
  delay,
  midpoint,
  rateOfChange,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { averagePrice, medianPrice, typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { kernelMeanSeries, regressionWithError } from '#packages/core/indicators/series/rescanning.ts'
import { rollingLine, smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSma, emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { blendStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { emaLines } from './movingAverageCalculators.ts'

export const trendOverlayCalculators: CalculatorGroup = {
  VWAP: calculateVwap,
  VEGAS: calculateVegas,
  LINEARREG: calculateLinearReg,
  HAMMING: calculateHamming,
  GMMA: calculateGmma,
  MACROSS: calculateMaCross,
  EMACROSS: calculateEmaCross,
  MAEMACROSS: calculateMaEmaCross,
  RAINBOW: calculateRainbow,
  MESA: calculateMesa,
  AVGPRICE: calculateAvgPrice,
  MEDPRICE: calculateMedPrice,
  TYPPRICE: calculateTypPrice,
  LINREGSLOPE: calculateLinRegSlope,
  DPO: calculateDpo,
  TRIX: calculateTrix,
  RENKO_IND: calculateRenkoInd,
  HEIKIN_ASHI: calculateHeikinAshi,
}

/** The typical price weighted by volume since the session began; empty until something has traded. */
function calculateVwap(bars: BarColumns): IndicatorResult {
  const { time, volume } = bars
  const price = typicalPrice(bars)
  const vwap = emptyColumn(bars.length)
  for (const { start, end } of splitSessions(time, barSpacingMs(time))) {
    let turnover = 0
    let traded = 0
    for (let i = start; i < end; i++) {
      turnover += price[i]! * volume[i]!
      traded += volume[i]!
      if (traded > 0) vwap[i] = turnover / traded
    }
  }
  return toResult('VWAP', { vwap })
}

const VEGAS_PERIODS = [12, 144, 169, 576, 676]

/** Vegas tunnel: a filter line and two tunnels of exponential averages. */
function calculateVegas(bars: BarColumns): IndicatorResult {
  return toResult('VEGAS', emaLines(bars.close, VEGAS_PERIODS))
}

/** Regression channel. Its width is the deviation of the closes from the fitted line, not from their mean. */
function calculateLinearReg(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('LINEARREG', {})
  const period = periodParam(params.period, 20)
  const { line, error } = regressionWithError(bars.close, period, period)
  const { upper, lower } = bandsAround(line, error, paramOrDefault(params.stdDev, 2))
  return toResult('LINEARREG', { upper, mid: line, lower })
}

/** Moving average under a Hamming window, which weighs the middle most. */
function calculateHamming(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20, 2)
  const weightAt = (position: number) => 0.54 - 0.46 * Math.cos((2 * Math.PI * position) / (period - 1))
  return toResult('HAMMING', { hamming: kernelMeanSeries(bars.close, period, weightAt) })
}

const GMMA_SHORT_PERIODS = [3, 5, 8, 10, 12, 15]
const GMMA_LONG_PERIODS = [30, 35, 40, 45, 50, 60]

/** Guppy's two groups of exponential averages. The renderer takes the first six series as the short group. */
function calculateGmma(bars: BarColumns): IndicatorResult {
  return toResult('GMMA', emaLines(bars.close, [...GMMA_SHORT_PERIODS, ...GMMA_LONG_PERIODS]))
}

/** A fast and a slow simple average; the crossings themselves are not marked. */
function calculateMaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('MACROSS', {})
  return toResult('MACROSS', {
    fast: smaFullWindow(bars.close, periodParam(params.fastPeriod, 9)),
    slow: smaFullWindow(bars.close, periodParam(params.slowPeriod, 21)),
  })
}

/** A fast and a slow exponential average, without early values. */
function calculateEmaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('EMACROSS', {
    fast: emaSeededWithSmaStrict(bars.close, periodParam(params.fastPeriod, 9)),
    slow: emaSeededWithSmaStrict(bars.close, periodParam(params.slowPeriod, 21)),
  })
}

/** A simple and an exponential average, without early values. */
function calculateMaEmaCross(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('MAEMACROSS', {
    ma: smaFullWindow(bars.close, periodParam(params.maPeriod, 10)),
    ema: emaSeededWithSmaStrict(bars.close, periodParam(params.emaPeriod, 10)),
  })
}

/** Far above what the settings offer; it only keeps an absurd count from filling the memory. */
const MAX_RAINBOW_LINES = 50

/** Exponential averages over one, two, three … times the base period. */
function calculateRainbow(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const basePeriod = periodParam(params.basePeriod, 10)
  const count = Math.min(MAX_RAINBOW_LINES, periodParam(params.count, 10))
  const periods = Array.from({ length: count }, (_, index) => (index + 1) * basePeriod)
  return toResult('RAINBOW', emaLines(bars.close, periods))
}

/** The Hilbert filter looks this far back; everything before counts as 0. */
const MESA_FIRST_BAR = 6
const MIN_CYCLE_BARS = 6
const MAX_CYCLE_BARS = 50
const MESA_SMOOTHING = 0.2

/** Ehlers' adaptive average and its follower: the slower the phase of the price cycle turns, the faster they move. */
function calculateMesa(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fastLimit = paramOrDefault(params.fastLimit, 0.5)
  const slowLimit = paramOrDefault(params.slowLimit, 0.05)
  const price = medianPrice(bars)
  const phase = phaseDegrees(price)
  const mama = emptyColumn(bars.length)
  const fama = emptyColumn(bars.length)
  let leader = 0
  let follower = 0
  for (let i = MESA_FIRST_BAR; i < bars.length; i++) {
    const alpha = clamp(fastLimit / Math.max(1, phase[i - 1]! - phase[i]!), slowLimit, fastLimit)
    if (leader === 0) leader = follower = price[i]!
    mama[i] = leader = blendStep(leader, price[i]!, alpha)
    fama[i] = follower = blendStep(follower, leader, alpha / 2)
  }
  return toResult('MESA', { mama, fama })
}

/** A homodyne discriminator measures the cycle's length, which in turn tunes the filter that gives the phase. */
function phaseDegrees(price: Column): Column {
  const zeros = () => new Float64Array(price.length)
  const [smooth, detrended, inPhase, quadrature, phase] = [zeros(), zeros(), zeros(), zeros(), zeros()]
  let phasorI = 0
  let phasorQ = 0
  let real = 0
  let imaginary = 0
  let cycleBars = 0
  for (let i = MESA_FIRST_BAR; i < price.length; i++) {
    const gain = 0.075 * cycleBars + 0.54
    smooth[i] = (4 * price[i]! + 3 * price[i - 1]! + 2 * price[i - 2]! + price[i - 3]!) / 10
    detrended[i] = hilbert(smooth, i) * gain
    quadrature[i] = hilbert(detrended, i) * gain
    inPhase[i] = detrended[i - 3]!
    phase[i] = (Math.atan2(quadrature[i]!, inPhase[i]!) * 180) / Math.PI

    const nextI = blendStep(phasorI, inPhase[i]! - hilbert(quadrature, i) * gain, MESA_SMOOTHING)
    const nextQ = blendStep(phasorQ, quadrature[i]! + hilbert(inPhase, i) * gain, MESA_SMOOTHING)
    real = blendStep(real, nextI * phasorI + nextQ * phasorQ, MESA_SMOOTHING)
    imaginary = blendStep(imaginary, nextI * phasorQ - nextQ * phasorI, MESA_SMOOTHING)
    phasorI = nextI
    phasorQ = nextQ
    cycleBars = nextCycleBars(cycleBars, real, imaginary)
  }
  return phase
}

function hilbert(values: Column, index: number): number {
  return 0.0962 * (values[index]! - values[index - 6]!) + 0.5769 * (values[index - 2]! - values[index - 4]!)
}

function nextCycleBars(previous: number, real: number, imaginary: number): number {
  const measured = real === 0 && imaginary === 0 ? 0 : (2 * Math.PI) / Math.atan2(imaginary, real)
  const plausible = clamp(clamp(measured, 0.67 * previous, 1.5 * previous), MIN_CYCLE_BARS, MAX_CYCLE_BARS)
  return clamp(blendStep(previous, plausible, MESA_SMOOTHING), MIN_CYCLE_BARS, MAX_CYCLE_BARS)
}

/** The mean of each bar's open, high, low and close. */
function calculateAvgPrice(bars: BarColumns): IndicatorResult {
  return toResult('AVGPRICE', { avgPrice: averagePrice(bars) })
}

/** The middle of each bar's range. */
function calculateMedPrice(bars: BarColumns): IndicatorResult {
  return toResult('MEDPRICE', { medPrice: medianPrice(bars) })
}

/** The mean of each bar's high, low and close. */
function calculateTypPrice(bars: BarColumns): IndicatorResult {
  return toResult('TYPPRICE', { typPrice: typicalPrice(bars) })
}

/** The slope of the line fitted to the last closes, in price for each bar. */
function calculateLinRegSlope(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('LINREGSLOPE', { slope: rollingLine(bars.close, periodParam(params.period, 20)).slope })
}

/** Detrended price: the close less the simple average as it stood half a period and one bar ago. */
function calculateDpo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  return toResult('DPO', {
    dpo: subtract(bars.close, delay(smaFullWindow(bars.close, period), Math.floor(period / 2) + 1)),
  })
}

/** The one-bar rate of change of a thrice smoothed close. Short series get early values. */
function calculateTrix(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 15)
  const smooth = (values: Column) => emaSeededWithSma(values, period)
  return toResult('TRIX', { trix: rateOfChange(smooth(smooth(smooth(bars.close))), 1) })
}

/** The close of the newest renko brick, in the series of its direction. Without a brick size the true range sets it. */
function calculateRenkoInd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fixedSize = paramOrDefault(params.brickSize, 0)
  const bricks = buildRenkoBricks(
    bars,
    fixedSize > 0
      ? { mode: 'fixed', fixedSize }
      : {
          mode: 'atr',
          atrPeriod: paramOrDefault(params.atrPeriod, 14),
          atrMultiplier: paramOrDefault(params.atrMultiplier, 1),
        },
  )
  const renkoUp = emptyColumn(bars.length)
  const renkoDown = emptyColumn(bars.length)
  bricks.forEach(({ direction, close, sourceIndex }, index) => {
    const levels = direction === 1 ? renkoUp : renkoDown
    levels.fill(close, sourceIndex, bricks[index + 1]?.sourceIndex)
  })
  return toResult('RENKO_IND', { renkoUp, renkoDown })
}

/** Averaged candles. After a candle that opens or closes at or below 0, the next opens from its own bar. */
function calculateHeikinAshi(bars: BarColumns): IndicatorResult {
  const { open, high, low, close } = bars
  const haClose = averagePrice(bars)
  const haOpen = midpoint(open, close)
  for (let i = 1; i < bars.length; i++) {
    if (haOpen[i - 1]! > 0 && haClose[i - 1]! > 0) haOpen[i] = (haOpen[i - 1]! + haClose[i - 1]!) / 2
  }
  return toResult('HEIKIN_ASHI', {
    haOpen,
    haHigh: buildColumn(bars.length, (i) => Math.max(high[i]!, haOpen[i]!, haClose[i]!)),
    haLow: buildColumn(bars.length, (i) => Math.min(low[i]!, haOpen[i]!, haClose[i]!)),
    haClose,
  })
}
