/*
 * Maps four indicator names to functions of one shape: read the parameters, derive whole columns
 * from the bars, return them by name. Waddah and squeeze are column arithmetic and read their band
 * multiplier through one helper, so both accept the same keys for it. The half trend and the range
 * filter also carry a level from bar to bar, so their loops depend on running in bar order.
 */
import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import {
  intParamFromKeys,
  numberParamFromKeys,
  paramOrDefault,
  periodParam,
  type CalculatorParams,
} from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import {
  absolute,
  addConstant,
  bandsAround,
  buildColumn,
  change,
  finiteColumn,
  midpoint,
  scale,
  subtract,
} from '#packages/core/indicators/series/columns.ts'
import { priceChannel } from '#packages/core/indicators/series/extremes.ts'
import { atrFromFirstBar, finiteCloses, trueRangeSeries } from '#packages/core/indicators/series/prices.ts'
import {
  linregEndSeries,
  rollingMoments,
  smaFullWindow,
  stdDevFullWindow,
} from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export const signalSystemCalculators: CalculatorGroup = {
  WADDAH: calculateWaddah,
  SQUEEZE: calculateSqueeze,
  HALFTREND: calculateHalfTrend,
  RANGEFILTER: calculateRangeFilter,
}

/** Waddah Attar explosion: the change of a MACD line, beside the Bollinger width and a dead zone of true range. */
function calculateWaddah(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const close = finiteCloses(bars)
  const fast = emaSeededWithSmaStrict(close, intParamFromKeys(params, ['fast', 'fastPeriod', 'fastLength'], 20))
  const slow = emaSeededWithSmaStrict(close, intParamFromKeys(params, ['slow', 'slowPeriod', 'slowLength'], 40))
  const bandPeriod = intParamFromKeys(params, ['bbLen', 'bandPeriod', 'bbPeriod', 'bbLength'], 20)
  const atr = atrFromFirstBar(bars, intParamFromKeys(params, ['atrPeriod', 'deadZonePeriod'], 100))
  // A MACD line that slips from 0.50 to 0.48 yields a trend of -3 at the default 150, so the sign
  // tells the direction. Doubling the multiplier turns the distance to one band into the full
  // width: a deviation of 1.5 at multiplier 2 gives 6.
  return toResult('WADDAH', {
    trend: scale(change(subtract(fast, slow)), paramOrDefault(params.sensitivity, 150)),
    explosion: scale(stdDevFullWindow(close, bandPeriod), 2 * bandMultiplierParam(params)),
    deadZone: scale(atr, Math.max(0, paramOrDefault(params.deadZoneMultiplier, 3.7))),
  })
}

/** Squeeze momentum. The squeeze is on while the Bollinger bands lie strictly inside a channel of true range. */
function calculateSqueeze(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const bandPeriod = intParamFromKeys(params, ['bbLen', 'period', 'length'], 20)
  const channelPeriod = intParamFromKeys(params, ['kcLen', 'period', 'length'], 20)
  const channelMultiplier = numberParamFromKeys(params, ['kcMult', 'channelMultiplier', 'kcMultiplier'], 1.5, 0)
  const close = finiteCloses(bars)

  // The mean is used again for the momentum below, which therefore follows the band period and not
  // the channel period.
  const { mean, deviation } = rollingMoments(close, bandPeriod)
  const band = bandsAround(mean, deviation, bandMultiplierParam(params))
  const range = smaFullWindow(trueRangeSeries(bars), channelPeriod)
  const channel = bandsAround(smaFullWindow(close, channelPeriod), range, channelMultiplier)
  const sqzOn = buildColumn(bars.length, (i) => {
    // Bands from 96 to 104 in a channel from 95 to 103 leave 1 below and -1 above, so the flag is
    // 0. Bands that just touch the channel leave 0, which is no squeeze either.
    const room = Math.min(band.lower[i]! - channel.lower[i]!, channel.upper[i]! - band.upper[i]!)
    // NaN > 0 is false, so without this test bars that have no bands yet would read as squeeze
    // off.
    return Number.isNaN(room) ? NaN : Number(room > 0)
  })

  const { upper, lower } = priceChannel({ high: finiteColumn(bars.high), low: finiteColumn(bars.low) }, bandPeriod)
  const momentum = linregEndSeries(subtract(close, midpoint(midpoint(upper, lower), mean)), bandPeriod)
  return toResult('SQUEEZE', { momentum, sqzOn, sqzOff: addConstant(scale(sqzOn, -1), 1) })
}

