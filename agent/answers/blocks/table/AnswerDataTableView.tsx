/*
 * Shows rows of answer cells as an accessible table that can sort, drop columns for lack of room,
 * and scroll through long data. `Table` derives an order of row indices, the column layouts and
 * the row height, and hands them to plain rows or to `ScrollingRows`. Rows and columns are
 * addressed by their original positions throughout, so sorting and dropping columns never touch
 * the cells themselves. A short table puts all its rows in the page; a long one places a window of
 * them by pixel offset, which needs rows of one known height.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { memo, useCallback, useMemo, useRef, useState, type CSSProperties } from 'react'
import { EMPTY_VALUE, type AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { AnswerTableCell } from './AnswerTableCell.tsx'
import {
  nextAnswerSort,
  sortAnswerRows,
  type AnswerRowAction,
  type AnswerSort,
  type AnswerTableColumn,
  type AnswerTableRow,
} from './answerTable.ts'
import { ProvenanceTooltipLayer } from './ProvenanceTooltipLayer.tsx'
import {
  CELL_GAP,
  countFitting,
  fractionOf,
  layoutColumns,
  measureCellText,
  tracksOf,
  type ColumnLayout,
} from './tableLayout.ts'
import './AnswerDataTableView.css'

/** A longer table scrolls by itself, and keeps only the rows in sight in the page. */
const MOST_PLAIN_ROWS = 20
/**
 * Rows kept beyond either edge of the visible part, so that a short scroll meets rows that are
 * already there.
 */
const OVERSCAN_ROWS = 4
/** How many rows a scrolling table shows, unless its host sets `--ks-ab-table-max-height`. */
const ROWS_IN_SIGHT = 10
const HEAD_HEIGHT_PX = 24
/** `sub` is for rows with a second line. */
const ROW_HEIGHT_PX = { plain: 24, roomy: 28, sub: 40, touch: 44 }
/**
 * Used both for laying out the columns and for finding cut texts, so the two measure alike.
 */
const FONT_SIZE_PX = 13

export interface AnswerDataTableViewProps {
  columns: readonly AnswerTableColumn[]
  rows: readonly AnswerTableRow[]
  /** Its accessible name. */
  label: string
  sortable?: boolean
  /** For a table that lacks some of its rows. It is called before the first sort, which waits until all of them are there. */
  readAll?: (() => void) | undefined
  /** The order in which the rows have come. The head shows it, and nothing is sorted for it. */
  defaultSort?: AnswerSort | undefined
  rowAction?: AnswerRowAction | undefined
  /** For a table that has a window of its own. */
  roomy?: boolean
  /** Shows only the columns that have room, for a table that can be enlarged. */
  isExcerpt?: boolean
}

interface PlacedColumn extends AnswerTableColumn {
  /**
   * The index in the `columns` prop, and so in the cells of each row. It stays the same when
   * columns are reordered or left out.
   */
  position: number
  layout: ColumnLayout
}

export function AnswerDataTableView(props: AnswerDataTableViewProps) {
  const { t } = useI18n()
  // The tooltip layer is added only if at least one cell has provenance. Cells may be missing,
  // hence the optional access.
  const hasProvenance = useMemo(() => props.rows.some((cells) => cells.some((cell) => cell?.provenance)), [props.rows])
  const table = <Table {...props} />
  if (!hasProvenance) return table
  return <ProvenanceTooltipLayer label={t('chartAgent.answerBlocks.table.provenance')}>{table}</ProvenanceTooltipLayer>
}

