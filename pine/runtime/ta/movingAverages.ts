/*
 * Supplies the handlers of the moving averages that a Pine script calls, in a table keyed by
 * function name. Binding a call creates its windows, series or states from the run, and the
 * returned closure then takes the current arguments, records the source and derives the average
 * from what has been stored. Plain steps over a source and a length get their default length
 * through sourceAndLength, while the bind functions read further arguments themselves. KAMA and
 * VIDYA share one follower and differ in the speed they hand it.
 */
import { emaAlpha } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { linearWeightedMeanOf, linregValueOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { BarSeries } from '#pine/interpreter/run/SeriesStore.ts'
import { barPeriodStart, resolveScriptUtcOffset } from '#pine/runtime/context/zonedTime.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import {
  createEma,
  createRma,
  createSma,
  createWindowStep,
  lengthOf,
  orZero,
  perLength,
  recentMean,
  safeDivide,
  sourceAndLength,
  sourceOf,
  type Step,
} from './kernels.ts'

const DAY = parsePineTimeframe('D')!
const DEFAULT_LENGTH = 9
const KAMA_LENGTH = 10
/** The adaptive average moves between the speeds of exponential averages of these lengths. */
const KAMA_FAST_ALPHA = emaAlpha(2)
const KAMA_SLOW_ALPHA = emaAlpha(30)
const ALMA = { offset: 0.85, sigma: 6, leastSigma: 0.01 }

/**
 * The weights of createEmaChain spell out the formula: [2, -1] is twice the first average minus
 * the second, and [3, -3, 1] reaches a third pass.
 */
export function registerMovingAverages(): PineBuiltinTable {
  return {
    'ta.sma': sourceAndLength(DEFAULT_LENGTH, createSma),
    'ta.ema': sourceAndLength(DEFAULT_LENGTH, createEma),
    'ta.rma': sourceAndLength(DEFAULT_LENGTH, createRma),
    'ta.wma': sourceAndLength(DEFAULT_LENGTH, createWma),
    'ta.vwma': sourceAndLength(DEFAULT_LENGTH, createVwma),
    'ta.hma': sourceAndLength(DEFAULT_LENGTH, createHma),
    'ta.dema': sourceAndLength(DEFAULT_LENGTH, (run) => createEmaChain(run, [2, -1])),
    'ta.tema': sourceAndLength(DEFAULT_LENGTH, (run) => createEmaChain(run, [3, -3, 1])),
    'ta.kama': sourceAndLength(KAMA_LENGTH, createKama),
    'ta.swma': builtin(['source'], bindSwma),
    'ta.alma': builtin(['source|series', 'length', 'offset', 'sigma'], bindAlma),
    'ta.linreg': builtin(['source', 'length', 'offset'], bindLinreg),
    'ta.vidya': builtin(['source', 'length', 'cmoLen'], bindVidya),
    'ta.vwap': builtin(['source'], bindVwap),
  }
}

function createWma(run: PineRun): Step {
  return createWindowStep(run, linearWeightedMeanOf)
}

function createVwma(run: PineRun): Step {
  const turnovers = run.series.createWindow()
  const volumes = run.series.createWindow()
  return (source, length) => {
    // A source of na puts NaN in both windows, so the products and the volumes keep covering the
    // same bars.
    const volume = Number.isNaN(source) ? NaN : orZero(run.bar.volume)
    turnovers.record(source * volume)
    volumes.record(volume)
    // The shared length cancels out, leaving summed turnover over summed volume: 10 and 20 with
    // volumes 1 and 3 give 35 / 2 = 17.5.
    return safeDivide(recentMean(turnovers, length), recentMean(volumes, length))
  }
}

function createHma(run: PineRun): Step {
  const [half, full, smooth] = [createWma(run), createWma(run), createWma(run)]
  return (source, length) => {
    // For length 9 this is twice the average over 4 minus the one over 9, then smoothed over 3. At
    // length 1 the half would round down to 0, hence the minimum of 1.
    const raw = 2 * half(source, Math.max(1, Math.floor(length / 2))) - full(source, length)
    return smooth(raw, Math.floor(Math.sqrt(length)))
  }
}

/** Each average smooths the one before it, and the result is their weighted sum. */
function createEmaChain(run: PineRun, weights: readonly number[]): Step {
  // Each length gets its own chain, so a length that changes between bars does not mix histories.
  const chainOf = perLength(() => weights.map((weight) => ({ weight, ema: createEma(run) })))
  return (source, length) => {
    let value = source
    let sum = 0
    for (const { weight, ema } of chainOf(length)) {
      value = ema(value, length)
      sum += weight * value
    }
    return sum
  }
}

