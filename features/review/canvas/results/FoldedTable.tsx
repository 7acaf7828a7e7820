import { useMemo, useState } from 'react'
import { AnswerDataTableView, type AnswerDataTableViewProps } from '#agent/answers/blocks/table/AnswerDataTableView.tsx'
import { Button } from '#app/kit/button/Button.tsx'

/** A longer table scrolls by itself, so nothing of it is folded away. */
const LONGEST_FOLDED = 20
const ROWS_WHILE_FOLDED = 7

interface FoldedTableProps extends Omit<AnswerDataTableViewProps, 'sortable'> {
  /** Says how many rows are hidden. */
  moreLabel: (hidden: number) => string
}

/** A table that begins with its first rows. It can be sorted once all of them show. */
export function FoldedTable({ rows, columns, moreLabel, ...table }: FoldedTableProps) {
  const [isOpen, setOpen] = useState(false)
  const isLong = rows.length > LONGEST_FOLDED
  // The rows of a table that scrolls by itself are all equally high.
  const fitting = useMemo(
    () => (isLong ? columns.map((column) => ({ ...column, wrap: false })) : columns),
    [columns, isLong],
  )
  const isFolded = !isOpen && !isLong && rows.length > ROWS_WHILE_FOLDED
  const shown = useMemo(() => (isFolded ? rows.slice(0, ROWS_WHILE_FOLDED) : rows), [isFolded, rows])
  return (
    <div className="canvas-table">
      <AnswerDataTableView {...table} columns={fitting} rows={shown} sortable={!isFolded} roomy />
      {isFolded && (
        <Button variant="ghost" size="sm" className="canvas-link" onClick={() => setOpen(true)}>
          {moreLabel(rows.length - shown.length)}
        </Button>
      )}
    </div>
  )
}
