/*
 * Draws three counts as one divided bar, with a legend, further figures and a caption below. The
 * bar is a single image to a screen reader, whose label repeats the texts of the legend.
 */
import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { listTexts, withLabel } from '#app/i18n/joinTexts.ts'
import { AnswerMetricGridView, type AnswerMetric } from './AnswerMetricGridView.tsx'

export interface BreadthPart {
  label: string
  value: number | null
  cell: AnswerCell
}

interface AnswerBreadthBarViewProps {
  up: BreadthPart
  flat: BreadthPart
  down: BreadthPart
  stats: readonly AnswerMetric[]
  caption: string
  label: string
}

/** How many stocks rise, stand still and fall. */
export function AnswerBreadthBarView({ up, flat, down, stats, caption, label }: AnswerBreadthBarViewProps) {
  // The order of these keys is the order of the bar, the legend and the label, and the keys become
  // data-part.
  const parts = Object.entries({ up, flat, down })
  // A missing or negative count takes no room, since flex-grow can't be negative. With 3214, 152
  // and 1876 the total is 5242. A total of 0 leaves the bar empty.
  const shareOf = ({ value }: BreadthPart) => Math.max(0, value ?? 0)
  const total = parts.reduce((sum, [, part]) => sum + shareOf(part), 0)
  const textOf = (part: BreadthPart) => `${part.label} ${part.cell.text}`
  return (
    <div className="answer-breadth">
      <div
        role="img"
        aria-label={withLabel(label, listTexts(parts.map(([, part]) => textOf(part))))}
        className="answer-breadth__bar"
      >
        {total > 0 &&
          parts.map(([name, part]) => <span key={name} data-part={name} style={{ flexGrow: shareOf(part) }} />)}
      </div>
      <p className="answer-breadth__legend">
        {parts.map(([name, part]) => (
          <span key={name} data-part={name}>
            {textOf(part)}
          </span>
        ))}
      </p>
      <AnswerMetricGridView items={stats} />
      <p className="answer-caption">{caption}</p>
    </div>
  )
}
