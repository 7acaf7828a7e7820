import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

export const DEFAULT_VALUE_AREA_PERCENT = 70

/** Volumes closer than this share of the total are equal, so that rounding never decides a tie. */
const TIE_SHARE = 1e-10

/** Equal price rows from `bottom` upward. */
export interface RowGrid {
  bottom: number
  rowHeight: number
}

export interface ValueArea {
  /** The middle of the row with the most volume. */
  poc: number
  vahPrice: number
  valPrice: number
  totalVolume: number
  maxLevelVol: number
}

/**
 * Returns the rows between two prices. When they are equal the grid is 1 high, but no higher than the price, so that a
 * cheap coin's levels stay near it.
 */
export function createRowGrid(low: number, high: number, rowCount: number): RowGrid {
  return { bottom: low, rowHeight: (high > low ? high - low : Math.min(1, Math.abs(low)) || 1) / rowCount }
}

export function rowCenter({ bottom, rowHeight }: RowGrid, row: number): number {
  return bottom + (row + 0.5) * rowHeight
}

/** Spreads `volume` evenly over the range of bar `index`. The part outside the grid is dropped. */
export function spreadOverRows(
  rows: Float64Array,
  grid: RowGrid,
  bars: BarColumns,
  index: number,
  volume: number,
): void {
  const from = (bars.low[index]! - grid.bottom) / grid.rowHeight
  const to = (bars.high[index]! - grid.bottom) / grid.rowHeight
  if (to <= from) {
    const position = snapToWhole((bars.close[index]! - grid.bottom) / grid.rowHeight)
    if (position >= 0 && position <= rows.length) rows[Math.min(Math.floor(position), rows.length - 1)]! += volume
    return
  }
  const volumePerRow = volume / (to - from)
  const bottom = Math.max(from, 0)
  const top = Math.min(to, rows.length)
  if (!(bottom < top)) return
  const firstRow = Math.floor(bottom) | 0
  const endRow = Math.ceil(top) | 0
  if (endRow - firstRow === 1) {
    rows[firstRow]! += volumePerRow * (top - bottom)
    return
  }
  rows[firstRow]! += volumePerRow * (firstRow + 1 - bottom)
  for (let row = firstRow + 1; row < endRow - 1; row++) rows[row]! += volumePerRow
  rows[endRow - 1]! += volumePerRow * (top - (endRow - 1))
}

/**
 * Grows the value area from the fullest row towards the fuller neighbour. The lower row wins every tie. Returns
 * undefined without volume.
 */
export function findValueArea(rows: Float64Array, grid: RowGrid, percent: number): ValueArea | undefined {
  let totalVolume = 0
  for (let row = 0; row < rows.length; row++) totalVolume += rows[row]!
  if (!(totalVolume > 0)) return undefined

  const tie = totalVolume * TIE_SHARE
  let pocRow = 0
  let toBeat = -Infinity
  for (let row = 0; row < rows.length; row++) {
    if (rows[row]! <= toBeat) continue
    pocRow = row
    toBeat = rows[row]! + tie
  }

  const lastRow = rows.length - 1
  let lowRow = pocRow
  let highRow = pocRow
  let missing = (totalVolume * percent) / 100 - rows[pocRow]!
  while (missing > tie && highRow - lowRow < lastRow) {
    const growsDown = lowRow > 0 && (highRow === lastRow || rows[lowRow - 1]! + tie >= rows[highRow + 1]!)
    missing -= rows[growsDown ? --lowRow : ++highRow]!
  }
  return {
    poc: rowCenter(grid, pocRow),
    vahPrice: grid.bottom + (highRow + 1) * grid.rowHeight,
    valPrice: grid.bottom + lowRow * grid.rowHeight,
    totalVolume,
    maxLevelVol: rows[pocRow]!,
  }
}
