/*
 * Implements the `matrix.*` built-ins on matrices that keep their cells in one flat list, row
 * after row. The registered wrapper turns away a first argument that is no matrix before an
 * operation runs. Operations that give a matrix go through `buildMatrix`, which tests the size
 * before it fills the cells. Those that add or remove a row or column change the given matrix
 * itself, and have to keep its cell count equal to rows times columns. Arithmetic reads a cell
 * that is na as 0, while copying and reshaping keep it.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import type { RunBudgets } from '#pine/interpreter/run/RunBudgets.ts'
import { COLLECTION_ELEMENT_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { RUN_WARNINGS } from '#pine/reading/findings.ts'
import { builtin, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { Allowance } from './Allowance.ts'
import { pineNum, pineWhole } from './conversions.ts'
import { elementsOf } from './PineArray.ts'
import { fromNumber, isPineMatrix, type PineArgument, type PineMatrix, type PineValue } from './PineValue.ts'

/** A smaller pivot counts as 0. */
const SINGULAR_PIVOT = 1e-12

type CellAt = (row: number, column: number) => PineValue

type Operation = (matrix: PineMatrix, args: PineArgument[], allowance: Allowance) => PineValue | void

/** Each function's parameters after the matrix, what it does, and what it gives for something that is no matrix. */
const OPERATIONS: Record<string, [params: string[], operate: Operation, none?: () => PineValue]> = {
  rows: [[], ({ rows }) => rows, () => 0],
  columns: [[], ({ columns }) => columns, () => 0],
  elements_count: [[], ({ cells }) => cells.length, () => 0],
  get: [['row', 'column'], (m, [row, column]) => m.cells[cellIndex(m, pineWhole(row), pineWhole(column))]],
  set: [
    ['row', 'column', 'value'],
    (m, [row, column, value = 0]) => {
      // A position outside the matrix gives -1 and the write is dropped. Without the test, the
      // value would land in a property named "-1" of the list.
      const index = cellIndex(m, pineWhole(row), pineWhole(column))
      if (index >= 0) m.cells[index] = value
    },
  ],
  fill: [
    ['value'],
    (m, [value], allowance) => {
      // The fill happens in place and makes no new list, so its cost is noted as work, one unit
      // per cell.
      allowance.budgets.noteWork(m.cells.length)
      m.cells.fill(valueOrZero(value))
    },
  ],
  row: [
    ['row'],
    (m, [row], allowance) => allowance.list(m.columns, (column) => cellOrZero(m, pineWhole(row), column)),
    () => [],
  ],
  col: [
    ['column'],
    (m, [column], allowance) => allowance.list(m.rows, (row) => cellOrZero(m, row, pineWhole(column))),
    () => [],
  ],
  add_row: [['row', 'values|array_id'], addRow],
  add_col: [['column', 'values|array_id'], addColumn],
  remove_row: [['row'], removeRow],
  remove_col: [['column'], removeColumn],
  copy: [
    [],
    (m, _, allowance) => buildMatrix(allowance, m.rows, m.columns, (row, column) => cellOrZero(m, row, column)),
  ],
  submatrix: [['from_row', 'to_row', 'from_column', 'to_column'], submatrix],
  transpose: [
    [],
    (m, _, allowance) => buildMatrix(allowance, m.columns, m.rows, (row, column) => cellOrZero(m, column, row)),
  ],
  sum: [['id2'], (m, [other], allowance) => combine(m, other, allowance, 1)],
  diff: [['id2'], (m, [other], allowance) => combine(m, other, allowance, -1)],
  mult: [['id2'], multiply],
  det: [
    [],
    (m, _, allowance) => (m.rows === m.columns ? eliminate(rowsOf(m, m.columns), allowance.budgets) : 0),
    () => 0,
  ],
  inv: [[], invert],
}

