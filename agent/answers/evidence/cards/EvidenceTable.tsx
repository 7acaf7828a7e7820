import type { ReactNode } from 'react'
import type { AnswerTone } from '#agent/answers/blocks/answerNumbers.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import './evidence.css'

export interface EvidenceColumn {
  label: ReactNode
  numeric?: boolean
  /** The head is only read aloud. */
  isHeadHidden?: boolean
}

export type EvidenceCell = ReactNode | { content: ReactNode; tone: AnswerTone | undefined }

interface EvidenceTableProps {
  columns: readonly EvidenceColumn[]
  rows: readonly { key: string; cells: readonly EvidenceCell[] }[]
  caption?: ReactNode
  label?: string | undefined
}

/** A small table of evidence. The first cell names its row. */
export function EvidenceTable({ columns, rows, caption, label }: EvidenceTableProps) {
  return (
    <div className="evidence-table" ref={letKeysScroll}>
      <table aria-label={label}>
        {caption && <caption>{caption}</caption>}
        <thead>
          <tr>
            {columns.map(({ label: head, numeric, isHeadHidden }, index) => (
              <th key={index} scope="col" data-numeric={numeric}>
                {isHeadHidden ? <span className="sr-only">{head}</span> : head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ key, cells }) => (
            <tr key={key}>
              {cells.map((cell, index) => {
                const { content, tone } = isToned(cell) ? cell : { content: cell, tone: undefined }
                const props = { 'data-numeric': columns[index]?.numeric, 'data-tone': tone, children: content }
                return index === 0 ? <th key={index} scope="row" {...props} /> : <td key={index} {...props} />
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

function isToned(cell: EvidenceCell): cell is { content: ReactNode; tone: AnswerTone | undefined } {
  return typeof cell === 'object' && cell !== null && 'content' in cell
}
