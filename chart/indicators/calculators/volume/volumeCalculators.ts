import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { barSpacingMs, marketTimeOfDayMs } from '#chart/indicators/math/sessions.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  addScaled,
  buildColumn,
  change,
  cumulativeSum,
  delay,
  finiteOrEmpty,
  multiply,
  percentRatio,
  positivePart,
  ratio,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { windowExtreme } from '#packages/core/indicators/series/extremes.ts'
import {
  amountsOnMove,
  barRange,
  closeDirections,
  medianPrice,
  moneyFlowVolume,
} from '#packages/core/indicators/series/prices.ts'
import { rollingSum, smaFiniteWindow, smaFullWindow } from '#packages/core/indicators/series/rolling.ts'
import { emaDifference, emaSeededWithSma } from '#packages/core/indicators/series/smoothing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

export const volumeCalculators: CalculatorGroup = {
  VOL: calculateVol,
  OBV: calculateObv,
  AD: calculateAd,
  CMF: calculateCmf,
  CHAIKIN: calculateChaikin,
  PVT: calculatePvt,
  ELDERFORCE: calculateElderForce,
  KLINGER: calculateKlinger,
  VOLOSC: calculateVolOsc,
  NETVOL: calculateNetVol,
  EOM: calculateEom,
  EMV: calculateEmv,
  ASI: calculateAsi,
  ADR: calculateAdr,
  POCKETVOL: calculatePocketVol,
  NVI_PVI: calculateNviPvi,
  RELVOL_TIME: calculateRelVolTime,
  VR: calculateVr,
}

/** Each bar's volume; `colors` is 1 where it closed at or above its open, else −1. */
function calculateVol(bars: BarColumns): IndicatorResult {
  const { open, close, volume } = bars
  return toResult('VOL', {
    volume: volume.slice(),
    colors: buildColumn(bars.length, (i) => (close[i]! >= open[i]! ? 1 : -1)),
  })
}

/** On-balance volume: added on a higher close, subtracted on a lower one. */
function calculateObv(bars: BarColumns): IndicatorResult {
  return toResult('OBV', { obv: cumulativeSum(multiply(closeDirections(bars), bars.volume)) })
}

/** Accumulation and distribution: the volume, signed by where each bar closed in its range, summed up. */
function calculateAd(bars: BarColumns): IndicatorResult {
  return toResult('AD', { ad: cumulativeSum(moneyFlowVolume(bars)) })
}

/** Chaikin money flow: the share of recent volume that was accumulation, from −1 to 1. */
function calculateCmf(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 20)
  return toResult('CMF', { cmf: ratio(rollingSum(moneyFlowVolume(bars), period), rollingSum(bars.volume, period), 0) })
}

/** Chaikin oscillator: a fast less a slow average of the accumulation line. */
function calculateChaikin(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  return toResult('CHAIKIN', {
    chaikin: emaDifference(
      cumulativeSum(moneyFlowVolume(bars)),
      periodParam(params.fast, 3),
      periodParam(params.slow, 10),
    ),
  })
}

/** Price-volume trend: the volume times the close's relative change, summed up. */
function calculatePvt(bars: BarColumns): IndicatorResult {
  const returns = ratio(change(bars.close), delay(bars.close), 0).fill(0, 0, 1)
  return toResult('PVT', { pvt: cumulativeSum(multiply(returns, bars.volume)) })
}

/** Force index: the close's change times the volume, smoothed. */
function calculateElderForce(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { close, volume } = bars
  const force = buildColumn(bars.length, (i) => finiteOrEmpty((close[i]! - close[i - 1]!) * volume[i]!) || 0, 1)
  return toResult('ELDERFORCE', { efi: emaSeededWithSma(force, periodParam(params.period, 13)) })
}

/** Klinger oscillator: a fast less a slow average of the volume force. An unchanged price counts as falling. */
function calculateKlinger(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  if (bars.length === 0) return toResult('KLINGER', {})
  const kvo = emaDifference(volumeForce(bars), periodParam(params.fast, 34), periodParam(params.slow, 55))
  return toResult('KLINGER', { kvo, signal: emaSeededWithSma(kvo, periodParam(params.signal, 13)) })
}