function Table(props: AnswerDataTableViewProps) {
  const { rows, label, sortable = false, readAll, defaultSort, rowAction, roomy = false, isExcerpt } = props
  const { locale } = useI18n()
  // On a phone, the tall rows are for tables whose rows can be acted on.
  const isTouch = usePhoneLayout() && rowAction !== undefined
  const [chosenSort, setSort] = useState<AnswerSort | null>(null)
  // While `readAll` is given, the choice waits in the state and the rows keep their order. Once
  // the host drops `readAll`, the choice takes effect without another click.
  const sort = readAll ? null : chosenSort
  // A list of indices into `rows`, not of rows. An index also serves as React key and as argument
  // for `rowAction`, so it means the same row in any order.
  const order = useMemo(
    () => sortAnswerRows(rows, props.columns, sort, LOCALE_LANGUAGE_TAGS[locale]),
    [rows, props.columns, sort, locale],
  )

  const isVirtual = rows.length > MOST_PLAIN_ROWS
  // Rows outside the page are placed by arithmetic from a fixed head height, so a long table
  // doesn't break its heads over lines.
  const breaksHeads = !isVirtual && !roomy
  const layouts = useMemo(
    () => layoutColumns(props.columns, rows, canvasFont(FONT_SIZE_PX), { breaksHeads }),
    [props.columns, rows, breaksHeads],
  )
  const allColumns = useMemo(
    () => props.columns.map((column, position) => ({ ...column, position, layout: layouts[position]! })),
    [props.columns, layouts],
  )
  // State rather than a ref: setting it renders again, and `useBoxFact` then gets the element to
  // measure.
  const [table, setTable] = useState<HTMLElement | null>(null)
  const sortedFirst = defaultSort?.column
  const byWeight = useMemo(() => {
    // The name, and what the rows are sorted by, come before the others.
    const weightOf = ({ position, givesWay }: PlacedColumn) =>
      position === 0 ? 0 : position === sortedFirst ? 1 : givesWay ? 3 : 2
    // `toSorted` is stable, so columns of equal weight keep their order. With five columns, the
    // rows sorted by column 2 and column 1 giving way, the result is 0, 2, 3, 4, 1.
    return allColumns.toSorted((a, b) => weightOf(a) - weightOf(b))
  }, [allColumns, sortedFirst])
  // A width of 0 says nothing about the room, so all columns count until there is a real one.
  const columnCount = useBoxFact(table, ({ width }) =>
    isExcerpt && width > 0 ? countFitting(byWeight, width) : allColumns.length,
  )
  // The weights decide which columns stay. Those that do return to their original order.
  const columns = useMemo(
    () => byWeight.slice(0, columnCount).toSorted((a, b) => a.position - b.position),
    [byWeight, columnCount],
  )

  const hasSubLines = useMemo(() => rows.some((cells) => cells.some((cell) => cell?.sub)), [rows])
  // The first case that applies wins: touch over a second line, and that over roomy. The same
  // number goes to the style sheet and to the arithmetic of `ScrollingRows`, which must agree.
  const rowHeight = ROW_HEIGHT_PX[isTouch ? 'touch' : hasSubLines ? 'sub' : roomy ? 'roomy' : 'plain']
  const shownSort = sort ?? defaultSort
  const style = { ...tracksOf(columns, roomy), '--row-height': `${rowHeight}px` } as CSSProperties
  const head = (
    <div role="row" aria-rowindex={isVirtual ? 1 : undefined} className="answer-table__head">
      {columns.map((column) => (
        <HeadCell
          key={column.key}
          column={column}
          sorted={shownSort?.column === column.position ? (shownSort.desc ? 'descending' : 'ascending') : 'none'}
          announcesSort={sortable || isVirtual || sort !== null}
          onSort={
            sortable && column.label
              ? () => {
                  // The default sort is passed along because the head already shows it before the
                  // user has chosen. `readAll` follows, so the choice is stored by the time the
                  // missing rows arrive.
                  setSort(nextAnswerSort(sort, column.position, column.numeric ?? false, defaultSort))
                  readAll?.()
                }
              : undefined
          }
        />
      ))}
    </div>
  )
  const body = { order, rows, columns, rowAction }
  // Part of the rows is absent from the page, so the full count is stated for assistive
  // technology, with one more for the head.
  if (isVirtual) {
    return (
      <div
        ref={setTable}
        role="table"
        aria-label={label}
        aria-rowcount={rows.length + 1}
        className="answer-table"
        style={style}
      >
        <ScrollingRows {...body} rowHeight={rowHeight} head={head} />
      </div>
    )
  }
  return (
    <div ref={setTable} className="answer-table" style={style}>
      <div ref={letKeysScroll} role="table" aria-label={label} className="answer-table__scroller">
        {head}
        {order.map((row) => (
          <Row key={row} {...body} row={row} cells={rows[row]!} />
        ))}
      </div>
    </div>
  )
}

interface HeadCellProps {
  column: AnswerTableColumn
  sorted: 'ascending' | 'descending' | 'none'
  announcesSort: boolean
  onSort: (() => void) | undefined
}

function HeadCell({ column: { label, numeric, hint }, sorted, announcesSort, onSort }: HeadCellProps) {
  const { t } = useI18n()
  const sign = sorted !== 'none' && <Icon icon={sorted === 'ascending' ? ArrowUp : ArrowDown} size="sm" aria-hidden />
  return (
    <span
      role="columnheader"
      aria-sort={announcesSort ? sorted : undefined}
      className="answer-table__cell"
      data-numeric={numeric}
    >
      {onSort ? (
        <Tooltip content={hint ?? t('chartAgent.answerBlocks.table.sortBy', { column: label })}>
          <Button variant="ghost" size="xs" className="answer-table__sort" onClick={onSort}>
            {sign}
            {label}
          </Button>
        </Tooltip>
      ) : (
        <Tooltip content={hint}>
          <span>
            {sign}
            {label}
          </span>
        </Tooltip>
      )}
    </span>
  )
}

interface RowsProps {
  order: readonly number[]
  rows: readonly AnswerTableRow[]
  columns: readonly PlacedColumn[]
  rowAction: AnswerRowAction | undefined
}

