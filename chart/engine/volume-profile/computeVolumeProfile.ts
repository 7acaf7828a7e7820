import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import {
  createRowGrid,
  DEFAULT_VALUE_AREA_PERCENT,
  findValueArea,
  rowCenter,
  spreadOverRows,
  type ValueArea,
} from './profileRows.ts'

const DEFAULT_ROW_COUNT = 24

export interface VolumeProfileLevel {
  /** The price at the row's middle. */
  price: number
  volume: number
  /** The volume of the bars that closed at or above their open. */
  buyVolume: number
  sellVolume: number
}

/** A computed profile. Without volume it has no levels, and every number is 0. */
export interface VolumeProfileResult extends ValueArea {
  /** The levels, from the lowest price upward. */
  levels: VolumeProfileLevel[]
}

interface VolumeProfileOptions {
  rowCount?: number
  valueAreaPct?: number
  /** When both bounds are given, bars are cut off at them. One bound alone can only widen the bars' own range. */
  minPrice?: number
  maxPrice?: number
  /** The first and the last bar to count. By default all bars are counted. */
  start?: number
  end?: number
}

/** Returns how much volume traded at each price, taking each bar's volume as even over its range. */
export function computeVolumeProfile(bars: BarColumns, options: VolumeProfileOptions = {}): VolumeProfileResult {
  const { rowCount = DEFAULT_ROW_COUNT, valueAreaPct = DEFAULT_VALUE_AREA_PERCENT } = options
  const start = Math.max(0, options.start ?? 0)
  const end = Math.min(bars.length - 1, options.end ?? Infinity)
  const { low, high } = priceBounds(bars, start, end, options)

  const buying = new Float64Array(Math.max(1, rowCount))
  const selling = new Float64Array(buying.length)
  const grid = createRowGrid(low, high, buying.length)
  for (let i = start; i <= end; i++) {
    spreadOverRows(bars.close[i]! >= bars.open[i]! ? buying : selling, grid, bars, i, bars.volume[i] || 0)
  }

  const volumes = buying.map((buyVolume, row) => buyVolume + selling[row]!)
  const valueArea = findValueArea(volumes, grid, valueAreaPct)
  if (!valueArea) return { levels: [], poc: 0, vahPrice: 0, valPrice: 0, totalVolume: 0, maxLevelVol: 0 }
  const levels = Array.from(volumes, (volume, row) => ({
    price: rowCenter(grid, row),
    volume,
    buyVolume: buying[row]!,
    sellVolume: selling[row]!,
  }))
  return { levels, ...valueArea }
}

function priceBounds(bars: BarColumns, start: number, end: number, { minPrice, maxPrice }: VolumeProfileOptions) {
  let low = minPrice ?? Infinity
  let high = maxPrice ?? -Infinity
  if (minPrice !== undefined && maxPrice !== undefined) return { low, high }
  for (let i = start; i <= end; i++) {
    if (bars.low[i]! < low) low = bars.low[i]!
    if (bars.high[i]! > high) high = bars.high[i]!
  }
  return { low, high }
}
