import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { resolveMacdHistogramScale } from '#packages/core/indicators/macdHistogramScale.ts'
import {
  absolute,
  add,
  buildColumn,
  change,
  delay,
  midpoint,
  percentRatio,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { priceChannel } from '#packages/core/indicators/series/extremes.ts'
import { atrFromFirstBar, atrFromSecondBar, medianPrice } from '#packages/core/indicators/series/prices.ts'
import { smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import {
  emaSeededWithSma,
  emaSeededWithSmaStrict,
  rmaSeededWithSmaStrict,
} from '#packages/core/indicators/series/smoothing.ts'
import { sarStep, type SarState } from '#packages/core/indicators/steps/sarStep.ts'
import { blendStep, emaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { superTrendStep, type SuperTrendState } from '#packages/core/indicators/steps/superTrendStep.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export const trendSystemCalculators: CalculatorGroup = {
  MACD: calculateMacd,
  DMI: calculateDmi,
  SAR: calculateSar,
  ICHIMOKU: calculateIchimoku,
  SUPERTREND: calculateSuperTrend,
  UTBOT: calculateUtBot,
  VOLSTOP: calculateVolStop,
  ALLIGATOR: calculateAlligator,
  GATOR: calculateGator,
  ADX: calculateAdx,
  DMA: calculateDma,
}

/** A fast less a slow exponential average. On short series `dif` has early values; `dea` never has. */
function calculateMacd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { length, close } = bars
  const fastPeriod = periodParam(params.fast, 12)
  const slowPeriod = periodParam(params.slow, 26)
  const signalPeriod = periodParam(params.signal, 9)
  const factor = resolveMacdHistogramScale(params.histogramScale)

  // The column functions compute the seeded start, and one loop computes the rest. That saves a third of the time.
  const head = close.subarray(0, Math.max(fastPeriod, slowPeriod) + signalPeriod)
  const fastHead = emaSeededWithSma(head, fastPeriod)
  const slowHead = emaSeededWithSma(head, slowPeriod)
  const dif = new Float64Array(length)
  const dea = new Float64Array(length)
  const histogram = new Float64Array(length)
  dif.set(subtract(fastHead, slowHead))
  dea.set(emaSeededWithSmaStrict(dif.subarray(0, head.length), signalPeriod))
  histogram.set(scale(subtract(dif.subarray(0, head.length), dea), factor))

  const fastAlpha = emaAlpha(fastPeriod)
  const slowAlpha = emaAlpha(slowPeriod)
  const signalAlpha = emaAlpha(signalPeriod)
  let fast = fastHead.at(-1) ?? NaN
  let slow = slowHead.at(-1) ?? NaN
  let signal = dea[head.length - 1] ?? NaN
  for (let i = head.length; i < length; i++) {
    fast = blendStep(fast, close[i]!, fastAlpha)
    slow = blendStep(slow, close[i]!, slowAlpha)
    signal = blendStep(signal, fast - slow, signalAlpha)
    dif[i] = fast - slow
    dea[i] = signal
    histogram[i] = (fast - slow - signal) * factor
  }
  return toResult('MACD', { dif, dea, histogram })
}

/** Wilder's directional movement: the upward and downward share of the true range, and how much they differ. */
function calculateDmi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('DMI', directionalLines(bars, periodParam(params.period, 14)))
}

function directionalLines(bars: BarColumns, period: number) {
  const upMoves = change(bars.high)
  const downMoves = subtract(delay(bars.low), bars.low)
  const atr = atrFromSecondBar(bars, period)
  const shareOf = (moves: Column, opposite: Column) => {
    const winning = buildColumn(bars.length, (i) => (moves[i]! > Math.max(opposite[i]!, 0) ? moves[i]! : 0), 1)
    return percentRatio(rmaSeededWithSmaStrict(winning, period), atr, 0)
  }
  const pdi = shareOf(upMoves, downMoves)
  const mdi = shareOf(downMoves, upMoves)
  const dx = percentRatio(absolute(subtract(pdi, mdi)), add(pdi, mdi), 0)
  return { pdi, mdi, adx: rmaSeededWithSmaStrict(dx, period) }
}

const MIN_SAR_STEP = 0.001

/** Parabolic stop and reverse: a stop that gains speed with every new extreme. */
function calculateSar(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const step = Math.max(MIN_SAR_STEP, paramOrDefault(params.step, 0.02))
  const settings = { start: step, inc: step, max: Math.max(step, paramOrDefault(params.max, 0.2)) }
  const sar = emptyColumn(bars.length)
  let state: SarState | undefined
  for (let i = 1; i < bars.length; i++) {
    const bar = {
      high: high[i]!,
      low: low[i]!,
      close: close[i]!,
      prevHigh: high[i - 1]!,
      prevLow: low[i - 1]!,
      prevClose: close[i - 1]!,
      prevPrevHigh: i > 1 ? high[i - 2]! : NaN,
      prevPrevLow: i > 1 ? low[i - 2]! : NaN,
    }
    state = sarStep(state, bar, settings)
    sar[i] = state.result
  }
  return toResult('SAR', { sar })
}

/**
 * Midpoints of the price range over three periods. Alone among all results, the two cloud series reach past the last
 * bar, and `displacement` has a single entry that says by how much.
 */
