export type CsvCell = string | number | null | undefined

/** Without it, spreadsheets read the file in the system's own encoding. */
const BYTE_ORDER_MARK = '\uFEFF'
/** Some spreadsheets also take full-width signs for a formula, or skip white space before one. */
const STARTS_FORMULA = /^[=+\-@＝＋－＠\t\r\n]/
const NUMBER = /^[+-]?\d+(?:\.\d+)?%?$/

/**
 * The text of a CSV file. A spreadsheet would run text that begins like a formula, and much of what we export was written
 * by others, so such text gets a leading apostrophe. Numbers keep their sign.
 */
export function toCsv(rows: readonly (readonly CsvCell[])[]): string {
  return BYTE_ORDER_MARK + rows.map((row) => row.map(fieldOf).join(',')).join('\n')
}

function fieldOf(cell: CsvCell): string {
  const text =
    typeof cell === 'string' && STARTS_FORMULA.test(cell) && !NUMBER.test(cell) ? `'${cell}` : `${cell ?? ''}`
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
