import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './figures.css'

export interface AnswerMetric {
  label: string
  cell: AnswerCell
  hint?: string | undefined
}

/** Characters of a name with its figure. A longer pair takes a line of its own. */
const SHORT_PAIR = 24

/** Figures with their names, in as many columns as fit. */
export function AnswerMetricGridView({ items, label }: { items: readonly AnswerMetric[]; label?: string }) {
  return (
    <dl className="answer-metrics" aria-label={label}>
      {items.map(({ label: name, cell, hint }, index) => (
        <Tooltip key={name + index} content={hint}>
          <div data-wide={name.length + cell.text.length > SHORT_PAIR || undefined}>
            <dt>{name}</dt>
            <dd data-tone={cell.tone}>{cell.text}</dd>
          </div>
        </Tooltip>
      ))}
    </dl>
  )
}
