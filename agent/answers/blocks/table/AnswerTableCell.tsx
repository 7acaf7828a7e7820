/*
 * Draws the inside of one table cell: its text, then a small tag and sub text where the cell has
 * them. A known source is put on the text as `data-prov`, which ProvenanceTooltipLayer looks for.
 * The text becomes a button for the row's action, else a link, else stays plain.
 */
import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { InstrumentOpenButton } from '#agent/answers/blocks/figures/InstrumentOpenButton.tsx'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { AnswerRowAction } from './answerTable.ts'

interface AnswerTableCellProps {
  cell: AnswerCell | undefined
  row: number
  column: number
  numeric?: boolean
  rowAction?: AnswerRowAction | undefined
}

export function AnswerTableCell({ cell, ...place }: AnswerTableCellProps) {
  if (!cell) return null
  const { provenance, tag, sub } = cell
  const content = <AnswerCellContent cell={cell} {...place} />
  return (
    <>
      {provenance ? <span data-prov={provenance}>{content}</span> : content}
      {tag && <small className="answer-table__tag">{tag}</small>}
      {sub && <small className="answer-table__sub">{sub}</small>}
    </>
  )
}

function AnswerCellContent({
  cell: { text },
  row,
  column,
  numeric,
  rowAction,
}: AnswerTableCellProps & { cell: AnswerCell }) {
  // The action comes before a link, and only on its own column and on rows that it accepts. Other
  // cells of the row go on to the link check.
  if (rowAction?.column === column && rowAction.available(row)) {
    const open = {
      label: rowAction.label(row),
      disabledReason: rowAction.disabledReason?.(row),
      onOpen: () => rowAction.onOpen(row),
    }
    return <InstrumentOpenButton open={open}>{text}</InstrumentOpenButton>
  }
  // Numbers are never tried as links. A text for which no href comes back is shown as it is.
  const href = numeric ? undefined : sanitizeAnswerLink(text)
  if (!href) return text
  return (
    <Tooltip content={href}>
      <a href={href} target="_blank" rel="noopener noreferrer nofollow">
        {new URL(href).host}
      </a>
    </Tooltip>
  )
}
