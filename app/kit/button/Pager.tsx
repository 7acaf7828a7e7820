import { ChevronLeft, ChevronRight } from 'lucide-react'
import { classNames } from '#app/kit/classNames.ts'
import type { ControlSize } from './ControlSize.ts'
import { Icon } from './Icon.tsx'
import { IconButton } from './IconButton.tsx'
import './Pager.css'

interface PagerProps {
  /** Counts from 1. */
  page: number
  /** The page that is on its way, while the rows of another still show. The buttons count from it. */
  askedPage?: number
  pageCount: number
  previousLabel: string
  nextLabel: string
  size?: ControlSize
  className?: string
  onPage: (page: number) => void
}

/** Turns the pages of a list. There is nothing to turn while one page holds all of it. */
export function Pager(props: PagerProps) {
  const { page, askedPage = page, pageCount, previousLabel, nextLabel, size = 'sm', className, onPage } = props
  if (pageCount <= 1) return null
  return (
    <div className={classNames('ks-pager', className)}>
      <IconButton
        size={size}
        icon={<Icon icon={ChevronLeft} size="sm" />}
        aria-label={previousLabel}
        disabled={askedPage <= 1}
        onClick={() => onPage(askedPage - 1)}
      />
      {page} / {pageCount}
      <IconButton
        size={size}
        icon={<Icon icon={ChevronRight} size="sm" />}
        aria-label={nextLabel}
        disabled={askedPage >= pageCount}
        onClick={() => onPage(askedPage + 1)}
      />
    </div>
  )
}