export function registerMatrixFunctions(): PineBuiltinTable {
  const table: PineBuiltinTable = {
    'matrix.new': builtin(['rows', 'columns', 'initial_value'], ({ run }) => (rows, columns, value) => {
      const allowance = new Allowance(run.budgets, 'matrix.new')
      // A side that is na or negative becomes 0 and a fraction is rounded down: 2.9 by -1 gives 2
      // rows without columns.
      return buildMatrix(allowance, Math.max(0, pineWhole(rows)), Math.max(0, pineWhole(columns)), () =>
        valueOrZero(value),
      )
    }),
  }
  for (const [name, [params, operate, none]] of Object.entries(OPERATIONS)) {
    table[`matrix.${name}`] = matrixFunction(`matrix.${name}`, params, operate, none)
  }
  // This has to follow the loop, which puts the plain `matrix.mult` into the table for the wrapper
  // to take over.
  table['matrix.mult'] = warningOfArrays(table['matrix.mult']!)
  return table
}

/**
 * Keeps the parameters and binds the inner built-in once, so its allowance serves every call of
 * the binding. The warning doesn't replace the call: the handler still runs and decides the
 * result.
 */
function warningOfArrays({ params, bind }: PineBuiltin): PineBuiltin {
  return builtin(params, (context) => {
    const { run, callSite } = context
    const handler = bind(context)
    return (matrix, other) => {
      if (elementsOf(other)) run.events.warnAtCall(callSite, RUN_WARNINGS.arrayAsMatrix)
      return handler(matrix, other)
    }
  })
}

/**
 * `none` is called anew each time, so `row` and `col` give a fresh empty list rather than a shared
 * one. Where it is missing, something that is no matrix gives undefined.
 */
function matrixFunction(name: string, params: string[], operate: Operation, none?: () => PineValue): PineBuiltin {
  return builtin(['id|id1|m|matrix', ...params], ({ run }) => {
    const allowance = new Allowance(run.budgets, name)
    return (matrix, ...args) => (isPineMatrix(matrix) ? operate(matrix, args, allowance) : none?.())
  })
}

function buildMatrix(allowance: Allowance, rows: number, columns: number, cellAt: CellAt): PineMatrix {
  checkMatrixSize(rows, columns)
  // Turns a flat index back into a position: with 3 columns, index 7 is row 2, column 1.
  const cells = allowance.list(rows * columns, (index) => cellAt(Math.floor(index / columns), index % columns))
  return { tag: '__matrix__', rows, columns, cells }
}

/** A matrix without cells still has to be walked row by row, so each side is limited too. */
function checkMatrixSize(rows: number, columns: number): void {
  // The sign is tested separately because two negative sides have a positive product: -2 by -3
  // would count as 6 cells. `submatrix` passes a negative side when a range ends before it starts.
  if (Math.min(rows, columns) < 0 || Math.max(rows, columns, rows * columns) > COLLECTION_ELEMENT_LIMIT) {
    throw new PineRuntimeError(`Matrix 元素超过上限 ${COLLECTION_ELEMENT_LIMIT}（请求 ${rows}x${columns}）`)
  }
}

/** The first row or column of a matrix without either also says how long the others are. */
function addRow(m: PineMatrix, [given = m.rows, values]: PineArgument[], allowance: Allowance): void {
  const elements = elementsOf(values)
  const columns = isEmpty(m) ? (elements?.length ?? 0) : m.columns
  checkMatrixSize(m.rows + 1, columns)
  const row = pineWhole(given)
  // A row equal to the row count is allowed and appends, which is also the default. A null row
  // isn't defaulted; it reads as 0 and inserts at the top.
  if (row < 0 || row > m.rows) return
  // The list is fitted to the matrix: missing elements become 0 and surplus ones are left out.
  const added = allowance.list(columns, (column) => valueOrZero(elements?.[column]))
  allowance.budgets.noteWork(m.cells.length)
  // The old cells are cut where the new row starts. In a matrix 3 columns wide, inserting at row 1
  // cuts after 3 cells. For an empty matrix both slices are empty, so using the new width does no
  // harm.
  m.cells = m.cells.slice(0, row * columns).concat(added, m.cells.slice(row * columns))
  m.columns = columns
  m.rows++
}

