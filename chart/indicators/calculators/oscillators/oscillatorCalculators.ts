import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { numberParamFromKeys, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  absolute,
  addScaled,
  buildColumn,
  change,
  delay,
  multiply,
  percentRatio,
  positivePart,
  rateOfChange,
  signs,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import {
  channelWidth,
  priceChannel,
  rawStochastic,
  seriesStochastic,
} from '#packages/core/indicators/series/extremes.ts'
import { amountsOnMove, typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { cciSeries } from '#packages/core/indicators/series/rescanning.ts'
import { percentOfBars, rollingMoments, rollingSum, smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSmaStrict, rsiSeries, smoothFromSeed } from '#packages/core/indicators/series/smoothing.ts'
import { realSpreads } from '#packages/core/indicators/spread.ts'
import { rmaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { moneyFlowIndex } from '#packages/core/indicators/windows.ts'

export const oscillatorCalculators: CalculatorGroup = {
  RSI: calculateRsi,
  KDJ: calculateKdj,
  SLOWKD: calculateSlowKd,
  CCI: calculateCci,
  WILLR: calculateWillR,
  ROC: calculateRoc,
  BIAS: calculateBias,
  STOCHRSI: calculateStochRsi,
  MFI: calculateMfi,
  STOCH: calculateStoch,
  CMO: calculateCmo,
  MOM: calculateMom,
  PSY: calculatePsy,
  CR: calculateCr,
  ARBR: calculateArBr,
  SROC: calculateSroc,
}

/** Relative strength index: Wilder's average gain against his average loss. */
function calculateRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('RSI', { rsi: rsiSeries(bars.close, periodParam(params.period, 14)) })
}

const NEUTRAL_KDJ = 50

/** The stochastic as A-share charts draw it: smoothed recursively from 50. J may leave the range of 0 to 100. */
function calculateKdj(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { k, smoothAsD } = fastK(bars, params)
  const d = smoothAsD(k)
  return toResult('KDJ', { k, d, j: addScaled(k, subtract(k, d), 2) })
}

/** The K line, and the two smoothings that the parameters ask for. */
function fastK(bars: BarColumns, params: CalculatorParams) {
  const smoothing = (keys: string[]) => (values: Column) =>
    smoothFromSeed(values, NEUTRAL_KDJ, rmaAlpha(numberParamFromKeys(params, keys, 3, 1)))
  const smoothAsK = smoothing(['kPeriod', 'kSmooth'])
  const smoothAsD = smoothing(['dPeriod', 'dSmooth'])
  return { k: smoothAsK(rawStochastic(bars, periodParam(params.period, 9), NEUTRAL_KDJ)), smoothAsK, smoothAsD }
}

/** KDJ with its K line smoothed a second time, and without J. */
function calculateSlowKd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fast = fastK(bars, params)
  const k = fast.smoothAsK(fast.k)
  return toResult('SLOWKD', { k, d: fast.smoothAsD(k) })
}

/** Commodity channel index: the typical price's distance from its mean, in mean deviations. */
function calculateCci(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('CCI', { cci: cciSeries(typicalPrice(bars), periodParam(params.period, 20)) })
}

/** Williams %R: the close from −100 at the bottom of its recent range to 0 at the top. */
function calculateWillR(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const channel = priceChannel(bars, periodParam(params.period, 14))
  return toResult('WILLR', { willr: percentRatio(subtract(bars.close, channel.upper), channelWidth(channel)) })
}

/** Rate of change of the close in percent; 0 against a close of 0. */
function calculateRoc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ROC', { roc: rateOfChange(bars.close, periodParam(params.period, 12), 0) })
}

/** The close's distance from its simple average, in percent. */
function calculateBias(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { mean, distance } = rollingMoments(bars.close, periodParam(params.period, 6))
  return toResult('BIAS', { bias: percentRatio(distance, mean, 0) })
}

/** During a halt the RSI is the ratio of two decaying averages, so it has more rounding noise than a price. */
const RSI_NOISE_SHARE = 1e-9

/** Where the RSI stands in its own range; one period serves both. */
function calculateStochRsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const raw = seriesStochastic(rsiSeries(bars.close, period), period, { value: NaN, noiseShare: RSI_NOISE_SHARE })
  const k = smaFullWindow(raw, periodParam(params.kPeriod, 3))
  return toResult('STOCHRSI', { K: k, D: smaFullWindow(k, periodParam(params.dPeriod, 3)) })
}

/** Money flow index: the turnover of bars whose typical price rose against that of bars where it fell. */
function calculateMfi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const price = typicalPrice(bars)
  const flow = multiply(price, bars.volume)
  const inflow = rollingSum(amountsOnMove(price, 1, flow), period)
  const outflow = rollingSum(amountsOnMove(price, -1, flow), period)
  return toResult('MFI', { mfi: buildColumn(bars.length, (i) => moneyFlowIndex(inflow[i]!, outflow[i]!)) })
}

/** Where the close stands in its recent range. Only here is `kPeriod` the look-back and not a smoothing. */
function calculateStoch(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('STOCH', {})
  const k = smaFullWindow(rawStochastic(bars, periodParam(params.kPeriod, 14)), periodParam(params.kSmooth, 3))
  return toResult('STOCH', { K: k, D: smaFullWindow(k, periodParam(params.dSmooth, 3)) })
}

/** Chande momentum: the net move of `period` changes in percent of the whole way travelled. */
function calculateCmo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const travelled = rollingSum(absolute(change(bars.close)), period)
  return toResult('CMO', { cmo: percentRatio(change(bars.close, period), travelled) })
}

/** Momentum: the change of the close over `period` bars. */
function calculateMom(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('MOM', { mom: change(bars.close, periodParam(params.period, 10)) })
}

/** Psychological line: the share of rises among the last `period` changes of the close. */
function calculatePsy(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 12)
  const rises = positivePart(signs(change(bars.close)))
  return toResult('PSY', { psy: percentOfBars(rises, period) })
}

/** Energy indicator: the push away from the previous typical price, with four averages that are not shifted. */
function calculateCr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const cr = pushRatio(bars, delay(typicalPrice(bars)), periodParam(params.period, 26))
  return toResult('CR', {
    cr,
    ma1: smaFullWindow(cr, periodParam(params.ma1, 10)),
    ma2: smaFullWindow(cr, periodParam(params.ma2, 20)),
    ma3: smaFullWindow(cr, periodParam(params.ma3, 40)),
    ma4: smaFullWindow(cr, periodParam(params.ma4, 62)),
  })
}

/** Sentiment: the push away from the open (AR) and from the previous close (BR). */
function calculateArBr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 26)
  return toResult('ARBR', { ar: pushRatio(bars, bars.open, period), br: pushRatio(bars, delay(bars.close), period) })
}

/** Rate of change of an exponential average, without early values. */
function calculateSroc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const average = emaSeededWithSmaStrict(bars.close, periodParam(params.smoothPeriod, 13))
  return toResult('SROC', { sroc: rateOfChange(average, periodParam(params.rocPeriod, 21)) })
}

const WITHOUT_DOWNWARD_PUSH = 200

/** How far the bars reached above `reference`, in percent of how far they reached below it. */
function pushRatio({ high, low }: BarColumns, reference: Column, period: number): Column {
  const upward = rollingSum(positivePart(subtract(high, reference)), period)
  const downward = rollingSum(realSpreads(positivePart(subtract(reference, low)), low), period)
  return percentRatio(upward, downward, WITHOUT_DOWNWARD_PUSH)
}
