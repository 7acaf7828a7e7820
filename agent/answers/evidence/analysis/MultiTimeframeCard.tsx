/*
 * Puts the timeframe summaries of one instrument into a single card, one line for each. The card
 * names the instrument and sorts, while TimeframeLine decides what a line can tell: trend, facts
 * and the date of the latest bar, or only that there is no data. Since each line is a piece of
 * evidence in its own right, the number, the anchor id and the quality belong to the line and not
 * to the card.
 */
import { EvidenceNumber, QualityBadge } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { barEndText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import type { TimeframeSummaryEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import type { NameOf } from './AnalysisEvidenceCards.tsx'

interface MultiTimeframeCardProps {
  turnId: string
  /** Of one instrument. */
  items: readonly TimeframeSummaryEvidence[]
  nameOf: NameOf
}

/** How an instrument stands on each timeframe, the longest first. */
export function MultiTimeframeCard({ turnId, items, nameOf }: MultiTimeframeCardProps) {
  const { t } = useI18n()
  // All items are of one instrument, so the first can speak for them. An empty list asks for the
  // name of an empty id.
  const title = `${nameOf(items[0]?.instrumentId ?? '')} · ${t('chartAgent.analysis.multiTimeframe')}`
  // Relies on BAR_INTERVALS running from short to long. Intervals at the places 2 and 7 compare as
  // 7 - 2, which is positive and moves the second one ahead. An interval that the list lacks has
  // the place -1 and comes last. The sort makes a copy, as the items are read-only.
  const longestFirst = items.toSorted(
    (one, other) => BAR_INTERVALS.indexOf(other.interval) - BAR_INTERVALS.indexOf(one.interval),
  )
  return (
    <section className="evidence" aria-label={title}>
      <header className="evidence__head">
        <h5>{title}</h5>
      </header>
      <ul className="evidence__lines evidence-timeframes">
        {longestFirst.map((item) => (
          <TimeframeLine key={item.id} turnId={turnId} item={item} />
        ))}
      </ul>
    </section>
  )
}

function TimeframeLine({ turnId, item }: { turnId: string; item: TimeframeSummaryEvidence }) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { id, instrumentId = '', interval, quality, trend, facts, latestBarMs } = item
  // Facts that are blank or only a dash are dropped with their labels. The separator before the
  // date depends on what is left, so a line without facts begins with the date.
  const told = facts.filter(({ value }) => value.trim() !== '' && value !== '—')
  return (
    <li
      id={evidenceAnchorId(turnId, id)}
      className="evidence-timeframe"
      tabIndex={-1}
      data-evidence-id={id}
      data-quality={quality}
    >
      <EvidenceNumber id={id} />
      <span>{timeframeLabel(interval)}</span>
      {quality === 'unavailable' ? (
        <span className="evidence__aside">{t('chartAgent.analysis.noData')}</span>
      ) : (
        <>
          <span data-tone={trend}>{t(`chartAgentStructure.direction.${trend}`)}</span>
          <span className="evidence__aside">
            {told.map(({ label, value }) => `${label} ${value}`).join(' · ')}
            {told.length > 0 && latestBarMs && ' · '}
            {latestBarMs && (
              <span className="evidence-date">
                {t('chartAgent.analysis.asOf', { date: barEndText(latestBarMs, interval, instrumentId) })}
              </span>
            )}{' '}
            <QualityBadge quality={quality} />
          </span>
        </>
      )}
    </li>
  )
}
