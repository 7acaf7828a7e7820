/*
 * Lays out labelled figures as a definition list in a grid, each wrapped in a tooltip with its
 * explanation.
 */
import type { ReactNode } from 'react'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './results.css'

export interface TrainingFact {
  /**
   * Serves as the React key, so it must be unique within one grid.
   */
  key: string
  label: string
  value: ReactNode
  /** Explains the figure. */
  title?: string
  tone?: 'up' | 'down' | 'flat' | 'dim'
}

interface TrainingFactsGridProps {
  rows: readonly TrainingFact[]
  columns?: number
  ariaLabel: string
}

/** Figures below their names, in equally wide columns. */
export function TrainingFactsGrid({ rows, columns = 3, ariaLabel }: TrainingFactsGridProps) {
  // The minimum of 0 lets a column shrink below its content, so a long value cannot widen it.
  return (
    <dl
      className="training-facts"
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
      aria-label={ariaLabel}
    >
      {rows.map(({ key, label, value, title, tone }) => (
        <Tooltip key={key} content={title}>
          <div data-tone={tone}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        </Tooltip>
      ))}
    </dl>
  )
}
