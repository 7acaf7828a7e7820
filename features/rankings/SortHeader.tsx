import type { ReactNode } from 'react'

export type SortDirection = 'asc' | 'desc'

interface SortHeaderProps {
  label: ReactNode
  /** Absent while the list is in another order. */
  direction?: SortDirection | undefined
  title?: string
  onSort: () => void
}

const ARROWS = { asc: '↑', desc: '↓' }
const ARIA_SORTS = { asc: 'ascending', desc: 'descending' } as const

/** The head of a column that orders its list. Its arrow takes no room, so that no head moves. */
export function SortHeader({ label, direction, title, onSort }: SortHeaderProps) {
  return (
    <span role="columnheader" aria-sort={direction ? ARIA_SORTS[direction] : 'none'}>
      <button type="button" className="sort-header" title={title} onClick={onSort}>
        {label}
        <i aria-hidden>{direction && ARROWS[direction]}</i>
      </button>
    </span>
  )
}
