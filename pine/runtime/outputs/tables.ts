/*
 * Builds the `table.*` functions. `table.new` makes a plain object and registers it with the run's
 * drawings; the setters and the cell functions then change that same object in place. Cells live
 * in a Map under "column,row", and merged areas in a list beside it. Writing or clearing outside
 * the grid throws, while merging moves its corners inside.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { MAX_TABLE_CELLS } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { builtin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineNum, pineStr, pineWhole } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { deleteDrawing, type PineTable } from './drawingObjects.ts'
import { NO_COLOR, ofDrawing } from './drawings.ts'
import { paramsOf } from './plotArguments.ts'

const DEFAULT_POSITION = 'position_top_right'
/**
 * Merging and clearing both unpack their arguments with `cornersOf`, which relies on this order.
 */
const AREA_PARAMS = paramsOf('start_column start_row end_column end_row')

export function registerTableFunctions(): PineBuiltinTable {
  // A table's output has no background and no frame, and its cells have no sizes or alignments.
  const withoutEffect = (param: string) => ofDrawing('table', [param], () => null)
  return {
    'table.new': builtin(
      paramsOf('position columns rows bgcolor frame_color frame_width border_color border_width'),
      ({ run }) => {
        /** What this call made, until a later execution puts another table in its place. */
        let made: { table: PineTable; execution: number }[] = []
        return (position, columns, rows, _bgcolor, _frameColor, _frameWidth, borderColor, borderWidth) => {
          const table: PineTable = {
            tag: '__table__',
            position: pineStr(position ?? DEFAULT_POSITION),
            columns: pineWhole(columns ?? 1),
            rows: pineWhole(rows ?? 1),
            cells: new Map(),
            borderColor: pineStr(borderColor ?? NO_COLOR),
            borderWidth: pineWhole(borderWidth),
            mergedAreas: [],
          }
          // Only tables from an earlier execution give way, so a loop that makes two tables at one
          // position on the same bar keeps both. The old table's current position counts,
          // including a change by `table.set_position`.
          const isReplaced = ({ table: old, execution }: (typeof made)[number]) =>
            execution < run.executionCount && old.position === table.position
          // The old tables go before the new one is registered, so they are gone even if
          // registration is refused and the call returns null.
          for (const { table: old } of made.filter(isReplaced)) run.drawings.removeTable(old)
          made = made.filter((entry) => !isReplaced(entry))
          if (!run.drawings.registerTable(table)) return null
          made.push({ table, execution: run.executionCount })
          return table
        }
      },
    ),
    'table.cell': ofDrawing(
      'table',
      paramsOf('column row text width height text_color text_halign text_valign text_size bgcolor'),
      setCell,
    ),
    'table.merge_cells': ofDrawing('table', AREA_PARAMS, mergeCells),
    'table.clear': ofDrawing('table', AREA_PARAMS, clearCells),
    'table.delete': ofDrawing('table', [], (table) => deleteDrawing(table)),
    'table.set_position': ofDrawing('table', ['position|value'], (table, [position]) => {
      table.position = pineStr(position ?? DEFAULT_POSITION)
    }),
    'table.set_border_color': ofDrawing('table', ['border_color|value'], (table, [color]) => {
      table.borderColor = pineStr(color ?? NO_COLOR)
    }),
    'table.set_border_width': ofDrawing('table', ['border_width|value'], (table, [width]) => {
      table.borderWidth = pineNum(width)
    }),
    'table.set_bgcolor': withoutEffect('bgcolor'),
    'table.set_frame_color': withoutEffect('frame_color'),
    'table.set_frame_width': withoutEffect('frame_width'),
  }
}

/**
 * The gaps skip width, height, both alignments and the text size, which a cell does not keep.
 * Moving a parameter in the list above means moving it here as well.
 */
function setCell(table: PineTable, [column, givenRow, text, , , textColor, , , , bgcolor]: PineArgument[]): void {
  const [col, row] = [pineWhole(column), pineWhole(givenRow)]
  assertTableCell(table, col, row)
  const look = { textColor: pineStr(textColor ?? '#000000'), bgcolor: pineStr(bgcolor ?? NO_COLOR) }
  // Replaces the whole cell: a second call without a text leaves it empty rather than keeping the
  // earlier one. Column and row are stored next to the key so that `clearCells` need not parse it.
  table.cells.set(`${col},${row}`, { col, row, text: pineStr(text ?? ''), ...look })
}

function clearCells(table: PineTable, args: PineArgument[]): void {
  const { startCol, startRow, endCol, endRow } = cornersOf(args)
  // Both corners are checked before anything is deleted, so a call that throws leaves the table as
  // it was.
  assertTableCell(table, startCol, startRow)
  assertTableCell(table, endCol, endRow)
  // Walks the filled cells instead of the area, so empty places cost nothing. Deleting from a Map
  // while iterating over it is allowed.
  for (const [key, { col, row }] of table.cells) {
    if (col >= startCol && col <= endCol && row >= startRow && row <= endRow) table.cells.delete(key)
  }
}

/** The corners may come in any order, and are moved into the grid. */
function mergeCells({ columns, rows, mergedAreas }: PineTable, args: PineArgument[]): void {
  const corners = cornersOf(args)
  // Sorts two corners, then clamps them to the last index: columns 7 and 2 in a table of 5 columns
  // become 2 and 4.
  const span = (a: number, b: number, count: number) =>
    [clamp(Math.min(a, b), 0, count - 1), clamp(Math.max(a, b), 0, count - 1)] as const
  const [startCol, endCol] = span(corners.startCol, corners.endCol, columns)
  const [startRow, endRow] = span(corners.startRow, corners.endRow, rows)
  // Compared after sorting and clamping, so a script that merges the same area on each bar lists
  // it once, whichever corners it names first.
  const isListed = mergedAreas.some((area) => {
    return area.startCol === startCol && area.startRow === startRow && area.endCol === endCol && area.endRow === endRow
  })
  if (isListed) return
  // Comes after the check for a repeat, so merging a listed area again still passes when the list
  // is full.
  if (mergedAreas.length >= MAX_TABLE_CELLS) throw new PineRuntimeError(`Table 合并区域超过上限 ${MAX_TABLE_CELLS}`)
  mergedAreas.push({ startCol, startRow, endCol, endRow })
}

/**
 * A missing or `na` end falls back to the start, so naming one corner means a single cell.
 */
function cornersOf([startColumn, startRow, endColumn, endRow]: PineArgument[]) {
  return {
    startCol: pineWhole(startColumn),
    startRow: pineWhole(startRow),
    endCol: pineWhole(endColumn ?? startColumn),
    endRow: pineWhole(endRow ?? startRow),
  }
}

function assertTableCell({ columns, rows }: PineTable, column: number, row: number): void {
  // Indexes count from zero: a table of 2 columns takes 0 and 1. Put as a condition for passing,
  // the test also refuses NaN.
  if (column >= 0 && column < columns && row >= 0 && row < rows) return
  throw new PineRuntimeError(`Table 单元格索引越界：(${column}, ${row})，网格 ${columns}x${rows}`)
}
