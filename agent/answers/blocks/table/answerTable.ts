import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'

export interface AnswerTableColumn {
  /** Unique within the table. */
  key: string
  label: string
  /** Its cells align and sort as numbers. */
  numeric?: boolean
  /** A longer text for the head's tooltip. */
  hint?: string | undefined
  /** Where room is short, the others come first: the code beside a name that is shown already. */
  givesWay?: boolean
  /** Long texts take several lines. Only a table of few rows may have such a column. */
  wrap?: boolean
}

/** Cells in the order of the columns. A row is known by its position in the list, whatever order is shown. */
export type AnswerTableRow = readonly (AnswerCell | undefined)[]

export interface AnswerSort {
  /** The position among the columns. */
  column: number
  desc: boolean
}

/** What a row offers, on the cell of one column. */
export interface AnswerRowAction {
  column: number
  available: (row: number) => boolean
  label: (row: number) => string
  onOpen: (row: number) => void
  disabledReason?: ((row: number) => string | undefined) | undefined
  selected?: ((row: number) => boolean) | undefined
  symbol?: ((row: number) => string | undefined) | undefined
}

/** The positions of the rows in the order in which they are shown. Rows without a value come last in both directions. */
export function sortAnswerRows(
  rows: readonly AnswerTableRow[],
  columns: readonly AnswerTableColumn[],
  sort: AnswerSort | null,
  collationLocale: string,
): number[] {
  const order = rows.map((_, row) => row)
  if (!sort) return order
  const { column, desc } = sort
  const isNumeric = columns[column]?.numeric ?? false
  const collator = new Intl.Collator(collationLocale || 'zh-CN', { numeric: true, sensitivity: 'base' })
  const valueOf = (row: number) => rows[row]?.[column]?.sortValue ?? null
  return order.sort((one, other) => {
    const [first, second] = [valueOf(one), valueOf(other)]
    if (first === null || second === null) return Number(first === null) - Number(second === null)
    const ascending =
      isNumeric && typeof first === 'number' && typeof second === 'number'
        ? first - second
        : collator.compare(String(first), String(second))
    return desc ? -ascending : ascending
  })
}

/** A column sorts by its largest numbers or its first texts, then the other way round, then not at all. */
export function nextAnswerSort(
  sort: AnswerSort | null,
  column: number,
  isNumeric: boolean,
  defaultSort: AnswerSort | undefined,
): AnswerSort | null {
  if (sort?.column !== column) {
    const arrivedAs = defaultSort?.column === column && !sort ? defaultSort.desc : !isNumeric
    return { column, desc: !arrivedAs }
  }
  return sort.desc === isNumeric ? { column, desc: !isNumeric } : null
}
