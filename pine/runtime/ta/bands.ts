/*
 * Computes the middle and outer lines of `ta.bb`, `ta.kc` and `ta.donchian`, and the relative
 * width `ta.bbw`. The state is made when a builtin is bound to its run, and the handler it returns
 * records the bar's values before it reads a window or an average. Bollinger and Keltner both come
 * down to a `Band`, which `linesOf` turns into middle, upper and lower, while Donchian reads its
 * lines straight from a channel.
 */
import { meanOf, varianceOf } from '#packages/core/indicators/windows.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import type { PineArgument, PineValue } from '#pine/runtime/values/PineValue.ts'
import {
  createChannel,
  createEma,
  createTrueRange,
  lengthOf,
  orZero,
  perLength,
  safeDivide,
  sourceOf,
  tupleOf,
} from './kernels.ts'

const DEFAULT_LENGTH = 20
const DEFAULT_MULTIPLE = 2
const BAND_PARAMS = ['source|series', 'length', 'mult']

/** The middle line, and how far each outer line lies from it. */
interface Band {
  basis: number
  reach: number
}

export function registerBands(): PineBuiltinTable {
  return {
    'ta.bb': builtin(BAND_PARAMS, ({ run }) => {
      const bollinger = createBollinger(run)
      return (source, length, mult) => linesOf(bollinger(source, length, mult))
    }),
    'ta.bbw': builtin(BAND_PARAMS, ({ run }) => {
      const bollinger = createBollinger(run)
      return (source, length, mult) => {
        const { basis, reach } = bollinger(source, length, mult)
        // The outer lines lie `2 * reach` apart, so a basis of 50 and a reach of 3 give 6 / 50 =
        // 0.12. A basis of 0 gives NaN.
        return safeDivide(2 * reach, basis)
      }
    }),
    'ta.kc': builtin([...BAND_PARAMS, 'useTrueRange'], bindKeltner),
    'ta.donchian': builtin(['length'], ({ run }) => {
      const channel = createChannel(run)
      return (length) => {
        const { highest, lowest } = channel(orZero(run.bar.high), orZero(run.bar.low), lengthOf(length, DEFAULT_LENGTH))
        return tupleOf((highest + lowest) / 2, highest, lowest)
      }
    }),
  }
}

function createBollinger(run: PineRun): (source: PineArgument, length: PineArgument, mult: PineArgument) => Band {
  const values = run.series.createWindow()
  return (source, length, mult) => {
    values.record(sourceOf(source))
    const window = values.recentValues(lengthOf(length, DEFAULT_LENGTH))
    if (!window) return { basis: NaN, reach: NaN }
    return { basis: meanOf(window), reach: multipleOf(mult) * Math.sqrt(varianceOf(window, true)) }
  }
}

function bindKeltner({ run }: BuiltinCallContext): PineBuiltinHandler {
  // Averages seeded for one length would be wrong for another, so a new length starts with fresh
  // averages and no last close.
  const stepsOf = perLength(() => ({
    basisEma: createEma(run),
    rangeEma: createEma(run),
    trueRange: createTrueRange(run),
  }))
  return (source, givenLength, mult, useTrueRange) => {
    const length = lengthOf(givenLength, DEFAULT_LENGTH)
    const { basisEma, rangeEma, trueRange } = stepsOf(length)
    const range = pineNum(useTrueRange ?? 1) === 0 ? orZero(run.bar.high) - orZero(run.bar.low) : trueRange()
    return linesOf({ basis: basisEma(sourceOf(source), length), reach: multipleOf(mult) * rangeEma(range, length) })
  }
}

function multipleOf(value: PineArgument): number {
  // A negative multiple becomes 0, which puts both outer lines on the basis.
  return Math.max(0, pineNum(value ?? DEFAULT_MULTIPLE))
}

function linesOf({ basis, reach }: Band): PineValue[] {
  // The basis may be ready while the reach is still NaN. Blanking it lets the three lines start on
  // the same bar.
  return tupleOf(Number.isNaN(reach) ? NaN : basis, basis + reach, basis - reach)
}
