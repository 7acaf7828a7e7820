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
/** The same for the longest word of the name, which would break in its middle: "Turnover" beside "CNY 618.91B". */
const SHORT_WORD_PAIR = 18

/** Figures with their names, in as many columns as fit. */
export function AnswerMetricGridView({ items, label }: { items: readonly AnswerMetric[]; label?: string }) {
  return (
    <dl className="answer-metrics" aria-label={label}>
      {items.map(({ label: name, cell, hint }, index) => (
        <Tooltip key={name + index} content={hint}>
          <div data-wide={isWide(name, cell.text) || undefined}>
            <dt>{name}</dt>
            <dd data-tone={cell.tone}>{cell.text}</dd>
          </div>
        </Tooltip>
      ))}
    </dl>
  )
}

function isWide(name: string, figure: string): boolean {
  const longestWord = Math.max(...name.split(' ').map((word) => word.length))
  return name.length + figure.length > SHORT_PAIR || longestWord + figure.length > SHORT_WORD_PAIR
}
