/*
 * Lays out cells as a list whose colours show how far each value is from zero, compared with the
 * largest one on the map. Each cell gets a level and a tone as data attributes, and the list gets
 * the width of its longest unbreakable word as a CSS property. A cell with an action becomes a
 * button that carries the label; otherwise the list item does.
 */
import type { CSSProperties } from 'react'
import type { AnswerCell, AnswerTone } from '#agent/answers/blocks/answerNumbers.ts'
import { measureCellText } from '#agent/answers/blocks/table/tableLayout.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { InstrumentOpenButton, type InstrumentOpenAction } from './InstrumentOpenButton.tsx'

export interface HeatCell {
  key: string
  label: string
  value: number | null
  cell: AnswerCell
  ariaLabel: string
  secondary?: AnswerCell | undefined
  open?: InstrumentOpenAction | undefined
}

/** Beyond "flat", which has no colour. */
const LEVELS = 5
/**
 * The measured widths hold only while the names are drawn at this size.
 */
const NAME_SIZE_PX = 12
/** What a browser breaks nowhere. Chinese, Japanese and Korean texts may break after any character. */
const LATIN_WORDS = /[\p{Script=Latin}\d]+/gu

export function AnswerHeatmapView({ cells, label }: { cells: readonly HeatCell[]; label: string }) {
  const largest = cells.reduce((most, { value }) => (isFiniteNumber(value) ? Math.max(most, Math.abs(value)) : most), 0)
  return (
    <ul
      className="answer-heatmap"
      aria-label={label}
      style={{ '--longest-word': `${longestWordPx(cells)}px` } as CSSProperties}
    >
      {cells.map(({ key, label: name, value, cell, ariaLabel, secondary, open }) => {
        const { level, tone } = heatOf(value, largest)
        return (
          <li key={key} data-level={level} data-heat={tone} {...(!open && { 'aria-label': ariaLabel })}>
            <InstrumentOpenButton open={open && { ...open, label: `${ariaLabel} · ${open.label}` }}>
              <span className="answer-heatmap__texts">
                <span>{name}</span>
                <span className="answer-heatmap__value">{cell.text}</span>
                {secondary && <small>{secondary.text}</small>}
              </span>
            </InstrumentOpenButton>
          </li>
        )
      })}
    </ul>
  )
}

function longestWordPx(cells: readonly HeatCell[]): number {
  // "Food and drink" gives three words to measure. Labels without Latin letters or digits give
  // none, and the width is then 0.
  const words = cells.flatMap(({ label }) => label.match(LATIN_WORDS) ?? [])
  const font = canvasFont(NAME_SIZE_PX)
  return words.reduce((longest, word) => Math.max(longest, Math.ceil(measureCellText(word, font))), 0)
}

function heatOf(value: number | null, largest: number): { level: number; tone: AnswerTone } {
  if (!isFiniteNumber(value) || value === 0 || largest === 0) return { level: 0, tone: 'flat' }
  // With 3.12 as the largest, 1.94 gets level 3 and -0.58 level 1. The lower bound of 1 keeps a
  // tiny change from looking flat.
  return { level: Math.max(1, Math.round((Math.abs(value) / largest) * LEVELS)), tone: value > 0 ? 'up' : 'down' }
}
