/*
 * Turns price bars into point and figure columns, counted in whole rows of one box size.
 * `stepColumn` takes the bars in order and changes a single growing state; a reversal puts a copy
 * of it among the finished columns and starts the next from the same state. Rows become prices
 * only in `columnOf`, when an element is asked for.
 */
import { hasRange } from '#chart/engine/series/derived/averageTrueRange.ts'
import type { SlottedElement } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { buildElements, type ElementBuilder } from '#chart/engine/series/derived/ElementSeries.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'
import { boxSizeOf, normalizePointFigureConfig, type PointFigureConfig } from './PointFigureConfig.ts'

const COLUMN_CAP = 5000
/**
 * Bounds what one bar can add to a column: from top row 100, a high in row 900 reaches only row
 * 600. A later bar that is still as high carries on from there.
 */
const MAX_ROWS_PER_BAR = 500

/** Row r spans the prices from r to r + 1 box sizes. A column has a box in each row from its start to its end. */
export interface PointFigureColumn extends SlottedElement {
  type: 'X' | 'O'
  startRow: number
  endRow: number
  startPrice: number
  endPrice: number
  startSourceIndex: number
  endSourceIndex: number
}

/** The config with its box size decided. */
export type BoxRule = Pick<PointFigureConfig, 'boxSize' | 'reversalBoxes'>

/** The column that is still growing; a copy of it is a finished one. */
interface ColumnState {
  type: 'X' | 'O' | null
  topRow: number
  bottomRow: number
  /** The bar at which the column started, or -1 before the first bar. */
  startSourceIndex: number
  endSourceIndex: number
  /**
   * Kept here because `elementOf` is not given the rule, yet needs the size to turn rows into
   * prices.
   */
  boxSize: number
}

export const POINT_FIGURE_BUILDER: ElementBuilder<BoxRule, PointFigureColumn, ColumnState, ColumnState> = {
  cap: COLUMN_CAP,
  start: () => ({ type: null, topRow: NaN, bottomRow: NaN, startSourceIndex: -1, endSourceIndex: -1, boxSize: NaN }),
  step: stepColumn,
  unfinished: (state) => (state.startSourceIndex < 0 ? undefined : state),
  elementOf: (state, _age, bars) => columnOf(state, bars),
}

/** Returns the newest columns up to the cap, oldest first. */
export function buildPointFigureColumns(bars: BarColumns, given: Partial<PointFigureConfig> = {}): PointFigureColumn[] {
  const config = normalizePointFigureConfig(given)
  // The last bar is left out of the automatic size. With no bars the index is -1, and the
  // configured size is used.
  return buildElements(POINT_FIGURE_BUILDER, bars, { ...config, boxSize: boxSizeOf(bars, bars.length - 1, config) })
}

/**
 * The quotient is snapped before the floor because of rounding: 0.3 / 0.1 gives
 * 2.9999999999999996, which a bare floor would put in row 2.
 */
export function rowOf(price: number, boxSize: number): number {
  return Math.floor(snapToWhole(price / boxSize))
}

function stepColumn(
  state: ColumnState,
  bars: BarColumns,
  index: number,
  { boxSize, reversalBoxes }: BoxRule,
  finished: ColumnState[],
): void {
  if (!hasRange(bars, index)) return
  if (state.startSourceIndex < 0) {
    state.topRow = state.bottomRow = rowOf(bars.close[index]!, boxSize)
    state.startSourceIndex = index
    state.boxSize = boxSize
  }
  // Set before the copy below is made, so a finished column ends at the bar that reversed it, and
  // the next one starts at that same bar.
  state.endSourceIndex = index

  const highRow = rowOf(bars.high[index]!, boxSize)
  const lowRow = rowOf(bars.low[index]!, boxSize)
  const { type, topRow, bottomRow } = state
  // Growth goes before reversal: a bar that does both only extends the column. While there is no
  // direction yet, a bar that leaves the row both ways makes an X column.
  if (type !== 'O' && highRow > topRow) return rise(state, highRow)
  if (type !== 'X' && lowRow < bottomRow) return fall(state, lowRow)
  // With a top row of 10 and 3 reversal boxes, a low in row 8 changes nothing, while one in row 7
  // starts an O column.
  if (type === null || (type === 'X' ? topRow - lowRow : highRow - bottomRow) < reversalBoxes) return

  finished.push({ ...state })
  state.startSourceIndex = index
  // The new column starts one row inside the old one. In the case of top row 10 and a low in row
  // 7, it gets the rows 9, 8 and 7.
  state.topRow = state.bottomRow = type === 'X' ? topRow - 1 : bottomRow + 1
  if (type === 'X') fall(state, lowRow)
  else rise(state, highRow)
}

function rise(state: ColumnState, row: number): void {
  state.type = 'X'
  state.topRow = Math.min(row, state.topRow + MAX_ROWS_PER_BAR)
}

function fall(state: ColumnState, row: number): void {
  state.type = 'O'
  state.bottomRow = Math.max(row, state.bottomRow - MAX_ROWS_PER_BAR)
}

/**
 * Open and close are the lower edges of the first and last rows, while high and low enclose all
 * boxes. An X column over rows 3 to 7 with box size 2 opens at 6, closes at 14 and has its high at
 * 16. A column without a direction yet counts as X.
 */
function columnOf(state: ColumnState, bars: BarColumns): PointFigureColumn {
  const { topRow, bottomRow, startSourceIndex, endSourceIndex, boxSize } = state
  const type = state.type ?? 'X'
  const startRow = type === 'X' ? bottomRow : topRow
  const endRow = type === 'X' ? topRow : bottomRow
  const startPrice = startRow * boxSize
  const endPrice = endRow * boxSize
  return {
    type,
    startRow,
    endRow,
    startPrice,
    endPrice,
    startSourceIndex,
    endSourceIndex,
    open: startPrice,
    close: endPrice,
    high: (topRow + 1) * boxSize,
    low: bottomRow * boxSize,
    sourceIndex: endSourceIndex,
    time: bars.time[endSourceIndex]!,
  }
}
