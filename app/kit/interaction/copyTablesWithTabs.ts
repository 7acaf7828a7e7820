import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { withPlainMinus } from '#packages/core/numbers/decimals.ts'

const TABLE = 'table, [role="table"]'
const ROW = 'tr, [role="row"]'
const CELL = 'td, th, [role="cell"], [role="columnheader"]'
const HEAD = 'thead tr, :has(> [role="columnheader"])'
/** What is said to screen readers alone, and buttons in a row that don't belong to its data. */
const NO_DATA = '.sr-only, [data-uncopied]'

/**
 * Puts selected rows of tables on the clipboard as spreadsheets take them, with tabs between the cells, and the text around
 * them as it is. The browser's own copy would lack the instruments' names, since these are buttons, and a spreadsheet takes its
 * "−0.61%" for a word. Without two cells of one table in it, a selection is left to the browser.
 */
export function copyTablesWithTabs(): Release {
  return listen(document, 'copy', (event: ClipboardEvent) => {
    // A field has a selection of its own, beside which some browsers keep that of the page.
    if (event.target instanceof Element && event.target.matches('input, textarea')) return
    const selection = document.getSelection()
    if (!selection || selection.isCollapsed) return
    const range = wholeRangeOf(selection)
    const tables = selectedTables(range)
    if (tables.length === 0) return
    event.clipboardData?.setData('text/plain', withPlainMinus(writeSelection(selection, range, tables)))
    event.preventDefault()
  })
}

/** Firefox leaves out each button of a table, and so selects many ranges. */
function wholeRangeOf(selection: Selection): Range {
  const range = selection.getRangeAt(0).cloneRange()
  const { endContainer, endOffset } = selection.getRangeAt(selection.rangeCount - 1)
  range.setEnd(endContainer, endOffset)
  return range
}

interface SelectedTable {
  table: Element
  rows: Element[]
}

function selectedTables(range: Range): SelectedTable[] {
  const { commonAncestorContainer: common } = range
  const root = common instanceof Element ? common : common.parentElement
  const around = root?.closest(TABLE)
  const tables = around ? [around] : [...(root?.querySelectorAll(TABLE) ?? [])]
  return tables.flatMap((table) => {
    const rows = table.checkVisibility() ? selectedRows(range, table) : []
    return rows.length > 0 ? { table, rows } : []
  })
}

/**
 * Whole rows, because a selection can't begin on the button with the name. Neither can it take in the heads, by which a table
 * is sorted, so these come with all rows.
 */
function selectedRows(range: Range, table: Element): Element[] {
  const cells = [...table.querySelectorAll(CELL)].filter((cell) => textWithin(range, cell) !== '')
  if (cells.length < 2) return []
  const selected = new Set(cells.map((cell) => cell.closest(ROW)))
  const rows = [...table.querySelectorAll(ROW)]
  const isWhole = rows.every((row) => selected.has(row) || row.matches(HEAD))
  return isWhole ? rows : rows.filter((row) => selected.has(row))
}

/** Only a selection tells its text as it is shown, with the breaks of its lines. So each part is selected for a moment. */
function writeSelection(selection: Selection, range: Range, tables: readonly SelectedTable[]): string {
  const { anchorNode, anchorOffset, focusNode, focusOffset, rangeCount } = selection
  const rest = range.cloneRange()
  const textOf = (part: Range) => {
    selection.removeAllRanges()
    selection.addRange(part)
    return selection.toString().trim()
  }
  const parts = tables.flatMap(({ table, rows }) => {
    const before = rest.cloneRange()
    before.setEndBefore(table)
    rest.setStartAfter(table)
    return [textOf(before), writeRows(rows)]
  })
  parts.push(textOf(rest))
  if (rangeCount === 1) selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
  else selection.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset)
  return parts.filter(Boolean).join('\n\n')
}

function textWithin(range: Range, element: Element): string {
  const part = document.createRange()
  part.selectNodeContents(element)
  if (range.compareBoundaryPoints(Range.START_TO_START, part) > 0)
    part.setStart(range.startContainer, range.startOffset)
  if (range.compareBoundaryPoints(Range.END_TO_END, part) < 0) part.setEnd(range.endContainer, range.endOffset)
  return part.toString().trim()
}

/** A cell with two lines, such as a profit above its percentage, takes two columns: a spreadsheet can add up neither in one. */
function writeRows(rows: readonly Element[]): string {
  const cells = rows.map((row) => [...row.querySelectorAll<HTMLElement>(CELL)].flatMap(linesOf))
  const columnCount = Math.max(...cells.map((row) => row.length))
  const lineCounts = Array.from({ length: columnCount }, (_, column) =>
    Math.max(...cells.map((row) => row[column]?.length ?? 0)),
  )
  return cells
    .map((row) =>
      lineCounts
        .flatMap((count, column) => Array.from({ length: count }, (_, line) => row[column]?.[line] ?? ''))
        .join('\t'),
    )
    .join('\n')
}

/** The lines of each column that the cell takes. */
function linesOf(cell: HTMLElement): string[][] {
  const noData = [...cell.querySelectorAll<HTMLElement>(NO_DATA)]
  // The text of an element lacks what is hidden in it. Nothing is painted before it shows again.
  for (const { style } of noData) style.visibility = 'hidden'
  const lines = cell.innerText.split(/[\n\t]+/).flatMap((line) => line.trim() || [])
  for (const { style } of noData) style.visibility = ''
  const span = cell instanceof HTMLTableCellElement ? cell.colSpan : 1
  return span > 1 ? [[lines.join(' ')], ...Array.from({ length: span - 1 }, () => [])] : [lines]
}
