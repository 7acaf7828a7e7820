import { niceStep } from '#chart/engine/axes/price/generatePriceTicks.ts'
import { computeAverageTrueRange } from '#chart/engine/series/derived/averageTrueRange.ts'
import { countOr } from '#chart/engine/series/seriesOptions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { CHART_SETTINGS_DEFAULTS as DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'

export interface PointFigureConfig {
  autoBoxSize: boolean
  /** The fixed box size. The automatic mode also uses it when the bars never move. */
  boxSize: number
  reversalBoxes: number
}

/** The automatic size averages over many bars, because every change of it moves all columns. */
const AUTO_SIZE_BARS = 200
/** Round sizes lie about a factor of two apart: the first above this share of the range is the nearest to it. */
const MIN_RANGE_SHARE = 2 / 3

export function normalizePointFigureConfig(given: Partial<PointFigureConfig>): PointFigureConfig {
  return {
    autoBoxSize: given.autoBoxSize ?? DEFAULTS.pnfAutoBoxSize,
    boxSize: positiveOr(given.boxSize, DEFAULTS.pnfBoxSize),
    reversalBoxes: countOr(given.reversalBoxes, DEFAULTS.pnfReversalBoxes),
  }
}

/** The automatic size is the round number nearest to the true range of the bars before `lastIndex`: no tick changes it. */
export function boxSizeOf(bars: BarColumns, lastIndex: number, config: PointFigureConfig): number {
  if (!config.autoBoxSize || lastIndex < 1) return config.boxSize
  const from = Math.max(0, lastIndex - AUTO_SIZE_BARS)
  const cut = (name: Exclude<keyof BarColumns, 'length'>) => bars[name].subarray(from, lastIndex)
  const closed = {
    length: lastIndex - from,
    time: cut('time'),
    open: cut('open'),
    high: cut('high'),
    low: cut('low'),
    close: cut('close'),
    volume: cut('volume'),
  }
  const range = computeAverageTrueRange(closed, AUTO_SIZE_BARS).at(-1)!
  return range > 0 ? niceStep(range * MIN_RANGE_SHARE) : config.boxSize
}