function addColumn(m: PineMatrix, [given = m.columns, values]: PineArgument[], allowance: Allowance): void {
  const elements = elementsOf(values)
  const rows = isEmpty(m) ? (elements?.length ?? 0) : m.rows
  checkMatrixSize(rows, m.columns + 1)
  const column = pineWhole(given)
  if (column < 0 || column > m.columns) return
  const added = allowance.list(rows, (row) => valueOrZero(elements?.[row]))
  allowance.budgets.noteWork(m.cells.length)
  // Each old row is cut out and gets its new cell at `column`: cells 1, 2, 3, 4 in two rows, with
  // 8 and 9 added at column 1, become 1, 8, 2, 3, 9, 4. The slices need the old width, so
  // `m.columns` may only grow afterwards.
  m.cells = added.flatMap((value, row) =>
    m.cells.slice(row * m.columns, (row + 1) * m.columns).toSpliced(column, 0, value),
  )
  m.rows = rows
  m.columns++
}

function isEmpty({ rows, columns }: PineMatrix): boolean {
  // Both sides must be 0. A matrix of 3 rows without columns still fixes the length of an added
  // column at 3.
  return rows === 0 && columns === 0
}

function removeRow(m: PineMatrix, [given]: PineArgument[], allowance: Allowance): PineValue {
  const row = pineWhole(given)
  if (row < 0 || row >= m.rows) return null
  // The row is copied out before the splice takes its cells away. An omitted row reads as 0 and
  // removes the first one.
  const removed = allowance.list(m.columns, (column) => cellOrZero(m, row, column))
  m.cells.splice(row * m.columns, m.columns)
  m.rows--
  return removed
}

function removeColumn(m: PineMatrix, [given]: PineArgument[], allowance: Allowance): PineValue {
  const column = pineWhole(given)
  if (m.columns === 0) return []
  if (column < 0 || column >= m.columns) return null
  const removed = allowance.list(m.rows, (row) => cellOrZero(m, row, column))
  allowance.budgets.noteWork(m.cells.length)
  // The remainder is the cell's column: with 3 columns, removing column 1 drops indexes 1 and 4 of
  // two rows. The width may only shrink after the filter.
  m.cells = m.cells.filter((_, index) => index % m.columns !== column)
  m.columns--
  return removed
}

function submatrix(
  m: PineMatrix,
  [fromRow, toRow, fromColumn, toColumn]: PineArgument[],
  allowance: Allowance,
): PineValue {
  // The end is exclusive and defaults to the last row. With 4 rows, 1 to 9 is clamped to 1 to 4
  // and gives 3 rows; 3 to 1 gives -2, which the size test rejects.
  const [top, bottom] = [clamp(pineWhole(fromRow), 0, m.rows), clamp(pineWhole(toRow ?? m.rows), 0, m.rows)]
  const [left, right] = [
    clamp(pineWhole(fromColumn), 0, m.columns),
    clamp(pineWhole(toColumn ?? m.columns), 0, m.columns),
  ]
  return buildMatrix(allowance, bottom - top, right - left, (row, column) => cellOrZero(m, top + row, left + column))
}

/**
 * A number is added to or subtracted from each cell. A matrix must have the same shape; anything
 * else gives null.
 */
function combine(a: PineMatrix, b: PineArgument, allowance: Allowance, sign: 1 | -1): PineValue {
  if (typeof b === 'number') return mapNumbers(a, allowance, (value) => value + sign * b)
  if (!isPineMatrix(b) || a.rows !== b.rows || a.columns !== b.columns) return null
  return mapNumbers(a, allowance, (value, row, column) => value + sign * numberAt(b, row, column))
}

function multiply(a: PineMatrix, [b]: PineArgument[], allowance: Allowance): PineValue {
  if (typeof b === 'number') return mapNumbers(a, allowance, (value) => value * b)
  if (!isPineMatrix(b) || a.columns !== b.rows) return null
  // This is the count of multiplications, noted before they start: 2x3 times 3x4 is 6 * 4 = 24.
  allowance.budgets.noteWork(a.cells.length * b.columns)
  return buildMatrix(allowance, a.rows, b.columns, (row, column) => {
    let sum = 0
    for (let k = 0; k < a.columns; k++) sum += numberAt(a, row, k) * numberAt(b, k, column)
    return fromNumber(sum)
  })
}

