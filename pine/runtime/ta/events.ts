// Differences, crossings and runs, which look a fixed number of bars back, and the search for the last time that
// something happened.
import type { BarSeries } from '#pine/interpreter/run/SeriesStore.ts'
import {
  builtin,
  type BuiltinCallContext,
  type PineBuiltin,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineNum } from '#pine/runtime/values/conversions.ts'
import { lengthOf, orZero, sourceOf } from './kernels.ts'

/** Both numbers say how far the first source lies above the second. With na, or a skipped bar, they are NaN. */
type IsCrossing = (gapBefore: number, gap: number) => boolean

/**
 * A gap of 0 before the bar counts, so sources that touch and then part have crossed. Comparisons
 * with NaN are false, so na gives no crossing.
 */
const crossesOver: IsCrossing = (gapBefore, gap) => gapBefore <= 0 && gap > 0
const crossesUnder: IsCrossing = (gapBefore, gap) => gapBefore >= 0 && gap < 0

export function registerEvents(): PineBuiltinTable {
  const difference = (sources: BarSeries, length: number) => sources.at(0) - sources.at(length)
  return {
    'ta.change': lookBack({ length: 1, least: 0 }, difference),
    'ta.mom': lookBack({ length: 10, least: 0 }, difference),
    'ta.roc': lookBack({ length: 1, least: 0 }, (sources, length) => {
      const [change, previous] = [difference(sources, length), sources.at(length)]
      // A previous value of 0 gives 0 instead of an infinite rate, unless the current source is
      // na, which must stay na. From 50 to 55 the rate is 5 / 50 * 100 = 10.
      return previous === 0 && !Number.isNaN(change) ? 0 : (change / previous) * 100
    }),
    'ta.rising': lookBack({ length: 1, least: 1 }, (sources, length) => isRun(sources, length, 1)),
    'ta.falling': lookBack({ length: 1, least: 1 }, (sources, length) => isRun(sources, length, -1)),
    'ta.crossover': crossing(crossesOver),
    'ta.crossunder': crossing(crossesUnder),
    'ta.cross': crossing((gapBefore, gap) => crossesOver(gapBefore, gap) || crossesUnder(gapBefore, gap)),
    'ta.cum': builtin(['source'], ({ run }) => {
      const total = run.series.createState()
      // An na source adds 0, and so does the missing total on the first call.
      return (source) => total.storeState(orZero(total.previousState()) + orZero(sourceOf(source)))
    }),
    'ta.barssince': builtin(['condition'], ({ run }) => {
      // Holds the index of the last true bar. Until there is one it is NaN, and so is the result.
      // True on bar 7 gives 3 on bar 10.
      const lastTrueBar = run.series.createState()
      return (condition) =>
        run.barIndex - lastTrueBar.storeState(pineNum(condition) === 0 ? lastTrueBar.previousState() : run.barIndex)
    }),
    'ta.valuewhen': builtin(['condition', 'source', 'occurrence'], bindValueWhen),
  }
}

function lookBack(
  defaults: { length: number; least: number },
  read: (sources: BarSeries, length: number) => number | boolean,
): PineBuiltin {
  return builtin(['source', 'length'], ({ run }) => {
    const sources = run.series.createSeries()
    return (source, length) => {
      // Recording comes first, so that offset 0 is the current bar in `read`.
      sources.record(sourceOf(source))
      return read(sources, lengthOf(length, defaults.length, defaults.least))
    }
  })
}

function isRun(sources: BarSeries, length: number, sign: 1 | -1): boolean {
  for (let offset = 0; offset < length; offset++) {
    // The comparison is negated so that NaN ends the run; testing for `<=` would let it pass. A
    // length of 2 compares three values.
    if (!(sign * sources.at(offset) > sign * sources.at(offset + 1))) return false
  }
  return true
}

function crossing(isCrossing: IsCrossing): PineBuiltin {
  return builtin(['source1|a', 'source2|b'], ({ run }) => {
    const gaps = run.series.createSeries()
    return (first, second) => {
      const gap = sourceOf(first) - sourceOf(second)
      gaps.record(gap)
      // The current gap is already recorded at offset 0, so offset 1 is the bar before.
      return isCrossing(gaps.at(1), gap)
    }
  })
}

function bindValueWhen({ run }: BuiltinCallContext): PineBuiltinHandler {
  const trueBars = run.series.createWindow()
  const sources = run.series.createSeries()
  return (condition, source, occurrence) => {
    // The window passes over NaN and so holds the indexes of true bars alone. On bar 10, with true
    // bars 4 and 9, occurrence 1 finds 4, and the source is read 10 - 4 = 6 bars back.
    trueBars.record(pineNum(condition) === 0 ? NaN : run.barIndex)
    sources.record(sourceOf(source))
    return sources.at(run.barIndex - trueBars.at(lengthOf(occurrence, 0, 0)))
  }
}
