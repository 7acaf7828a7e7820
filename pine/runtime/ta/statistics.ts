/*
 * Supplies statistics over a window of recent values, in a table keyed by function name. The
 * wrappers statistic and pairStatistic record the sources, wait for a full window and hand it to a
 * plain function on lists, while the percent rank and the range keep their own state. The exported
 * helpers hold no state, and those that sort do so on a copy.
 */
import { meanOf, varianceOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltin,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineBool, pineNum } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { createChannel, lengthOf, safeDivide, sourceAndLength, sourceOf } from './kernels.ts'

const DEFAULT_LENGTH = 9

export function registerStatistics(): PineBuiltinTable {
  return {
    'ta.stdev': statistic('biased', (window, biased) => Math.sqrt(varianceOf(window, biasedFlag(biased)))),
    'ta.variance': statistic('biased', (window, biased) => varianceOf(window, biasedFlag(biased))),
    'ta.median': statistic('', (window) => interpolatedPercentileOf(window, 50)),
    'ta.mode': statistic('', modeOf),
    'ta.percentile_nearest_rank': statistic('percentage', (window, percent) =>
      nearestRankOf(window, percentOf(percent)),
    ),
    'ta.percentile_linear_interpolation': statistic('percentage', (window, percent) =>
      interpolatedPercentileOf(window, percentOf(percent)),
    ),
    'ta.percentrank': builtin(['source', 'length'], bindPercentRank),
    'ta.range': sourceAndLength(1, (run) => {
      const channel = createChannel(run)
      return (source, length) => {
        const { highest, lowest } = channel(source, source, length)
        return highest - lowest
      }
    }),
    'ta.correlation': pairStatistic((a, b) =>
      safeDivide(coMomentOf(a, b), Math.sqrt(coMomentOf(a, a) * coMomentOf(b, b))),
    ),
    'ta.covariance': pairStatistic((a, b, biased) =>
      safeDivide(coMomentOf(a, b), a.length - (biasedFlag(biased) ? 0 : 1)),
    ),
  }
}

/** Lies between the two nearest values when it falls on none. */
export function interpolatedPercentileOf(values: readonly number[], percent: number): number {
  // A typed array sorts by number, where a plain one would sort as text, and the copy leaves the
  // caller's list in its order.
  const sorted = Float64Array.from(values).sort()
  // A fractional index: 50 percent of 10, 20, 30, 40 falls on 1.5, which gives 20 + 0.5 · 10 = 25.
  // An empty list finds no value and gives NaN.
  const position = (percent / 100) * (sorted.length - 1)
  const lower = sorted[Math.floor(position)] ?? NaN
  return lower + (position % 1) * ((sorted[Math.ceil(position)] ?? NaN) - lower)
}

/**
 * Takes a value from the list without interpolation: 50 percent of four values is the second
 * smallest. Ranks start at 1, so 0 percent gives the smallest.
 */
export function nearestRankOf(values: readonly number[], percent: number): number {
  // Multiplied first: 7 / 100 × 100 is a little above 7, and would be rounded up to the next rank.
  return Float64Array.from(values).sort()[Math.max(1, Math.ceil((percent * values.length) / 100)) - 1] ?? NaN
}

/** Returns the most frequent value. The smallest wins a tie. */
function modeOf(values: readonly number[]): number {
  const sorted = Float64Array.from(values).sort()
  let best = { value: NaN, count: 0 }
  // Walks over runs of equal values. In 1, 2, 2, 3 the runs span 0 to 1, 1 to 3 and 3 to 4, so 2
  // wins with a count of 2.
  for (let start = 0, end = 1; start < sorted.length; start = end++) {
    while (sorted[end] === sorted[start]) end++
    if (end - start > best.count) best = { value: sorted[start]!, count: end - start }
  }
  return best.value
}

/** The sum of the products of both lists' distances from their means. */
export function coMomentOf(a: readonly number[], b: readonly number[]): number {
  const [meanA, meanB] = [meanOf(a), meanOf(b)]
  // Needs b to be as long as a. For 1, 2, 3 and 2, 4, 6 the sum is 4, which makes a correlation of
  // 4 / √(2 · 8) = 1 and a biased covariance of 4 / 3.
  return a.reduce((sum, value, index) => sum + (value - meanA) * (b[index]! - meanB), 0)
}

function statistic(option: string, compute: (window: number[], option: PineArgument) => number): PineBuiltin {
  return builtin(['source', 'length', option], ({ run }) => {
    const values = run.series.createWindow()
    return (source, length, optionValue) => {
      values.record(sourceOf(source))
      const window = values.recentValues(lengthOf(length, DEFAULT_LENGTH))
      return window && compute(window, optionValue)
    }
  })
}

/** A bar on which either source is na is left out of both windows. */
function pairStatistic(compute: (a: number[], b: number[], biased: PineArgument) => number): PineBuiltin {
  return builtin(['source1|a', 'source2|b', 'length', 'biased'], ({ run }) => {
    const [firsts, seconds] = [run.series.createWindow(), run.series.createWindow()]
    return (first, second, givenLength, biased) => {
      const [a, b, length] = [sourceOf(first), sourceOf(second), lengthOf(givenLength, DEFAULT_LENGTH)]
      firsts.record(Number.isNaN(b) ? NaN : a)
      seconds.record(Number.isNaN(a) ? NaN : b)
      const [windowA, windowB] = [firsts.recentValues(length), seconds.recentValues(length)]
      return windowA && windowB && compute(windowA, windowB, biased)
    }
  })
}

/** The share of the values before this one that are not above it. */
function bindPercentRank({ run }: BuiltinCallContext): PineBuiltinHandler {
  const values = run.series.createWindow()
  return (source, givenLength) => {
    const [value, length] = [sourceOf(source), lengthOf(givenLength, DEFAULT_LENGTH)]
    values.record(value)
    // The window starts with the current value, so one more is asked for and the first is dropped.
    const earlier = Number.isNaN(value) ? undefined : values.recentValues(length + 1)?.slice(1)
    // Equal values count: 5 after 3, 5, 8 and 4 gives 3 / 4, or 75.
    return earlier && (earlier.filter((other) => other <= value).length / length) * 100
  }
}

function biasedFlag(value: PineArgument): boolean {
  // Biased unless told otherwise, so ta.covariance then divides by the full count and not by one
  // less.
  return pineBool(value ?? true)
}

export function percentOf(value: PineArgument): number {
  // The clamp keeps the rank or position computed from the percentage inside the list.
  return clamp(pineNum(value ?? 50), 0, 100)
}
