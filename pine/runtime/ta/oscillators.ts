/*
 * Supplies the handlers of the oscillators, in a table keyed by function name. One group places a
 * value within a recent channel of highs and lows, another sets net movement against total
 * movement, and the MACD takes differences of averages. Windows, channels and averages are created
 * when a call is bound and advance as its closure runs. The plain window functions read their
 * values from newest to oldest. Several handlers use perLength to keep separate state for
 * different lengths.
 */
import { MACD_HISTOGRAM_SCALE } from '#packages/core/indicators/macdHistogramScale.ts'
import { wilderStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { cciValueOf, meanDeviationOf, mfiRatioOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import {
  createChannel,
  createEma,
  createRsi,
  createSma,
  createWindowStep,
  lengthOf,
  orZero,
  perLength,
  safeDivide,
  sourceAndLength,
  sourceOf,
  sourceOr,
  tupleOf,
  type Step,
} from './kernels.ts'

/** Where K and D start, and the reading of a window without a range. */
const KDJ_NEUTRAL = 50
/** Keeps the transform finite at the ends of the range. */
const FISHER_BOUND = 0.999

export function registerOscillators(): PineBuiltinTable {
  return {
    'ta.rsi': sourceAndLength(14, createRsi),
    'ta.cci': sourceAndLength(20, (run) => createWindowStep(run, cciValueOf)),
    'ta.dev': sourceAndLength(9, (run) => createWindowStep(run, meanDeviationOf)),
    'ta.cog': sourceAndLength(9, (run) => createWindowStep(run, centerOfGravityOf)),
    'ta.cmo': sourceAndLength(9, (run) => {
      const step = createWindowStep(run, chandeMomentumOf)
      // A momentum over length moves needs one value more than that.
      return (source, length) => step(source, length + 1)
    }),
    'ta.fisher': sourceAndLength(9, createFisher),
    'ta.stoch': builtin(['source', 'high', 'low', 'length'], bindStoch),
    'ta.willr': builtin(['length'], bindWilliamsR),
    'ta.kdj': builtin(['close', 'high', 'low', 'length', 'smoothK|smooth_k', 'smoothD|smooth_d'], bindKdj),
    'ta.macd': builtin(['source', 'fast|fastlen', 'slow|slowlen', 'signal|siglen'], bindMacd),
    'ta.mfi': builtin(['source|series', 'length'], bindMfi),
    'ta.tsi': builtin(['source', 'short|short_length', 'long|long_length'], bindTsi),
    'ta.stochrsi': builtin(
      ['source', 'rsiLength|rsi_length', 'stochLength|stoch_length', 'smoothK|smooth_k', 'smoothD|smooth_d'],
      bindStochRsi,
    ),
  }
}

function chandeMomentumOf(window: readonly number[]): number {
  let net = 0
  let distance = 0
  for (let age = 1; age < window.length; age++) {
    // The newer value minus the older one, since age 0 is the newest. A window of 13, 11, 12, 10
    // moves by 2, -1 and 2, so the result is 100 · 3 / 5 = 60.
    const move = window[age - 1]! - window[age]!
    net += move
    distance += Math.abs(move)
  }
  return 100 * safeDivide(net, distance)
}

function centerOfGravityOf(window: readonly number[]): number {
  const moment = window.reduce((sum, value, age) => sum + value * (age + 1), 0)
  return safeDivide(
    -moment,
    window.reduce((sum, value) => sum + value, 0),
  )
}

function createFisher(run: PineRun): Step {
  const channel = createChannel(run)
  const smoothed = run.series.createState()
  return (source, length) => {
    const { highest, lowest } = channel(source, source, length)
    // One sum tests both for NaN. Leaving here keeps NaN out of the smoothed state.
    if (Number.isNaN(highest + source)) return NaN
    // Maps the channel to the range from -1 to 1: a source of 17.5 between 10 and 20 gives 0.5. A
    // flat channel gives the middle, 0.
    const place =
      highest > lowest ? clamp((2 * (source - lowest)) / (highest - lowest) - 1, -FISHER_BOUND, FISHER_BOUND) : 0
    const previous = smoothed.previousState()
    // What is stored is the place before the transform. The mean of two bounded places stays
    // within the bound, so atanh stays finite.
    const value = smoothed.storeState(Number.isNaN(previous) ? place : (place + previous) / 2)
    return Math.atanh(value)
  }
}

function bindStoch({ run }: BuiltinCallContext): PineBuiltinHandler {
  // Taken once when the call is bound, so this relies on the run updating one bar object rather
  // than replacing it.
  const { bar } = run
  const channel = createChannel(run)
  return (source, high, low, length) => {
    const { highest, lowest } = channel(sourceOr(high, bar.high), sourceOr(low, bar.low), lengthOf(length, 14))
    return 100 * safeDivide(sourceOr(source, bar.close) - lowest, highest - lowest)
  }
}

function bindWilliamsR({ run }: BuiltinCallContext): PineBuiltinHandler {
  const { bar } = run
  const channel = createChannel(run)
  return (length) => {
    const { highest, lowest } = channel(orZero(bar.high), orZero(bar.low), lengthOf(length, 14))
    return 100 * safeDivide(orZero(bar.close) - highest, highest - lowest)
  }
}

function bindKdj({ run }: BuiltinCallContext): PineBuiltinHandler {
  const { bar } = run
  const channel = createChannel(run)
  const stateOf = perLength(() => run.series.createState())
  const smooth = (key: string, value: number, length: number) => {
    const previous = stateOf(key).previousState()
    return stateOf(key).storeState(wilderStep(Number.isNaN(previous) ? KDJ_NEUTRAL : previous, value, length))
  }
  return (close, high, low, givenLength, smoothK, smoothD) => {
    const [length, lengthK, lengthD] = [lengthOf(givenLength, 9), lengthOf(smoothK, 3), lengthOf(smoothD, 3)]
    const { highest, lowest } = channel(sourceOr(high, bar.high), sourceOr(low, bar.low), length)
    const source = sourceOr(close, bar.close)
    // Returning before smooth is called keeps both states free of NaN.
    if (Number.isNaN(highest + lowest + source)) return [null, null, null]
    const rsv = highest > lowest ? ((source - lowest) / (highest - lowest)) * 100 : KDJ_NEUTRAL
    // K depends on two lengths and D on three, so the keys differ in their number of parts and
    // cannot collide. From the neutral 50, an rsv of 80 moves K to 60 with length 3, and D to
    // about 53.3.
    const k = smooth(`${length}_${lengthK}`, rsv, lengthK)
    const d = smooth(`${length}_${lengthK}_${lengthD}`, k, lengthD)
    return tupleOf(k, d, 3 * k - 2 * d)
  }
}

function bindMacd({ run }: BuiltinCallContext): PineBuiltinHandler {
  const [fastEma, slowEma, signalEma] = [createEmas(run), createEmas(run), createEmas(run)]
  return (source, fast, slow, signalLength) => {
    const macd = fastEma(sourceOf(source), lengthOf(fast, 12)) - slowEma(sourceOf(source), lengthOf(slow, 26))
    // The signal average is fed from the first real MACD value onwards, so its warm-up follows
    // that of the two averages above.
    const signal = Number.isNaN(macd) ? NaN : signalEma(macd, lengthOf(signalLength, 9))
    return tupleOf(macd, signal, (macd - signal) * MACD_HISTOGRAM_SCALE)
  }
}

/** One average for each length that the call is given. */
function createEmas(run: PineRun): Step {
  const emaOf = perLength(() => createEma(run))
  return (source, length) => emaOf(length)(source, length)
}

function bindMfi({ run }: BuiltinCallContext): PineBuiltinHandler {
  const { bar } = run
  const [prices, volumes] = [run.series.createWindow(), run.series.createWindow()]
  return (source, givenLength) => {
    const length = lengthOf(givenLength, 14)
    const price = sourceOr(source, (bar.high + bar.low + bar.close) / 3)
    prices.record(price)
    volumes.record(Number.isNaN(price) ? NaN : orZero(bar.volume))
    // The flow of a bar depends on the price before it, so length flows need one value more.
    const [priceWindow, volumeWindow] = [prices.recentValues(length + 1), volumes.recentValues(length + 1)]
    return priceWindow && volumeWindow && mfiRatioOf(priceWindow, volumeWindow, length)
  }
}

function bindTsi({ run }: BuiltinCallContext): PineBuiltinHandler {
  const sources = run.series.createSeries()
  const averagesOf = perLength(() => [createEma(run), createEma(run), createEma(run), createEma(run)] as const)
  return (source, shortLength, longLength) => {
    const [short, long] = [lengthOf(shortLength, 13), lengthOf(longLength, 25)]
    const [changeLong, changeShort, sizeLong, sizeShort] = averagesOf(`${short}_${long}`)
    sources.record(sourceOf(source))
    // A change from or to na counts as none, and so does that of the first bar.
    const change = orZero(sources.at(0) - sources.at(1))
    // Both sides pass through the long average first and then the short one. Steady changes in one
    // direction make them equal in size, giving 100 or -100.
    return (
      100 * safeDivide(changeShort(changeLong(change, long), short), sizeShort(sizeLong(Math.abs(change), long), short))
    )
  }
}

function bindStochRsi({ run }: BuiltinCallContext): PineBuiltinHandler {
  const rsiOf = createRsi(run)
  const channelOf = perLength(() => createChannel(run))
  const [rawMeans, kMeans] = [perLength(() => createSma(run)), perLength(() => createSma(run))]
  return (source, givenRsiLength, givenStochLength, smoothK, smoothD) => {
    const [rsiLength, stochLength, lengthK] = [
      lengthOf(givenRsiLength, 14),
      lengthOf(givenStochLength, 14),
      lengthOf(smoothK, 3),
    ]
    const rsi = rsiOf(sourceOf(source), rsiLength)
    // With rsi as both high and low, the channel is the range of the RSI itself: 60 between 40 and
    // 80 gives 50 before K and D smooth it.
    const { highest, lowest } = channelOf(rsiLength)(rsi, rsi, stochLength)
    const k = rawMeans(stochLength)(100 * safeDivide(rsi - lowest, highest - lowest), lengthK)
    return tupleOf(k, kMeans(lengthK)(k, lengthOf(smoothD, 3)))
  }
}