function volumeForce({ length, high, low, close, volume }: BarColumns): Column {
  const force = emptyColumn(length)
  let previousTrend = 0
  let trendRange = 0
  for (let i = 1; i < length; i++) {
    const trend = high[i]! + low[i]! + close[i]! > high[i - 1]! + low[i - 1]! + close[i - 1]! ? 1 : -1
    const range = high[i]! - low[i]!
    trendRange = trend === previousTrend ? trendRange + range : range
    previousTrend = trend
    force[i] = trendRange === 0 ? 0 : volume[i]! * Math.abs((2 * range) / trendRange - 1) * trend * 100
  }
  return force
}

/** A fast average of the volume, in percent above a slow one. */
function calculateVolOsc(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fast = emaSeededWithSma(bars.volume, periodParam(params.fast, 5))
  const slow = emaSeededWithSma(bars.volume, periodParam(params.slow, 10))
  return toResult('VOLOSC', { vo: percentRatio(subtract(fast, slow), slow, 0) })
}

/** The volume, negative where the bar closed below its open. */
function calculateNetVol(bars: BarColumns): IndicatorResult {
  const { open, close, volume } = bars
  return toResult('NETVOL', {
    netVol: buildColumn(bars.length, (i) => (close[i]! >= open[i]! ? volume[i]! : 0 - volume[i]!)),
  })
}

/** Ease of movement: how far the median price moves for the volume spent on each unit of range. */
function calculateEom(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const volumeUnits = scale(bars.volume, 1 / paramOrDefault(params.divisor, 100_000_000))
  const ease = ratio(change(medianPrice(bars)), ratio(volumeUnits, barRange(bars), 0), 0)
  return toResult('EOM', { eom: smaFullWindow(ease, periodParam(params.period, 14)) })
}

/**
 * Ease of movement as A-share charts draw it, relative to average volume and range. A bar without volume leaves a hole.
 */
function calculateEmv(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const price = medianPrice(bars)
  const range = barRange(bars)
  const lightness = ratio(smaFiniteWindow(bars.volume, period), bars.volume)
  const wideness = ratio(range, smaFiniteWindow(range, period))
  const emv = smaFiniteWindow(multiply(multiply(percentRatio(change(price), price), lightness), wideness), period)
  return toResult('EMV', { emv, maemv: smaFiniteWindow(emv, periodParam(params.signalPeriod, 9)) })
}

/** Wilder's accumulative swing index. Without a `limit` move each bar takes its own range, but at least 1. */
function calculateAsi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const limit = paramOrDefault(params.limit, 0)
  return toResult('ASI', {
    asi: cumulativeSum(buildColumn(bars.length, (i) => (i === 0 ? 0 : swingIndex(bars, i, limit)))),
  })
}

function swingIndex({ open, high, low, close }: BarColumns, i: number, limit: number): number {
  const previousClose = close[i - 1]!
  const previousBody = previousClose - open[i - 1]!
  const range = high[i]! - low[i]!
  const toHigh = Math.abs(high[i]! - previousClose)
  const toLow = Math.abs(low[i]! - previousClose)
  const reach = Math.max(toHigh, toLow)
  const span = (reach >= range ? reach + 0.5 * Math.min(toHigh, toLow) : range) + 0.25 * Math.abs(previousBody)
  if (span === 0) return 0
  const move = close[i]! - previousClose + 0.5 * (close[i]! - open[i]!) + 0.25 * previousBody
  return (((50 * move) / span) * reach) / (limit > 0 ? limit : Math.max(range, 1))
}

/** The average bar range, in price and in percent of the low. A low at or below 0 counts as 0 %. */
function calculateAdr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 14)
  const range = barRange(bars)
  const rangePercent = percentRatio(range, positivePart(bars.low), 0)
  return toResult('ADR', { adr: smaFullWindow(range, period), adrPct: smaFullWindow(rangePercent, period) })
}

const VolumeClass = { plain: 0, dry: 1, heavyDown: 2, heavyUp: 3, pocketPivot: 4 } as const