/**
 * A line that trails the recent extremes and turns when one is broken. It is followed from the start, but shown once
 * the true range exists.
 */
function calculateHalfTrend(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const high = finiteColumn(bars.high)
  const low = finiteColumn(bars.low)
  const { upper, lower } = priceChannel({ high, low }, periodParam(params.amplitude, 2))
  const atr = atrFromFirstBar(bars, periodParam(params.atrPeriod, 100))
  const line = emptyColumn(bars.length)
  const up = emptyColumn(bars.length)
  const down = emptyColumn(bars.length)
  let isRising = true
  let level = NaN
  for (let i = 0; i < bars.length; i++) {
    // The sum is finite only if all three parts are, so one test skips bars without a close or a
    // channel. A skipped bar leaves level and direction as they were.
    if (!Number.isFinite(bars.close[i]! + upper[i]! + lower[i]!)) continue
    const wasRising: boolean = isRising
    // The high and low are held against the channel of the bar before, which cannot contain them
    // yet. At index 0 there is no such bar, both comparisons are false and the line starts out
    // rising. A bar that breaks both sides counts as rising.
    if (high[i]! > upper[i - 1]!) isRising = true
    else if (low[i]! < lower[i - 1]!) isRising = false

    const edge = isRising ? lower[i]! : upper[i]!
    // A turn moves the level straight to the edge of the new side; otherwise it can only tighten.
    // Rising at 98, a lower edge of 97 leaves it at 98 and one of 99 lifts it to 99.
    if (isRising !== wasRising || Number.isNaN(level)) level = edge
    else level = isRising ? Math.max(level, edge) : Math.min(level, edge)

    // This test has to follow the level update, or turns made before the true range exists would
    // be lost.
    if (Number.isNaN(atr[i])) continue
    const shown = isRising ? up : down
    // The line takes the level in both directions, so the bands run on across a turn, while up and
    // down each keep gaps.
    shown[i] = line[i] = level
  }
  const bands = bandsAround(line, atr, Math.max(0, paramOrDefault(params.channelDeviation, 2)) / 2)
  return toResult('HALFTREND', { up, down, atrHigh: bands.upper, atrLow: bands.lower })
}

/** A level that stays put until the close has moved further than its smoothed range. */
function calculateRangeFilter(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const period = intParamFromKeys(params, ['period', 'length'], 100)
  const close = finiteCloses(bars)
  // The second smoothing is almost twice as long as the first: 199 bars for a period of 100.
  const averageMove = emaSeededWithSmaStrict(emaSeededWithSmaStrict(absolute(change(close)), period), 2 * period - 1)
  const range = scale(averageMove, Math.max(0, paramOrDefault(params.multiplier, 3)))
  let level = NaN
  const filt = buildColumn(bars.length, (i) => {
    // Leaving before the level is touched makes it start at the close of the first bar that has a
    // range.
    if (Number.isNaN(range[i])) return NaN
    // At level 50 and range 2, a close of 51 allows 49 to 53 and changes nothing, while a close of
    // 47 allows 45 to 49 and pulls the level down to 49.
    level = Number.isNaN(level) ? close[i]! : clamp(level, close[i]! - range[i]!, close[i]! + range[i]!)
    return level
  })
  const { upper, lower } = bandsAround(filt, range, 1)
  return toResult('RANGEFILTER', { filt, hband: upper, lband: lower })
}

function bandMultiplierParam(params: CalculatorParams): number {
  return numberParamFromKeys(params, ['bbMult', 'bandMultiplier', 'bbMultiplier'], 2, 0)
}
