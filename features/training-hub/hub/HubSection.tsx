import { Info } from 'lucide-react'
import { useId, type ReactNode, type Ref } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'

interface HubSectionProps {
  title: ReactNode
  /** Muted, behind the title. */
  qualifier?: ReactNode
  /** A choice that belongs to the whole section. */
  afterTitle?: ReactNode
  info?: { text: string; label: string }
  action?: ReactNode
  className?: string
  ref?: Ref<HTMLElement>
  children: ReactNode
}

/** A part of a player's page. A line divides it from the one before. */
export function HubSection({ title, qualifier, afterTitle, info, action, className, ref, children }: HubSectionProps) {
  const titleId = useId()
  return (
    <section ref={ref} className={`hub-section ${className ?? ''}`} aria-labelledby={titleId}>
      <header>
        <h3 id={titleId}>
          {title}
          {qualifier !== undefined && <small>{qualifier}</small>}
        </h3>
        {info && (
          <Tooltip content={info.text}>
            <IconButton size="xs" icon={<Icon icon={Info} size="sm" />} aria-label={info.label} />
          </Tooltip>
        )}
        <span className="hub-section__end">
          {afterTitle}
          {action}
        </span>
      </header>
      {children}
    </section>
  )
}
