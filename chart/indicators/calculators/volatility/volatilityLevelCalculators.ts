import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barSpacingMs, splitSessions } from '#chart/indicators/math/sessions.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { TRADING_DAYS_PER_YEAR } from '#packages/core/chart/marketConstants.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  add,
  addScaled,
  buildColumn,
  change,
  delay,
  multiply,
  percentRatio,
  positivePart,
  rateOfChange,
  ratio,
  scale,
  signs,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import {
  channelWidth,
  priceChannel,
  SIGN_OF_SIDE,
  windowExtreme,
  type Side,
} from '#packages/core/indicators/series/extremes.ts'
import { barRange, logReturns, typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { presentMoments } from '#packages/core/indicators/series/rescanning.ts'
import {
  percentOfBars,
  rollingMoments,
  rollingSum,
  stdDevFullWindow,
} from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSma, rmaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { realSpread } from '#packages/core/indicators/spread.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { chandelierStops } from './bandCalculators.ts'

export const volatilityLevelCalculators: CalculatorGroup = {
  OPENRANGE: calculateOpenRange,
  CHANDEKROLL: calculateChandeKroll,
  STDDEV: calculateStdDev,
  HISTVOL: calculateHistVol,
  CHAIKINVOL: calculateChaikinVol,
  MASSINDEX: calculateMassIndex,
  HURST: calculateHurst,
  PIVOT: calculatePivot,
  ZIGZAG: calculateZigZag,
  FRACTAL: calculateFractal,
  CHOPZONE: calculateChopZone,
  TRENDSTRENGTH: calculateTrendStrength,
  RELVOLIDX: calculateRelVolIdx,
  ULCER: calculateUlcer,
  ZSCORE: calculateZScore,
}

/**
 * The range of each session's first minutes, drawn over the whole session. Daily bars all get the first bar's range.
 */
function calculateOpenRange(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { time, high, low } = bars
  const spacingMs = barSpacingMs(time)
  const windowMs = spacingMs < DAY_MS ? paramOrDefault(params.minutes, 30) * MINUTE_MS : 0
  const orHigh = emptyColumn(bars.length)
  const orLow = emptyColumn(bars.length)
  for (const { start, end } of splitSessions(time, spacingMs)) {
    const windowEndMs = time[start]! + windowMs
    const endedWithinWindow = end < bars.length && time[end - 1]! < windowEndMs
    if (endedWithinWindow) continue
    let highest = high[start]!
    let lowest = low[start]!
    for (let i = start + 1; i < end && time[i]! < windowEndMs; i++) {
      highest = Math.max(highest, high[i]!)
      lowest = Math.min(lowest, low[i]!)
    }
    orHigh.fill(highest, start, end)
    orLow.fill(lowest, start, end)
  }
  return toResult('OPENRANGE', { orHigh, orLow })
}

/** The tightest of the last `stopLen` chandelier stops on either side. */
function calculateChandeKroll(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('CHANDEKROLL', {})
  const period = periodParam(params.period, 10)
  const stopLength = periodParam(params.stopLen, 9)
  const { longStop, shortStop } = chandelierStops(bars, period, paramOrDefault(params.multiplier, 1))
  const tightest = (stops: Column, side: Side) =>
    windowExtreme(stops, stopLength, side).fill(NaN, 0, period + stopLength - 2)
  return toResult('CHANDEKROLL', { longStop: tightest(longStop, 'high'), shortStop: tightest(shortStop, 'low') })
}

/** Population deviation of the closes. */
function calculateStdDev(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('STDDEV', { stddev: stdDevFullWindow(bars.close, periodParam(params.period, 20)) })
}

/** Historical volatility: the sample deviation of `period` log returns, annualised as if every bar were a day. */
function calculateHistVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  const { count, deviation } = presentMoments(logReturns(bars), period)
  const volatilityAt = (i: number) =>
    count[i]! < 2 ? NaN : deviation[i]! * Math.sqrt((count[i]! / (count[i]! - 1)) * TRADING_DAYS_PER_YEAR) * 100
  return toResult('HISTVOL', { hv: buildColumn(bars.length, volatilityAt, period) })
}

/** Chaikin volatility: the rate of change of the smoothed bar range. */
function calculateChaikinVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('CHAIKINVOL', {
    cv: rateOfChange(
      emaSeededWithSma(barRange(bars), periodParam(params.period, 10)),
      periodParam(params.rocPeriod, 10),
    ),
  })
}

const MASS_INDEX_EMA_PERIOD = 9

/** Mass index: it swells while the bar range outgrows its own average. */
function calculateMassIndex(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const once = emaSeededWithSma(barRange(bars), MASS_INDEX_EMA_PERIOD)
  const twice = emaSeededWithSma(once, MASS_INDEX_EMA_PERIOD)
  return toResult('MASSINDEX', { mass: rollingSum(ratio(once, twice), periodParam(params.period, 25)) })
}

const MIN_RETURN_COUNT = 4
const RANDOM_WALK = 0.5

/** Hurst exponent by the rescaled range of one window: above 0.5 moves persist, below it they revert. */
function calculateHurst(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const returnCount = periodParam(params.period, 100, 2) - 1
  const returns = logReturns(bars)
  const { count, mean, deviation } = presentMoments(returns, returnCount)
  const exponentAt = (i: number) => {
    if (count[i]! < MIN_RETURN_COUNT) return NaN
    // Rounding noise is judged against 1, because each log return comes from a price ratio near 1.
    if (realSpread(deviation[i]!, 1) === 0) return RANDOM_WALK
    const range = detrendedRange(returns, i - returnCount + 1, i, mean[i]!)
    return range > 0 ? Math.log(range / deviation[i]!) / Math.log(count[i]!) : RANDOM_WALK
  }
  return toResult('HURST', { hurst: buildColumn(bars.length, exponentAt, returnCount) })
}