function ScrollingRows({ rowHeight, head, ...body }: RowsProps & { rowHeight: number; head: React.ReactNode }) {
  const { order, rows } = body
  // With plain rows 24 + 10 * 24 = 264 px. It is the fallback for the maximum height, and the
  // assumed height until a real one is measured.
  const defaultHeight = HEAD_HEIGHT_PX + ROWS_IN_SIGHT * rowHeight
  const scrollerRef = useRef<HTMLDivElement>(null)
  const [sight, setSight] = useState({ top: 0, height: defaultHeight })
  const measure = useCallback(() => {
    const { scrollTop: top, clientHeight } = scrollerRef.current!
    // A scroller without layout reports 0, which would leave hardly any rows in the window.
    const height = clientHeight || defaultHeight
    // Returning the same object lets React skip the render when neither number has changed.
    setSight((shown) => (shown.top === top && shown.height === height ? shown : { top, height }))
  }, [defaultHeight])
  const followHeight = useCallback(
    (scroller: HTMLDivElement) => {
      // The height can change without a scroll, which `onScroll` wouldn't notice. The returned
      // function is the cleanup of the ref.
      const observer = new ResizeObserver(measure)
      observer.observe(scroller)
      return () => observer.disconnect()
    },
    [measure],
  )
  const keysRef = useMergedRef(letKeysScroll, scrollerRef)
  // With rows of 24 px, scrolled to 480 in a height of 264, the visible rows run from 20 up to 31,
  // and the window from 16 up to 35. The end is exclusive and may pass the last row, as `slice`
  // stops there.
  const first = Math.max(0, Math.floor(sight.top / rowHeight) - OVERSCAN_ROWS)
  const end = Math.ceil((sight.top + sight.height) / rowHeight) + OVERSCAN_ROWS
  return (
    <div
      ref={useMergedRef(followHeight, keysRef)}
      role="rowgroup"
      className="answer-table__scroller answer-table__scroller--long"
      style={{ maxHeight: `var(--ks-ab-table-max-height, ${defaultHeight}px)` }}
      onScroll={measure}
    >
      {head}
      <div role="presentation" className="answer-table__all" style={{ height: order.length * rowHeight }}>
        {order.slice(first, end).map((row, offset) => (
          <Row
            key={row}
            {...body}
            row={row}
            cells={rows[row]!}
            position={first + offset}
            topPx={(first + offset) * rowHeight}
          />
        ))}
      </div>
    </div>
  )
}

interface RowProps extends Omit<RowsProps, 'order' | 'rows'> {
  row: number
  cells: AnswerTableRow
  /** Its place among all rows, where not all of them are in the page. */
  position?: number
  topPx?: number
}

/**
 * Scrolling renders the window again, and `memo` spares the rows that stay in it. This works as
 * long as `cells`, `columns` and `rowAction` keep their identity.
 */
const Row = memo(function Row({ row, cells, columns, rowAction, position, topPx }: RowProps) {
  return (
    <div
      role="row"
      aria-rowindex={position === undefined ? undefined : position + 2}
      className="answer-table__row"
      data-selected={rowAction?.selected?.(row) || undefined}
      data-symbol={rowAction?.symbol?.(row)}
      style={topPx === undefined ? undefined : { top: topPx }}
    >
      {columns.map((column) => (
        <Cell
          key={column.key}
          {...{ row, column, rowAction }}
          cell={cells[column.position]}
          isVirtual={position !== undefined}
        />
      ))}
    </div>
  )
})

interface CellProps {
  cell: AnswerCell | undefined
  row: number
  column: PlacedColumn
  rowAction: AnswerRowAction | undefined
  isVirtual: boolean
}

function Cell({ cell, row, column, rowAction, isVirtual }: CellProps) {
  const { numeric, wrap, position, layout } = column
  const text = cell?.text ?? ''
  // What the cell's fraction lacks in length against the column's: three characters there and two
  // here leave the last one. It goes into `data-fill`, apart from the cell's text. An empty value
  // gets none.
  const missing = numeric && text !== EMPTY_VALUE ? layout.fraction.slice(fractionOf(text).length) : ''
  const element = (
    <span
      role="cell"
      className="answer-table__cell"
      data-numeric={numeric}
      data-wrap={wrap}
      data-tone={cell?.tone}
      data-fill={missing || undefined}
    >
      <AnswerTableCell cell={cell} row={row} column={position} numeric={numeric ?? false} rowAction={rowAction} />
    </span>
  )
  // Measuring comes last, so it runs only for cells that pass the cheaper tests. Cells with
  // provenance are left out, as they belong to the tooltip layer around the table.
  const isCut =
    isVirtual &&
    !numeric &&
    !cell?.provenance &&
    measureCellText(text, canvasFont(FONT_SIZE_PX)) > layout.widthPx - CELL_GAP
  return isCut ? <Tooltip content={text}>{element}</Tooltip> : element
}
