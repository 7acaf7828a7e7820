import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { withPlainMinus } from '#packages/core/numbers/decimals.ts'

const TABLE = 'table, [role="table"]'
const ROW = 'tr, [role="row"]'
const CELL = 'td, th, [role="cell"], [role="columnheader"]'
const HEAD = 'thead tr, :has(> [role="columnheader"])'
/** Said to screen readers alone. */
const UNSEEN = '.visually-hidden'

/**
 * Puts the rows of a table on the clipboard as spreadsheets take them, with tabs between the cells. The browser's own copy
 * would lack the instruments' names, since these are buttons, and a spreadsheet takes its "−0.61%" for a word.
 */
export function copyTablesWithTabs(): Release {
  return listen(document, 'copy', (event: ClipboardEvent) => {
    // A field has a selection of its own, beside which some browsers keep that of the page.
    if (event.target instanceof Element && event.target.matches('input, textarea')) return
    const selection = document.getSelection()
    const rows = selection && !selection.isCollapsed ? selectedRows(selection.getRangeAt(0)) : []
    if (rows.length === 0) return
    event.clipboardData?.setData('text/plain', withPlainMinus(writeRows(rows)))
    event.preventDefault()
  })
}

/**
 * Whole rows, because a selection can't begin on the button with the name. Neither can it take in the heads, by which a table
 * is sorted, so these come with all rows. There are none where the selection holds less or more than a table.
 */
function selectedRows(range: Range): Element[] {
  const { commonAncestorContainer: common } = range
  const root = common instanceof Element ? common : common.parentElement
  const around = root?.closest(TABLE)
  const tables = around ? [around] : [...(root?.querySelectorAll(TABLE) ?? [])]
  const whole = range.toString().trim()
  const table = tables.find((one) => whole !== '' && textWithin(range, one) === whole)
  const cells = [...(table?.querySelectorAll(CELL) ?? [])].filter((cell) => textWithin(range, cell) !== '')
  if (cells.length < 2) return []
  const selected = new Set(cells.map((cell) => cell.closest(ROW)))
  const rows = [...table!.querySelectorAll(ROW)]
  const isWhole = rows.every((row) => selected.has(row) || row.matches(HEAD))
  return isWhole ? rows : rows.filter((row) => selected.has(row))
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
  const unseen = new Set([...cell.querySelectorAll<HTMLElement>(UNSEEN)].map(({ innerText }) => innerText.trim()))
  const lines = cell.innerText.split(/[\n\t]+/).flatMap((line) => line.trim() || [])
  const seen = lines.filter((line) => !unseen.has(line))
  const span = cell instanceof HTMLTableCellElement ? cell.colSpan : 1
  return span > 1 ? [[seen.join(' ')], ...Array.from({ length: span - 1 }, () => [])] : [seen]
}
