/*
 * Turns a block's table data into the columns, formatted cells, default sort and row action that
 * the table view takes. Source columns are first reduced to the shown ones, and all positions
 * handed out count among those. Cells are formatted before the action is built, since its labels
 * read their texts.
 */
import { answerQuoteDecimals, instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { answerTextCell, formatAnswerCell, type AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import type { SurfaceContext } from '#agent/answers/blocks/answerSurfaceView.tsx'
import type { AnswerFormat, AnswerTableData } from '#packages/core/agent/blocks/answerData.ts'
import type { AnswerRowAction, AnswerSort, AnswerTableColumn } from './answerTable.ts'

interface TableNode {
  table: AnswerTableData
  rowAction: 'none' | 'open_instrument'
}

/** "2026-12-25 14:30" */
const DATED_TIME = /^(\d{4}-)\d\d-\d\d \d\d:\d\d$/

type Context = Pick<SurfaceContext, 'lang' | 't' | 'actions' | 'sourceLabel' | 'onlySource'>

/** What the table shows of a block's data. */
export function answerTableProps(
  { table, rowAction }: TableNode,
  context: Context,
): { columns: AnswerTableColumn[]; rows: AnswerCell[][]; defaultSort?: AnswerSort; rowAction?: AnswerRowAction } {
  const { lang, t, actions, sourceLabel, onlySource } = context
  const { columns, rows, instruments, defaultSort } = table
  const instrumentColumn = columns.findIndex(({ kind }) => kind === 'instrument')
  const nameColumn = columns.findIndex(({ kind }) => kind === 'text')
  const isMerged = Boolean(actions.mergeInstrumentColumn) && instrumentColumn >= 0
  // With a name column the instrument column disappears and its symbol goes under the name.
  // Without one it stays and shows the symbol itself.
  const mergesIntoName = isMerged && nameColumn >= 0
  const shown = columns.map((_, index) => index).filter((index) => !mergesIntoName || index !== instrumentColumn)
  // Turns a source position into a shown one, or -1 for a hidden or absent column. With
  // instrument, name and price merged, `shown` is [1, 2], so the name is at 0.
  const placeOf = (column: number) => shown.indexOf(column)

  /** Times of one year leave it out, as an axis does. Two columns of them would else be cut to the same "2026-12…". */
  const years = new Set(rows.flat().flatMap((value) => DATED_TIME.exec(String(value))?.[1] ?? []))
  // If "2026-" is the only year, "2026-12-25 14:30" becomes "12-25 14:30". Dates without a time
  // stay whole.
  const shownTime = (text: string) =>
    years.size === 1 && DATED_TIME.test(text) ? text.slice([...years][0]!.length) : text

  function symbolOf(row: number): string | undefined {
    const named = rows[row]![instrumentColumn]
    // The row's own instrument wins. The cell's text stands in only where the row has none.
    const instrumentId = instruments[row] ?? (typeof named === 'string' ? named : undefined)
    return instrumentId && (actions.symbolOf?.(instrumentId) ?? instrumentCodeOf(instrumentId))
  }

  /** A price has the decimals of its row's instrument. */
  function formatIn(row: number, value: number, format: AnswerFormat = { style: 'plain' }): AnswerFormat {
    const instrumentId = instruments[row]
    // Digits that the format already sets are kept, and a row without an instrument has nothing to
    // derive them from.
    if (format.style !== 'price' || format.digits !== undefined || !instrumentId) return format
    return { ...format, digits: answerQuoteDecimals(value, instrumentId) }
  }

  function cellOf(row: number, index: number): AnswerCell {
    const { format, evidenceId, kind } = columns[index]!
    const value = rows[row]![index]!
    if (isMerged && !mergesIntoName && index === instrumentColumn) {
      return answerTextCell(symbolOf(row) ?? (value === null ? null : String(value)))
    }
    const cell =
      typeof value === 'number'
        ? formatAnswerCell(value, formatIn(row, value, format), lang)
        : answerTextCell(kind === 'date' && value !== null ? shownTime(value) : value)
    // Only numbers carry a source. A column that names its evidence doesn't fall back to
    // `onlySource`, even when no label is found for it.
    if (typeof value === 'number') cell.provenance = evidenceId ? sourceLabel(evidenceId) : onlySource
    if (mergesIntoName && index === nameColumn) cell.sub = symbolOf(row)
    return cell
  }

  const cells = rows.map((_, row) => shown.map((index) => cellOf(row, index)))
  // Stays -1 if the sort's column is unknown or merged away, and the default sort is then left
  // out.
  const sorted = defaultSort ? placeOf(columns.findIndex(({ key }) => key === defaultSort.column)) : -1
  // The action sits on the name, else on the instrument, else on the first column.
  const actionColumn = Math.max(0, placeOf(nameColumn >= 0 ? nameColumn : instrumentColumn))
  const textOf = (row: number) => cells[row]![actionColumn]!.text
  const { openInstrument, openLabel, instrumentDisabledReason, isSelected } = actions
  return {
    columns: shown.map((index) => {
      const { key, label, kind, unit } = columns[index]!
      const hint = unit ? t('chartAgent.answerBlocks.table.columnWithUnit', { label, unit }) : undefined
      // The instrument column gives way only beside a name that can stand for it.
      return { key, label, numeric: kind === 'number', hint, givesWay: index === instrumentColumn && nameColumn >= 0 }
    }),
    rows: cells,
    ...(defaultSort && sorted >= 0 && { defaultSort: { column: sorted, desc: defaultSort.desc } }),
    ...(rowAction === 'open_instrument' &&
      openInstrument && {
        rowAction: {
          column: actionColumn,
          // `disabledReason` and `onOpen` take the instrument as present, so this must be asked
          // first, as the cell does.
          available: (row) => instruments[row] !== null,
          label: (row) =>
            openLabel?.(textOf(row)) ?? t('chartAgent.answerBlocks.instrument.open', { name: textOf(row) }),
          disabledReason: (row) => instrumentDisabledReason?.(instruments[row]!),
          onOpen: (row) => openInstrument(instruments[row]!, textOf(row)),
          selected: isSelected && ((row) => instruments[row] !== null && isSelected(instruments[row]!)),
          symbol: actions.symbolOf && ((row) => instruments[row]! && actions.symbolOf?.(instruments[row]!)),
        },
      }),
  }
}
