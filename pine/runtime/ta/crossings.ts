import { builtin, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { sourceOf } from './kernels.ts'

/** Both numbers say how far the first source lies above the second. With na, or a skipped bar, they are NaN. */
type IsCrossing = (gapBefore: number, gap: number) => boolean

const crossesOver: IsCrossing = (gapBefore, gap) => gapBefore <= 0 && gap > 0
const crossesUnder: IsCrossing = (gapBefore, gap) => gapBefore >= 0 && gap < 0

export function registerCrossings(): PineBuiltinTable {
  return {
    'ta.crossover': crossing(crossesOver),
    'ta.crossunder': crossing(crossesUnder),
    'ta.cross': crossing((gapBefore, gap) => crossesOver(gapBefore, gap) || crossesUnder(gapBefore, gap)),
  }
}

function crossing(isCrossing: IsCrossing): PineBuiltin {
  return builtin(['source1|a', 'source2|b'], ({ run }) => {
    const gaps = run.series.createSeries()
    return (first, second) => {
      const gap = sourceOf(first) - sourceOf(second)
      gaps.record(gap)
      return isCrossing(gaps.at(1), gap)
    }
  })
}
