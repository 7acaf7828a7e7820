import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  absolute,
  add,
  buildColumn,
  delay,
  percentRatio,
  rateOfChange,
  ratio,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import {
  seriesStochastic,
  SIGN_OF_SIDE,
  windowExtremeIndex,
  type Side,
} from '#packages/core/indicators/series/extremes.ts'
import {
  atrFromSecondBar,
  medianPrice,
  trueRangeFromSecondBar,
  typicalPrice,
} from '#packages/core/indicators/series/prices.ts'
import { rollingSum, smaFullWindow, weightedMeanSeries } from '#packages/core/indicators/series/rolling.ts'
import { emaDifference, emaSeededWithSma, rsiSeries } from '#packages/core/indicators/series/smoothing.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'
import { CCI_SCALE } from '#packages/core/indicators/windows.ts'

export const advancedSetCalculators: CalculatorGroup = {
  MACDV: calculateMacdV,
  SCHAFF: calculateSchaff,
  WAVETREND: calculateWaveTrend,
  VORTEX: calculateVortex,
  KST: calculateKst,
  AROON: calculateAroon,
  AROON_OSC: calculateAroonOsc,
  COPPOCK: calculateCoppock,
  AO: calculateAo,
  ACC: calculateAcc,
  BULLBEAR: calculateBullBear,
  DIVERGENCE: calculateDivergence,
}

/** MACD in percent of the average true range. Its histogram is never scaled. */
function calculateMacdV(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const atr = realSpreads(atrFromSecondBar(bars, periodParam(params.atrPeriod, 14)), bars.close)
  const macdv = percentRatio(emaDifference(bars.close, periodParam(params.fast, 12), periodParam(params.slow, 26)), atr)
  const signal = emaSeededWithSma(macdv, periodParam(params.signal, 9))
  return toResult('MACDV', { macdv, signal, histogram: subtract(macdv, signal) })
}

/** Schaff trend cycle: a smoothed stochastic of a smoothed stochastic of the MACD line. A flat window gives 50. */
function calculateSchaff(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 10)
  const macd = emaDifference(bars.close, periodParam(params.fast, 23), periodParam(params.slow, 50))
  // The MACD line has the rounding error of the prices, so its flatness is judged against them and not against its own
  // size.
  const cycle = emaSeededWithSma(seriesStochastic(macd, period, { value: 50, levels: bars.close }), period)
  return toResult('SCHAFF', { stc: emaSeededWithSma(seriesStochastic(cycle, period, { value: 50 }), period) })
}

const WAVE_TREND_SIGNAL_PERIOD = 4

/** A commodity channel index built from exponential averages, then smoothed. */
function calculateWaveTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('WAVETREND', {})
  const channelPeriod = periodParam(params.chLen, 10)
  const price = typicalPrice(bars)
  const distance = subtract(price, emaSeededWithSma(price, channelPeriod))
  const deviation = realSpreads(emaSeededWithSma(absolute(distance), channelPeriod), price)
  const wt1 = emaSeededWithSma(ratio(distance, scale(deviation, CCI_SCALE), 0), periodParam(params.avgLen, 21))
  return toResult('WAVETREND', { wt1, wt2: smaFullWindow(wt1, WAVE_TREND_SIGNAL_PERIOD) })
}

/**
 * Vortex indicator: the distance from each low to the next high, and from each high to the next low, against the true
 * range.
 */
function calculateVortex(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('VORTEX', {})
  const period = periodParam(params.period, 14)
  const range = rollingSum(trueRangeFromSecondBar(bars), period)
  const reach = (from: Column, to: Column) => ratio(rollingSum(absolute(subtract(to, delay(from))), period), range, 0)
  return toResult('VORTEX', { viPlus: reach(bars.low, bars.high), viMinus: reach(bars.high, bars.low) })
}

/** Default periods of the four terms; a term's weight is its number. */
const KST_TERMS = [
  { roc: 10, sma: 10 },
  { roc: 15, sma: 10 },
  { roc: 20, sma: 10 },
  { roc: 30, sma: 15 },
]

/** Know sure thing: four averaged rates of change, the slower ones weighing more. */
function calculateKst(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('KST', {})
  const kst = KST_TERMS.map(({ roc, sma }, index) => {
    const term = index + 1
    const rate = rateOfChange(bars.close, periodParam(params[`roc${term}`], roc))
    return scale(smaFullWindow(rate, periodParam(params[`sma${term}`], sma)), term)
  }).reduce(add)
  return toResult('KST', { kst, kstSignal: smaFullWindow(kst, periodParam(params.signal, 9)) })
}

