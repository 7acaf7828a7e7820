/*
 * Renders one evidence item of kind 'reference' as a card: its dates, a notice for third-party
 * text, then either a screener result or its sections, and last the source and reading time. Each
 * section goes through ReferenceSectionBody, which puts an error text in place of the data, or
 * else draws metrics, a table and notes. Decimals are settled per price column before the cells
 * are drawn, so that the prices in a column line up. Nothing here holds state: the output follows
 * from the item and the current translations.
 */
import type { ReactNode } from 'react'
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { commonPriceDecimals, formatPct, signClass } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame, QualityBadge } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import { ScreenEvidenceResult } from '#agent/screener/results/ScreenEvidenceResult.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { namesPrice, type ReferenceSection } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { plainCellText, ReferenceCell } from './ReferenceCell.tsx'

/** Tables that the agent has read: stocks at their limit, a sector's members, a company's figures. */
export function ReferenceEvidenceCard({ turnId, item }: { turnId: string; item: KnownEvidence }) {
  const { t } = useI18n()
  // Narrows the union, so that the fields below can be read; other kinds draw nothing. The hook
  // stands above this return because React needs the same hooks on every render.
  if (item.kind !== 'reference') return null
  const { topic, title, asOf, asOfMs, window, sections, untrustedText, scopeNote, source, retrievedAt, screen } = item
  // Either the window or the single date is told, not both. The snapshot time is compared with
  // undefined, so a time of 0 would still count; where it is absent, the entry is false and the
  // filter below drops it.
  const dates = [
    window ? t('chartAgent.marketData.card.window', window) : t('chartAgent.marketData.card.asOf', { date: asOf }),
    asOfMs !== undefined && t('chartAgent.marketData.card.snapshotAt', { time: readingTimeText(asOfMs) }),
  ]
  // A screen replaces both the sections and the scope note. Several sections fold, with only the
  // first open at the start. A lone section is not folded, and its title is left out where it
  // equals the card's, which would otherwise show twice.
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={title} data-topic={topic}>
      <p>{dates.filter(Boolean).join(' · ')}</p>
      {untrustedText && (
        <p role="note" data-text-source="third_party">
          {t('chartAgent.marketData.card.untrusted')}
        </p>
      )}
      {screen && <ScreenEvidenceResult item={{ ...item, screen }} />}
      {(screen ? [] : sections).map((section, index) =>
        sections.length > 1 ? (
          <div key={section.id} data-section-id={section.id}>
            <FoldSection label={<SectionTitle section={section} />} defaultOpen={index === 0} keepMounted>
              <ReferenceSectionBody section={section} />
            </FoldSection>
          </div>
        ) : (
          <div key={section.id} data-section-id={section.id}>
            {section.title !== title && (
              <p>
                <SectionTitle section={section} />
              </p>
            )}
            <ReferenceSectionBody section={section} />
          </div>
        ),
      )}
      {!screen && scopeNote.trim() && <p>{scopeNote}</p>}
      <p>
        {t('chartAgent.marketEvidence.readAt', {
          source: evidenceSourceLabel(source),
          time: readingTimeText(retrievedAt),
        })}
      </p>
    </MarketEvidenceFrame>
  )
}

/**
 * Shared by the fold's label and the plain heading, so that the quality badge follows the title in
 * both.
 */
function SectionTitle({ section: { title, quality } }: { section: ReferenceSection }): ReactNode {
  return (
    <>
      {title} {quality && <QualityBadge quality={quality} />}
    </>
  )
}

export function ReferenceSectionBody({ section }: { section: ReferenceSection }) {
  const { t } = useI18n()
  const { errorCode, note, metrics, columns, rows, totalRows } = section
  // An error ends the section here, even if it carries rows or metrics. Its own note wins over the
  // general text, unless that note is blank.
  if (errorCode) return <p>{note?.trim() || errorText(errorCode, t)}</p>
  // One entry per column, in the order of the columns, since the cells below look it up by index.
  // Columns that hold no prices get undefined, and so no common number of decimals.
  const decimals = columns.map(({ key, kind }, index) =>
    kind === 'number' && namesPrice(key) ? commonPriceDecimals(rows.map((row) => row[index])) : undefined,
  )
  // The price metrics share one number of decimals among themselves, apart from those of the
  // table.
  const metricDecimals = commonPriceDecimals(metrics.filter(({ key }) => namesPrice(key)).map(({ value }) => value))
  return (
    <>
      {metrics.length > 0 && (
        <AnswerMetricGridView
          items={metrics.map(({ key, label, value, unit, asOf }) => {
            const text = plainCellText(value, unit, namesPrice(key) ? metricDecimals : undefined)
            // Only finite percentages get a tone; a missing value or a plain amount stays neutral.
            const tone = unit === '%' && isFiniteNumber(value) ? signClass(value, text) : undefined
            return { label, cell: { text, tone }, hint: [label, asOf].filter(Boolean).join(' · ') }
          })}
        />
      )}
      {rows.length > 0 && (
        <EvidenceTable
          columns={columns.map(({ label, unit, kind }) => ({
            label: (
              <>
                {label}
                {unit && unit !== '%' && <small>{unit}</small>}
              </>
            ),
            numeric: kind === 'number' || kind === 'percent',
          }))}
          rows={rows.map((row) =>
            columns.map((column, index) => {
              // Cells are walked by column, not by row length: a row that is too short is filled
              // with null, and cells beyond the last column are not shown.
              const cell = row[index] ?? null
              const content = <ReferenceCell column={column} cell={cell} priceDecimals={decimals[index]} />
              const isChange = column.kind === 'percent' && isFiniteNumber(cell)
              return { content, tone: isChange ? signClass(cell, formatPct(cell)) : undefined }
            }),
          )}
        />
      )}
      {metrics.length === 0 && rows.length === 0 && <p>{t('chartAgent.marketData.card.empty')}</p>}
      {rows.length > 0 && totalRows > rows.length && (
        <p>{t('chartAgent.marketData.card.rowsShown', { shown: rows.length, total: totalRows })}</p>
      )}
      {note?.trim() && <p>{note}</p>}
    </>
  )
}

/** The service may be newer than the page, and know further reasons. */
function errorText(code: string, t: (key: string) => string): string {
  // A key without a text comes back from t unchanged, which is how an unknown code is told apart.
  // For the code "abc" without a text, the result equals the key, and the general 'other' text is
  // shown.
  const key = `chartAgent.marketData.card.sectionError.${code}`
  const text = t(key)
  return text === key ? t('chartAgent.marketData.card.sectionError.other') : text
}
