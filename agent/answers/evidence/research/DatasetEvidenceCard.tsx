import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { formatNumber } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { DatasetColumn, DatasetEvidence } from '#packages/core/agent/Turn.ts'

const DECIMALS = 4

/** Rows of a research dataset, as the agent has read them. */
export function DatasetEvidenceCard({ turnId, evidence }: { turnId: string; evidence: DatasetEvidence }) {
  const { t } = useI18n()
  const { label, instrumentId, query, source, cutoffDate, columns, rows, limitReached, scopeNote, retrievedAt } =
    evidence
  const subject = instrumentId && (query['ts_code'] || instrumentCodeOf(instrumentId))
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={{ id: evidence.id }}
      title={[label, subject].filter(Boolean).join(' · ')}
      aside={dateText(cutoffDate)}
    >
      <p>{evidenceSourceLabel(source)}</p>
      <EvidenceTable
        label={label}
        columns={columns.map((column) => ({
          label: column.unit ? `${column.label} (${column.unit})` : column.label,
          numeric: column.kind === 'number',
        }))}
        rows={rows.map((row) => row.map((value, column) => cellText(value, columns[column]!.kind)))}
      />
      {limitReached && <p data-model-rows={rows.length}>{t('chartAgent.research.rowsCut', { count: rows.length })}</p>}
      {scopeNote.trim() && <p>{scopeNote}</p>}
      <p>{t('chartAgent.research.readAt', { time: readingTimeText(retrievedAt) })}</p>
    </MarketEvidenceFrame>
  )
}

function cellText(value: string | number | null, kind: DatasetColumn['kind']): string {
  if (value === null || value === '') return EMPTY_VALUE
  if (kind === 'date') return dateText(String(value))
  return typeof value === 'number' ? formatNumber(value, DECIMALS) : value
}

/** 2026-03-05 of "20260305". */
function dateText(date: string): string {
  return date.replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3')
}