/** How recent the highest high and the lowest low of `period` + 1 bars are, from 0 to 100. */
function calculateAroon(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 25)
  return toResult('AROON', { aroonUp: aroonLine(bars, period, 'high'), aroonDown: aroonLine(bars, period, 'low') })
}

/** Among equal extremes the current bar wins, and otherwise the earliest. */
function aroonLine(bars: BarColumns, period: number, side: Side): Column {
  const prices = bars[side]
  const extremeAt = windowExtremeIndex(prices, period + 1, side)
  return buildColumn(bars.length, (i) => {
    const age = prices[i] === prices[extremeAt[i]!] ? 0 : i - extremeAt[i]!
    return ((period - age) / period) * 100
  })
}

/** Aroon up less Aroon down. */
function calculateAroonOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 25)
  return toResult('AROON_OSC', { osc: subtract(aroonLine(bars, period, 'high'), aroonLine(bars, period, 'low')) })
}

/** Coppock curve: a weighted average of the sum of two rates of change. */
function calculateCoppock(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const sum = add(
    rateOfChange(bars.close, periodParam(params.longRoc, 14)),
    rateOfChange(bars.close, periodParam(params.shortRoc, 11)),
  )
  return toResult('COPPOCK', { coppock: weightedMeanSeries(sum, periodParam(params.wma, 10)) })
}

/** Awesome oscillator: a fast less a slow simple average of the median price. */
function calculateAo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('AO', { ao: awesomeLine(bars, params) })
}

function awesomeLine(bars: BarColumns, params: CalculatorParams): Column {
  const price = medianPrice(bars)
  return subtract(smaFullWindow(price, periodParam(params.fast, 5)), smaFullWindow(price, periodParam(params.slow, 34)))
}

/** Accelerator: the awesome oscillator less its own average. */
function calculateAcc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const ao = awesomeLine(bars, params)
  return toResult('ACC', { ac: subtract(ao, smaFullWindow(ao, periodParam(params.smooth, 5))) })
}

/** Elder ray: how far the high and the low lie from an exponential average of the close. */
function calculateBullBear(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('BULLBEAR', {})
  const average = emaSeededWithSma(bars.close, periodParam(params.period, 13))
  return toResult('BULLBEAR', { bull: subtract(bars.high, average), bear: subtract(bars.low, average) })
}

interface PivotRule {
  left: number
  right: number
  /** The most bars between the two pivots compared. */
  maxDistance: number
}

/**
 * Marks a new price extreme that the RSI does not confirm. A mark stands at its pivot, so it appears `pivotRight` bars
 * late.
 */
function calculateDivergence(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const rsi = rsiSeries(bars.close, periodParam(params.rsiPeriod, 14))
  const rule = {
    left: periodParam(params.pivotLeft, 5),
    right: periodParam(params.pivotRight, 5),
    maxDistance: periodParam(params.lookback, 30, 5),
  }
  return toResult('DIVERGENCE', {
    rsi,
    bull: divergences(bars, rsi, 'low', rule),
    bear: divergences(bars, rsi, 'high', rule),
  })
}

function divergences(bars: BarColumns, rsi: Column, side: Side, rule: PivotRule): Column {
  const prices = bars[side]
  const sign = SIGN_OF_SIDE[side]
  const marks = emptyColumn(bars.length)
  let previous = -Infinity
  for (let i = rule.left; i < bars.length - rule.right; i++) {
    if (!isPivot(prices, i, sign, rule) || !isPivot(rsi, i, sign, rule)) continue
    const isNear = i - previous <= rule.maxDistance
    if (isNear && sign * prices[i]! > sign * prices[previous]! && sign * rsi[i]! < sign * rsi[previous]!)
      marks[i] = rsi[i]!
    previous = i
  }
  return marks
}

/** Whether the value is a local extreme. An equal neighbour is allowed, but an empty one rules it out. */
function isPivot(values: Column, index: number, sign: number, { left, right }: PivotRule): boolean {
  for (let i = index - left; i <= index + right; i++) if (!(sign * values[i]! <= sign * values[index]!)) return false
  return true
}
