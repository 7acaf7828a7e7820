/*
 * Shows the rows of one dataset in a table, framed by its title, cutoff date, source, notes and
 * reading time. Before drawing, columnDecimals goes down each column once to find how many
 * decimals it needs; cellText then formats each cell by the column's kind and that number.
 * Columns, decimals and row cells are matched by index alone, so their order has to agree.
 */
import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { formatPrice, trimmedFixed } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { DatasetColumn, DatasetEvidence } from '#packages/core/agent/Turn.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

const DECIMALS = 2
/**
 * The limit for a column whose numbers all lie between -1 and 1, where two decimals would lose too
 * much.
 */
const DECIMALS_OF_FRACTIONS = 4

/** Rows of a research dataset, as the agent has read them. */
export function DatasetEvidenceCard({ turnId, evidence }: { turnId: string; evidence: DatasetEvidence }) {
  const { t } = useI18n()
  const { label, instrumentId, query, source, cutoffDate, columns, rows, limitReached, scopeNote, retrievedAt } =
    evidence
  const decimals = columns.map((_, column) => columnDecimals(rows, column))
  // The code from the query comes before the one derived from the instrument. Without an
  // instrumentId there is no subject, even if the query names a code.
  const subject = instrumentId && (query['ts_code'] || instrumentCodeOf(instrumentId))
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={{ id: evidence.id }}
      title={[label, subject].filter(Boolean).join(' · ')}
      aside={dateText(cutoffDate)}
    >
      <p>{evidenceSourceLabel(source)}</p>
      {rows.length > 0 && (
        <EvidenceTable
          label={label}
          columns={columns.map((column) => ({
            label: column.unit ? `${column.label} (${column.unit})` : column.label,
            numeric: column.kind === 'number',
          }))}
          rows={rows.map((row) =>
            row.map((value, column) => cellText(value, columns[column]!.kind, decimals[column]!)),
          )}
        />
      )}
      {limitReached && <p data-model-rows={rows.length}>{t('chartAgent.research.rowsCut', { count: rows.length })}</p>}
      {scopeNote.trim() && <p>{scopeNote}</p>}
      <p>{t('chartAgent.research.readAt', { time: readingTimeText(retrievedAt) })}</p>
    </MarketEvidenceFrame>
  )
}

/** As many for a whole column as its values use, so that they stand under one another. */
function columnDecimals(rows: DatasetEvidence['rows'], column: number): number {
  const numbers = rows.map((row) => row[column]).filter(isFiniteNumber)
  // One value of 1 or more sets the lower limit for the whole column: 0.1234 and 0.5 allow four
  // decimals, 0.1234 and 12.5 only two.
  const most = numbers.every((value) => Math.abs(value) < 1) ? DECIMALS_OF_FRACTIONS : DECIMALS
  const texts = numbers.map((value) => trimmedFixed(value, most))
  // Counts the digits after the point: the texts "12.5" and "3" give 1. The leading 0 covers a
  // column without numbers, where Math.max would otherwise return -Infinity.
  return Math.max(0, ...texts.map((text) => text.split('.')[1]?.length ?? 0))
}

function cellText(value: string | number | null, kind: DatasetColumn['kind'], decimals: number): string {
  // Compared strictly, so that a 0 is shown as a number and not as an empty value.
  if (value === null || value === '') return EMPTY_VALUE
  if (kind === 'date') return dateText(String(value))
  return typeof value === 'number' ? formatPrice(value, decimals) : value
}

/** 2026-03-05 of "20260305". */
function dateText(date: string): string {
  // The pattern has to match the whole text, so anything but eight digits, such as "2026-03", is
  // returned unchanged.
  return date.replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3')
}
