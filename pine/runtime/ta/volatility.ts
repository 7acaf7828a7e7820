// True range, directional movement and the trend stops. Only `ta.tr` looks exactly one bar back; the others measure
// against the last bar on which the call ran.
import { sarStep, type SarState } from '#packages/core/indicators/steps/sarStep.ts'
import { superTrendStep, type SuperTrendState } from '#packages/core/indicators/steps/superTrendStep.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import {
  builtin,
  type BuiltinCallContext,
  type CallShape,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { createRma, createTrueRange, lengthOf, orZero, perLength, tupleOf } from './kernels.ts'

/**
 * Shared by `ta.dmi` and `ta.adx`, so both read the same arguments in the same order.
 */
const DMI_PARAMS = ['diLength', 'adxSmoothing']
/**
 * The defaults of `ta.sar`. `leastStart` is no default but a floor, which also binds a start that
 * the script gives.
 */
const SAR = { start: 0.02, leastStart: 0.001, inc: 0.02, max: 0.2 }

/** In `ta.atr(high, low, close, 14)` the prices are not read. */
const hasPrices = ({ positionalCount }: CallShape) => positionalCount >= 4

/**
 * In these entries the outer function creates the state, and the handler that it returns keeps
 * that state from one call to the next.
 */
export function registerVolatility(): PineBuiltinTable {
  return {
    'ta.tr': builtin(['handle_na'], ({ run }) => () => {
      const [high, low] = [orZero(run.bar.high), orZero(run.bar.low)]
      // On the first bar there is no earlier close, so both distances to it are NaN, count as 0
      // and leave high - low. With high 12, low 10 and an earlier close of 7, the distances are 5
      // and 3, so the result is 5.
      const previousClose = run.candles.close[run.barIndex - 1] ?? NaN
      return Math.max(high - low, orZero(Math.abs(high - previousClose)), orZero(Math.abs(low - previousClose)))
    }),
    'ta.atr': builtin(
      (call) => (hasPrices(call) ? ['', '', '', 'length'] : ['length']),
      ({ run, callSite }) => {
        const atrOf = perLength(() => createAtr(run))
        // With four positional arguments the length is the fourth, at index 3; in `ta.atr(14)` it
        // is at index 0.
        const position = hasPrices(callSite) ? 3 : 0
        return (...args) => {
          const length = lengthOf(args[position], 14)
          return atrOf(length)(length)
        }
      },
    ),
    'ta.dmi': builtin(DMI_PARAMS, ({ run }) => createDmis(run)),
    'ta.adx': builtin(DMI_PARAMS, ({ run }) => {
      const dmi = createDmis(run)
      return (diLength, adxSmoothing) => dmi(diLength, adxSmoothing)[2]
    }),
    'ta.sar': builtin(['start', 'increment|inc', 'maximum|max'], bindSar),
    'ta.supertrend': builtin(['factor', 'atrPeriod'], bindSuperTrend),
  }
}

function createAtr(run: PineRun): (length: number) => number {
  const trueRange = createTrueRange(run)
  const average = createRma(run)
  return (length) => average(trueRange(), length)
}

/**
 * Both lengths form the key, such as "14_14", so a change of either one selects another set of
 * averages.
 */
function createDmis(run: PineRun): (diLength: PineArgument, adxSmoothing: PineArgument) => number[] {
  const dmiOf = perLength(() => createDmi(run))
  return (givenLength, givenSmoothing) => {
    const [length, smoothing] = [lengthOf(givenLength, 14), lengthOf(givenSmoothing, 14)]
    return dmiOf(`${length}_${smoothing}`)(length, smoothing)
  }
}

/** +DI, −DI and ADX. They are 0 during the warm-up, and those zeros enter the first ADX. */
function createDmi(run: PineRun): (length: number, smoothing: number) => number[] {
  const [lastHigh, lastLow] = [run.series.createState(), run.series.createState()]
  const [plusRma, minusRma, adxRma] = [createRma(run), createRma(run), createRma(run)]
  const atr = createAtr(run)
  // NaN > 0 is false, so a range that is still NaN in the warm-up gives 0, as does a whole of 0.
  const percent = (part: number, whole: number) => (whole > 0 ? (100 * orZero(part)) / whole : 0)
  return (length, smoothing) => {
    const [high, low] = [orZero(run.bar.high), orZero(run.bar.low)]
    const previousHigh = lastHigh.previousState()
    // Without an earlier high, the bar's own low stands in and `up` is the bar's range, while
    // `down` is 0.
    const up = high - (Number.isNaN(previousHigh) ? low : previousHigh)
    const down = orZero(lastLow.previousState() - low)
    // The raw prices are stored, not those that `orZero` returned, so a missing price is not
    // remembered as 0.
    lastHigh.storeState(run.bar.high)
    lastLow.storeState(run.bar.low)

    const range = atr(length)
    // Only the larger move counts. With up 3 and down 1, this average takes 3 and the other takes
    // 0; equal moves give 0 to both.
    const plus = percent(plusRma(up > down && up > 0 ? up : 0, length), range)
    const minus = percent(minusRma(down > up && down > 0 ? down : 0, length), range)
    // The ADX averages the gap between the two as a share of their sum: 30 and 10 give 100 * 20 /
    // 40 = 50.
    return [plus, minus, orZero(adxRma(percent(Math.abs(plus - minus), plus + minus), smoothing))]
  }
}

function bindSar({ run }: BuiltinCallContext): PineBuiltinHandler {
  const memory = run.series.createRecord<{
    high: number
    low: number
    close: number
    prevHigh: number
    prevLow: number
    stop?: SarState
  }>()
  return (givenStart, inc, max) => {
    const start = Math.max(SAR.leastStart, pineNum(givenStart ?? SAR.start))
    // The maximum is raised to the start if it is lower: a start of 0.3 with the default maximum
    // of 0.2 gives 0.3.
    const settings = { start, inc: Math.max(0, pineNum(inc ?? SAR.inc)), max: Math.max(start, pineNum(max ?? SAR.max)) }
    const { high, low, close } = run.bar
    const last = memory.previousState() ?? { high: NaN, low: NaN, close: NaN, prevHigh: NaN, prevLow: NaN }
    const before = {
      prevHigh: last.high,
      prevLow: last.low,
      prevClose: last.close,
      prevPrevHigh: last.prevHigh,
      prevPrevLow: last.prevLow,
    }
    const bar = { high: orZero(high), low: orZero(low), close: orZero(close), ...before }
    // One NaN among the three prices makes the sum NaN, so a single test covers them all. No stop
    // is then made or stored, and the next step starts without one. This is also the path of the
    // first run.
    const stop = Number.isNaN(last.high + last.low + last.close) ? undefined : sarStep(last.stop, bar, settings)
    return memory.storeState({ high, low, close, prevHigh: last.high, prevLow: last.low, stop }).stop?.result
  }
}

function bindSuperTrend({ run }: BuiltinCallContext): PineBuiltinHandler {
  // The average range doesn't depend on the factor, so a factor that changes from bar to bar keeps its average.
  const atrOf = perLength(() => createAtr(run))
  const memory = run.series.createRecord<SuperTrendState>()
  return (factor, atrPeriod) => {
    const period = lengthOf(atrPeriod, 10)
    const atr = atrOf(period)(period)
    // Until the average range is a number, the line is na and the direction 1. No step is taken
    // and no state is stored.
    if (Number.isNaN(atr)) return [null, 1]
    const { line, direction } = memory.storeState(
      superTrendStep(memory.previousState(), run.bar, atr, Math.max(0, pineNum(factor ?? 3))),
    )
    return tupleOf(line, direction)
  }
}
