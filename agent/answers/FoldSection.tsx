import { ChevronRight } from 'lucide-react'
import { useId, useState, type ReactNode } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './FoldSection.css'

interface FoldSectionProps {
  label: ReactNode
  /** With a value, the section stays as its owner says. */
  open?: boolean
  onToggle?: () => void
  defaultOpen?: boolean
  /** A longer text for the tooltip. */
  title?: string
  /** The body stays in the page while it is closed. */
  keepMounted?: boolean
  children?: ReactNode
}

/** A quiet line that opens what lies behind it. */
export function FoldSection({
  label,
  open,
  onToggle,
  defaultOpen = false,
  title,
  keepMounted = false,
  children,
}: FoldSectionProps) {
  const bodyId = useId()
  const [isOwnOpen, setIsOwnOpen] = useState(defaultOpen)
  const isOpen = open ?? isOwnOpen
  return (
    <div className="fold">
      <Tooltip content={title}>
        <button
          type="button"
          className="fold__toggle"
          aria-expanded={isOpen}
          aria-controls={bodyId}
          onClick={() => {
            if (open === undefined) setIsOwnOpen(!isOwnOpen)
            onToggle?.()
          }}
        >
          <Icon icon={ChevronRight} size="sm" className="fold__chevron" aria-hidden />
          <span className="fold__label">{label}</span>
        </button>
      </Tooltip>
      <div id={bodyId} className="fold__body" hidden={!isOpen}>
        {(isOpen || keepMounted) && children}
      </div>
    </div>
  )
}
