// The window of `ta.highest` holds the last values, passing over na. Pivots count bars, whatever those hold.
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import { builtin, type CallShape, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { lengthOf, recentExtremeAge, sourceOf, sourceOr } from './kernels.ts'

const DEFAULT_PIVOT_BARS = 5
const LEFT = 'leftbars|left'
const RIGHT = 'rightbars|right'

/** 1 looks for highs, and -1 for lows. */
type Sign = 1 | -1

export function registerExtremes(): PineBuiltinTable {
  return {
    'ta.highest': extreme(1, 'value'),
    'ta.lowest': extreme(-1, 'value'),
    'ta.highestbars': extreme(1, 'offset'),
    'ta.lowestbars': extreme(-1, 'offset'),
    'ta.pivothigh': pivot(1),
    'ta.pivotlow': pivot(-1),
  }
}

/** `ta.highest(10)` gives only the length. */
function startsWithLength({ positionalCount, names }: CallShape): boolean {
  // A single positional argument is the source when the length is given by name.
  return positionalCount === 1 && !names.includes('length')
}

function extreme(sign: Sign, result: 'value' | 'offset'): PineBuiltin {
  // The parameter order depends on the shape of the call. The handler below applies the same test
  // to `callSite`, and the two must agree, or source and length would be swapped.
  return builtin(
    (call) => (startsWithLength(call) ? ['length', 'source'] : ['source', 'length']),
    ({ run, callSite }) => {
      const values = run.series.createWindow()
      const barIndexes = result === 'offset' ? run.series.createWindow() : undefined
      const find = (source: PineArgument, length: PineArgument) => {
        // Only a source left out falls back to the bar's high or low. An explicit na stays na.
        const value = source === undefined ? priceOf(run.bar, sign) : sourceOf(source)
        values.record(value)
        // NaN goes in at the same places as in `values`, so both windows pass over the same bars
        // and an age found in one fits the other.
        barIndexes?.record(Number.isNaN(value) ? NaN : run.barIndex)
        // This return comes after recording, so a bar without a length still counts in later
        // windows.
        if (length === undefined || length === null) return null
        const age = recentExtremeAge(values, lengthOf(length, 1), sign)
        // The offset is 0 or negative: an extreme on bar 7 gives -3 on bar 10.
        return barIndexes ? barIndexes.at(age) - run.barIndex : values.at(age)
      }
      return startsWithLength(callSite) ? (length, source) => find(source, length) : find
    },
  )
}

/** `ta.pivothigh(3, 2)` gives only the bars on each side. */
function hasSource({ positionalCount, names }: CallShape): boolean {
  return names.includes('source') ? positionalCount === 0 : positionalCount + names.length >= 3
}

/** A pivot is reported on the bar that confirms it, `right` bars after it. An equal neighbour disqualifies it. */
function pivot(sign: Sign): PineBuiltin {
  return builtin(
    (call) => (hasSource(call) ? ['source', LEFT, RIGHT] : [LEFT, RIGHT, 'source']),
    ({ run, callSite }) => {
      const sources = run.series.createSeries()
      const find = (source: PineArgument, leftBars: PineArgument, rightBars: PineArgument) => {
        const left = lengthOf(leftBars, DEFAULT_PIVOT_BARS)
        const right = lengthOf(rightBars, DEFAULT_PIVOT_BARS)
        sources.record(sourceOr(source, priceOf(run.bar, sign)))
        // Offsets before the first bar hold no value to beat the candidate, so without this check
        // a pivot could be reported with too few bars on its left.
        if (run.barIndex < left + right) return null
        const candidate = sources.at(right)
        for (let offset = 0; offset <= left + right; offset++) {
          // The sign turns the comparison round for lows. An na neighbour compares as false and
          // does not disqualify the candidate.
          if (offset !== right && sign * sources.at(offset) >= sign * candidate) return null
        }
        return candidate
      }
      // With the right side left out, the left count serves for both.
      return hasSource(callSite) ? find : (left, right, source) => find(source, left, right ?? left)
    },
  )
}

function priceOf(bar: BarPrices, sign: Sign): number {
  return sign === 1 ? bar.high : bar.low
}
