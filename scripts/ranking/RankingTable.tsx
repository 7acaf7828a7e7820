// The table of every ranking of backtests: the scans' and the optimiser's. It shows the rows in the order given, and
// keeps only the visible ones in the page, so it carries thousands. Sorting is the caller's job.
import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useId, useRef, useState, type CSSProperties, type KeyboardEvent, type ReactNode } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import './RankingTable.css'

const ROW_HEIGHT_PX = 28
const OVERSCAN_ROWS = 8
/** Room for a place of four digits. */
const PLACE_WIDTH_PX = 32
const NAME_MIN_WIDTH_PX = 128
const SHORT_NAME_WIDTH_PX = 104

export interface RankingColumn<Row> {
  id: string
  title: string
  /** Makes it a column of figures, which are right-aligned. A column without a width holds names and takes the rest. */
  widthPx?: number
  /** For names such as an instrument's: the column stays narrow, and leaves the room to the other names. */
  isShortName?: boolean
  cell: (row: Row) => ReactNode
  /** The sign of this number gives the cell its price colour. */
  signOf?: (row: Row) => number
  isSortable?: boolean
  /** Names the sort button for screen readers, in place of the title. */
  sortLabel?: string
}

interface RankingTableProps<Row> {
  label: string
  columns: readonly RankingColumn<Row>[]
  rows: readonly Row[]
  /** A row without a place, such as one that failed, is muted. By default a row's place is its position. */
  isUnranked?: (row: Row) => boolean
  isSelected?: (row: Row) => boolean
  sort?: { columnId: string; ascending?: boolean }
  onSort?: (columnId: string) => void
  /** Called for a click on a row, and for Enter. */
  onOpen?: (row: Row) => void
  /** The table is as high as its rows. Limit that with a `max-height`, or in a flex column, and it scrolls. */
  className?: string
}

export function RankingTable<Row>(props: RankingTableProps<Row>) {
  const { label, columns, rows, isUnranked, isSelected, onOpen, className } = props
  const id = useId()
  const scrollRef = useRef<HTMLDivElement>(null)
  const [cursor, setCursor] = useState(0)
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => ROW_HEIGHT_PX,
    overscan: OVERSCAN_ROWS,
    // The head takes one row's height at the top, and stays there.
    scrollMargin: ROW_HEIGHT_PX,
    scrollPaddingStart: ROW_HEIGHT_PX,
  })

  function handleKeyDown(event: KeyboardEvent): void {
    if (!onOpen || event.target !== event.currentTarget) return
    const next = nextNavIndex(cursor, rows.length, event.key)
    if (typeof next === 'number') {
      setCursor(next)
      list.scrollToIndex(next)
    } else if (event.key === 'Enter' && cursor < rows.length) onOpen(rows[cursor]!)
    else return
    event.preventDefault()
  }

  return (
    <div
      ref={scrollRef}
      role={onOpen ? 'grid' : 'table'}
      aria-label={label}
      aria-rowcount={rows.length + 1}
      aria-activedescendant={onOpen && cursor < rows.length ? `${id}-${cursor}` : undefined}
      tabIndex={0}
      className={classNames('ranking-table', className)}
      style={layoutOf(columns)}
      onKeyDown={handleKeyDown}
    >
      <Head {...props} />
      <div role="rowgroup" className="ranking-table__body" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index }) => {
          const row = rows[index]!
          const hasPlace = !isUnranked?.(row)
          return (
            <div
              key={index}
              id={`${id}-${index}`}
              role="row"
              aria-rowindex={index + 2}
              aria-selected={isSelected?.(row)}
              data-cursor={(onOpen && index === cursor) || undefined}
              className={classNames('ranking-table__row', !hasPlace && 'ranking-table__row--unranked')}
              style={{ top: index * ROW_HEIGHT_PX }}
              onClick={() => {
                setCursor(index)
                onOpen?.(row)
              }}
            >
              <span role="cell" className="ranking-table__figure ranking-table__place">
                {hasPlace ? index + 1 : '--'}
              </span>
              {columns.map((column) => (
                <span
                  key={column.id}
                  role="cell"
                  className={cellClassOf(column)}
                  data-sign={hasPlace && column.signOf ? Math.sign(column.signOf(row)) : undefined}
                >
                  {column.cell(row)}
                </span>
              ))}
            </div>
          )
        })}
      </div>
    </div>
  )
}

function Head<Row>({ columns, sort, onSort }: RankingTableProps<Row>) {
  const order = sort?.ascending ? 'ascending' : 'descending'
  return (
    <div role="row" aria-rowindex={1} className="ranking-table__head">
      <span role="columnheader" className="ranking-table__figure">
        #
      </span>
      {columns.map((column) => {
        const isSorted = column.id === sort?.columnId
        return (
          <span
            key={column.id}
            role="columnheader"
            aria-sort={isSorted ? order : undefined}
            className={cellClassOf(column)}
          >
            {column.isSortable ? (
              <button
                type="button"
                className="ranking-table__sort"
                aria-label={column.sortLabel}
                onClick={() => onSort?.(column.id)}
              >
                {isSorted && <Icon icon={sort.ascending ? ArrowUp : ArrowDown} size="sm" />}
                {column.title}
              </button>
            ) : (
              column.title
            )}
          </span>
        )
      })}
    </div>
  )
}

function cellClassOf({ widthPx }: { widthPx?: number }): string {
  return widthPx ? 'ranking-table__figure' : 'ranking-table__name'
}

function layoutOf<Row>(columns: readonly RankingColumn<Row>[]): CSSProperties {
  const widthsPx = columns.map(({ widthPx, isShortName }) => (isShortName ? SHORT_NAME_WIDTH_PX : widthPx))
  const tracks = widthsPx.map((widthPx) => (widthPx ? `${widthPx}px` : `minmax(${NAME_MIN_WIDTH_PX}px, 1fr)`))
  const leastWidthPx = widthsPx.reduce<number>((sum, widthPx) => sum + (widthPx ?? NAME_MIN_WIDTH_PX), PLACE_WIDTH_PX)
  return {
    '--tracks': `${PLACE_WIDTH_PX}px ${tracks.join(' ')}`,
    '--least-width': `${leastWidthPx}px`,
    '--row-height': `${ROW_HEIGHT_PX}px`,
  } as CSSProperties
}