function mapNumbers(
  m: PineMatrix,
  allowance: Allowance,
  change: (value: number, row: number, column: number) => number,
): PineMatrix {
  return buildMatrix(allowance, m.rows, m.columns, (row, column) =>
    fromNumber(change(numberAt(m, row, column), row, column)),
  )
}

/** The elimination turns the matrix into the identity, and the identity beside it into the inverse. */
function invert(m: PineMatrix, _: PineArgument[], allowance: Allowance): PineValue {
  const size = m.rows
  if (size !== m.columns) return null
  // `rowsOf` takes no allowance, so the double width is tested before it allocates.
  checkMatrixSize(size, 2 * size)
  const rows = rowsOf(m, 2 * size)
  for (const [index, row] of rows.entries()) row[size + index] = 1
  eliminate(rows, allowance.budgets)
  // A finished column leaves exactly 1 on the diagonal, since the pivot is divided by itself and
  // later steps start further right. An early stop leaves a value below the pivot limit there, so
  // comparing with 1 finds it.
  const isSingular = rows.some((row, index) => row[index] !== 1)
  return isSingular ? null : buildMatrix(allowance, size, size, (row, column) => fromNumber(rows[row]![size + column]!))
}

/** Gauss–Jordan elimination with partial pivoting, in place. Returns the determinant; it stops at a singular matrix. */
function eliminate(rows: Float64Array[], budgets: RunBudgets): number {
  budgets.noteWork(rows.length ** 3)
  let determinant = 1
  for (let column = 0; column < rows.length; column++) {
    let best = column
    for (let row = column + 1; row < rows.length; row++) {
      // The largest value becomes the pivot, which keeps the factors small; on a tie the upper row
      // stays.
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[best]![column]!)) best = row
    }
    const pivot = rows[best]![column]!
    if (Math.abs(pivot) < SINGULAR_PIVOT) return 0
    // Swapping two rows flips the determinant's sign: the rows 0, 1 and 1, 0 swap once and give
    // -1.
    determinant *= best === column ? pivot : -pivot
    const pivotRow = rows[best]!.map((value) => value / pivot)
    rows[best] = rows[column]!
    rows[column] = pivotRow
    for (const row of rows) {
      // The pivot row is left out, as it would subtract itself to zeros. The factor is read before
      // the loop, whose first step overwrites that cell.
      const factor = row === pivotRow ? 0 : row[column]!
      // Starting at `column` is enough because the pivot row holds zeros to the left. Running to
      // the row's full length carries the right half of `invert` along.
      for (let k = column; factor !== 0 && k < row.length; k++) row[k]! -= factor * pivotRow[k]!
    }
  }
  return determinant
}

/** The rows as numbers, filled up with zeros to `width`. */
function rowsOf(m: PineMatrix, width: number): Float64Array[] {
  // Columns beyond the matrix read as 0, which gives `invert` its empty right half.
  return Array.from({ length: m.rows }, (_, row) =>
    new Float64Array(width).map((_, column) => numberAt(m, row, column)),
  )
}

/** Returns the cell's index, or -1 outside the matrix. */
function cellIndex({ rows, columns }: PineMatrix, row: number, column: number): number {
  // The column is tested by itself: in a matrix 3 wide, column 3 of row 0 would otherwise reach
  // the first cell of row 1.
  return row >= 0 && row < rows && column >= 0 && column < columns ? row * columns + column : -1
}

function cellOrZero(m: PineMatrix, row: number, column: number): PineValue {
  return valueOrZero(m.cells[cellIndex(m, row, column)])
}

function numberAt(m: PineMatrix, row: number, column: number): number {
  return pineNum(cellOrZero(m, row, column))
}

/** A stored na stays na; only a missing value is 0. */
function valueOrZero(value: PineArgument): PineValue {
  return value === undefined ? 0 : value
}