function calculateIchimoku(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const displacement = cappedPeriod(params.displacement, 26, 300)
  const tenkan = rangeMidpoint(bars, cappedPeriod(params.tenkan, 9, 100))
  const kijun = rangeMidpoint(bars, cappedPeriod(params.kijun, 26, 200))
  const chikou = emptyColumn(bars.length)
  chikou.set(bars.close.subarray(displacement))
  return toResult('ICHIMOKU', {
    tenkan,
    kijun,
    senkouA: projectForward(midpoint(tenkan, kijun), displacement),
    senkouB: projectForward(rangeMidpoint(bars, cappedPeriod(params.senkou, 52, 300)), displacement),
    chikou,
    displacement: Float64Array.of(displacement),
  })
}

function cappedPeriod(value: unknown, fallback: number, cap: number): number {
  return clamp(Math.round(paramOrDefault(value, fallback)), 1, cap)
}

function rangeMidpoint(bars: BarColumns, period: number): Column {
  const { upper, lower } = priceChannel(bars, period)
  return midpoint(upper, lower)
}

function projectForward(values: Column, barCount: number): Column {
  if (values.length === 0) return values
  const projected = emptyColumn(values.length + barCount)
  projected.set(values, barCount)
  return projected
}

/** A stop some true ranges from the median price. Direction 1 is rising; the first bar is always falling. */
function calculateSuperTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close } = bars
  const period = periodParam(params.period, 10)
  const multiplier = paramOrDefault(params.multiplier, 3)
  const atr = atrFromFirstBar(bars, period)
  const supertrend = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  let state: SuperTrendState | undefined
  for (let i = period - 1; i < bars.length; i++) {
    state = superTrendStep(state, { high: high[i]!, low: low[i]!, close: close[i]! }, atr[i]!, multiplier)
    supertrend[i] = state.line
    direction[i] = -state.direction
  }
  return toResult('SUPERTREND', { supertrend, direction })
}

/** A stop that trails the close by `keyValue` true ranges. Direction 1 is rising, and so it starts. */
function calculateUtBot(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.atrPeriod, 10)
  const stop = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  if (bars.length < period + 2) return toResult('UTBOT', { stop, direction })

  const distance = scale(atrFromFirstBar(bars, period), paramOrDefault(params.keyValue, 1))
  stop[period - 1] = close[period - 1]! - distance[period - 1]!
  direction[period - 1] = 1
  for (let i = period; i < bars.length; i++) {
    const previous = stop[i - 1]!
    const side = close[i]! > previous ? 1 : -1
    stop[i] = close[i]! - side * distance[i]!
    direction[i] = side
    if (Math.min(close[i]!, close[i - 1]!) > previous) stop[i] = Math.max(previous, stop[i]!)
    else if (Math.max(close[i]!, close[i - 1]!) < previous) stop[i] = Math.min(previous, stop[i]!)
  }
  return toResult('UTBOT', { stop, direction })
}

/** A stop that trails the trend's best close. Direction 1 is rising; the first one is read from the bar after. */
function calculateVolStop(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close } = bars
  const period = periodParam(params.atrPeriod, 20)
  const stop = emptyColumn(bars.length)
  const direction = emptyColumn(bars.length)
  if (bars.length < period + 2) return toResult('VOLSTOP', { stop, direction })

  const distance = scale(atrFromFirstBar(bars, period), paramOrDefault(params.multiplier, 2))
  let side = close[period]! > close[period - 1]! ? 1 : -1
  let bestClose = close[period - 1]!
  let level = bestClose - side * distance[period - 1]!
  stop[period - 1] = level
  direction[period - 1] = side
  for (let i = period; i < bars.length; i++) {
    const further = side === 1 ? Math.max : Math.min
    bestClose = further(bestClose, close[i]!)
    level = further(level, bestClose - side * distance[i]!)
    if (side * close[i]! < side * level) {
      side = -side
      bestClose = close[i]!
      level = bestClose - side * distance[i]!
    }
    stop[i] = level
    direction[i] = side
  }
  return toResult('VOLSTOP', { stop, direction })
}

const ALLIGATOR_SHIFT_BARS = { jaw: 8, teeth: 5, lips: 3 }

/** Three Wilder averages of the median price, shifted forward. They end at the last bar. */
function calculateAlligator(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ALLIGATOR', alligatorLines(bars, params))
}

function alligatorLines(bars: BarColumns, params: CalculatorParams) {
  const price = medianPrice(bars)
  return {
    jaw: delay(rmaSeededWithSmaStrict(price, periodParam(params.jawPeriod, 13)), ALLIGATOR_SHIFT_BARS.jaw),
    teeth: delay(rmaSeededWithSmaStrict(price, periodParam(params.teethPeriod, 8)), ALLIGATOR_SHIFT_BARS.teeth),
    lips: delay(rmaSeededWithSmaStrict(price, periodParam(params.lipsPeriod, 5)), ALLIGATOR_SHIFT_BARS.lips),
  }
}

/** The two gaps between the Alligator's lines, one drawn upward and one downward. */
function calculateGator(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { jaw, teeth, lips } = alligatorLines(bars, params)
  return toResult('GATOR', {
    gatorUp: absolute(subtract(jaw, teeth)),
    gatorDown: buildColumn(bars.length, (i) => 0 - Math.abs(teeth[i]! - lips[i]!)),
  })
}

/** The strength of a trend, whatever its direction: the third line of DMI. */
function calculateAdx(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('ADX', { adx: directionalLines(bars, periodParam(params.period, 14)).adx })
}

/** A fast less a slow simple average, and the average of that difference. */
function calculateDma(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const dma = subtract(
    smaFullWindow(bars.close, periodParam(params.fast, 10)),
    smaFullWindow(bars.close, periodParam(params.slow, 50)),
  )
  return toResult('DMA', { dma, ama: smaFullWindow(dma, periodParam(params.signal, 10)) })
}