function createKama(run: PineRun): Step {
  const sources = run.series.createSeries()
  const follow = createFollower(run)
  return (source, length) => {
    sources.record(source)
    const direction = orZero(Math.abs(source - sources.at(length)))
    // Closes of 10, 12, 11 and 13 over length 3 go 3 up along a path of 5, so the efficiency is
    // 0.6 and the speed about 0.18. A flat path gives 0 / 0, which counts as 0 and leaves the
    // slowest speed.
    const efficiency = orZero(direction / sumMoves(sources, length, run).distance)
    return follow(source, (efficiency * (KAMA_FAST_ALPHA - KAMA_SLOW_ALPHA) + KAMA_SLOW_ALPHA) ** 2)
  }
}

function bindVidya({ run }: BuiltinCallContext): PineBuiltinHandler {
  const sources = run.series.createSeries()
  const follow = createFollower(run)
  return (source, length, momentumLength) => {
    sources.record(sourceOf(source))
    const { net, distance } = sumMoves(sources, lengthOf(momentumLength, DEFAULT_LENGTH), run)
    // The speed grows with how one-sided the moves are: a net move of 3 over a distance of 5 takes
    // a length of 9 from 0.2 to 0.12. Without any move the average stands still.
    return follow(sourceOf(source), emaAlpha(lengthOf(length, DEFAULT_LENGTH)) * Math.abs(orZero(net / distance)))
  }
}

/** An average without a warm-up: it starts at its first source, and a source of na pulls it towards 0. */
function createFollower(run: PineRun): (source: number, speed: number) => number {
  const average = run.series.createState()
  return (source, speed) => {
    const previous = average.previousState()
    return average.storeState(Number.isNaN(previous) ? orZero(source) : previous + speed * (orZero(source) - previous))
  }
}

/** The last `count` moves from bar to bar, with and without their signs. A move from or to na does not count. */
function sumMoves(sources: BarSeries, count: number, run: PineRun): { net: number; distance: number } {
  let net = 0
  let distance = 0
  // Bar n has n moves behind it, so early bars sum fewer than count and the oldest read is the
  // first bar.
  for (let offset = 0; offset < Math.min(count, run.barIndex); offset++) {
    const move = orZero(sources.at(offset) - sources.at(offset + 1))
    net += move
    distance += Math.abs(move)
  }
  return { net, distance }
}

function bindSwma({ run }: BuiltinCallContext): PineBuiltinHandler {
  const window = run.series.createWindow()
  return (source) => {
    window.record(sourceOf(source))
    return (window.at(3) + 2 * window.at(2) + 2 * window.at(1) + window.at(0)) / 6
  }
}

function bindAlma({ run }: BuiltinCallContext): PineBuiltinHandler {
  const window = run.series.createWindow()
  return (source, givenLength, offset, sigma) => {
    const length = lengthOf(givenLength, DEFAULT_LENGTH)
    window.record(sourceOf(source))
    if (window.count < length) return null
    // The position of the greatest weight, counted from the oldest value: length 9 and offset 0.85
    // give 6.8, rounded down to 6.
    const peak = Math.floor(clamp(pineNum(offset ?? ALMA.offset), 0, 1) * (length - 1))
    const width = length / Math.max(ALMA.leastSigma, pineNum(sigma ?? ALMA.sigma))
    let sum = 0
    let weightSum = 0
    for (let age = 0; age < length; age++) {
      // Turns the age, 0 for the newest, into a position from the oldest before measuring the
      // distance to the peak.
      const weight = Math.exp(-((length - 1 - age - peak) ** 2) / (2 * width ** 2))
      sum += weight * window.at(age)
      weightSum += weight
    }
    return safeDivide(sum, weightSum)
  }
}

/** A positive offset extends the line forwards. */
function bindLinreg({ run }: BuiltinCallContext): PineBuiltinHandler {
  const values = run.series.createWindow()
  return (source, length, offset) => {
    values.record(sourceOf(source))
    const window = values.recentValues(lengthOf(length, DEFAULT_LENGTH))
    return window && linregValueOf(window, Math.floor(pineNum(offset)))
  }
}

/** The VWAP restarts at midnight in the script's time zone, even within a night session. */
function bindVwap({ run }: BuiltinCallContext): PineBuiltinHandler {
  const [lastTime, turnover, volume] = [run.series.createState(), run.series.createState(), run.series.createState()]
  return (source) => {
    const { bar } = run
    const price = typeof source === 'number' ? source : (orZero(bar.high) + orZero(bar.low) + orZero(bar.close)) / 3
    const offset = resolveScriptUtcOffset(run, bar.time)
    // Both times are placed in a day with the current bar's offset. When the days differ, the sums
    // below drop what they had and start from this bar.
    const isSameDay = barPeriodStart(bar.time, DAY, offset) === barPeriodStart(lastTime.previousState(), DAY, offset)
    lastTime.storeState(bar.time)
    const turnoverSum = turnover.storeState(
      price * orZero(bar.volume) + (isSameDay ? orZero(turnover.previousState()) : 0),
    )
    const volumeSum = volume.storeState(orZero(bar.volume) + (isSameDay ? orZero(volume.previousState()) : 0))
    // A day that has had no volume yet gives null instead of dividing by 0.
    return volumeSum > 0 ? turnoverSum / volumeSum : null
  }
}
