/*
 * Lays out rows of evidence under shared column definitions. A cell's place in its row picks the
 * column whose numeric and minor flags it takes, so cells have to come in the order of the
 * columns. A cell is either plain content or content with a tone, and isToned tells the two apart
 * before it is drawn.
 */
import type { ReactNode } from 'react'
import type { AnswerTone } from '#agent/answers/blocks/answerNumbers.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import './evidence.css'

export interface EvidenceColumn {
  label: ReactNode
  numeric?: boolean
  /** The head is only read aloud. */
  isHeadHidden?: boolean
  /** Shown only where there is room. */
  isMinor?: boolean
}

export type EvidenceCell = ReactNode | { content: ReactNode; tone: AnswerTone | undefined }

interface EvidenceTableProps {
  columns: readonly EvidenceColumn[]
  rows: readonly (readonly EvidenceCell[])[]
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
            {columns.map(({ label: head, numeric, isHeadHidden, isMinor }, index) => (
              <th key={index} scope="col" data-numeric={numeric} data-minor={isMinor || undefined}>
                {isHeadHidden ? <span className="sr-only">{head}</span> : head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((cells, row) => (
            <tr key={row}>
              {cells.map((cell, index) => {
                const { content, tone } = isToned(cell) ? cell : { content: cell, tone: undefined }
                // React writes a false data attribute out as the text "false", which a bare
                // [data-minor] selector would still match, so a column that is not minor passes
                // undefined and gets no attribute. A cell beyond the last column has neither flag.
                const props = {
                  'data-numeric': columns[index]?.numeric,
                  'data-minor': columns[index]?.isMinor || undefined,
                  'data-tone': tone,
                  children: content,
                }
                return index === 0 ? <th key={index} scope="row" {...props} /> : <td key={index} {...props} />
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/**
 * Null also has the type "object", and the in operator throws on it, so it is ruled out first.
 */
function isToned(cell: EvidenceCell): cell is { content: ReactNode; tone: AnswerTone | undefined } {
  return typeof cell === 'object' && cell !== null && 'content' in cell
}