/** Sorts the volume into classes. A pocket pivot is a rise on more volume than any recent fall, even below average. */
function calculatePocketVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { open, close, volume } = bars
  if (bars.length === 0) return toResult('POCKETVOL', { volume: emptyColumn(0), volType: emptyColumn(0) })
  const dryFraction = paramOrDefault(params.dryFraction, 0.2)
  const volSma = smaFullWindow(volume, periodParam(params.maLength, 50))
  const moves = change(close).fill(close[0]! - open[0]!, 0, 1)
  const downVolume = buildColumn(bars.length, (i) => (moves[i]! < 0 ? volume[i]! : 0))
  const heaviestFall = delay(windowExtreme(downVolume, periodParam(params.ppvLookback, 10), 'high'))

  const volType = buildColumn(bars.length, (i) => {
    const isUp = moves[i]! > 0
    if (isUp && heaviestFall[i]! > 0 && volume[i]! > heaviestFall[i]!) return VolumeClass.pocketPivot
    if (volume[i]! < volSma[i]! * dryFraction) return VolumeClass.dry
    if (volume[i]! > volSma[i]!) return isUp ? VolumeClass.heavyUp : VolumeClass.heavyDown
    return VolumeClass.plain
  })
  return toResult('POCKETVOL', { volume: volume.slice(), volType, volSma })
}

const VOLUME_INDEX_START = 1000

/** Two indexes that follow the close: one only on bars of shrinking volume, one only on bars of growing volume. */
function calculateNviPvi(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.emaPeriod, 255)
  const nvi = volumeIndex(bars, -1)
  const pvi = volumeIndex(bars, 1)
  return toResult('NVI_PVI', { nvi, pvi, nviEma: emaSeededWithSma(nvi, period), pviEma: emaSeededWithSma(pvi, period) })
}

function volumeIndex({ length, close, volume }: BarColumns, volumeDirection: 1 | -1): Column {
  const index = new Float64Array(length).fill(VOLUME_INDEX_START)
  for (let i = 1; i < length; i++) {
    const follows = Math.sign(volume[i]! - volume[i - 1]!) === volumeDirection && close[i - 1] !== 0
    index[i] = follows ? index[i - 1]! * (close[i]! / close[i - 1]!) : index[i - 1]!
  }
  return index
}

/** The volume against its mean at the same time of day on the last `lookback` days that traded at that time. */
function calculateRelVolTime(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { time, volume } = bars
  const lookback = periodParam(params.lookback, 20)
  const dayBefore = sameTimeDayBefore(time)
  const relVol = buildColumn(bars.length, (i) => {
    let sum = 0
    let count = 0
    for (let j = dayBefore[i]!; j >= 0 && count < lookback; j = dayBefore[j]!) {
      sum += volume[j]!
      count++
    }
    if (count === 0) return NaN
    return sum === 0 ? 0 : volume[i]! / (sum / count)
  })
  return toResult('RELVOL_TIME', { relVol })
}

/** For each bar, the latest earlier one at its time of day; negative where there is none. */
function sameTimeDayBefore(time: Column): Int32Array {
  const spacingMs = barSpacingMs(time)
  const indexes = new Int32Array(time.length)
  // Counting bars back also works for timeframes that do not divide the day, whose clock times never repeat.
  if (spacingMs >= DAY_MS || time.at(-1)! - time[0]! === (time.length - 1) * spacingMs) {
    const barsPerDay = Math.max(1, Math.round(DAY_MS / spacingMs))
    return indexes.map((_, i) => i - barsPerDay)
  }
  const timeOfDayMs = marketTimeOfDayMs(time, spacingMs)
  const latestAt = new Map<number, number>()
  for (let i = 0; i < time.length; i++) {
    indexes[i] = latestAt.get(timeOfDayMs[i]!) ?? -1
    latestAt.set(timeOfDayMs[i]!, i)
  }
  return indexes
}

const WITHOUT_FALLING_VOLUME = 999

/** Volume ratio: the volume of rises in percent of that of falls. Unchanged bars give half to each. */
function calculateVr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = periodParam(params.period, 26)
  const volumeOn = (direction: 1 | 0 | -1) => rollingSum(amountsOnMove(bars.close, direction, bars.volume), period)
  const unchanged = volumeOn(0)
  const vr = percentRatio(
    addScaled(volumeOn(1), unchanged, 0.5),
    addScaled(volumeOn(-1), unchanged, 0.5),
    WITHOUT_FALLING_VOLUME,
  )
  return toResult('VR', { vr, mavr: smaFullWindow(vr, periodParam(params.maPeriod, 6)) })
}
