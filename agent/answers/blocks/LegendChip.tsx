import type { ReactNode } from 'react'
import './LegendChip.css'

interface LegendChipProps {
  /** Whether it stands for a solid line, a dashed one or a mark. */
  kind: 'series' | 'line' | 'mark'
  color: string
  children: ReactNode
}

export function LegendChip({ kind, color, children }: LegendChipProps) {
  return (
    <span className="answer-chip" data-kind={kind}>
      <i aria-hidden style={{ color }} />
      {children}
    </span>
  )
}