/** How far the running sum of the returns, less their mean, strays. */
function detrendedRange(returns: Column, first: number, last: number, mean: number): number {
  let sum = 0
  let highest = -Infinity
  let lowest = Infinity
  for (let i = first; i <= last; i++) {
    if (Number.isNaN(returns[i])) continue
    sum += returns[i]! - mean
    if (sum > highest) highest = sum
    if (sum < lowest) lowest = sum
  }
  return highest - lowest
}

/** Floor pivots from the previous bar, whatever the timeframe. */
function calculatePivot(bars: BarColumns): IndicatorResult {
  const high = delay(bars.high)
  const low = delay(bars.low)
  const pp = delay(typicalPrice(bars))
  const range = subtract(high, low)
  const aboveLow = subtract(pp, low)
  const belowHigh = subtract(high, pp)
  return toResult('PIVOT', {
    pp,
    r1: add(pp, aboveLow),
    r2: add(pp, range),
    r3: addScaled(high, aboveLow, 2),
    s1: subtract(pp, belowHigh),
    s2: subtract(pp, range),
    s3: addScaled(low, belowHigh, -2),
  })
}

const MIN_DEVIATION_PERCENT = 0.01

/** Swing points at least `deviation` percent apart. The last one is unconfirmed and moves as bars arrive. */
function calculateZigZag(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const deviation = Math.max(MIN_DEVIATION_PERCENT, paramOrDefault(params.deviation, 5)) / 100
  const zigzag = emptyColumn(bars.length)
  if (bars.length < 2) return toResult('ZIGZAG', { zigzag })

  let side = close[1]! >= close[0]! ? 1 : -1
  let extreme = close[0]!
  let extremeAt = 0
  zigzag[0] = extreme
  for (let i = 1; i < bars.length; i++) {
    const ahead = side === 1 ? high[i]! : low[i]!
    const behind = side === 1 ? low[i]! : high[i]!
    if (side * ahead > side * extreme) {
      extreme = ahead
      extremeAt = i
    }
    if (side * behind < side * extreme * (1 - side * deviation)) {
      zigzag[extremeAt] = extreme
      extreme = behind
      extremeAt = i
      side = -side
    }
  }
  zigzag[extremeAt] = extreme
  return toResult('ZIGZAG', { zigzag })
}

/** Williams fractals: highs and lows that stand strictly beyond their neighbours on both sides. */
function calculateFractal(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const reach = Math.floor(periodParam(params.period, 5) / 2)
  return toResult('FRACTAL', { upFractal: fractals(bars, 'high', reach), downFractal: fractals(bars, 'low', reach) })
}

function fractals(bars: BarColumns, side: Side, reach: number): Column {
  const prices = bars[side]
  const sign = SIGN_OF_SIDE[side]
  const marks = emptyColumn(bars.length)
  for (let i = reach; i < bars.length - reach; i++) {
    const price = sign * prices[i]!
    let step = 1
    while (step <= reach && price > sign * prices[i - step]! && price > sign * prices[i + step]!) step++
    if (step > reach) marks[i] = prices[i]!
  }
  return marks
}

/** The height that the price range is taken to have, in bar widths. */
const CHOP_RANGE_HEIGHT = 25

/** The angle of an exponential average in whole degrees, negative while it falls. */
function calculateChopZone(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const channel = priceChannel(bars, periodParam(params.period, 30))
  const rise = ratio(change(emaSeededWithSma(bars.close, periodParam(params.emaPeriod, 34))), typicalPrice(bars))
  const slope = multiply(rise, ratio(scale(channel.lower, CHOP_RANGE_HEIGHT), channelWidth(channel)))
  const chopZone = buildColumn(bars.length, (i) => {
    const degrees = Math.round((Math.atan(Math.abs(slope[i]!)) * 180) / Math.PI)
    return slope[i]! < 0 ? 0 - degrees : degrees
  })
  return toResult('CHOPZONE', { chopZone })
}

/** The share of bars that closed above their open. It starts one bar later than its window would allow. */
function calculateTrendStrength(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const risingBars = positivePart(signs(subtract(bars.close, bars.open))).fill(NaN, 0, 1)
  return toResult('TRENDSTRENGTH', { tsi: percentOfBars(risingBars, periodParam(params.period, 20)) })
}

/** Relative volatility index: an RSI of the deviation. An unchanged close counts as a fall. */
function calculateRelVolIdx(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.period, 10)
  const smoothPeriod = periodParam(params.smoothPeriod, 14)
  const deviation = stdDevFullWindow(close, period).fill(NaN, 0, period)
  const onRises = buildColumn(bars.length, (i) => (close[i]! > close[i - 1]! ? deviation[i]! : 0), period)
  const up = rmaSeededWithSmaStrict(onRises, smoothPeriod)
  const down = rmaSeededWithSmaStrict(subtract(deviation, onRises), smoothPeriod)
  return toResult('RELVOLIDX', { rvi: percentRatio(up, add(up, down), 50) })
}

/** Ulcer index: the root mean square of the drawdowns from the recent highest close, in percent. */
function calculateUlcer(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const peak = windowExtreme(bars.close, period, 'high')
  const drawdown = percentRatio(subtract(bars.close, peak), peak, 0)
  const squares = rollingSum(multiply(drawdown, drawdown), period)
  return toResult('ULCER', { ulcer: buildColumn(bars.length, (i) => Math.sqrt(squares[i]! / period)) })
}

/** The close's distance from its mean in deviations; 0 on a flat window. */
function calculateZScore(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { distance, deviation } = rollingMoments(bars.close, periodParam(params.period, 20, 2))
  return toResult('ZSCORE', { zscore: ratio(distance, deviation, 0) })
}
