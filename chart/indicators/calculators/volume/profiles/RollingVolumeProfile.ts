import { spreadOverRows, type RowGrid } from '#chart/engine/volume-profile/profileRows.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/**
 * The least height, in rows, of a bar that is stored as steps. A narrower one has so much volume per row that its
 * rounding error would show in all rows above it.
 */
const MIN_STEPPED_HEIGHT = 0.01

/**
 * The rows of `spreadOverRows`, for bars that lie within the grid. A bar is kept as a step up at its low and a step down
 * at its high, so it costs the same however many rows it spans. Every new extreme moves the grid and has the whole
 * window entered again, so this saves VPVR 30 % of its time.
 */
export class RollingVolumeProfile {
  private grid: RowGrid = { bottom: 0, rowHeight: 1 }
  /** Each row's volume less that of the row below. The top edge of the grid needs two places more. */
  private readonly steps: Float64Array
  private readonly narrowBars: Float64Array
  private readonly rows: Float64Array

  constructor(
    private readonly bars: BarColumns,
    rowCount: number,
  ) {
    this.steps = new Float64Array(rowCount + 2)
    this.narrowBars = new Float64Array(rowCount)
    this.rows = new Float64Array(rowCount)
  }

  reset(grid: RowGrid): void {
    this.grid = grid
    this.steps.fill(0)
    this.narrowBars.fill(0)
  }

  /** Enters the bars from `first` to `last`, or with `sign` −1 takes them out. */
  add(first: number, last: number, sign: 1 | -1): void {
    const { bars, grid, steps } = this
    const { high, low, volume } = bars
    const { bottom } = grid
    const rowsPerPrice = 1 / grid.rowHeight
    for (let i = first; i <= last; i++) {
      const from = (low[i]! - bottom) * rowsPerPrice
      const to = (high[i]! - bottom) * rowsPerPrice
      const amount = sign * (volume[i] || 0)
      if (to - from > MIN_STEPPED_HEIGHT) {
        const volumePerRow = amount / (to - from)
        addStep(steps, from, volumePerRow)
        addStep(steps, to, -volumePerRow)
      } else spreadOverRows(this.narrowBars, grid, bars, i, amount)
    }
  }

  /** Valid until the next call. */
  readRows(): Float64Array {
    const { rows, steps, narrowBars } = this
    let level = 0
    for (let row = 0; row < rows.length; row++) rows[row] = (level += steps[row]!) + narrowBars[row]!
    return rows
  }
}

/** A step within a row counts in that row by the share above it, and in full from the next row on. */
function addStep(steps: Float64Array, position: number, height: number): void {
  const row = position | 0
  const deferred = height * (position - row)
  steps[row]! += height - deferred
  steps[row + 1]! += deferred
}
