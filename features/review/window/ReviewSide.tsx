import type { ReactNode } from 'react'
import './ReviewSide.css'

/** The column beside a step: what the day comes to. It goes below the step where there is no room. */
export function ReviewSide({ label, children }: { label: string; children: ReactNode }) {
  return (
    <aside className="review-side" aria-label={label}>
      {children}
    </aside>
  )
}

export function SideSection({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section>
      <h4>{title}</h4>
      {children}
    </section>
  )
}

interface SideRowProps {
  label: ReactNode
  value?: ReactNode
  title?: string | undefined
  className?: string
}

export function SideRow({ label, value, title, className }: SideRowProps) {
  return (
    <li className="review-side__row" title={title}>
      <span>{label}</span>
      <span className={className}>{value}</span>
    </li>
  )
}

interface SideFactProps {
  tone: 'up' | 'down' | 'flat'
  title?: string | undefined
  children: ReactNode
}

/** A fact has a dot in the colour of its direction, so that its text stays quiet. */
export function SideFact({ tone, title, children }: SideFactProps) {
  return (
    <li className="review-side__fact" data-dot={tone} title={title}>
      {children}
    </li>
  )
}
